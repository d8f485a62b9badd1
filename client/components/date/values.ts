import dayjs from 'dayjs'

/** False stores the time that the user sees, whatever his time zone. */
export type UtcOption = boolean | 'preserve'

/** A text without a time is that day in the local time zone. */
export const asDate = (value: unknown): Date | undefined => {
  if (value instanceof Date) return value
  return typeof value === 'string' && /\d/.test(value) && !isNaN(Date.parse(value)) ? dayjs(value).toDate() : undefined
}

/**
 * The value that a picker returns: dates as ISO texts with the local time. Such a text contains both the moment and the
 * chosen day, so a field that stores only days gets the right one.
 */
export const pickedDate = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(pickedDate)
  return value instanceof Date ? dayjs(value).format('YYYY-MM-DD[T]HH:mm:ss.SSSZ') : value
}

/** The text for storing a chosen date: a moment in UTC, or the local time written as if it were UTC. */
export const dateText = (date: Date, utc: UtcOption = true) =>
  utc === false ? dayjs(date).format('YYYY-MM-DD[T]HH:mm:ss.SSS[Z]') : date.toISOString()

/** The date that a picker shows for a stored value. */
export const shownDate = (value: unknown, utc: UtcOption = true): unknown => {
  if (Array.isArray(value)) return value.map(entry => shownDate(entry, utc))
  if (typeof value !== 'string') return value
  return asDate(utc === false ? value.replace(/Z$/, '') : value) ?? value
}
