import { shallowRef } from 'vue'
import type { AnyRecord } from '@/core/crud'

/** A record whose working time is recorded. */
export interface TimedRecord extends AnyRecord {
  id: number
  active_timer?: { started_at?: string; member_id?: number } | null
  /** In seconds. */
  timer_duration?: number | null
  timers_sum_duration?: number | null
}

export const loggedSeconds = (record: TimedRecord) =>
  Number(('timer_duration' in record ? record.timer_duration : record.timers_sum_duration) ?? 0)

/** The recorded time plus the time of a running timer. */
export const workedSeconds = (record: TimedRecord, now: number) => {
  const started = record.active_timer?.started_at
  // The device's clock may be behind the server's.
  return loggedSeconds(record) + (started ? Math.max(0, (now - Date.parse(started)) / 1000) : 0)
}

/** The timer that was started last on this screen. It has ended the one that its member had on another record. */
export const lastStarted = shallowRef<{ target_type: string; target_id: number; member_id?: number }>()

/** In the form "26:03:04". Hours are not converted into days. */
export const clockText = (seconds: number) => {
  const whole = Math.floor(seconds)
  return [whole / 3600, (whole % 3600) / 60, whole % 60]
    .map(part => String(Math.floor(part)).padStart(2, '0'))
    .join(':')
}
