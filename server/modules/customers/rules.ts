/*
 * Prepares and judges the values of a customer. `completeCustomer` fills gaps and writes into the
 * given object itself, while `checkCustomer` only reads it and returns the faults by field, with
 * an empty object for none. Both compare the values with `before`, the stored row, and a call
 * without it means a new customer. The check expects the form that completion leaves: an `lms`
 * without a stage, for example, gets one there but would be reported here.
 */
import { requirableFields, studentStages } from '@contract/customers'
import { isTruthy } from '@contract/values'
import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { asObject } from '../../core/query'
import type { FieldErrors } from '../../core/refusal'
import { checkPlace } from '../central/places'
import { baseCurrency, faultOfCurrency } from '../common/exchange-rates'
import { areas } from '../common/tables'
import { settingValue } from '../settings/values'
import { seesEveryone } from '../team/access'
import { allStatuses, checkClasses, firstStatus } from './classes'
import { fieldDefinitions, readCustom } from './fields'
import type { customers } from './tables'
import { texts } from './texts'

type Row = typeof customers.$inferSelect
type Values = Partial<Row>

export const enabledRoots = async (context: Context) => [
  'customer',
  ...(await settingValue<unknown[]>(context, 'shared', 'customer_roots')),
]

const amounts = [
  'cost',
  'payment_amount_limit',
  'payment_days_limit',
  'payment_amount_extend',
  'payment_days_extend',
] as const

/**
 * Looks at sent values only. A missing or null amount counts as 0 and passes, and -1 is wrong. A
 * rating may be anything from 0 to 5, both included, so 5.5 is wrong.
 */
const checkFigures = (values: Values): FieldErrors => ({
  ...Object.fromEntries(amounts.filter(name => (values[name] ?? 0) < 0).map(name => [name, 'wrong'])),
  ...(values.rating && (values.rating < 0 || values.rating > 5) ? { rating: 'wrong' } : {}),
})

/**
 * A new customer belongs to the member who enters him, unless that member sees all customers or has chosen another
 * member.
 */
export const firstAssignment = (
  context: Context,
  given?: number | null,
): Pick<Row, 'member_id' | 'creation_method'> => {
  // Read before `given` is looked at, so the session must have a member even when another one is
  // chosen.
  const own = context.member!.id
  const member_id = given ?? (seesEveryone(context) ? null : own)
  // With own id 7, a given 9 yields `assigned` and a given 7 yields `direct`. Nobody at all, as
  // for a member who sees everyone and chose none, is also `direct`.
  return { member_id, creation_method: member_id && member_id !== own ? 'assigned' : 'direct' }
}

/**
 * Takes the row as it was before the change: a customer who already had a member is `reassigned`,
 * one without is `assigned`.
 */
export const methodAfterHandover = ({ member_id }: Pick<Row, 'member_id'>) => (member_id ? 'reassigned' : 'assigned')

const completeNew = async (context: Context, values: Values) => {
  Object.assign(values, firstAssignment(context, values.member_id))
  if (!values.sub_status_id) Object.assign(values, firstStatus(await allStatuses(context), values.status_id))
}

/**
 * A field that was not sent never counts as changed, but for a new customer a sent null does.
 * Comparison is by identity, so a newly parsed object such as `custom` counts as changed even with
 * equal content. Values are read at the time of the call, so later writes to them are seen.
 */
const changes = (values: Readonly<Values>, before?: Row) => (name: keyof Row) =>
  name in values && values[name] !== before?.[name]

const ownValues = async (context: Context, values: Readonly<Values>, before?: Row) => {
  const { root_type } = { ...before, ...values } as Row
  return readCustom(context, await fieldDefinitions(context), root_type, asObject(values.custom), before?.custom)
}

export const completeCustomer = async (context: Context, values: Values, before?: Row) => {
  const changed = changes(values, before)
  if (!before) await completeNew(context, values)
  else if (changed('member_id') && values.member_id) values.creation_method = methodAfterHandover(before)
  // A currency sent as null becomes the base currency. If the key is absent, nothing is added, so
  // an update of other fields leaves the stored currency alone.
  if ('currency' in values) values.currency ??= await baseCurrency(context)
  if (values.lms) {
    const { stage = 'pending', is_working } = asObject(values.lms)
    values.lms = { stage, is_working: isTruthy(is_working) }
  }
  if (changed('custom') || changed('root_type')) values.custom = (await ownValues(context, values, before)).custom
}

/** The fields that the company has marked as required in the form. A hidden one cannot be filled in. */
const markedFields = async (context: Context) => {
  const marks = asObject(await settingValue(context, 'shared', 'interface_flags'))
  return Object.entries(requirableFields)
    .filter(([name]) => marks[`customer-${name}`]?.required && !marks[`customer-${name}`].hidden)
    .map(([, field]) => field)
}

/** An area must lie in the province that was sent with it. */
const faultOfArea = async ({ db }: Context, { area_id, state_id }: Row) => {
  if (!area_id || !state_id) return {}
  const [area] = await db.select().from(areas).where(eq(areas.id, area_id))
  // An area without a province of its own fits any. If the area has 3 and 5 was sent, the fault
  // falls on `area_id`.
  return (area.state_id ?? state_id) === state_id ? {} : { area_id: texts.other_province }
}

/** Judges only what is given. So another record, such as a lead, becomes a customer by what it can hold. */
export const checkCustomer = async (context: Context, values: Readonly<Values>, before?: Row) => {
  const changed = (...names: (keyof Row)[]) => names.some(changes(values, before))
  // Rules that join several fields need the merged record: when only `state_id` is sent, the
  // stored area is still compared with it.
  const customer = { ...before, ...values } as Row
  const errors = checkFigures(values)
  if (before?.location && changed('location') && !context.member?.is_owner) errors.location = texts.location_locked
  if (changed('root_type') && !(await enabledRoots(context)).includes(customer.root_type)) errors.root_type = 'wrong'
  const currencyFault = changed('currency') && (await faultOfCurrency(context, values.currency!, before))
  if (currencyFault) errors.currency = currencyFault
  if (changed('country_code', 'state_id')) Object.assign(errors, await checkPlace(context, customer))
  if (changed('area_id', 'state_id')) Object.assign(errors, await faultOfArea(context, customer))
  // Skipped when the session belongs to a customer. Only changed fields are judged, so an old
  // record with a gap can still be saved as long as that field is not sent.
  if (!context.customer)
    for (const name of await markedFields(context)) if (changed(name) && !customer[name]) errors[name] = 'required'
  if (changed('status_id', 'sub_status_id', 'kind_id', 'sub_kind_id'))
    Object.assign(errors, await checkClasses(context, customer))
  // Comes after the check of the classes, so that `required` replaces whatever fault was found for
  // an emptied status.
  for (const name of ['status_id', 'sub_status_id'] as const)
    if (changed(name) && !values[name]) errors[name] = 'required'

  if (values.lms && !studentStages.includes(values.lms.stage)) errors.stage = 'wrong'
  if (changed('custom', 'root_type')) Object.assign(errors, (await ownValues(context, values, before)).errors)
  return errors
}
