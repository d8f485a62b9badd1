import { getTableColumns } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { isDeepStrictEqual } from 'node:util'
import { markOf } from './columns'
import type { Context } from './context'

type Row = Record<string, any>
type Change = [old: unknown, new: unknown]
export type Changes = Record<string, Change>

export interface RecordEvent {
  /** "created", "updated", "deleted", or a name of the app's own. */
  name: string
  table: PgTable
  /** The record in its full form, of a deleted one its row; without its secrets. */
  record: Row
  /** What an update has changed, by field. Of secrets it tells only that they are others now. */
  changes: Changes
}

type Raised = Pick<RecordEvent, 'name' | 'table' | 'record'> & {
  /** The stored rows, from which the changes are found. */
  before?: Row
  after?: Row
  /** For changes that are not to be seen in the columns. */
  changes?: Changes
}

type Listener = (context: Context, event: RecordEvent) => unknown

const listeners: Listener[] = []

/** The kinds of records that can be changed, whose events others may therefore wait for. */
export const changingTables = new Set<PgTable>()

/** Listeners run inside the transaction of the change: what they write stands or falls with it. */
export const onRecordEvent = (listener: Listener) => void listeners.push(listener)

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

export const raise = async (context: Context, { name, table, record, before, after = record, changes }: Raised) => {
  const columns = getTableColumns(table) as Record<string, PgColumn>
  const told = Object.entries(record).filter(([field]) => !(field in columns && markOf(columns[field]).secret))
  const event: RecordEvent = {
    name,
    table,
    record: Object.fromEntries(told),
    changes: { ...(before && changesBetween(columns, before, after)), ...changes },
  }
  for (const listener of listeners) await listener(context, event)
}
