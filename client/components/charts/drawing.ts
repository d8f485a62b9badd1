/*
 * Turns the description of a chart, and the size and direction of its place, into one options
 * object for ECharts. `drawing` works out the legend first, because the height that it needs
 * becomes the lower margin of the plot. `bodyOf` then picks a builder: two axes with curves or
 * bars, rows of spans, or slices and stages without axes. The result is spread over the common
 * options, except that its tooltip is merged into the common one. Nothing is kept between calls,
 * so a new width or direction needs a new call.
 */
import type { EChartsCoreOption } from 'echarts/core'
import { theme } from '@/core/build'
import { t } from '@/core/i18n'
import type { Chart, ChartOptions, Series, SpanSeries } from './chart'
import { axisText, figureText } from './figures'
import { chartColors, curveLook, manyCurves } from './palette'

/** The place for which a chart is drawn. */
interface Surroundings {
  rtl: boolean
  /** The available pixels. */
  width: number
  still: boolean
}

/** The same, with the height of the legend below the chart. */
type Layout = Surroundings & { legendRoom: number }

const ink = theme.style.text
const faint = '#e2e8ec'

/**
 * At 400 pixels, 12 labels get (400 - 70) / 12 = 27.5 pixels each. For `mustLie` that is too
 * little if the bars carry figures (44), but enough if they do not (20). An empty list gives
 * Infinity, not an error.
 */
const roomOfBar = (labels: string[], width: number) => (width - 70) / labels.length
/**
 * The 0 matters for an empty list, for which `Math.max` alone would return -Infinity.
 */
const longestOf = (labels: string[]) => Math.max(0, ...labels.map(label => label.length))

/**
 * Whether bars must be horizontal on a phone, because their names or figures would overlap. Dates stay below the chart.
 */
const mustLie = ({ labels = [], dataLabels }: ChartOptions, { width }: Surroundings) =>
  width < 480 && labels.some(label => /\p{L}{4}/u.test(label)) && roomOfBar(labels, width) < (dataLabels ? 44 : 20)

/** Breaks a label into lines between words. The chart library would break Arabic words between any two letters. */
const inLines = (label: string, letters: number) =>
  label.match(new RegExp(`\\S.{0,${letters - 1}}(?=\\s|$)|\\S+`, 'g'))?.join('\n') ?? label

/** All names of bars are written: in several lines if there is room, otherwise diagonally. */
const barLabels = (labels: string[], width: number, rtl: boolean) => {
  const count = labels.length
  const room = roomOfBar(labels, width) - 8
  // Counts 7 pixels for a letter. Five labels at 600 pixels have a room of 530 / 5 - 8 = 98, so
  // names of up to 14 letters (98 <= 102) stay in one line. With 20 letters they are broken after
  // at most 15, which is 98 / 6.5 rounded down.
  if (longestOf(labels) * 7 <= room + 4) return { interval: 0 }
  if (room >= 64)
    return { interval: 0, formatter: (label: string) => inLines(label, Math.floor(room / 6.5)), lineHeight: 14 }
  // Beyond 40 labels the library may leave some out. A name longer than 110 pixels is cut, and
  // `wholeLabel` then shows it in full.
  return { interval: count > 40 ? 'auto' : 0, rotate: rtl ? -40 : 40, width: 110, overflow: 'truncate' }
}

/**
 * ECharts counts the categories of a vertical axis from the bottom, so horizontal charts are
 * inverted to have the first label on top. Upright charts are inverted only in right-to-left
 * order, to begin at the right. Only upright bars get the layout of `barLabels`; elsewhere
 * overlapping labels are hidden.
 */
const categoryAxis = (
  { labels = [], horizontal, longLabels }: ChartOptions,
  { rtl, width }: Surroundings,
  ofBars: boolean,
) => ({
  type: 'category',
  data: labels,
  tooltip: wholeLabel,
  inverse: horizontal || rtl,
  ...(horizontal && { position: rtl ? 'right' : 'left' }),
  boundaryGap: ofBars,
  axisTick: { show: false },
  axisLine: { lineStyle: { color: faint } },
  axisLabel: {
    color: theme.style.textMuted,
    ...(horizontal && {
      lineHeight: 15,
      width: longLabels ? width * 0.45 : width < 480 ? 80 : 130,
      overflow: 'truncate',
      interval: labels.length > 30 ? 'auto' : 0,
    }),
    ...(ofBars && !horizontal ? barLabels(labels, width, rtl) : { hideOverlap: true }),
  },
})

/** Whole figures, such as counts, get no steps between them. */
const valueAxis = ({ figures, horizontal, stacked, scale = true }: ChartOptions, rtl: boolean, whole: boolean) => ({
  type: 'value' as const,
  show: scale,
  inverse: Boolean(horizontal && rtl),
  ...(!horizontal && { position: rtl ? 'right' : 'left' }),
  ...(stacked === 'whole' && { max: 100 }),
  ...(whole && { minInterval: 1 }),
  splitLine: { lineStyle: { color: faint } },
  axisLabel: {
    color: theme.style.textMuted,
    hideOverlap: true,
    // In a stack of shares the values are percentages already, so the format of the chart must not
    // be applied to them.
    formatter: (value: number) => axisText(value, stacked === 'whole' ? 'percent' : figures),
  },
})

/** A shortened label is shown completely under the mouse pointer. */
const wholeLabel = {
  show: true,
  formatter({ value, isTruncated }: { value: string; isTruncated: () => boolean }) {
    // An empty text keeps the tooltip away from labels that are visible in full.
    if (!isTruncated()) return ''
    const line = document.createElement('span')
    // Set as text, because the library reads a returned string as HTML, and a name containing "<"
    // would be damaged.
    line.textContent = value
    return line
  },
}

/**
 * A horizontal chart swaps the two axes. The 48 pixels are for the figures at the ends of its
 * bars, so they are on the right, or on the left in right-to-left order. The defaults of the last
 * parameter are those that spans use.
 */
const axes = (options: ChartOptions, around: Layout, { ofBars = true, whole = false } = {}) => {
  const category = categoryAxis(options, around, ofBars)
  const value = valueAxis(options, around.rtl, whole)
  return {
    grid: {
      left: around.rtl && options.horizontal && options.dataLabels ? 48 : around.rtl && !ofBars ? 34 : 8,
      right: options.horizontal && options.dataLabels && !around.rtl ? 48 : ofBars ? 16 : 36,
      top: options.toolbar ? 44 : 20,
      bottom: around.legendRoom,
      // In right-to-left charts, the library's newer way of making room for labels can make the whole chart too narrow.
      ...(around.rtl && !options.horizontal
        ? { containLabel: true }
        : { outerBoundsMode: 'same', outerBoundsContain: 'axisLabel' }),
    },
    xAxis: options.horizontal ? value : category,
    yAxis: options.horizontal ? category : value,
  }
}

/**
 * Null, missing and unreadable values become 0, so a gap in the data is drawn as zero. Numbers
 * written as text are accepted.
 */
const numbers = (data: unknown[]) => data.map(value => Number(value) || 0)

/** Each figure as a share of its label's total. */
const ofWhole = (series: Series[]) =>
  series.map(entry => ({
    ...entry,
    data: numbers(entry.data).map((value, index) => {
      // The total must come from the original series at the same index, not from shares already
      // worked out. With 30 and 90 it is 120, which gives 25 and 75. A series that is too short
      // counts as 0 there.
      const total = series.reduce((sum, { data }) => sum + (Number(data[index]) || 0), 0)
      // A label whose figures are all 0 gets 0 instead of NaN.
      return total ? (value / total) * 100 : 0
    }),
  }))

const cartesian = (type: 'area' | 'line' | 'bar', given: Series[], options: ChartOptions, around: Layout) => {
  const { stacked, distributed, dataLabels, horizontal } = options
  const figures = stacked === 'whole' ? 'percent' : options.figures
  // Everything below must use `shown` and `figures` together: the shares with percent, or the
  // given data with their own format. The test for whole numbers looks at the shares too, so 33.3
  // permits steps between whole figures.
  const shown = stacked === 'whole' ? ofWhole(given) : given
  const bar = type === 'bar'
  // A function in `dataLabels` formats only the labels at the points or bars, while tooltips keep
  // `figures`. In a stack of shares it receives the share, not the original amount.
  const labelled = typeof dataLabels === 'function' ? dataLabels : figures
  return {
    ...axes(options, around, { ofBars: bar, whole: shown.every(({ data }) => numbers(data).every(Number.isInteger)) }),
    tooltip: {
      trigger: 'axis',
      axisPointer: { type: bar ? 'shadow' : 'line' },
      valueFormatter: (value: number) => figureText(value, figures),
    },
    series: shown.map(({ name, data, color }, place) => ({
      name,
      type: bar ? 'bar' : 'line',
      data: numbers(data),
      ...(color && { color }),
      ...(stacked && { stack: 'all' }),
      ...(bar
        ? { barMaxWidth: 48, colorBy: distributed ? 'data' : 'series', itemStyle: { borderRadius: stacked ? 0 : 3 } }
        : {
            smooth: 0.35,
            showSymbol: data.length === 1,
            symbolSize: 7,
            lineStyle: { width: 2.5, type: curveLook(place).type },
          }),
      ...(type === 'area' && shown.length < manyCurves && { areaStyle: { opacity: 0.12 } }),
      label: {
        show: Boolean(dataLabels),
        position: stacked ? 'inside' : horizontal ? (around.rtl ? 'left' : 'right') : 'top',
        // Zeros get no label, which would otherwise lie on the axis or on a neighboring part of
        // the stack.
        formatter: ({ value }: { value: number }) => (value ? figureText(value, labelled) : ''),
      },
    })),
  }
}

/**
 * The 1 replaces a whole of 0, so a funnel of zeros shows 0.00% instead of NaN.
 */
const percentOf = (value: number, whole: number) => `${((value / (whole || 1)) * 100).toFixed(2)}%`

const roundChart = (
  type: 'pie' | 'donut' | 'funnel',
  values: number[],
  options: ChartOptions,
  { width, legendRoom }: Layout,
) => {
  const { labels = [], figures } = options
  // These names must equal those that `legendOf` makes from the same labels, because the library
  // connects a legend entry with its slice by name.
  const data = values.map((value, index) => ({ name: labels[index] ?? '', value }))
  // Stages are compared with the largest one, not with the sum: 200 and 50 show 100.00% and
  // 25.00%. Slices of a pie instead show the library's own percentage of the sum.
  const largest = Math.max(...values)
  const tooltip = {
    trigger: 'item',
    valueFormatter: (value: number) => figureText(value, figures),
  }
  if (type === 'funnel') {
    // The stages follow each other from left to right in both languages.
    const shape = {
      type: 'funnel',
      orient: 'horizontal',
      sort: 'none',
      funnelAlign: 'center',
      left: 8,
      right: 8,
      top: 16,
      bottom: legendRoom,
      minSize: '6%',
      gap: 3,
      data,
      itemStyle: { borderWidth: 0 },
      label: {
        position: 'inside',
        // The last stages are often narrower than their figures.
        color: ink,
        backgroundColor: 'rgba(255,255,255,0.9)',
        borderRadius: 4,
        padding: [2, 6],
        fontWeight: 600,
        lineHeight: 18,
        formatter: ({ value }: { value: number }) => `${figureText(value, figures)}\n${percentOf(value, largest)}`,
      },
    }
    return { tooltip, series: [shape] }
  }
  // The labels stand outside the slices, so a narrow screen needs a smaller circle to leave room
  // for them.
  const radius = width < 480 ? '62%' : '80%'
  const slices = {
    type: 'pie',
    data,
    radius: type === 'donut' ? ['45%', radius] : radius,
    top: 8,
    bottom: legendRoom,
    itemStyle: { borderColor: '#fff', borderWidth: 2 },
    minShowLabelAngle: 10,
    label: { color: ink, overflow: 'none', formatter: ({ percent }: { percent: number }) => `${percent.toFixed(2)}%` },
    labelLine: { length: 8, length2: 6 },
  }
  return { tooltip, series: [slices] }
}

/**
 * Each label is a row, in which every series has a lane of its own. A data entry is [row, from,
 * to], and the tooltip, `encode` and `renderItem` all rely on this order.
 */
const spans = (series: SpanSeries[], options: ChartOptions, around: Layout) => {
  const lying = { ...options, horizontal: true }
  const labels = options.labels ?? []
  const lengthOf = (from: number, to: number) => figureText(to - from, options.figures)
  return {
    ...axes(lying, around),
    tooltip: {
      trigger: 'item',
      formatter: ({ seriesName, value }: { seriesName: string; value: number[] }) => {
        const line = document.createElement('span')
        // The ends are written as they are stored; only their difference goes through the chart's
        // format.
        line.textContent = `${seriesName}: ${value[1]} - ${value[2]} (${lengthOf(value[1], value[2])})`
        return line
      },
    },
    series: series.map(({ name, data }, place) => ({
      name,
      type: 'custom',
      encode: { x: [1, 2], y: 0 },
      data: data.map(({ label, from, to }) => [labels.indexOf(label), from, to]),
      renderItem: (_: unknown, api: any) => {
        const [from, to] = [api.value(1), api.value(2)]
        const [start, middle] = api.coord([from, api.value(0)])
        const [end] = api.coord([to, api.value(0)])
        // `api.size` gives the height of one row, of which a fifth remains as a gap.
        const band = api.size([0, 1])[1] * 0.8
        const height = Math.min(band / series.length, 26)
        // Centers the lanes on the row. With two series, a band of 40 and a middle of 100, each
        // lane is 20 high, and they begin at 80 and 100.
        const y = middle - (height * series.length) / 2 + height * place
        // In right-to-left order the end lies left of the start, hence the minimum and the
        // absolute width. Very short spans keep 2 pixels to remain visible.
        const shape = {
          x: Math.min(start, end),
          y: y + 1,
          width: Math.max(Math.abs(end - start), 2),
          height: height - 2,
          r: 3,
        }
        const text = options.dataLabels && shape.width > 18 ? lengthOf(from, to) : ''
        return {
          type: 'rect',
          shape,
          style: { fill: api.visual('color') },
          textContent: { style: { text, fill: '#fff', fontSize: 11 } },
          textConfig: { position: 'inside' },
        }
      },
    })),
  }
}

const bodyOf = (chart: Chart, around: Layout) => {
  if (chart.type === 'span') return spans(chart.series, chart.options, around)
  // Turns the bars in a copy of the options, so the caller's chart stays as it was. This must come
  // before the general case, which would draw them upright.
  if (chart.type === 'bar' && mustLie(chart.options, around))
    return cartesian('bar', chart.series, { ...chart.options, horizontal: true }, around)
  if (chart.type === 'area' || chart.type === 'line' || chart.type === 'bar')
    return cartesian(chart.type, chart.series, chart.options, around)
  return roundChart(chart.type, numbers(chart.series), chart.options, around)
}

const toolbox = (rtl: boolean) => ({
  [rtl ? 'left' : 'right']: 8,
  top: 0,
  iconStyle: { borderColor: theme.style.textMuted },
  feature: {
    dataZoom: { yAxisIndex: 'none', title: { zoom: t('shared.chart_zoom'), back: t('shared.chart_zoom_back') } },
    restore: { title: t('shared.chart_restore') },
    saveAsImage: { title: t('shared.chart_save') },
  },
})

/** Whether the chart has no data. */
export const isEmptyChart = (chart: Chart) => {
  // Slices need a positive figure, so a round chart of zeros counts as empty. With axes, zeros are
  // data, and only missing labels or series without entries make the chart empty.
  if (chart.type === 'pie' || chart.type === 'donut' || chart.type === 'funnel')
    return !chart.series.some(value => Number(value) > 0)
  return !chart.options.labels?.length || !(chart.series as { data: unknown[] }[]).some(({ data }) => data.length)
}

const isCurved = (type: Chart['type']) => type === 'line' || type === 'area'

/** If all names fit into three lines, all are shown. Otherwise there is one line that can be scrolled. */
const legendOf = ({ type, options, series }: Chart, { rtl, width }: Surroundings) => {
  // Bars with a color each are already named at the axis, so only a small margin remains.
  if (options.legend === false || options.distributed) return { legend: { show: false }, legendRoom: 8 }
  const names = series.map((entry, index) => (typeof entry === 'number' ? (options.labels?.[index] ?? '') : entry.name))
  // An estimate of 7 pixels for a letter and 32 for the rest of an entry. Five names of 10 letters
  // need 510 pixels, which makes 2 lines at a width of 400, and a `legendRoom` of 22 + 44 = 66.
  const lines = Math.ceil(names.reduce((pixels, name) => pixels + name.length * 7 + 32, 0) / width)
  // From this number of curves on, the colors repeat and `curveLook` adds dashes.
  const dashed = isCurved(type) && series.length >= manyCurves
  const legend = {
    // The library fills lines from the left. So only a single line can be in right-to-left order.
    data: rtl && lines === 1 && type !== 'funnel' ? names.reverse() : names,
    type: lines > 3 ? 'scroll' : 'plain',
    bottom: 0,
    // A dashed line needs a longer sample in the legend.
    ...(dashed ? { itemWidth: 28 } : { icon: 'roundRect', itemWidth: 12 }),
    itemHeight: 12,
    align: rtl ? 'right' : 'left',
    textStyle: { color: ink },
    pageIconColor: theme.style.primary,
  }
  return { legend, legendRoom: 22 + 22 * (lines > 3 ? 1 : lines) }
}

export const drawing = (chart: Chart, around: Surroundings): EChartsCoreOption => {
  const { options, series } = chart
  const { rtl, still } = around
  // Distributed bars take a color for each label, other charts one for each series or slice.
  // Curves do not use this count, since `curveLook` repeats its colors.
  const count = options.distributed ? (options.labels?.length ?? 0) : series.length
  const { legend, legendRoom } = legendOf(chart, around)
  const body = bodyOf(chart, { ...around, legendRoom })
  return {
    animation: !still,
    color:
      options.colors ?? (isCurved(chart.type) ? series.map((_, place) => curveLook(place).color) : chartColors(count)),
    textStyle: { fontFamily: options.chart?.fontFamily },
    legend,
    ...(options.toolbar && { toolbox: toolbox(rtl) }),
    ...body,
    tooltip: {
      confine: true,
      className: 'chart-tooltip',
      textStyle: { fontFamily: options.chart?.fontFamily, color: ink },
      extraCssText: `direction:${rtl ? 'rtl' : 'ltr'};text-align:start`,
      ...body.tooltip,
    },
  }
}
