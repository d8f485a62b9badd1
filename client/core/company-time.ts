import { clockText, momentOn, onClock } from '@contract/time-zones'
import type { timeOfDay } from './helpers/time'
import { settingOf } from './stores/settings'

// If a day and a time belong together, as in a timetable, both are in the company's time zone, wherever the user is.

const timeZone = () => settingOf('general.app_timezone') as string | undefined

export const companyDay = (moment: Date | string = new Date()) => onClock(new Date(moment), timeZone()).day

/** The time on the company's clock as a local date, so that forms and texts can show it unchanged. */
export const companyTime = (moment?: Date | string | null) => {
  if (!moment) return undefined
  const { day, minutes } = onClock(new Date(moment), timeZone())
  return new Date(`${day}T${clockText(minutes)}`)
}

/** A time on the company's clock is sent as a moment of today. */
export const companyMoment = (time?: Partial<ReturnType<typeof timeOfDay>> | null) =>
  time?.hours === undefined
    ? undefined
    : momentOn(companyDay(), time.hours * 60 + (time.minutes ?? 0), timeZone()).toISOString()
