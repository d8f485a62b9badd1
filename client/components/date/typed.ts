import { westernDigits } from '@contract/values'

type Kind = 'month' | 'week' | 'year' | 'time'

const day = [
  /^(?<year>\d{4})\D(?<month>\d{1,2})\D(?<day>\d{1,2})$/,
  /^(?<day>\d{1,2})\D(?<month>\d{1,2})\D(?<year>\d{4})$/,
  /^(?<year>\d{4})(?<month>\d{2})(?<day>\d{2})$/,
]
/** The accepted forms of typed dates, by what the field asks for. */
const forms: Partial<Record<Kind, RegExp[]>> = {
  month: [/^(?<year>\d{4})\D(?<month>\d{1,2})$/, /^(?<month>\d{1,2})\D(?<year>\d{4})$/],
  year: [/^(?<year>\d{4})$/],
}
const clock = /(\d{1,2}):(\d{2})\s*(am|pm|ص|م)?$/i

/** Reads a typed date, time, or both. Null while it is incomplete. */
export const readTyped = (typed: string, kind?: Kind): Date | null => {
  const text = westernDigits(typed).trim()
  const date = new Date()
  const time = clock.exec(text)
  if (time) {
    const [hours, minutes, half] = [Number(time[1]), Number(time[2]), time[3]?.toLowerCase()]
    if (hours > (half ? 12 : 23) || minutes > 59) return null
    date.setHours(half ? (hours % 12) + (['pm', 'م'].includes(half) ? 12 : 0) : hours, minutes, 0, 0)
  }
  if (kind === 'time') return time?.index === 0 ? date : null
  const written = text.slice(0, time?.index).trim()
  const found = ((kind && forms[kind]) ?? day).map(form => form.exec(written)?.groups).find(Boolean)
  if (!found) return null
  const [ofYear, month, ofMonth] = [found.year, found.month ?? 1, found.day ?? 1].map(Number)
  date.setFullYear(ofYear, month - 1, ofMonth)
  // Refuses dates that do not exist, such as 31 February.
  return date.getMonth() === month - 1 && date.getDate() === ofMonth ? date : null
}
