/** How figures are written: one of the suite's formats, or a function. */
export type FigureFormat = 'count' | 'money' | 'percent' | ((value: number) => string)

export interface ChartOptions {
  chart?: { fontFamily?: string; height?: number | string }
  /** The names along the axis, or the names of slices and stages. */
  labels?: string[]
  /** Used instead of the suite's colors. */
  colors?: string[]
  figures?: FigureFormat
  /** "whole" makes all stacks as high as the chart. */
  stacked?: boolean | 'whole'
  horizontal?: boolean
  /** Gives the names of horizontal bars almost half of the width. */
  longLabels?: boolean
  /** Each bar has its own color. */
  distributed?: boolean
  /** Writes the figure next to each point, bar or slice. A function can format it. */
  dataLabels?: boolean | ((value: number) => string)
  /** False hides the scale, for charts that show their figures anyway. */
  scale?: boolean
  legend?: boolean
  /** Offers zooming and saving the picture. */
  toolbar?: boolean
}

export interface Series {
  name: string
  /** One figure for each label. */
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

/** The props of `AppChart`: `<AppChart v-bind="bars(...)" />`. */
export type Chart = { options: ChartOptions; height?: number | string } & (
  | { type: 'area' | 'line' | 'bar'; series: Series[] }
  | { type: 'pie' | 'donut' | 'funnel'; series: number[] }
  | { type: 'span'; series: SpanSeries[] }
)

/** The labels are country codes, each with one figure. */
export type MapChart = { type: 'map'; series: number[]; options: ChartOptions; height?: number | string }
