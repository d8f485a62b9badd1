import type { PermissionKey } from '@contract/apps'
import { onClock } from '@contract/time-zones'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { companyTimeZone, now } from '../../core/dates'
import { Refusal } from '../../core/refusal'
import { incoming } from './flows'
import { changeRow, named } from './rows'
import { revenues, scheduledPayments, type InstallmentRow } from './tables'
import { texts } from './texts'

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

/** Which of these installments the caller may neither lower nor take back. */
export const areKept = async (context: Context, rows: InstallmentRow[]) => {
  // What happens by itself, without a caller, follows from what somebody was allowed to do.
  if ((!context.user && !context.api_client) || context.can(confirming)) return rows.map(() => false)
  const paid = rows.filter(row => takenBy(row) > 0)
  const ids = paid.map(row => row.revenue_id)
  const { id, member_id, created_at } = revenues
  const entered = paid.length
    ? await context.db.select({ id, member_id, created_at }).from(revenues).where(among(id, ids))
    : []
  const timeZone = await companyTimeZone()(context)
  const dayOf = (moment: Date) => onClock(moment, timeZone).day
  const kept = new Set<InstallmentRow>()
  for (const row of paid) {
    const own = ownRules.get(row.payable_type)
    if (own && context.can(own.right)) continue
    const revenue = entered.find(({ id }) => id === row.revenue_id)
    const isHisOfToday =
      revenue !== undefined &&
      revenue.member_id === context.member?.id &&
      dayOf(revenue.created_at) === dayOf(now(context))
    if (
      row.confirmed_at ||
      !(own ? (await own.stillOpen(context, [row.payable_id])).has(row.payable_id) : isHisOfToday)
    )
      kept.add(row)
  }
  return rows.map(row => kept.has(row))
}

export const checkTaken = async (context: Context, before: InstallmentRow, next?: InstallmentRow) => {
  const left = next && next.currency === before.currency ? takenBy(next) : 0
  if (left >= takenBy(before)) return
  if ((await areKept(context, [before]))[0]) throw new Refusal(403, texts.money_stays)
}

/** Changes an installment, but lowers taken money only for those who may. */
export const changeInstallment = async (context: Context, before: InstallmentRow, values: Partial<InstallmentRow>) => {
  await checkTaken(context, before, { ...before, ...named(values) })
  return changeRow(context, scheduledPayments, before, values)
}
