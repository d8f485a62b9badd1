/*
 * Runs `readTyped` on a table of typed text, kind of field and expected result, where undefined
 * means that the text is refused.
 */
import dayjs from 'dayjs'
import { expect, test } from 'vitest'
import { readTyped } from './typed'

test.each([
  ['2026/5/3', undefined, '2026-05-03'],
  ['3-5-2026', undefined, '2026-05-03'],
  ['20260503', undefined, '2026-05-03'],
  ['٢٠٢٦/٠٥/٠٣', undefined, '2026-05-03'],
  ['2026/05/03 09:30 م', undefined, '2026-05-03 21:30'],
  ['2026/05/03 12:05 AM', undefined, '2026-05-03 00:05'],
  ['21:30', 'time', '21:30'],
  ['2026/05', 'month', '2026-05-01'],
  ['5/2026', 'month', '2026-05-01'],
  ['2026', 'year', '2026-01-01'],
  ['2026/05', undefined, undefined],
  ['31/2/2026', undefined, undefined],
  ['2026/05/03 13:00 pm', undefined, undefined],
  ['tomorrow', undefined, undefined],
] as const)('"%s" in a field of kind %s is %s', (typed, kind, read) => {
  const date = readTyped(typed, kind)
  // The length of the expected text selects the pattern: 5, 10 or 16 characters. So the current
  // time, which remains in a date typed without one, is not compared.
  const form = ['HH:mm', 'YYYY-MM-DD', 'YYYY-MM-DD HH:mm'].find(pattern => pattern.length === read?.length)
  expect(date ? dayjs(date).format(form) : undefined).toBe(read)
})
