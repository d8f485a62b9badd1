import { sql } from 'drizzle-orm'
import type { LocalText } from '../../../core/columns'
import type { Context } from '../../../core/context'
import { one, only, record } from '../../../core/record'
import { report } from '../../../core/report'
import { reportScope } from '../../../core/report-scope'
import { shortUser } from '../../auth/users'
import { customerCategories, customers } from '../../customers/tables'
import { agedDebts, debtors } from '../debts'
import { isOverdueIn } from '../sums'
import { invoices } from '../tables'
import { amountColumn, forOverseers, forReaders, soldAndPaidBy } from './frame'

interface Client extends Record<
  'invoices_sum_total' | 'bounce_invoices_sum_total' | 'invoice_payments_sum_amount' | 'others',
  number
> {
  id: number | null
  user_id: number | null
  company_name: string | null
  net_sales: number
  debit: number
}

export const clients = report(
  'modules/invoices/reports/clients',
  scope => sql<Client>`
    select customer_id as id, user_id, company_name, sales as invoices_sum_total, returns as bounce_invoices_sum_total,
      sales - returns as net_sales, paid as invoice_payments_sum_amount, others, balance as debit
    from ${debtors(scope)} groups left join ${customers} on ${customers.id} = groups.customer_id`,
  {
    ...forReaders,
    sort: ['invoices_sum_total', 'id'],
    fields: { user: one('user_id', () => shortUser) },
    sheet: [
      { key: 'client', value: ({ user, company_name }) => user?.name ?? company_name },
      amountColumn('invoices_sum_total', 'sales'),
      amountColumn('bounce_invoices_sum_total', 'return'),
      amountColumn('net_sales', 'net_sales'),
      amountColumn('invoice_payments_sum_amount', 'paid_amount'),
      amountColumn('others', 'other_entries'),
      amountColumn('debit', 'debit'),
    ],
  },
)

interface Debtor {
  client_id: number | null
  client_name: string | null
}
type Collected = Record<'total_sales' | 'total_collection', number>
type Owed = Record<'total_others' | 'total_due' | 'total_credit', number>

type WithClient = { client: Pick<typeof customers.$inferSelect, 'company_name' | 'created_at'> | null }[]
const clientName = (_context: Context, _rows: unknown[], records: WithClient) =>
  records.map(({ client }) => client?.company_name ?? null)
const clientCreatedAt = (_context: Context, _rows: unknown[], records: WithClient) =>
  records.map(({ client }) => client?.created_at ?? null)

export const paymentsDue = report(
  'modules/invoices/reports/payments-due',
  scope => sql<Collected & Owed & { client_id: number | null; total_bounce: number }>`
    select customer_id as client_id, sales as total_sales, returns as total_bounce, paid as total_collection,
      others as total_others, due as total_due, credit as total_credit
    from ${debtors(scope)} groups`,
  {
    ...forReaders,
    rows: 'reports',
    sort: ['total_due', 'client_id'],
    // Read only for the customers of one page.
    fields: {
      client: one('client_id', () => only(record(customers), ['id', 'company_name', 'created_at'])),
      client_name: clientName,
      client_created_at: clientCreatedAt,
    },
    sums: ['total_sales', 'total_collection', 'total_others', 'total_due', 'total_credit', 'total_bounce'],
    extra(_scope, rows, _shown, { total_bounce: totalBounces, ...totals }) {
      const bounces = rows.map(({ client_id, total_bounce }) => [client_id ?? '', { total_bounce }] as const)
      return { totals: totals as Collected & Owed, totalBounces, bounces: Object.fromEntries(bounces) }
    },
  },
)

interface Overdue extends Debtor {
  due_days_group: number
  total_amount: number
}

/** Whether the list of invoices shows why somebody owes this. It has nothing for an opening balance. */
const hasInvoices = async (context: Context, debts: Overdue[]) => {
  const explained = await reportScope(context, []).rows(sql<{ place: number }>`
    select place from jsonb_to_recordset(${JSON.stringify(debts.map((debt, place) => ({ ...debt, place })))}::text::jsonb)
      debt (place int, client_id int, due_days_group int)
    where client_id is null or exists (
      select from ${invoices} where ${invoices.customer_id} = client_id and ${isOverdueIn(context, sql`due_days_group`)})`)
  const places = new Set(explained.map(({ place }) => place))
  return debts.map((_, place) => places.has(place))
}

export const daysOverdue = report(
  'modules/invoices/reports/days-overdue',
  async scope => sql<Overdue>`
    select ${customers.id} as client_id, company_name as client_name, age as due_days_group, amount as total_amount
    from ${await agedDebts(scope)} debts left join ${customers} on ${customers.id} = party where age > 0 and amount > 0`,
  {
    ...forOverseers,
    rows: 'reports',
    sort: ['client_name', 'client_id', 'due_days_group'],
    ascending: true,
    perPage: 100,
    fields: { has_invoices: hasInvoices },
  },
)

export const clientCategorySales = report(
  'modules/invoices/reports/client-category-sales',
  scope => sql<Collected & { category_id: number | null; category_name: LocalText | null; total_discount: number }>`
    select key as category_id, ${customerCategories.name} as category_name,
      sales as total_sales, paid as total_collection, groups.discount as total_discount
    from ${soldAndPaidBy(scope, 'customer_category_id')} left join ${customerCategories} on ${customerCategories.id} = key`,
  {
    ...forReaders,
    rows: 'reports',
    sort: ['total_sales', 'category_id'],
    extra: async (_scope, rows) => ({
      payments: Object.fromEntries(
        rows.map(({ category_id, total_collection }) => [category_id ?? '', { total_collection }] as const),
      ),
    }),
  },
)
