import type { InvoiceType } from '@contract/invoices'
import { sql, type SQL } from 'drizzle-orm'
import type { Context } from '../../../core/context'
import { one } from '../../../core/record'
import { figures, report, type ReportScope } from '../../../core/report'
import { overThisMonth } from '../../../core/report-scope'
import { shortMember, type ShortMember } from '../../team/members'
import { owedInAll } from '../debts'
import { invoiced, invoicePayments, soldInAll } from '../facts'
import { amountColumn, forOverseers, forReaders, soldAndPaidBy, total } from './frame'

const byDay = (fact: SQL & { day: SQL }, measure: SQL) => sql<{ creation_date: string; total: number }>`
  select ${fact.day} as creation_date, sum(${measure}) as total from ${fact} where ${measure} <> 0 group by 1 order by 1`

export const dashboard = figures(
  'modules/invoices/reports/dashboard',
  async scope => {
    const lately = overThisMonth(scope)
    const [soldLately, paidLately] = [invoiced(lately), invoicePayments(lately, { completed: true })]
    const { due: totalDue, credit: totalCredit, overdue: totalOverDue } = await owedInAll(scope)
    const { sales: totalSales, returns: totalBounces, paid: totalPaymentsAmount } = await soldInAll(scope)
    return {
      totalSales,
      totalBounces,
      totalPaymentsAmount,
      totalDue,
      totalCredit,
      totalOverDue,
      // The overdue amount is already without payments, so the page has nothing to subtract.
      totalOverDuePayments: 0,
      totalSalesDates: await scope.rows(byDay(soldLately, soldLately.sales)),
      totalPaymentDates: await scope.rows(byDay(paidLately, paidLately.paid)),
    }
  },
  forReaders,
)

interface Document extends Record<'id' | 'subtotal' | 'taxes' | 'total', number> {
  display_id: string
  to_name: string | null
  type: InvoiceType
  invoice_date: string
  /** Only for sales invoices. */
  status: 'paid' | 'partially_paid' | 'unpaid' | null
}

export const documents = report(
  'modules/invoices/reports/documents',
  scope => {
    const found = invoiced(scope, { withQuotations: true })
    return sql<Document>`
      select ${found.invoice_id} as id, ${found.number} as display_id, ${found.to_name}, ${found.type}, ${found.date} as invoice_date,
        ${found.subtotal}, ${found.taxes}, ${found.status}, ${found.total}
      from ${found}`
  },
  { ...forReaders, sort: ['invoice_date', 'id'], ofDays: true, ungrouped: true, filled: true },
)

type Earned = Record<'total_sales' | 'total_cost', number>

interface Profit extends Earned {
  invoice_id: number
  invoice_display_id: string
  type: InvoiceType
  total_profit: number
}

/** Returns are below zero, so that the rows come to the totals above them. */
export const netProfit = report(
  'modules/invoices/reports/item-net-profit',
  scope => {
    const sold = invoiced(scope)
    const [net, cost] = [sql`${sold.net} - ${sold.net_returned}`, sql`${sold.cost} - ${sold.cost_returned}`]
    return sql<Profit>`
      select ${sold.invoice_id}, ${sold.number} as invoice_display_id, ${sold.type},
        ${net} as total_sales, ${cost} as total_cost, ${net} - (${cost}) as total_profit
      from ${sold}`
  },
  {
    ...forOverseers,
    rows: 'reports',
    sort: ['invoice_id', 'total_sales', 'total_cost', 'total_profit'],
    ungrouped: true,
    filled: true,
    extra(scope) {
      const all = invoiced(scope)
      const earned = (net: SQL, cost: SQL) =>
        sql`jsonb_build_object('total_sales', ${total(net)}, 'total_cost', ${total(cost)})`
      return scope.row(sql<{ totals: Earned; bounceTotals: Earned }>`
        select ${earned(all.net, all.cost)} as totals, ${earned(all.net_returned, all.cost_returned)} as "bounceTotals"
        from ${all}`)
    },
  },
)

interface MemberFigures {
  member_id: number | null
  invoices_sum_total: number
  completed_scheduled_payments_sum_amount: number
}

const byMember = (scope: ReportScope) => sql<MemberFigures>`
  select key as member_id, sales as invoices_sum_total, paid as completed_scheduled_payments_sum_amount
  from ${soldAndPaidBy(scope, 'member_id')}`

export const memberStatistics = report('modules/invoices/reports/member-statistics', byMember, {
  ...forReaders,
  rows: 'reports',
  sort: ['invoices_sum_total', 'member_id'],
  fields: {
    member: one('member_id', () => shortMember),
    user: (_context: Context, _rows: MemberFigures[], records: { member: ShortMember | null }[]) =>
      records.map(({ member }) => member?.user ?? null),
  },
  sums: ['invoices_sum_total', 'completed_scheduled_payments_sum_amount'],
  extra: (_scope, _rows, _shown, sums) => ({
    totals: {
      sales_amount: sums.invoices_sum_total,
      total_collection: sums.completed_scheduled_payments_sum_amount,
    },
  }),
  sheet: [
    { key: 'member' },
    amountColumn('invoices_sum_total', 'sales'),
    amountColumn('completed_scheduled_payments_sum_amount', 'collection'),
  ],
})
