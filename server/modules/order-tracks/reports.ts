import { shownSteps, type OrderTrackStep } from '@contract/order-tracks'
import { isTruthy } from '@contract/values'
import { sql } from 'drizzle-orm'
import { now } from '../../core/dates'
import { figures, report, type ReportScope } from '../../core/report'
import { overThisMonth } from '../../core/report-scope'
import { states } from '../central/tables'
import { shippingCompanies } from '../common/tables'
import { ofCustomer } from '../customers'
import { customers } from '../customers/tables'
import { salesOrders } from '../sales/tables'
import { orderTracks } from './tables'
import { atStep } from './tracks'

const path = 'modules/ot/reports'

const seen = (scope: ReportScope) =>
  sql`${scope.company(orderTracks)} and ${scope.member(orderTracks.member_id)} and ${scope.filtered(orderTracks)}`
const made = (scope: ReportScope) => sql`${seen(scope)} and ${scope.during(orderTracks.created_at)}`
const canceled = (scope: ReportScope) =>
  sql`${seen(scope)} and ${orderTracks.canceled_at} is not null and ${scope.during(orderTracks.canceled_at)}`

const withOrders = sql`${orderTracks} left join ${salesOrders} on ${salesOrders.id} = ${orderTracks.sales_order_id}`
const withCustomers = sql`${withOrders} join ${customers} on ${customers.id} = ${orderTracks.customer_id}`

/** Country and city are those of the customer; the area is the destination. */
const ofPlaces = (scope: ReportScope) =>
  ofCustomer(scope, {
    country_code: customers.country_code,
    state_id: customers.state_id,
    area_id: orderTracks.area_id,
  })

export const overview = figures(
  `${path}/order-tracks-ov`,
  async scope => {
    const steps = await scope.rows(sql<{ step: OrderTrackStep; total: number; total_sales: number }>`
      select ${orderTracks.step}, count(*) as total, coalesce(sum(${salesOrders.sales}), 0) as total_sales
      from ${withOrders} where ${made(scope)} group by 1`)
    const called = await scope.row(sql<{ total: number }>`
      select count(*) as total from ${orderTracks} where ${canceled(scope)}`)

    const month = overThisMonth(scope)
    const stamps = shownSteps.map(
      step => sql`select ${step}::text as step, ${scope.period('day', orderTracks[step])} as day from ${orderTracks}
        where ${seen(scope)} and ${month.during(orderTracks[step])}`,
    )
    return {
      tracksStepsStatistics: {
        ...Object.fromEntries(steps.map(({ step, ...figures }) => [step, figures])),
        canceled: called,
      } as Partial<Record<OrderTrackStep, { total: number; total_sales: number }>> & { canceled: { total: number } },
      monthlyTracksSteps: await scope.rows(sql<{ step: OrderTrackStep; create_day: string; total: number }>`
        select step, to_char(day, 'MM-DD') as create_day, count(*) as total
        from (${sql.join(stamps, sql` union all `)}) stamp group by 1, 2 order by 2, 1`),
    }
  },
  { can: 'ot_view_reports' },
)

const nameOfState = (scope: ReportScope) =>
  sql`(select ${states.name} ->> ${scope.context.locale}::text from ${states} where ${states.id} = state_id)`
/** In the form in which pages expect a record inside a grouped row. */
const stateText = sql`case when state_id is not null then json_build_object('id', state_id, 'name', state_name)::text end`

export const byCity = report(
  `${path}/states-statistics`,
  scope => sql<{
    state_id: number | null
    state_name: string | null
    state: string | null
    total: number
    total_sales: number
  }>`
    select *, ${stateText} as state from (select found.*, ${nameOfState(scope)} as state_name from (
      select ${customers.state_id}, count(*) as total, coalesce(sum(${salesOrders.sales}), 0) as total_sales
      from ${withCustomers}
      where ${made(scope)} and ${ofPlaces(scope)} and ${atStep(scope.context.query.step) ?? sql`true`} group by 1
    ) found) named`,
  {
    can: 'crm_view_reports',
    sort: ['total', 'total_sales', 'state_id'],
    shownAs: { state_id: 'state_name' },
    rows: 'records',
    extra: (_scope, rows) => ({
      sales: Object.fromEntries(rows.map(({ state_id, total_sales }) => [state_id ?? '', { total_sales }])),
    }),
  },
)

interface OfCourier {
  shipping_company_id: number | null
  shipping_company_name: string | null
  state_id: number | null
  state_name: string | null
  state: string | null
  total: number
  sales_total: number
  shipping_cost_total: number
  total_delayed_orders: number
  /** Minutes from handing it to the courier until the customer receives it. */
  avg_time: number
}

export const byCourier = report(
  `${path}/shipping-statistics`,
  scope => {
    const { is_city_based, is_canceled_only } = scope.context.query
    const city = isTruthy(is_city_based) ? sql`${customers.state_id}` : sql`null::int`
    const asked = isTruthy(is_canceled_only) ? canceled(scope) : made(scope)
    const { shipping_started_at, client_received_at, shipping_ends_at, canceled_at } = orderTracks
    const isLate = sql`(${client_received_at} > ${shipping_ends_at}
      or (${client_received_at} is null and ${canceled_at} is null and ${now(scope.context)} > ${shipping_ends_at}))`
    return sql<OfCourier>`
      select *, ${stateText} as state from (select found.*, ${nameOfState(scope)} as state_name,
        (select name from ${shippingCompanies} where id = shipping_company_id) as shipping_company_name
      from (
        select ${orderTracks.shipping_company_id}, ${city} as state_id, count(*) as total,
          coalesce(sum(${salesOrders.sales}), 0) as sales_total, sum(${orderTracks.shipping_cost}) as shipping_cost_total,
          count(*) filter (where ${isLate}) as total_delayed_orders,
          coalesce(round(avg(extract(epoch from ${client_received_at} - ${shipping_started_at}) / 60), 2), 0) as avg_time
        from ${withCustomers}
        where ${asked} and ${ofPlaces(scope)} and ${scope.chosen(orderTracks.shipping_company_id)} group by 1, 2
      ) found) named`
  },
  { can: 'crm_view_reports', sort: ['total', 'shipping_company_id', 'state_id'] },
)

export const ofCanceled = figures(
  `${path}/canceled-orders`,
  async scope => ({
    reports: await scope.rows(sql<{ date: string; total: number }>`
      select ${scope.period('day', orderTracks.canceled_at)} as date, count(*) as total
      from ${orderTracks} where ${canceled(scope)} group by 1 order by 1`),
    pieReport: await scope.rows(sql<{ reason: string | null; total: number }>`
      select ${orderTracks.cancelation_reason} as reason, count(*) as total
      from ${orderTracks} where ${canceled(scope)} group by 1 order by 2 desc, 1`),
  }),
  { can: 'ot_view_reports' },
)
