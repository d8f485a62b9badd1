/*
 * Turns the answer about a member's day into cards, table rows and a timeline. The functions do
 * not depend on each other's results, and each takes the parts of the answer it needs. The day's
 * cards, the referrals and the results leave out entries without `is_today`, through `ofDay`. The
 * target cards, the working day and the timeline use their entries unfiltered.
 */
import { callResultLabel } from '@contract/crm'
import { groupsOf } from '@contract/groups'
import { exactSum, percentOf, sumOf, valueCasts } from '@contract/values'
import type { memberDailyOverview } from '@server/modules/crm-reports/members'
import { hourBands } from '@/components/charts/builders'
import type { Card } from '@/components/report/description'
import type { AnswerOf } from '@/components/report/use-report'
import { t } from '@/core/i18n'

export type Day = AnswerOf<typeof memberDailyOverview>

/** The entries of the day with these values. */
const ofDay = <Entry extends { is_today: boolean }>(entries: Entry[], wanted: Partial<Entry> = {}) =>
  entries.filter(
    entry => entry.is_today && Object.entries(wanted).every(([key, value]) => entry[key as keyof Entry] === value),
  )

const card = (label: string, icon: string, value: number, money = false): Card => ({
  label,
  icon,
  value,
  money,
  tone: 'success',
})

export const dayCards = ({ leadStats, customerStats, crmActionStats, sales, payments }: Day) => {
  // Without an argument it adds up all of today's actions, including types that have no card of
  // their own.
  const actions = (wanted?: { action_type: string }) => sumOf(ofDay(crmActionStats, wanted), 'total')
  return [
    card('crm.fresh_leads', 'la-seedling', sumOf(ofDay(leadStats, { is_linked: false }), 'total')),
    card('crm.parked_leads', 'la-user-clock', sumOf(ofDay(customerStats, { has_calls: false }), 'total')),
    card('crm.new_opportunities', 'la-user-plus', sumOf(ofDay(customerStats, { has_calls: true }), 'total')),
    card('crm.calls', 'la-phone', actions({ action_type: 'call' })),
    card('crm.visits', 'la-eye', actions({ action_type: 'visit' })),
    card('crm.meetings', 'la-users', actions({ action_type: 'meeting' })),
    card('crm.total_calls', 'la-tasks', actions()),
    card('shared.sales', 'la-comments-dollar', sumOf(ofDay(sales), 'total_sales'), true),
    card('shared.collection', 'la-hand-holding-usd', sumOf(ofDay(payments), 'total_collection'), true),
  ]
}

/**
 * Sales are not limited to today here, unlike in `dayCards`. The gap falls below zero once the
 * goal is passed: a goal of 1000 with sales of 1200 gives -200.
 */
export const targetCards = ({ target, sales, crmActionForecast }: Day) => {
  const sold = sumOf(sales, 'total_sales')
  return [
    card('shared.target', 'la-bullseye', target.call_sales_goal, true),
    card('shared.sales', 'la-comments-dollar', sold, true),
    card('crm.forecasted_sales', 'la-chart-line', crmActionForecast.forecasted_sales),
    card('crm.sales_gap', 'la-ruler-horizontal', exactSum([target.call_sales_goal, -sold]), true),
  ]
}

/**
 * In seconds, like the durations of the calls.
 */
const hour = 3600
const workingDay = 8 * hour

/**
 * The parts of an eight-hour day: calls, one hour of break, and the rest. With more than seven hours of calls, the rest
 * is below zero.
 */
export const workingDayParts = ({ callsDurations }: Pick<Day, 'callsDurations'>) => {
  const calls = sumOf(callsDurations, 'duration')
  // The three parts add up to the working day, because the rest takes whatever is left, even if
  // negative. Calls of 27,000 seconds leave 28,800 - 27,000 - 3,600 = -1,800, a share of -6.25.
  const parts = {
    'crm.day_actions': calls,
    'crm.working_day_break': hour,
    'crm.working_day_rest': workingDay - calls - hour,
  }
  return Object.entries(parts).map(([label, seconds]) => ({
    label,
    seconds,
    share: valueCasts.number(percentOf(seconds, workingDay), 2),
  }))
}

export const referralRows = ({ customerStats }: Day) =>
  [...groupsOf(ofDay(customerStats), entry => entry.referral)].map(([referral, entries]) => {
    // A referral whose total is 0 gets an average of 0 instead of a division by zero. A total of 4
    // with a cost of 100 gives 25.
    const [total, total_cost] = [sumOf(entries, 'total'), sumOf(entries, 'total_cost')]
    return { referral, total, total_cost, avg_cost: total ? total_cost / total : 0 }
  })

/**
 * Groups by the raw result and translates afterwards, so two results with the same label would
 * stay two rows.
 */
export const resultRows = ({ crmActionStats }: Day) =>
  [...groupsOf(ofDay(crmActionStats), entry => entry.result)].map(([result, entries]) => ({
    result: t(callResultLabel(result)),
    total: sumOf(entries, 'total'),
  }))

export const timeline = ({ callsDurations }: Day) => {
  // Here `hour` is the hour of the call and hides the constant of that name. The start is in
  // minutes and the duration in seconds, hence the division. A call at minute 50 that lasts 1,200
  // seconds ends at 70, beyond its hour, and is not split here.
  const spans = callsDurations.map(({ creation_hour: hour, creation_minute: from, duration }) => ({
    hour,
    from,
    to: from + duration / 60,
  }))
  // Counts distinct hours, so the chart grows by 40 for each hour with a call. Calls at 9, 9 and
  // 11 give 2 hours and a height of 200.
  const hours = new Set(spans.map(({ hour }) => hour)).size
  return hourBands([{ name: t('crm.call_duration'), spans }], { height: 120 + 40 * hours })
}
