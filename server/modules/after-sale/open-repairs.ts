/*
 * Provides the invoices module with the charged spare parts of a customer's repairs that can still
 * be billed. It selects confirmed parts, leaves out orders that are on an invoice already, and
 * then cuts the quantities down to what has left the stock.
 */
import { and, asc, desc, eq, exists, ne, not, sql } from 'drizzle-orm'
import { openRepairs } from '../invoices'
import { invoices } from '../invoices/tables'
import { movedForEach, withProcessed } from '../stock'
import { referenceTo } from './spare-parts'
import { repairs, serviceRequests, spareParts } from './tables'

// Parts that a customer pays for have no other way to him than an ordinary invoice: that of a contract charges counters.

openRepairs.provide(async (context, customer_id, invoice = 0) => {
  const { db } = context
  const { id, created_at, serviceable_id } = serviceRequests
  // Canceled invoices do not count as billing, nor does the one passed as `invoice`, so its own
  // repairs stay available to it.
  const billing = db
    .select({ one: sql`1` })
    .from(invoices)
    .where(
      and(
        eq(invoices.customer_id, serviceable_id),
        sql`${invoices.repair_ids} @> to_jsonb(${id})`,
        eq(invoices.is_canceled, false),
        ne(invoices.id, invoice),
      ),
    )
  const charged = await db
    .select({
      request: id,
      created_at,
      item_id: spareParts.item_id,
      quantity: spareParts.quantity,
      price: spareParts.price,
    })
    .from(spareParts)
    .innerJoin(repairs, eq(repairs.id, spareParts.repair_id))
    .innerJoin(serviceRequests, eq(id, repairs.service_id))
    .where(
      and(
        eq(serviceable_id, customer_id),
        eq(repairs.is_older, false),
        eq(spareParts.is_confirmed, true),
        eq(spareParts.confirmation_type, 'charged'),
        not(exists(billing)),
      ),
    )
    .orderBy(desc(id), asc(spareParts.position))
  // One entry for each order; a Map keeps the sequence of the query, newest first.
  const requests = [
    ...new Map(charged.map(part => [part.request, { id: part.request, created_at: part.created_at }])).values(),
  ]
  // The answers are matched to `requests` by position below, so neither list may be reordered.
  const moved = await movedForEach(
    context,
    requests.map(({ id }) => [referenceTo(id)]),
  )
  return requests.flatMap((request, at) => {
    const parts = withProcessed(
      charged.filter(part => part.request === request.id),
      moved[at],
    )
    // Parts not yet moved are dropped, and an order left without goods disappears.
    const goods = parts.flatMap(({ item_id, processed_quantity: quantity, price }) =>
      quantity > 0 ? [{ item_id, quantity, price }] : [],
    )
    return goods.length ? [{ ...request, goods }] : []
  })
})
