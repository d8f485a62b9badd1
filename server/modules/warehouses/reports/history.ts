import { modelClass } from '@contract/models'
import { wsmTransactionTypes, type WsmTransactionType } from '@contract/stock-transactions'
import { exactSum } from '@contract/values'
import { sql } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { numberOf } from '../../../core/branch-numbers'
import { among } from '../../../core/columns'
import type { Context } from '../../../core/context'
import type { SheetColumn } from '../../../core/export'
import { asId } from '../../../core/query'
import { one, only } from '../../../core/record'
import { report, type ReportScope } from '../../../core/report'
import type { Words } from '../../../core/texts'
import { customers } from '../../customers/tables'
import { items } from '../../items/tables'
import { stockMovements, stockTransactions, warehouseItems, warehouses } from '../../stock/tables'
import { suppliers } from '../../suppliers/tables'
import { shortMember } from '../../team/members'
import { noteNames } from '../texts'
import {
  access,
  allOf,
  movements,
  ofChosenNotes,
  onShelves,
  openingBalances,
  since,
  totalsByType,
  until,
} from './frame'

// The history of stock through its notes. A row has the date on which its note takes effect, not when it was entered.

interface Moved {
  id: number
  transaction_id: number
  transaction_type: WsmTransactionType
  transaction_display_id: string
  created_at: string
  quantity: number
}

const ofNote = sql`moved.id, transaction_id, note.type as transaction_type,
  (note.branch_id || '/' || note.display_id) as transaction_display_id, note.date as created_at`
const withNote = sql`left join ${stockTransactions} note on note.id = transaction_id`
const unitCost = sql`round(moved.value / moved.quantity, 4)`

const seesCosts = ({ context }: ReportScope) => context.can('wsm_view_transactions_costs')

/** One item in one warehouse. Undefined while either is not chosen. */
const oneShelf = ({ context: { query } }: ReportScope) =>
  sql`warehouse_id = ${asId(query.warehouse_id) ?? 0} and item_id = ${asId(query.item_id) ?? 0}`

type HistoryRow = Moved &
  Record<'cost' | 'value' | 'avg_cost' | 'cost_after', number | null> & {
    is_out: boolean
    stock_after: number
    transaction: { target_type: string | null; target: { company_name?: string; name?: string } | null }
  }

const partyOfNote = sql`case
  when customer_id is not null then jsonb_build_object('target_type', ${modelClass.customer}::text, 'target',
    jsonb_build_object('company_name', (select company_name from ${customers} where id = customer_id)))
  when supplier_id is not null then jsonb_build_object('target_type', ${modelClass.supplier}::text, 'target',
    jsonb_build_object('name', (select name from ${suppliers} where id = supplier_id)))
  else '{ "target_type": null, "target": null }' end`

/** The running totals include all movements of the shelf, even if only some of the rows are shown. */
const historyRows = (scope: ReportScope) => {
  const cost = (figure: unknown) => (seesCosts(scope) ? figure : sql`null::numeric`)
  return sql<HistoryRow>`
    select ${ofNote}, abs(quantity) as quantity, quantity < 0 as is_out, stock_after, ${partyOfNote} as transaction,
      ${cost(unitCost)} as cost, ${cost(sql`value`)} as value, ${cost(sql`value_after`)} as cost_after,
      ${cost(sql`coalesce(round(value_after / nullif(stock_after, 0), 4), 0)`)} as avg_cost
    from (
      select * from (
        select *, sum(quantity) over shelf as stock_after, sum(value) over shelf as value_after
        from ${stockMovements} where ${allOf(oneShelf(scope), onShelves(scope), until(scope))} window shelf as (order by id)
      ) running where ${allOf(since(scope), ofChosenNotes(scope))}
    ) moved ${withNote}`
}

const historyFigures = async (scope: ReportScope, [first]: HistoryRow[]) => {
  const [before] = Object.values(await openingBalances(scope, oneShelf(scope)))
  const { stock_after, total_cost } = before ?? { stock_after: 0, total_cost: 0 }
  const shown = (cost: number) => (seesCosts(scope) ? cost : null)
  const start = first
    ? [
        exactSum([first.stock_after, first.is_out ? first.quantity : -first.quantity]),
        exactSum([first.cost_after, -first.value!]),
      ]
    : [stock_after, total_cost]
  return {
    startBalance: { quantity: start[0], total_cost: shown(start[1]) },
    openingBalance: { stock_after, total_cost, cost: shown(stock_after && total_cost / stock_after) },
    totals: await totalsByType(scope, 'item_id', oneShelf(scope)),
  }
}

const inBoth = ([en, ar]: Words) => ({ en, ar })

const historySheet = (scope: ReportScope): SheetColumn<HistoryRow>[] => [
  { key: 'created_at' },
  ...wsmTransactionTypes.map((type): SheetColumn<HistoryRow> => ({
    key: type,
    label: inBoth(noteNames[type]),
    value: row => (row.transaction_type === type ? row.quantity : null),
  })),
  { key: 'quantity', value: row => (row.is_out ? -row.quantity : row.quantity) },
  { key: 'stock_after' },
  ...(seesCosts(scope) ? (['cost', 'avg_cost', 'cost_after'] as const).map(key => ({ key, amount: true })) : []),
  { key: 'transaction_display_id' },
  { key: 'transaction.target', label: 'target_id' },
]

export const itemHistory = report('modules/wsm/reports/item-history', historyRows, {
  ...access,
  rows: 'reports' as const,
  ascending: true,
  sort: ['id'],
  ungrouped: true,
  extra: historyFigures,
  sheet: historySheet,
  // The page has a single button that exports all rows.
  partSize: 50_001,
})

export const warehouseItemsHistory = report(
  'modules/wsm/reports/warehouse-items-history',
  scope => sql<{ item_id: number; item_name: string }>`
    select item_id, name as item_name from ${warehouseItems} join ${items} on items.id = item_id
    where warehouse_id = ${asId(scope.context.query.warehouse_id) ?? 0} and ${onShelves(scope)}`,
  {
    ...access,
    rows: 'items' as const,
    ascending: true,
    sort: ['item_name', 'item_id'],
    async extra(scope, rows) {
      const shown = among(
        sql`item_id`,
        rows.map(({ item_id }) => item_id),
      )
      return {
        transactions: await totalsByType(scope, 'item_id', shown),
        openingBalances: await openingBalances(scope, shown),
      }
    },
  },
)

export const warehouseTransactionsHistory = report(
  'modules/wsm/reports/warehouse-transactions-history',
  scope => sql<{ warehouse_id: number; warehouse_name: string }>`
    select id as warehouse_id, name as warehouse_name from ${warehouses} where ${scope.chosen(warehouses.id, 'warehouse_id')}`,
  {
    ...access,
    rows: 'warehouses' as const,
    ascending: true,
    sort: ['warehouse_id'],
    async extra(scope, rows) {
      const shown = among(
        sql`warehouse_id`,
        rows.map(({ warehouse_id }) => warehouse_id),
      )
      return { transactions: await totalsByType(scope, 'warehouse_id', shown) }
    },
  },
)

// Read only for the rows on the page.
const ofItem = (column: PgColumn) => sql`(select ${column} from ${items} where items.id = item_id)`
const names = sql`${ofItem(items.name)} as item_name,
  (select name from ${warehouses} where warehouses.id = moved.warehouse_id) as warehouse_name`
type Named = Moved & { item_name: string; warehouse_name: string }

const operators = one('operator_id', () => only(shortMember, ['id', 'name']))

/** Outgoing quantities are below zero. So a transfer appears twice, once for each warehouse. */
export const itemMovement = report(
  'modules/wsm/reports/item-movement',
  scope => sql<Named & { cost: number; operator_id: number | null }>`
    select ${ofNote}, ${names}, quantity, ${unitCost} as cost, operator_id
    from ${movements(scope)} moved join ${stockTransactions} note on note.id = transaction_id`,
  {
    ...access,
    sort: ['created_at', 'id', 'item_name', 'quantity', 'cost', 'transaction_type', 'warehouse_name'],
    ungrouped: true,
    filled: true,
    fields: {
      member_name: async (context: Context, rows: object[]) =>
        (await operators(context, rows)).map(member => member?.name ?? null),
    },
  },
)

export const serialHistory = report(
  'modules/wsm/reports/serial-history',
  scope => {
    const serial = String(scope.context.query.serial_number ?? '').trim()
    return sql<Named & { item_code: string | null; serial_number: string; date: string }>`
      select ${ofNote}, ${names}, ${ofItem(items.code)} as item_code, ${serial}::text as serial_number, note.date, sign(quantity) as quantity
      from ${movements(scope, sql`serial_numbers @> ${JSON.stringify(serial)}::text::jsonb`)} moved ${withNote}`
  },
  { ...access, rows: 'reports', sort: ['id'], ascending: true },
)

const details = <Slug extends string, Party extends 'customer' | 'supplier'>(
  slug: Slug,
  type: WsmTransactionType,
  party: Party,
) => {
  const [parties, name] = party === 'customer' ? [customers, customers.company_name] : [suppliers, suppliers.name]
  const column = stockTransactions[`${party}_id` as 'customer_id' | 'supplier_id']
  const moved = (scope: ReportScope) => sql`${movements(scope)} moved
    join ${stockTransactions} on ${stockTransactions.id} = transaction_id and type = ${type} and ${scope.chosen(column)}`
  const sums = sql`coalesce(abs(sum(quantity)), 0) as quantity, coalesce(abs(sum(value)), 0) as total_cost`
  type Sums = { quantity: number; total_cost: number }
  type Row = Sums & Record<`${Party}_name`, string | null>
  return report(
    `modules/wsm/reports/${slug}-transaction-details`,
    scope => sql<Row & { id: number; transaction_display_id: string; warehouse_name: string; created_at: string }>`
      select transaction_id as id, ${numberOf(stockTransactions)} as transaction_display_id, date as created_at,
        warehouses.name as warehouse_name, ${name} as ${sql.identifier(`${party}_name`)}, quantity, total_cost
      from (select transaction_id, ${sums} from ${moved(scope)} group by 1) summed
      join ${stockTransactions} on ${stockTransactions.id} = transaction_id
      join ${warehouses} on warehouses.id = warehouse_id left join ${parties} on ${parties.id} = ${column}`,
    {
      ...access,
      rows: 'reports' as const,
      ascending: true,
      sort: ['created_at', 'id'],
      extra: async scope => ({ totals: await scope.row(sql<Sums>`select ${sums} from ${moved(scope)}`) }),
    },
  )
}

export const deliveryDetails = details('delivery', 'delivery_note', 'customer')
export const receivingDetails = details('receiving', 'receiving_note', 'supplier')
