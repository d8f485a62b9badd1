import { momentOn, offsetOfZone, onClock } from '@contract/time-zones'
import { westernDigits } from '@contract/values'
import { sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import type { Context } from './context'
import { provided } from './provided'
import { asDate } from './query'

/** The caller and the time zone of his clock. */
type Caller = Pick<Context, 'timeZone' | 'daysFirst'>

const minute = 60_000
const day = 24 * 60 * minute
const dayMinutes = 24 * 60

/** The name of the company's time zone, as "Africa/Cairo". */
export const companyTimeZone = provided<(context: Pick<Context, 'db'>) => Promise<string>>('the time zone of a company')

export const now = ({ backdated }: Pick<Context, 'backdated'>) => backdated ?? new Date()

/** Today's date on the caller's calendar. */
export const today = (context: Caller & Pick<Context, 'backdated'>) => onClock(now(context), context.timeZone).day

/**
 * The value of a `noon` column for a day: the given one, the caller's today, or the company's day at a given moment.
 */
export const noonOf = async (
  context: Parameters<typeof today>[0] & Pick<Context, 'db'>,
  day: string | Date = today(context),
) => {
  const timeZone = await companyTimeZone()(context)
  return momentOn(day instanceof Date ? onClock(day, timeZone).day : day, dayMinutes / 2, timeZone)
}

const writtenDay = (value: unknown) =>
  typeof value === 'string' ? /^\d{4}-\d\d-\d\d(?!.*Z$)/.exec(value)?.[0] : undefined

const twoDigits = (part: string) => part.padStart(2, '0')
const wholeYear = (year: string) => (year.length === 4 ? year : `${Number(year) < 50 ? 20 : 19}${year}`)

/**
 * Texts begin with the year, as "2026/04/03", or with the month, as some forms send them: there 04/03/2026 is the third
 * of April. In spreadsheets people write the day first, so there it is the fourth of March.
 */
const yearFirst = (given: unknown, { daysFirst }: Caller) => {
  if (typeof given !== 'string') return given
  const value = westernDigits(given)
  const found = /^(\d{4})[/.](\d\d?)[/.](\d\d?)(?!\d)/.exec(value)
  if (found) return `${found[1]}-${twoDigits(found[2])}-${twoDigits(found[3])}${value.slice(found[0].length)}`
  const end = (daysFirst ? /^(\d\d?)[/.-](\d\d?)[/.-](\d{4}|\d\d)(?!\d)/ : /^(\d\d?)\/(\d\d?)\/(\d{4})(?!\d)/).exec(
    value,
  )
  if (!end) return value
  const [month, day] = daysFirst ? [end[2], end[1]] : [end[1], end[2]]
  return `${wholeYear(end[3])}-${twoDigits(month)}-${twoDigits(day)}${value.slice(end[0].length)}`
}

/** A text without a time zone is a time on the caller's clock. */
const momentOf = (value: unknown, { timeZone }: Caller) => {
  const moment = asDate(value)
  if (!moment || typeof value !== 'string' || /([a-z]|[+-]\d\d:?\d\d|\))$/i.test(value.replace(/ ?[ap]m$/i, '')))
    return moment
  const shown = asDate(`${value.replace('T', ' ')} UTC`)
  if (!shown) return moment
  const { day, minutes } = onClock(shown, 'UTC')
  return new Date(momentOn(day, minutes, timeZone).getTime() + (shown.getTime() % minute))
}

/** The day that a value means: the written day, or for a moment the day on the caller's calendar. */
export const asDay = (given: unknown, caller: Caller) => {
  const value = yearFirst(given, caller)
  const moment = momentOf(value, caller)
  if (!moment) return undefined
  const written = writtenDay(value)
  if (written) return asDate(written)?.toISOString().startsWith(written) ? written : undefined
  return onClock(moment, caller.timeZone).day
}

/** The moment that a value means. A day without a time becomes its first or last moment on the caller's clock. */
export const asBorder = (given: unknown, caller: Caller, end: boolean) => {
  const value = yearFirst(given, caller)
  const moment = momentOf(value, caller)
  if (!moment || typeof value !== 'string' || writtenDay(value) !== value) return moment
  return end ? new Date(momentOn(value, dayMinutes, caller.timeZone).getTime() - 1) : moment
}

/** Whatever was planned for before this moment is overdue. */
export const startOfToday = (context: Caller & Pick<Context, 'backdated'>) => asBorder(today(context), context, false)!

/** A moment as it is stored. */
export const asMoment = (given: unknown, caller: Caller) => asBorder(given, caller, false)

interface Clock {
  /** When the clocks of a zone have changed or will change. */
  changes: number[]
  /** How many minutes they are ahead of UTC before the first change and after each one. */
  ahead: number[]
}

const clocks = new Map<string, Clock>()
const [firstYear, yearsToCome] = [2000, 10]

const clockOf = (timeZone: string) => {
  const known = clocks.get(timeZone)
  if (known) return known
  const aheadAt = (time: number) => -offsetOfZone(timeZone, new Date(time))
  const begin = Date.UTC(firstYear, 0)
  const end = Date.now() + yearsToCome * 365 * day
  const clock: Clock = { changes: [], ahead: [aheadAt(begin)] }
  for (let time = begin; time < end; time += 7 * day) {
    let [before, after] = [time, time + 7 * day]
    const ahead = aheadAt(after)
    if (ahead === clock.ahead.at(-1)) continue
    while (after - before > minute) {
      const middle = Math.floor((before + after) / 2 / minute) * minute
      if (aheadAt(middle) === ahead) after = middle
      else before = middle
    }
    clock.changes.push(after)
    clock.ahead.push(ahead)
  }
  clocks.set(timeZone, clock)
  return clock
}

const interval = (minutes: number) => `${minutes} minutes`

/**
 * The time zone in the form that SQL needs, for a moment or for a time shown on the clocks there. Using the zone's name
 * would take twice as long, which reports would feel, and some database servers lack some names.
 */
const zoneAt = (timeZone: string, time: SQLWrapper, shown = false): SQL => {
  const { changes, ahead } = clockOf(timeZone)
  if (!changes.length) return sql.raw(`interval '${interval(ahead[0])}'`)
  // When clocks go back, an hour comes twice: the first one is meant. When they go forward, a skipped hour is read by
  // the old time.
  const moments = changes.map((change, index) =>
    new Date(change + (shown ? Math.max(ahead[index], ahead[index + 1]) * minute : 0)).toISOString(),
  )
  const borders = sql.raw(`'{${moments}}'::${shown ? 'timestamp' : 'timestamptz'}[]`)
  return sql`(${sql.raw(`'{${ahead.map(interval)}}'::interval[]`)})[width_bucket(${time}, ${borders}) + 1]`
}

/** A moment on the caller's clock. A day is the same everywhere. */
export const localTime = ({ timeZone }: Caller, column: SQLWrapper) =>
  (column as PgColumn).columnType === 'PgDateString'
    ? sql`${column}::timestamp`
    : sql`(${column} at time zone ${zoneAt(timeZone, column)})`

/** The moment at which a day ends on the caller's clock. */
export const endOfDay = ({ timeZone }: Caller, day: SQLWrapper) => {
  const midnight = sql`(${day} + 1)::timestamp`
  return sql`(${midnight} at time zone ${zoneAt(timeZone, midnight, true)})`
}

/** The same day in a later month, or the last day if that month is shorter. */
export const dayAfter = (day: string, months: number) => {
  const later = new Date(day)
  later.setUTCMonth(later.getUTCMonth() + months)
  if (later.getUTCDate() !== new Date(day).getUTCDate()) later.setUTCDate(0)
  return later.toISOString().slice(0, 10)
}
