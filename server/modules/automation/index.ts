/*
 * Lets administrators manage event triggers and checks what they enter. On a save, `complete`
 * notes who changed the actions, and `check` returns faults by field, leaving the details of an
 * action to the `faults` function of its kind. A record that is read also carries its latest run
 * and its latest failure. The bare import of './run' registers the listener that carries the
 * actions out.
 */
import { isDeepStrictEqual } from 'node:util'
import { eventActionTypes, eventTriggerTypes, type ActionKind, type SourceKey } from '@contract/automation'
import { desc, eq, sql } from 'drizzle-orm'
import { defineApp } from '../../core/app-module'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { deliveryStatus, outbox, type DeliveryStatus } from '../../core/outbox'
import { asObject } from '../../core/query'
import { idsOf, record, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { actions } from './actions'
import './run'
import { sample } from './seed'
import { eventRuns, eventTriggers, type EventRow } from './tables'
import { fieldNames } from './texts'

const status = sql<DeliveryStatus>`case when ${eventRuns.error} is not null then 'fail' else ${deliveryStatus} end`

/** The worst result among the actions of the latest run. */
const latestRun =
  ({ failed = false } = {}) =>
  async ({ db, locale }: Context, rows: EventRow[]) => {
    // Distinct-on keeps the first row of each event in the sort order: the newest time, then the
    // worst status at that time. One failed and one pending message of the same moment therefore
    // give 'fail'. A status outside the array has a null position, which PostgreSQL sorts last.
    const found = await db
      .selectDistinctOn([eventRuns.event_id], {
        id: eventRuns.event_id,
        at: eventRuns.created_at,
        status,
        error: sql<string | null>`coalesce(${eventRuns.error} ->> ${locale}::text, ${outbox.error})`,
      })
      .from(eventRuns)
      .leftJoin(outbox, eq(outbox.id, eventRuns.outbox_id))
      .where(sql`${among(eventRuns.event_id, idsOf(rows))} and ${failed ? sql`${status} = 'fail'` : sql`true`}`)
      .orderBy(
        eventRuns.event_id,
        desc(eventRuns.created_at),
        sql`array_position(array['fail', 'pending', 'queued'], ${status})`,
      )
    // Keeps the order and length of `rows`, with null for an event that has no matching run.
    return rows.map(({ id }) => found.find(run => run.id === id) ?? null)
  }

const eventRecord = record(eventTriggers, { last_run: latestRun(), last_failure: latestRun({ failed: true }) })

export type EventTrigger = RecordFrom<typeof eventRecord>

const offers = (choices: object, key: unknown) => typeof key === 'string' && Object.hasOwn(choices, key)

const actionFaults = (given: unknown, source: SourceKey) => {
  const { trigger, trigger_event, details } = asObject(given)
  if (!offers(eventActionTypes, trigger)) return { trigger: 'wrong' as const }
  const kind = trigger as ActionKind
  if (!offers(eventActionTypes[kind].events, trigger_event)) return { trigger_event: 'wrong' as const }
  return actions[kind].faults(typeof details === 'object' ? asObject(details) : {}, source)
}

const mostActions = 20

/** The actions run as the member who last changed them. */
const complete = ({ member }: Context, values: Partial<EventRow>, before?: EventRow) => {
  // Compared by content, because the submitted actions are other objects than the stored ones.
  // Renaming an event or switching it off leaves its member as he was.
  if (values.actions && !isDeepStrictEqual(values.actions, before?.actions)) values.member_id = member!.id
}

const check = ({ tenant }: Context, values: Readonly<Partial<EventRow>>, before?: EventRow): FieldErrors => {
  // A partial update is judged together with the stored rest, so changing only the trigger fails
  // if the stored event name does not belong to the new one.
  const event = { ...before, ...values } as EventRow
  const source = eventTriggerTypes[event.trigger]
  if (!source.apps.some(app => tenant.apps.includes(app))) return { trigger: 'wrong' }
  if (!offers(source.events, event.trigger_event)) return { trigger_event: 'wrong' }
  if (!event.actions.length) return { actions: 'required' }
  if (event.actions.length > mostActions) return { actions: 'too_long' }

  const errors: FieldErrors = {}
  // The index leads a fault back to its action: a wrong event name in the second one becomes
  // `actions.1.trigger_event`.
  for (const [index, action] of event.actions.entries())
    for (const [field, fault] of Object.entries(actionFaults(action, event.trigger)))
      if (fault) errors[`actions.${index}.${field}`] = fault
  return errors
}

/** An event can send everybody's records to outsiders, so only administrators may set one up. */
const endpoints = resource('modules/common/core/events', eventRecord, {
  fields: ['name', 'active', 'trigger', 'trigger_event', 'actions'],
  search: ['name'],
  rights: { view: 'admin', create: 'admin', update: 'admin', delete: 'admin' },
  complete,
  check,
})

export default defineApp({ endpoints, sample, fieldNames })
