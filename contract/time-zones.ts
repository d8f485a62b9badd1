const minute = 60_000
const dayMinutes = 24 * 60

/** Making a clock takes a hundred times as long as reading it, and reports read one again and again. */
const clocks = new Map<string, Intl.DateTimeFormat>()
/** There are some 600 zones, but a name can be written in any mixture of large and small letters. */
const mostClocks = 100

const clockOf = (timeZone: string) => {
  const known = clocks.get(timeZone)
  if (known) return known
  const clock = new Intl.DateTimeFormat('en', { timeZone, timeZoneName: 'longOffset' })
  if (clocks.size === mostClocks) clocks.clear()
  clocks.set(timeZone, clock)
  return clock
}

/** The name under which a time zone is known everywhere; nothing for what is none. */
export const timeZoneNamed = (name: string) => {
  try {
    return clockOf(name).resolvedOptions().timeZone
  } catch {
    return undefined
  }
}

/** Minutes since midnight as "09:30". */
export const clockText = (minutes: number) => new Date(minutes * minute).toISOString().slice(11, 16)

/** The zone of a clock of which no more is known than how many minutes it is behind UTC, as "+02:00". */
export const zoneBehind = (minutes: number) => `${minutes > 0 ? '-' : '+'}${clockText(Math.abs(minutes))}`

/** Minutes that the clocks of a time zone, by default those here, are behind UTC at a moment; none for a zone that is not known. */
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
