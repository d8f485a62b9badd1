import type { PgTable } from 'drizzle-orm/pg-core'
import type { Context } from './context'

export interface RecordEvent {
  /** "created", "updated", "deleted", or a name of the app's own. */
  name: string
  table: PgTable
  record: Record<string, any>
  before?: Record<string, any>
}

type Listener = (context: Context, event: RecordEvent) => unknown

const listeners: Listener[] = []

/** Listeners run inside the transaction of the change: what they write stands or falls with it. */
export const onRecordEvent = (listener: Listener) => void listeners.push(listener)

export const raise = async (context: Context, event: RecordEvent) => {
  for (const listener of listeners) await listener(context, event)
}
