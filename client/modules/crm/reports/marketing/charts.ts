import type { dailyTags } from '@server/modules/crm-reports/marketing'
import dayjs from 'dayjs'
import { datedSeries, runOf, sumsByLabel } from '@/components/charts/builders'
import type { AnswerOf } from '@/components/report/use-report'
import { t } from '@/core/i18n'
import { dateRangeFilter, refined } from '../filters'

/** A line needs a series of days, so the range cannot be empty. The default is the last thirty days. */
export const recentDaysFilter = () => ({
  ...refined(dateRangeFilter(), { clearable: false }),
  default: [dayjs().subtract(29, 'day').startOf('day').toISOString(), dayjs().endOf('day').toISOString()],
})

/** New clients and their cost for each day of the range, with one line for each name. */
export const dailyCharts = (
  answer: AnswerOf<typeof dailyTags>,
  range: string[] | null | undefined,
  titles: { total: string; total_cost: string },
) => {
  const days = runOf('day', range?.[0], range?.[1])
  return Object.entries(titles).map(([field, title]) => {
    const curves = Object.entries(answer).map(([name, entries]) => ({
      name: name || t('shared.unknown'),
      data: sumsByLabel(days, entries, 'creation_date', field),
    }))
    return { ...datedSeries(days, curves, { height: 512, figures: field === 'total' ? 'count' : 'money' }), title }
  })
}

export const campaignName = (name: string | null) => name || t('crm.no_campaign')
