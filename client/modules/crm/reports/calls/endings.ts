import type { callCanceled } from '@server/modules/crm-reports/calls/results'
import { datedSeries, pie, runOf, sumsByLabel } from '@/components/charts/builders'
import type { AnswerOf } from '@/components/report/use-report'
import { t } from '@/core/i18n'
import { callOrderFilter, dateRangeFilter, referralFilter } from '../filters'
import { useCrmFilters } from '../frame'

// The filters of the reports on canceled actions and on actions without interest.

export const useEndingFilters = () => useCrmFilters(referralFilter(), dateRangeFilter(), callOrderFilter())

export const endingCharts = ({ reports, pieReport }: AnswerOf<typeof callCanceled>) => {
  // Missing days count as 0. Otherwise the line would skip them.
  const dates = reports.length ? runOf('day', reports[0].date, reports.at(-1)!.date) : []
  const days = datedSeries(dates, [{ name: t('crm.calls'), data: sumsByLabel(dates, reports, 'date', 'total') }], {
    height: 512,
    toolbar: true,
    legend: false,
    figures: 'count',
  })
  const reasons = pie(
    pieReport.map(({ reason, total }) => ({ name: t(reason ? `crm.${reason}` : 'shared.unknown'), value: total })),
  )
  return [
    { ...days, title: 'crm.actions_by_day' },
    { ...reasons, title: 'crm.actions_by_reason' },
  ]
}
