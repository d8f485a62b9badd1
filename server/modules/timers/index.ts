import { and, desc, eq, isNull, sql, type SQL } from 'drizzle-orm'
import { done } from '../../core/answers'
import { defineApp } from '../../core/app-module'
import { takeTurns, type Context } from '../../core/context'
import { post } from '../../core/endpoint'
import { onEventOf } from '../../core/events'
import { readInput } from '../../core/input'
import { Refusal } from '../../core/refusal'
import { resource } from '../../core/resource'
import type { Words } from '../../core/texts'
import { visibleRecord } from '../../core/visible-record'
import { members } from '../team/tables'
import { activeTimers, loggedSeconds, secondsSince, timerRecord } from './record'
import { timers } from './tables'

const path = 'modules/common/resources/timers'

type Timer = typeof timers.$inferSelect
type Target = Pick<Timer, 'target_id' | 'target_type'>

const readTarget = async (context: Context, given: Record<string, unknown>) =>
  (await readInput(context, timers, ['target_id', 'target_type'], given)) as Target

/** What is wrong with working on a record, if anything is. */
type Fault = (context: Context, id: number) => Promise<Words | undefined>

const faults = new Map<string, Fault>()

/** For kinds of records on which nobody works any more once they are done: no timer is started on these. */
export const endsWork = (type: string, fault: Fault) => void faults.set(type, fault)

/** Changes the timer of a record, beginning with the running one, and answers the record's new state. */
const change =
  (step: (context: Context, target: Target, running: Timer | null) => unknown) => async (context: Context) => {
    const target = await readTarget(context, context.body)
    // If two timers are started at the same time, the second request finds the first timer.
    await visibleRecord(context, target.target_type, target.target_id, { hold: true, toChange: true })
    const place: [Context, string, number[]] = [context, target.target_type, [target.target_id]]
    await step(context, target, (await activeTimers(...place))[0])
    const [timer] = await activeTimers(...place)
    const [seconds] = await loggedSeconds(...place)
    // There is no message, because the button itself shows the change.
    return {
      ...done(context, 'updated', { timer, timer_duration: seconds, timers_sum_duration: seconds }),
      title: null,
    }
  }

const end = ({ db }: Context, { id, started_at }: Timer, location: { stopped_location?: string | null }) =>
  db
    .update(timers)
    .set({ ...location, stopped_at: new Date(), duration: secondsSince(started_at) })
    .where(eq(timers.id, id))

/** Ends the timers that still run for something that is done, or for somebody who has gone. */
export const stopTimers = async (context: Context, which: SQL) => {
  const running = and(which, isNull(timers.stopped_at))
  for (const timer of await context.db.select().from(timers).where(running)) await end(context, timer, {})
}

/** Only for data from before 2026-12-30: ends timers that ran on. `ended` gives the `id` and `ended_at` of each. */
export const stopOlderTimers = ({ db }: Context, ended: SQL) =>
  db.execute(sql`
    update ${timers} set stopped_at = ended_at, duration = extract(epoch from ended_at - started_at)::int
    from (${ended}) ended where ended.id = ${timers.id} and stopped_at is null and started_at < ended_at`)

/** Only for data from before 2026-12-30: timers of former members ran on. */
const stopOfFormerMembers = (context: Context) =>
  stopOlderTimers(
    context,
    sql`select ${timers.id}, coalesce(${members.deleted_at}, ${members.updated_at}) as ended_at
      from ${timers} join ${members} on ${members.id} = ${timers.member_id}
      where ${members.deleted_at} is not null or not ${members.activated}`,
  )

onEventOf(members, async (context, { name, record, changes }) => {
  if (name === 'deleted' || (changes.activated && !record.activated))
    await stopTimers(context, eq(timers.member_id, record.id))
})

/**
 * A timer that already runs, perhaps started on another screen, simply continues. Nobody works on two tasks at once, so his
 * timer on another record of this kind ends.
 */
const start = change(async (context, target, running) => {
  if (running) return
  const fault = await faults.get(target.target_type)?.(context, target.target_id)
  if (fault) throw new Refusal(409, fault)
  const { db } = context
  const location = await readInput(context, timers, ['started_location'], context.body)
  const member_id = context.member!.id
  await takeTurns(context, `timers of member ${member_id}`)
  const others = and(
    eq(timers.member_id, member_id),
    eq(timers.target_type, target.target_type),
    isNull(timers.stopped_at),
  )
  for (const other of await db.select().from(timers).where(others))
    await end(context, other, { stopped_location: (location as Partial<Timer>).started_location })
  await db.insert(timers).values({ ...target, ...location, member_id, started_at: new Date() })
})

const stop = change(async (context, _, running) => {
  if (running) await end(context, running, await readInput(context, timers, ['stopped_location'], context.body))
})

const endpoints = [
  post(`${path}/start`, start, { for: 'person' }),
  post(`${path}/stop`, stop, { for: 'person' }),
  ...resource(path, timerRecord, {
    methods: ['list'],
    fields: [],
    scope: async context => {
      const { target_id, target_type } = await readTarget(context, context.query)
      await visibleRecord(context, target_type, target_id)
      return and(eq(timers.target_id, target_id), eq(timers.target_type, target_type))
    },
    order: [desc(timers.started_at), desc(timers.id)],
  }),
]

export default defineApp({ endpoints, needs: { timers_of_former_members: stopOfFormerMembers } })
