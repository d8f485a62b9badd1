import { appOfPath, type PermissionKey } from '@contract/apps'
import { isTruthy } from '@contract/values'
import { and, desc, eq, getTableColumns, gte, inArray, lte, or, sql, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { keysToSeeAll, visibility } from './access'
import { done, paged, paging } from './answers'
import { markOf } from './columns'
import { nextNumber, workingBranch } from './branch-numbers'
import type { Context } from './context'
import { asBorder, asDay } from './dates'
import { del, get, post, put, type Access, type Endpoint } from './endpoint'
import { changingTables, raise, type Changes } from './events'
import { exportedPage, exportRows, type SheetColumn } from './export'
import { readInput } from './input'
import { asId, asIds, asList } from './query'
import { record, type Fields, type RecordType } from './record'
import { invalid, notFound, type FieldErrors } from './refusal'
import { countRows } from './totals'
import { showsRecords } from './visible-record'

type Row = Record<string, any>

interface Rights {
  view?: PermissionKey | PermissionKey[]
  create?: PermissionKey | PermissionKey[]
  update?: PermissionKey | PermissionKey[]
  delete?: PermissionKey | PermissionKey[]
}

export interface ResourceOptions extends Access {
  /** The only fields that a request can write. */
  fields: readonly string[]
  /** Columns in which the `search` of a list looks. */
  search?: readonly string[]
  /** Columns that a list can be narrowed by, under their own names; several values are alternatives. */
  filters?: readonly string[]
  /** Further narrowing, by the name of the query field. */
  where?: Record<string, (value: any, context: Context) => SQL | undefined | Promise<SQL | undefined>>
  /** Applies to every reading and writing of these records. */
  scope?: (context: Context) => SQL | undefined | Promise<SQL | undefined>
  /** The column that names the member whose record it is: lists then follow the rules of record access. */
  member?: string
  order?: SQL[]
  /** Without paging a list is answered whole. */
  paged?: boolean
  perPage?: number
  extra?: (context: Context, where: SQL | undefined) => Promise<unknown>
  /** Offers the list as a spreadsheet: whole with `exportable`, or the 500 records of the part `should_export`. */
  sheet?: SheetColumn[]
  rights?: Rights
  /** False for measurements, which are no change that anybody waits for. */
  events?: boolean
  methods?: readonly ('list' | 'get' | 'create' | 'update' | 'delete')[]
  /** Fields that a form leaves out when they have been emptied. */
  clearedWhenMissing?: readonly string[]
  /** Rules beyond those of the columns; may also complete the values. */
  check?: (context: Context, values: Row, before?: Row) => FieldErrors | void | Promise<FieldErrors | void>
  /** Stores what belongs to the record but lies in other tables, and may answer what has changed there, as `tie` does. */
  saved?: (context: Context, row: Row, body: Row, before?: Row) => Promise<Changes | void>
  /** Stands in for removing the row. */
  remove?: (context: Context, row: Row) => unknown
}

export const equals = (column: PgColumn, value: unknown): SQL | undefined => {
  const values = asList(value)
  const read = column.dataType === 'boolean' ? values.map(isTruthy) : values
  if (column.dataType === 'number' && read.some(entry => !Number.isFinite(Number(entry)))) return sql`false`
  return read.length ? inArray(column, read) : undefined
}

const escaped = (text: string) => `%${text.replace(/[\\%_]/g, '\\$&')}%`

export const matches = (columns: PgColumn[], text: unknown): SQL | undefined => {
  if (typeof text !== 'string' || !text.trim()) return undefined
  const pattern = escaped(text.trim())
  return or(
    ...columns.map(column =>
      markOf(column).kind === 'localText'
        ? sql`(${column}->>'en' ilike ${pattern} or ${column}->>'ar' ilike ${pattern})`
        : sql`${column}::text ilike ${pattern}`,
    ),
  )
}

/** Between two moments or days, the last one included, or since the only one. */
export const during = (column: PgColumn, value: unknown, context: Context): SQL | undefined => {
  const ofDays = column.columnType === 'PgDateString'
  const [from, to] = asList(value).map((border, index) =>
    ofDays ? asDay(border, context) : asBorder(border, context, index > 0),
  )
  return and(from ? gte(column, from) : undefined, to ? lte(column, to) : undefined)
}

/** The working branch narrows records of branches: the one asked for, "all", or the one of the header. */
export const inWorkingBranch = ({ query, branch }: Context, column?: PgColumn) => {
  const wanted = query.branch_id || branch
  return column && wanted && wanted !== 'all' ? equals(column, wanted) : undefined
}

/** List, reading, creating, changing and deleting of one kind of record, under one path. */
export const resource = <T extends PgTable, F extends Fields>(
  path: string,
  described: T | RecordType<T, F>,
  options: ResourceOptions,
): Endpoint[] => {
  const type = ('complete' in described ? described : record(described)) as unknown as RecordType
  const table = type.table
  const columns = getTableColumns(table) as Record<string, PgColumn>
  const {
    fields,
    search = [],
    filters = [],
    rights = {},
    methods = ['list', 'get', 'create', 'update', 'delete'],
  } = options
  const access = (can?: PermissionKey | PermissionKey[]): Access => ({ for: options.for, app: options.app, can })

  const widening = keysToSeeAll(options.app ?? appOfPath(path))

  const visible = async (context: Context) =>
    and(
      await options.scope?.(context),
      options.member ? await visibility().recordAccess(context, columns[options.member], widening) : undefined,
      visibility().withinFilters(context, table),
    )

  /** All of these records or none. To be changed they are held, so that nobody changes them in between. */
  const find = async (context: Context, given: unknown[], { hold = false } = {}) => {
    const ids = [...new Set(given.map(asId))]
    if (!ids.length || ids.includes(undefined)) throw notFound()
    const query = context.db
      .select()
      .from(table)
      .where(and(inArray(columns.id, ids), await visible(context)))
      .orderBy(columns.id)
    const rows = (await (hold ? query.for('update') : query)) as Row[]
    if (rows.length < ids.length) throw notFound()
    return rows
  }

  const full = async (context: Context, row: Row) => (await type.complete(context, [row] as any))[0]

  const list = async (context: Context) => {
    const { query, db } = context
    const conditions = [await visible(context), inWorkingBranch(context, columns.branch_id)]
    conditions.push(
      matches(
        search.map(name => columns[name]),
        query.search,
      ),
    )
    for (const name of filters) if (name in query) conditions.push(equals(columns[name], query[name]))
    for (const [name, where] of Object.entries(options.where ?? {}))
      if (name in query) conditions.push(await where(query[name], context))
    const where = and(...conditions)
    const order = options.order ?? [desc(columns.id)]
    const exported = options.sheet && exportedPage(context)
    if (!exported && options.paged === false) {
      const extra = await options.extra?.(context, where)
      return { data: await type.select(context, where, order), ...(extra !== undefined && { extra }) }
    }
    const page = exported ?? paging(context, options.perPage)
    const rows = await db
      .select()
      .from(table)
      .where(where)
      .orderBy(...order)
      .limit(page.per_page)
      .offset(page.offset)
    const records = await type.complete(context, rows as any)
    if (exported) return exportRows(context, options.sheet!, records)
    const whole = rows.length < page.per_page && (rows.length > 0 || page.page === 1)
    const total = whole ? page.offset + rows.length : await countRows(context, table, where)
    return paged(records, total, page, await options.extra?.(context, where))
  }

  const tell = async (context: Context, event: Omit<Parameters<typeof raise>[1], 'table'>) => {
    if (options.events !== false) await raise(context, { ...event, table })
  }

  const create = async (context: Context) => {
    const errors: FieldErrors = {}
    const { body } = context
    const branch = columns.display_id && { branch_id: body.branch_id || (await workingBranch(context)) }
    const written = branch ? [...fields, 'branch_id'] : fields
    const values = await readInput(context, table, written, { ...body, ...branch }, { errors })
    await check(context, values)
    if (branch) values.display_id = await nextNumber(context, table, values.branch_id as number)
    const [row] = (await context.db
      .insert(table)
      .values(values as any)
      .returning()) as Row[]
    await options.saved?.(context, row, context.body)
    const saved = await full(context, row)
    await tell(context, { name: 'created', record: saved })
    return done(context, 'created', saved)
  }

  const check = async (context: Context, values: Row, before?: Row) => {
    const errors = await options.check?.(context, values, before)
    if (errors && Object.keys(errors).length) throw invalid(errors)
  }

  const change = async (context: Context, id: string, names: readonly string[], body: Row) => {
    const [before] = await find(context, [id], { hold: true })
    const values = await readInput(context, table, names, body, { partial: true })
    await check(context, values, before)
    const [row] = (await context.db
      .update(table)
      .set({ ...values, updated_at: new Date() } as any)
      .where(eq(columns.id, before.id))
      .returning()) as Row[]
    const changes = (await options.saved?.(context, row, body, before)) ?? {}
    const saved = await full(context, row)
    await tell(context, { name: 'updated', record: saved, before, after: row, changes })
    return done(context, 'updated', saved)
  }

  const update = async (context: Context) => {
    const cleared = Object.fromEntries((options.clearedWhenMissing ?? []).map(name => [name, null]))
    return change(context, context.params.id, fields, { ...cleared, ...context.body })
  }

  const updateField = async (context: Context) => {
    const { id, field } = context.params
    if (!fields.includes(field)) throw notFound()
    return change(context, id, [field], { ...context.body, [field]: context.body.value })
  }

  const remove = async (context: Context) => {
    const ids = context.params.id ? [context.params.id] : asIds(context.query.ids ?? context.body.params?.ids)
    const rows = await find(context, ids, { hold: true })
    if (options.remove) for (const row of rows) await options.remove(context, row)
    else
      await context.db.delete(table).where(
        inArray(
          columns.id,
          rows.map(({ id }) => id),
        ),
      )
    for (const row of rows) await tell(context, { name: 'deleted', record: row })
    return done(context, 'deleted')
  }

  const endpoints = {
    list: [get(path, list, access(rights.view))],
    get: [
      get(
        `${path}/{id}`,
        async context => ({ data: await full(context, (await find(context, [context.params.id]))[0]) }),
        access(rights.view),
      ),
    ],
    create: [post(path, create, access(rights.create))],
    update: [
      put(`${path}/{id}`, update, access(rights.update)),
      put(`${path}/{id}/{field}`, updateField, access(rights.update)),
    ],
    delete: [del(`${path}/{id}`, remove, access(rights.delete)), del(path, remove, access(rights.delete))],
  }
  const changing = methods.some(method => method !== 'list' && method !== 'get')
  if (changing && options.events !== false) changingTables.add(table)
  // Below another record, the path has a say about what is there.
  if (methods.includes('get') && !path.includes('{'))
    showsRecords({ table, endpoint: endpoints.get[0], scope: visible })
  return methods.flatMap(method => endpoints[method])
}
