import dayjs from 'dayjs'
import { locale } from '@/core/i18n'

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

/** The calendar gives a month, a year, a time or a week in a form of its own. A typed one gets the same. */
const picked = {
  month: (date: Date) => ({ month: date.getMonth(), year: date.getFullYear() }),
  year: (date: Date) => date.getFullYear(),
  time: (date: Date) => ({ hours: date.getHours(), minutes: date.getMinutes(), seconds: 0 }),
  week: (date: Date) => {
    const day = dayjs(date).locale(locale.value)
    return [day.startOf('week').toDate(), day.endOf('week').toDate()]
  },
}
export type DatePicker = keyof typeof picked

export const asPicked = (typed: Date | Date[], picker?: DatePicker): unknown => {
  if (!picker) return typed
  const one = (date: Date): unknown => picked[picker](date)
  return Array.isArray(typed) ? typed.map(one) : one(typed)
}

/** What a field shows of a date: neither the seconds, nor more than its picker lets people choose. */
const visible = (date: unknown, picker?: DatePicker, withTime?: boolean): unknown => {
  if (Array.isArray(date)) return date.map(one => visible(one, picker, withTime))
  if (date instanceof Date)
    return picker && picker !== 'week'
      ? visible(asPicked(date, picker))
      : dayjs(date).format(withTime ? 'YYYY-MM-DD HH:mm' : 'YYYY-MM-DD')
  if (!date || typeof date !== 'object') return date ?? null
  const { year, month, hours, minutes } = date as Record<string, number>
  return [year, month, hours, minutes]
}

/** Whether somebody who sees the one date would see no difference in the other. */
export const looksLike = (one: unknown, other: unknown, picker?: DatePicker, withTime?: boolean) =>
  JSON.stringify(visible(one, picker, withTime)) === JSON.stringify(visible(other, picker, withTime))
