interface ColorOptions {
  /** From 0 to 1. */
  saturation?: number
  /** From 0 to 1. The colors alternate around this value. */
  lightness?: number
}

const hex = (part: number) =>
  Math.round(part * 255)
    .toString(16)
    .padStart(2, '0')

const hslToHex = (hue: number, saturation: number, lightness: number) => {
  const reach = saturation * Math.min(lightness, 1 - lightness)
  const part = (offset: number) => {
    const place = (offset + hue / 30) % 12
    return hex(lightness - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1)))
  }
  return `#${part(0)}${part(8)}${part(4)}`
}

/** The golden angle gives neighboring colors very different hues, however many there are. */
const goldenAngle = 137.508

export const distinctColors = (count: number, { saturation = 0.6, lightness = 0.5 }: ColorOptions = {}) =>
  Array.from({ length: count }, (_, index) =>
    hslToHex((210 + index * goldenAngle) % 360, saturation, lightness + ((index % 3) - 1) * 0.1),
  )
