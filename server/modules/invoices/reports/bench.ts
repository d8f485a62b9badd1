/*
 * Measures the invoice reports next to plain SQL for their figures, and the accounting dashboard
 * against a fixed limit. The SQL is put together from text fragments that share table aliases such
 * as i and p, so a fragment only works where its aliases are joined. The tables are filled from
 * the existing invoices first, because the reports and the plain queries both read those rows.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { defineBench } from '../../../testing/bench'
import { openAccounts } from '../../books'

const live = 'not i.is_draft and not i.is_canceled'
const sale = `${live} and i.type = 'invoices'`
const paid = `(select invoice_id, sum(amount) as paid from scheduled_payments where status = 'completed' group by 1) p`
/**
 * The left join keeps invoices on which nothing was paid. Their paid is null, not 0, so a
 * subtraction needs coalesce. The text ends in a condition, and users go on with "and" or "group
 * by".
 */
const owed = `invoices i left join ${paid} on p.invoice_id = i.id where ${live}`
/**
 * One row for each installment, so summing an invoice's total over it would count the total once
 * per installment. Here p is the table itself, not the sums in paid.
 */
const parts = `scheduled_payments p join invoices i on i.id = p.invoice_id where ${sale}`
const lines = `invoice_items l join invoices i on i.id = l.invoice_id left join items on items.id = l.item_id where ${live}`
/**
 * The query by age puts its joins in front of the first "where" of this text, so no subquery with
 * its own "where" may come before that.
 */
const late = `${parts} and p.status = 'pending' and p.pay_at < now()`
/** If no installment is pending, the whole remaining amount of an invoice is overdue after its due date. */
const unplanned = `select sum(total - coalesce(paid, 0)) from ${owed} and invoice_date < now()`
/**
 * The window count runs after grouping and before the limit. It makes the database work out the
 * whole result, although 15 rows come back.
 */
const page = (columns: string, source: string) => `select ${columns}, count(*) over () from ${source} limit 15`

const byCustomer = page('sum(total), sum(paid)', `${owed} group by customer_id order by 1 desc`)
/**
 * The query by age spreads this due over late installments, the newest first. With 150 due and two
 * late installments of 100, the newest gets least(100, 150 + 100 - 100) = 100 and the older one
 * least(100, 150 + 100 - 200) = 50.
 */
const accountOfEach = `(select account_id, sum(currency_debit - currency_credit) as due from journal_lines group by 1) a`
/**
 * Accounts in credit are left out, so they don't lower what others owe: 300 and -100 give 300.
 */
const owedByAll = `select sum(due) from ${accountOfEach} where due > 0`
/** Money that names no document settles the oldest debts first. */
const lateByAge = `select i.customer_id, (now()::date - pay_at::date) / 30 as age, greatest(0, least(amount,
  due + amount - sum(amount) over (partition by i.customer_id order by pay_at desc, p.id))) as overdue
  from ${late.replace(' where ', ` join accounts c on c.targetable_id = i.customer_id join ${accountOfEach} on account_id = c.id where `)}`
const byItem = page('sum(net_amount), sum(quantity)', `${lines} group by l.item_id, items.name, i.type order by 1 desc`)

/** The smallest queries that return each report's figures. */
const bareSql: Record<string, string[]> = {
  dashboard: [
    `select sum(total), sum(paid) from ${owed}`,
    `select sum(amount) from ${parts} and status = 'completed'`,
    `select sum(amount) from ${late}`,
    unplanned,
    owedByAll,
    `select invoice_date::date, sum(total) from invoices i where ${sale} and invoice_date >= date_trunc('month', now()) group by 1`,
    `select completed_at::date, sum(amount) from ${parts} and completed_at >= date_trunc('month', now()) group by 1`,
  ],
  clients: [byCustomer, owedByAll],
  'payments-due': [byCustomer, `select sum(total), sum(paid) from ${owed}`, owedByAll],
  'days-overdue': [page('sum(overdue)', `(${lateByAge}) l group by customer_id, least(4, age) order by 1`), unplanned],
  'member-statistics': [
    `select member_id, sum(total) from invoices i where ${sale} group by 1`,
    `select i.member_id, sum(amount) from ${parts} and status = 'completed' group by 1`,
  ],
  'client-category-sales': [
    `select category_id, sum(total), sum(discount) from customers c join invoices i on c.id = customer_id where ${sale} group by 1`,
    `select category_id, sum(amount) from customers c, ${parts} and c.id = customer_id and status = 'completed' group by 1`,
  ],
  balances: [
    page(
      'sum(currency_debit), sum(currency_credit), max(created_at)',
      'journal_lines group by account_id order by 1 desc',
    ),
    'select sum(currency_debit), sum(currency_credit) from journal_lines',
  ],
  documents: [page('i.id, to_name, invoice_date, total, paid', `${owed} order by invoice_date desc`)],
  'item-sales': [byItem],
  'item-netsales': [byItem],
  items: [byItem],
  'items-stats': [page('*', 'items order by name')],
  'item-tax-details': [page('id', `invoices i where ${sale} order by id`)],
  'item-net-profit': [
    page('id, subtotal, total_cost', `invoices i where ${sale} order by id desc`),
    `select type, sum(subtotal), sum(total_cost) from invoices i where ${live} group by 1`,
  ],
  payments: [
    page('display_id, to_name, completed_at, amount', `${parts} and status = 'completed' order by completed_at desc`),
  ],
  'collection-details': [
    page('display_id, to_name, total, amount, pay_at, status', `${parts} order by invoice_date desc`),
  ],
}

/**
 * On the invoices of the app's bench. Each gets an installment, of which one in five is pending, and journals: its own,
 * that of its payment, and a debit and a credit by hand.
 */
export const reportsBench = defineBench(async ({ owner, fill, figure }) => {
  // The order matters: journal lines join both the journals and the customers' accounts. The notes
  // carry the invoice id and n % 2, which the last statement splits to choose the sides. An odd n
  // debits the customer and credits sales, an even n does the reverse. Invoice 7 gets n 1 to 4, so
  // its customer's account comes to 0. Invoice 10 is pending and skips n = 2, so two debits and
  // one credit leave its total due.
  await fill(
    sql`insert into scheduled_payments (payable_type, payable_id, entered_on, invoice_id, branch_id, status, pay_at,
        completed_at, amount, currency, currency_rate)
      select ${modelClass.invoice}, id, ${modelClass.invoice}, id, branch_id, case when id % 5 = 0 then 'pending' else 'completed' end,
        invoice_date, case when id % 5 > 0 then invoice_date end, total, currency, 1
      from invoices`,
    context => openAccounts(context, modelClass.customer),
    sql`insert into journals (code, date, branch_id, currency, source_type, source_id, notes)
      select 'bench ' || id || ' ' || n, invoice_date, branch_id, currency,
        case n when 1 then ${modelClass.invoice} when 2 then ${modelClass.gfRevenue} end, case when n < 3 then id end, id || ' ' || n % 2
      from invoices, generate_series(1, 4) n where n <> 2 or id % 5 > 0`,
    sql`insert into journal_lines (journal_id, "order", account_id, date, branch_id, debit, credit, currency_code,
        currency_rate, currency_debit, currency_credit)
      select journals.id, side, case side when 0 then accounts.id else (select id from accounts where role = 'sales') end,
        date, journals.branch_id, total * is_debit, total * (1 - is_debit), 'EGP', 1, total * is_debit, total * (1 - is_debit)
      from journals join invoices on invoices.id = split_part(journals.notes, ' ', 1)::int
        join accounts on accounts.targetable_type = ${modelClass.customer} and accounts.targetable_id = customer_id,
        generate_series(0, 1) side, lateral (select (split_part(journals.notes, ' ', 2)::int + side) % 2 as is_debit) sides`,
  )
  // The keys of bareSql are also the last part of each report's path, so they must match it
  // exactly. Each figure is awaited before the next, which keeps the measurements from slowing
  // each other down.
  for (const [report, statements] of Object.entries(bareSql))
    await figure(`The report "${report}"`, () => owner.get(`modules/invoices/reports/${report}`), {
      baseline: statements.map(statement => sql.raw(statement)),
      atMostTimes: 2,
      atMost: 1000,
    })
  // It adds up all journal lines too. The embedded database does one after the other.
  await figure('The accounting dashboard', () => owner.get('modules/ga/reports/overview'), {
    atMost: process.env.DATABASE_URL ? 1000 : 1500,
  })
})
