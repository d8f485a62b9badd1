import dayjs from 'dayjs'
import { dateRangeFilter } from '@/components/filter/catalogue'
import type { SmartFilterDefinition } from '@/components/filter/definition'
import type { AnyRecord } from '@/core/crud'

/** Begins with the whole current month. */
export const thisMonthFilter = (label?: string): SmartFilterDefinition => ({
  ...dateRangeFilter('date_range', label),
  default: [dayjs().startOf('month').toISOString(), dayjs().endOf('month').toISOString()],
})

/** Sends the chosen month together with its first and last day. */
export const withRange = ({ month }: AnyRecord) => {
  if (!month) return {}
  const first = new Date(month.year, month.month, 1)
  return { date_range: [first, dayjs(first).endOf('month').toDate()].map(String) }
}
