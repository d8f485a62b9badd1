/*
 * Pins what the formatters return for amounts, durations, dates and file sizes, mostly at their
 * edges. Each test gets a fresh Pinia, because an amount without a currency of its own takes it
 * from the settings store.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import {
  decimalRemainder,
  formatDate,
  formatDateTime,
  formatDuration,
  formatFileSize,
  formatMoney,
  formatNumber,
  formatTimeDuration,
  splitTime,
  stepPrecision,
  truncateDecimals,
} from './format'
import { addMessages } from './i18n'

beforeEach(() => setActivePinia(createPinia()))

// The number 0 is falsy and returns early without a currency, while the text "0.00" is truthy,
// reaches `formatNumber` and gets one.
it.each([
  [1234.5, [], '1,234.5 EGP'],
  [1.23456, ['OMR'], '1.235 OMR'],
  [1.23456, ['USD'], '1.23 USD'],
  [1.005, ['USD'], '1.01 USD'],
  [-0.001, ['USD'], '0 USD'],
  [250, [''], '250'],
  [0, [], '0'],
  [null, [], '0'],
  [0, [undefined, { zeroRender: () => '-' }], '-'],
  ['0.00', [], '0 EGP'],
  ['none', [], ''],
] as const)('writes %s as money', (value, [currency, options]: readonly any[], text) => {
  expect(formatMoney(value, currency, options)).toBe(text)
})

it('rounds numbers and leaves texts out', () => {
  expect(formatNumber(3.14159, { fixed: 2 })).toBe(3.14)
  expect(formatNumber('x')).toBe('')
  expect(stepPrecision('JOD')).toBe(0.001)
})

// As a string, 0.0000001 reads "1e-7", from which the cut would take 1, so it must be written out
// first.
it.each([
  [12.3456, 12.34, 0.0056],
  [-12.999, -12.99, 0.009],
  [7, 7, 0],
  [0.0000001, 0, 0.0000001],
  ['none', 0, 0],
])('cuts %s without rounding', (value, cut, rest) => {
  expect(truncateDecimals(value)).toBe(cut)
  // The remainder carries no sign: -12.999 leaves 0.009.
  expect(decimalRemainder(value)).toBeCloseTo(rest, 10)
})

describe('durations', () => {
  it.each([
    [90061, 'd h:m:s', '01 01:01:01'],
    [3725, 'h:m', '01:02'],
    [7.5, 's', '07.5'],
  ])('writes %s seconds as %s', (seconds, format, text) => expect(formatDuration(seconds, format)).toBe(text))

  it('keeps the word for days whole', () => {
    addMessages('en', { shared: { days: 'days' } })
    expect(formatTimeDuration(90061000)).toBe('01 days 01:01:01')
  })

  it('splits milliseconds', () => {
    // The last 999 milliseconds are dropped, not rounded up to a second.
    expect(splitTime(90061999)).toEqual({ days: 1, hours: 1, minutes: 1, seconds: 1 })
  })
})

it('writes dates, nothing for an absent one, and the present without an argument', () => {
  vi.useFakeTimers({ now: new Date(2024, 4, 9, 12, 5) })
  expect(formatDateTime('2024-01-02T15:04:05')).toBe('2024/01/02 03:04 PM')
  expect([formatDate(undefined), formatDate(null), formatDateTime('')]).toEqual(['', '', ''])
  // Only a call with no argument at all means now; an explicit undefined counts as absent.
  expect(formatDate()).toBe('2024/05/09')
  vi.useRealTimers()
})

// 1048575 / 1024 would print as 1024.00 KB, so the loop divides once more.
it.each([
  [1023, false, '1023 B'],
  [1000, true, '1.00 KB'],
  [1536, false, '1.50 KB'],
  [1048575, false, '1.00 MB'],
])('writes a file of %s bytes', (bytes, decimalUnits, text) => {
  expect(formatFileSize(bytes, decimalUnits)).toBe(text)
})
