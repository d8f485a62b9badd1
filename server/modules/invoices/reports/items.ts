import { modelClass } from '@contract/models'
import { isTruthy } from '@contract/values'
import { sql } from 'drizzle-orm'
import { among } from '../../../core/columns'
import type { Context } from '../../../core/context'
import type { SheetColumn } from '../../../core/export'
import { idsOf } from '../../../core/record'
import { figures, report, type ReportScope } from '../../../core/report'
import { reportScope, type Part } from '../../../core/report-scope'
import { taxSheet, type InvoiceTax } from '../../accounting'
import { areas } from '../../common/tables'
import { items } from '../../items/tables'
import { stockMovements } from '../../stock/tables'
import { invoiced, invoicedLines } from '../facts'
import { amountColumn, forReaders } from './frame'

/** Free lines are identified by their names. */
interface OfItem {
  item_id: number | null
  name: string
}

export const itemSales = report(
  'modules/invoices/reports/item-sales',
  scope => {
    const lines = invoicedLines(scope)
    return sql<OfItem & Record<'sales_quantity' | 'sales_amount' | 'return_quantity' | 'return_amount', number>>`
      select ${lines.item_id}, ${lines.item_name} as name, sum(${lines.quantity}) as sales_quantity, sum(${lines.net}) as sales_amount,
        sum(${lines.quantity_returned}) as return_quantity, sum(${lines.net_returned}) as return_amount
      from ${lines} group by 1, 2`
  },
  { ...forReaders, sort: ['sales_amount', 'name', 'item_id'] },
)

export const itemNetSales = report(
  'modules/invoices/reports/item-netsales',
  scope => {
    const lines = invoicedLines(scope)
    return sql<OfItem & Record<'total_sales' | 'total_return', number>>`
      select ${lines.item_id}, ${lines.item_name} as name, sum(${lines.net}) as total_sales, sum(${lines.net_returned}) as total_return
      from ${lines} group by 1, 2`
  },
  { ...forReaders, sort: ['total_sales', 'name', 'item_id'] },
)

interface Moved extends OfItem, Record<'quantity' | 'price' | 'amount', number> {
  invoice_type: string
  // Only in the detailed form.
  line_id?: number
  invoice_display_id?: string
  client_name?: string | null
  /** The name in each language, as JSON text. */
  area_name?: string | null
  created_at?: string
}

const isDetailed = ({ context }: ReportScope) => isTruthy(context.query.detailed)

const detailColumns: SheetColumn<Moved>[] = [
  { key: 'invoice_display_id', label: 'invoice_number' },
  { key: 'client_name', label: 'client' },
  { key: 'area', value: ({ area_name }) => area_name && JSON.parse(area_name) },
  { key: 'created_at', label: 'date' },
]

/** Sales and returns by item, or by line. The price is the average for one unit after all discounts. */
export const itemMovements = report(
  'modules/invoices/reports/items',
  scope => {
    const lines = invoicedLines(scope)
    const [quantity, amount] = [sql`(${lines.quantity_moved})`, sql`(${lines.net_moved})`]
    const named = sql`${lines.item_id}, ${lines.item_name} as name,
      case when ${lines.is_sale} then ${modelClass.invoice} else ${modelClass.bouncedInvoice} end as invoice_type`
    return isDetailed(scope)
      ? sql<Moved>`
        select ${named}, ${quantity} as quantity, ${amount} as amount, ${amount} / ${quantity} as price, ${lines.line_id},
          ${lines.number} as invoice_display_id, ${lines.party_name} as client_name, ${lines.date} as created_at,
          ${areas.name}::text as area_name
        from ${lines} left join ${areas} on ${areas.id} = ${lines.area_id}`
      : sql<Moved>`
        select ${named}, sum${quantity} as quantity, sum${amount} as amount, sum${amount} / sum${quantity} as price,
          min(${lines.line_id}) as line_id
        from ${lines} group by ${lines.item_id}, ${lines.item_name}, ${lines.is_sale}`
  },
  {
    ...forReaders,
    sort: ['name', 'item_id', 'invoice_type', 'line_id'],
    ascending: true,
    sheet: scope => [
      { key: 'name', label: 'item' },
      { key: 'quantity' },
      amountColumn('price', 'price'),
      amountColumn('amount', 'amount'),
      { key: 'type', value: ({ invoice_type }) => (invoice_type === modelClass.invoice ? 'sales' : 'return') },
      ...(isDetailed(scope) ? detailColumns : []),
    ],
  },
)

interface ItemStats extends Record<'id' | 'price' | 'cost' | 'avg_cost', number> {
  name: string
  code: string | null
}

/** For all warehouses together, but only for the items on the page. */
const inStock = async (context: Context, shown: { id: number }[]) => {
  const stock = await reportScope(context, []).map(sql<{ key: number; value: number }>`
    select item_id as key, sum(quantity) as value from ${stockMovements}
    where ${among(stockMovements.item_id, idsOf(shown))} group by 1`)
  return shown.map(({ id }) => stock[id] ?? 0)
}

export const itemStats = report(
  'modules/invoices/reports/items-stats',
  scope => sql<ItemStats>`
    select id, name, code, price, cost, coalesce(avg_cost, cost) as avg_cost from ${items} where ${scope.filtered(items)}`,
  {
    ...forReaders,
    ascending: true,
    ungrouped: true,
    sort: ['name', 'id'],
    fields: { wsm_warehouses_sum_itemablesstock: inStock },
  },
)

const taxesOfInvoices = async (scope: ReportScope, part?: Part) => {
  const [sold, lines] = [invoiced(scope), invoicedLines(scope)]
  const listed = sql<{ id: number }>`select ${sold.invoice_id} as id from ${sold} where ${sold.is_sale}`
  const invoices = await scope.page(listed, { sort: ['id'], ascending: true }, part)
  const records = await scope.rows(sql<InvoiceTax & { customer_name: string | null }>`
    select ${lines.invoice_id}, ${lines.tax_rate} as tax_value, ${lines.number} as invoice_display_id,
      ${lines.date} as invoice_date, ${lines.party_name} as customer_name, ${lines.tax_card_number},
      sum(${lines.net}) as total_price, sum(${lines.tax}) as total_tax
    from ${lines} where ${among(lines.invoice_id, idsOf(invoices.data))} group by 1, 2, 3, 4, 5, 6 order by 1, 2`)
  return { invoices, records }
}

export const itemTaxDetails = figures('modules/invoices/reports/item-tax-details', scope => taxesOfInvoices(scope), {
  ...forReaders,
  sheet: async (scope, part) => taxSheet((await taxesOfInvoices(scope, part)).records, 'sales'),
})
