/** How figures read: a word of the suite's own, or a function. */
export type FigureFormat = 'count' | 'money' | 'percent' | ((value: number) => string)

export interface ChartOptions {
  chart?: { fontFamily?: string; height?: number | string }
  /** The names along the axis, or those of the slices and stages. */
  labels?: string[]
  /** In place of the suite's palette. */
  colors?: string[]
  figures?: FigureFormat
  /** "whole": each stack fills the full height. */
  stacked?: boolean | 'whole'
  horizontal?: boolean
  /** The names of horizontal bars get nearly half of the width. */
  longLabels?: boolean
  /** Every bar has its own colour. */
  distributed?: boolean
  /** Writes each figure beside its point, bar or slice; or what a function makes of it. */
  dataLabels?: boolean | ((value: number) => string)
  /** False hides the scale, where the figures are written anyway. */
  scale?: boolean
  legend?: boolean
  /** Offers zooming into a part and saving the picture. */
  toolbar?: boolean
}

export interface Series {
  name: string
  /** One figure a label. */
  data: number[]
  color?: string
}

export interface Span {
  label: string
  from: number
  to: number
}

export interface SpanSeries {
  name: string
  data: Span[]
}

/** What `AppChart` takes: `<AppChart v-bind="bars(...)" />`. */
export type Chart = { options: ChartOptions; height?: number | string } & (
  | { type: 'area' | 'line' | 'bar'; series: Series[] }
  | { type: 'pie' | 'donut' | 'funnel'; series: number[] }
  | { type: 'span'; series: SpanSeries[] }
)

/** One figure for each country code among the labels. */
export type MapChart = { type: 'map'; series: number[]; options: ChartOptions; height?: number | string }
