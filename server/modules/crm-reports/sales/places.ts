/*
 * Reports what was sold and paid by area, by country, and by country and item. Each report groups
 * its facts with `totals`. Where the groups are marked `few`, the figures beside the page are
 * derived from all groups; the yearly report has no such mark and queries its monthly figures
 * separately.
 */
import { sumOf } from '@contract/values'
import { sql, type SQL } from 'drizzle-orm'
import { countries } from '../../central/tables'
import { areas } from '../../common/tables'
import { crmReport } from '../frame'
import { lookup, namesOf } from '../lookups'
import { measures } from '../measures'
import { runsByName, totals } from '../totals'

const soldAndCollected = { total_sales: measures.sales, total_collection: measures.collection }

export const areaSalesStatistics = crmReport(
  'area-sales-statistics',
  scope =>
    totals(
      scope,
      ['area_id'],
      { ...soldAndCollected, calls: measures.calls, visits: measures.visits, total_cost: measures.leadCost },
      ({ area_id }) => ({ area_name: sql<string | null>`${namesOf(areas, area_id)}::text` }),
    ),
  {
    sort: ['total_sales', 'total_collection', 'area_id'],
    rows: 'records',
    few: true,
    // The position in the pair becomes the flag: calls get is_visit 0 and visits get 1. An area
    // with 2 calls and no visits gives one entry, since totals of zero are dropped.
    extra: (_scope, all) => ({
      calls: all.flatMap(({ area_id, calls, visits }) =>
        [calls, visits].flatMap((total, is_visit) => (total ? { area_id, is_visit, total } : [])),
      ),
      callsCollection: lookup(all, 'area_id', ['total_collection']),
      leads: lookup(all, 'area_id', ['total_cost']),
    }),
  },
)

/**
 * Null and '' must fall into one group, otherwise sales without a country would be split over two
 * rows.
 */
const countryOrUnknown = ({ country_code }: Record<string, SQL>) =>
  sql<string>`coalesce(nullif(${country_code}, ''), 'Unknown')`

export const countrySalesStatistics = crmReport(
  'country-sales-statistics',
  scope =>
    totals(
      scope,
      { country_code: countryOrUnknown },
      { ...soldAndCollected, total_due_amount: measures.due },
      group => ({
        country: sql<string | null>`(select ${countries.name} ->> ${scope.context.locale}::text from ${countries}
          where ${countries.code} = ${group.country_code})`,
        subtotal_due: sql<number>`${group.total_due_amount}`,
      }),
    ),
  {
    sort: ['total_sales', 'total_collection', 'country', 'country_code'],
    rows: 'records',
    few: true,
    // With one country per page, page 2 may show JO while these lookups still contain EG.
    extra: (_scope, all) => ({
      totals: lookup(all, 'country_code', ['total_due_amount']),
      callsCollection: lookup(all, 'country_code', ['total_collection']),
      totalCollection: sumOf(all, 'total_collection'),
    }),
  },
)

export const countrySalesYearly = crmReport(
  'country-sales-yearly-statistics',
  scope => totals(scope, ['country_code'], soldAndCollected),
  {
    sort: ['total_sales', 'country_code'],
    rows: 'records',
    extra: async scope => ({
      sales: await runsByName(scope, 'country_code', measures.sales, {
        each: 'month',
        fields: ['create_month', 'total_sales'],
      }),
      collections: await runsByName(scope, 'country_code', measures.collection, {
        each: 'month',
        fields: ['create_month', 'total_collection'],
      }),
    }),
  },
)

/**
 * The name is part of the key because free lines have no item_id and would otherwise merge into
 * one row per country.
 */
export const countryItemSales = crmReport(
  'country-item-sales',
  scope =>
    totals(scope, ['country_code', 'item_id', 'item_name'], {
      quantity: measures.quantity,
      total_amount: measures.sales,
    }),
  { sort: ['total_amount', 'country_code', 'item_name', 'item_id'] },
)
