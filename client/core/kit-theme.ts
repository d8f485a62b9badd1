import type { GlobalThemeOverrides } from 'naive-ui'
import { theme } from './build'

const { primary, primaryHover, primaryPressed, success, warning, danger, info, text, textMuted } = theme.style
const borderColor = '#ced4da'
/** The content of a locked field must stay readable. */
const field = { heightMedium: '38px', textColorDisabled: textMuted }

/** Above 0 the color becomes lighter, below 0 darker. */
const shade = (color: string, by: number) =>
  color.replace(/[0-9a-f]{2}/g, part => {
    const value = parseInt(part, 16)
    const shaded = Math.round(by > 0 ? value + (255 - value) * by : value * (1 + by))
    return shaded.toString(16).padStart(2, '0')
  })

const tones = (name: 'success' | 'warning' | 'error' | 'info', color: string) => ({
  [`${name}Color`]: color,
  [`${name}ColorHover`]: shade(color, 0.12),
  [`${name}ColorPressed`]: shade(color, -0.2),
  [`${name}ColorSuppl`]: shade(color, 0.12),
})

/** The most notifications, and the most messages, that are visible at the same time. */
export const mostAtOnce = 4

export const kitTheme: GlobalThemeOverrides = {
  common: {
    primaryColor: primary,
    primaryColorHover: primaryHover,
    primaryColorPressed: primaryPressed,
    primaryColorSuppl: primaryHover,
    ...tones('success', success),
    ...tones('warning', warning),
    ...tones('error', danger),
    ...tones('info', info),
    textColor1: text,
    textColor2: text,
    textColor3: textMuted,
    placeholderColor: textMuted,
    borderColor,
    borderRadius: '6px',
    fontFamily: 'inherit',
    fontWeightStrong: '600',
  },
  List: { borderColor },
  Button: { textColorHover: primaryHover, textColorDisabled: primaryPressed, textColorPressed: primaryPressed },
  Input: field,
  Select: { peers: { InternalSelection: field } },
  TreeSelect: { peers: { InternalSelection: field } },
}
