import { resultDetails, type ResultData } from '@contract/crm'
import { sumMoney } from '@contract/money'
import { isTruthy } from '@contract/values'
import { and, eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { asBorder } from '../../core/dates'
import { missingReferences } from '../../core/input'
import { readPoint } from '../../core/places'
import { asId, asList, asNumber, asObject } from '../../core/query'
import { tie } from '../../core/record'
import { invalid, type FieldErrors } from '../../core/refusal'
import { enteredBy, type ResourceOptions } from '../../core/resource'
import { ownFieldsOf, readOwnValues } from '../common/own-fields'
import { openableCustomers, tagsNamed, texts as customerTexts } from '../customers'
import { customers } from '../customers/tables'
import { attachFiles } from '../files/record'
import { checkOrder, followOrder } from './orders'
import { renewCustomer } from './progress'
import type { saleItems } from './record'
import { faultOfRoom, refuseTakenRooms } from './rooms'
import { callFields, callItems, callParticipants, calls, callTags, callUnits, type CallRow } from './tables'
import { checkVisitPlace } from './visits'

type Options = ResourceOptions<typeof calls, { sale_items: typeof saleItems }>
type Step = (context: Context, call: CallRow, before?: CallRow) => Partial<CallRow> | Promise<Partial<CallRow>>

/** The request contains the kind of action, or only whether it is a visit. */
const kind: Step = ({ body }, call, before) => {
  const otherwise = before?.action_type === 'meeting' ? 'meeting' : 'call'
  const told = !body.action_type && body.is_visit !== undefined
  const action_type = told ? (isTruthy(body.is_visit) ? 'visit' : otherwise) : call.action_type
  return { action_type, is_visit: action_type === 'visit' }
}

const longestAction = 7 * 24 * 3600

/** Timers send fractions of seconds. */
const duration: Step = ({ body }) => {
  if (body.duration === undefined) return {}
  const seconds = asNumber(body.duration || 0) ?? -1
  if (seconds < 0 || seconds > longestAction) throw invalid({ duration: 'wrong' })
  return { duration: Math.round(seconds) }
}

/**
 * Keeps only the details that belong to the result. Otherwise a date from an earlier result would leave a follow-up.
 */
const outcome: Step = (context, { result, result_data, delivery_at }) => {
  const asked = resultDetails[result] ?? {}
  const given = asObject(result_data)
  const details: ResultData = {}
  for (const name of ['text', 'date', 'reason'] as const) {
    if (!asked[name] || !given[name]) continue
    if (typeof given[name] === 'object') throw invalid({ result_data: 'wrong' })
    details[name] = String(given[name]).trim()
  }
  const date = asBorder(details.date, context, false)
  if ((details.date && !date) || (details.reason && !asked.reason!.includes(details.reason)))
    throw invalid({ result_data: 'wrong' })
  return { result_data: details, reason: details.reason ?? null, follow_up_at: delivery_at ?? date ?? null }
}

/** A position that was already stored stays if the form sends none. */
const place: Step = ({ body }, _call, before) => {
  const location = body.location ? readPoint(body.location) : (before?.location ?? null)
  if (location === undefined) throw invalid({ location: 'wrong' })
  return { location }
}

const ownValues: Step = async (context, _call, before) => {
  if (before && context.body.custom === undefined) return {}
  const definitions = await ownFieldsOf(context, callFields)
  const { custom, errors } = readOwnValues(context, definitions, asObject(context.body.custom), before?.custom)
  if (Object.keys(errors).length) throw invalid(errors)
  return { custom }
}

/**
 * A member works with the customers whom he looks after, and with those whose action was assigned to him. An action
 * changes a customer's progress and completes follow-ups of others. So neither the right to read a customer is enough, nor
 * having worked with him before he was given to a colleague.
 */
export const worksWith = async (context: Context, id: number) =>
  (await context.db.$count(customers, and(eq(customers.id, id), openableCustomers(context, 'update')))) > 0

/** What an action says of how it goes on with the customer. All else is a record of what was done. */
const standing = ({ customer_id, assigned_member_id, result, result_data, delivery_at }: CallRow) =>
  [customer_id, assigned_member_id, result, result_data.date, Number(delivery_at)].join()

export const complete: Options['complete'] = async (context, values, before, { sale_items }) => {
  enteredBy('representative_id')(context, values, before)
  for (const step of [kind, duration, outcome, place, ownValues])
    Object.assign(values, await step(context, { ...before, ...values } as CallRow, before))
  values.sales_amount = sumMoney(sale_items.map(({ price, quantity }) => price * quantity))
}

export const check: Options['check'] = async (context, values, before): Promise<FieldErrors | void> => {
  const call = { ...before, ...values } as CallRow
  const { customer_id, possibility, forecasted_sales } = call
  if (possibility < 0 || possibility > 100) return { possibility: 'wrong' }
  if (forecasted_sales < 0) return { forecasted_sales: 'wrong' }
  if ((!before || standing(call) !== standing(before)) && !(await worksWith(context, customer_id)))
    return { customer_id: customerTexts.not_looked_after }
  await checkOrder(context, call, before)
  await checkVisitPlace(context, call, before)
  return faultOfRoom(context, call, before)
}

const ties = [
  ['items', callItems, 'item_id'],
  ['participants_ids', callParticipants, 'member_id'],
  ['real_estate_item_ids', callUnits, 'unit_id'],
] as const

export const saved: Options['saved'] = async (context, call, body, before) => {
  const own = { call_id: call.id }
  const changes = {}
  for (const [name, pairs, column] of ties) {
    if (body[name] === undefined) continue
    const ids = asList(body[name]).map(given => asId(given?.id ?? given) ?? 0)
    const rows = ids.map(id => ({ [column]: id }))
    if ((await missingReferences(context, pairs, rows)).length) throw invalid({ [name]: 'missing_record' })
    Object.assign(changes, await tie(context, pairs, own, column, ids))
  }
  if (body.tags !== undefined) {
    const ids = (await tagsNamed(context, body.tags)).map(({ id }) => id)
    Object.assign(changes, await tie(context, callTags, own, 'tag_id', ids))
  }
  await attachFiles(context, { type: calls, id: call.id }, body.files_ids)
  await followOrder(context, call, before)
  for (const id of new Set([call.customer_id, before?.customer_id]))
    if (id) await refuseTakenRooms(context, await renewCustomer(context, id))
  return changes
}
