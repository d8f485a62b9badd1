import { momentOn, onClock } from './time-zones'

// Works out when somebody was at work, and how much of that was too late, too early, or overtime.

const minute = 60_000
const dayMinutes = 24 * 60

/** The next day by default. A negative number gives an earlier day. */
export const dayBeside = (day: string, days: number) =>
  new Date(Date.parse(day) + days * dayMinutes * minute).toISOString().slice(0, 10)

/**
 * A daily shift, in minutes since midnight on the company's clock. If it ends at or before its start, it ends on the
 * next day.
 */
interface ShiftTimes {
  starts: number
  ends: number
}

/** A shift on one particular day. */
interface Occurrence {
  /** The day on which it begins. */
  day: string
  starts_at: Date
  ends_at: Date
}

export const occurrenceOn = ({ starts, ends }: ShiftTimes, day: string, timeZone: string): Occurrence => ({
  day,
  starts_at: momentOn(day, starts, timeZone),
  ends_at: momentOn(day, ends > starts ? ends : ends + dayMinutes, timeZone),
})

/** How far a moment is before or after an occurrence, in milliseconds. 0 if it is within. */
export const distanceTo = ({ starts_at, ends_at }: Occurrence, moment: Date) =>
  Math.max(0, starts_at.getTime() - moment.getTime(), moment.getTime() - ends_at.getTime())

const hour = 60 * minute
/** Who comes this long before a shift begins comes for that shift, also while the one before still runs. */
const comesEarly = 2 * hour
/** How long after his shift somebody can still check out. */
const staysLonger = 10 * hour

/** The occurrence for which somebody comes at a moment: one that is about to begin or runs, or else the nearest one. */
export const occurrenceFor = (hoursOn: (day: string) => ShiftTimes, moment: Date, timeZone: string) => {
  const { day: today } = onClock(moment, timeZone)
  const near = [-1, 0, 1].map(days => dayBeside(today, days)).map(day => occurrenceOn(hoursOn(day), day, timeZone))
  const before = ({ starts_at }: Occurrence) => starts_at.getTime() - moment.getTime()
  return (
    near.find(occurrence => before(occurrence) > 0 && before(occurrence) <= comesEarly) ??
    near.reduce((best, other) => (distanceTo(other, moment) <= distanceTo(best, moment) ? other : best))
  )
}

/** The whole minutes between two moments. 0 if the second is not later. */
export const minutesBetween = (from: Date, to: Date) =>
  Math.max(0, Math.floor((to.getTime() - from.getTime()) / minute))

interface Presence {
  checkin_at: Date
  checkout_at: Date | null
  shift_starts_at: Date | null
  shift_ends_at: Date | null
}

/**
 * Until when somebody who does not check out counts as at work. After that, the attendance is treated as forgotten: ten
 * hours after his shift, but before he comes for the next one. Between shifts of a whole day there is nothing.
 */
export const openUntil = ({ checkin_at, shift_starts_at, shift_ends_at }: Presence) => {
  if (!shift_starts_at || !shift_ends_at) return new Date(checkin_at.getTime() + 24 * hour)
  const free = shift_starts_at.getTime() + 24 * hour - shift_ends_at.getTime()
  const longest = free > 2 * comesEarly ? Math.min(staysLonger, free - comesEarly) : staysLonger
  return new Date(Math.max(checkin_at.getTime(), shift_ends_at.getTime()) + longest)
}

/**
 * Whether somebody is still checked in after his shift. `limit` is the number of minutes that he may take to check out
 * before it counts as forgotten.
 */
export const checkoutOverdue = (
  { checkout_at, shift_ends_at }: { checkout_at: Date | string | null; shift_ends_at: Date | string | null },
  now: Date,
  limit?: unknown,
) =>
  !checkout_at &&
  shift_ends_at !== null &&
  new Date(shift_ends_at).getTime() + (Number(limit) || 0) * minute < now.getTime()

interface Circumstances {
  /**
   * Whether it is the first attendance of the shift on that day. Somebody who returns from a break is neither late nor
   * early.
   */
  isFirst: boolean
  isHoliday: boolean
  isDayOff: boolean
}

/** Compares an attendance with its shift. Work on a holiday is paid as such, so none of it counts as overtime. */
export const attendanceMinutes = (
  { checkin_at, checkout_at, shift_starts_at, shift_ends_at }: Presence,
  { isFirst, isHoliday, isDayOff }: Circumstances,
) => {
  const starts = isFirst ? shift_starts_at : null
  const ends = checkout_at && shift_ends_at
  const overtimeFrom = ends && (checkin_at > ends ? checkin_at : ends)
  return {
    checkin_delay_minutes: starts && !isHoliday && !isDayOff ? minutesBetween(starts, checkin_at) : 0,
    checkin_early_minutes: starts ? minutesBetween(checkin_at, starts) : 0,
    checkout_early_minutes: ends ? minutesBetween(checkout_at, ends) : 0,
    checkout_delay_minutes: overtimeFrom && !isHoliday ? minutesBetween(overtimeFrom, checkout_at!) : 0,
  }
}

export interface DelaySlice {
  id: number
  minutes_from: number
  minutes_to: number
  entries: { repeats: number | null; amount: number | null }[]
}

interface DelayPenalty {
  slice_id: number
  /** The number of this lateness among those of the month in the same slice. */
  repeats: number
  /** The number of days whose pay is deducted. */
  days: number
}

export interface Lateness {
  minutes: number
  /** The slices of its day. */
  slices: readonly DelaySlice[]
}

/**
 * The penalty for each lateness of a month, the oldest first. There is none outside all slices, or before the first
 * step.
 */
export const delayPenalties = (delays: readonly Lateness[]) => {
  const repeated = new Map<number, number>()
  return delays.map(({ minutes, slices }): DelayPenalty | undefined => {
    const slice = slices
      .filter(({ minutes_from, minutes_to }) => minutes >= minutes_from && minutes <= minutes_to)
      .reduce<DelaySlice | undefined>(
        (highest, other) => (highest && highest.minutes_from >= other.minutes_from ? highest : other),
        undefined,
      )
    if (!slice) return undefined
    const repeats = (repeated.get(slice.id) ?? 0) + 1
    repeated.set(slice.id, repeats)
    const step = slice.entries
      .filter(entry => (entry.repeats ?? 0) <= repeats)
      .reduce<DelaySlice['entries'][number] | undefined>(
        (highest, other) => (highest && (highest.repeats ?? 0) > (other.repeats ?? 0) ? highest : other),
        undefined,
      )
    return step && { slice_id: slice.id, repeats, days: step.amount ?? 0 }
  })
}

export const absenceTypes = ['paid_vacation', 'unpermissioned_absence'] as const
export const vacationTypes = ['casual', 'ordinary', 'sickness'] as const
export type VacationType = (typeof vacationTypes)[number]

/** The number of days from the first to the last, counting both. */
export const daysBetween = (first: string, last: string) => {
  const days: string[] = []
  // Compares numbers, because as a text a day after the year 9999 would come before all others.
  for (let at = Date.parse(first); at <= Date.parse(last); at += dayMinutes * minute)
    days.push(new Date(at).toISOString().slice(0, 10))
  return days
}

/** The first and last day of a period, as "2026-03-15". */
export interface DaySpan {
  first: string
  last: string
}

export const isWithin = (spans: readonly DaySpan[], day: string) =>
  spans.some(({ first, last }) => first <= day && day <= last)

/** Weekdays are numbers from "0" for Sunday. */
export const isWeekendDay = (weekend: readonly (string | number)[], day: string) =>
  weekend.some(weekDay => Number(weekDay) === new Date(day).getUTCDay())

/** What remains of an allowance after this leave and the earlier ones. It can be below zero. */
export const remainingVacationDays = (allowance: unknown, previous: number | null, total: number) =>
  (Number(allowance) || 0) - (previous ?? 0) - total
