/*
 * Writes the figures of a chart as text, in full for tooltips and labels and shortened for axes. A
 * format is one of three names or a function, which then decides alone.
 */
import { formatMoney, numberFormat } from '@/core/format'
import type { FigureFormat } from './chart'

const counts = numberFormat({ maximumFractionDigits: 2 })
const short = new Intl.NumberFormat('en', { notation: 'compact', maximumFractionDigits: 1 })

const formats = {
  count: (value: number) => counts(value),
  money: (value: number) => formatMoney(value),
  percent: (value: number) => `${counts(value)} %`,
}

export const figureText = (value: number, format: FigureFormat = 'count') =>
  typeof format === 'function' ? format(value) : formats[format](value)

/** Shortens amounts, because there is little room at an axis. */
export const axisText = (value: number, format: FigureFormat = 'count') => {
  if (typeof format === 'function') return format(value)
  if (format === 'percent') return formats.percent(value)
  // 12500 becomes 12.5K, and 9999 stays in full. The absolute value shortens negative amounts too.
  return Math.abs(value) >= 10_000 ? short.format(value) : counts(value)
}
