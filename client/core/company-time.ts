import { clockText, momentOn, onClock } from '@contract/time-zones'
import type { timeOfDay } from './helpers/time'
import { settingOf } from './stores/settings'

// Where a day and a time of it belong together, as in a timetable, both are the company's, wherever one looks at them.

const timeZone = () => settingOf('general.app_timezone') as string | undefined

export const companyDay = (moment: Date | string = new Date()) => onClock(new Date(moment), timeZone()).day

/** What the company's clock shows at a moment, as a date of this place, which forms and texts show as it is. */
export const companyTime = (moment?: Date | string | null) => {
  if (!moment) return undefined
  const { day, minutes } = onClock(new Date(moment), timeZone())
  return new Date(`${day}T${clockText(minutes)}`)
}

/** A time of the company's day travels as a moment of today. */
export const companyMoment = (time?: Partial<ReturnType<typeof timeOfDay>> | null) =>
  time?.hours === undefined
    ? undefined
    : momentOn(companyDay(), time.hours * 60 + (time.minutes ?? 0), timeZone()).toISOString()
