import { progressPartSize } from '@contract/targets'
import { sql } from 'drizzle-orm'
import { asMonth, asMonths } from '../../core/periods'
import { report, type ReportScope } from '../../core/report'
import { actions } from '../calls'
import { payments, saleLines, sales } from '../sales'
import { memberName } from '../team/member-name'
import { goals, itemGoals } from './facts'

/** Goals are for whole months, so the results must cover whole months too. */
const inWholeMonths = ({ context, asking }: ReportScope) => {
  const { month, date_range } = context.query
  return asking({ month: undefined, date_range: asMonth(month, context) ?? asMonths(date_range, context) })
}

const name = memberName(sql`member_id`)

interface Progress {
  member_id: number | null
  name: string | null
  total_calls: number
  target_calls: number
  sales_amount: number
  target_sales: number
  collection_amount: number
}

export const targetProgress = report(
  'modules/crm/reports/target-progress',
  asked => {
    const scope = inWholeMonths(asked)
    return sql<Progress>`
      select member_id, ${name} as name, sum(calls) as total_calls, round(sum(call_goal), 2) as target_calls,
        round(sum(sales), 4) as sales_amount, round(sum(sales_goal), 4) as target_sales,
        round(sum(collection), 4) as collection_amount
      from (
        select member_id, count(*) as calls, 0 as sales, 0 as collection, 0 as call_goal, 0 as sales_goal
          from ${actions(scope)} group by 1
        union all select member_id, 0, sum(sales), 0, 0, 0 from ${sales(scope)} group by 1
        union all select member_id, 0, 0, sum(collection), 0, 0 from ${payments(scope, { completed: true })}
          group by 1 having sum(collection) <> 0
        union all select member_id, 0, 0, 0, call_goal, sales_goal from ${goals(scope)}
      ) progress group by 1`
  },
  {
    can: 'crm_view_reports',
    sort: ['sales_amount', 'name', 'member_id', 'total_calls', 'collection_amount'],
    partSize: progressPartSize,
    sheet: [
      { key: 'name' },
      { key: 'total_calls' },
      { key: 'target_calls', label: 'call_goal' },
      { key: 'sales_amount', label: 'sales', amount: true },
      { key: 'target_sales', label: 'call_sales_goal', amount: true },
      { key: 'collection_amount', label: 'collection', amount: true },
    ],
  },
)

interface ItemGoal {
  representative_id: number
  representative_name: string | null
  /** The first month with a goal. */
  month: string
  item_id: number
  item_name: string
  total_goal_quantity: number
}

/** Sales of an item count only in months in which the member had a goal for it. */
const soldOf = (scope: ReportScope) => {
  const [lines, wanted] = [saleLines(scope), itemGoals(scope)]
  return sql<{ representative_id: number; item_id: number; total_quantity: number }>`
    select member_id as representative_id, item_id, sum(quantity) as total_quantity from ${lines}
    where (member_id, item_id, month) in (select member_id, item_id, month from ${wanted}) group by 1, 2`
}

export const targetItemProgress = report(
  'modules/crm/reports/target-item-progress',
  scope => sql<ItemGoal>`
    select member_id as representative_id, ${name} as representative_name, min(month) as month, item_id,
      item_name, round(sum(quantity), 3) as total_goal_quantity
    from ${itemGoals(inWholeMonths(scope))} group by member_id, item_id, item_name`,
  {
    can: 'crm_view_reports',
    sort: ['representative_name', 'representative_id', 'item_name', 'item_id'],
    ascending: true,
    rows: 'targets',
    extra: async scope => ({ items: await scope.rows(soldOf(inWholeMonths(scope))) }),
  },
)
