import { eq, or } from 'drizzle-orm'
import type { Context } from '../../core/context'
import type { Offered } from '../../core/pickers'
import { realEstateItems, type UnitRow } from './tables'

export const projectsPath = 'modules/real-estates/projects'
export const unitsPath = 'modules/real-estates/items'

const seesAllContacts = ({ member, can }: Context) =>
  Boolean(member?.is_owner) || can('real_estates_project_items_modify_contact_info')

type Entered = Pick<UnitRow, 'creator_id'>

/**
 * The contacts of a unit's owner and guard can be changed by the member who entered the unit and by everybody with the
 * right.
 */
export const keepsContacts = (context: Context, { creator_id }: Entered) =>
  seesAllContacts(context) || (creator_id !== null && creator_id === context.member?.id)

/** All others can read them only if they are public. */
export const readsContacts = (context: Context, unit: Entered & Pick<UnitRow, 'is_public_contact_info'>) =>
  unit.is_public_contact_info || keepsContacts(context, unit)

/** The units whose contacts the caller may read. */
export const withReadContacts = (context: Context) =>
  seesAllContacts(context)
    ? undefined
    : or(realEstateItems.is_public_contact_info, eq(realEstateItems.creator_id, context.member?.id ?? 0))

/** Calls, contracts and orders refer to projects and units too, so their members need the names. */
export const inOtherApps = {
  params: ['project_id', 'project_nostrict', 'has_stock', 'availability_status'],
  app: ['common', 'real_estates'],
} satisfies Partial<Offered>
