import { groupsOf } from '@contract/groups'
import type { InvoicePeriod } from '@contract/sales-orders'
import { sumOf } from '@contract/values'
import { sql, type SQL } from 'drizzle-orm'
import type { Context } from '../../../core/context'
import { today } from '../../../core/dates'
import { chosenAs, fact } from '../../../core/facts'
import { many, one, only, record } from '../../../core/record'
import type { ReportScope } from '../../../core/report-scope'
import { customers } from '../../customers/tables'
import { itemCategoryRecord } from '../../items'
import { itemCategories, items } from '../../items/tables'
import { saleLines, sales } from '../../sales'
import { salesOrderItems, salesOrders, salesSubscriptions as table } from '../../sales/tables'
import { memberName } from '../../team/member-name'
import { shortMember } from '../../team/members'
import { crmFigures, crmReport } from '../frame'

type Status = 'active' | 'expired'

/**
 * A subscription is defined by its order. One row for each subscription, or one for each of its lines. The period
 * applies to its end.
 */
const subscribed = (
  scope: ReportScope,
  sold: SQL & Record<'order_id' | 'member_id' | 'customer_id', SQL>,
  category = sql`null`,
) => {
  const status = sql`(case when ${table.ends_at} > ${today(scope.context)}::date then 'active' else 'expired' end)`
  const { id, order_id, starts_at, ends_at, invoice_period } = table
  const { member_id, customer_id } = sold
  return fact(
    'subscribed',
    { id, order_id, starts_at, ends_at, invoice_period, status, member_id, customer_id, category_id: category },
    sql`${table} join ${sold} on ${sold.order_id} = ${order_id}
      where ${scope.during(ends_at)} and ${scope.chosen(invoice_period)} and ${chosenAs(scope, 'status', status) ?? sql`true`}`,
  )
}

interface Subscription {
  id: number
  order_id: number
  starts_at: string
  ends_at: string
  invoice_period: InvoicePeriod
  status: Status
  member_id: number | null
  customer_id: number
  sales_orders_count: number
}

const category = only(itemCategoryRecord, ['id', 'locale_name'])
const catalogItem = record(items, { category: one('category_id', () => category) })
const line = record(salesOrderItems, {
  category: async (context, rows) =>
    (await one('item_id', () => catalogItem)(context, rows)).map(item => item?.category ?? null),
})
const linesOfOrders = many(
  () => only(line, ['id', 'name', 'category']),
  'order_id',
  ({ position }) => [sql`${position}`],
)

export const subscriptionStats = crmReport(
  'sales-subscription-stats',
  scope => {
    const running = subscribed(scope, sales(scope, { anyPeriod: true }))
    return sql<Subscription>`
      select subscribed.*,
        (select count(*) from ${salesOrders} where ${salesOrders.subscription_id} = ${running.id}) as sales_orders_count
      from ${running}`
  },
  {
    sort: ['ends_at', 'id'],
    fields: {
      member: one('member_id', () => shortMember),
      customer: one('customer_id', () =>
        only(record(customers), ['id', 'company_name', 'created_at', 'country_code', 'marketing_provider']),
      ),
      items: (context: Context, rows: Subscription[]) =>
        linesOfOrders(
          context,
          rows.map(({ order_id }) => ({ id: order_id })),
        ),
    },
  },
)

type Count = {
  category_id: number | null
  locale_name: string | null
  member_id: number | null
  status: Status
  total: number
}

const totalsBy = <Key extends string, Value>(
  counts: Count[],
  key: (count: Count) => Key,
  value: (counts: Count[]) => Value,
) =>
  Object.fromEntries([...groupsOf(counts, key)].map(([name, group]) => [name, value(group)])) as Partial<
    Record<Key, Value>
  >

/** A subscription counts once for each category of its items. */
export const subscriptionMembersStats = crmFigures('sales-subscription-members-stats', async scope => {
  const lines = saleLines(scope, { anyPeriod: true })
  const running = subscribed(scope, lines, lines.item_category_id)
  const counts = await scope.rows(sql<Count>`
    select ${running.category_id}, ${itemCategories.name}->>${scope.context.locale}::text as locale_name,
      ${running.member_id}, ${running.status}, count(distinct ${running.id}) as total
    from ${running} left join ${itemCategories} on ${itemCategories.id} = ${running.category_id}
    group by 1, 2, 3, 4 order by 2, 1, 3, 4`)
  const page = await scope.page(
    sql<{ id: number | null; name: string | null }>`
      select ${running.member_id} as id, ${memberName(running.member_id)} as name from ${running} group by 1`,
    { sort: ['name', 'id'], ascending: true },
  )
  const members = await one('id', () => shortMember)(scope.context, page.data)

  return {
    categories: [...groupsOf(counts, count => count.category_id)].map(([id, within]) => ({
      id,
      locale_name: within[0].locale_name,
      sales_subscriptions_count: totalsBy(
        within,
        ({ status }) => status,
        same => ({ total: sumOf(same, 'total') }),
      ),
      members: totalsBy(
        within,
        ({ member_id }) => String(member_id),
        his => his.map(({ status, total }) => ({ status, total })),
      ),
    })),
    members: { ...page, data: page.data.map((member, index) => ({ ...member, user: members[index]?.user })) },
  }
})

export const subscriptionReports = [subscriptionStats, subscriptionMembersStats]
