const minute = 60_000
const dayMinutes = 24 * 60

/**
 * Creating a formatter takes a hundred times as long as using it, and reports use it very often. So formatters are
 * kept.
 */
const clocks = new Map<string, Intl.DateTimeFormat>()
/** There are about 600 time zones, but their names can be written with any mixture of capital and small letters. */
const mostClocks = 100

const clockOf = (timeZone: string) => {
  const known = clocks.get(timeZone)
  if (known) return known
  const clock = new Intl.DateTimeFormat('en', { timeZone, timeZoneName: 'longOffset' })
  if (clocks.size === mostClocks) clocks.clear()
  clocks.set(timeZone, clock)
  return clock
}

/** The standard name of a time zone. Undefined if there is no such zone. */
export const timeZoneNamed = (name: string) => {
  try {
    return clockOf(name).resolvedOptions().timeZone
  } catch {
    return undefined
  }
}

/** Minutes since midnight in the form "09:30". */
export const clockText = (minutes: number) => new Date(minutes * minute).toISOString().slice(11, 16)

/** A time zone such as "+02:00", for a clock of which only the minutes behind UTC are known. */
export const zoneBehind = (minutes: number) => `${minutes > 0 ? '-' : '+'}${clockText(Math.abs(minutes))}`

/**
 * How many minutes the clocks of a time zone are behind UTC at a moment. The default is the local zone. Undefined for
 * an unknown zone.
 */
export const offsetOfZone = (timeZone?: string, at = new Date()) => {
  if (!timeZone) return at.getTimezoneOffset()
  try {
    const ahead = /^[+-]/.test(timeZone) ? timeZone : clockOf(timeZone).format(at)
    const [, sign, hours, minutes] = /([+-])(\d\d):(\d\d)/.exec(ahead) ?? []
    return (sign === '+' ? -1 : 1) * (Number(hours) * 60 + Number(minutes)) || 0
  } catch {
    return 0
  }
}

/** The day in a time zone at a moment, and the minutes since midnight on its clocks. */
export const onClock = (moment: Date, timeZone?: string) => {
  const shown = Math.floor(moment.getTime() / minute) - offsetOfZone(timeZone, moment)
  const minutes = ((shown % dayMinutes) + dayMinutes) % dayMinutes
  return { day: new Date((shown - minutes) * minute).toISOString().slice(0, 10), minutes }
}

/**
 * The moment at which the clocks of a time zone show this number of minutes since midnight. From 1440 on, the time is
 * on the next day. When clocks go back, an hour comes twice, and the first one is meant. When they go forward, a
 * skipped time means the moment after the change.
 */
export const momentOn = (day: string, minutes: number, timeZone?: string) => {
  const shown = Date.parse(day) + minutes * minute
  const behind = (moment: number) => offsetOfZone(timeZone, new Date(moment)) * minute
  const near = shown + behind(shown - dayMinutes * minute)
  const exact = shown + behind(near)
  return new Date(behind(exact) === behind(near) ? exact : near)
}
