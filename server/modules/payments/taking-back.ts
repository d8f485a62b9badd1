import type { PermissionKey } from '@contract/apps'
import { isForgiven, movesMoney } from '@contract/payments'
import { onClock } from '@contract/time-zones'
import { eq, getTableColumns } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { among, kindOf, tables } from '../../core/columns'
import type { Context } from '../../core/context'
import { companyTimeZone, now } from '../../core/dates'
import { idsOf } from '../../core/record'
import { Refusal } from '../../core/refusal'
import type { Reference } from '../books'
import { incoming } from './flows'
import { loadPayable, type Payable } from './payables'
import { changeRow, withoutUndefined } from './rows'
import { revenues, scheduledPayments, type InstallmentRow, type RevenueRow } from './tables'
import { texts } from './texts'

// Who may take back money, and who may settle an old debt without any.
//
// Money that was taken stays. Whoever has entered it corrects himself on the same day of the company. Later, or if it is
// another's or confirmed, that takes the right to confirm payments. Returns leave documents of their own and lower nothing.

const confirming = 'common_sop_confirmation'

interface Rule {
  /** Takes the place of the right to confirm. */
  right: PermissionKey
  /** Takes the place of the day: those of these documents that the caller can still correct himself. */
  stillOpen: (context: Context, ids: number[]) => Promise<Set<number>>
}
const ownRules = new Map<string, Rule>()

/** For a kind of document whose money is not taken by the day, but for instance by the session of a cashier. */
export const takesBackBy = (type: string, rule: Rule) => void ownRules.set(type, rule)

/** The money that an installment has brought in. */
const takenBy = ({ status, method, amount, discount }: InstallmentRow) =>
  status === 'completed' && !incoming.withoutMoney[method] ? amount - discount : 0

/** What happens by itself, without a caller, follows from what somebody was allowed to do. */
const mayTakeBack = (context: Context) => (!context.user && !context.api_client) || context.can(confirming)

/** When a document was entered, whatever its date says. */
const enteredAt = async ({ db }: Context, { type, id }: Reference) => {
  const table = [...tables.keys()].find(known => kindOf(known) === type)!
  const columns: Record<string, PgColumn> = getTableColumns(table)
  const [row] = await db.select({ at: columns.created_at }).from(table).where(eq(columns.id, id))
  return row.at as Date
}

/** Whether it is still the day on which a record was entered. */
export const enteredToday = async (context: Context) => {
  const timeZone = await companyTimeZone()(context)
  const dayOf = (moment: Date) => onClock(moment, timeZone).day
  return ({ created_at }: Pick<RevenueRow, 'created_at'>) => dayOf(created_at) === dayOf(now(context))
}

/** Whether the caller has entered this money, and it is still the day on which he did. */
const enteredByCaller = async (context: Context) => {
  const isOfToday = await enteredToday(context)
  return (row: Pick<RevenueRow, 'member_id' | 'created_at'>) => row.member_id === context.member?.id && isOfToday(row)
}

/** Which of these installments the caller may neither lower nor take back. */
export const areKept = async (context: Context, rows: InstallmentRow[]) => {
  if (mayTakeBack(context)) return rows.map(() => false)
  const paid = rows.filter(row => takenBy(row) > 0)
  const ids = paid.map(row => row.revenue_id)
  const { id, member_id, created_at } = revenues
  const entered = paid.length
    ? await context.db.select({ id, member_id, created_at }).from(revenues).where(among(id, ids))
    : []
  const isHisOfToday = await enteredByCaller(context)
  const kept = new Set<InstallmentRow>()
  for (const row of paid) {
    const own = ownRules.get(row.payable_type)
    if (own && context.can(own.right)) continue
    const revenue = entered.find(({ id }) => id === row.revenue_id)
    const isOpen = own
      ? (await own.stillOpen(context, [row.payable_id])).has(row.payable_id)
      : revenue !== undefined && isHisOfToday(revenue)
    if (row.confirmed_at || !isOpen) kept.add(row)
  }
  return rows.map(row => kept.has(row))
}

type Received = Pick<RevenueRow, 'method' | 'amount' | 'currency' | 'is_collected'>

const receivedBy = ({ method, amount, is_collected }: Received) =>
  is_collected && !incoming.withoutMoney[method] ? amount : 0

/** The same for revenues. One that pays installments is kept with them. */
export const areReceiptsKept = async (context: Context, rows: RevenueRow[]) => {
  if (mayTakeBack(context)) return rows.map(() => false)
  const paid = await context.db
    .select()
    .from(scheduledPayments)
    .where(among(scheduledPayments.revenue_id, idsOf(rows)))
  const kept = await areKept(context, paid)
  const isHisOfToday = await enteredByCaller(context)
  return rows.map(row => {
    if (row.canceled_at || !receivedBy(row)) return false
    const tied = paid.flatMap(({ revenue_id }, index) => (revenue_id === row.id ? [kept[index]] : []))
    return tied.length ? tied.includes(true) : !isHisOfToday(row)
  })
}

export const checkReceived = async (context: Context, before: RevenueRow, next?: Received) => {
  const left = next && next.currency === before.currency ? receivedBy(next) : 0
  if (left >= receivedBy(before)) return
  if ((await areReceiptsKept(context, [before]))[0]) throw new Refusal(403, texts.money_stays)
}

export const checkTaken = async (context: Context, before: InstallmentRow, next?: InstallmentRow) => {
  const left = next && next.currency === before.currency ? takenBy(next) : 0
  if (left >= takenBy(before)) return
  if ((await areKept(context, [before]))[0]) throw new Refusal(403, texts.money_stays)
}

/** Whether a document, or the order that it invoices, is of an earlier day. A later date does not make it younger. */
const isOfEarlierDay = async (context: Context, document: Reference, { date, order }: Payable): Promise<boolean> => {
  const timeZone = await companyTimeZone()(context)
  const today = onClock(now(context), timeZone).day
  const isEarlier = (moment: Date) => onClock(moment, timeZone).day < today
  if (isEarlier(date) || isEarlier(await enteredAt(context, document))) return true
  return order ? isOfEarlierDay(context, order, { ...(await loadPayable(context, order)), order: null }) : false
}

/** Whether a revenue that was entered by itself, and is linked now, has brought no money either. */
const isLinkedWithoutMoney = async ({ db }: Context, id: number | null | undefined, before?: InstallmentRow) => {
  if (!id || id === before?.revenue_id) return false
  const [revenue] = await db.select({ method: revenues.method }).from(revenues).where(eq(revenues.id, id))
  return revenue !== undefined && !movesMoney(revenue.method)
}

/**
 * What is owed since an earlier day is settled without any money only by those who may confirm payments. A discount beside
 * money is everybody's who takes it.
 */
export const checkForgiven = async (
  context: Context,
  [document, payable]: [Reference, Payable],
  next: Parameters<typeof isForgiven>[0] & { revenue_id?: number | null },
  before?: InstallmentRow,
) => {
  if (mayTakeBack(context)) return
  if (!isForgiven(next) && !(await isLinkedWithoutMoney(context, next.revenue_id, before))) return
  const own = ownRules.get(document.type)
  if (own && context.can(own.right)) return
  const wasForgiven = before?.status === 'completed' && isForgiven(before)
  if (wasForgiven && next.amount! <= before.amount) return
  if (await isOfEarlierDay(context, document, payable)) throw new Refusal(403, texts.only_forgiven)
}

/** Changes an installment, but lowers taken money only for those who may. */
export const changeInstallment = async (context: Context, before: InstallmentRow, values: Partial<InstallmentRow>) => {
  await checkTaken(context, before, { ...before, ...withoutUndefined(values) })
  return changeRow(context, scheduledPayments, before, values)
}
