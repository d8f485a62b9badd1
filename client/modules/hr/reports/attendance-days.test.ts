/*
 * Checks the list of days in a month and the marks of single days for one employee. All cases
 * share a fixed `now`, one holiday and one absence, so each expected tone follows from the day and
 * the attendances passed to `tones`.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { daysOfMonth, marksOfDay, type Attendance, type Employee } from './attendance-days'

const employee = { id: 7, days_off: ['2026-03-06'] } as unknown as Employee
const now = new Date('2026-03-10T16:00:00')
const circumstances = {
  now,
  holidays: [{ id: 1, title: 'Feast', starts_at: '2026-02-27T10:00:00', ends_at: '2026-03-02T09:00:00' }],
  absences: [{ employee_id: 7, absent_starts_at: '2026-03-04', absent_ends_at: '2026-03-05' }] as any[],
}
const attendance = (values: Partial<Attendance>) =>
  ({
    checkout_at: null,
    checkin_delay_minutes: 0,
    checkout_early_minutes: 0,
    shift: { name: 'Day' },
    ...values,
  }) as Attendance
const tones = (day: string, ...attendances: Partial<Attendance>[]) =>
  marksOfDay(employee, attendances.map(attendance), day, circumstances).map(({ tone }) => tone)

// Code under test that asks for a store needs an active Pinia, and a new one keeps state from
// passing between tests.
beforeEach(() => void setActivePinia(createPinia()))

test('a month has its days, also in a leap year', () => {
  // Months count from zero, so 1 is February.
  expect(daysOfMonth({ month: 1, year: 2028 }).at(-1)).toBe('2028-02-29')
})

test('a day shows what is free, who came how, and who was missing', () => {
  const closed = { checkout_at: '2026-03-10T15:00:00' }
  // The holiday ends at 09:00 on this day, which still counts as a whole.
  expect(tones('2026-03-02')).toEqual(['dark'])
  // A day off hides the attendance.
  expect(tones('2026-03-06', closed)).toEqual(['weekend'])
  expect(tones('2026-03-07')).toEqual(['light'])
  expect(tones('2026-03-10', closed, { ...closed, checkin_delay_minutes: 5 })).toEqual(['primary', 'danger'])
  // Leaving early outweighs the delay of 5 minutes.
  expect(tones('2026-03-10', { ...closed, checkin_delay_minutes: 5, checkout_early_minutes: 1 })).toEqual(['warning'])
  expect(tones('2026-03-10', { shift_ends_at: '2026-03-10T17:00:00' })).toEqual(['success'])
  // Without a checkout, a shift that ended one minute before `now` is overdue, while the one above
  // still has an hour to go.
  expect(tones('2026-03-10', { shift_ends_at: '2026-03-10T15:59:00' })).toEqual(['danger'])
  const texts = ['2026-03-05', '2026-03-09'].map(day => marksOfDay(employee, [], day, circumstances)[0].text)
  // Absence and missing attendance share the tone `light`, so only their texts can tell them
  // apart.
  expect(new Set(texts).size).toBe(2)
})
