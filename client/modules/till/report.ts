import { sumOf } from '@contract/values'
import dayjs, { type Dayjs } from 'dayjs'
import { locale } from '@/core/i18n'

/** Enough to show each day of a month. */
const mostSpans = 31

/** The units, and how a moment is written in each of them. */
const units = { year: 'YYYY', day: 'YYYY/MM/DD', hour: 'h A' } as const

const unitOf = (start: Dayjs, end: Dayjs) =>
  end.diff(start, 'year', true) > 2 ? 'year' : end.diff(start, 'day', true) > 1 ? 'day' : 'hour'

/**
 * The moments between which sales are added up: the start of the range, and the end of each hour, day or year. The sum
 * of each part is shown at its end. There are at most 31 parts, so in a longer range a part can cover several days.
 */
export const dailyPoints = (range?: (string | null | undefined)[] | null) => {
  const [start, end] = [range?.[0], range?.[1]].map(border => dayjs(border ?? undefined))
  const unit = unitOf(start, end)
  const all = Math.max(1, Math.ceil(end.diff(start, unit, true)))
  const spans = Math.min(mostSpans, all)
  const ends = Array.from({ length: spans }, (_, span) =>
    start.add(Math.ceil(((span + 1) * all) / spans), unit).subtract(1, 'millisecond'),
  )
  return { points: [start, ...ends], labels: ends.map(point => point.locale(locale.value).format(units[unit])) }
}

interface Sales {
  created_at: string
  total_sales: number
}

/** The sales between each moment and the next. */
export const salesBetween = ([start, ...ends]: Dayjs[], rows: Sales[]) =>
  ends.map((end, place) => {
    const before = ends[place - 1] ?? start.subtract(1, 'millisecond')
    return sumOf(
      rows.filter(({ created_at }) => before.isBefore(created_at) && !end.isBefore(created_at)),
      'total_sales',
    )
  })
