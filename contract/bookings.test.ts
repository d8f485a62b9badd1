/*
 * Checks the edges of `timingOf`: minutes are cut toward zero, so -14.9 becomes -14 and is still
 * current.
 */
import { expect, test } from 'vitest'
import { timingOf } from './bookings'

test.each([
  [1, 'upcoming'],
  [0.5, 'current'],
  [-14, 'current'],
  [-14.9, 'current'],
  [-15, 'passed'],
] as const)('a reservation that begins in %d minutes is %s', (minutes, timing) => {
  const now = new Date()
  expect(timingOf(new Date(now.getTime() + minutes * 60_000), now)).toBe(timing)
})
