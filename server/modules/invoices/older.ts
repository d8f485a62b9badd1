import { modelClass } from '@contract/models'
import { movesMoney, paymentMethods } from '@contract/payments'
import { sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { dealt, idsOf } from '../../core/record'
import { reportScope } from '../../core/report-scope'
import type { Reference } from '../books'
import { journals } from '../books/tables'
import { syncPayable } from '../payments'
import { scheduledPayments } from '../payments/tables'
import { salesOrders } from '../sales/tables'
import { isLive } from './sums'
import { invoiceItems, invoices } from './tables'
import { tieAll } from './ties'

// Only for data from before 2026-12-30: stored invoices are brought in line with today's rules.

/** What returns leave of a foreign invoice by rounding was booked with the invoice, and now is with the last return. */
export const placeRests = ({ db }: Context) =>
  db.execute(sql`
    update ${journals} set kind = 'return_settlement', source_id = back.id,
      title = jsonb_build_object('id', back.branch_id || '-' || back.display_id)
    from ${invoices} back
    where source_type = ${modelClass.invoice} and kind = 'scheduled_payment' and back.id = (
      select id from ${invoices} back where back.reference_id = source_id and not is_draft and not is_canceled
      order by invoice_date desc, id desc limit 1)`)

/**
 * The costs of invoices get the decimals of their lines, payments count at the rate of their invoice, and what settles without
 * money is booked with the invoice and falls away with returned goods. An order matters here only if its customer has invoices,
 * which it made look paid.
 */
export const renewOlder = async (context: Context) => {
  await context.db.execute(sql`
    update ${invoices} set total_cost = costs.total
    from (select invoice_id, sum(round(cost * quantity, 4)) as total from ${invoiceItems} group by 1) costs
    where costs.invoice_id = ${invoices.id} and total_cost <> costs.total`)
  await context.db.execute(sql`
    update ${scheduledPayments} part set currency_rate = round(total / currency_total, 8)
    from ${invoices} where ${invoices.id} = invoice_id and currency_total <> 0 and part.currency_rate <> round(total / currency_total, 8)`)
  const settled = await reportScope(context, []).rows(sql<Reference>`
    select distinct payable_type as type, payable_id as id from ${scheduledPayments}
    where status = 'completed' and (discount > 0 or method in ${paymentMethods.filter(method => !movesMoney(method))})
      and (invoice_id in (select reference_id from ${invoices}) or invoice_id is null and order_id in (
        select sales_orders.id from ${salesOrders} where customer_id in (select customer_id from ${invoices} where ${isLive})))`)
  for (const document of settled) await syncPayable(context, document)
}

const tiedAtOnce = 1000

/** Gives stored lines the ids of those from which they come. */
export const tieOlder = async (context: Context) => {
  const { db } = context
  const documents = await db
    .select()
    .from(invoices)
    .where(sql`type = 'invoices' and sales_order_id is not null or reference_id is not null`)
  for (let start = 0; start < documents.length; start += tiedAtOnce) {
    const part = documents.slice(start, start + tiedAtOnce)
    const lines = await db
      .select()
      .from(invoiceItems)
      .where(among(invoiceItems.invoice_id, idsOf(part)))
    const own = dealt(
      part,
      lines.map(line => [line.invoice_id, line]),
    )
    await tieAll(
      context,
      part.map((document, index) => ({ ...document, lines: own[index] })),
    )
    const ties = lines.map(({ id, order_line_id, sale_line_id }) => ({ id, order_line_id, sale_line_id }))
    await db.execute(sql`
      update ${invoiceItems} set order_line_id = tied.order_line_id, sale_line_id = tied.sale_line_id
      from jsonb_to_recordset(${JSON.stringify(ties)}::text::jsonb) tied (id int, order_line_id int, sale_line_id int)
      where ${among(invoiceItems.id, idsOf(lines))} and ${invoiceItems.id} = tied.id`)
  }
  const back = (type: string) => sql`${invoiceItems} line join ${invoiceItems} sold on sold.id = line.sale_line_id
    join ${invoices} back on back.id = line.invoice_id and back.type = ${type}`
  // Where several returns fit one line, only the first can have taken it back.
  await db.execute(sql`
    update ${invoiceItems} set sale_line_id = null from (
      select line.id, sold.quantity, sum(line.quantity) over (partition by sold.id order by line.id) as returned
      from ${back('bounce_invoice')} where not back.is_draft and not back.is_canceled
    ) taken where taken.id = ${invoiceItems.id} and returned > taken.quantity`)
  // Only items had a price by which the customer kept them. A flat was never taken back by a credit note for a part.
  await db.execute(sql`
    update ${invoiceItems} set is_price_only = true from (
      select line.id from ${back('credit_note_invoice')}
      where line.item_id is null and line.net_amount / line.quantity < 0.99 * sold.net_amount / sold.quantity
    ) lowered where lowered.id = ${invoiceItems.id} and not is_price_only`)
}
