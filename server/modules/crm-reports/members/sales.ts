/*
 * Defines the member reports on sales, collection, profit and clients. Each turns the scope of a
 * request into grouped queries, mostly through `totals`, and names the columns that sort them,
 * while the frame wraps them as reports or plain figures. The two statistics reports also sum the
 * rows of all pages for their cards, so their queries must select the measures in `onCards`.
 */
import { exactSum, sumOf } from '@contract/values'
import { asc, isNotNull, sql } from 'drizzle-orm'
import { customerStatuses } from '../../customers/tables'
import { quotations } from '../../quotations'
import { memberName } from '../../team/member-name'
import { members } from '../../team/tables'
import { crmFigures, crmReport } from '../frame'
import { count, measure, measures } from '../measures'
import { clientSalesReport, monthlySales, profitMeasures } from '../shapes'
import { totals } from '../totals'
import { byName, inBands, membersWith, memberUser, rowsOfMembers, withMemberName } from './by-member'

const { sales, tax, due, collection, paymentDiscount } = measures

/**
 * Describes a spreadsheet column that holds money. Without a label the key serves as one.
 */
const amount = <Key extends string>(key: Key, label: string = key) => ({ key, label, amount: true })

/**
 * `cardsOf` adds these up from the rows by key, so a measure that is missing in a query would be
 * missing on the cards.
 */
const onCards = { sales, tax, collection, actions: measures.actions }

/** The totals on the cards above both kinds of statistics, for the members of all pages. */
const cardsOf = (all: Record<keyof typeof onCards, number>[]) => ({
  totals: { total_collection: sumOf(all, 'collection') },
  salesStatistics: { sales_amount: sumOf(all, 'sales'), tax_total: sumOf(all, 'tax') },
  totalCalls: { total_calls: sumOf(all, 'actions') },
})

/**
 * The keys are the names in the answer and also the columns that may be sorted by, so a new entry
 * here becomes sortable at once. To appear in the spreadsheet it must be listed there too.
 */
const statistics = {
  crm_calls_count: measures.calls,
  crm_visits_count: measures.visits,
  first_sales: measures.firstSales,
  first_collection: measures.firstCollection,
  sales_orders_sum_sales: measures.renewalSales,
  completed_scheduled_payments_sum_amount: measures.renewalCollection,
  total_customers: measures.allClients,
  customers_count: measures.newClients,
  customer_quotations_count: measure(
    scope => quotations(scope),
    () => count(),
  ),
}

/**
 * Sales and collection are selected twice: under their own names for the cards, and as
 * `over_all_sales` and `over_all_collection` for the rows. Both are the sums of first and renewal
 * figures, for example 1,140 + 900 = 2,040.
 */
export const memberStatistics = crmReport(
  'member-statistics',
  scope =>
    totals(scope, { id: 'member_id' }, { ...statistics, ...onCards }, group => ({
      created_at: sql<string | null>`(select ${members.created_at} from ${members} where ${members.id} = ${group.id})`,
      over_all_sales: sql<number>`${group.sales}`,
      over_all_collection: sql<number>`${group.collection}`,
    })),
  {
    sort: ['created_at', 'id', ...(Object.keys(statistics) as (keyof typeof statistics)[])],
    rows: 'reports',
    fields: memberUser,
    few: true,
    // Receives the rows of every page, so the cards stay the same while the reader turns pages.
    extra: (_scope, all) => cardsOf(all),
    sheet: [
      { key: 'user.name', label: 'member' },
      { key: 'crm_calls_count' },
      { key: 'crm_visits_count' },
      amount('first_sales'),
      amount('first_collection'),
      amount('sales_orders_sum_sales', 'renewal_sales'),
      amount('completed_scheduled_payments_sum_amount', 'renewal_collection'),
      amount('over_all_sales'),
      amount('over_all_collection'),
      { key: 'total_customers' },
      { key: 'customers_count', label: 'new_customers' },
      { key: 'customer_quotations_count', label: 'quotations' },
    ],
  },
)

/**
 * Used once for each member and again for each pair of member and client, so that both levels show
 * the same measures.
 */
const trade = { sales, tax, due, collection, discount: paymentDiscount }
/**
 * Output names with the columns behind them. They are part of the grouping, so the client's
 * details arrive with the figures and need no second query.
 */
const client = {
  company_name: 'customer_name',
  country_code: 'country_code',
  created_at: 'customer_created_at',
  marketing_provider: 'marketing_provider',
} as const

/**
 * `trade` and `onCards` overlap in sales, tax and collection. The keys and measures are the same,
 * so spreading both selects each of them once.
 */
export const memberDetailedStatistics = crmReport(
  'member-detailed-statistics',
  scope => membersWith(scope, { ...trade, ...onCards }),
  {
    ...inBands,
    // The cards come from `all`, but the lists only from `shown`, the members on this page. Mixing
    // them up would either shrink the cards or send the clients of every member.
    async extra(scope, all, shown) {
      const pairs = totals(scope, { member_id: 'member_id', customer_id: 'customer_id', ...client }, trade)
      const entries = await rowsOfMembers(scope, pairs, shown, sql`sales desc, customer_id`)
      // The part that payments and sales have in common, by which an entry can be matched to its
      // member and client.
      const pairOf = ({ member_id, customer_id, sales }: (typeof entries)[number]) => ({
        representative_id: member_id,
        customer_id,
        total_sales: sales,
      })
      // There is one entry for each pair, so a client of two members appears twice. The Map below
      // keeps one for each id, in the place of the first.
      const clients = entries.map(
        ({ customer_id: id, company_name, country_code, created_at, marketing_provider }) => ({
          id,
          company_name,
          country_code,
          created_at,
          marketing_provider,
        }),
      )
      // Kept in a variable because the due amount is added to `salesStatistics`. Spreading the
      // cards alone and then setting that key would drop the sales and tax.
      const cards = cardsOf(all)
      return {
        ...cards,
        salesStatistics: { ...cards.salesStatistics, due_amount: sumOf(all, 'due') },
        payments: entries
          .filter(entry => entry.collection || entry.discount)
          .map(entry => ({ ...pairOf(entry), total_collection: entry.collection, total_discount: entry.discount })),
        // The page subtracts the discount from the due amount. But that amount is already without the discount, so it
        // is added here.
        sales: entries.map(entry => ({
          ...pairOf(entry),
          tax_total: entry.tax,
          total_due: exactSum([entry.due, entry.discount]),
        })),
        clients: [...new Map(clients.map(entry => [entry.id, entry])).values()],
      }
    },
  },
)

/**
 * The member's id comes last in the order, so that members with equal figures keep a fixed place
 * from page to page.
 */
export const membersNetProfit = crmReport(
  'members-net-profit',
  scope => totals(scope, ['member_id'], profitMeasures, withMemberName),
  { sort: ['net_profit', 'total_sales', 'total_cost', 'member_id'] },
)

/**
 * Grouped by the item's id as well as its name, so two items of the same name stay apart.
 */
export const memberItemSales = crmReport(
  'member-item-sales',
  scope =>
    totals(
      scope,
      ['member_id', 'item_id', 'item_name'],
      { quantity: measures.quantity, total_amount: sales },
      withMemberName,
    ),
  {
    sort: ['member_name', 'member_id', 'item_name', 'item_id'],
    ascending: true,
    sheet: [
      { key: 'member_name', label: 'member' },
      { key: 'item_name', label: 'item' },
      { key: 'quantity' },
      amount('total_amount', 'total'),
    ],
  },
)

export const memberClientSales = clientSalesReport('member-client-sales', 'member_id', memberName)

export const membersMonthlySales = crmFigures('members-monthly-sales', scope =>
  monthlySales(scope, 'member_id', memberName),
)

/**
 * One query serves both lists. A row with sales but no collection, such as 500 and 0, appears in
 * the first list and is left out of the second.
 */
export const memberCountrySales = crmFigures('member-country-sales', async scope => {
  const entries = await scope.sorted(
    totals(scope, { representative_id: 'member_id', country_code: 'country_code' }, { sales, collection }, group => ({
      representative_name: memberName(group.representative_id),
    })),
    { sort: ['sales', 'representative_id', 'country_code'] },
  )
  // Drops rows where the measure is zero and gives the figure the name that this list uses. Both
  // lists keep the order of the query, so collection is also listed by sales.
  const listOf = <Name extends string>(measure: 'sales' | 'collection', name: Name) =>
    entries
      .filter(entry => entry[measure])
      .map(({ representative_id, representative_name, country_code, ...figures }) => ({
        representative_id,
        representative_name,
        country_code,
        ...({ [name]: figures[measure] } as Record<Name, number>),
      }))
  return { sales: listOf('sales', 'total_amount'), collection: listOf('collection', 'total_collection_amount') }
})

/**
 * Members and reports count the same measure. If they differed, a report could name a member who
 * is not in the list, as `membersWith` leaves out those with zero. Only statuses that have a
 * parent are sent, grouped by it.
 */
export const memberClientStatusStats = crmFigures('member-client-status-stats', async scope => {
  const counted = { total_clients: measures.newClients }
  const { id, name, parent_id } = customerStatuses
  return {
    members: await scope.sorted(membersWith(scope, counted), byName),
    subStatuses: await scope.context.db
      .select({ id, name })
      .from(customerStatuses)
      .where(isNotNull(parent_id))
      .orderBy(asc(parent_id), asc(id)),
    reports: await scope.rows(totals(scope, ['member_id', 'sub_status_id'], counted)),
  }
})
