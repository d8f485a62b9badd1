import { modelClass } from '@contract/models'
import { roundMoney, spreadMoney, sumMoney } from '@contract/money'
import { and, eq, inArray } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { notFound } from '../../core/refusal'
import { credit, debit, postJournal, restTo, unpostJournal, type Reference } from '../books'
import { baseCurrency, rateOn } from '../common/exchange-rates'
import { cancelFlow, flowValues, incoming, postFlow, type FlowValues } from './flows'
import { amountOf, dueAfter, findPayable, namesPayable, payableOf, worthsAt, type Payable } from './payables'
import { changeRow, insertRow, rowOf } from './rows'
import { revenues, scheduledPayments, type InstallmentRow, type RevenueRow } from './tables'
import { noWallet, walletIds } from './wallet'

// What installments mean for the books: the revenues that bring their money, and journals for all that settles without any.

export const isCompleted = (installment: Pick<InstallmentRow, 'status'>) => installment.status === 'completed'

export const followsTotal = (row: InstallmentRow) => row.is_automatic && !row.confirmed_at

/** Really paid, so no change of the document can undo it. */
export const isFirm = (row: InstallmentRow) => isCompleted(row) && !followsTotal(row)

/** The amount of money that an installment moves. */
export const moneyOf = ({ amount, discount, currency }: Pick<InstallmentRow, 'amount' | 'discount' | 'currency'>) =>
  roundMoney(amount - discount, currency)

/** The oldest comes first. */
export const installmentsOf = ({ db }: Context, document: Reference) =>
  db
    .select()
    .from(scheduledPayments)
    .where(namesPayable(scheduledPayments, document))
    .orderBy(scheduledPayments.pay_at, scheduledPayments.id)

export const tiedTo = async ({ db }: Context, revenueIds: number[]) =>
  revenueIds.length
    ? db
        .select()
        .from(scheduledPayments)
        .where(among(scheduledPayments.revenue_id, revenueIds))
        .orderBy(scheduledPayments.id)
    : []

/** Writes the revenue for installments, with the exchange rate of its day if there is one. */
export const writeAutomaticRevenue = async (
  context: Context,
  document: Reference,
  payable: Payable,
  values: FlowValues & { paid_at: Date },
  before?: RevenueRow,
) => {
  const { currency, account, branch_id } = payable
  const rateStands = before?.currency === currency && before.paid_at.getTime() === values.paid_at.getTime()
  const currency_rate =
    values.currency_rate ??
    (rateStands ? before.currency_rate : ((await rateOn(context, currency, values.paid_at)) ?? payable.rate))
  // A wallet is chosen for one currency and may not accept another, so after a change of currency it is not kept.
  const former = before && before.currency !== currency ? { ...before, ...noWallet } : before
  const next = {
    ...(await flowValues(context, incoming, { ...values, currency, currency_rate, account, branch_id }, former)),
    payable_type: document.type,
    payable_id: document.id,
    is_automatic: true,
  }
  const name = before?.ga_account_id === next.ga_account_id ? before.name : payable.name
  const revenue = await (before
    ? changeRow(context, revenues, before, { ...next, name })
    : insertRow(context, revenues, { ...next, name }))
  if (revenue !== before) await postFlow(context, incoming, revenue)
  return revenue
}

/** The documents that are being settled. Payments do not change them, so each is read only once. */
export const knownPayables = (context: Context, known: [Reference, Payable][] = []) => {
  const keyOf = ({ type, id }: Reference) => `${type} ${id}`
  const read = new Map<string, Payable | undefined>(known.map(([document, payable]) => [keyOf(document), payable]))
  return async (document: Reference) => {
    const key = keyOf(document)
    if (!read.has(key)) read.set(key, await findPayable(context, document))
    return read.get(key)
  }
}

type Known = ReturnType<typeof knownPayables>

/** Makes the amounts of a revenue and its installments equal again. */
const followInstallments = async (context: Context, id: number, known: Known) => {
  let revenue = await rowOf(context, revenues, id)
  if (revenue.canceled_at) return
  const tied = await tiedTo(context, [id])
  const [first] = tied
  if (!revenue.is_automatic) {
    const document = { payable_type: first?.payable_type ?? null, payable_id: first?.payable_id ?? null }
    revenue = await changeRow(context, revenues, revenue, document)
  } else if (!first) return cancelFlow(context, incoming, id)
  else {
    const document = payableOf(first)
    const payable = await known(document)
    if (!payable) throw notFound()
    const values = { amount: sumMoney(tied.map(moneyOf), first.currency), paid_at: revenue.paid_at }
    revenue = await writeAutomaticRevenue(context, document, payable, values, revenue)
  }
  if (!revenue.is_automatic || incoming.withoutMoney[revenue.method]) await postFlow(context, incoming, revenue)
  for (const installment of tied)
    await changeRow(context, scheduledPayments, installment, {
      ...walletIds(revenue),
      method: revenue.method,
      completed_at: revenue.is_automatic ? revenue.paid_at : undefined,
    })
}

/** For each installment, how much its revenue has reduced the customer's debt, in the company's currency. */
const receivedFor = async (context: Context, completed: InstallmentRow[], base: string) => {
  const ids = completed.flatMap(({ revenue_id }) => revenue_id ?? [])
  const received = new Map<number, number>()
  if (!ids.length) return received
  const tied = await tiedTo(context, ids)
  for (const revenue of await context.db.select().from(revenues).where(inArray(revenues.id, ids))) {
    const own = tied.filter(({ revenue_id }) => revenue_id === revenue.id)
    worthsAt(own.map(moneyOf), revenue.currency_rate, base).forEach((worth, index) =>
      received.set(own[index].id, worth),
    )
  }
  return received
}

/** What settles a document without money is booked on these accounts. */
const grantAccounts = ['discountGiven', 'taxPrepaid'] as const

const grantsOf = ({ method, amount, discount, currency }: InstallmentRow) => {
  const withoutMoney = incoming.withoutMoney[method]
  const rest = roundMoney(amount - discount, currency)
  return grantAccounts.map(role => (role === 'discountGiven' ? discount : 0) + (role === withoutMoney ? rest : 0))
}

/**
 * Whoever brings goods back gets the money back that he has paid for them. Of what settled his debt without money, the
 * same part falls away.
 */
const unearnedOf = (grants: number[], paid: number, owed: number, currency: string) => {
  const part = paid > owed ? Math.min(1, (paid - owed) / paid) : 0
  return spreadMoney(sumMoney(grants, currency) * part, grants, currency)
}

const markUnearned = async (context: Context, payable: Payable, completed: InstallmentRow[]) => {
  const { currency } = payable
  const grants = completed.map(row => sumMoney(grantsOf(row), currency))
  const unearned = unearnedOf(grants, amountOf(completed, currency), dueAfter(payable, []), currency)
  for (const [index, row] of completed.entries())
    await changeRow(context, scheduledPayments, row, { unearned: unearned[index] })
}

/** The payments and returns of a document, in the order of their days. An advance counts from the document's day on. */
const stepsOf = async (
  context: Context,
  { date, returns = [], is_older }: Payable,
  completed: InstallmentRow[],
  base: string,
) => {
  const received = await receivedFor(context, completed, base)
  // Only for data from before 2026-12-30: what `is_older` names was booked with the payments, and stays on their days.
  const payments = completed.map(row => ({
    source: { type: modelClass.scheduledPayment, id: row.id },
    kind: 'scheduled_payment' as const,
    number: row.id,
    date: is_older || row.completed_at! > date ? row.completed_at! : date,
    paid: row.amount,
    grants: grantsOf(row),
    received: incoming.withoutMoney[row.method] ? 0 : (received.get(row.id) ?? 0),
    returned: 0,
    worth: 0,
  }))
  const others = returns.map(({ document, amount, ...back }) => ({
    ...back,
    date: !back.is_older && back.date > date ? back.date : date,
    source: document,
    kind: 'return_settlement' as const,
    paid: 0,
    grants: grantAccounts.map(() => 0),
    received: 0,
    returned: amount,
  }))
  const later = [...payments, ...others.filter(back => !back.is_older)]
  return [...others.filter(back => back.is_older), ...later.sort((a, b) => a.date.getTime() - b.date.getTime())]
}

/**
 * The revenue already books an installment's money. This books the rest: what settles the document without money, and the
 * difference between its exchange rate and that of the day, so that nothing remains of a document that is settled. Each
 * payment and each return has a journal of its own day for what it changes in that.
 */
const postInstallments = async (context: Context, document: Reference, known: Known) => {
  const payable = await known(document)
  if (!payable) return
  const { currency, rate, branch_id, account, total } = payable
  const base = await baseCurrency(context)
  const completed = await context.db
    .select()
    .from(scheduledPayments)
    .where(and(namesPayable(scheduledPayments, document), eq(scheduledPayments.status, 'completed')))
    .orderBy(scheduledPayments.id)
  await markUnearned(context, payable, completed)
  // An order is no debt yet, so all of this is booked with its invoice.
  if (payable.is === 'order') {
    for (const { id } of completed) await unpostJournal(context, { type: modelClass.scheduledPayment, id })
    return
  }

  let [paid, received, owed, worth] = [0, 0, total, payable.worth ?? roundMoney(total * rate, base)]
  let grants = grantAccounts.map(() => 0)
  // Only for data from before 2026-12-30: what fell away was shared by all that was paid, whenever that came.
  const paidInAll = payable.is_older ? amountOf(completed, currency) : 0
  let booked = { grants, relief: 0 }
  for (const { source, kind, number, date, ...step } of await stepsOf(context, payable, completed, base)) {
    paid = roundMoney(paid + step.paid, currency)
    owed = roundMoney(owed - step.returned, currency)
    grants = grants.map((amount, index) => amount + step.grants[index])
    received += step.received
    worth -= step.worth
    const unearned = unearnedOf(grants, Math.max(paid, paidInAll), owed, currency)
    const settled = roundMoney(paid - sumMoney(unearned, currency), currency)
    const next = {
      grants: grants.map((amount, index) => amount - unearned[index]),
      relief: (settled === owed ? worth : roundMoney(settled * rate, base)) - received,
    }
    const added = next.grants.map((amount, index) => roundMoney(amount - booked.grants[index], currency))
    const withoutMoney = sumMoney(added, currency)
    const difference = next.relief - booked.relief - roundMoney(withoutMoney * rate, base)
    await postJournal(context, source, kind, {
      date,
      branch_id,
      currency,
      rate,
      number,
      lines: [
        ...grantAccounts.map((role, index) => debit(role, added[index])),
        credit(account, withoutMoney),
        credit(account, 0, { base: roundMoney(difference, base) }),
        restTo('exchange'),
      ],
    })
    booked = next
  }
}

/**
 * Call it after installments of documents have changed. It updates their revenues and journals, also those of revenues
 * that were replaced (`left`).
 */
export const bookInstallments = async (
  context: Context,
  documents: Reference[],
  left: (number | null | undefined)[] = [],
  known = knownPayables(context),
) => {
  const ids = new Set(left)
  for (const document of documents)
    for (const { revenue_id } of await installmentsOf(context, document)) ids.add(revenue_id)
  const revenueIds = [...ids].filter((id): id is number => Boolean(id))
  for (const id of revenueIds) await followInstallments(context, id, known)
  const concerned = [...documents, ...(await tiedTo(context, revenueIds)).map(payableOf)]
  for (const document of new Map(concerned.map(one => [`${one.type} ${one.id}`, one])).values())
    await postInstallments(context, document, known)
}
