import { roundMoney } from '@contract/money'
import { inArray } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { Refusal } from '../../core/refusal'
import { findAccount, holdBooks, unpostJournal, type Reference } from '../books'
import { placeOn, removeInstallment, splitOff } from './installment-rows'
import { syncPayments } from './pay'
import { amountOf, belowPaid, dueAfter, findPayable, loadPayable, paidOutAs, payableOf, type Payable } from './payables'
import { changeRow } from './rows'
import { followsTotal, installmentsOf, isCompleted, isFirm, bookInstallments } from './installment-bookings'
import { revenues, scheduledPayments, type InstallmentRow } from './tables'
import { changeInstallment, enteredToday } from './taking-back'
import { texts } from './texts'

// Keeps the installments of a document in line with it when it is saved, published, canceled or deleted.

const isTakenOver = (row: InstallmentRow) => row.entered_on !== row.payable_type && row.order_id !== null

/** An invoice takes over its order's installments up to its total, beginning with completed ones. */
const takeOver = async (context: Context, invoice: Reference, payable: Payable, order: Reference) => {
  const offered = await installmentsOf(context, order)
  if (offered.some(row => row.currency !== payable.currency)) throw new Refusal(409, texts.paid_is_fixed)
  for (const row of [...offered.filter(isCompleted), ...offered.filter(row => !isCompleted(row))]) {
    const own = await installmentsOf(context, invoice)
    // Money that was really received for the order takes priority over amounts that the invoice only assumes or plans.
    const room = dueAfter(
      payable,
      isCompleted(row) ? own.filter(one => isFirm(one) || (isCompleted(one) && isTakenOver(one))) : own,
    )
    if (room > 0)
      await changeRow(context, scheduledPayments, await splitOff(context, row, room), placeOn(invoice, payable))
  }
}

/** Gives installments back to their orders, and returns those orders. */
const handBack = async (context: Context, rows: InstallmentRow[]) => {
  const orders = new Map<number, Reference>()
  for (const row of rows) {
    const order = { type: row.entered_on, id: row.order_id! }
    orders.set(order.id, order)
    await changeRow(context, scheduledPayments, row, placeOn(order, await loadPayable(context, order)))
  }
  return [...orders.values()]
}

/** An invoice can charge, and be paid, more than was ordered. Its order alone cannot hold that money. */
const isOverpaid = async (context: Context, order: Reference) => {
  const { total, currency } = await loadPayable(context, order)
  return amountOf((await installmentsOf(context, order)).filter(isFirm), currency) > total
}

/**
 * Releases the money of a document that was deleted, canceled or turned into a draft again. Only a draft keeps its
 * planned installments.
 */
const release = async (context: Context, document: Reference, payable?: Payable) => {
  const rows = await installmentsOf(context, document)
  const own = rows.filter(row => !isTakenOver(row))
  if (own.some(isFirm)) throw new Refusal(409, texts.has_payments)
  const orders = await handBack(context, rows.filter(isTakenOver))
  for (const row of own)
    if (payable?.state === 'draft' && !isCompleted(row))
      await changeRow(context, scheduledPayments, row, placeOn(document, payable))
    else await removeInstallment(context, row)
  await unpostJournal(context, document, 'return_settlement')
  await bookInstallments(
    context,
    [],
    own.map(row => row.revenue_id),
  )
  for (const order of orders) {
    if (await isOverpaid(context, order)) throw new Refusal(409, texts.has_payments)
    await syncPayable(context, order)
  }
}

const checkFirm = async (context: Context, payable: Payable, firm: InstallmentRow[]) => {
  if (!firm.length) return
  const ids = firm.flatMap(row => row.revenue_id ?? [])
  const received = await context.db.select().from(revenues).where(inArray(revenues.id, ids))
  const account = await findAccount(context, payable.account)
  if (firm.some(row => row.currency !== payable.currency) || received.some(row => row.ga_account_id !== account.id))
    throw new Refusal(409, texts.paid_is_fixed)
  const paid = amountOf(firm, payable.currency)
  if (paid > payable.total) throw belowPaid(paid, payable.currency, texts.below_received)
}

/**
 * Adjusts the installment of a cash sale to everything that is not paid otherwise. It can always become smaller, but larger
 * only on the day on which it was entered, and never if it came from the order: what is charged later, nobody has paid yet.
 * In another currency the amounts can't be compared, so all of it still counts as paid.
 */
const followTotal = async (context: Context, payable: Payable, rows: InstallmentRow[], isConverted: boolean) => {
  const following = rows.filter(followsTotal)
  if (!following.length) return
  const firm = rows.filter(isFirm).map(({ amount }) => ({ amount }))
  const isOfToday = await enteredToday(context)
  const grows = (row: InstallmentRow) => !isTakenOver(row) && (!isCompleted(row) || isConverted || isOfToday(row))
  let room = dueAfter({ ...payable, returns: [] }, firm)
  for (const row of [...following.filter(row => !grows(row)), ...following.filter(grows)]) {
    const amount = grows(row) ? room : Math.min(row.amount, room)
    room = roundMoney(room - amount, payable.currency)
    if (amount <= 0) await removeInstallment(context, row)
    else await changeInstallment(context, row, { amount, discount: Math.min(row.discount, amount) })
  }
}

/**
 * Call it after a document was saved, published, canceled or deleted, and for an invoice also after its returns have
 * changed. It updates the payments for the document, or refuses the change.
 */
export const syncPayable = async (context: Context, document: Reference): Promise<void> => {
  await holdBooks(context)
  if (paidOutAs(document.type)) return syncPayments(context, document)
  const payable = await findPayable(context, document)
  if (payable?.state !== 'open') return release(context, document, payable)

  const strays = (await installmentsOf(context, document)).filter(
    row => isTakenOver(row) && row.order_id !== payable.order?.id,
  )
  const orders = await handBack(context, strays)
  if (payable.order) {
    orders.push(payable.order)
    await takeOver(context, document, payable, payable.order)
  }
  const rows = await installmentsOf(context, document)
  await checkFirm(context, payable, rows.filter(isFirm))
  const placed = []
  for (const row of rows) placed.push(await changeInstallment(context, row, placeOn(document, payable)))
  const isConverted = rows.some(row => row.currency !== payable.currency)
  if (!payable.invoice) await followTotal(context, payable, placed, isConverted)
  await bookInstallments(
    context,
    [document, ...orders],
    rows.map(row => row.revenue_id),
  )
}

/**
 * Fixes the collected cash at its present amount. It no longer follows the total, because the document is now paid in
 * installments.
 */
export const keepAsPaid = async (context: Context, document: Reference) => {
  await holdBooks(context)
  for (const row of await installmentsOf(context, document))
    await changeRow(context, scheduledPayments, row, { is_automatic: false })
}

/**
 * Call it after money of these installments was lost, for example by a bounced check. The remaining advance of an order
 * then pays for more of the document. But the cash installment must not grow to replace the lost money.
 */
export const afterTakingBack = async (context: Context, installments: InstallmentRow[]) => {
  for (const document of installments.filter(isCompleted).map(payableOf)) {
    await keepAsPaid(context, document)
    await syncPayable(context, document)
  }
}
