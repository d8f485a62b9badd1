import { numberOrZero, sumOf } from '@contract/values'
import dayjs, { type ConfigType } from 'dayjs'
import type { AnyRecord } from '@/core/crud'
import { groupsOf } from '@contract/groups'
import { locale } from '@/core/i18n'
import type { Chart, ChartOptions, MapChart, Series } from './chart'

type Look = Omit<ChartOptions, 'labels' | 'chart'> & { height?: number | string }

const described = ({ height, ...options }: Look = {}, labels: string[]) => ({ height, options: { ...options, labels } })

/** Lines over days, months or any other series of moments. */
const overTime =
  (type: 'area' | 'line') =>
  (labels: string[], series: Series[], look?: Look): Chart => ({
    type,
    series,
    ...described({ height: 344, ...look }, labels),
  })

export const datedSeries = overTime('area')
export const datedLines = overTime('line')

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
/** Stages in their order. The width of each shows its share of the largest. */
export const funnel = round('funnel', 300)

/** Colors the countries that have a figure. Countries are identified by their codes of two letters. */
export const worldMap = (countries: Share[], look?: Look): MapChart =>
  ({ ...pie(countries, { height: 420, ...look }), type: 'map' }) as MapChart

interface HourSpan {
  /** From 0 to 23. */
  hour: number
  /** Minutes within the hour. The end may be after the hour. */
  from: number
  to: number
}

const hourLabel = (hour: number) => {
  const start = dayjs().locale(locale.value).startOf('day').hour(hour)
  return `${start.format('h A')} - ${start.add(1, 'hour').format('h A')}`
}

/** Shows in which minutes of each hour something happened: one row for each hour, one bar for each time span. */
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

/** All days of the month that contains this moment. */
export const daysOfMonth = (moment?: ConfigType, format = 'MM-DD') => {
  const first = dayjs(moment).startOf('month')
  return Array.from({ length: first.daysInMonth() }, (_, day) => first.add(day, 'day').format(format))
}

/** All days or months between two moments, including both ends. */
export const runOf = (
  unit: 'day' | 'month',
  from: ConfigType,
  to: ConfigType,
  format = unit === 'day' ? 'YYYY-MM-DD' : 'YYYY-MM',
) => {
  const first = dayjs(from).startOf(unit)
  const length = dayjs(to).endOf(unit).diff(first, unit) + 1
  return Array.from({ length }, (_, step) => first.add(step, unit).format(format))
}

/** January to December in the current language. */
export const monthNames = (format = 'MMM') =>
  Array.from({ length: 12 }, (_, month) => dayjs(new Date(2001, month)).locale(locale.value).format(format))

type FigureMap = Record<string, unknown> | null | undefined

/** Converts an object of figures by name into slices or bars. */
export const sharesOf = (figures: FigureMap): Share[] =>
  Object.entries(figures ?? {}).map(([name, value]) => ({ name, value: numberOrZero(value) }))

/** Converts an object of figures by key into a series for these keys. Missing figures are 0. */
export const seriesOf = (name: string, figures: FigureMap, keys: (string | number)[]): Series => ({
  name,
  data: keys.map(key => numberOrZero(figures?.[key])),
})

/** One bar for each share. Each has its own color. */
export const shareBars = (name: string, shares: Share[], look?: Look) =>
  bars(
    shares.map(share => share.name),
    [{ name, data: shares.map(({ value }) => value) }],
    { distributed: true, ...look },
  )

/** For each label, the sum of the rows with this label. 0 if there are none. */
export const sumsByLabel = (labels: string[], rows: AnyRecord[] | null | undefined, label: string, value: string) => {
  const groups = groupsOf(rows ?? [], row => String(row[label]))
  return labels.map(key => sumOf(groups.get(key) ?? [], value))
}
