import type { customerRoots } from '@contract/customers'
import { asc, eq, max, sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { post } from '../../core/endpoint'
import { asId, asList, asNumber, asObject } from '../../core/query'
import type { FieldErrors } from '../../core/refusal'
import { resource, type ResourceOptions } from '../../core/resource'
import { say } from '../../core/texts'
import { customerFieldRecord } from './record'
import { customerFields } from './tables'

type Definition = typeof customerFields.$inferSelect
type Values = Record<string, unknown>

const path = 'modules/common/resources/customers/fields'
const right = 'common_modify_customer_fields'
const mostOptions = 16

const order = [asc(customerFields.order), asc(customerFields.id)]
const ofRoot = (root: unknown) => eq(customerFields.customer_root_type, root as (typeof customerRoots)[number])

const isOption = (option: Values) => [option?.key, option?.value].every(text => typeof text === 'string' && text.trim())

const check: ResourceOptions<typeof customerFields>['check'] = async (
  { db },
  values,
  before,
): Promise<FieldErrors | void> => {
  const { type, options, customer_root_type: root } = { ...before, ...values }
  if (type === 'select') {
    const choices = asList(options?.selectable)
    if (!choices.length) return { options: 'required' }
    if (choices.length > mostOptions || !choices.every(isOption)) return { options: 'wrong' }
  }
  if (before?.customer_root_type === root) return
  const [last] = await db
    .select({ order: max(customerFields.order) })
    .from(customerFields)
    .where(ofRoot(root))
  values.order = (last.order ?? -1) + 1
}

const options: ResourceOptions<typeof customerFields> = {
  fields: [
    'name',
    'type',
    'is_searchable',
    'is_required',
    'user_editable',
    'is_public',
    'customer_root_type',
    'options',
  ],
  order,
  check,
}
const [create] = resource(path, customerFieldRecord, { ...options, methods: ['create'] })
const [update] = resource(path, customerFieldRecord, { ...options, methods: ['update'] })

const createOrUpdate = (context: Context) =>
  context.body.id ? update.answer({ ...context, params: { id: String(context.body.id) } }) : create.answer(context)

const reorder = async (context: Context) => {
  for (const { id, order } of asList(context.body.fields).map(asObject))
    if (asId(id) && asNumber(order) !== undefined)
      await context.db
        .update(customerFields)
        .set({ order: Math.trunc(Number(order)) })
        .where(eq(customerFields.id, id))
  return done(context, 'updated', await customerFieldRecord.select(context, undefined, order))
}

export default [
  ...resource(path, customerFieldRecord, { ...options, methods: ['list', 'get'], for: 'user', paged: false }),
  post(path, createOrUpdate, { can: right }),
  post(`${path}/reorder`, reorder, { can: right }),
  ...resource(path, customerFieldRecord, { ...options, methods: ['delete'], rights: { delete: right } }),
]

const isEmpty = (value: unknown) => value === undefined || value === null || value === ''

export const keyOf = ({ id }: Definition) => `field_${id}`

export const fieldDefinitions = ({ db }: Context) =>
  db
    .select()
    .from(customerFields)
    .orderBy(...order)

/**
 * The values of the company's own fields after a change. A customer changes only those that are his to change; values
 * that are not sent, also those of former fields, stay.
 */
export const readCustom = (
  { customer, locale }: Context,
  all: Definition[],
  root: unknown,
  sent: Values,
  former: Values = {},
) => {
  const definitions = all.filter(({ customer_root_type }) => customer_root_type === root)
  const changeable = definitions.filter(({ user_editable }) => !customer || user_editable)
  const custom = { ...former }
  const errors: FieldErrors = {}
  for (const definition of changeable) {
    const key = keyOf(definition)
    const value = sent[key]
    if (value !== undefined) custom[key] = typeof value === 'string' ? value.trim() : value
    if (value && typeof value === 'object') errors[key] = { text: say(locale, 'wrong', definition.name[locale]) }
    if (!isEmpty(custom[key])) continue
    delete custom[key]
    if (definition.is_required) errors[key] = { text: say(locale, 'required', definition.name[locale]) }
  }
  return { custom, errors }
}

/** Customers in one of whose searchable fields a text stands. */
export const withCustomValue = (text: string) => sql`exists (select 1 from ${customerFields} field
  where field.is_searchable and strpos(lower(custom->>('field_' || field.id)), lower(${text})) > 0)`
