import { sql, type SQLWrapper } from 'drizzle-orm'
import { today } from '../../core/dates'
import { fact } from '../../core/facts'
import type { ReportScope } from '../../core/report-scope'
import { actions } from '../calls'
import { items } from '../items/tables'
import { commissions, payments, sales } from '../sales'
import { targetItems, targets } from './tables'

const span = sql`age(${targets.end_date} + 1, ${targets.start_date})`
const perMonth = (goal: SQLWrapper) =>
  sql`(${goal}::numeric / (12 * extract(year from ${span}) + extract(month from ${span})))`

const monthColumns = {
  target_id: targets.id,
  member_id: targets.representative_id,
  date: sql`months.start::date`,
  month: sql`to_char(months.start, 'YYYY-MM')`,
}

/**
 * A month that belongs only partly to the period counts as a whole. Months to come count only if the period names them:
 * there is nothing yet to compare them with.
 */
const ofMonths = ({ member, days: { first, last }, context }: ReportScope) => sql`
  cross join generate_series(${targets.start_date}::timestamp, ${targets.end_date}::timestamp, '1 month') months (start)
  where ${member(targets.representative_id)}
    ${first ? sql`and months.start + interval '1 month' > ${first}::date` : undefined}
    and months.start <= ${last ?? today(context)}::date`

/** One row for each month of a target, with an equal part of its goals. */
export const goals = (scope: ReportScope) =>
  fact(
    'goals',
    { ...monthColumns, call_goal: perMonth(targets.call_goal), sales_goal: perMonth(targets.call_sales_goal) },
    sql`${targets} ${ofMonths(scope)}`,
  )

/** The same for each item of a target. */
export const itemGoals = (scope: ReportScope) =>
  fact(
    'item_goals',
    { ...monthColumns, item_id: items.id, item_name: items.name, quantity: perMonth(targetItems.goal_quantity) },
    sql`${targets} join ${targetItems} on ${targetItems.target_id} = ${targets.id}
      join ${items} on ${items.id} = ${targetItems.item_id} ${ofMonths(scope)}`,
  )

export interface Achievement {
  member_id: number
  /** As "2026-03". */
  month: string
  calls: number
  sales: number
  commission: number
  collection: number
}

/**
 * What stands against the goals: one row for each member and month in which he has done anything. Sums of money alone spare
 * the database the calls, and the lines of orders, which hold the commissions.
 */
export const achievements = (scope: ReportScope, { onlyMoney = false } = {}) => {
  const [acted, sold, paid] = [actions(scope), sales(scope), payments(scope, { completed: true })]
  const others = sql`
    select member_id, month, count(*) as calls, 0 as sales, 0 as commission, 0 as collection from ${acted} group by 1, 2
    union all select member_id, month, 0, 0, sum(commission), 0 from ${commissions(scope)} group by 1, 2
    union all`
  return sql<Achievement>`
    select member_id, month, sum(calls) as calls, sum(sales) as sales, sum(commission) as commission,
      sum(collection) as collection
    from (
      ${onlyMoney ? undefined : others}
      select member_id, month, 0 as calls, sum(sales) as sales, 0 as commission, 0 as collection from ${sold} group by 1, 2
      union all select member_id, month, 0, 0, 0, sum(collection) from ${paid} group by 1, 2 having sum(collection) <> 0
    ) done group by 1, 2`
}
