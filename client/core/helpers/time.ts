import dayjs, { type ConfigType } from 'dayjs'
import utc from 'dayjs/plugin/utc'

dayjs.extend(utc)

/** In local time. */
export const timeOfDay = (moment: Date | string) => {
  const date = new Date(moment)
  return { hours: date.getHours(), minutes: date.getMinutes(), seconds: date.getSeconds() }
}

/** A time of day travels as a moment of today. */
export const momentOfTime = (time?: Partial<ReturnType<typeof timeOfDay>> | null) =>
  time?.hours === undefined
    ? undefined
    : dayjs()
        .startOf('day')
        .hour(time.hours)
        .minute(time.minutes ?? 0)
        .toISOString()

export const utcTimeText = (moment: ConfigType) => dayjs.utc(moment).format('HH:mm:ss')

/** The span between two moments; the pattern's "h", "m" and "s" stand for its hours, minutes and seconds. */
export const formatTimeBetween = (start: ConfigType, end: ConfigType, pattern = 'h:m:s') => {
  const seconds = Math.max(0, dayjs(end).diff(start, 'second'))
  const parts = { h: Math.floor(seconds / 3600), m: Math.floor((seconds % 3600) / 60), s: seconds % 60 }
  return pattern.replace(/[hms]/g, letter => String(parts[letter as keyof typeof parts]).padStart(2, '0'))
}
