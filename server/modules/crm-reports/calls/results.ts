import { callResults, type CallResult } from '@contract/crm'
import { sumOf } from '@contract/values'
import { sql } from 'drizzle-orm'
import type { ReportScope } from '../../../core/report-scope'
import { knownLabel } from '../../../core/texts'
import { crmFigures } from '../frame'
import { acted, count, measure, measures, newClients } from '../measures'
import { overall, totals } from '../totals'
import { funnelOf } from './funnel'
import { resultWords } from './result-words'

/** The actions that ended so, day by day and by reason. */
const endedIn = (result: CallResult) => async (asked: ReportScope) => {
  const scope = asked.asking({ result })
  const total = measures.actions
  return {
    reports: await scope.sorted(totals(scope, { date: 'day' }, { total }), { sort: ['date'], ascending: true }),
    pieReport: await scope.sorted(totals(scope, ['reason'], { total }), { sort: ['total', 'reason'] }),
  }
}

export const callCanceled = crmFigures('call-canceled', endedIn('canceled'))
export const callNoInterest = crmFigures('call-no-interest', endedIn('not_interested'))

/** New clients without an action, whom the filters of actions would leave out by their nature. */
export const notContacted = measure(
  scope => newClients(scope.asking({ result: undefined, master_call_only: undefined })),
  ({ is_contacted }) => count(sql`not ${is_contacted}`),
)

export const callResultsReport = crmFigures('call-results', async scope => {
  const byResult = totals(scope, ['result'], { calls: measures.actions, clients: measures.contacted })
  const rows = await scope.sorted(byResult, { sort: ['calls', 'result'] })
  return {
    reports: Object.fromEntries(rows.map(({ result, ...counts }) => [result!, counts])),
    noCallsCustomers: (await overall(scope, { notContacted })).notContacted,
  }
})

const byProviderAndResult = async (scope: ReportScope) => {
  const total_clients = measures.contacted
  const entries = totals(scope, ['marketing_provider', 'result'], { total: measures.actions, total_clients })
  return {
    reports: await scope.sorted(entries, { sort: ['marketing_provider', 'result'], ascending: true }),
    /** A customer with several results counts once here. */
    totalCustomers: await scope.keyed(totals(scope, ['marketing_provider'], { total_clients }), 'marketing_provider'),
  }
}

/** The page's grid, with actions and customers in columns of their own. */
const providerSheet = async (scope: ReportScope) => {
  const { reports, totalCustomers } = await byProviderAndResult(scope)
  const providers = [...new Set(reports.map(entry => entry.marketing_provider))]
  const of = (result?: string, provider?: string | null) =>
    reports.filter(
      entry =>
        (!result || entry.result === result) && (provider === undefined || entry.marketing_provider === provider),
    )
  const customersOf = (provider?: string | null) =>
    sumOf(provider === undefined ? Object.values(totalCustomers) : [totalCustomers[provider ?? '']], 'total_clients')
  const line = (result?: string) => ({
    result: result ?? 'total',
    counts: [...providers, undefined].map(provider => ({
      actions: sumOf(of(result, provider), 'total'),
      customers: result ? sumOf(of(result, provider), 'total_clients') : customersOf(provider),
    })),
  })

  const word = (name: string) => knownLabel(scope.context.locale, name)!
  const headings = [...providers.map(name => name ?? word('unknown')), word('total')]
  const columns = headings.flatMap((name, place) =>
    (['actions', 'customers'] as const).map(key => ({
      ...{ key, group: { en: name, ar: name } },
      value: (row: Record<string, any>) => row.counts[place][key],
    })),
  )
  return {
    columns: [{ key: 'result', states: resultWords }, ...columns],
    rows: [...callResults.filter(result => of(result).length).map(line), line()],
  }
}

export const callResultsByProvider = crmFigures('call-result-marketing-agency', byProviderAndResult, {
  sheet: providerSheet,
})

export const callProgress = crmFigures('call-progress-statistics', scope => funnelOf(scope, acted))
