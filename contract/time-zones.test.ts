/*
 * Checks the conversion between a moment and a clock in both directions, around the days on which
 * the offset changes.
 */
import { expect, test } from 'vitest'
import { momentOn, onClock } from './time-zones'

// In Cairo, summer time begins on 24 April 2026 and ends on 30 October, both at midnight.
test.each([
  ['in winter', '2026-04-19', 16 * 60, '2026-04-19T14:00'],
  ['in summer', '2026-04-26', 16 * 60, '2026-04-26T13:00'],
  ['on what is still the day before in UTC', '2026-07-01', 60, '2026-06-30T22:00'],
  ['just after the change', '2026-04-24', 60, '2026-04-23T22:00'],
  ['the first of an hour that comes twice', '2026-10-29', 23 * 60 + 30, '2026-10-29T20:30'],
  ['just after that hour', '2026-10-30', 5, '2026-10-29T22:05'],
])('a moment and what a clock shows lead to each other: %s', (_, day, minutes, moment) => {
  expect(momentOn(day, minutes, 'Africa/Cairo').toISOString().slice(0, 16)).toBe(moment)
  // The added 59 seconds must not count, because the clock shows only whole minutes begun.
  expect(onClock(new Date(`${moment}:59Z`), 'Africa/Cairo')).toEqual({ day, minutes })
})

test('a time that the clocks skip comes once they have; minutes run on into the next day', () => {
  // Clocks jump from 00:00 to 01:00, so 00:30 becomes 01:30, which is 22:30 UTC.
  expect(momentOn('2026-04-24', 30, 'Africa/Cairo').toISOString()).toBe('2026-04-23T22:30:00.000Z')
  expect(momentOn('2026-04-23', 24 * 60 + 6 * 60, 'Africa/Cairo').toISOString()).toBe('2026-04-24T03:00:00.000Z')
})
