import type { Context } from '../../core/context'
import { linked, many, one, record, type RecordFrom } from '../../core/record'
import { userRecord } from '../auth/users'
import { countryField, stateField } from '../central/places'
import { industries } from '../central/tables'
import { areaRecord } from '../common/areas'
import { tags } from '../common/tables'
import { memberRecord } from '../team/members'
import { customerContacts, customerFields, customers, customerTags } from './tables'

export const contactRecord = record(customerContacts)
const contacts = many(() => contactRecord, 'customer_id')

const industryRecord = record(industries, {
  name: ({ locale }, rows: (typeof industries.$inferSelect)[]) => rows.map(({ name }) => name[locale]),
})

export const customerRecord = record(customers, {
  contacts,
  primary_contact: async (context, rows) =>
    (await contacts(context, rows)).map(list => list.find(({ is_primary }) => is_primary) ?? null),
  user: one('user_id', () => userRecord),
  member: one('member_id', () => memberRecord),
  industry: one('industry_id', () => industryRecord),
  country: countryField(),
  state: stateField(),
  area: one('area_id', () => areaRecord),
  tags: linked(customerTags, 'customer_id', 'tag_id', () => record(tags)),
})

export const customerFieldRecord = record(customerFields)

export type Contact = RecordFrom<typeof contactRecord>
export type Customer = RecordFrom<typeof customerRecord>
export type CustomerField = RecordFrom<typeof customerFieldRecord>

/** A customer as he himself gets his record: without what the members note about him. */
export const portalCustomer = async (context: Context, id: number) => {
  const { company_name, root_type, type, gender, birthday, national_id, address, ...rest } = (await customerRecord.find(
    context,
    id,
  ))!
  const { model_name, country_code, country, currency, contacts, primary_contact, custom, created_at } = rest
  return {
    ...{ id, model_name, company_name, root_type, type, gender, birthday, national_id, address },
    ...{ country_code, country, currency, contacts, primary_contact, custom, created_at },
  }
}
