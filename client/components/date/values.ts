import dayjs from 'dayjs'

/** False: the time on the wall counts, not the instant. */
export type UtcOption = boolean | 'preserve'

export const asDate = (value: unknown): Date | undefined => {
  if (value instanceof Date) return value
  return typeof value === 'string' && /\d/.test(value) && !isNaN(Date.parse(value)) ? new Date(value) : undefined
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
