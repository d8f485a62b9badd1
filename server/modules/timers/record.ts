/*
 * Works out how long members worked on records of any kind, which a timer names by `target_type`
 * and `target_id`. The lookups take a list of ids, ask the database once for all of them and
 * answer in the order of the ids. `timed` relies on this order, because it hands them to a record
 * as fields that are computed for many rows at once.
 */
import { and, eq, isNull, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { one, record, type Field, type RecordFrom } from '../../core/record'
import { shortMember } from '../team/members'
import { timers } from './tables'

type Timer = typeof timers.$inferSelect

/**
 * Whole seconds, rounded down: 90.7 seconds give 90. A start that lies in the future gives 0
 * instead of a negative duration.
 */
export const secondsSince = (start: Date) => Math.max(0, Math.floor((Date.now() - start.getTime()) / 1000))

export const timerRecord = record(timers, {
  operator: one('member_id', () => shortMember),
  // A stopped timer shows its stored seconds, even if they are 0, and a running one those up to
  // now.
  duration: (_, rows: Timer[]) => rows.map(({ duration, started_at }) => duration ?? secondsSince(started_at)),
})

export type TimerLog = RecordFrom<typeof timerRecord>

const ofTargets = (type: string, ids: number[]) => and(eq(timers.target_type, type), among(timers.target_id, ids))

/** The running timer of each record, or null. */
export const activeTimers = async ({ db }: Context, type: string, ids: number[]) => {
  const running = await db
    .select()
    .from(timers)
    .where(and(ofTargets(type, ids), isNull(timers.stopped_at)))
  return ids.map(id => running.find(({ target_id }) => target_id === id) ?? null)
}

/** The recorded seconds of each record, without running timers. */
export const loggedSeconds = async ({ db }: Context, type: string, ids: number[]) => {
  const sums = await db
    .select({ id: timers.target_id, seconds: sql<number>`sum(${timers.duration})`.mapWith(Number) })
    .from(timers)
    .where(ofTargets(type, ids))
    .groupBy(timers.target_id)
  // A record without timers has no group, and the sum is null if its only timer still runs. Both
  // become 0.
  return ids.map(id => sums.find(sum => sum.id === id)?.seconds || 0)
}

/** For kinds of records whose working time is recorded: `record(tasks, timed(type))`. */
export const timed = (type: string) => {
  const idsOf = (rows: { id: number }[]) => rows.map(({ id }) => id)
  return {
    active_timer: (context, rows) => activeTimers(context, type, idsOf(rows)),
    timers_sum_duration: (context, rows) => loggedSeconds(context, type, idsOf(rows)),
  } satisfies { active_timer: Field<Timer | null>; timers_sum_duration: Field<number> }
}
