/*
 * Defines the reports on how calls ended: those for one fixed result, the counts of all results,
 * the grid by agency and the funnel of actions. The fixed result is put on a derived scope before
 * anything is read, while `notContacted` does the opposite and clears such filters.
 */
import type { CallResult } from '@contract/crm'
import { sql } from 'drizzle-orm'
import type { ReportScope } from '../../../core/report-scope'
import { crmFigures } from '../frame'
import { acted, count, measure, measures, newClients } from '../measures'
import { overall, totals } from '../totals'
import { funnelOf } from './funnel'
import { resultGrid } from './result-grid'

/** The actions with this result, by day and by reason. */
const endedIn = (result: CallResult) => async (asked: ReportScope) => {
  // Both breakdowns below use this narrowed scope, so they cover the same actions.
  const scope = asked.asking({ result })
  const total = measures.actions
  return {
    reports: await scope.sorted(totals(scope, { date: 'day' }, { total }), { sort: ['date'], ascending: true }),
    pieReport: await scope.sorted(totals(scope, ['reason'], { total }), { sort: ['total', 'reason'] }),
  }
}

export const callCanceled = crmFigures('call-canceled', endedIn('canceled'))
export const callNoInterest = crmFigures('call-no-interest', endedIn('not_interested'))

/** New clients without an action. The filters for actions are removed, because they would exclude all of them. */
export const notContacted = measure(
  scope => newClients(scope.asking({ result: undefined, master_call_only: undefined })),
  ({ is_contacted }) => count(sql`not ${is_contacted}`),
)

export const callResultsReport = crmFigures('call-results', async scope => {
  // This is only the query; `sorted` runs it. The rows then become an object with the result as
  // key and `calls` and `clients` as its value.
  const byResult = totals(scope, ['result'], { calls: measures.actions, clients: measures.contacted })
  const rows = await scope.sorted(byResult, { sort: ['calls', 'result'] })
  return {
    reports: Object.fromEntries(rows.map(({ result, ...counts }) => [result!, counts])),
    noCallsCustomers: (await overall(scope, { notContacted })).notContacted,
  }
})

export const callResultsByProvider = resultGrid('call-result-marketing-agency', 'marketing_provider')

export const callProgress = crmFigures('call-progress-statistics', scope => funnelOf(scope, acted))
