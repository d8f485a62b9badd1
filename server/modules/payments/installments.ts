import { appRegistry } from '@contract/apps'
import { modelClass } from '@contract/models'
import { minorUnits, roundMoney, spreadMoney, sumMoney } from '@contract/money'
import { movesMoney } from '@contract/payments'
import { count, sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { noonOf, now } from '../../core/dates'
import { invalid, notFound, Refusal, unlessRefused } from '../../core/refusal'
import { findAccount, holdBooks, unpostJournal, type Reference, type WalletIds } from '../books'
import { settingValue } from '../settings/values'
import type { FlowValues } from './flows'
import {
  amountOf,
  dueAfter,
  loadPayable,
  moreThanDue,
  namesPayable,
  paidOutAs,
  payableOf,
  type Payable,
} from './payables'
import { placeOn, removeInstallment, splitOff } from './installment-rows'
import { changeRow, insertRow, withoutUndefined, refused, rowOf } from './rows'
import {
  followsTotal,
  installmentsOf,
  isCompleted,
  knownPayables,
  moneyOf,
  bookInstallments,
  tiedTo,
  writeAutomaticRevenue,
} from './installment-bookings'
import { afterTakingBack, keepAsPaid } from './sync'
import { revenues, scheduledPayments, type InstallmentRow } from './tables'
import { changeInstallment, checkForgiven } from './taking-back'
import { texts } from './texts'
import { chooseWallet, noWallet } from './wallet'

// Installments are planned, completed and called off here: all money of customers for documents.

type Written = 'id' | 'status' | 'pay_at' | 'completed_at' | 'confirmed_at' | 'amount' | 'discount' | 'method' | 'notes'
type Links = 'revenue_id' | 'cash_receipt_id' | 'completable_type' | 'completable_id'

/**
 * Fields that are not given stay as they are. Details of a check and the exchange rate go to the revenue that is
 * created on completion.
 */
export type InstallmentValues = Partial<Pick<InstallmentRow, Written | Links> & WalletIds> &
  Pick<FlowValues, 'details' | 'check_status' | 'due_date' | 'currency_rate' | 'is_bank'>

/** The document that receives the money for `meant`. For an invoiced order that is its invoice. */
export const collectingDocument = async (context: Context, meant: Reference): Promise<[Reference, Payable]> => {
  if (paidOutAs(meant.type)) throw notFound()
  const payable = await loadPayable(context, meant)
  return payable.invoice ? collectingDocument(context, payable.invoice) : [meant, payable]
}

/** If a company has both apps, it can require an invoice before money is collected. */
export const collectsOnInvoices = async (context: Context) =>
  [appRegistry.CRM.key, appRegistry.Invoices.key].every(app => context.tenant.apps.includes(app)) &&
  (await settingValue(context, 'shared', 'collection_base')) === 'invoices'

const awaitsInvoice = async (context: Context, payable: Payable) =>
  payable.is === 'order' && (await collectsOnInvoices(context))

const dueOf = async (context: Context, document: Reference, payable: Payable) =>
  dueAfter(payable, (await installmentsOf(context, document)).filter(isCompleted))

/** What is due again. Whoever then pays it says himself how, and where the money goes. */
export const reopened = {
  ...noWallet,
  method: 'cash',
  status: 'pending',
  completed_at: null,
  confirmed_at: null,
  revenue_id: null,
  unearned: 0,
  member_id: null,
  call_id: null,
  completable_type: null,
  completable_id: null,
} as const

const completion = (context: Context, { completable_type = null, completable_id = null }: InstallmentValues) => ({
  completable_type,
  completable_id,
  member_id: context.member?.id ?? null,
  call_id: completable_type === modelClass.crmCall ? completable_id : null,
})

/**
 * A revenue that a member has entered can be linked if it belongs to the same customer and has enough money that is not
 * linked yet.
 */
const checkTie = async (context: Context, id: number, payable: Payable, money: number, installment?: number) => {
  const revenue = await unlessRefused(rowOf(context, revenues, id))
  const others = (await tiedTo(context, [id])).filter(row => row.id !== installment)
  const fits =
    revenue &&
    !revenue.canceled_at &&
    !revenue.is_automatic &&
    revenue.currency === payable.currency &&
    revenue.ga_account_id === (await findAccount(context, payable.account)).id &&
    sumMoney([money, ...others.map(moneyOf)], payable.currency) <= revenue.amount
  if (!fits) throw refused('revenue_id', texts.revenue_unfit)
}

/** The revenue of a completed installment: the chosen one, the existing one, or a new one. */
const revenueFor = async (
  context: Context,
  [document, payable]: [Reference, Payable],
  next: Pick<InstallmentRow, 'amount' | 'discount' | 'currency' | 'method' | keyof WalletIds> & { completed_at: Date },
  values: InstallmentValues,
  before?: InstallmentRow,
) => {
  const amount = moneyOf(next)
  if (!amount) return null
  const id = values.revenue_id || before?.revenue_id
  const own = id && id === before?.revenue_id ? await rowOf(context, revenues, id) : undefined
  if (id && !own?.is_automatic) {
    await checkTie(context, id, payable, amount, before?.id)
    return id
  }
  const { details, check_status, due_date, currency_rate } = values
  const { method, treasury_id, bank_account_id, completed_at: paid_at } = next
  const revenue = {
    details,
    check_status,
    due_date,
    currency_rate,
    method,
    treasury_id,
    bank_account_id,
    paid_at,
    amount: own?.amount ?? amount,
    notes: own ? undefined : values.notes,
  }
  return (await writeAutomaticRevenue(context, document, payable, revenue, own)).id
}

/** Whoever divides 1,000 by three leaves a cent for which nobody would ask. The installment that is planned last has it. */
const withLastCents = async ({ db }: Context, document: Reference, payable: Payable, amount: number) => {
  const { amount: asked, unearned } = scheduledPayments
  const [others] = await db
    .select({ count: count(), amount: sql`coalesce(sum(${asked} - ${unearned}), 0)`.mapWith(Number) })
    .from(scheduledPayments)
    .where(namesPayable(scheduledPayments, document))
  const rest = dueAfter(payable, [others, { amount }])
  const isRounding = rest > 0 && minorUnits(rest, payable.currency) <= others.count
  return isRounding ? roundMoney(amount + rest, payable.currency) : amount
}

/**
 * Plans or completes an installment of a document. With an `id`, changes that one.
 *
 * - `isPart`: the money is a part of a larger payment, which was checked as a whole. It comes in the way of that payment, whatever
 *   was planned. If it names no day, nobody had planned it, and it goes again when that payment is taken back.
 * - `isAssumed`: nobody has entered the money. A cash sale counts as paid.
 */
export const saveInstallment = async (
  context: Context,
  meant: Reference,
  values: InstallmentValues,
  { isPart = false, isAssumed = false } = {},
) => {
  await holdBooks(context)
  const before = values.id ? await rowOf(context, scheduledPayments, values.id) : undefined
  const [document, payable] = before
    ? [payableOf(before), await loadPayable(context, payableOf(before))]
    : await collectingDocument(context, meant)
  if (payable.state === 'canceled') throw new Refusal(409, texts.not_payable)

  // The plan binds nobody who makes a larger payment.
  const known = isPart ? { ...before, ...reopened } : before
  const given = { ...known, ...withoutUndefined(values) }
  const { status = 'pending', notes = null, cash_receipt_id = null } = given
  // What was settled without money and taken back is due in money.
  const isTakenBack = before?.status === 'completed' && status === 'pending' && !movesMoney(before.method)
  const method = isTakenBack && given.method === before.method ? reopened.method : (given.method ?? 'cash')
  const [amount, discount] = [given.amount, given.discount].map(value => roundMoney(value ?? 0, payable.currency))
  if (!(amount > 0)) throw invalid({ amount: 'above_zero' })
  if (discount < 0) throw invalid({ discount: 'wrong' })
  if (discount > amount) throw refused('discount', texts.discount_above_amount)
  // Only who takes the money must know which account it goes to.
  const { treasury_id, bank_account_id, is_bank } = values
  const asked = status === 'completed' && { is_bank, method: values.method, currency: payable.currency }
  const wallet = { treasury_id, bank_account_id, ...asked }
  const plan = {
    ...placeOn(document, payable),
    ...(await chooseWallet(context, wallet, known)),
    status,
    method,
    notes,
    cash_receipt_id,
    amount: !before && status === 'pending' ? await withLastCents(context, document, payable, amount) : amount,
    discount,
    pay_at:
      before && given.pay_at === before.pay_at
        ? before.pay_at
        : await noonOf(context, given.pay_at ?? given.completed_at ?? undefined),
  }

  // What only a payment had asked for is due as before it came, unless another day is named.
  if (before?.is_unplanned && status === 'pending' && plan.pay_at.getTime() === before.pay_at.getTime())
    plan.pay_at = await noonOf(context, payable.due_on ?? payable.date)

  let next: typeof scheduledPayments.$inferInsert = {
    ...reopened,
    ...plan,
    entered_on: before?.entered_on ?? document.type,
    is_unplanned: status === 'completed' && (before?.is_unplanned ?? (isPart && !values.pay_at)),
  }
  if (status === 'completed') {
    const paid = before && isCompleted(before) ? before : undefined
    if (payable.state !== 'open') throw new Refusal(409, texts.not_payable)
    if (!paid && (await awaitsInvoice(context, payable))) throw new Refusal(409, texts.collected_on_invoices)
    const rows = await installmentsOf(context, document)
    const due = dueAfter(payable, rows.filter(isCompleted))
    const room = sumMoney([Math.max(0, due), paid?.amount ?? 0], payable.currency)
    if (amount > room) throw moreThanDue(room, payable.currency)
    // Nobody had planned it if the plan would then ask for more than is due.
    if (!before) {
      const waiting = rows.filter(row => !isCompleted(row))
      next.is_unplanned ||= amountOf([...waiting, { amount }], payable.currency) > room
    }
    // Whoever pays for what was added to a cash sale has paid the rest before.
    if (!paid && !isAssumed && rows.some(row => isCompleted(row) && row.is_automatic))
      await keepAsPaid(context, document)
    if (!isPart) await checkForgiven(context, [document, payable], { ...plan, revenue_id: values.revenue_id }, before)
    const completed = { ...plan, completed_at: given.completed_at ?? paid?.completed_at ?? now(context) }
    next = {
      ...completed,
      ...(!paid && completion(context, values)),
      entered_on: next.entered_on,
      is_unplanned: next.is_unplanned,
      confirmed_at: given.confirmed_at ?? null,
      revenue_id: await revenueFor(context, [document, payable], completed, values, before),
    }
  }
  const untouched = (['status', 'amount', 'discount', 'revenue_id'] as const).every(
    name => before?.[name] === next[name],
  )
  const { id } = await (before
    ? changeInstallment(context, before, { ...next, is_automatic: before.is_automatic && untouched })
    : insertRow(context, scheduledPayments, next))

  if (status === 'completed' || before?.status === 'completed') {
    if (status === 'pending') await unpostJournal(context, { type: modelClass.scheduledPayment, id })
    await bookInstallments(context, [document], [before?.revenue_id], knownPayables(context, [[document, payable]]))
  }
  if (before && (status === 'pending' || amount < before.amount)) await afterTakingBack(context, [before])
  return rowOf(context, scheduledPayments, id)
}

/** Deletes an installment. A revenue that was created for it is canceled; a linked revenue becomes free again. */
export const cancelInstallment = async (context: Context, id: number) => {
  await holdBooks(context)
  const installment = await rowOf(context, scheduledPayments, id)
  await removeInstallment(context, installment)
  await bookInstallments(context, [payableOf(installment)], [installment.revenue_id])
  await afterTakingBack(context, [installment])
}

/**
 * When a document changes to payment in installments, its cash is no longer assumed to be paid. No real money is lost
 * by that.
 */
export const forgetCash = async (context: Context, document: Reference, rows: InstallmentRow[]) => {
  await holdBooks(context)
  const cash = rows.filter(followsTotal)
  for (const row of cash) await removeInstallment(context, row)
  await bookInstallments(
    context,
    [document],
    cash.map(({ revenue_id }) => revenue_id),
  )
}

/**
 * Divides money among documents, the oldest first, and within each among its pending installments, the oldest first.
 * Installments are split or added where needed. Without an amount, everything due is paid.
 */
export const collect = async (
  context: Context,
  meant: Reference[],
  values: Omit<InstallmentValues, 'id' | 'status'>,
) => {
  await holdBooks(context)
  const documents = new Map<string, [Reference, Payable]>()
  for (const one of meant) {
    const found = await collectingDocument(context, one)
    documents.set(`${found[0].type} ${found[0].id}`, found)
  }
  const dues = []
  for (const [document, payable] of documents.values()) {
    if (payable.state !== 'open') throw new Refusal(409, texts.not_payable)
    dues.push({ document, payable, due: Math.max(0, await dueOf(context, document, payable)) })
  }
  if (!dues.length) throw invalid({ payable_id: 'required' })
  dues.sort((a, b) => a.payable.date.getTime() - b.payable.date.getTime() || a.document.id - b.document.id)
  const { currency } = dues[0].payable
  if (dues.some(({ payable }) => payable.currency !== currency)) throw refused('payable_id', texts.document_currency)
  const allDue = sumMoney(
    dues.map(({ due }) => due),
    currency,
  )
  const [amount, granted] = [values.amount ?? allDue, values.discount ?? 0].map(sum => roundMoney(sum, currency))
  if (amount > allDue || !allDue) throw moreThanDue(allDue, currency)
  if (!(amount > 0)) throw invalid({ amount: 'above_zero' })
  if (granted > amount) throw refused('discount', texts.discount_above_amount)

  for (const { document, payable } of dues)
    await checkForgiven(context, [document, payable], { ...values, amount, discount: granted })

  let left = amount
  const amounts = dues.map(({ due }) => {
    const part = Math.min(left, due)
    left = roundMoney(left - part, currency)
    return part
  })
  const discounts = spreadMoney(granted, amounts, currency)
  const completed: InstallmentRow[] = []
  for (const [index, { document }] of dues.entries()) {
    const pending = (await installmentsOf(context, document)).filter(row => !isCompleted(row))
    let discount = discounts[index]
    for (let open = amounts[index]; open > 0;) {
      const planned = pending.shift()
      const {
        id,
        amount = open,
        pay_at = values.pay_at,
      } = planned ? await splitOff(context, planned, open, Math.min(discount, open)) : ({} as Partial<InstallmentRow>)
      const granted = Math.min(discount, amount)
      completed.push(
        await saveInstallment(
          context,
          document,
          { ...values, id, pay_at, amount, discount: granted, status: 'completed' },
          { isPart: true },
        ),
      )
      open = roundMoney(open - amount, currency)
      discount = roundMoney(discount - granted, currency)
    }
  }
  return completed
}

/** A sale with installments that wait for money is not paid at once, and whoever has chosen that by mistake keeps his plan. */
export const checkNoPlan = async (context: Context, document: Reference) => {
  const waits = (row: InstallmentRow) => !isCompleted(row) && !row.is_automatic
  if ((await installmentsOf(context, document)).some(waits)) throw refused('payment_type', texts.has_plan)
}

/**
 * For a new cash order or a newly published cash invoice; call it after `syncPayable`. Replaces the plan by one
 * installment for the due amount. It changes with the document's total until it is confirmed.
 */
export const collectInCash = async (
  context: Context,
  document: Reference,
  values: Omit<InstallmentValues, 'id' | 'status' | 'amount'> = {},
) => {
  await holdBooks(context)
  const payable = await loadPayable(context, document)
  for (const row of await installmentsOf(context, document))
    if (!isCompleted(row)) await removeInstallment(context, row)
  const amount = await dueOf(context, document, payable)
  if (amount <= 0) return
  const status = (await awaitsInvoice(context, payable)) ? 'pending' : 'completed'
  const dated = { pay_at: payable.date, completed_at: payable.date, ...withoutUndefined(values) }
  const installment = await saveInstallment(context, document, { ...dated, amount, status }, { isAssumed: true })
  return changeRow(context, scheduledPayments, installment, { is_automatic: true })
}
