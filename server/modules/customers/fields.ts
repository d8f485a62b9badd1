import { or, sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { contains } from '../../core/search'
import { ownFieldEndpoints, ownFieldsOf, readOwnValues } from '../common/own-fields'
import { customerFields } from './tables'

export { keyOf } from '../common/own-fields'

type Definition = typeof customerFields.$inferSelect
type Values = Record<string, unknown>

/** Fields that customers can see. All others are the company's notes about them. */
export const inPortal = or(customerFields.is_public, customerFields.user_editable)

export default ownFieldEndpoints('modules/common/resources/customers/fields', customerFields, {
  can: 'common_modify_customer_fields',
  readers: { for: 'user' },
  scope: ({ customer }) => (customer ? inPortal : undefined),
  fields: ['user_editable', 'is_public', 'customer_root_type'],
  set: 'customer_root_type',
})

export const fieldDefinitions = (context: Context) => ownFieldsOf(context, customerFields)

/**
 * The values of the company's own fields after a change. A customer can change only fields that are marked as editable
 * for him.
 */
export const readCustom = (context: Context, all: Definition[], root: unknown, sent: Values, former?: Values) => {
  const changeable = all.filter(
    field => field.customer_root_type === root && (!context.customer || field.user_editable),
  )
  return readOwnValues(context, changeable, sent, former)
}

/** Customers who have this text in one of their searchable fields. */
export const withCustomValue = (text: string) => sql`exists (select 1 from ${customerFields} field
  where field.is_searchable and ${contains(sql`(custom->>('field_' || field.id))`, text)})`
