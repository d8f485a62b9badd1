import { modelClass } from '@contract/models'
import { exactSum } from '@contract/values'
import { and, asc, desc, eq, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import { rowsOf } from '../../core/database'
import { dealt } from '../../core/record'
import { isReturned, partsToBill } from '../invoices'
import { invoiceItems, invoices } from '../invoices/tables'
import { leftOfLines, withProcessed } from '../stock'
import { stockLines, stockTransactions as notes } from '../stock/tables'
import { defineBilledNotes } from '../warehouses'
import { repairs, serviceRequests, spareParts } from './tables'

// Finds the parts of repairs that their customer has to pay for and no invoice bills yet. Ordinary invoices bill them, not those
// of contracts.

interface Goods {
  /** The id of the service order. */
  id: number
  item_id: number
  quantity: number
}

defineBilledNotes(
  id => sql`exists (
    select from ${notes} note join ${stockLines} moved on moved.transaction_id = note.id
      join ${invoiceItems} line on line.service_order_id = note.reference_id and line.item_id = moved.item_id
      join ${invoices} on invoices.id = line.invoice_id and not is_canceled
    where note.id = ${id} and note.reference_type = ${modelClass.afsServiceRequest} and note.state = 'completed')`,
)

partsToBill.provide(async ({ db }, customer_id, invoice = 0) => {
  const parts = await db
    .select({ order: repairs.service_id, part: spareParts })
    .from(spareParts)
    .innerJoin(repairs, eq(repairs.id, spareParts.repair_id))
    .innerJoin(serviceRequests, eq(serviceRequests.id, repairs.service_id))
    .where(
      and(
        eq(serviceRequests.serviceable_id, customer_id),
        eq(repairs.is_older, false),
        eq(spareParts.is_confirmed, true),
      ),
    )
    .orderBy(desc(repairs.service_id), asc(spareParts.position), asc(spareParts.id))
  const ids = [...new Set(parts.map(({ order }) => order))]
  if (!ids.length) return []
  const byOrder = <Row>(rows: [number, Row][]) =>
    dealt(
      ids.map(id => ({ id })),
      rows,
    )
  const note = sql`${notes} note on note.state = 'completed' and note.reference_type = ${modelClass.afsServiceRequest}
    and ${among(sql`note.reference_id`, ids)}`
  const handedOut = await rowsOf(
    db,
    sql<Goods & { source_line_id: number | null; date: string }>`
      select note.reference_id as id, item_id, source_line_id, quantity, date
      from ${stockLines} line join ${note} and note.id = transaction_id order by line.id`,
  )
  // What came back is not billed any more, but it may have been billed and returned on paper, too.
  const done = await rowsOf(
    db,
    sql<Goods>`
      select id, item_id, sum(billed) + greatest(0, sum(back) - sum(returned)) as quantity
      from (
        select line.service_order_id as id, item_id, quantity as billed, 0 as returned, 0 as back
        from ${invoiceItems} line join ${invoices} on invoices.id = invoice_id and not is_canceled and invoices.id <> ${invoice}
        where ${among(sql`line.service_order_id`, ids)}
        union all
        select sold.service_order_id, sold.item_id, 0, line.quantity, 0
        from ${invoiceItems} sold join ${invoiceItems} line on line.sale_line_id = sold.id and not line.is_price_only
          join ${invoices} on invoices.id = line.invoice_id and ${isReturned}
        where ${among(sql`sold.service_order_id`, ids)}
        union all
        select note.reference_id, item_id, 0, 0, quantity
        from ${stockLines} line join ${note} and note.id = origin_id
          join ${notes} refund on refund.id = transaction_id and refund.state <> 'canceled'
        union all
        -- Who got another one for free still pays for the faulty one.
        select note.reference_id, line.item_id, 0, line.quantity, 0
        from ${stockLines} line join ${note} and note.id = transaction_id
          join ${spareParts} part on part.id = source_line_id and confirmation_type = 'free'
        where exists (
          select from ${stockLines} back join ${notes} former on former.id = origin_id and former.id < note.id
          where former.reference_type = note.reference_type and former.reference_id = note.reference_id and back.item_id = line.item_id)
      ) goods group by 1, 2`,
  )
  const [ownParts, ownGoods, ownDone] = [
    byOrder(parts.map(({ order, part }) => [order, part])),
    byOrder(handedOut.map(row => [row.id, row])),
    byOrder(done.map(({ id, item_id, quantity }) => [id, [item_id, quantity] as const])),
  ]
  return ids.flatMap((service_order_id, at) => {
    const left = leftOfLines(ownParts[at], ownGoods[at])
    const charged = ownParts[at]
      .map((part, index) => ({ ...part, quantity: exactSum([part.quantity, -left[index]]) }))
      .filter(({ confirmation_type }) => confirmation_type === 'charged')
    const handed_out_at = new Date(Math.max(...ownGoods[at].map(({ date }) => Date.parse(date))))
    return withProcessed(charged, new Map(ownDone[at])).flatMap(({ item_id, price, ...part }) => {
      const quantity = exactSum([part.quantity, -part.processed_quantity])
      return quantity > 0 ? [{ service_order_id, item_id, quantity, price, handed_out_at }] : []
    })
  })
})
