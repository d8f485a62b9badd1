import dayjs, { type ConfigType } from 'dayjs'
import type { AnyRecord } from '@/core/crud'
import { locale } from '@/core/i18n'
import type { Chart, ChartOptions, Series } from './chart'

type Look = Omit<ChartOptions, 'labels' | 'chart'> & { height?: number | string }

const described = ({ height, ...options }: Look = {}, labels: string[]) => ({ height, options: { ...options, labels } })

/** Curves over days, months or any other run of moments. */
export const datedSeries = (labels: string[], series: Series[], look?: Look): Chart => ({
  type: 'area',
  series,
  ...described({ height: 344, ...look }, labels),
})

export const bars = (labels: string[], series: Series[], look?: Look): Chart => ({
  type: 'bar',
  series,
  ...described({ height: 512, ...look }, labels),
})

export const stackedBars = (labels: string[], series: Series[], look?: Look): Chart =>
  bars(labels, series, { stacked: true, ...look })

export interface Share {
  name: string
  value: number
}

const round =
  (type: 'pie' | 'donut' | 'funnel', height: number) =>
  (shares: Share[], look?: Look): Chart => ({
    type,
    series: shares.map(({ value }) => Number(value) || 0),
    ...described(
      { height, ...look },
      shares.map(({ name }) => name),
    ),
  })

export const pie = round('pie', 344)
export const donut = round('donut', 344)
/** Stages in their order, each with its share of the largest. */
export const funnel = round('funnel', 300)

export interface HourSpan {
  /** 0 to 23. */
  hour: number
  /** Minutes within the hour; the end may lie beyond it. */
  from: number
  to: number
}

const hourLabel = (hour: number) => {
  const start = dayjs().locale(locale.value).startOf('day').hour(hour)
  return `${start.format('h A')} - ${start.add(1, 'hour').format('h A')}`
}

/** What happened in which minutes of the day's hours: one band an hour, one bar a span. */
export const hourBands = (groups: { name: string; spans: HourSpan[] }[], look?: Look): Chart => {
  const hours = [...new Set(groups.flatMap(({ spans }) => spans.map(({ hour }) => hour)))].sort((a, b) => a - b)
  return {
    type: 'span',
    series: groups.map(({ name, spans }) => ({
      name,
      data: spans.map(({ hour, from, to }) => ({ label: hourLabel(hour), from: Math.round(from), to: Math.round(to) })),
    })),
    ...described({ height: 720, dataLabels: true, ...look }, hours.map(hourLabel)),
  }
}

/** Every day of the month in which the moment lies. */
export const daysOfMonth = (moment?: ConfigType, format = 'MM-DD') => {
  const first = dayjs(moment).startOf('month')
  return Array.from({ length: first.daysInMonth() }, (_, day) => first.add(day, 'day').format(format))
}

/** For each label the sum of the rows that carry it, and 0 without any. */
export const sumsByLabel = (labels: string[], rows: AnyRecord[] | null | undefined, label: string, value: string) => {
  const sums = new Map<string, number>()
  // Whole ten-thousandths, because amounts added as fractions drift.
  for (const row of rows ?? []) {
    const key = String(row[label])
    sums.set(key, (sums.get(key) ?? 0) + Math.round((Number(row[value]) || 0) * 10_000))
  }
  return labels.map(key => (sums.get(key) ?? 0) / 10_000)
}
