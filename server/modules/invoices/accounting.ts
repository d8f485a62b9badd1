import { sql } from 'drizzle-orm'
import { defineSoldLines, defineTaxedLines, defineTradeFigures, type Sold, type Taxed } from '../accounting'
import { owedInAll } from './debts'
import { soldInAll } from './facts'
import { isReturned, isSale } from './sums'
import { invoiceItems, invoices } from './tables'

// Figures for the accountants that come from the documents, because the journals do not contain them.

const sign = sql`(case when invoices.type = 'invoices' then 1 else -1 end)`

/** Tax is worked out on the lines before the document's own discount; together that is the subtotal. */
const taxedAmount = sql`coalesce(
  line.amount * invoices.subtotal / nullif(sum(line.amount) over (partition by invoices.id), 0), 0)`

defineTaxedLines(
  'sales',
  scope => sql<Taxed>`
    select case when invoices.tax_type = 'no' then 0 else round(line.tax_value, 4) end as tax_value,
      ${sign} * ${taxedAmount} as total_price, ${sign} * line.net_tax as total_tax
    from ${invoices} join ${invoiceItems} line on line.invoice_id = invoices.id
    where (${isSale} or ${isReturned}) and ${scope.branch(invoices.branch_id)} and ${scope.during(invoices.invoice_date)}`,
)

defineTradeFigures(async scope => {
  const { due: salesDue, overdue: salesOverDue } = await owedInAll(scope)
  const { sales, returns: bouncesTotal, paid: salesPaymentAmount } = await soldInAll(scope, { anyPeriod: true })
  return { sales, bouncesTotal, salesPaymentAmount, salesDue, salesOverDue, salesOverDuePayments: 0 }
})

// The lines of a maintenance invoice name devices that the customer already has.
defineSoldLines(
  scope => sql<Sold>`
    select line.item_id, invoice_date as sold_at, case when is_price_only then 0 else ${sign} * line.quantity end as quantity, ${sign} * line.net_amount as net
    from ${invoices} join ${invoiceItems} line on line.invoice_id = invoices.id
    where (${isSale} or ${isReturned}) and target_type = 'sales' and line.item_id is not null
      and ${scope.during(invoices.invoice_date)}`,
)
