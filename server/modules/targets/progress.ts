/*
 * Adds up what members have achieved in the periods of their targets. One query reads the results
 * by member and month for a whole list of spans; the function returned then sums them in memory
 * for some of these. That function knows nothing outside the spans first given.
 */
import { roundMoney } from '@contract/money'
import { sumOf } from '@contract/values'
import { keysToSeeAll } from '../../core/access'
import type { Context } from '../../core/context'
import { reportScope } from '../../core/report-scope'
import { baseCurrency } from '../common/exchange-rates'
import { achievements, type Achievement } from './facts'
import type { TargetRow } from './tables'

type Span = Pick<TargetRow, 'representative_id' | 'start_date' | 'end_date'>

/**
 * Months are compared as texts such as "2026-03", which sort by time. A span from 2026-01-15 to
 * 2026-03-10 thus covers January, February and March.
 */
const covers = ({ representative_id, start_date, end_date }: Span, { member_id, month }: Achievement) =>
  member_id === representative_id && month >= start_date.slice(0, 7) && month <= end_date.slice(0, 7)

/**
 * Reads the results for several targets at once. Returns a function that adds them up for any one of these. Results
 * that belong to several targets are read only once.
 */
export const progressUnder = async (context: Context, all: Span[], measures?: { onlyMoney: boolean }) => {
  // Dates as YYYY-MM-DD sort by time too, so the first and last entries enclose the spans.
  const days = all.flatMap(({ start_date, end_date }) => [start_date, end_date]).sort()
  const query = {
    member_ids: [...new Set(all.map(({ representative_id }) => representative_id))],
    date_range: [days[0], days.at(-1)],
  }
  // The query of the request is replaced, so its own filters cannot narrow the results.
  const scope = reportScope({ ...context, query }, keysToSeeAll('crm'))
  const done = all.length ? await scope.rows(achievements(scope, measures)) : []
  const currency = await baseCurrency(context)

  return (spans: Span[]) => {
    // An entry covered by two of the spans is still counted once, since the entries are filtered
    // and not the spans added up.
    const counted = done.filter(entry => spans.some(span => covers(span, entry)))
    const total = (measure: keyof Achievement) => roundMoney(sumOf(counted, measure), currency)
    return {
      call_count: sumOf(counted, 'calls'),
      call_sales_amounts: { total_sales: total('sales'), total_collection: total('collection') },
      item_commission: total('commission'),
    }
  }
}

/** The results of a member on one day. */
export const doneOn = async (context: Context, representative_id: number, day: string) => {
  // The range read is this one day, so the entry of its month holds nothing from other days,
  // although covers compares only months.
  const spans = [{ representative_id, start_date: day, end_date: day }]
  return (await progressUnder(context, spans))(spans)
}

export type Progress = ReturnType<Awaited<ReturnType<typeof progressUnder>>>
