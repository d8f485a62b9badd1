import { modelClass } from '@contract/models'
import { roundMoney, spreadMoney, sumMoney } from '@contract/money'
import { and, eq, inArray } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { notFound } from '../../core/refusal'
import { credit, debit, findAccount, postJournal, restTo, type Reference } from '../books'
import { baseCurrency, rateOn } from '../common/exchange-rates'
import { cancelFlow, flowValues, incoming, postFlow, type FlowValues } from './flows'
import { amountOf, dueAfter, findPayable, namesPayable, payableOf, worthsAt, type Payable } from './payables'
import { changeRow, insertRow, rowOf } from './rows'
import { revenues, scheduledPayments, type InstallmentRow, type RevenueRow } from './tables'
import { noWallet, walletIds } from './wallet'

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

/** The account for what an installment settles without money, as withheld tax. */
const accountWithoutMoney = ({ method }: InstallmentRow) => incoming.withoutMoney[method]

/**
 * Whoever brings goods back gets the money back that he has paid for them. Of what settled his debt without money, the
 * same part falls away.
 */
const withUnearned = async (context: Context, payable: Payable, completed: InstallmentRow[]) => {
  const { currency } = payable
  const paid = amountOf(completed, currency)
  const over = -dueAfter(
    payable,
    completed.map(({ amount }) => ({ amount })),
  )
  const grants = completed.map(row => (accountWithoutMoney(row) ? row.amount : row.discount))
  const part = over > 0 ? Math.min(1, over / paid) : 0
  const unearned = spreadMoney(sumMoney(grants, currency) * part, grants, currency)
  const rows = []
  for (const [index, row] of completed.entries())
    rows.push(await changeRow(context, scheduledPayments, row, { unearned: unearned[index] }))
  return rows
}

/**
 * The revenue already books an installment's money. This books the rest: what settles it without money, and the difference
 * between the exchange rate of the document and that of the day. So nothing remains of a document that is settled.
 */
const postInstallments = async (context: Context, document: Reference, known: Known) => {
  const payable = await known(document)
  if (!payable) return
  const { currency, rate, branch_id, total, returns = [] } = payable
  const base = await baseCurrency(context)
  const owed = [total, ...returns.map(amount => -roundMoney(amount, currency))]
  const worth =
    payable.worth ??
    sumMoney(
      owed.map(amount => amount * rate),
      base,
    )
  const rows = await context.db
    .select()
    .from(scheduledPayments)
    .where(and(namesPayable(scheduledPayments, document), eq(scheduledPayments.status, 'completed')))
    .orderBy(scheduledPayments.id)
  const completed = await withUnearned(context, payable, rows)
  const received = await receivedFor(context, completed, base)
  const booked = completed.map(row => {
    const [account, money] = [accountWithoutMoney(row), moneyOf(row)]
    // An order is no debt yet, so what settles it without money is booked with its invoice.
    if (payable.is === 'order') return { account, discount: 0, granted: 0, settled: account ? 0 : money }
    const discount = Math.max(0, roundMoney(row.discount - row.unearned, currency))
    const settled = roundMoney(row.amount - row.unearned, currency)
    return { account, discount, granted: account ? roundMoney(settled - discount, currency) : 0, settled }
  })
  const settled = booked.map(row => row.settled)
  const reliefs = worthsAt(settled, rate, base)
  const isSettled = payable.state === 'open' && sumMoney([...owed, ...settled.map(amount => -amount)], currency) === 0
  const left = isSettled ? sumMoney([worth, ...reliefs.map(relief => -relief)], base) : 0
  if (completed.length) reliefs[completed.length - 1] += left

  const party = completed.length || left ? (await findAccount(context, payable.account)).id : 0
  const difference = (worth: number) => [credit(party, 0, { base: roundMoney(worth, base) }), restTo('exchange')]
  for (const [index, { id, completed_at }] of completed.entries()) {
    const { account, discount, granted } = booked[index]
    const withoutMoney = roundMoney(discount + granted, currency)
    const inMoney = account ? 0 : (received.get(id) ?? 0)
    await postJournal(context, { type: modelClass.scheduledPayment, id }, 'scheduled_payment', {
      date: completed_at!,
      branch_id,
      currency,
      rate,
      lines: [
        debit('discountGiven', discount),
        ...(account ? [debit(account, granted)] : []),
        credit(party, withoutMoney),
        ...difference(reliefs[index] - inMoney - roundMoney(withoutMoney * rate, base)),
      ],
    })
  }
  // A document can also be settled by returns alone.
  await postJournal(context, document, 'scheduled_payment', {
    date: payable.date,
    branch_id,
    currency,
    rate,
    lines: difference(completed.length ? 0 : left),
  })
}

/**
 * Call it after installments of documents have changed. It updates their revenues and journals, also those of revenues
 * that were replaced (`left`).
 */
export const settle = async (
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
