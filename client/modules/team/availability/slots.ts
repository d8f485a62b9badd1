import { slotMinutes } from '@contract/appointments'
import { timeOfDay } from '@/core/helpers/time'
import type { MemberAvailability } from '../store'

/** A time that is taken. */
export interface Period {
  starts_at: Date | string
  ends_at: Date | string
}

const minutesOf = (moment: string) => {
  const { hours, minutes } = timeOfDay(moment)
  return hours * 60 + minutes
}

/** When an appointment can begin on this date, range after range. */
export const slotsOn = (date: Date, ranges: Pick<MemberAvailability, 'week_day' | 'start' | 'end'>[]) =>
  ranges
    .filter(({ week_day, start, end }) => week_day === date.getDay() && start && end)
    .flatMap(({ start, end }) => {
      const slots: Date[] = []
      for (let at = minutesOf(start); at < minutesOf(end); at += slotMinutes)
        slots.push(new Date(new Date(date).setHours(0, at, 0, 0)))
      return slots
    })

export const isTaken = (slot: Date, taken: Period[]) =>
  taken.some(({ starts_at, ends_at }) => new Date(starts_at) <= slot && new Date(ends_at) > slot)
