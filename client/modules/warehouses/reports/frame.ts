/*
 * Holds what the warehouse reports share: their right, sort orders, filters, figures and columns.
 * The totals by type are first turned into a list of figures with the closing balance at the end,
 * and the columns then read that list by position. Both sides therefore depend on the order of
 * wsmTransactionTypes.
 */
import { transactionTypeLabelKey, wsmIncomingTransactionTypes, wsmTransactionTypes } from '@contract/stock-transactions'
import type { WsmTransactionType } from '@contract/stock-transactions'
import { exactSum } from '@contract/values'
import type { TypeTotal } from '@server/modules/warehouses/reports/frame'
import { useTeamMemberFilter } from '@/components/filter/team-member-filter'
import type { Cell, Columns } from '@/components/list/columns'
import type { FieldOf } from '@/core/crud'
import { formatMoney } from '@/core/format'
import { t } from '@/core/i18n'

export const can = 'wsm_view_reports'
export const oldestFirst = { key: 'created_at' }
export const latestFirst = { key: 'created_at', descending: true }

export const teamFilters = () => useTeamMemberFilter().teamFilters

export const typeText = (type: string) => t(transactionTypeLabelKey(type))

export type Figures = Pick<TypeTotal, 'quantity' | 'total_cost'>
type Balance = { stock_after: number; total_cost: number }

/**
 * Adds quantities and costs separately and exactly, so decimal fractions leave no rounding
 * residue. Types without any totals pass an empty list.
 */
const added = (parts: Figures[]): Figures => ({
  quantity: exactSum(parts.map(({ quantity }) => quantity)),
  total_cost: exactSum(parts.map(({ total_cost }) => total_cost)),
})

/**
 * The quantity and cost of each type of note, and the balance after them. The balance from before counts as opening
 * stock.
 */
export const figuresByType = (totals: TypeTotal[], before?: Balance) => {
  // Without an earlier balance nothing is carried over, and opening stock consists of its own
  // notes alone.
  const carried = before ? [{ quantity: before.stock_after, total_cost: before.total_cost }] : []
  // Every type gets an entry, even one without totals, because the columns find their figures by
  // index.
  const types = wsmTransactionTypes.map(type => ({
    type,
    ...added([
      ...totals.filter(total => total.transaction_type === type),
      ...(type === 'opening_stock' ? carried : []),
    ]),
  }))
  // A type counts as incoming if it is listed as such or if one of its totals is marked is_in. The
  // second case covers types whose direction depends on the warehouse, such as a transfer note
  // that arrives.
  const cameIn = (type: WsmTransactionType) =>
    wsmIncomingTransactionTypes.includes(type) ||
    totals.some(({ transaction_type, is_in }) => transaction_type === type && is_in)
  // The sign is applied to a copy for the balance, so the figures shown for outgoing types stay as
  // they were totalled.
  const signed = types.map(({ type, quantity, total_cost }) =>
    cameIn(type) ? { quantity, total_cost } : { quantity: -quantity, total_cost: -total_cost },
  )
  // The balance has to stay last, since the final column reads the position after all types.
  return [...types, { type: 'period_closing_balance' as const, ...added(signed) }]
}

export type ByType = { figures: ReturnType<typeof figuresByType> }

/** A column for each type of note and one for the balance. Each cell shows the quantity and below it the cost. */
export const typeColumns = <Row extends ByType>(kind: 'number' | 'amount'): Columns<Row> =>
  [...wsmTransactionTypes, undefined].map((type: WsmTransactionType | undefined, place) => ({
    key: `_${type ?? 'final_balance'}` as FieldOf<Row>,
    title: type ? transactionTypeLabelKey(type) : 'wsm.final_balance',
    kind,
    strong: !type,
    // The place in the column list is also the index in figures; the undefined entry at the end
    // meets the closing balance.
    value: ({ figures }) => figures[place].quantity,
    note: ({ item }: Cell<ByType>) => formatMoney(item.figures[place].total_cost),
  }))

/** The columns of the two reports that list notes with their customer or supplier. */
export const detailColumns = (party: 'customer_name' | 'supplier_name'): Columns => [
  { key: 'transaction_display_id', title: 'wsm.transaction_id' },
  { key: 'warehouse_name', title: 'wsm.warehouse' },
  { key: 'created_at', title: 'shared.created_at', kind: 'date' },
  { key: party, title: `shared.${party}` },
  { key: 'quantity', title: 'shared.qty', kind: 'amount', total: 'totals.quantity' },
  { key: 'total_cost', title: 'shared.cost', kind: 'money', total: 'totals.total_cost' },
]
