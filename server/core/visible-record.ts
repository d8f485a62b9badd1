import { and, getTableColumns, or, sql, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import type { Purpose } from './access'
import { among, kindOf, tables } from './columns'
import type { Context } from './context'
import { refusalOf, type Endpoint } from './endpoint'
import { asId } from './query'
import { notFound } from './refusal'

interface View {
  table: PgTable
  endpoint: Endpoint
  scope(context: Context, purpose?: Purpose): Promise<SQL | undefined>
  /** Whether the caller also has the right to change this one. */
  mayChange(context: Context, row: Record<string, any>): boolean
}

/** The endpoints that show single records, by the name of their kind. */
const views = new Map<string, View[]>()

export const showsRecords = (view: View) => {
  const kind = kindOf(view.table)
  views.set(kind, [...(views.get(kind) ?? []), view])
}

type Rule = (context: Context, purpose: Purpose) => Promise<SQL>

const ownRules = new Map<string, { table: PgTable; rule: Rule }>()

/** For records that no resource shows: which of them are open to the caller, for what hangs on them. */
export const opensRecords = (table: PgTable, rule: Rule) => void ownRules.set(kindOf(table), { table, rule })

/** What narrows the list that is asked for has no say about single records. */
const unnarrowed = (context: Context) => ({ ...context, query: {}, params: {} })

/** Of rows that name records of any kind in two columns: those whose record the caller could open. */
export const onVisibleRecords = async (context: Context, kind: PgColumn, id: PgColumn, purpose: Purpose = 'view') => {
  const open: SQL[] = []
  for (const { name } of await context.db.selectDistinct({ name: kind }).from(kind.table)) {
    const within = (table: PgTable, where: SQL = sql`true`) =>
      open.push(
        sql`(${kind} = ${name} and ${id} in (select ${getTableColumns(table).id} from ${table} where ${where}))`,
      )
    const own = ownRules.get(String(name))
    if (own) within(own.table, await own.rule(context, purpose))
    else
      for (const { table, endpoint, scope } of views.get(String(name)) ?? [])
        if (!refusalOf(context, endpoint)) within(table, await scope(unnarrowed(context), purpose))
  }
  return or(...open) ?? sql`false`
}

/**
 * Those of some records that the caller could open, by their ids; otherwise as `visibleRecord`. With `byRight` only those
 * that he has the right to change, as their own form would.
 */
export const visibleRecords = async (
  context: Context,
  model: unknown,
  ids: number[],
  { hold = false, toChange = false, byRight = false } = {},
) => {
  const found = new Map<number, Record<string, any>>()
  for (const { table, endpoint, scope, mayChange } of views.get(String(model)) ?? []) {
    const left = ids.filter(id => !found.has(id))
    if (!left.length || !tables.get(table)?.model || refusalOf(context, endpoint)) continue
    const seen = await scope(unnarrowed(context), toChange ? 'update' : 'view')
    const { id } = getTableColumns(table)
    const query = context.db
      .select()
      .from(table)
      .where(and(among(id, left), seen))
      .orderBy(id)
    for (const row of await (hold ? query.for('update') : query))
      if (!byRight || mayChange(context, row)) found.set(row.id as number, row)
  }
  return found
}

/**
 * The record that something hangs on, as a comment or a timer: by its class name and id, if the caller could open it
 * through a resource too. With `hold`, whoever else holds it waits until this transaction has ended. With `toChange` it is
 * one of those that he could change, for whoever sees more than that.
 */
export const visibleRecord = async (
  context: Context,
  model: unknown,
  given: unknown,
  options?: { hold?: boolean; toChange?: boolean },
) => {
  const id = asId(given)
  const row = id && (await visibleRecords(context, model, [id], options)).get(id)
  if (!row) throw notFound()
  return row
}
