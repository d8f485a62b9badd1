import { modelClass } from '@contract/models'
import { movesMoney, paymentMethods } from '@contract/payments'
import { sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { reportScope } from '../../core/report-scope'
import type { Reference } from '../books'
import { journals } from '../books/tables'
import { syncPayable } from '../payments'
import { scheduledPayments } from '../payments/tables'
import { salesOrders } from '../sales/tables'
import { isLive } from './sums'
import { invoiceItems, invoices } from './tables'

/**
 * What returns leave of a foreign invoice by rounding is booked with the last of them. An older version has booked it with
 * the invoice.
 */
export const placeRests = ({ db }: Context) =>
  db.execute(sql`
    update ${journals} set kind = 'return_settlement', source_id = back.id,
      title = jsonb_build_object('id', back.branch_id || '-' || back.display_id)
    from ${invoices} back
    where source_type = ${modelClass.invoice} and kind = 'scheduled_payment' and back.id = (
      select id from ${invoices} back where back.reference_id = source_id and not is_draft and not is_canceled
      order by invoice_date desc, id desc limit 1)`)

/**
 * Brings what older versions have stored in line with today's rules: the costs of invoices have the decimals of their lines,
 * payments count at the rate of their invoice, and what settles without money is booked with the invoice and falls away
 * with returned goods. An order matters here only if its customer has invoices, which it made look paid.
 */
export const settleOlder = async (context: Context) => {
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
