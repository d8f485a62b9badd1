import { contactFields } from '@contract/real-estates'
import type { Context } from '../../core/context'
import { one, only, record, shownOnlyWithout, type Field, type RecordFrom } from '../../core/record'
import { toldTo } from '../../core/told'
import { shortCustomer } from '../customers'
import { attachedFiles } from '../files/record'
import { shortMember } from '../team/members'
import { readsContacts } from './access'
import { standingFields } from './left'
import { realEstateItemFields, realEstateItems, realEstateProjects, type UnitRow } from './tables'

/** The owner's number is hidden from members who can only see the project or its units. */
export const projectRecord = record(realEstateProjects, {
  ...toldTo(
    realEstateProjects,
    ['owner_phone_number'],
    'real_estates_projects_view',
    'real_estates_projects_modify',
    'real_estates_project_items_modify',
    'real_estates_project_items_modify_contact_info',
  ),
  files: attachedFiles(realEstateProjects),
  is_of_others: shownOnlyWithout('real_estates_projects_modify'),
})

/** A project inside units, without its owner's contacts. */
export const shortProject = only(record(realEstateProjects), ['id', 'model_name', 'code', 'name', 'area_name'])

/** Null if the caller may not read the contacts of that unit. */
const ofContacts =
  <V>(field: Field<V>): Field<V | null> =>
  async (context, rows: UnitRow[], records) =>
    (await field(context, rows, records)).map((value, index) => (readsContacts(context, rows[index]) ? value : null))

const column =
  <Name extends keyof UnitRow>(name: Name): Field<UnitRow[Name]> =>
  (_context, rows: UnitRow[]) =>
    rows.map(row => row[name])

type Contacts = { [Name in (typeof contactFields)[number]]: Field<UnitRow[Name] | null> }

const contacts = Object.fromEntries(contactFields.map(name => [name, ofContacts(column(name))])) as Contacts

const ownerPhone = async (context: Context, rows: UnitRow[]) =>
  (await one('project_id', () => record(realEstateProjects))(context, rows)).map(
    project => project?.owner_phone_number ?? null,
  )

export const unitRecord = record(realEstateItems, {
  ...contacts,
  is_public_contact_info: column('is_public_contact_info'),
  ...standingFields,
  project: one('project_id', () => shortProject),
  customer: ofContacts(one('customer_id', () => shortCustomer)),
  owner_phone_number: ofContacts(ownerPhone),
  creator: one('creator_id', () => shortMember),
  attachments: attachedFiles(realEstateItems),
})

/** The fields of a unit inside other records. */
export const shortUnitNames = ['id', 'model_name', 'code', 'type', 'price', 'stock', 'project'] as const

export const shortUnit = only(
  record(realEstateItems, { ...standingFields, project: one('project_id', () => shortProject) }),
  shortUnitNames,
)

export const itemFieldRecord = record(realEstateItemFields)

export type RealEstateProject = RecordFrom<typeof projectRecord>
export type RealEstateItem = RecordFrom<typeof unitRecord>
export type RealEstateItemField = RecordFrom<typeof itemFieldRecord>
