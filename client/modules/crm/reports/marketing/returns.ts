/*
 * Joins the server's separate figures into one row for each group, with the costs, sales and
 * ratios of its customers. Sales and dues come from the report's rows, collections and customer
 * statistics are looked up by the group's key, and the totals come from figures that cover more
 * than the page.
 */
import { groupsOf } from '@contract/groups'
import { exactSum, numberOrZero, percentOf, sumOf } from '@contract/values'
import type { AnyRecord } from '@/core/crud'
import type { SalesRow } from '../sales-figures'

/** The server's figures for the customers of each agency, source or member. */
export interface ClientSales {
  reports: { data: (SalesRow & AnyRecord)[] }
  totalSales: { total_sales: number; total_due: number }
  totalCollection: { total_collection: number }
  /**
   * The keys must be those that `keyOf` makes, with 'Unknown' for the group without a name.
   */
  agencyCollections: Record<string, { total_sales_collection: number }>
  customerStatistics: AnyRecord[]
}

/** If the whole is zero, the ratio is 0. */
const ratio = (part: number, whole: number) => (whole ? part / whole : 0)

const acquisitionOf = (statistics: AnyRecord[]) => {
  const cost = sumOf(statistics, 'customers_cost')
  const customers = sumOf(statistics, 'total_customers')
  // An entry with sales counts all its customers as buyers. `Number` is needed in case the flag
  // comes as text, because '0' would be truthy.
  const buyers = exactSum(statistics.map(entry => (Number(entry.has_sales) ? entry.total_customers : 0)))
  return {
    cost,
    customers,
    buyers,
    conversion: percentOf(buyers, customers),
    cost_per_lead: ratio(cost, customers),
    cost_per_buyer: ratio(cost, buyers),
  }
}

/** What the customers of each group have cost and bought, and a last row with the totals of all groups on all pages. */
export const returnsOf = (answer: ClientSales, dimension: string) => {
  // Null and empty values share the key 'Unknown', so rows, statistics and collections of that
  // group find each other.
  const keyOf = (entry: AnyRecord) => String(entry[dimension] || 'Unknown')
  const statistics = groupsOf(answer.customerStatistics, keyOf)
  // Taken from the ungrouped statistics, so it includes groups that have no row on this page.
  const all = acquisitionOf(answer.customerStatistics)

  const rows = answer.reports.data.map(row => {
    // A group without statistics gets an empty list, which makes its cost, customers and ratios 0.
    const acquired = acquisitionOf(statistics.get(keyOf(row)) ?? [])
    const [sales, due] = [row.total_sales_item_amount, row.total_sales_due_amount].map(numberOrZero)
    // Read from `agencyCollections`, not from the row's own field. A group that is missing there
    // has 0.
    const collection = numberOrZero(answer.agencyCollections[keyOf(row)]?.total_sales_collection)
    const shares = {
      sales: percentOf(sales, answer.totalSales.total_sales),
      collection: percentOf(collection, answer.totalCollection.total_collection),
      due: percentOf(due, answer.totalSales.total_due),
      cost: percentOf(acquired.cost, all.cost),
    }
    const group = { id: keyOf(row), name: row.client_name as string | null }
    // The return is a fraction, unlike `conversion` and the shares, which are percentages: sales
    // of 900 for a cost of 300 give 2.
    return { ...group, ...acquired, sales, collection, due, roi: ratio(sales - acquired.cost, acquired.cost), shares }
  })

  const sales = numberOrZero(answer.totalSales.total_sales)
  // Not a sum of `rows`, which would leave out the other pages.
  const total = {
    ...all,
    sales,
    due: numberOrZero(answer.totalSales.total_due),
    collection: numberOrZero(answer.totalCollection.total_collection),
    roi: ratio(sales - all.cost, all.cost),
  }
  return { rows, total }
}

/** The row of totals has no percentages. */
export type ReturnsRow = ReturnType<typeof returnsOf>['total'] & Partial<ReturnType<typeof returnsOf>['rows'][number]>
