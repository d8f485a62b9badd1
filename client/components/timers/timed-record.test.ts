import { expect, it } from 'vitest'
import { clockText, workedSeconds, type TimedRecord } from './timed-record'

const now = Date.parse('2026-04-05T12:00:00Z')
const active_timer = { started_at: '2026-04-05T11:59:30Z' }

it.each<[Partial<TimedRecord>, string]>([
  [{ timers_sum_duration: 3725 }, '01:02:05'],
  [{ timer_duration: null, timers_sum_duration: 3725 }, '00:00:00'],
  [{ timer_duration: 60, active_timer }, '00:01:30'],
  [{ timer_duration: 26 * 3600, active_timer: { started_at: '2026-04-05T12:00:02Z' } }, '26:00:00'],
])('shows the time worked on %j', (record, text) =>
  expect(clockText(workedSeconds({ id: 1, ...record }, now))).toBe(text),
)
