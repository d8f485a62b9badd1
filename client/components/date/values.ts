import dayjs from 'dayjs'

/** False: the time on the wall counts, not the instant. */
export type UtcOption = boolean | 'preserve'

/** A text without a time is that day here, wherever "here" is. */
export const asDate = (value: unknown): Date | undefined => {
  if (value instanceof Date) return value
  return typeof value === 'string' && /\d/.test(value) && !isNaN(Date.parse(value)) ? dayjs(value).toDate() : undefined
}

/**
 * What a picker hands on: dates as ISO texts in the time of this place. Such a text names both the instant and the day
 * that was picked, so a field that keeps days only keeps the right one.
 */
export const pickedDate = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(pickedDate)
  return value instanceof Date ? dayjs(value).format('YYYY-MM-DD[T]HH:mm:ss.SSSZ') : value
}

/** How a chosen date is kept: an instant in UTC, or the wall clock written as if it were UTC. */
export const dateText = (date: Date, utc: UtcOption = true) =>
  utc === false ? dayjs(date).format('YYYY-MM-DD[T]HH:mm:ss.SSS[Z]') : date.toISOString()

/** The date that a picker shows for a kept value. */
export const shownDate = (value: unknown, utc: UtcOption = true): unknown => {
  if (Array.isArray(value)) return value.map(entry => shownDate(entry, utc))
  if (typeof value !== 'string') return value
  return asDate(utc === false ? value.replace(/Z$/, '') : value) ?? value
}
