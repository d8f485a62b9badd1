import { timeOfDay } from '@/core/helpers/time'

type Time = Partial<ReturnType<typeof timeOfDay>> | null | undefined

const minutesOf = (time: Time) => (time?.hours ?? 0) * 60 + (time?.minutes ?? 0)

/** The time between two times of a day, in the form "01:45". */
export const durationText = (start: Time, end: Time) => {
  const minutes = minutesOf(end) - minutesOf(start)
  const parts = [Math.floor(Math.abs(minutes) / 60), Math.abs(minutes) % 60]
  return (minutes < 0 ? '-' : '') + parts.map(part => String(part).padStart(2, '0')).join(':')
}
