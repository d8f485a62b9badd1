/*
 * Renders a bar chart to an SVG string, without a page, and compares the labels on its value scale
 * with the expected steps.
 */
import { BarChart } from 'echarts/charts'
import { GridComponent, LegendComponent, TooltipComponent } from 'echarts/components'
import { init, use } from 'echarts/core'
import { SVGRenderer } from 'echarts/renderers'
import { expect, test } from 'vitest'
import { bars } from './builders'
import { drawing } from './drawing'

use([BarChart, GridComponent, LegendComponent, TooltipComponent, SVGRenderer])

// Whole figures must get whole steps, while 0.5 needs fractions.
test.each([
  [
    [1, 2],
    ['0', '1', '2'],
  ],
  [
    [0.5, 1],
    ['0', '0.2', '0.4', '0.6', '0.8', '1'],
  ],
])('the scale of %j has the steps %j', (data, steps) => {
  const chart = init(null, null, { renderer: 'svg', ssr: true, width: 600, height: 300 })
  const around = { rtl: false, width: 600, still: true }
  chart.setOption(drawing(bars(['Van', 'Bus'], [{ name: 'Keys', data }], { legend: false }), around))
  // Matches only texts made of digits and dots, which leaves out "Van" and "Bus".
  const texts = [...chart.renderToSVGString().matchAll(/>([\d.]+)<\/text>/g)].map(([, text]) => text)
  expect(texts).toEqual(steps)
})
