/*
 * Checks how the many forms in which periods are sent become first and last days, both for single
 * queries and for ranges of whole months.
 */
import { expect, test } from 'vitest'
import { offsetOfZone } from '@contract/time-zones'
import { askedPeriod, asMonths } from './periods'

const march = ['2025-03-01', '2025-03-31']

// Pickers count months from 0, so month 2 is March and month 12 yields nothing. In a range, the
// first border gives its month's first day and the second its last.
test.each([
  [{ month: { month: '2', year: '2025' } }, march],
  [{ month: '{"month":1,"year":2024}' }, ['2024-02-01', '2024-02-29']],
  [{ month: '2025-03' }, march],
  // In Egypt it is already March.
  [{ month: '2025-02-28T22:00:00.000Z' }, march],
  [{ date_month: 'Sat Mar 15 2025 00:00:00 GMT+0200', year: '2020' }, march],
  [{ date_range: ['{"month":10,"year":2024}', { month: 2, year: 2025 }] }, ['2024-11-01', '2025-03-31']],
  [{ date: '2025-03-04T22:30:00.000Z' }, ['2025-03-05', '2025-03-05']],
  [{ date_year: '2025', quarter: '4' }, ['2025-10-01', '2025-12-31']],
  [{ start_year: '2026', end_year: '2024' }, ['2024-01-01', '2026-12-31']],
  [{ month: { month: 12, year: 2025 } }, []],
  [{ month: '3', year: '275760' }, []],
])('%j asks for %j', (query, period) => expect(askedPeriod({ query, timeZone: 'Africa/Cairo' })).toEqual(period))

test.each(['+03:00', 'UTC', '-05:00'])('a range is read as whole months at %s', timeZone => {
  const behind = offsetOfZone(timeZone)
  // Turns local time into a UTC moment: at +03:00 the offset is -180, so midnight on 1 March
  // becomes 21:00 UTC on 29 February.
  const local = (time: string) => new Date(Date.parse(time) + behind * 60_000).toISOString()
  // At -05:00 the first range begins on 29 February locally; only the check for month borders in
  // UTC makes it March.
  for (const range of [
    ['Fri Mar 01 2024 00:00:00 GMT+0000', 'Fri May 31 2024 23:59:59 GMT+0000'],
    [local('2024-03-01T00:00:00Z'), local('2024-05-31T23:59:59.999Z')],
    [local('2024-03-10T00:00:00Z'), local('2024-05-20T00:00:00Z')],
    [
      { month: 2, year: 2024 },
      { month: 4, year: 2024 },
    ],
  ])
    expect(asMonths(range, { timeZone })).toEqual(['2024-03-01', '2024-05-31'])
})
