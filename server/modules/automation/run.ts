/*
 * Listens to record changes and carries out the actions of the events that wait for them. Each
 * source first names the event that a change stands for; then the active triggers are looked up,
 * the record is read once for all of them, and their actions run one after another. Reading and
 * each action run in `apart`, so a failure ends up as a row of the runs table instead of stopping
 * the change.
 */
import { eventTriggerTypes, type EventTriggerAction, type SourceKey } from '@contract/automation'
import { and, eq } from 'drizzle-orm'
import { undoneAlone, type Context } from '../../core/context'
import type { Db } from '../../core/database'
import { onRecordEvent, type RecordEvent } from '../../core/events'
import { Refusal } from '../../core/refusal'
import { logFailure } from '../../core/start'
import { say } from '../../core/texts'
import { actions } from './actions'
import { sources, type Happening } from './sources'
import { eventRuns, eventTriggers, type EventRow } from './tables'

/** Runs work whose failure must not harm the change that started it. If it fails, only its own changes are undone. */
const apart = async <T>(context: Context, events: EventRow[], work: (context: Context) => Promise<T>) => {
  try {
    return await undoneAlone(context, work)
  } catch (failure) {
    if (!(failure instanceof Refusal)) logFailure('automation', failure)
    const reason = failure instanceof Refusal ? failure.text : 'failed'
    const error = { en: say('en', reason), ar: say('ar', reason) }
    // Written through the outer context, because whatever was written inside `work` is undone by
    // now. The caller gets undefined, which `hear` takes as a reason to run no actions.
    await context.db.insert(eventRuns).values(events.map(({ id }) => ({ event_id: id, error })))
  }
}

const carryOut = (context: Context, event: EventRow, { trigger, details }: EventTriggerAction, happening: Happening) =>
  apart(context, [event], async inside => {
    const { ids } = await actions[trigger!].run(inside, details, happening, event)
    await inside.db.insert(eventRuns).values(ids.map(outbox_id => ({ event_id: event.id, outbox_id })))
  })

/** Read once per transaction, because one transaction may create thousands of leads. */
const known = new WeakMap<Db, Map<string, EventRow[]>>()

const waitingFor = async ({ db }: Context, source: SourceKey, name: string) => {
  const byEvent = known.get(db) ?? known.set(db, new Map()).get(db)!
  // An empty list is kept too, so further changes of the same kind cost no query. A trigger that
  // is edited later in the same transaction is not noticed.
  const key = `${source} ${name}`
  if (!byEvent.has(key)) {
    const { active, trigger, trigger_event, id } = eventTriggers
    const waits = and(eq(active, true), eq(trigger, source), eq(trigger_event, name))
    byEvent.set(key, await db.select().from(eventTriggers).where(waits).orderBy(id))
  }
  return byEvent.get(key)!
}

const hear = async (context: Context, source: SourceKey, name: string, change: RecordEvent) => {
  const { read } = sources[source]
  if (!eventTriggerTypes[source].apps.some(app => context.tenant.apps.includes(app))) return
  const events = await waitingFor(context, source, name)
  if (!events.length) return
  // A source without `read` gives an empty object, which still lets the actions run. Undefined
  // stops them: either reading failed, or the change turned out to be no event.
  const happening = read ? await apart(context, events, inside => read(inside, change)) : {}
  if (happening)
    for (const event of events) for (const action of event.actions) await carryOut(context, event, action, happening)
}

onRecordEvent(async (context, change) => {
  for (const source of Object.keys(sources) as SourceKey[]) {
    const name = sources[source].eventOf(change)
    if (name) await hear(context, source, name, change)
  }
})
