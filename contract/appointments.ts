import { momentOn, onClock } from './time-zones'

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

const day = 24 * 60 * 60_000

/** When an appointment can begin from one moment to another, range after range. */
export const slotsBetween = (ranges: WeeklyRange[], from: Date, to: Date) =>
  ranges.flatMap(({ week_day, start, end, time_zone }) => {
    if (!start || !end) return []
    const zone = time_zone ?? undefined
    const [opens, closes] = [start, end].map(moment => onClock(new Date(moment), zone).minutes)
    const [first, last] = [from, to].map(moment => Date.parse(onClock(moment, zone).day))

    const slots: Date[] = []
    for (let midnight = first; midnight <= last; midnight += day)
      if (new Date(midnight).getUTCDay() === week_day)
        for (let at = opens; at < closes; at += slotMinutes)
          slots.push(momentOn(new Date(midnight).toISOString().slice(0, 10), at, zone))
    return slots.filter(slot => slot >= from && slot <= to)
  })
