/*
 * Reports sales and payments by where they come from: industry, referral or order source. Each
 * report takes its groups from `totals` and arranges them into the form of its answer.
 */
import { sumOf } from '@contract/values'
import { crmFigures, crmReport } from '../frame'
import { fieldsOf, lookup } from '../lookups'
import { measures } from '../measures'
import { salesMeasures } from '../shapes'
import { totals } from '../totals'

export const industrySales = crmFigures('industry-sales', async scope => {
  // One query feeds both lists, so each industry stands at the same position in both.
  const rows = await scope.rows(
    totals(scope, ['industry_id'], { total_sales: measures.sales, total_collection: measures.collection }),
  )
  return {
    sales: rows.map(row => fieldsOf(row, 'industry_id', 'total_sales')),
    collection: rows.map(row => fieldsOf(row, 'industry_id', 'total_collection')),
  }
})

export const sourcesSales = crmFigures('sources-sales', async scope => ({
  leadsReports: await scope.rows(totals(scope, ['referral'], { amount: measures.leadCost })),
  reports: await scope.rows(
    totals(scope, ['referral'], { amount: measures.sales, total_collection: measures.collection }),
  ),
}))

export const orderSourceAnalytics = crmReport(
  'sales-order-source-analytics',
  scope => totals(scope, ['source'], salesMeasures),
  {
    sort: ['total_sales_item_amount', 'source'],
    rows: 'reports',
    few: true,
    // `all` contains every source, also those on other pages, so these figures stay the same while
    // paging. Groups without a source get the key 'Unknown'.
    extra: (_scope, all) => ({
      totalSales: {
        total_sales: sumOf(all, 'total_sales_item_amount'),
        total_due: sumOf(all, 'total_sales_due_amount'),
      },
      totalCollection: { total_collection: sumOf(all, 'total_sales_collection') },
      reportsCollections: lookup(all, 'source', ['total_sales_collection'], 'Unknown'),
    }),
  },
)
