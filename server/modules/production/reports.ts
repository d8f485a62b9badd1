import type { PermissionKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { forecastStatuses, waitingStatuses } from '@contract/production'
import { sql, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import { asMonths } from '../../core/periods'
import { report, type ReportScope } from '../../core/report'
import { overDays } from '../../core/report-scope'
import { equals } from '../../core/resource'
import { soldLines } from '../accounting'
import { accounts, journalLines } from '../books/tables'
import { items } from '../items/tables'
import { newestBoms } from './plan'
import { path } from './resources'
import { bomItems, boms, lines, orderItems, orders, overheads, receipts, targetItems, targets } from './tables'

const reports = `${path}/reports`
const can: PermissionKey = 'prod_view_reports'
const cost = sql`coalesce(${items.avg_cost}, ${items.cost})`

/** `(item_id, line_id, quantity)`: the goods of finished orders, on the day when they were added to the stock. */
const produced = (scope: ReportScope) => sql`(
  select ${orderItems.item_id}, ${orders.line_id}, ${orderItems.quantity}
  from ${receipts} join ${orders} on ${orders.id} = ${receipts.order_id} join ${orderItems} on ${orderItems.order_id} = ${orders.id}
  where ${scope.company(receipts)} and ${scope.company(orders)} and ${scope.company(orderItems)}
    and ${receipts.status} = 'completed' and ${scope.during(receipts.completed_at)})`

const monthOf = (day: SQL) => sql`(extract(year from ${day}) * 12 + extract(month from ${day}))`

/**
 * `(item_id, quantity)`: what targets ask for in the months of the period. Each month gets an equal part of its target.
 */
const expected = ({ days: { first, last } }: ReportScope) => {
  const [start, end] = [monthOf(sql`${targets.start_date}`), monthOf(sql`${targets.end_date}`)]
  const from = first ? sql`greatest(${start}, ${monthOf(sql`${first}::date`)})` : start
  const to = last ? sql`least(${end}, ${monthOf(sql`${last}::date`)})` : end
  return sql`(
    select ${targetItems.item_id}, ${targetItems.quantity} * greatest(0, ${to} - ${from} + 1) / (${end} - ${start} + 1) as quantity
    from ${targets} join ${targetItems} on ${targetItems.target_id} = ${targets.id})`
}

/** Targets are for whole months, so figures that are compared with them must cover whole months too. */
const inWholeMonths = (scope: ReportScope) => {
  const { first, last } = scope.days
  return first && last ? overDays(scope, asMonths([first, last], scope.context)) : scope
}

interface Good {
  id: number
  code: string | null
  name: string
  avg_cost: number
}

/** Items that have a bill or have been produced. */
const goods = () => sql<Good>`
  select id, code, name, ${cost} as avg_cost from ${items}
  where id in (select good_id from ${boms}) or exists (
    select from ${orderItems} join ${receipts} on ${receipts.order_id} = ${orderItems.order_id} where item_id = ${items.id})`
const byName = { can, rows: 'items', sort: ['name', 'id'], ascending: true } as const

/** The quantities for the items on a page, by their ids. */
const quantities = (scope: ReportScope, rows: Good[], source: SQL) =>
  scope.map(sql<{ key: number; value: number }>`
    select item_id as key, round(sum(quantity), 3) as value from ${source} part
    where ${among(sql`item_id`, idsOf(rows))} group by 1`)

const idsOf = (rows: Good[]) => rows.map(({ id }) => id)

const sold = (scope: ReportScope, rows: Good[]) => {
  const line = soldLines(scope)
  return scope.keyed(
    sql<{ item_id: number; total_qty: number; total_amount: number }>`
      select ${line.item_id} as item_id, sum(${line.quantity}) as total_qty, sum(${line.net}) as total_amount
      from ${line} where ${among(line.item_id, idsOf(rows))} group by 1`,
    'item_id',
  )
}

export const underProduction = report(
  `${reports}/under-production-items`,
  scope => sql<{
    item_id: number
    item_code: string | null
    item_name: string
    total: number
    item_avg_cost: number
    line_id: number
    line_name: string
  }>`
    select found.*, ${items.code} as item_code, ${items.name} as item_name, ${cost} as item_avg_cost, ${lines.name} as line_name
    from (
      select ${orderItems.item_id}, ${orders.line_id}, sum(${orderItems.quantity}) as total
      from ${orders} join ${orderItems} on ${orderItems.order_id} = ${orders.id}
      where ${orders.status} = 'running' and ${scope.company(orders)} and ${scope.company(orderItems)} and ${scope.during(orders.run_at)}
      group by 1, 2
    ) found join ${items} on ${items.id} = item_id join ${lines} on ${lines.id} = line_id`,
  { can, sort: ['item_name', 'item_id', 'line_id'], ascending: true },
)

export const itemDivergence = report(`${reports}/divergence-comparison`, goods, {
  ...byName,
  extra: async (scope, rows) => ({
    targets: await quantities(scope, rows, expected(scope)),
    produced: await quantities(scope, rows, produced(inWholeMonths(scope))),
  }),
})

export const itemProfit = report(`${reports}/items-profit`, goods, {
  ...byName,
  extra: async (scope, rows) => ({
    produced: await quantities(scope, rows, produced(scope)),
    sold: await sold(scope, rows),
  }),
})

export const producedAndSold = report(`${reports}/items-prod-sales`, goods, {
  ...byName,
  extra: async (scope, rows) => ({
    produced: await scope.rows(sql<{ item_id: number; line_id: number; line_name: string; total_qty: number }>`
      select made.*, ${lines.name} as line_name from (
        select item_id, line_id, sum(quantity) as total_qty from ${produced(scope)} part
        where ${among(sql`item_id`, idsOf(rows))} group by 1, 2
      ) made join ${lines} on ${lines.id} = line_id order by item_id, line_id`),
    sold: await sold(scope, rows),
  }),
})

interface Booked {
  id: number
  code: string
  total_amount: number
}

export const expenseDivergence = report(
  `${reports}/expense-divergence`,
  scope => {
    const account = (purpose: 'standard' | 'actual') => sql`(
      select json_build_object('id', id, 'code', code, 'total_amount', coalesce((
        select sum(${purpose === 'standard' ? sql`currency_credit - currency_debit` : sql`currency_debit - currency_credit`})
        from ${journalLines} where account_id = ${accounts.id} and ${scope.during(journalLines.date)}), 0))
      from ${accounts} where targetable_type = ${modelClass.prodOverhead} and targetable_id = ${overheads.id} and purpose = ${purpose})`
    return sql<{ id: number; name: string; ga_standard_cost_account: Booked; ga_actual_cost_account: Booked }>`
      select id, name, ${account('standard')} as ga_standard_cost_account, ${account('actual')} as ga_actual_cost_account
      from ${overheads}`
  },
  { can, rows: 'overheads', sort: ['name', 'id'], ascending: true },
)

export const materialsForecast = report(
  `${reports}/raw-mats-forecast`,
  scope => {
    const { stage, goods_id } = scope.context.query
    const chosen = forecastStatuses.filter(status => status === stage)
    return sql<{
      good_id: number
      item_id: number
      item: Pick<Good, 'code' | 'name' | 'avg_cost'>
      item_name: string
      quantity: number
      ordered_goods_sum_quantity: number
    }>`
      select ordered.good_id, material.item_id, ${items.name} as item_name, material.quantity, ordered_goods_sum_quantity,
        json_build_object('code', ${items.code}, 'name', ${items.name}, 'avg_cost', ${cost}) as item
      from (
        select ${orderItems.item_id} as good_id, sum(${orderItems.quantity}) as ordered_goods_sum_quantity
        from ${orders} join ${orderItems} on ${orderItems.order_id} = ${orders.id}
        where not ${orders.is_draft} and ${orders.status} in ${chosen.length ? chosen : waitingStatuses}
          and ${scope.company(orders)} and ${scope.company(orderItems)} and ${scope.during(orders.starts_at)}
          and ${equals(orderItems.item_id, goods_id) ?? sql`true`}
        group by 1
      ) ordered join ${newestBoms} bill on bill.good_id = ordered.good_id
      join (select bom_id, item_id, sum(quantity) as quantity from ${bomItems} group by 1, 2) material on bom_id = bill.id
      join ${items} on ${items.id} = material.item_id`
  },
  { can, sort: ['item_name', 'item_id', 'good_id'], ascending: true },
)
