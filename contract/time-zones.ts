const minute = 60_000
const dayMinutes = 24 * 60

/** Making a clock takes a hundred times as long as reading it, and reports read one again and again. */
let latest: { timeZone?: string; clock?: Intl.DateTimeFormat } = {}

const clockOf = (timeZone: string) => {
  if (latest.timeZone !== timeZone)
    latest = { timeZone, clock: new Intl.DateTimeFormat('en', { timeZone, timeZoneName: 'longOffset' }) }
  return latest.clock!
}

/** Minutes that the clocks of a time zone, by default those here, are behind UTC at a moment; none for a zone that is not known. */
export const offsetOfZone = (timeZone?: string, at = new Date()) => {
  if (!timeZone) return at.getTimezoneOffset()
  try {
    const [, sign, hours, minutes] = /GMT([+-])(\d\d):(\d\d)/.exec(clockOf(timeZone).format(at)) ?? []
    return (sign === '+' ? -1 : 1) * (Number(hours) * 60 + Number(minutes)) || 0
  } catch {
    return 0
  }
}

export const isTimeZone = (timeZone: string) => {
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone }))
  } catch {
    return false
  }
}

/** The day that a time zone has at a moment, and the minutes since midnight that its clocks show. */
export const onClock = (moment: Date, timeZone?: string) => {
  const shown = Math.floor(moment.getTime() / minute) - offsetOfZone(timeZone, moment)
  const minutes = ((shown % dayMinutes) + dayMinutes) % dayMinutes
  return { day: new Date((shown - minutes) * minute).toISOString().slice(0, 10), minutes }
}

/**
 * The moment at which the clocks of a time zone show so many minutes since midnight of a day; from 1440 on they are the
 * next day's. Of an hour that they show twice it is the first one, and one that they skip begins when they have skipped it.
 */
export const momentOn = (day: string, minutes: number, timeZone?: string) => {
  const shown = Date.parse(day) + minutes * minute
  const behind = (moment: number) => offsetOfZone(timeZone, new Date(moment)) * minute
  const near = shown + behind(shown - dayMinutes * minute)
  const exact = shown + behind(near)
  return new Date(behind(exact) === behind(near) ? exact : near)
}
