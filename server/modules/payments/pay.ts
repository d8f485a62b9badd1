import { modelClass } from '@contract/models'
import type { Context } from '../../core/context'
import { Refusal } from '../../core/refusal'
import {
  credit,
  debit,
  findAccount,
  holdBooks,
  postJournal,
  restTo,
  unpostJournal,
  walletOf,
  type Reference,
} from '../books'
import { baseCurrency } from '../common/exchange-rates'
import { movement, outgoing, type MovementValues } from './flows'
import * as payables from './payables'
import { changeRow, deleteRow, insertRow, rowOf } from './rows'
import { payments, type PaymentRow } from './tables'
import { texts } from './texts'
import { chooseWallet } from './wallet'

// Payments for documents, such as purchase invoices. One without a document is a general expense.

export const paymentsOf = ({ db }: Context, document: Reference) =>
  db.select().from(payments).where(payables.namesPayable(payments, document)).orderBy(payments.id)

/** The money is booked at the exchange rate of its day, but the party's account at the document's rate. */
const postPayment = (context: Context, payment: PaymentRow, relief?: { rate: number; base: number }) => {
  const { id, amount, paid_at: date, branch_id, currency, currency_rate: rate } = payment
  return postJournal(context, { type: modelClass.gfPayment, id }, 'gf_payment', {
    date,
    branch_id,
    currency,
    rate,
    lines: [
      debit(payment.ga_account_id, amount, relief),
      credit(outgoing.withoutMoney[payment.method] ?? walletOf(payment), amount),
      restTo('exchange'),
    ],
  })
}

/**
 * Refuses a change of a document that its payments do not allow. Otherwise books the payments again at the document's
 * present rate.
 */
export const syncPayments = async (context: Context, document: Reference) => {
  const paid = await paymentsOf(context, document)
  if (!paid.length) return
  const payable = await payables.findPayable(context, document)
  if (payable?.state !== 'open') throw new Refusal(409, texts.has_payments)
  const { currency, rate, total } = payable
  const account = await findAccount(context, payable.account)
  if (paid.some(payment => payment.currency !== currency || payment.ga_account_id !== account.id))
    throw new Refusal(409, texts.paid_is_fixed)
  if (payables.amountOf(paid, currency) > total) throw payables.belowPaid(payables.amountOf(paid, currency), currency)

  const amounts = paid.map(({ amount }) => amount)
  const reliefs = payables.worthsAt(amounts, rate, await baseCurrency(context))
  for (const [index, payment] of paid.entries()) await postPayment(context, payment, { rate, base: reliefs[index] })
}

/**
 * Those of these documents that have something to pay. A document that cannot accept money yet is included, so that
 * paying it is refused.
 */
export const owing = async (context: Context, documents: Reference[]) => {
  await holdBooks(context)
  const found = []
  for (const document of documents) {
    const payable = await payables.loadPayable(context, document)
    if (payable.state !== 'open' || payables.dueAfter(payable, await paymentsOf(context, document)) > 0)
      found.push(document)
  }
  return found
}

/**
 * Pays for a document in its currency, at most what is due; without an amount, everything due. Without a document, it
 * is a general expense. With an `id`, changes that payment. An advance was paid before the document came, so it counts
 * whatever returns have left of that.
 */
export const pay = async (
  context: Context,
  meant: Reference | null,
  values: MovementValues,
  { isAdvance = false } = {},
) => {
  await holdBooks(context)
  const before = values.id ? await rowOf(context, payments, values.id) : undefined
  const document = before ? (before.payable_id ? payables.payableOf(before) : null) : meant
  const wallet = (currency = values.currency) => chooseWallet(context, { ...values, currency }, before)

  let next
  if (document) {
    const [kind, payable] = [payables.paidOutAs(document.type), await payables.loadPayable(context, document)]
    if (!kind || payable.state !== 'open') throw new Refusal(409, texts.not_payable)
    await kind.checkPayer?.(context, document.id)
    const { currency, branch_id } = payable
    const others = (await paymentsOf(context, document)).filter(({ id }) => id !== before?.id)
    const due = payables.dueAfter(isAdvance ? { ...payable, covered: 0 } : payable, others)
    if (due <= 0) throw payables.moreThanDue(due, currency)
    const amount = values.amount ?? before?.amount ?? due
    next = {
      ...(await movement(context, { ...values, ...(await wallet(currency)), amount, currency, branch_id }, before)),
      type: kind.key,
      payable_type: document.type,
      payable_id: document.id,
      ga_account_id: (await findAccount(context, payable.account)).id,
    }
    if (next.amount > due) throw payables.moreThanDue(due, currency)
  } else
    next = {
      ...(await movement(context, { ...values, ...(await wallet()) }, before)),
      ga_account_id: (await findAccount(context, 'general')).id,
    }

  const payment = await (before ? changeRow(context, payments, before, next) : insertRow(context, payments, next))
  await (document ? syncPayments(context, document) : postPayment(context, payment))
  return payment
}

/** Deletes a payment, so that its document is due again. */
export const cancelPayment = async (context: Context, id: number) => {
  await holdBooks(context)
  const payment = await rowOf(context, payments, id)
  await unpostJournal(context, { type: modelClass.gfPayment, id })
  await deleteRow(context, payments, payment)
  if (payment.payable_id) await syncPayments(context, payables.payableOf(payment))
}
