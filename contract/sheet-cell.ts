import { withoutMarks } from './isolated'
import { offsetOfZone } from './time-zones'

/** ISO texts for a day or a moment, as records contain them. */
const isoDate = /^\d{4}-\d\d-\d\d(T\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:?\d\d)?)?$/

/** The moment that a value stands for, if it is one. */
export const asMoment = (value: unknown) => {
  if (value instanceof Date) return value
  const date = typeof value === 'string' && isoDate.test(value) ? new Date(value) : undefined
  return date && !Number.isNaN(date.getTime()) ? date : undefined
}

/** A day has no time, so it is the same in every time zone. */
export const isDay = (value: unknown) => typeof value === 'string' && value.length === 10 && isoDate.test(value)

export interface SheetCell {
  value: string | number | boolean | Date
  format?: string
  fontWeight?: 'bold'
}

/**
 * Converts a value for a spreadsheet. Amounts can be added and dates sorted there; texts of digits such as the code
 * "0012" stay texts. Dates show the time in a time zone; the default is the local one.
 */
export const sheetCell = (value: unknown, timeZone?: string): SheetCell | null => {
  if (value === undefined || value === null || value === '') return null
  if (typeof value === 'number' || typeof value === 'boolean') return { value }
  const moment = asMoment(value)
  if (!moment) return { value: typeof value === 'object' ? JSON.stringify(value) : withoutMarks(String(value)) }
  if (isDay(value)) return { value: moment, format: 'yyyy/mm/dd' }
  return { value: new Date(moment.getTime() - offsetOfZone(timeZone, moment) * 60_000), format: 'yyyy/mm/dd hh:mm' }
}
