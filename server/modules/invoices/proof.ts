/*
 * Checks stored invoices against the books and against each other. Most checks are queries that
 * select the rows breaking a rule, so an empty result means that the rule holds; the last one runs
 * the posting code itself and compares. The conditions for published sales, for returns and for
 * the amount due come from the same SQL pieces that the invoice records use, so a change to those
 * moves the checks along with them.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { defineProof, none, repostsAlike } from '../../testing/proof'
import { postInvoice } from './documents'
import { due, isReturned, isSale } from './sums'
import { invoices } from './tables'

/**
 * The VAT check compares one sum: taxes of 19 on a sale and 4 on a return need a credit balance of
 * 15. A settled sale is left out if one of its payments is not automatic or also pays something
 * else, since that journal may hold more than this sale. Lines without a tie pass, because
 * comparing with null selects nothing. Of 3 sold, returns of 2 and 1 pass, while 2 and 2 make 4
 * and are reported.
 */
export default defineProof({
  invariants: {
    'the account of VAT on sales holds the tax of published documents less returns': none(sql`
    select from (select) books where (
      select coalesce(sum(currency_credit - currency_debit), 0) from journal_lines
      join journals on journals.id = journal_id and source_type = ${modelClass.invoice}
      where account_id = (select id from accounts where role = 'vatOut')
    ) <> (select coalesce(sum(case when type = 'invoices' then taxes else -taxes end), 0) from invoices
      where ${isSale} or ${isReturned})`),
    "a sale that is settled leaves nothing on its customer's account": none(sql`
    select id from invoices where ${isSale} and ${due} = 0 and not exists (
      select from scheduled_payments part join revenues on revenues.id = revenue_id
      where part.invoice_id = invoices.id and (not revenues.is_automatic or exists (
        select from scheduled_payments other
        where other.revenue_id = revenues.id and other.invoice_id is distinct from invoices.id))
    ) and 0 <> (
      select coalesce(sum(currency_debit - currency_credit), 0) from journal_lines
      join accounts on accounts.id = account_id and (targetable_type = ${modelClass.customer} or role = 'walkIn')
      join journals on journals.id = journal_id
      where (source_type, source_id) in (
        select ${modelClass.invoice}::text, sale.id from invoices sale
        where sale.id = invoices.id or (sale.reference_id = invoices.id and not sale.is_draft and not sale.is_canceled)
        union all select ${modelClass.scheduledPayment}::text, id from scheduled_payments where invoice_id = invoices.id
        union all select ${modelClass.gfRevenue}::text, revenue_id from scheduled_payments where invoice_id = invoices.id))`),
    'a line comes from a line of the order or invoice that its document names': none(sql`
    select line.id from invoice_items line join invoices on invoices.id = line.invoice_id
      left join sales_order_items ordered on ordered.id = line.order_line_id left join invoice_items sold on sold.id = line.sale_line_id
    where ordered.order_id <> invoices.sales_order_id or sold.invoice_id <> invoices.reference_id`),
    'no more of a line comes back than it has sold': none(sql`
    select sold.id from invoice_items sold join invoice_items back on back.sale_line_id = sold.id
      join invoices on invoices.id = back.invoice_id and type = 'bounce_invoice' and not is_draft and not is_canceled
    where sold.item_id is not null group by sold.id having sum(back.quantity) > max(sold.quantity)`),
    'only published sales documents have a journal': none(sql`
    select id from journals where source_type = ${modelClass.invoice}
      and source_id not in (select id from invoices where ${isSale} or ${isReturned})`),
    'posting all sales documents again changes nothing': repostsAlike(async context => {
      // The select has no filter, so drafts and canceled documents are posted again too, one after
      // the other.
      for (const invoice of await context.db.select().from(invoices)) await postInvoice(context, invoice)
    }),
  },
  owed: sql`
    select customer_id, currency, ${due} as amount from invoices where ${isSale}
    union all select customer_id, currency, -currency_total from invoices where ${isReturned} and reference_id is null`,
})
