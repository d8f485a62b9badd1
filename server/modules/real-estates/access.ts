import { viewingKeys } from '@contract/real-estates'
import { eq, or } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { refusalOf, type Endpoint } from '../../core/endpoint'
import type { AnyRow } from '../../core/record'
import { realEstateItems, type UnitRow } from './tables'

export const projectsPath = 'modules/real-estates/projects'
export const unitsPath = 'modules/real-estates/items'

const mayView = (context: Context) => !refusalOf(context, { path: unitsPath, can: viewingKeys })

const seesAllContacts = ({ member, can }: Context) =>
  Boolean(member?.is_owner) || can('real_estates_project_items_modify_contact_info')

type Entered = Pick<UnitRow, 'creator_id'>

/** Whoever has entered a unit, and who has the right to, keeps the contacts of its owner and guard. */
export const keepsContacts = (context: Context, { creator_id }: Entered) =>
  seesAllContacts(context) || (creator_id !== null && creator_id === context.member?.id)

/** The others read them only where they are public. */
export const readsContacts = (context: Context, unit: Entered & Pick<UnitRow, 'is_public_contact_info'>) =>
  unit.is_public_contact_info || keepsContacts(context, unit)

/** The units whose contacts the caller reads. */
export const withReadContacts = (context: Context) =>
  seesAllContacts(context)
    ? undefined
    : or(realEstateItems.is_public_contact_info, eq(realEstateItems.creator_id, context.member?.id ?? 0))

/** What a picker asks, beside the page. */
const pickerParams = [
  'search',
  'project_id',
  'project_nostrict',
  'has_stock',
  'availability_status',
  'page',
  'per_page',
]

/** Calls, contracts and orders name projects and units too. Who may not view these finds no more than he needs for that. */
export const alsoForPickers = (endpoint: Endpoint, names: string[]): Endpoint => ({
  ...endpoint,
  app: ['common', 'real_estates'],
  can: undefined,
  async answer(context) {
    if (mayView(context)) return endpoint.answer(context)
    const query = Object.fromEntries(
      pickerParams.flatMap(name => (name in context.query ? [[name, context.query[name]]] : [])),
    )
    const { data, ...answer } = (await endpoint.answer({ ...context, query })) as { data: AnyRow | AnyRow[] }
    const short = (record: AnyRow) => Object.fromEntries(names.map(name => [name, record[name]]))
    return { ...answer, data: Array.isArray(data) ? data.map(short) : short(data) }
  },
})
