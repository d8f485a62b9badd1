import { offsetOfZone } from './time-zones'

/** How long an appointment with a member takes, and how far apart they can begin. */
export const slotMinutes = 30

/** How far ahead one can be booked. */
export const bookableMonths = 3

/** Addresses that a visitor can have invited. */
export const mostInvited = 10

export interface WeeklyRange {
  /** 0 is Sunday. */
  week_day: number
  /** Of both moments only the time of day counts. */
  start?: Date | string | null
  end?: Date | string | null
  /** Whose calendar and clocks these go by; by default those here. */
  time_zone?: string | null
}

const minute = 60_000
const day = 24 * 60

/** When an appointment can begin from one moment to another, range after range. */
export const slotsBetween = (ranges: WeeklyRange[], from: Date, to: Date) =>
  ranges.flatMap(({ week_day, start, end, time_zone }) => {
    if (!start || !end) return []
    const behind = (minutes: number) => offsetOfZone(time_zone ?? undefined, new Date(minutes * minute))
    /** Minutes since 1970, by the member's clock. */
    const onClock = (moment: Date | string) => {
      const minutes = Math.floor(new Date(moment).getTime() / minute)
      return minutes - behind(minutes)
    }
    const momentOf = (minutes: number) => new Date((minutes + behind(minutes + behind(minutes))) * minute)

    const [opens, closes, last] = [onClock(start) % day, onClock(end) % day, onClock(to)]
    const slots: Date[] = []
    for (let midnight = Math.floor(onClock(from) / day) * day; midnight <= last; midnight += day)
      if (new Date(midnight * minute).getUTCDay() === week_day)
        for (let at = opens; at < closes; at += slotMinutes) slots.push(momentOf(midnight + at))
    return slots.filter(slot => slot >= from && slot <= to)
  })
