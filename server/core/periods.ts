import type { Context } from './context'
import { asDay } from './dates'
import { asDate, asList, asNumber, asObject } from './query'

type Caller = Pick<Context, 'timeZone'>

/** The first and the last day, as ISO texts. */
export type Days = [first: string, last: string]

const wholeBetween = (value: unknown, least: number, most: number) => {
  const number = typeof value === 'object' ? undefined : asNumber(value)
  return number !== undefined && Number.isInteger(number) && number >= least && number <= most ? number : undefined
}

const asYear = (value: unknown) => wholeBetween(value, 1000, 9999)

/** `first` counts from 0 for January. */
const months = (year: number, first: number, count: number) =>
  [Date.UTC(year, first, 1), Date.UTC(year, first + count, 0)].map(time =>
    new Date(time).toISOString().slice(0, 10),
  ) as Days

const monthOfPair = (value: unknown) => {
  const pair = asObject(value)
  const [year, month] = [asYear(pair.year), wholeBetween(pair.month, 0, 11)]
  return year && month !== undefined ? months(year, month, 1) : undefined
}

/** A month in any form: a picker's `month` (from 0) and `year`, "2026-03", or any day or moment in it. */
export const asMonth = (value: unknown, caller: Caller): Days | undefined => {
  if (typeof value !== 'string' || value.startsWith('{')) return monthOfPair(value)
  const day = /^\d{4}-\d\d$/.test(value) ? value : /\D/.test(value) ? asDay(value, caller) : undefined
  return day ? monthOfPair({ year: day.slice(0, 4), month: Number(day.slice(5, 7)) - 1 }) : undefined
}

/**
 * If a range begins or ends with the first or last second of a month in UTC, that month is meant, wherever the caller
 * is.
 */
const monthOfBorder = (border: unknown, caller: Caller) => {
  const time = typeof border === 'string' ? asDate(border)?.getTime() : undefined
  const utcMonth = (shift: number) => new Date(time! + shift).getUTCMonth()
  const atTurn = time !== undefined && utcMonth(-1) !== utcMonth(1000)
  return asMonth(border, atTurn ? { timeZone: 'UTC' } : caller)
}

/** A range as whole months, in whatever form its ends were sent. */
export const asMonths = (range: unknown, caller: Caller): Days | undefined => {
  const [first, last = first] = asList(range).map(border => monthOfBorder(border, caller))
  return first && last && [first[0], last[1]]
}

export const daysOfYear = (year: number) => months(year, 0, 12)

/**
 * Leaves a range of days or moments as it is. A range of months goes from the start of the first to the end of the
 * last.
 */
export const asRange = (value: unknown) => asList(value).map((border, index) => monthOfPair(border)?.[index] ?? border)

/** The first and last moment that a report is asked for. If the query names several periods, the narrowest counts. */
export const askedPeriod = (context: Pick<Context, 'query' | 'timeZone'>): unknown[] => {
  const { query } = context
  const day = asDay(query.date, context)
  if (day) return [day, day]
  const range = asRange(query.date_range)
  if (range.length) return range
  const month = asMonth(query.month ?? query.date_month, context)
  if (month) return month

  const year = asYear(query.year ?? query.date_year)
  const quarter = wholeBetween(query.quarter, 1, 4)
  if (year) return quarter ? months(year, (quarter - 1) * 3, 3) : daysOfYear(year)
  const years = [query.start_year, query.end_year].flatMap(value => asYear(value) ?? [])
  return years.length ? [daysOfYear(Math.min(...years))[0], daysOfYear(Math.max(...years))[1]] : []
}
