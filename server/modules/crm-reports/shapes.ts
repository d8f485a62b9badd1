import { groupsOf } from '@contract/groups'
import { sumOf } from '@contract/values'
import { sql, type SQL } from 'drizzle-orm'
import type { ReportScope } from '../../core/report-scope'
import { crmReport } from './frame'
import { measures } from './measures'
import { overall, runsByName, totals, type Dimension, type NameOf } from './totals'

// Answers that several reports share. Each report uses another dimension.

/**
 * `{ sales, collection }`, each in the form `{ name: [{ create_month, amount }] }`. The group without a name has the
 * key "".
 */
export const monthlySales = async (scope: ReportScope, dimension: Dimension, nameOf?: NameOf) => {
  const run = { each: 'month' as const, fields: ['create_month', 'amount'] as ['create_month', 'amount'], nameOf }
  return {
    sales: await runsByName(scope, dimension, measures.sales, run),
    collection: await runsByName(scope, dimension, measures.collection, run),
  }
}

/** For `totals`: the columns of a report on net profit. Profit is sales minus cost. */
export const profitMeasures = { total_sales: measures.netSales, total_cost: measures.cost, net_profit: measures.profit }

/** For `totals`: what each group has bought, has paid and still owes. */
export const salesMeasures = {
  total_sales_item_amount: measures.sales,
  total_sales_collection: measures.collection,
  total_sales_due_amount: measures.due,
}

/** The same for all groups together, for the cards above them. */
export const salesTotals = async (scope: ReportScope) => {
  const all = await overall(scope, { sales: measures.sales, due: measures.due, collection: measures.collection })
  return {
    totalSales: { total_sales: all.sales, total_due: all.due },
    totalCollection: { total_collection: all.collection },
  }
}

/** The collected amount of each group, by its name. Groups without a name are called "Unknown". */
const collectionsOf = <Row extends { total_sales_collection: number }>(groups: Row[], name: keyof Row) =>
  Object.fromEntries(
    [...groupsOf(groups, group => String(group[name] || 'Unknown'))].map(([key, named]) => [
      key,
      { total_sales_collection: sumOf(named, 'total_sales_collection') },
    ]),
  )

const clientMeasures = { total_customers: measures.newClients, customers_cost: measures.customerCost }

/**
 * What the customers of each group cost and what they have bought. Groups whose customers have bought nothing are
 * included. `client_name` is the name of the group. If the group is a member, `member_name` is too.
 */
export const clientSalesReport = <Slug extends string, By extends 'member_id' | 'marketing_provider' | 'referral'>(
  slug: Slug,
  dimension: By,
  nameOf: NameOf = key => key as SQL<string | null>,
) => {
  type Key = Record<By, (By extends 'member_id' ? number : string) | null>
  type Row = Key &
    Record<keyof typeof salesMeasures, number> & { client_name: string | null; member_name?: string | null }
  type Statistic = Key & Record<keyof typeof clientMeasures | 'has_sales', number>
  const key = { [dimension]: dimension as string }
  return crmReport(
    slug,
    scope =>
      totals(scope, key, { ...salesMeasures, ...clientMeasures }, group => ({
        client_name: nameOf(group[dimension]),
        ...(dimension === 'member_id' && { member_name: nameOf(group[dimension]) }),
      })) as SQL as SQL<Row>,
    {
      sort: ['total_sales_item_amount', 'client_name', dimension],
      rows: 'reports',
      few: true,
      extra: async (scope, groups) => ({
        totalSales: {
          total_sales: sumOf(groups, 'total_sales_item_amount'),
          total_due: sumOf(groups, 'total_sales_due_amount'),
        },
        totalCollection: { total_collection: sumOf(groups, 'total_sales_collection') },
        agencyCollections: collectionsOf(groups, dimension),
        customerStatistics: await scope.rows(
          totals(
            scope,
            { ...key, has_sales: client => sql`${client.has_sales}::int` },
            clientMeasures,
          ) as SQL as SQL<Statistic>,
        ),
      }),
    },
  )
}
