import { and, eq, getTableColumns, isNull, or, sql, type SQL } from 'drizzle-orm'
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
  /** Whether the caller may also change this record. */
  mayChange(context: Context, row: Record<string, any>): boolean
}

/** The endpoints that show single records, by the name of their kind. */
const views = new Map<string, View[]>()

export const showsRecords = (view: View) => {
  const kind = kindOf(view.table)
  views.set(kind, [...(views.get(kind) ?? []), view])
}

type Rule = (context: Context, purpose: Purpose) => Promise<SQL>

interface OwnRule {
  table: PgTable
  rule: Rule
  /** For rows that stay when the record above them is deleted: which of them still belong to something. */
  remaining?: (context: Context) => Promise<SQL>
}

const ownRules = new Map<string, OwnRule>()

/**
 * For records that have no `resource`: says which of them the caller may open. Comments, timers and the like ask for
 * it.
 */
export const opensRecords = (table: PgTable, rule: Rule, remaining?: OwnRule['remaining']) =>
  void ownRules.set(kindOf(table), { table, rule, remaining })

/** The path of the request names another record. */
const withoutPath = (context: Context) => ({ ...context, params: {} })

/** For rows that refer to records of any kind by two columns: only rows whose record the caller may open. */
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
        if (!refusalOf(context, endpoint)) within(table, await scope(withoutPath(context), purpose))
  }
  return or(...open) ?? sql`false`
}

/** For such rows too: only those whose record still exists. Deleting a record leaves them where they are. */
export const onExistingRecords = async (context: Context, kind: PgColumn, id: PgColumn): Promise<SQL> => {
  const there: SQL[] = []
  for (const { name } of await context.db.selectDistinct({ name: kind }).from(kind.table)) {
    const table = [...tables.keys()].find(known => kindOf(known) === name)
    const columns: Record<string, PgColumn> = table ? getTableColumns(table) : {}
    const remaining = and(
      columns.deleted_at && isNull(columns.deleted_at),
      await ownRules.get(String(name))?.remaining?.(context),
    )
    const exists = table && sql`${id} in (select ${columns.id} from ${table} where ${remaining ?? sql`true`})`
    there.push(and(eq(kind, name), exists)!)
  }
  return or(...there) ?? sql`false`
}

/**
 * The records among these ids that the caller may open, by their ids; see `visibleRecord`. `byRight` leaves only those
 * that he also has the right to change, as their own form requires.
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
    const seen = await scope(withoutPath(context), toChange ? 'update' : 'view')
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
 * The record to which something belongs, such as a comment or a timer. Found by class name and id, if the caller could
 * also open it through a resource. `hold` locks it until this transaction ends. `toChange` finds only records that he
 * could change; it is for callers who see more than that.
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
