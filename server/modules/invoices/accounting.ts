import { sql } from 'drizzle-orm'
import { defineTaxedLines, defineTradeFigures, type Taxed, type TradeFigures } from '../accounting/reports/trade'
import { due, isReturned, isSale, overdue, paid } from './sums'
import { invoiceItems, invoices } from './tables'

// What the accountants learn from the documents rather than from the journals.

const sign = sql`(case when invoices.type = 'invoices' then 1 else -1 end)`

defineTaxedLines(
  'sales',
  scope => sql<Taxed>`
    select case when invoices.tax_type = 'no' then 0 else line.tax_value end as tax_value,
      ${sign} * line.net_amount as total_price, ${sign} * line.net_tax as total_tax
    from ${invoices} join ${invoiceItems} line on line.invoice_id = invoices.id
    where (${isSale} or ${isReturned}) and ${scope.branch(invoices.branch_id)} and ${scope.during(invoices.invoice_date)}`,
)

defineTradeFigures(async scope => {
  const inBase = (amount: unknown) => sql`coalesce(round(sum(${amount} * invoices.currency_rate), 3), 0)`
  const sales = await scope.row(sql<Partial<TradeFigures>>`
    select coalesce(sum(total), 0) as sales, ${inBase(paid)} as "salesPaymentAmount", ${inBase(due)} as "salesDue",
      ${inBase(overdue(scope.context))} as "salesOverDue"
    from ${invoices} where ${isSale}`)
  const returns = await scope.row(sql<Partial<TradeFigures>>`
    select coalesce(sum(total), 0) as "bouncesTotal" from ${invoices} where ${isReturned}`)
  return { ...sales, ...returns, salesOverDuePayments: 0 }
})
