/*
 * Brings an order's payments into line with its payment type after a save. The order and its
 * invoice are synced before the installments are read. Then an uninvoiced order that is not cash
 * goes to `forgetCash`, and one that has newly become cash is collected. A confirmation in the
 * body comes last and applies only to a completed payment.
 */
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { asDate } from '../../core/query'
import {
  checkNoPlan,
  collectInCash,
  enteredToday,
  forgetCash,
  installmentsOf,
  saveInstallment,
  syncPayable,
} from '../payments'
import { invoiceOf, orderReference } from './documents'
import { checkMayConfirm, completingRecord } from './installments'
import type { OrderRow } from './tables'

/** Updates an order's payments after the order has been saved. */
export const followPaymentType = async (
  context: Context,
  order: OrderRow,
  body: Context['body'],
  before?: OrderRow,
) => {
  const document = orderReference(order.id)
  if (before) await syncPayable(context, document)
  const invoice = invoiceOf(order)
  if (invoice) await syncPayable(context, invoice)
  const planned = await installmentsOf(context, invoice ?? document)

  if (order.payment_type !== 'cash') {
    if (!order.invoice_id) await forgetCash(context, document, planned)
    return
  }
  // Only once: whoever deletes the payment later says that the customer has not paid.
  const isNew = before?.payment_type !== 'cash' || !before.currency_sales
  // A cash order that was worth 0 also counts as new: raised from 0 to 300 it is collected, raised
  // from 200 to 300 it is not.
  const isCollected = isNew && !order.invoice_id
  if (isCollected && before?.payment_type === 'installment') await checkNoPlan(context, document)
  // Whoever chooses cash on a later day has received it now.
  const completed_at = before && !(await enteredToday(context))(before) ? now(context) : undefined
  const payment = isCollected
    ? await collectInCash(context, document, { ...(await completingRecord(context, body)), completed_at })
    : planned[0]

  if (body.cash_payment_confirmation === undefined || payment?.status !== 'completed') return
  const confirmed_at = asDate(body.cash_payment_confirmation) ?? null
  // Only a switch between confirmed and unconfirmed goes on; another date for a confirmed payment
  // changes nothing.
  if (Boolean(confirmed_at) === Boolean(payment.confirmed_at)) return
  checkMayConfirm(context)
  await saveInstallment(context, document, { id: payment.id, confirmed_at })
}
