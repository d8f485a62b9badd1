import dayjs from 'dayjs'
import { dateRangeFilter } from '@/components/filter/catalogue'
import type { SmartFilterDefinition } from '@/components/filter/definition'
import type { AnyRecord } from '@/core/crud'

/** All of the current month at first. */
export const thisMonthFilter = (label?: string): SmartFilterDefinition => ({
  ...dateRangeFilter('date_range', label),
  default: [dayjs().startOf('month').toISOString(), dayjs().endOf('month').toISOString()],
})

/** A month travels with the range that it spans, in words. */
export const withRange = ({ month }: AnyRecord) => {
  if (!month) return {}
  const first = new Date(month.year, month.month, 1)
  return { date_range: [first, dayjs(first).endOf('month').toDate()].map(String) }
}
