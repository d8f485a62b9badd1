/*
 * Reports what customers bought, paid and owe, at the level of the customer, the category, the
 * order, the item or the month. Grouped reports go through `totals`, while those with one row for
 * each order select straight from `sales`. Figures beside the rows are taken from rows already
 * read where that is possible. In the item report the query and the spreadsheet both ask
 * `shapeOf`, so that the columns match the grouping.
 */
import { isTruthy } from '@contract/values'
import { sql, type SQL } from 'drizzle-orm'
import type { Context } from '../../../core/context'
import { fieldLabel } from '../../../core/texts'
import { customerCategories, customerContacts as contacts, customers } from '../../customers/tables'
import { sales } from '../../sales'
import { crmFigures, crmReport } from '../frame'
import { fieldsOf, lookup, namesOf } from '../lookups'
import { besideCommission, measures } from '../measures'
import { monthlySales, profitMeasures, salesMeasures, salesTotals } from '../shapes'
import { totals } from '../totals'

const client = { customer_id: 'customer_id', client_name: 'customer_name' } as const

/**
 * An empty `over ()` spans all rows of the result, so each row repeats the same sum: amounts of
 * 100, 50 and 30 put 180 on all three. Window functions are worked out before a limit applies, so
 * a limit on the same select doesn't change the sum.
 */
const overAll = (figure: SQL) => sql<number>`sum(${figure}) over ()`

export const clientSales = crmReport(
  'client-sales',
  scope =>
    totals(
      scope,
      { ...client, country_code: 'country_code', marketing_provider: 'marketing_provider', referral: 'referral' },
      salesMeasures,
      // Each row also has the totals over all rows, so that the year is not read a second time.
      group => ({
        all_sales: overAll(group.total_sales_item_amount),
        all_due: overAll(group.total_sales_due_amount),
        all_collection: overAll(group.total_sales_collection),
      }),
    ),
  {
    sort: ['total_sales_item_amount', 'client_name', 'customer_id', 'total_sales_collection', 'total_sales_due_amount'],
    rows: 'reports',
    // Any row would do, as they all carry the same totals. An empty list has no row to read them
    // from, so only then is `salesTotals` asked.
    extra: (scope, [row]) =>
      row
        ? {
            totalSales: { total_sales: row.all_sales, total_due: row.all_due },
            totalCollection: { total_collection: row.all_collection },
          }
        : salesTotals(scope),
  },
)

export const clientsNetProfit = crmReport(
  'clients-net-profit',
  scope => totals(scope, { client_id: 'customer_id', client_name: 'customer_name' }, profitMeasures),
  { sort: ['net_profit', 'client_id', 'total_sales', 'total_cost'] },
)

export const clientCategorySales = crmReport(
  'client-category-sales',
  scope =>
    totals(
      scope,
      { category_id: 'customer_category_id' },
      { total_sales: measures.sales, total_collection: measures.collection, total_discount: measures.paymentDiscount },
      ({ category_id }) => ({ category_name: namesOf(customerCategories, category_id) }),
    ),
  {
    sort: ['total_sales', 'category_id'],
    rows: 'reports',
    few: true,
    extra: (_scope, all) => ({ payments: lookup(all, 'category_id', ['total_collection', 'total_discount']) }),
  },
)

interface OfOrder {
  customer_id: number
  client_name: string
  marketing_provider: string | null
}

type CallSale = OfOrder & { call_id: number | null; created_at: string } & Record<
    'sales_order_id' | 'sale_items_amount' | 'sales_amount' | 'total_discount' | 'sales_remaining',
    number
  >

/** One row for each order, with everything that was ever paid on it. `sales_amount` is the collected amount. */
export const clientCallSales = crmReport(
  'client-call-sales',
  scope => sql<CallSale>`
    select customer_id, customer_name as client_name, marketing_provider, call_id, order_id as sales_order_id,
      sales as sale_items_amount, collection as sales_amount, payment_discount as total_discount, due as sales_remaining,
      date as created_at
    from ${sales(scope)}`,
  {
    sort: ['created_at', 'sales_order_id', 'client_name', 'sale_items_amount', 'sales_amount', 'sales_remaining'],
    rows: 'reports',
    // Repeats figures of the same rows under the names used for payments: `sales_amount` appears
    // again as `total_collection`. No further query is made.
    extra: (_scope, rows) => ({
      payments: rows.map(row => ({
        ...fieldsOf(row, 'sales_order_id', 'total_discount'),
        total_collection: row.sales_amount,
      })),
    }),
    sheet: [
      { key: 'client_name', label: 'client' },
      { key: 'marketing_provider' },
      { key: 'call_id' },
      { key: 'sales_order_id' },
      { key: 'sale_items_amount', label: 'sales', amount: true },
      { key: 'sales_amount', label: 'collection', amount: true },
      { key: 'total_discount', label: 'payment_discount', amount: true },
      { key: 'sales_remaining', amount: true },
    ],
  },
)

/**
 * The order id is called `sales_orders_id` here, but `sales_order_id` in the report above. The
 * select and the sort depend on this spelling.
 */
type OverdueOrder = OfOrder & { customer_created_at: string; country_code: string } & Record<
    'sales_orders_id' | 'total_sales' | 'total_collection' | 'total_due_amount' | 'total_overdue',
    number
  >

/** One row for each order with an overdue amount, whenever it was made. */
export const clientOverdue = crmReport(
  'client-overdue',
  scope => sql<OverdueOrder>`
    select customer_id, customer_name as client_name, customer_created_at, order_id as sales_orders_id,
      marketing_provider, country_code, sales as total_sales, collection as total_collection, due as total_due_amount,
      overdue as total_overdue
    from ${sales(scope, { anyPeriod: true })} where overdue > 0`,
  { sort: ['total_overdue', 'sales_orders_id'], rows: 'reports' },
)

/**
 * Gives one number for each customer: the primary contact comes first, and the lowest id decides
 * between equals, so the choice is stable. A customer without contacts gets null.
 */
const phoneOf = (customer: SQL) => sql<string | null>`(
  select ${contacts.contact_phone} ->> 'value' from ${contacts} where ${contacts.customer_id} = ${customer}
  order by ${contacts.is_primary} desc, ${contacts.id} limit 1)`

/**
 * The two switches have opposite defaults. Without parameters, rows are divided by price but not
 * by date; `group_price` merges the prices and `group_date` splits by date.
 */
const shapeOf = ({ group_price, group_date }: Record<string, unknown>) => ({
  byPrice: !isTruthy(group_price),
  byDate: isTruthy(group_date),
})

/**
 * The price is what the customer paid for one unit, after discount and with tax. Price times quantity gives the sales.
 */
export const clientItemSales = crmReport(
  'client-item-sales',
  scope => {
    const { byPrice, byDate } = shapeOf(scope.context.query)
    return totals(
      scope,
      {
        ...client,
        item_id: 'item_id',
        item_name: 'item_name',
        // Rounding keeps tiny differences from splitting a row: 9.999 and 10.001 both fall under
        // 10.00. A dimension that is switched off becomes a constant null, so it divides nothing,
        // yet its column still exists for the sort.
        price_group: line => (byPrice ? sql`round(${line.price}, 2)` : sql`null::numeric`),
        created_at: line => sql<string | null>`${byDate ? line.date : sql`null::timestamptz`}`,
      },
      {
        quantity: besideCommission('quantity'),
        total_amount: besideCommission('sales'),
        total_commission: measures.commission,
      },
      group => ({ contact_phone: phoneOf(group.customer_id) }),
    )
  },
  {
    sort: ['client_name', 'customer_id', 'item_name', 'item_id', 'created_at', 'price_group'],
    ascending: true,
    fields: {
      // Worked out from the sums and not from the rounded `price_group`, so that price times
      // quantity gives the total again: 100 for 3 units is 33.33… and not exactly 33.33. If prices
      // are merged, this is the average. A quantity of zero gives 0 instead of a division by zero.
      price: (_context: Context, rows: Record<'total_amount' | 'quantity', number>[]) =>
        rows.map(({ total_amount, quantity }) => (quantity ? total_amount / quantity : 0)),
    },
    // Price and date only get a column when the rows are divided by them, as decided by the same
    // switches as in the query.
    sheet: ({ context }) => {
      const { byPrice, byDate } = shapeOf(context.query)
      return [
        { key: 'client_name', label: 'client' },
        { key: 'contact_phone', label: 'phone_number' },
        { key: 'item_name', label: 'item' },
        ...(byPrice ? [{ key: 'price', amount: true } as const] : []),
        { key: 'quantity' },
        { key: 'total_amount', label: 'total', amount: true },
        ...(byDate ? [{ key: 'created_at', label: 'date' } as const] : []),
        { key: 'total_commission', label: 'commission', amount: true },
      ]
    },
  },
)

/** More curves could not be distinguished. */
const mostCurves = 12

/** The customers who have bought most. All others are added up as one. */
export const clientsMonthlySales = crmFigures('clients-monthly-sales', async scope => {
  // Only the first page of the ranking is read. `customer_id` decides between equal sales, so the
  // choice of curves does not change from one request to the next.
  const { data: best } = await scope.page(
    totals(scope, ['customer_id'], { sales: measures.sales, collection: measures.collection }),
    { sort: ['sales', 'customer_id'] },
    { page: 1, per_page: mostCurves, offset: 0 },
  )
  // The 0 keeps the list filled when nobody has bought anything, since `in ()` is not valid SQL.
  // It relies on no customer having the id 0.
  const ids = [0, ...best.map(({ customer_id }) => customer_id)]
  const others = fieldLabel(scope.context.locale, 'other_clients')
  // The `case` has no `else`, so customers outside the list become null and fall into one group.
  // The name lookup finds nothing for null, and `coalesce` puts the label there. If the best are 7
  // and 9, a sale to customer 12 is added to the others.
  return monthlySales(
    scope,
    fact => sql`(case when ${fact.customer_id} in ${ids} then ${fact.customer_id} end)`,
    id => sql`coalesce((select ${customers.company_name} from ${customers} where ${customers.id} = ${id}), ${others})`,
  )
})
