/*
 * Reads the style sheet as text and checks that its text colours stand out from its surfaces, and
 * that the theme given to the controls has the same values. Both checks resolve names through
 * color, which follows references between properties.
 */
import { readFileSync } from 'node:fs'
import { describe, expect, it } from 'vitest'
import { theme } from '../build'

const sheet = readFileSync('client/core/styles/colors.css', 'utf8')

/** A custom property of the style sheet as red, green and blue. */
const color = (name: string): number[] => {
  const value = sheet.match(new RegExp(`--${name}: ([^;]+);`))![1]
  const reference = value.match(/var\(--([\w-]+)\)/)
  // A property may point to another one, so the search goes on until a value is found.
  if (reference) return color(reference[1])
  if (!value.startsWith('#')) return value.split(',').map(Number)
  // Doubles the digits of a short colour: #abc becomes #aabbcc, which gives 170, 187 and 204.
  const digits = value.length === 4 ? value.replace(/[^#]/g, '$&$&') : value
  return digits.match(/[0-9a-f]{2}/g)!.map(part => parseInt(part, 16))
}

const luminance = (parts: number[]) => {
  const [red, green, blue] = parts
    .map(part => part / 255)
    .map(part => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4))
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/**
 * The order of the arguments does not matter. Black and white give 1.05 / 0.05 = 21, and equal
 * colours give 1.
 */
const contrast = (one: string, other: string) => {
  const [dark, light] = [luminance(color(one)), luminance(color(other))].sort((a, b) => a - b)
  return (light + 0.05) / (dark + 0.05)
}

describe('colours', () => {
  const texts = ['text', 'text-muted', 'primary', 'primary-hover', 'success', 'warning', 'danger', 'info']
  const surfaces = ['surface', 'surface-page', 'surface-field', 'primary-soft']

  it.each(texts)('%s can be read on every surface', text => {
    for (const surface of surfaces) expect(contrast(text, surface), surface).toBeGreaterThanOrEqual(4.5)
  })

  it('gives the controls the colours of the sheet', () => {
    const css = (name: string) => name.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)
    const hex = (name: string) =>
      `#${color(name)
        .map(part => part.toString(16).padStart(2, '0'))
        .join('')}`
    const shared = Object.keys(theme.style).map(name => [name, hex(css(name))])
    expect(Object.fromEntries(shared)).toEqual(theme.style)
  })
})
