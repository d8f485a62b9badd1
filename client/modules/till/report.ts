import { sumOf } from '@contract/values'
import dayjs, { type Dayjs } from 'dayjs'
import { locale } from '@/core/i18n'

const mostPoints = 31

/** In the words of the calendar, and how a moment is written among them. */
const units = { year: 'YYYY', day: 'YYYY/MM/DD', hour: 'h A' } as const

const unitOf = (start: Dayjs, end: Dayjs) =>
  end.diff(start, 'year', true) > 2 ? 'year' : end.diff(start, 'day', true) > 1 ? 'day' : 'hour'

/**
 * The moments up to which sales are added up: the start of the range, and the ends of its hours, days or years. They are at
 * most 31, so in a longer range some days are taken together.
 */
export const dailyPoints = (range?: (string | null | undefined)[] | null) => {
  const [start, end] = [range?.[0], range?.[1]].map(border => dayjs(border ?? undefined))
  const unit = unitOf(start, end)
  const all = Math.max(1, Math.ceil(end.diff(start, unit, true)))
  const steps = Math.min(mostPoints - 1, all)
  const ends = Array.from({ length: steps }, (_, step) =>
    start.add(Math.ceil(((step + 1) * all) / steps), unit).subtract(1, 'millisecond'),
  )
  const points = [start, ...ends]
  return { points, labels: points.map(point => point.locale(locale.value).format(units[unit])) }
}

interface Sales {
  created_at: string
  total_sales: number
}

/** What was sold between each point and the one before it; the first one has none before it. */
export const salesBetween = (points: Dayjs[], rows: Sales[]) =>
  points.map((point, place) => {
    const before = points[place - 1]
    return before
      ? sumOf(
          rows.filter(({ created_at }) => before.isBefore(created_at) && !point.isBefore(created_at)),
          'total_sales',
        )
      : 0
  })
