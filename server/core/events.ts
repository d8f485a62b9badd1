import { getTableColumns } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { AsyncLocalStorage } from 'node:async_hooks'
import { isDeepStrictEqual } from 'node:util'
import { markOf } from './columns'
import type { Context } from './context'
import { origin } from './origin'

type Row = Record<string, any>
type Change = [old: unknown, new: unknown]
export type Changes = Record<string, Change>

/** An app that tells more than a change adds its names here, so that nobody waits for an event that never comes. */
export type EventName = 'created' | 'updated' | 'deleted' | 'approved' | 'declined' | 'checked_in' | 'checked_out'

export interface RecordEvent {
  name: EventName
  table: PgTable
  /** The full record without its secrets; for a deleted record only its row. */
  record: Row
  /**
   * What an update has changed, by field. For secrets it only says that they have changed. Of a deleted record it tells what
   * its row does not: its lines.
   */
  changes: Changes
  /** The fields of the form that was saved, also those that are no columns. Other changes have none. */
  sent?: Row
}

type Raised = Pick<RecordEvent, 'name' | 'table' | 'record' | 'sent'> & {
  /** The stored row before the change, from which `changes` are worked out. */
  before?: Row
  after?: Row
  /** Changes that the columns do not show. */
  changes?: Changes
}

type Listener = (context: Context, event: RecordEvent) => unknown

const listeners: { hear: Listener; table?: PgTable }[] = []

/** Where listeners and guards stand, and the table that they wait for. The others hear of all tables and choose. */
export const hearers: { madeAt: string; table?: PgTable }[] = []

const noteHearer = (table?: PgTable) => origin.find && hearers.push({ madeAt: origin.find(), table })

/** The tables whose records can change. Other apps may wait for their events. */
export const changingTables = new Set<PgTable>()

/** Listeners run inside the transaction of the change. If it is rolled back, so is what they have written. */
export const onRecordEvent = (listener: Listener) => {
  listeners.push({ hear: listener })
  noteHearer()
}

/** An event of one table, whose columns the type check knows. */
interface EventOf<T extends PgTable> extends Omit<RecordEvent, 'table' | 'record' | 'changes'> {
  record: T['$inferSelect']
  /** The record with its further fields, such as its customer. A deleted one has none. */
  fullRecord: Row
  changes: { [Column in keyof T['$inferSelect']]?: Change }
  /** The changes with those that lie in other tables, such as the lines of a document. */
  allChanges: Changes
}

/** Listens to the records of one table. */
export const onEventOf = <T extends PgTable>(table: T, listener: (context: Context, event: EventOf<T>) => unknown) => {
  const hear: Listener = (context, { table: _, ...event }) =>
    listener(context, { ...event, fullRecord: event.record, allChanges: event.changes } as EventOf<T>)
  listeners.push({ hear, table })
  noteHearer(table)
}

export const hiddenChange: Change = ['••••••', '••••••']

const ownColumns = ['id', 'tenant_id', 'created_at', 'updated_at']

const changesBetween = (columns: Record<string, PgColumn>, before: Row, after: Row) => {
  const changed = Object.keys(columns).filter(
    name => !ownColumns.includes(name) && name in after && !isDeepStrictEqual(before[name], after[name]),
  )
  return Object.fromEntries(
    changed.map(name => [name, markOf(columns[name]).secret ? hiddenChange : [before[name], after[name]]]),
  ) as Changes
}

interface StoredChange {
  table: PgTable
  /** The stored row before the change. */
  before: Row
  /** The row as it is now. A guard that changes it further stores that too, and puts it into this object. */
  after?: Row
  changes: Changes
  sent?: Row
}

type Guard = (context: Context, change: StoredChange) => unknown

const guards: Guard[] = []

/**
 * Guards run when a change is stored and before anybody is told, so that what follows from it is already part of the
 * answer. For a record that is to be deleted there is no `after`. They can refuse the change.
 */
export const guardChanges = (guard: Guard) => {
  guards.push(guard)
  noteHearer()
}

export const runGuards = async (
  context: Context,
  { table, before, after, changes, sent }: Omit<StoredChange, 'changes'> & { changes?: Changes },
) => {
  const columns = getTableColumns(table) as Record<string, PgColumn>
  const all = { ...(after && changesBetween(columns, before, after)), ...changes }
  for (const guard of guards) await guard(context, { table, before, after, changes: all, sent })
}

type Made = Pick<Raised, 'table' | 'record'>

const making = new AsyncLocalStorage<Made[]>()

/** Does some work, and returns with its result the records that it has created. */
export const withMade = async <T>(work: () => T | Promise<T>): Promise<{ result: T; made: Made[] }> => {
  const made = making.getStore() ?? []
  return { result: await making.run(made, work), made }
}

export const raise = async (
  context: Context,
  { name, table, record, before, after = record, changes, sent }: Raised,
) => {
  if (name === 'created') making.getStore()?.push({ table, record })
  const columns = getTableColumns(table) as Record<string, PgColumn>
  const told = { ...record }
  for (const name in columns) if (markOf(columns[name]).secret) delete told[name]
  const event: RecordEvent = {
    name,
    table,
    record: told,
    changes: { ...(before && changesBetween(columns, before, after)), ...changes },
    sent,
  }
  for (const { hear, table: only } of listeners) if (!only || only === table) await hear(context, event)
}
