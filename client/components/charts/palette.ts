import { theme } from '@/core/build'
import { distinctColors } from '@/core/helpers/colors'

/** Neighboring colors differ in brightness, so that people who confuse red and green can distinguish them too. */
const palette = [
  theme.style.primary,
  '#d07a1f',
  '#3c9d7c',
  '#8b4a8f',
  '#6fa8cc',
  theme.style.danger,
  '#8a8f2a',
  '#4f5fb3',
  '#b98a5e',
  theme.style.textMuted,
]

export const chartColors = (count: number) =>
  count <= palette.length ? palette : [...palette, ...distinctColors(count - palette.length)]

export const manyCurves = palette.length + 1

const dashes = ['solid', 'dashed', 'dotted'] as const

/** Nobody can remember the colors of many lines. So a few colors are repeated, first with dashes and then with dots. */
export const curveLook = (place: number) => ({
  color: palette[place % palette.length],
  type: dashes[Math.floor(place / palette.length) % dashes.length],
})
