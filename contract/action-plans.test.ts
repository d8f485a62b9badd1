import { expect, test } from 'vitest'
import { actionPlanSlotState, monthNearest, plannedOn } from './action-plans'

test.each([
  ['2026-12-10', null, 'upcoming'],
  ['2026-12-09', null, 'past'],
  ['2026-11-20', null, 'past'],
  ['2027-01-05', null, 'upcoming'],
  ['2025-12-20', null, 'past'],
  ['2025-01-01', 7, 'completed'],
])('on 10 December 2026 a visit planned for %s with call %s is %s', (planned_on, call_id, state) =>
  expect(actionPlanSlotState({ planned_on, call_id }, '2026-12-10')).toBe(state),
)

test.each([
  ['2026-04-30T21:00:00Z', 1, '2026-05-01'],
  ['2026-12-31T10:00:00Z', 1, '2027-01-01'],
  ['2026-05-30T21:00:00Z', 31, '2026-05-01'],
  ['2026-06-01T04:00:00Z', 31, '2026-05-01'],
])('a drop at %s on day %i lies in the month of %s', (moment, day, month) =>
  expect(monthNearest(new Date(moment), day)).toBe(month),
)

test('only a leap year has a 29 February', () =>
  expect([plannedOn('2028-02-01', 29), plannedOn('2027-02-01', 29)]).toEqual(['2028-02-29', undefined]))
