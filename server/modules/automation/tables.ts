import { eventTriggerTypes, type EventTriggerAction, type SourceKey } from '@contract/automation'
import { text } from 'drizzle-orm/pg-core'
import { flag, json, list, ref, table } from '../../core/columns'
import { outbox } from '../../core/outbox'
import type { Locale } from '../../core/texts'
import { members } from '../team/tables'

export const eventTriggers = table('event_triggers', {
  name: text().notNull(),
  active: flag(true),
  trigger: text({ enum: Object.keys(eventTriggerTypes) as [SourceKey] }).notNull(),
  trigger_event: text().notNull(),
  actions: list<EventTriggerAction>(),
  /** The member who changed the actions last. WhatsApp messages use his channel. */
  member_id: ref(() => members).notNull(),
})

/** The result of one action: the message that it has created, or why there is none. */
export const eventRuns = table(
  'event_trigger_runs',
  {
    event_id: ref(() => eventTriggers, 'cascade').notNull(),
    outbox_id: ref(() => outbox),
    error: json<Record<Locale, string>>(),
  },
  { indexes: [['event_id', 'created_at']] },
)

export type EventRow = typeof eventTriggers.$inferSelect
