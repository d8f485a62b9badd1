import { modelClass } from '@contract/models'
import { roundMoney, splitMoney, sumMoney, type CostShare } from '@contract/money'
import type { PaymentMethod } from '@contract/payments'
import { eq, sql } from 'drizzle-orm'
import { workingBranch } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { invalid, Refusal } from '../../core/refusal'
import * as books from '../books'
import { credit, debit, reversed, walletOf, type AccountRef, type Line, type Role, type WalletIds } from '../books'
import { baseCurrency, checkTypedRate, isCurrency } from '../common/exchange-rates'
import { changeRow, withoutUndefined, refused, rowOf } from './rows'
import { expenses, revenues, scheduledPayments, type ExpenseRow, type MethodDetails, type RevenueRow } from './tables'
import { texts } from './texts'
import { chosenWallet, currencyOfWallet, walletFor } from './wallet'

// Money that comes in or goes out, and how it is booked. Revenues and expenses are flows; payments share their values.

/** The common fields of revenues, expenses and payments. Fields that are not given stay as they are. */
export interface MovementValues extends Partial<WalletIds> {
  id?: number
  amount?: number
  /** The default is the wallet's currency, and the exchange rate of the day. */
  currency?: string | null
  currency_rate?: number | null
  paid_at?: Date | null
  method?: PaymentMethod
  details?: MethodDetails
  amount_text?: string | null
  notes?: string | null
  branch_id?: number
  /** It goes through a bank, whether or not the account is named. */
  is_bank?: boolean
}

export interface FlowValues extends MovementValues {
  account?: AccountRef
  check_status?: RevenueRow['check_status']
  due_date?: string | null
  shares?: Pick<CostShare, 'center_id' | 'percentage'>[]
}

type Movement = Pick<RevenueRow, keyof Omit<MovementValues, 'id' | 'is_bank'> | 'member_id'>
type FlowRow = RevenueRow | ExpenseRow

/** Completes and checks the values for money that comes in or goes out. */
export const movement = async (context: Context, values: MovementValues, before?: Movement): Promise<Movement> => {
  const given = { ...before, ...withoutUndefined(values) }
  const chosen = chosenWallet(values, before)
  const base = await baseCurrency(context)
  const currency = given.currency ?? (await currencyOfWallet(context, chosen)) ?? base
  if (currency !== base && !(await isCurrency(context, currency))) throw invalid({ currency: 'wrong' })
  const amount = roundMoney(given.amount ?? 0, currency)
  if (!(amount > 0)) throw invalid({ amount: 'above_zero' })

  const { method = 'cash', amount_text = null, notes = null } = given
  const paid_at = values.paid_at ?? before?.paid_at ?? now(context)
  const branch_id = before?.branch_id ?? values.branch_id ?? (await workingBranch(context))
  const rateStands = before?.currency === currency && before.paid_at.getTime() === paid_at.getTime()
  const currency_rate =
    currency === base
      ? 1
      : (values.currency_rate ??
        (rateStands ? before.currency_rate : await books.requiredRate(context, currency, paid_at)))
  if (!(currency_rate > 0)) throw invalid({ currency_rate: 'above_zero' })
  await checkTypedRate(context, { currency, currency_rate }, before, paid_at)
  const check_number = method === 'check' && given.details?.check_number
  return {
    amount,
    currency,
    currency_rate,
    paid_at,
    method,
    amount_text,
    notes,
    branch_id,
    ...(await walletFor(context, { ...chosen, method, currency, branch_id })),
    details: check_number ? { check_number: String(check_number) } : {},
    member_id: before ? before.member_id : (context.member?.id ?? null),
  }
}

/** Money that comes in, and below it the same for money that goes out. */
export const incoming = {
  table: revenues,
  type: modelClass.gfRevenue,
  kind: 'gf_revenue',
  account: 'otherIncome',
  checks: 'checksIn',
  withoutMoney: { deduction_taxes: 'taxPrepaid', earned_discount: 'discountGiven' } as Record<string, Role | undefined>,
  turn: (lines: Line[]) => lines,
} as const

export const outgoing = {
  table: expenses,
  type: modelClass.gfExpense,
  kind: 'gf_expense',
  account: 'general',
  checks: 'checksOut',
  withoutMoney: { deduction_taxes: 'taxWithheld', earned_discount: 'discountEarned' } as Record<
    string,
    Role | undefined
  >,
  turn: reversed,
} as const

type Flow = typeof incoming | typeof outgoing

/** Completes and checks the values of a revenue or expense. */
export const flowValues = async (context: Context, flow: Flow, values: FlowValues, before?: FlowRow) => {
  if (before?.canceled_at) throw new Refusal(409, texts.canceled)
  const moved = await movement(context, values, before)
  const given = { ...before, ...withoutUndefined(values) }
  const account = await books.findAccount(context, values.account ?? before?.ga_account_id ?? flow.account)
  const wallet = walletOf(moved)
  if (account.targetable_type === wallet.type && account.targetable_id === wallet.id)
    throw refused('ga_account_code', texts.same_account)

  const centers = given.shares ?? []
  await books.checkShares(context, centers, 'centralized_costs')
  const percentages = centers.map(share => share.percentage)
  const amounts = splitMoney(moved.amount, percentages, moved.currency)

  const isCheck = moved.method === 'check'
  const check_status = isCheck ? (given.check_status ?? 'collectable') : null
  // Whoever gives a check another status after it was collected has marked it by mistake.
  const collected_at = (check_status === before?.check_status && before?.collected_at) || null
  return {
    ...moved,
    ga_account_id: account.id,
    shares: centers.map(({ center_id, percentage }, index) => ({ center_id, percentage, amount: amounts[index] })),
    check_status,
    due_date: isCheck ? (given.due_date ?? null) : null,
    collected_at,
    is_collected: check_status !== 'under_collect',
  }
}

/** What settles documents without money is booked with their installments. */
const ownAmount = async ({ db }: Context, flow: Flow, { id, method, amount, currency }: FlowRow) => {
  if (flow !== incoming || !flow.withoutMoney[method]) return amount
  const tied = await db.select().from(scheduledPayments).where(eq(scheduledPayments.revenue_id, id))
  return sumMoney([amount, ...tied.map(part => part.discount - part.amount)], currency)
}

/** How much of a revenue has paid documents and is booked here. */
const paidByIt = async ({ db }: Context, row: FlowRow) => {
  if (incoming.withoutMoney[row.method]) return 0
  if ('is_automatic' in row && row.is_automatic) return row.amount
  if (!('payable_id' in row) || !row.payable_id) return 0
  const { amount, discount, revenue_id } = scheduledPayments
  const [{ paid }] = await db
    .select({ paid: sql`coalesce(sum(${amount} - ${discount}), 0)`.mapWith(Number) })
    .from(scheduledPayments)
    .where(eq(revenue_id, row.id))
  return paid
}

/** The lines of a revenue or expense on its account, as credits. What has paid no document stands apart. */
const onItsAccount = async (context: Context, flow: Flow, row: FlowRow, isAnew: boolean) => {
  const { id, amount, currency, currency_rate: rate, ga_account_id: account_id, paid_at: date, shares: centers } = row
  const account = await books.findAccount(context, account_id)
  const isApart = await books.hasOwnWorth(context, account, currency)
  const paid = isApart ? await paidByIt(context, row) : amount
  const lines = [credit(account_id, paid, { centers })]
  const left = roundMoney(amount - paid, currency)
  if (left > 0) {
    const companys = await baseCurrency(context)
    const base = roundMoney(roundMoney(amount * rate, companys) - roundMoney(paid * rate, companys), companys)
    const money = { source: { type: flow.type, id }, kind: flow.kind, account, amount: left, currency, base, date }
    const free = await books.onAccount(context, { ...money, isPaidOut: flow === outgoing, isAnew })
    if (!free.on_account) return [credit(account_id, amount, { centers })]
    lines.push({ ...free, centers })
  }
  return lines
}

/** With `isAnew`, the currency in which money counts on its account is chosen again. */
export const postFlow = async (context: Context, flow: Flow, row: FlowRow, isAnew = false) => {
  const source = { type: flow.type, id: row.id }
  const amount = await ownAmount(context, flow, row)
  if (row.canceled_at || !amount) return books.unpostJournal(context, source)
  const { branch_id, currency, currency_rate: rate, paid_at, collected_at } = row
  const wallet = walletOf(row)
  const comesLater = row.check_status === 'under_collect' || collected_at
  const money = flow.withoutMoney[row.method] ?? (comesLater ? flow.checks : wallet)

  await books.postJournal(context, source, flow.kind, {
    date: paid_at,
    branch_id,
    currency,
    rate,
    lines: flow.turn([debit(money, amount), ...(await onItsAccount(context, flow, { ...row, amount }, isAnew))]),
  })
  await books.postJournal(context, source, 'check_collection', {
    date: collected_at && collected_at > paid_at ? collected_at : paid_at,
    branch_id,
    currency,
    rate,
    lines: collected_at ? flow.turn([debit(wallet, amount), credit(flow.checks, amount)]) : [],
  })
}

/** Marks a check as collected: the money has now reached its wallet or left it. */
export const collectFlow = async (context: Context, flow: Flow, id: number) => {
  await books.holdBooks(context)
  const before = await rowOf(context, flow.table, id)
  if (before.canceled_at) throw new Refusal(409, texts.canceled)
  if (before.is_collected) throw new Refusal(409, texts.not_under_collection)
  const collected = { check_status: 'collectable', collected_at: now(context), is_collected: true } as const
  await postFlow(context, flow, await changeRow(context, flow.table, before, collected))
}

export const cancelFlow = async (context: Context, flow: Flow, id: number) => {
  await books.holdBooks(context)
  const before = await rowOf(context, flow.table, id)
  await postFlow(
    context,
    flow,
    await changeRow(context, flow.table, before, { canceled_at: before.canceled_at ?? now(context) }),
  )
}
