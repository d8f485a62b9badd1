import type { AnyRecord } from '@/core/crud'

/** A record that is worked on against the clock. */
export interface TimedRecord extends AnyRecord {
  id: number
  active_timer?: { started_at?: string } | null
  /** Seconds. */
  timer_duration?: number | null
  timers_sum_duration?: number | null
}

export const loggedSeconds = (record: TimedRecord) =>
  Number(('timer_duration' in record ? record.timer_duration : record.timers_sum_duration) ?? 0)

/** What has been logged and what a running timer adds to it. */
export const workedSeconds = (record: TimedRecord, now: number) => {
  const started = record.active_timer?.started_at
  // The clock of the device may be behind that of the server.
  return loggedSeconds(record) + (started ? Math.max(0, (now - Date.parse(started)) / 1000) : 0)
}

/** As "26:03:04": the hours are not cut into days. */
export const clockText = (seconds: number) => {
  const whole = Math.floor(seconds)
  return [whole / 3600, (whole % 3600) / 60, whole % 60]
    .map(part => String(Math.floor(part)).padStart(2, '0'))
    .join(':')
}
