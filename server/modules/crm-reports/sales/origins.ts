import { crmFigures, crmReport } from '../frame'
import { fieldsOf, lookup } from '../lookups'
import { measures } from '../measures'
import { salesMeasures, salesTotals } from '../shapes'
import { totals } from '../totals'

export const industrySales = crmFigures('industry-sales', async scope => {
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
    extra: async (scope, all) => ({
      ...(await salesTotals(scope)),
      reportsCollections: lookup(all, 'source', ['total_sales_collection'], 'Unknown'),
    }),
  },
)
