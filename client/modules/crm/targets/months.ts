import dayjs from 'dayjs'

/** In the form that pickers use: January is 0. */
export interface Month {
  month: number
  year: number
}

export const monthOf = (date?: string | null): Month => {
  const day = dayjs(date ?? undefined)
  return { month: day.month(), year: day.year() }
}

/** The first moment of one month and the last moment of another, in UTC. */
export const monthBorders = (first: Month, last = first) => [
  new Date(Date.UTC(first.year, first.month)),
  new Date(Date.UTC(last.year, last.month + 1) - 1),
]

/** In the form "Sat Jun 01 2024 00:00:00 GMT+0000". */
const utcText = (date: Date) => date.toUTCString().replace(/^(\w+), (\d+) (\w+) (.*)$/, '$1 $3 $2 $4+0000')

export const monthRangeTexts = (range?: Month[] | null) =>
  range?.length ? monthBorders(range[0], range[1]).map(utcText) : undefined
