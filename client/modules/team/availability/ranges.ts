import type { AnyRecord, Id } from '@/core/crud'
import { randomId } from '@/core/helpers/random'
import { ownTimeZone, timeOfDay } from '@/core/helpers/time'
import type { MemberAvailability } from '../store'

export interface DayTime {
  hours: number
  minutes: number
  seconds: number
}

/** A time of the week at which others can book a member, in local time. */
export interface DayRange {
  id: Id
  /** 0 is Sunday. */
  week_day: number
  start: DayTime
  end: DayTime | null
}

export const weekDays = [0, 1, 2, 3, 4, 5, 6]

export const newRange = (week_day: number): DayRange => ({
  id: randomId(),
  week_day,
  start: { hours: 0, minutes: 0, seconds: 0 },
  end: null,
})

export const readRange = ({ start, end, ...range }: MemberAvailability): DayRange => ({
  ...range,
  start: timeOfDay(start),
  end: end ? timeOfDay(end) : null,
})

/** The given time on today's date. The server reads only the time of day. */
const momentOf = (time: DayTime) => new Date(new Date().setHours(time.hours, time.minutes, 0, 0)).toISOString()

export const sentRange = ({ start, end, ...range }: DayRange): AnyRecord => ({
  ...range,
  start: momentOf(start),
  end: end && momentOf(end),
  time_zone: ownTimeZone(),
})

const secondsOf = ({ hours, minutes, seconds = 0 }: DayTime) => (hours * 60 + minutes) * 60 + seconds

/**
 * Whether a range has no length, or begins within another range of the same day. The second check compares only full
 * hours.
 */
export const isInvalid = ({ id, week_day, start, end }: DayRange, all: DayRange[]) =>
  !end ||
  secondsOf(end) <= secondsOf(start) ||
  all.some(
    other =>
      other.id !== id &&
      other.week_day === week_day &&
      (secondsOf(other.start) === secondsOf(start) ||
        (other.end !== null && other.start.hours < start.hours && other.end.hours > start.hours)),
  )
