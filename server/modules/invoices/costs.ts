import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { reportScope } from '../../core/report-scope'
import { currencies } from '../central/tables'
import { salesOrders } from '../sales/tables'
import { onRevalued } from '../stock'
import { stockLines, stockTransactions as notes } from '../stock/tables'
import { isReturned, isSale } from './sums'
import { invoiceItems as lines, invoices, type InvoiceRow } from './tables'

/** The costs of a document, as they are stored. */
type Costs = Pick<InvoiceRow, 'total_cost' | 'currency_total_cost'>

/**
 * Goods cost what they were worth as they left the stock, and come back at that worth. So this gives the lines of these
 * documents the costs of their notes. What has not moved keeps the cost with which it was entered. It returns
 * their totals.
 */
export const costAsMoved = async (context: Context, ids: number[]): Promise<Map<number, Costs>> => {
  if (!ids.length) return new Map()
  const own = sql`select id from ${notes} where reference_type = ${modelClass.invoice} and reference_id = ${invoices.id}`
  const ofOrder = sql`select id from ${notes} where ${notes.sales_order_id} = ${invoices.sales_order_id}`
  const moved = sql`
    select ${invoices.id} as invoice_id, moved.item_id, sum(moved.value) / sum(moved.quantity) as cost
    from ${invoices}, lateral (${own} union ${ofOrder}) own join ${notes} note on note.id = own.id
      join ${stockLines} moved on moved.transaction_id = note.id
    where ${among(invoices.id, ids)} and target_type = 'sales' and note.state = 'completed'
      and ((${isSale} and note.type = 'delivery_note') or (${isReturned} and note.type = 'refund_note'))
    group by 1, 2`
  await context.db.execute(sql`
    update ${lines} set cost = moved.cost, currency_cost = moved.cost / currency_rate from (${moved}) moved
    where ${lines.invoice_id} = moved.invoice_id and ${lines.item_id} = moved.item_id and not is_price_only`)
  await context.db.execute(sql`
    update ${invoices} set total_cost = costs.total, currency_total_cost = round(
        costs.total / currency_rate, (select decimals from ${currencies} where code = currency))
    from (select invoice_id, sum(round(cost * quantity, 4)) as total from ${lines} where ${among(lines.invoice_id, ids)} group by 1) costs
    where ${invoices.id} = costs.invoice_id and exists (select from (${moved}) moved where moved.invoice_id = costs.invoice_id)`)
  const found = await reportScope(context, []).rows(sql<Costs & { id: number }>`
    select id, total_cost, currency_total_cost from ${invoices} where ${among(invoices.id, ids)}`)
  return new Map(found.map(({ id, ...costs }) => [id, costs]))
}

onRevalued(async (context, changed) => {
  const named = changed.filter(({ type }) => type === 'delivery_note' || type === 'refund_note')
  const direct = named.filter(({ reference_type }) => reference_type === modelClass.invoice)
  const orders = named.flatMap(({ sales_order_id }) => sales_order_id ?? [])
  const invoiced = orders.length
    ? await context.db.select({ id: salesOrders.invoice_id }).from(salesOrders).where(among(salesOrders.id, orders))
    : []
  await costAsMoved(context, [
    ...new Set([...direct.map(note => note.reference_id!), ...invoiced.flatMap(({ id }) => id ?? [])]),
  ])
})
