/*
 * Defines the reports on what members do: visits, calls, follow-ups, items, forecasts and plans.
 * Most of them group a shared measure by `member_id` and look up the name in the same query, so
 * they differ mainly in measure and order. Lists of rows go through `crmReport`, and answers of
 * another shape through `crmFigures`.
 */
import { sql } from 'drizzle-orm'
import { orThisMonth, type ReportScope } from '../../../core/report-scope'
import { actions, actionSaleItems } from '../../calls'
import { memberName } from '../../team/member-name'
import { resultGrid } from '../calls/result-grid'
import { crmFigures, crmReport } from '../frame'
import { measure, measures, sum, type Measure } from '../measures'
import { overall, runsByName, totals, totalsByName } from '../totals'
import { withMemberName } from './by-member'

/**
 * Both measures leave out calls, so the averages concern visits alone. Three visits of 5400
 * seconds together give 30 minutes in `memberAvgVisitTime`, but 1800 seconds in
 * `memberVisitOverview`.
 */
const visitTime = {
  total_visits: measures.visits,
  total_duration: measures.visitDuration,
}

/** In minutes. */
export const memberAvgVisitTime = crmReport(
  'member-avg-visit-time',
  scope =>
    totals(scope, ['member_id'], visitTime, group => ({
      ...withMemberName(group),
      avg_duration: sql<number>`round(${group.total_duration} / ${group.total_visits} / 60, 2)`,
    })),
  { sort: ['avg_duration', 'member_name', 'member_id'] },
)

const byMemberName = <Slug extends string>(slug: Slug, value: Measure) =>
  crmFigures(slug, scope => totalsByName(scope, 'member_id', value, memberName))

/**
 * Covers all actions, visits included, unlike `measures.callDuration`.
 */
export const memberCallDuration = byMemberName('member-call-duration', measures.duration)
/**
 * This report and the next one split the same open follow-ups by `is_delayed`.
 */
export const memberDelayedActions = byMemberName('member-delayed-actions', measures.delayed)
export const memberScheduledActions = byMemberName('member-scheduled-actions', measures.scheduled)

export const memberCallResult = resultGrid('member-call-result', 'representative_id')

/**
 * The source has one row per item line, so an action with quantities 2 and 3 adds 5.
 */
const total_items = measure(actionSaleItems, line => sum(line.quantity))

/**
 * Ids follow the names in the order, so two members who share a name do not get mixed.
 */
export const memberCallItemStats = crmReport(
  'member-call-item-stats',
  scope => totals(scope, ['member_id', 'item_id', 'item_name'], { total_items }, withMemberName),
  { sort: ['member_name', 'member_id', 'item_name', 'item_id'], ascending: true },
)

/**
 * A row of either form of `forecasts`: the sum of one member, or a single action.
 */
interface Forecast {
  member_id: number | null
  member_name: string | null
  forecasted_sales: number
  /** Only the detailed form has these four. */
  call_id?: number
  customer_name?: string
  forecast_contracted?: boolean
  delivery_at?: string | null
}

const forecasts = (scope: ReportScope) => {
  // Any other value, or none, gives one row per member. The null `call_id` is needed because the
  // report sorts by that column in both forms.
  if (scope.context.query.group_by !== 'call_id')
    return sql<Forecast>`select *, null as call_id
      from (${totals(scope, ['member_id'], { forecasted_sales: measures.forecast }, withMemberName)}) forecasts`
  const action = actions(scope)
  // A null forecast fails the comparison with 0 as well, so actions without a forecast give no
  // row.
  return sql<Forecast>`
    select ${action.member_id}, ${memberName(action.member_id)} as member_name, ${action.forecast} as forecasted_sales,
      ${action.call_id}, ${action.customer_name}, ${action.is_contracted} as forecast_contracted, ${action.delivery_at}
    from ${action} where ${action.forecast} <> 0`
}

export const memberCallForecastedSales = crmReport('member-call-forecasted-sales', forecasts, {
  sort: ['forecasted_sales', 'member_id', 'call_id'],
  rows: 'reports',
  // Worked out over the whole scope, not from the rows of the page, so it does not change from
  // page to page.
  extra: scope => overall(scope, { total: measures.forecast }),
})

/** A value for each day of the chosen month, or of the present one. */
const throughMonth = <Slug extends string>(slug: Slug, value: Measure) =>
  crmFigures(slug, asked => {
    const scope = orThisMonth(asked)
    return runsByName(scope, 'member_id', value, {
      each: 'day',
      fields: ['creation_date', 'total'],
      nameOf: memberName,
    })
  })

/**
 * Counts visits too, as `measures.actions` has no filter.
 */
export const memberMonthlyCalls = throughMonth('member-monthly-calls', measures.actions)
export const memberMonthlySales = throughMonth('member-monthly-sales', measures.sales)

/**
 * Sets planned visits beside those made. Without any visit `visitStatistics` is an empty list,
 * which also avoids a division by zero.
 */
export const memberVisitOverview = crmFigures('member-visit-overview', async scope => {
  const made = await overall(scope, visitTime)
  // Grouping by `visited` gives up to two rows per customer class. Five planned visits of which
  // three were made become 2 for `is_visited` 0 and 3 for 1.
  const planned = totals(
    scope,
    { customer_class: 'customer_class', is_visited: slot => sql<0 | 1>`${slot.visited}` },
    { total_visits: measures.planned },
  )
  return {
    visitPlanStatistics: await scope.sorted(planned, { sort: ['customer_class', 'is_visited'], ascending: true }),
    // One entry for all members together, because averages cannot be added up.
    visitStatistics: made.total_visits ? [{ ...made, avg_duration: made.total_duration / made.total_visits }] : [],
  }
})
