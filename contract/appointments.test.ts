/*
 * Checks that weekly hours keep their clock time in the member's zone, whatever offset they were
 * saved with.
 */
import { expect, test } from 'vitest'
import { slotsBetween } from './appointments'

// Mondays from nine to ten, saved in winter.
const mondays = (time_zone: string, offset: string) => [
  { week_day: 1, start: `2026-01-07T09:00${offset}`, end: `2026-01-07T10:00${offset}`, time_zone },
]

// Nine in Cairo is 07:00 UTC in March but 06:00 in July.
test.each([
  ['in winter', mondays('Africa/Cairo', '+02:00'), '2026-03-02', ['03-02T07:00', '03-02T07:30']],
  ['by summer time', mondays('Africa/Cairo', '+02:00'), '2026-07-06', ['07-06T06:00', '07-06T06:30']],
  ['not on other days', mondays('Africa/Cairo', '+02:00'), '2026-03-03', []],
  [
    'on what is still Sunday elsewhere',
    mondays('Australia/Brisbane', '+10:00'),
    '2026-03-01',
    ['03-01T23:00', '03-01T23:30'],
  ],
])("weekly hours go by the member's own clock: %s", (_, ranges, day, expected) => {
  // The slice keeps month to minute in UTC, such as `03-02T07:00`.
  const slots = slotsBetween(ranges, new Date(`${day}T00:00Z`), new Date(`${day}T23:59Z`))
  expect(slots.map(slot => slot.toISOString().slice(5, 16))).toEqual(expected)
})
