import { momentOn, onClock } from './time-zones'

/** The length of an appointment with a member in minutes, and the distance between possible starts. */
export const slotMinutes = 30

/** How many months ahead it can be booked. */
export const bookableMonths = 3

/** How many addresses a visitor can invite. */
export const mostInvited = 10

export interface WeeklyRange {
  /** 0 is Sunday. */
  week_day: number
  /** Only the time of day counts in both. */
  start?: Date | string | null
  end?: Date | string | null
  /** The time zone of these times. The default is the local one. */
  time_zone?: string | null
}

const day = 24 * 60 * 60_000

/** All possible starts of an appointment between two moments, one range after the other. */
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
