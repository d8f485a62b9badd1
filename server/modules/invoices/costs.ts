import { modelClass } from '@contract/models'
import { exactSum } from '@contract/values'
import { sql, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { onEventOf } from '../../core/events'
import { reportScope } from '../../core/report-scope'
import { currencies } from '../central/tables'
import { salesOrders } from '../sales/tables'
import { onRevalued } from '../stock'
import { stockLines, stockMovements, stockTransactions as notes } from '../stock/tables'
import { isReturned, isSale } from './sums'
import { invoiceItems as lines, invoices, type InvoiceRow } from './tables'

// What the goods of a document have cost.

/** The costs of a document, as they are stored. */
type Costs = Pick<InvoiceRow, 'total_cost' | 'currency_total_cost'>

/** Works out anew what these documents have cost, from their lines. */
const addUpCosts = ({ db }: Context, ids: SQL) =>
  db.execute(sql`
    update ${invoices} set total_cost = costs.total, currency_total_cost = round(
        costs.total / currency_rate, (select decimals from ${currencies} where code = currency))
    from (select invoice_id, sum(round(cost * quantity, 4)) as total from ${lines} where ${lines.invoice_id} in ${ids} group by 1) costs
    where ${invoices.id} = costs.invoice_id`)

/**
 * The notes that have moved the goods of an invoice, with the service order if it bills its parts. Each kind is found by its
 * own index.
 */
const notesOfInvoice = sql`(
  select id, null::int as service_order_id from ${notes} where reference_type = ${modelClass.invoice} and reference_id = ${invoices.id}
  union select id, null from ${notes} where ${notes.sales_order_id} = ${invoices.sales_order_id}
  union select id, reference_id from ${notes} where reference_type = ${modelClass.afsServiceRequest}
    and reference_id in (select service_order_id from ${lines} where invoice_id = ${invoices.id}))`

/**
 * Goods cost what they were worth as they left the stock, and come back at that worth. So this gives the lines of these
 * documents the costs of their notes. What has not moved keeps the cost with which it was entered. It returns
 * their totals.
 */
export const costAsMoved = async (context: Context, ids: number[]): Promise<Map<number, Costs>> => {
  if (!ids.length) return new Map()
  const moved = sql`
    select ${invoices.id} as invoice_id, own.service_order_id, moved.item_id, sum(moved.value) / sum(moved.quantity) as cost
    from ${invoices}, lateral ${notesOfInvoice} own join ${notes} note on note.id = own.id
      join ${stockLines} moved on moved.transaction_id = note.id
    where ${among(invoices.id, ids)} and target_type = 'sales' and note.state = 'completed'
      and ((${isSale} and note.type = 'delivery_note') or (${isReturned} and note.type = 'refund_note'))
    group by 1, 2, 3`
  await context.db.execute(sql`
    update ${lines} set cost = moved.cost, currency_cost = moved.cost / currency_rate from (${moved}) moved
    where ${lines.invoice_id} = moved.invoice_id and ${lines.item_id} = moved.item_id and not is_price_only
      and ${lines.service_order_id} is not distinct from moved.service_order_id`)
  await addUpCosts(context, sql`(select invoice_id from (${moved}) moved)`)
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
  const repairs = named.flatMap(note =>
    note.reference_type === modelClass.afsServiceRequest ? note.reference_id! : [],
  )
  const billing = repairs.length
    ? await context.db.select({ id: lines.invoice_id }).from(lines).where(among(lines.service_order_id, repairs))
    : []
  const others = [...invoiced, ...billing].flatMap(({ id }) => id ?? [])
  await costAsMoved(context, [...new Set([...direct.map(note => note.reference_id!), ...others])])
})

interface Received {
  item_id: number
  quantity: number
  cost: number
}

/**
 * Who keeps no delivery notes sells at the average of all that had been received until then. If a receipt is corrected, that
 * average was wrong, and so was the cost of what was sold at it, and of what came back of that. A cost that somebody has
 * typed stays.
 */
onEventOf(notes, async (context, { name, record, allChanges: { items } }) => {
  if (name !== 'updated' || !items || !['receiving_note', 'opening_stock'].includes(record.type)) return
  const [was, is] = items as [Received[], Received[]]
  const added = [...new Set([...was, ...is].map(({ item_id }) => item_id))].map(item_id => {
    const sum = (received: Received[], amount: (line: Received) => number) =>
      exactSum(received.map(line => (line.item_id === item_id ? amount(line) : 0)))
    const more = (amount: (line: Received) => number) => exactSum([sum(is, amount), -sum(was, amount)])
    return { item_id, quantity: more(line => line.quantity), value: more(line => line.cost * line.quantity) }
  })
  const changed = await reportScope(context, []).rows(sql<{ id: number; invoice_id: number; cost: number }>`
    with added as (
      select * from jsonb_to_recordset(${JSON.stringify(added)}::text::jsonb) added (item_id int, quantity numeric, value numeric)
    ), happened as (
      select item_id, note.created_at as moment, value, moved.quantity, null as line_id
      from ${stockMovements} moved join ${notes} note on note.id = moved.transaction_id
      where item_id in (select item_id from added)
      union all
      select item_id, created_at, 0, 0, id from ${lines}
      where item_id in (select item_id from added) and created_at >= ${record.created_at.toISOString()}
    ), stock as (
      select line_id, sum(value) over until_then as value, sum(quantity) over until_then as quantity
      from happened window until_then as (partition by item_id order by moment)
    ), sold as (
      select line.id, line.invoice_id, line.cost as was, stock.value / stock.quantity as cost
      from stock join ${lines} line on line.id = stock.line_id join added on added.item_id = line.item_id
      join ${invoices} on ${invoices.id} = line.invoice_id and ${invoices.type} = 'invoices' and target_type = 'sales'
      where stock.quantity > 0 and stock.quantity <> added.quantity
        and abs(line.cost - (stock.value - added.value) / (stock.quantity - added.quantity)) < 0.01
        and not exists (
          select from ${notesOfInvoice} own join ${notes} note on note.id = own.id and note.state = 'completed'
          join ${stockLines} moved on moved.transaction_id = note.id and moved.item_id = line.item_id
          where own.service_order_id is not distinct from line.service_order_id))
    select id, invoice_id, cost from sold
    union all select back.id, back.invoice_id, sold.cost from sold join ${lines} back on back.sale_line_id = sold.id and back.cost = sold.was`)
  if (!changed.length) return
  await context.db.execute(sql`
    update ${lines} set cost = given.cost, currency_cost = given.cost / currency_rate
    from jsonb_to_recordset(${JSON.stringify(changed)}::text::jsonb) given (id int, cost numeric) where ${lines.id} = given.id`)
  await addUpCosts(context, sql`(select unnest(${sql.param(changed.map(({ invoice_id }) => invoice_id))}::int[]))`)
})
