import { wsmIncomingTransactionTypes, type WsmTransactionType } from '@contract/stock-transactions'
import { and, sql, type SQL } from 'drizzle-orm'
import { asId, asIds } from '../../../core/query'
import type { ReportScope } from '../../../core/report'
import { equals } from '../../../core/resource'
import { items } from '../../items/tables'
import { stockMovements, stockTransactions } from '../../stock/tables'
import { byChosenMembers, withinFilters } from '../../team/access'

// Conditions name their columns without a table, so that they work for movements and for stock levels.

export const access = { can: 'wsm_view_reports' } as const

export const allOf = (...conditions: (SQL | undefined)[]) => and(...conditions) ?? sql`true`

const chosen = ({ context: { query } }: ReportScope, name: 'warehouse_id' | 'item_id') =>
  query[name]
    ? sql`${sql.identifier(name)} = any(${sql.param(asIds(query[name]).flatMap(id => asId(id) ?? []))})`
    : undefined

/** The requested warehouses and items, limited to items that the caller may see. */
export const onShelves = (scope: ReportScope) => {
  const seen = withinFilters(scope.context, items)
  return allOf(
    chosen(scope, 'warehouse_id'),
    chosen(scope, 'item_id'),
    seen && sql`item_id in (select id from ${items} where ${seen})`,
  )
}

export const since = ({ days }: ReportScope) => (days.first ? sql`day >= ${days.first}` : undefined)
export const until = ({ days }: ReportScope) => (days.last ? sql`day <= ${days.last}` : undefined)

/** Limits movements to notes of the requested members or type. */
export const ofChosenNotes = ({ context }: ReportScope) => {
  const { operator_id, type } = stockTransactions
  // Stock belongs to a warehouse and not to a team. So members limit it only if the query names some.
  const where = and(byChosenMembers(context, operator_id), equals(type, context.query.transaction_type))
  return where && sql`transaction_id in (select id from ${stockTransactions} where ${where})`
}

/** The movements under all filters of the report and this additional condition. */
export const movements = (scope: ReportScope, where?: SQL) => sql`(
  select * from ${stockMovements} where ${allOf(onShelves(scope), since(scope), until(scope), ofChosenNotes(scope), where)})`

export interface TypeTotal {
  transaction_type: WsmTransactionType
  quantity: number
  total_cost: number
  /** Whether the goods came in. A transfer counts as incoming if more came than left. */
  is_in: boolean
}

/** How much each type of note has moved. Quantities are positive in the normal direction of the type. */
export const totalsByType = <By extends 'item_id' | 'warehouse_id'>(scope: ReportScope, by: By, where?: SQL) => {
  const isIn = sql`(note.type in ${[...wsmIncomingTransactionTypes]} or note.type = 'transfer_note' and sum(quantity) > 0)`
  const direction = sql`(case when ${isIn} then 1 else -1 end)`
  // A few items have only a few notes. The database would still read all notes, unless the query is written like this.
  const note =
    by === 'item_id'
      ? sql`lateral (select type from ${stockTransactions} where ${stockTransactions.id} = transaction_id offset 0) note on true`
      : sql`${stockTransactions} note on note.id = transaction_id`
  return scope.rows(sql<TypeTotal & Record<By, number>>`
    select moved.${sql.identifier(by)}, note.type as transaction_type,
      ${direction} * sum(quantity) as quantity, ${direction} * sum(value) as total_cost, ${isIn} as is_in
    from ${movements(scope, where)} moved join ${note} group by 1, 2`)
}

interface Balance {
  item_id: number
  stock_after: number
  total_cost: number
}

/** The stock of each item at the beginning of the period. Empty if the period has no beginning. */
export const openingBalances = async (scope: ReportScope, where?: SQL): Promise<Record<string, Balance>> => {
  const begun = since(scope)
  if (!begun) return {}
  const before = sql<Balance>`
    select item_id, sum(quantity) as stock_after, sum(value) as total_cost from ${stockMovements}
    where ${allOf(onShelves(scope), where, sql`not ${begun}`)} group by 1`
  return scope.keyed(before, 'item_id')
}
