import type { callCanceled } from '@server/modules/crm-reports/calls/results'
import { datedSeries, pie } from '@/components/charts/builders'
import type { AnswerOf } from '@/components/report/use-report'
import { t } from '@/core/i18n'
import { callOrderFilter, dateRangeFilter, referralFilter } from '../filters'
import { useCrmFilters } from '../frame'

// The reports on actions that were canceled and on those that met no interest.

export const useEndingFilters = () => useCrmFilters(referralFilter(), dateRangeFilter(), callOrderFilter())

export const endingCharts = ({ reports, pieReport }: AnswerOf<typeof callCanceled>) => {
  const days = datedSeries(
    reports.map(({ date }) => date),
    [{ name: t('crm.calls'), data: reports.map(({ total }) => total) }],
    { height: 512, toolbar: true, legend: false },
  )
  const reasons = pie(
    pieReport.map(({ reason, total }) => ({ name: t(reason ? `crm.${reason}` : 'shared.unknown'), value: total })),
  )
  return [
    { ...days, title: 'crm.actions_by_day' },
    { ...reasons, title: 'crm.actions_by_reason' },
  ]
}
