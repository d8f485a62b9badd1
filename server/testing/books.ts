import { modelClass } from '@contract/models'
import { sql, type SQL } from 'drizzle-orm'
import { expect } from 'vitest'
import { asOwner } from '../core/callers'
import type { Context } from '../core/context'
import { postAsset } from '../modules/assets/post'
import type { Reference } from '../modules/books'
import { postInvoice } from '../modules/invoices/documents'
import { due, isReturned, isSale } from '../modules/invoices/sums'
import { invoices } from '../modules/invoices/tables'
import { syncPayable } from '../modules/payments'
import { incoming, outgoing, postFlow } from '../modules/payments/flows'
import { postInvoice as postPurchase } from '../modules/purchases/invoices'
import { postReturn } from '../modules/purchases/returns'
import { purchaseInvoices, purchaseReturns } from '../modules/purchases/tables'

type Company = Pick<Context, 'database' | 'tenant'>

export const rowsOf = async <Row = Record<string, any>>({ db }: Context, query: SQL) =>
  ((await db.execute(query)) as unknown as { rows: Row[] }).rows

/** Something that holds after any sequence of operations: it answers the cases in which it does not. */
type Invariant = (context: Context) => Promise<unknown[]>

const allLines = (context: Context) =>
  rowsOf(
    context,
    sql`select id, journal_id, account_id, date, debit, credit, currency_debit, currency_credit from journal_lines order by id`,
  )

/** An invariant: posting these sources again changes no line. */
export const repostsAlike =
  (repost: (context: Context) => Promise<unknown>): Invariant =>
  async context => {
    const before = (await allLines(context)).map(line => JSON.stringify(line))
    await repost(context)
    const after = (await allLines(context)).map(line => JSON.stringify(line))
    return [...before.filter(line => !after.includes(line)), ...after.filter(line => !before.includes(line))]
  }

/** An invariant: the query finds no row. */
export const none =
  (query: SQL): Invariant =>
  context =>
    rowsOf(context, query)

/** The balance of a standard account in SQL, debit above zero, without what was booked by hand. */
export const automaticBalance = (role: string) => sql`(
  select coalesce(sum(currency_debit - currency_credit), 0) from journal_lines
  join journals on journals.id = journal_id and kind is not null
  where account_id = (select id from accounts where role = ${role}))`

/** In the company's currency, which its journals name. */
const baseDecimals = sql`(select case when value in ('"JOD"', '"OMR"') then 3 else 2 end
  from (select (select value::text from settings where "group" = 'general' and key = 'app_currency')) base (value))`

const uncollected = (table: string) => sql`(
  select coalesce(sum(round(amount * currency_rate, ${baseDecimals})), 0) from ${sql.identifier(table)}
  where not is_collected and canceled_at is null)`

const published = (table: string) =>
  sql`(select * from ${sql.identifier(table)} where not is_draft and canceled_at is null) document`

const paidForPurchase = sql`(select coalesce(sum(amount), 0) from payments
  where payable_type = ${modelClass.pmsInvoice} and payable_id = document.id)`

const purchaseFigures = sql.raw(
  [
    'id, is_draft, canceled_at, subtotal, total_discount, total_tax, extra_tax_amount, shipping_cost, other_cost',
    'total as total_given, currency_tax, currency_extra_tax, currency_total',
  ].join(', '),
)

const supplierAccounts = sql`(select id, targetable_id from accounts where targetable_type = ${modelClass.supplier}) owned`

/** Each app that moves money or goods adds its own. */
const invariants: Record<string, Invariant> = {
  'every journal balances': none(sql`
    select journal_id from journal_lines group by 1 having sum(currency_debit) <> sum(currency_credit)`),
  'lines stand on leaves, with the date and branch of their journal': none(sql`
    select line.id from journal_lines line join accounts on accounts.id = account_id join journals on journals.id = journal_id
    where not is_branch or line.date <> journals.date or line.branch_id <> journals.branch_id`),
  'the inventory account is the value of the stock': none(sql`
    select coalesce(sum(value), 0) from stock_movements having coalesce(sum(value), 0) <> ${automaticBalance('inventory')}`),
  'stock is never below zero, and worth nothing at zero': none(sql`
    select * from (
      select id, sum(quantity) over shelf as stock, sum(value) over shelf as value from stock_movements
      window shelf as (partition by item_id, warehouse_id order by day, transaction_id, id)
    ) running where stock < 0 or value < 0 or (stock = 0 and value <> 0)`),
  'a serial number is in one place at most': none(sql`
    select serial from stock_movements, jsonb_array_elements_text(serial_numbers) serial
    group by item_id, serial having sum(sign(quantity)) not in (0, 1)`),
  'a completed installment with money has a live revenue, and no other has any': none(sql`
    select part.id from scheduled_payments part left join revenues on revenues.id = revenue_id and canceled_at is null
    where (status = 'completed' and part.amount > discount) <> (revenues.id is not null)`),
  'a revenue is never less than the money of its installments, an automatic one never more': none(sql`
    select revenues.id from revenues left join scheduled_payments part on revenue_id = revenues.id
    where canceled_at is null group by revenues.tenant_id, revenues.id
    having revenues.amount < sum(part.amount - discount)
      or (revenues.is_automatic and revenues.amount <> coalesce(sum(part.amount - discount), 0))`),
  'the accounts of checks hold those that are not collected': none(sql`
    select from (select) books where ${automaticBalance('checksIn')} <> ${uncollected('revenues')}
      or -${automaticBalance('checksOut')} <> ${uncollected('expenses')}`),
  'only completed installments have a journal': none(sql`
    select id from journals where source_type = ${modelClass.scheduledPayment}
      and source_id not in (select id from scheduled_payments where status = 'completed')`),
  'depreciation has accumulated only on assets that are still there': none(sql`
    select coalesce(sum(amount), 0) from asset_deprecations
    where asset_id not in (select asset_id from asset_operations where type <> 'reevaluate')
    having -coalesce(sum(amount), 0) <> ${automaticBalance('depreciated')}`),
  'posting all assets again changes nothing': repostsAlike(async context => {
    for (const { id } of await rowsOf(context, sql`select id from assets`)) await postAsset(context, id)
  }),
  'the account of VAT on sales holds the tax of published documents less returns': none(sql`
    select from (select) books where (
      select coalesce(sum(currency_credit - currency_debit), 0) from journal_lines
      join journals on journals.id = journal_id and source_type = ${modelClass.invoice}
      where account_id = (select id from accounts where role = 'vatOut')
    ) <> (select coalesce(sum(case when type = 'invoices' then taxes else -taxes end), 0) from invoices
      where ${isSale} or ${isReturned})`),
  'the account of a customer is, in each currency, what he owes': none(sql`
    with parties as (
      select id as account, targetable_id as customer from accounts where targetable_type = ${modelClass.customer}
    ), parts (customer, currency, amount) as (
      select customer, line.currency_code, credit - debit from journal_lines line join parties on account = account_id
      join journals on journals.id = journal_id where kind <> 'opening_balance'
      union all select customer_id, currency, ${due} from invoices where ${isSale}
      union all select customer_id, currency, -currency_total from invoices where ${isReturned} and reference_id is null
      union all select customer_id, part.currency, -amount from scheduled_payments part
      join sales_orders on sales_orders.id = order_id where status = 'completed' and part.invoice_id is null
      union all select customer, currency,
        (select coalesce(sum(amount - discount), 0) from scheduled_payments where revenue_id = revenues.id) - amount
      from revenues join parties on account = ga_account_id where canceled_at is null
      union all select customer, currency, amount from expenses join parties on account = ga_account_id
      where canceled_at is null
    )
    select customer, currency, sum(amount) from parts where customer in (select customer_id from invoices)
    group by 1, 2 having sum(amount) <> 0`),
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
  'only published sales documents have a journal': none(sql`
    select id from journals where source_type = ${modelClass.invoice}
      and source_id not in (select id from invoices where ${isSale} or ${isReturned})`),
  'posting all sales documents again changes nothing': repostsAlike(async context => {
    for (const invoice of await context.db.select().from(invoices)) await postInvoice(context, invoice)
  }),
  "a supplier's account is what is due on his invoices, less returns and expenses, plus revenues": none(sql`
    select supplier_id, currency from (
      select targetable_id as supplier_id, currency_code as currency, debit - credit as amount
      from journal_lines join ${supplierAccounts} on owned.id = account_id
        join journals on journals.id = journal_id and kind is not null
      union all select supplier_id, currency, total - ${paidForPurchase} from ${published('pms_invoices')}
      union all select supplier_id, currency, -total from ${published('pms_bounce_invoices')}
      union all select targetable_id, currency, -amount
        from expenses join ${supplierAccounts} on owned.id = ga_account_id where canceled_at is null
      union all select targetable_id, currency, amount
        from revenues join ${supplierAccounts} on owned.id = ga_account_id where canceled_at is null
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
  'an asset in service is worth what stands for it in the books, a cost center bears what it was given': none(sql`
    select from (select) books where (
      select coalesce(sum(price + (select coalesce(sum(difference), 0) from asset_operations where asset_id = assets.id)), 0)
      from assets where id not in (select asset_id from asset_operations where type <> 'reevaluate')
    ) <> ${automaticBalance('equipment')}
    union all select from journal_lines line join cost_shares share on line_id = line.id group by line.id, line.debit, line.credit
    having sum(percentage) between 99.999 and 100.001 and sum(amount) <> line.debit + line.credit`),
  'a receiving note has one purchase invoice at most': none(sql`
    select reference_id from pms_invoices where canceled_at is null group by 1 having count(reference_id) > 1`),
  'posting all purchases again changes nothing': repostsAlike(async context => {
    for (const invoice of await context.db.select().from(purchaseInvoices)) await postPurchase(context, invoice)
    for (const document of await context.db.select().from(purchaseReturns)) await postReturn(context, document)
  }),
  'posting all money again changes nothing': repostsAlike(async context => {
    for (const flow of [incoming, outgoing])
      for (const row of await context.db.select().from(flow.table)) await postFlow(context, flow, row)
    const documents = sql`select payable_type as type, payable_id as id from scheduled_payments
      union select payable_type, payable_id from payments where payable_id is not null`
    for (const document of await rowsOf<Reference>(context, documents)) await syncPayable(context, document)
  }),
}

export const expectSoundBooks = (company: Company) =>
  asOwner(company, async context => {
    for (const [name, broken] of Object.entries(invariants)) expect(await broken(context), name).toEqual([])
  })

/** The balances that are not zero, debit above zero: standard accounts by their role, the others by their name. */
export const trialBalance = (company: Company) =>
  asOwner(company, async context => {
    const rows = await rowsOf<{ account: string; balance: number }>(
      context,
      sql`select coalesce(role, name->>'en') as account, sum(currency_debit - currency_credit) as balance
        from journal_lines join accounts on accounts.id = account_id
        group by 1 having sum(currency_debit - currency_credit) <> 0`,
    )
    return Object.fromEntries(rows.map(({ account, balance }) => [account, balance]))
  })
