import { sumOf } from '@contract/values'
import dayjs, { type Dayjs } from 'dayjs'

const mostPoints = 31

/** The moments up to which sales are added up: the ends of years, or at most 31 spread over the range. */
export const dailyPoints = (range?: (string | null | undefined)[] | null): Dayjs[] => {
  const [start, end] = [range?.[0], range?.[1]].map(border => dayjs(border ?? undefined))
  const years = end.diff(start, 'year')
  if (years > 1) return [start, ...Array.from({ length: years }, (_, year) => start.add(year + 1, 'year')), end]
  const steps = Math.max(1, Math.min(mostPoints - 1, Math.ceil(end.diff(start, 'day', true))))
  const length = end.diff(start) / steps
  return Array.from({ length: steps + 1 }, (_, step) => start.add(length * step))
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
