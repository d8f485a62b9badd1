/*
 * Turns what a date picker reports into the values a filter sends. Single values are written
 * directly; lists lose their empty entries, and ranges without times are widened to whole days.
 */
import dayjs from 'dayjs'
import { asDate, dateText } from '@/components/date/values'
import type { FilterDateOptions } from './definition'

const isEmpty = (entry: unknown) => entry === null || entry === undefined || entry === '' || entry === 'null'

/** Converts the value of a date picker for the filter. Undefined while a range of months has no end. */
export const writtenDates = (reported: unknown, options: FilterDateOptions) => {
  const { range, enableTimePicker, monthPicker, picker, utc } = options
  const written = (entry: unknown) => {
    const date = asDate(entry)
    if (!date) return entry
    return picker === 'month' ? { month: date.getMonth(), year: date.getFullYear() } : dateText(date, utc)
  }
  // A cleared picker gives null, which differs from undefined, the sign of an unfinished range.
  if (!Array.isArray(reported)) return reported === undefined ? null : written(reported)

  const chosen = reported.filter(entry => !isEmpty(entry))
  if (range === true && (monthPicker || picker === 'month') && chosen.length < 2) return undefined
  if (!range || enableTimePicker) return chosen.map(written)

  const wholeDay = (entry: unknown, index: number) => {
    const date = asDate(entry)
    if (!date || index > 1) return entry
    return (index ? dayjs(date).endOf('day') : dayjs(date).startOf('day')).toDate()
  }
  // Empty entries go after the widening, so a lone last day at index 1 still gets the end of its
  // day.
  return reported
    .map(wholeDay)
    .filter(entry => !isEmpty(entry))
    .map(written)
}
