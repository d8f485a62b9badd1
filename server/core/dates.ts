import { sql, type SQLWrapper } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import type { Context } from './context'
import { asDate } from './query'

/** Whoever asks, by the clock on his wall. */
type Caller = Pick<Context, 'timezoneOffset'>

const minute = 60_000
const hour = 60 * minute
const day = 24 * hour

export const now = ({ backdated }: Pick<Context, 'backdated'>) => backdated ?? new Date()

/** The day on the caller's calendar. */
export const today = (context: Caller & Pick<Context, 'backdated'>) =>
  new Date(now(context).getTime() - context.timezoneOffset * minute).toISOString().slice(0, 10)

const writtenDay = (value: unknown) =>
  typeof value === 'string' ? /^\d{4}-\d\d-\d\d(?!.*Z$)/.exec(value)?.[0] : undefined

/** Some forms write the month first: 04/03/2026 is the third of April. */
const yearFirst = (value: unknown) =>
  typeof value === 'string'
    ? value.replace(
        /^(\d\d?)\/(\d\d?)\/(\d{4})(?!\d)/,
        (_, month, day, year) => `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`,
      )
    : value

/** The day that a value names: the one that is written, or that of a moment in UTC where the caller is. */
export const asDay = (given: unknown, { timezoneOffset }: Caller) => {
  const value = yearFirst(given)
  const moment = asDate(value)
  if (!moment) return undefined
  const written = writtenDay(value)
  if (written) return asDate(written)?.toISOString().startsWith(written) ? written : undefined
  const local = moment.getTime() - timezoneOffset * minute
  // In the other half of the year clocks may go otherwise, and days then begin and end an hour off.
  const time = ((local % day) + day) % day
  const shift = time === day - hour ? hour : time === hour - 1 ? -hour : 0
  return new Date(local + shift).toISOString().slice(0, 10)
}

/** The moment that a value names; a day without a time begins, or ends, where the caller is. */
export const asBorder = (given: unknown, { timezoneOffset }: Caller, end: boolean) => {
  const value = yearFirst(given)
  const moment = asDate(value)
  if (!moment || writtenDay(value) !== value) return moment
  return new Date(moment.getTime() + timezoneOffset * minute + (end ? day - 1 : 0))
}

/** What was planned for before has had its day. */
export const startOfToday = (context: Caller & Pick<Context, 'backdated'>) => asBorder(today(context), context, false)!

/**
 * A moment to be kept. Of a day without a time it is one that lies on that day where the caller is, also in the other half
 * of the year, when clocks may go an hour otherwise: midnight in UTC, or west of there an hour after the caller's own.
 */
export const asMoment = (given: unknown, { timezoneOffset }: Caller) => {
  const value = yearFirst(given)
  const moment = asDate(value)
  if (!moment || writtenDay(value) !== value || timezoneOffset <= 0) return moment
  return new Date(moment.getTime() + timezoneOffset * minute + hour)
}

/** A moment by the caller's clock; a day is the same everywhere. */
export const localTime = ({ timezoneOffset }: Caller, column: SQLWrapper) =>
  (column as PgColumn).columnType === 'PgDateString'
    ? sql`${column}::timestamp`
    : sql`(${column} at time zone interval '${sql.raw(String(-timezoneOffset))} minutes')`

/** The moment at which a day has ended where the caller is. */
export const endOfDay = ({ timezoneOffset }: Caller, day: SQLWrapper) =>
  sql`((${day} + 1 + make_interval(mins => ${timezoneOffset}::int)) at time zone 'UTC')`
