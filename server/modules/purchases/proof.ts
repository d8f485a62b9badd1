/*
 * States what must hold between purchase documents, payments and the journal, as checks on a whole
 * database. The SQL rules select the rows that break them, so sound books give none, while the
 * last rule posts the documents again and expects the same books. The fragments defined first
 * share the aliases document and owned, and a query must bring an alias into scope before it uses
 * a fragment that refers to it.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { automaticBalance, defineProof, freeMoney, none, repostsAlike } from '../../testing/proof'
import { postInvoice } from './invoices'
import { postReturn } from './returns'
import { purchaseInvoices, purchaseReturns } from './tables'

/**
 * Drafts and canceled documents are not booked, so they must stay out of the sums. The alias
 * document is what paidForPurchase refers to.
 */
const published = (table: string) =>
  sql`(select * from ${sql.identifier(table)} where not is_draft and canceled_at is null) document`

/**
 * The coalesce makes an unpaid invoice count as 0. With null, total less paid would be null too,
 * and the sum would skip the whole debt.
 */
const paidForPurchase = sql`(select coalesce(sum(amount), 0) from payments
  where payable_type = ${modelClass.pmsInvoice} and payable_id = document.id)`

/**
 * The total is renamed because the booked figures beside it have a total of their own. Both halves
 * of the union use this one list, so their columns line up, and sql.raw writes it as column names
 * instead of a bound parameter.
 */
const purchaseFigures = sql.raw(
  [
    'id, is_draft, canceled_at, subtotal, total_discount, total_tax, extra_tax_amount, shipping_cost, other_cost',
    'total as total_given, currency_tax, currency_extra_tax, currency_total',
  ].join(', '),
)

const supplierAccounts = sql`(select id, targetable_id from accounts where targetable_type = ${modelClass.supplier}) owned`

/**
 * In the first rule the sides cancel out: an invoice of 100 with 25 paid leaves -75 on the
 * supplier's account, and total less paid adds 75. In the rule on booked figures, sign turns the
 * reversed entries of a return round before they are compared. Settlements are left out there, as
 * they are booked under the invoice without being part of its own figures.
 */
export default defineProof({
  invariants: {
    "a supplier's account is what is due on his invoices, less returns and expenses, plus revenues": none(sql`
    select supplier_id, currency from (
      select targetable_id as supplier_id, currency_code as currency, debit - credit as amount
      from journal_lines join ${supplierAccounts} on owned.id = account_id
        join journals on journals.id = journal_id and kind is not null and not on_account
      union all select supplier_id, currency, total - ${paidForPurchase} from ${published('pms_invoices')}
      union all select supplier_id, currency, -total from ${published('pms_bounce_invoices')}
      union all select targetable_id, currency, -amount
        from expenses join ${supplierAccounts} on owned.id = ga_account_id
        where canceled_at is null and (${modelClass.gfExpense}, expenses.id) not in ${freeMoney}
      union all select targetable_id, currency, amount
        from revenues join ${supplierAccounts} on owned.id = ga_account_id
        where canceled_at is null and (${modelClass.gfRevenue}, revenues.id) not in ${freeMoney}
      union all select targetable_id, currency, -amount
        from payments join ${supplierAccounts} on owned.id = ga_account_id where payable_type <> ${modelClass.pmsInvoice}
    ) parts group by 1, 2 having sum(amount) <> 0`),
    "a purchase invoice that is paid leaves nothing on its supplier's account": none(sql`
    select id from ${published('pms_invoices')} where total = ${paidForPurchase} and 0 <> (
      select sum(currency_debit - currency_credit)
      from journal_lines join ${supplierAccounts} on owned.id = account_id join journals on journals.id = journal_id
      where (source_type, source_id) in (
        select ${modelClass.pmsInvoice}::text, document.id union all select ${modelClass.gfPayment}::text, id from payments
        where payable_type = ${modelClass.pmsInvoice} and payable_id = document.id))`),
    'the tax on purchases is that of published invoices less returns': none(sql`
    select sum(tax) from (
      select currency_tax as tax from ${published('pms_invoices')}
      union all select -currency_tax from ${published('pms_bounce_invoices')}
    ) taxes having coalesce(sum(tax), 0) <> ${automaticBalance('vatIn')}`),
    'a purchase is booked with the figures that it shows, and these add up': none(sql`
    select model, document.id from (
      select ${modelClass.pmsInvoice}::text as model, 1 as sign, invoice.* from (select ${purchaseFigures} from pms_invoices) invoice
      union all select ${modelClass.pmsBounceInvoice}::text, -1, returned.* from (select ${purchaseFigures} from pms_bounce_invoices) returned
    ) document left join lateral (
      select coalesce(sum(currency_debit - currency_credit) filter (where role = 'vatIn'), 0) as tax,
        coalesce(sum(currency_debit - currency_credit) filter (where role = 'taxPrepaid'), 0) as extra_tax,
        coalesce(sum(currency_credit - currency_debit) filter (where targetable_type = ${modelClass.supplier}), 0) as total
      from journal_lines join accounts on accounts.id = account_id join journals on journals.id = journal_id
      where source_type = model and source_id = document.id and kind <> 'pms_settlement'
    ) booked on true
    where total_given <> subtotal - total_discount + total_tax + extra_tax_amount + shipping_cost + other_cost
      or (not is_draft and canceled_at is null and (currency_tax, currency_extra_tax, currency_total)
        is distinct from (sign * tax, sign * extra_tax, sign * booked.total))`),
    'a receiving note has one purchase invoice at most': none(sql`
    select reference_id from pms_invoices where canceled_at is null group by 1 having count(reference_id) > 1`),
    'posting all purchases again changes nothing': repostsAlike(async context => {
      // Drafts and canceled documents are posted again too, so this also shows that they leave the
      // books as they were.
      for (const invoice of await context.db.select().from(purchaseInvoices)) await postInvoice(context, invoice)
      for (const document of await context.db.select().from(purchaseReturns)) await postReturn(context, document)
    }),
  },
})
