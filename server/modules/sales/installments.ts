/*
 * Answers requests to list, plan, change and delete the installments of documents, and to divide
 * one payment among several documents. Each request first passes checkAccess, which looks for the
 * document itself and then for an order that leads to it. Sent values then go through readValues,
 * which asks for the right to confirm where a completed payment needs it, before the payments
 * module stores them. Changes and deletions begin with stored, which holds the books, reads the
 * row and checks access to its document.
 */
import { inSeconds, isLockedInstallment } from '@contract/installments'
import { modelClass } from '@contract/models'
import { roundMoney } from '@contract/money'
import { isTruthy } from '@contract/values'
import { and, eq } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { done } from '../../core/answers'
import { reshaped } from '../../core/asking'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { del, get, post, put } from '../../core/endpoint'
import { readInput } from '../../core/input'
import { asId, asIds, asList, asObject } from '../../core/query'
import { forbidden, invalid, notFound, Refusal } from '../../core/refusal'
import { refuseChanged, refuseStale } from '../../core/resource'
import { visibleRecord, visibleRecords } from '../../core/visible-record'
import { holdBooks, type Reference } from '../books'
import {
  cancelInstallment,
  collect,
  collectingDocument,
  installmentRecord,
  installmentsOf,
  mostPaidAtOnce,
  saveInstallment,
  type InstallmentValues,
} from '../payments'
import { scheduledPayments, type InstallmentRow } from '../payments/tables'
import { leftToCollect } from './access'
import { salesOrders } from './tables'
import { texts } from './texts'

const path = 'modules/common/sales/scheduled-payments'

/**
 * These are the names that readInput gets. The flag is_bank is not among them because readValues
 * derives it from is_bank_payment.
 */
const fields = [
  'status',
  'pay_at',
  'amount',
  'discount',
  'notes',
  'method',
  'treasury_id',
  'bank_account_id',
  'cash_receipt_id',
  'confirmed_at',
  'revenue_id',
]

/** The column through which an order is found by such a document: by its own id, or by its invoice. */
const namedByOrders = new Map<string, PgColumn>([
  [modelClass.salesOrder, salesOrders.id],
  [modelClass.invoice, salesOrders.invoice_id],
])

/** Those of these documents whose order the caller can open or change. */
const throughOrders = async (context: Context, type: string, ids: number[], toChange: boolean) => {
  const column = namedByOrders.get(type)
  // Other types of document cannot be reached through an order. The empty list makes checkAccess
  // answer that they were not found.
  if (!column) return []
  const named = await context.db
    .select({ id: column, order: salesOrders.id })
    .from(salesOrders)
    .where(among(column, ids))
  const orders = named.map(({ order }) => order)
  const open = new Set<unknown>((await visibleRecords(context, modelClass.salesOrder, orders, { toChange })).keys())
  // The second query runs only if some order is not visible in the usual way. It adds those that
  // meet the condition of leftToCollect.
  if (orders.some(id => !open.has(id))) {
    const left = and(among(salesOrders.id, orders), leftToCollect(context))
    for (const { id } of await context.db.select({ id: salesOrders.id }).from(salesOrders).where(left)) open.add(id)
  }
  // Gives back ids of the type that was asked for, not order ids: if invoice 7 belongs to the open
  // order 31, the result contains 7.
  return named.filter(({ order }) => open.has(order)).map(({ id }) => id)
}

const mayConfirm = ({ can }: Context) => can('common_sop_confirmation')

export const checkMayConfirm = (context: Context) => {
  if (!mayConfirm(context)) throw new Refusal(403, texts.not_to_confirm)
}

/** Sales that count as paid at once. If the seller could reduce the paid amount later, he could keep the difference. */
const paidAtOnce: string[] = [modelClass.posOrder, modelClass.ecomOrder]

/**
 * Whoever can open a document can see its installments; for an invoice, whoever can open its order. Changing them needs
 * the right to change the document or to confirm payments.
 */
const checkAccess = async (context: Context, type: string, ids: number[], { toChange = true } = {}) => {
  const byRight = toChange && !mayConfirm(context)
  const open =
    type === modelClass.salesOrder ? undefined : await visibleRecords(context, type, ids, { toChange, byRight })
  // For a sales order nothing was looked up above, so all ids count as not yet found and go
  // through throughOrders.
  const others = ids.filter(id => !open?.has(id))
  if (toChange && open?.size && paidAtOnce.includes(type)) checkMayConfirm(context)
  // Documents that were all found directly are done here. The check of sales rights below concerns
  // only requests in which an order had to open the way.
  if (!others.length) return
  const reached = new Set<unknown>(await throughOrders(context, type, others, toChange))
  // One unreachable id refuses the whole request, so a payment is never divided among just the
  // reachable documents.
  if (!others.every(id => reached.has(id))) throw notFound()
  if (toChange && !context.can('common_sales_orders_create', 'common_sales_orders_update', 'common_sop_confirmation'))
    throw forbidden()
}

/** Each document once, even if it is named several times. */
const namedDocuments = async (context: Context, type: unknown, given: unknown, options?: { toChange: boolean }) => {
  // Ids that asId cannot read are dropped, and [5, 5, 8] becomes 5 and 8. If nothing is left, the
  // request fails instead of passing with no document.
  const ids = [...new Set(asIds(given))].flatMap(id => asId(id) ?? [])
  if (!ids.length || typeof type !== 'string') throw invalid({ payable_id: 'required' })
  await checkAccess(context, type, ids, options)
  return ids.map((id): Reference => ({ type, id }))
}

/** The record from which a payment is entered, such as a call. */
export const completingRecord = async (context: Context, { completable_type, completable_id }: Context['body']) =>
  completable_type && completable_id
    ? { completable_type, completable_id: (await visibleRecord(context, completable_type, completable_id)).id }
    : {}

/** A form sends back everything that it has received. So only values that differ need the right to confirm payments. */
const readValues = async (context: Context, sent: Context['body'], before?: InstallmentRow) => {
  const values: InstallmentValues = {
    ...(await readInput(context, scheduledPayments, fields, sent, { partial: true, before })),
    is_bank: isTruthy(sent.is_bank_payment),
  }
  // A form without a status is judged by the stored one, so a change to a completed installment
  // still reaches the checks below.
  if ((values.status ?? before?.status) !== 'completed') return values

  // Compares only whether there is a confirmation, not its time. A form that sends another time
  // for a confirmed installment therefore leaves the stored time as it is.
  if (values.confirmed_at === undefined || Boolean(values.confirmed_at) === Boolean(before?.confirmed_at))
    delete values.confirmed_at
  if (!values.revenue_id || values.revenue_id === before?.revenue_id) delete values.revenue_id
  // Tests for the key and not the value, so taking a confirmation back with null also needs the
  // right. The deletions above must come first, or an unchanged form would be refused.
  if ('confirmed_at' in values || 'revenue_id' in values) checkMayConfirm(context)
  // The record comes from the body of the request, not from the entry, so all completed entries of
  // a bulk request share it. An installment that was already completed keeps its own.
  return before?.status === 'completed' ? values : { ...values, ...(await completingRecord(context, context.body)) }
}

const checkChange = (context: Context, before: InstallmentRow, values: InstallmentValues) => {
  const next = { ...before, ...values }
  // Rounds before comparing: with two decimals and a stored 100, a sent 100.004 passes and 100.01
  // is refused.
  if (roundMoney(next.amount, before.currency) > before.amount) throw invalid({ amount: texts.only_lowered })
  const kept = ['status', 'method', 'treasury_id', 'bank_account_id'] as const
  const changed =
    kept.some(field => next[field] !== before[field]) ||
    inSeconds(next.pay_at) !== inSeconds(before.pay_at) ||
    (next.notes ?? '') !== (before.notes ?? '')
  // The lock concerns the fields compared above. Times count by the second, and missing notes
  // equal empty ones, so a form sent back unchanged passes.
  if (changed && isLockedInstallment(before, context.timeZone, now(context)))
    throw new Refusal(409, texts.installment_locked)
}

const stored = async (context: Context) => {
  // Comes before the query, so that the later checks of version, lock and amount rest on a row
  // read while the books are held.
  await holdBooks(context)
  const [row] = await context.db
    .select()
    .from(scheduledPayments)
    .where(eq(scheduledPayments.id, asId(context.params.id) ?? 0))
  if (!row) throw notFound()
  const document = { type: row.payable_type, id: row.payable_id }
  await checkAccess(context, row.payable_type!, [row.payable_id!])
  return { row, document }
}

const list = async (context: Context) => {
  const { payable_type, payable_id } = context.query
  const [meant] = await namedDocuments(context, payable_type, payable_id, { toChange: false })
  // The installments and the payable in the answer belong to the document returned here, which
  // need not be the one named in the query.
  const [document, { total, currency, name }] = await collectingDocument(context, meant)
  const data = await installmentRecord.complete(context, await installmentsOf(context, document))
  return { data, extra: { payable: { id: document.id, model_name: document.type, total, currency, name } } }
}

/** A changed amount must be confirmed again. */
const isOtherSum = (before: InstallmentRow, values: InstallmentValues) =>
  (['amount', 'discount'] as const).some(
    field => roundMoney(values[field] ?? before[field], before.currency) !== before[field],
  )

/** Plans or completes an installment with the values of a form. With `before`, changes that installment. */
export const enterInstallment = async (
  context: Context,
  document: Reference,
  sent: Context['body'],
  before?: InstallmentRow,
) => {
  const values = await readValues(context, sent, before)
  if (before) {
    checkChange(context, before, values)
    // Set after readValues, so the caller needs no right for it: if he lowers a confirmed 100 to
    // 80, the 80 is stored unconfirmed.
    if (!mayConfirm(context) && isOtherSum(before, values)) values.confirmed_at = null
  }
  return saveInstallment(context, document, { ...values, id: before?.id })
}

/** A paid installment of a past day can be deleted only by the owner, beginning with the last one. */
export const withdrawInstallment = async (context: Context, document: Reference, row: InstallmentRow) => {
  if (isLockedInstallment(row, context.timeZone, now(context))) {
    // Last means last in the order of installmentsOf. Requests of an API client are refused here
    // even if the member is the owner.
    const last = (await installmentsOf(context, document)).at(-1)
    if (!context.member!.is_owner || context.api_client || last?.id !== row.id)
      throw new Refusal(403, texts.installment_kept)
  }
  await cancelInstallment(context, row.id)
}

const planFor = async (context: Context, entries: Context['body'][]) => {
  // Access is checked once for all entries, and only the first named document receives them.
  const [document] = await namedDocuments(context, context.body.payable_type, context.body.payable_id)
  const rows = []
  // Entries are stored one after another, so each is saved after those before it and the answer
  // keeps their order.
  for (const entry of entries) rows.push(await enterInstallment(context, document, entry))
  return installmentRecord.complete(context, rows)
}

const create = async (context: Context) => done(context, 'created', (await planFor(context, [context.body]))[0])

export const longestPlan = 600

const createMany = async (context: Context) => {
  const entries = asList(context.body.payments).map(asObject)
  // A plan of 600 entries passes, while an empty one or one of 601 is refused before anything is
  // stored.
  if (!entries.length || entries.length > longestPlan) throw invalid({ payments: 'wrong' })
  return done(context, 'created', await planFor(context, entries))
}

/** Divides one payment among several documents. */
const spread = async (context: Context) => {
  const { body } = context
  if (body.status === 'pending') throw invalid({ status: 'wrong' })
  const documents = await namedDocuments(context, body.payable_type, body.payable_id)
  // Counts documents after duplicates are removed, so naming one twice does not use up the limit.
  if (documents.length > mostPaidAtOnce) throw invalid({ payable_id: 'too_many_entries' })
  // The status is set before readValues runs, so the checks for completed payments apply even if
  // the form names no status.
  const rows = await collect(context, documents, await readValues(context, reshaped(body, { status: 'completed' })))
  return done(context, 'created', await installmentRecord.complete(context, rows))
}

const update = async (context: Context) => {
  const { row, document } = await stored(context)
  // Both refusals must come before enterInstallment, which stores the new values.
  refuseStale(context.body.version, row.updated_at)
  refuseChanged(context.body, row)
  const { id } = await enterInstallment(context, document, context.body, row)
  return done(context, 'updated', await installmentRecord.find(context, id))
}

const remove = async (context: Context) => {
  const { row, document } = await stored(context)
  // The version is taken from the query here, whereas update takes it from the body.
  refuseStale(context.query.version, row.updated_at)
  await withdrawInstallment(context, document, row)
  return done(context, 'deleted')
}

export default [
  get(path, list),
  post(path, create),
  post(`${path}/bulk`, createMany),
  post(`${path}/multi`, spread),
  put(`${path}/{id}`, update),
  del(`${path}/{id}`, remove),
]
