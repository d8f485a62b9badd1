import dayjs, { type ConfigType } from 'dayjs'
import utc from 'dayjs/plugin/utc'

dayjs.extend(utc)

export const ownTimeZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone

/** In the local time zone. */
export const timeOfDay = (moment: Date | string) => {
  const date = new Date(moment)
  return { hours: date.getHours(), minutes: date.getMinutes(), seconds: date.getSeconds() }
}

export const utcTimeText = (moment: ConfigType) => dayjs.utc(moment).format('HH:mm:ss')

/** The time between two moments. "h", "m" and "s" in the pattern are replaced by hours, minutes and seconds. */
export const formatTimeBetween = (start: ConfigType, end: ConfigType, pattern = 'h:m:s') => {
  const seconds = Math.max(0, dayjs(end).diff(start, 'second'))
  const parts = { h: Math.floor(seconds / 3600), m: Math.floor((seconds % 3600) / 60), s: seconds % 60 }
  return pattern.replace(/[hms]/g, letter => String(parts[letter as keyof typeof parts]).padStart(2, '0'))
}
