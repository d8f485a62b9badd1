import { sql } from 'drizzle-orm'
import { among } from '../../../core/columns'
import { today } from '../../../core/dates'
import { asNumber } from '../../../core/query'
import { idsOf } from '../../../core/record'
import { report, type ReportScope } from '../../../core/report'
import { items } from '../../items/tables'
import { stockLevels } from '../../stock'
import { stockMovements, stockTransactions, warehouses } from '../../stock/tables'
import { access, allOf, ofChosenNotes, onShelves, since, until } from './frame'

// Where stock is, and what it is worth.

/**
 * The stock at the end of the period. If the query names a type of note, what this type has moved within the period.
 */
const levelsByWarehouse = async (scope: ReportScope, shown: { id: number }[]) => {
  const from = scope.context.query.transaction_type ? since(scope) : undefined
  const where = allOf(among(sql`item_id`, idsOf(shown)), onShelves(scope), from, until(scope), ofChosenNotes(scope))
  type Level = { item_id: number; stock: number; holding_stock: number }
  const places = await scope.rows(sql<{ id: number; name: string; active: boolean; items: Level[] }>`
    select id, name, active, coalesce(json_agg(json_build_object('item_id', item_id, 'stock', stock, 'holding_stock', holding_stock))
      filter (where item_id is not null), '[]') as items
    from ${warehouses} left join ${stockLevels(where)} levels on warehouse_id = id
    where ${scope.chosen(warehouses.id, 'warehouse_id')} group by 1, 2, 3 order by 1`)
  return places.filter(place => place.active || place.items.some(({ stock }) => stock))
}

export const itemStockMap = report(
  'modules/wsm/reports/item-stock-map',
  scope => sql<{ id: number; name: string }>`
    select id, name from ${items} where not is_service and ${scope.chosen(items.id, 'item_id')} and ${scope.filtered(items)}`,
  {
    ...access,
    rows: 'items' as const,
    ascending: true,
    sort: ['name', 'id'],
    extra: async (scope, rows) => ({ warehouses: await levelsByWarehouse(scope, rows) }),
  },
)

type Valued = Record<'total_stock' | 'item_avg_cost' | 'avg_cost' | 'item_price' | 'price' | 'total_price', number>

export const itemAvgCosts = report(
  'modules/wsm/reports/item-avg-costs',
  scope => sql<Valued & { item_id: number; item_name: string; warehouse_id: number; warehouse_name: string }>`
    select item_id, items.name as item_name, warehouse_id, warehouses.name as warehouse_name, stock as total_stock,
      round(value / stock, 4) as item_avg_cost, value as avg_cost, price as item_price, price, price * stock as total_price
    from ${stockLevels(onShelves(scope))} levels
    join ${items} on items.id = item_id join ${warehouses} on warehouses.id = warehouse_id where stock > 0`,
  {
    ...access,
    sort: [
      'avg_cost',
      'item_name',
      'warehouse_name',
      'total_stock',
      'item_avg_cost',
      'price',
      'total_price',
      'item_id',
    ],
    sheet: [
      { key: 'item_name', label: 'item' },
      { key: 'warehouse_name', label: 'warehouse_id' },
      { key: 'total_stock', label: 'quantity' },
      { key: 'item_avg_cost', label: 'item_cost', amount: true },
      { key: 'avg_cost', label: 'cost_total', amount: true },
      { key: 'price', label: 'sale_price', amount: true },
      { key: 'total_price', amount: true },
    ],
  },
)

export const warehouseAvgCosts = report(
  'modules/wsm/reports/warehouse-avg-costs',
  scope => sql<{ id: number; warehouse_name: string; avg_cost: number; costs: number }>`
    select id, name as warehouse_name, worth as avg_cost, worth as costs from ${warehouses} join (
      select warehouse_id, sum(value) as worth from ${stockMovements} where ${onShelves(scope)} group by 1
    ) valued on warehouse_id = id`,
  { ...access, sort: ['avg_cost', 'costs', 'warehouse_name', 'id'] },
)

export const itemMinimumAlert = report(
  'modules/wsm/reports/item-minimum-alert',
  scope => sql<{ id: number; item_name: string; total_stock: number; minimum_amount: number }>`
    select id, name as item_name, total_stock, minimum_amount from ${items}, lateral (
      select coalesce(sum(quantity), 0) as total_stock from ${stockMovements} where item_id = items.id
    ) stock where minimum_alert and not is_service and total_stock <= minimum_amount and ${scope.filtered(items)}`,
  { ...access, sort: ['item_name', 'total_stock', 'minimum_amount', 'id'] },
)

const usualDays = 30
const mostDays = 36_500

/** Items that are in stock and have not moved for this number of days. */
export const slowItemMovement = report(
  'modules/wsm/reports/slow-item-movement',
  scope => {
    const days = Math.min(Math.max(Math.floor(asNumber(scope.context.query.days) ?? usualDays), 0), mostDays)
    return sql<{ id: number; name: string; created_at: string }>`
      select items.id, items.name, note.date as created_at from (
        select item_id, max(id) as latest from ${stockMovements} where ${onShelves(scope)} group by 1
        having sum(quantity) > 0 and max(day) <= ${today(scope.context)}::date - ${days}::int
      ) resting join ${items} on items.id = resting.item_id
      join ${stockMovements} moved on moved.id = latest join ${stockTransactions} note on note.id = transaction_id`
  },
  {
    ...access,
    sort: ['created_at', 'id'],
    fields: {
      wsm_latest_transaction_item: (_: unknown, rows: { created_at: string }[]) =>
        rows.map(({ created_at }) => ({ transaction: { created_at } })),
    },
  },
)
