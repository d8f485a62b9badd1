import { slotsBetween, type WeeklyRange } from '@contract/appointments'
import dayjs from 'dayjs'

/** A time that is taken. */
export interface Period {
  starts_at: Date | string
  ends_at: Date | string
}

/** The first and the last moment of a day in the user's time zone, as they are sent. */
export const periodOf = (date: Date) => ({
  starts_at: dayjs(date).startOf('day').toISOString(),
  ends_at: dayjs(date).endOf('day').toISOString(),
})

/** The times at which an appointment can begin on this date, range by range. */
export const slotsOn = (date: Date, ranges: WeeklyRange[]) =>
  slotsBetween(ranges, dayjs(date).startOf('day').toDate(), dayjs(date).endOf('day').toDate())

/** The week days of the ranges in the user's time zone, which may differ from those of the member. */
export const bookableDays = (ranges: WeeklyRange[]) => {
  const inTwoWeeks = dayjs().add(2, 'week').toDate()
  return ranges.flatMap(range => {
    const days = slotsBetween([range], new Date(), inTwoWeeks).map(slot => slot.getDay())
    return days.length ? days : [range.week_day]
  })
}

export const isTaken = (slot: Date, taken: Period[]) =>
  taken.some(({ starts_at, ends_at }) => new Date(starts_at) <= slot && new Date(ends_at) > slot)
