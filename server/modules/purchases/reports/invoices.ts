import { decimalsOf } from '@contract/money'
import { sql, type SQL } from 'drizzle-orm'
import { numberOf } from '../../../core/branch-numbers'
import { among } from '../../../core/columns'
import { idsOf } from '../../../core/record'
import { figures, report, type ReportScope } from '../../../core/report'
import type { Part } from '../../../core/report-scope'
import { defineTaxedLines, defineTradeFigures, roundedAsItRuns, taxSheet, type InvoiceTax } from '../../accounting'
import { baseCurrency } from '../../common/exchange-rates'
import { suppliers } from '../../suppliers/tables'
import { dueInvoices, openInvoices, owedToSuppliers } from '../debts'
import { invoiceKind, isPublished, paidWorth, returnKind, type Kind } from '../kinds'
import { purchaseInvoices as invoices, purchaseReturns } from '../tables'
import { counted, countedLines, forPurchasers, linesOf } from './facts'

/**
 * A document's tax was rounded in the document's own currency, and the books contain that amount. Here it is divided
 * among the lines.
 */
const taxedLines = (kind: Kind, where: SQL) => sql`(
  select document_id, supplier_id, tax_value, amount,
    coalesce(lines.tax * booked / nullif(sum(lines.tax) over (partition by document_id), 0), 0) as tax
  from ${linesOf(kind, where)} lines
    join (select id as document_id, currency_tax as booked from ${kind.table}) documents using (document_id))`

const taxesOfInvoices = async (scope: ReportScope, part?: Part) => {
  const listed = sql<{ id: number }>`select id from ${invoices} where ${counted(scope, invoiceKind)}`
  const page = await scope.page(listed, { sort: ['id'], ascending: true }, part)
  const decimals = decimalsOf(await baseCurrency(scope.context))
  const inCents = (amount: SQL) => roundedAsItRuns(amount, sql`partition by document_id order by tax_value`, decimals)
  const records = await scope.rows(sql<InvoiceTax & { supplier_name: string }>`
    select document_id as invoice_id, ${numberOf(invoices)} as invoice_display_id, start_date as invoice_date, suppliers.name as supplier_name,
      tax_card as tax_card_number, tax_value, total_price, rates.total_tax
    from (
      select document_id, supplier_id, tax_value, ${inCents(sql`sum(amount)`)} as total_price, ${inCents(sql`sum(tax)`)} as total_tax
      from ${taxedLines(invoiceKind, among(invoices.id, idsOf(page.data)))} lines group by 1, 2, 3
    ) rates join ${invoices} on pms_invoices.id = document_id join ${suppliers} on suppliers.id = rates.supplier_id
    order by 1, tax_value`)
  return { invoices: page, records }
}

export const itemTaxDetails = figures('modules/pms/reports/item-tax-details', scope => taxesOfInvoices(scope), {
  ...forPurchasers,
  sheet: async (scope, part) => taxSheet((await taxesOfInvoices(scope, part)).records, 'purchases'),
})

interface Debt {
  supplier_name: string
  due_days_group: number
  total_amount: number
  /** Whether the list of invoices shows why this is owed. It has nothing for an opening balance. */
  has_invoices: boolean
}

export const dueDays = report(
  'modules/pms/reports/due-days',
  async scope => sql<Debt>`
    select ${suppliers.name} as supplier_name, age as due_days_group, sum(amount) as total_amount,
      bool_or((party, age) in (select supplier_id, age from ${await dueInvoices(scope)} invoices)) as has_invoices
    from ${await owedToSuppliers(scope)} debts join ${suppliers} on ${suppliers.id} = party
    where age > 0 and amount > 0 group by 1, 2`,
  { ...forPurchasers, rows: 'reports', sort: ['supplier_name', 'due_days_group'], ascending: true, perPage: 100 },
)

interface ItemFigures {
  item_name: string
  total_amount: number
  total_quantity: number
}

const byItem = (scope: ReportScope, kind: Kind) => sql<ItemFigures>`
  select item_name, sum(amount) as total_amount, sum(quantity) as total_quantity
  from ${countedLines(scope, kind)} lines group by 1`

const itemReport = <Path extends string>(path: Path, figure: 'total_amount' | 'total_quantity') =>
  report(path, scope => byItem(scope, invoiceKind), {
    ...forPurchasers,
    rows: 'records',
    sort: [figure, 'item_name'],
    extra: async scope => ({ bounces: await scope.keyed(byItem(scope, returnKind), 'item_name') }),
  })

export const itemsAmounts = itemReport('modules/pms/reports/items-amounts', 'total_amount')
export const itemsQty = itemReport('modules/pms/reports/items-qty', 'total_quantity')

interface Bought {
  total_amount: number
  total_paid_amount: number
  total_due_amount: number
}

export const overview = figures(
  'modules/pms/reports/overview',
  async scope => ({
    // What was paid to a supplier without naming an invoice counts for those that it settles.
    invoices: await scope.row(sql<Bought>`
      select coalesce(sum(currency_total), 0) as total_amount,
        coalesce(sum(${await paidWorth(scope.context, invoiceKind)} + coalesce(settled - returned, 0)), 0) as total_paid_amount,
        coalesce(sum(open - settled), 0) as total_due_amount
      from ${invoices} left join ${await openInvoices(scope.context)} open on open.id = ${invoices.id}
      where ${counted(scope, invoiceKind)}`),
    bounceInvoices: await scope.row(sql<{ total_amount: number }>`
      select coalesce(sum(currency_total), 0) as total_amount
      from ${purchaseReturns} where ${counted(scope, returnKind)}`),
  }),
  forPurchasers,
)

defineTaxedLines(
  'purchases',
  scope => sql`
    select tax_value, amount as total_price, tax as total_tax from ${taxedLines(invoiceKind, counted(scope, invoiceKind))} bought
    union all select tax_value, -amount, -tax from ${taxedLines(returnKind, counted(scope, returnKind))} returned`,
)

defineTradeFigures(async scope => ({
  ...(await scope.row(sql<{ purchasesQty: number; purchasesWorth: number }>`
    select coalesce(sum(quantity), 0) as "purchasesQty", coalesce(sum(amount), 0) as "purchasesWorth"
    from ${linesOf(invoiceKind, isPublished(invoiceKind))} lines`)),
  purchasesCurrencies: await scope.rows(sql<{ currency: string; total: number }>`
    select currency, sum(total) as total from ${invoices} where ${isPublished(invoiceKind)} group by 1 order by 1`),
}))
