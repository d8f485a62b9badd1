import { appOfPath, type AppKey, type PermissionKey } from '@contract/apps'
import { isTruthy } from '@contract/values'
import { and, desc, eq, getTableColumns, gte, inArray, lte, or, sql, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { isDeepStrictEqual } from 'node:util'
import { keysToSeeAll, visibility, type Purpose } from './access'
import { done, paged, paging } from './answers'
import { bodySizes } from './body'
import { among, markOf, tables } from './columns'
import { isNumbered, nextNumber, storedDocument, workingBranch } from './branch-numbers'
import type { Context } from './context'
import { asBorder, asDay } from './dates'
import { del, get, post, put, refusalOf, type Access, type Endpoint } from './endpoint'
import { changingTables, raise, type Changes } from './events'
import { chosenColumns, exportedPage, exportedRange, exportRows, refuseLongExport, type SheetColumn } from './export'
import { holdsNumber, readInput } from './input'
import { takingLines, type AnyLines } from './lines'
import { asId, asIds, asList, asObject } from './query'
import { idsOf, outside, record, type Fields, type RecordOf, type RecordType } from './record'
import { forbidden, invalid, notFound, Refusal, type FieldErrors } from './refusal'
import { anywhere } from './search'
import { countRows } from './totals'
import { showsRecords } from './visible-record'

type Row = Record<string, any>

type RowOf<T extends PgTable> = PgTable extends T ? Row : T['$inferSelect']
type Name<T extends PgTable> = keyof RowOf<T> & string

type Keys = PermissionKey | PermissionKey[]

/**
 * `all`: with one of these permissions, the member may do this to the records of everybody. `own`: with one of these,
 * he may change or delete only the records whose `member` he is; he sees the same records as without it. `led`: the
 * same, and also for the members whom he leads.
 */
type Right = Keys | { own?: Keys; all: Keys } | { led: Keys; all: Keys }

interface Rights {
  view?: Right
  create?: Keys
  update?: Right
  delete?: Right
  /** Needed for spreadsheets, in addition to the permission to view. */
  export?: Keys
}

const isSplit = (right?: Right) => typeof right === 'object' && 'all' in right
const keysOf = (right?: Right) => {
  if (!isSplit(right)) return right
  const some = 'led' in right ? right.led : right.own
  return some && [some, right.all].flat()
}
const keysForAll = (right?: Right) => (isSplit(right) ? [right.all].flat() : [])

type LineKinds = Record<string, AnyLines>
/** The lines of each kind as they will be stored: the sent ones or, if none were sent, those of the document. */
export type LinesRead<L extends LineKinds> = { [K in keyof L]: Awaited<ReturnType<L[K]['read']>> }

/** Limits a list by the value of one query field. */
export type ListFilter = (value: any, context: Context) => SQL | undefined | Promise<SQL | undefined>

interface ListPart {
  where: SQL
  order: SQL[]
}

export interface ResourceOptions<T extends PgTable = PgTable, L extends LineKinds = Record<never, never>> extends Pick<
  Access,
  'for' | 'app'
> {
  /** Not allowed here, use `rights`. A `can` that came from a spread would have no effect. */
  can?: never
  orIn?: never
  /** The only fields that a request can write. */
  fields: readonly Name<T>[]
  /** The lines of a document, by the names of their fields in the request. */
  lines?: L
  /** The columns that are searched for the query field `search`. */
  search?: readonly Name<T>[]
  /** Columns with a filter of the same name. Several values are alternatives. */
  filters?: readonly Name<T>[]
  /** More filters, by the names of their query fields. */
  where?: Record<string, ListFilter>
  /**
   * Limits the records for all requests. If the caller may only read a record, this must exclude it for the purpose
   * "update".
   */
  scope?: (context: Context, purpose: Purpose) => SQL | undefined | Promise<SQL | undefined>
  /**
   * Some members only read these records: those who are asked to approve them, and those without a permission to change
   * any.
   */
  hasReaders?: true
  /**
   * The column with the member to whom the record belongs. Members then see only the records that the rules of record
   * access allow.
   */
  member?: Name<T>
  /** A function can take the sorting of the request into account. */
  order?: SQL[] | ((context: Context) => SQL[])
  /**
   * For a list of several parts, one after the other. Each has its own order, so that the database can use an index.
   */
  parts?: (context: Context) => ListPart[] | undefined
  /** Without paging the answer contains the whole list. */
  paged?: boolean | ((context: Context) => boolean)
  perPage?: number
  extra?: (context: Context, where: SQL | undefined) => Promise<unknown>
  /** Offers the list as a spreadsheet: with `exportable` the whole list, with `should_export` 500 records of it. */
  sheet?: SheetColumn[] | ((context: Context) => Promise<SheetColumn[]>)
  /**
   * Also offers the spreadsheet at `…/export`, with this method. The request names the records (`from`, `to`), the
   * `filters` and the `columns`.
   */
  rangedExport?: 'GET' | 'POST'
  rights?: Rights
  /** Members of this app can also read these records, without a permission. */
  readIn?: AppKey
  /** False for measurements, since nothing reacts to them. */
  events?: boolean
  methods?: readonly ('list' | 'get' | 'create' | 'update' | 'delete')[]
  /** Completes the values and the lines before they are checked. */
  complete?: (context: Context, values: Partial<RowOf<T>>, before: RowOf<T> | undefined, lines: LinesRead<L>) => unknown
  /** More rules than those of the columns. */
  check?: (
    context: Context,
    values: Readonly<Partial<RowOf<T>>>,
    before: RowOf<T> | undefined,
    lines: LinesRead<L>,
  ) => FieldErrors | void | Promise<FieldErrors | void>
  /**
   * Stores values of the record that are in other tables. It can return the changes there for the audit log, as `tie`
   * does.
   */
  saved?: (
    context: Context,
    row: RowOf<T>,
    body: Row,
    before: RowOf<T> | undefined,
    lines: LinesRead<L>,
    /** The changes of the lines. */
    changes: Changes,
    /** The lines before the change. */
    former: LinesRead<L>,
  ) => Promise<Changes | void>
  /** Called instead of deleting the row. */
  remove?: (context: Context, row: RowOf<T>) => unknown
}

export const equals = (column: PgColumn, value: unknown): SQL | undefined => {
  const values = asList(value)
  const read = column.dataType === 'boolean' ? values.map(isTruthy) : values
  if (column.dataType === 'number' && read.some(entry => !holdsNumber(column, Number(entry)))) return sql`false`
  return read.length ? inArray(column, read) : undefined
}

export const matches = (columns: PgColumn[], text: unknown): SQL | undefined => {
  if (typeof text !== 'string' || !text.trim()) return undefined
  const pattern = anywhere(text.trim())
  return or(
    ...columns.map(column =>
      markOf(column).kind === 'localText'
        ? sql`(${column}->>'en' ilike ${pattern} or ${column}->>'ar' ilike ${pattern})`
        : sql`${column}::text ilike ${pattern}`,
    ),
  )
}

/** Between two moments or days, including the last one. With one value: from that one on. */
export const during = (column: PgColumn, value: unknown, context: Context): SQL | undefined => {
  const ofDays = column.columnType === 'PgDateString'
  const [from, to] = asList(value).map((border, index) =>
    ofDays ? asDay(border, context) : asBorder(border, context, index > 0),
  )
  return and(from ? gte(column, from) : undefined, to ? lte(column, to) : undefined)
}

/** Limits records to a branch: the one in the query, or else the one in the header. "all" means no limit. */
export const inWorkingBranch = ({ query, branch }: Context, column?: PgColumn) => {
  const wanted = query.branch_id || branch
  return column && wanted && wanted !== 'all' ? equals(column, wanted) : undefined
}

/**
 * The same actions as the endpoints, for imports, other endpoints and other apps. They check and store in the same way,
 * raise the same events, and only find records that the caller sees. They do not check permissions; the endpoint that
 * calls them does.
 */
interface Operations<T extends PgTable, F extends Fields> {
  create(context: Context, body: Row): Promise<RecordOf<T, F>>
  update(context: Context, id: unknown, body: Row): Promise<RecordOf<T, F>>
  remove(context: Context, ids: unknown[]): Promise<void>
  /** The row, or a 404. For a change the row is locked, and the rules for own and others' records apply. */
  row(context: Context, id: unknown, action?: Action): Promise<T['$inferSelect']>
  /**
   * The condition for the list with the query of this context. For a change, only records that the caller may change.
   */
  listed(context: Context, action?: Action): Promise<SQL | undefined>
}

type Action = Purpose | 'delete'

/** Collects the errors of several readers, so that a form learns about all its wrong fields at once. */
const collecting = (errors: FieldErrors) => (refusal: unknown) => {
  if (!(refusal instanceof Refusal && refusal.errors)) throw refusal
  Object.assign(errors, refusal.errors)
  return undefined
}

/** Use it as `complete`: a new record belongs to the member who creates it. */
export const enteredBy =
  <Column extends string>(column: Column) =>
  ({ member }: Context, values: { [K in Column]?: number | null }, before?: object) => {
    if (!before) values[column] = member!.id
  }

/** Whether a change gives one of these fields another value. For a new record this is always true. */
export const differ = <Values extends object>(
  values: Readonly<Partial<Values>>,
  before: Values | undefined,
  ...fields: (keyof Values & string)[]
) => !before || fields.some(field => field in values && !isDeepStrictEqual(values[field], before[field]))

/**
 * Refuses a change that is based on an old version, because it would undo the changes of others. A request without a
 * version is accepted.
 */
export const refuseStale = (named: unknown, current: unknown) => {
  const text = (version: unknown) => (version instanceof Date ? version.toISOString() : String(version ?? ''))
  if (named !== undefined && text(named) !== text(current))
    throw new Refusal(409, 'changed_meanwhile', undefined, { stale: true })
}

/**
 * For code that stores records without `resource`. The form sends `unchanged_since`: the time of the last change that
 * it knows.
 */
export const refuseChanged = ({ unchanged_since }: Row, { updated_at }: Row) => refuseStale(unchanged_since, updated_at)

/** The scope can refuse a change because of the record above. Then no record may be changed. */
const noneAfterRefusal = (refusal: unknown) => {
  if (refusal instanceof Refusal) return sql`false`
  throw refusal
}

/** The endpoints of one kind of record: list, get, create, update and delete, all below one path. */
export const resource = <T extends PgTable, F extends Fields, L extends LineKinds = Record<never, never>>(
  path: string,
  described: T | RecordType<T, F>,
  typed: ResourceOptions<NoInfer<T>, L>,
): Endpoint[] & Operations<T, F> => {
  const options = typed as unknown as ResourceOptions<PgTable, LineKinds>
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
  const access = (right?: Right): Access => ({ for: options.for, app: options.app, can: keysOf(right) })
  const reading = { ...access(rights.view), orIn: options.readIn }
  const kinds = Object.entries(options.lines ?? {})

  /** Members with the permission to see the reports of others can read more records, but not change more. */
  const widening = keysToSeeAll(options.app ?? appOfPath(path))

  const visible = async (context: Context, action: Action = 'view') => {
    const isReading = action === 'view'
    const keys = [...(isReading ? widening : []), ...keysForAll(rights[action])]
    return and(
      await options.scope?.(context, isReading ? 'view' : 'update'),
      options.member ? visibility().recordAccess(context, columns[options.member], keys) : undefined,
      visibility().withinFilters(context, table),
    )
  }

  /**
   * Returns a function that says whether a row belongs to somebody else although the caller may only change his own.
   */
  const mustBeOwn = (context: Context, action: 'update' | 'delete') => {
    const right = rights[action]
    const onlyOwn = isSplit(right) && !('led' in right) && !context.can(...keysForAll(right))
    return (row: Row) => onlyOwn && row[options.member ?? 'member_id'] !== context.member?.id
  }

  /** Finds all of these records or throws. For a change they are locked, so that nobody else changes them meanwhile. */
  const find = async (context: Context, given: unknown[], action: Action = 'view'): Promise<Row[]> => {
    const ids = [...new Set(given.map(asId))]
    if (!ids.length || ids.includes(undefined)) throw notFound()
    const query = context.db
      .select()
      .from(table)
      .where(and(among(columns.id, ids), await visible(context, action)))
      .orderBy(columns.id)
    const rows = (await (action === 'view' ? query : query.for('update'))) as Row[]
    if (rows.length < ids.length) {
      if (action === 'view') throw notFound()
      // If the caller can read all of them, the error is 403 instead of 404.
      await find(context, ids)
      throw forbidden()
    }
    if (action !== 'view' && rows.some(mustBeOwn(context, action))) throw forbidden()
    return rows
  }

  const full = async (context: Context, row: Row) => (await type.complete(context, [row] as any))[0]

  /** Sets `is_of_others` on records that the caller may only read, unless the record type has this field itself. */
  const markOthers = async <Found extends Row[]>(context: Context, records: Found) => {
    if (!records.length || !context.member || context.member.is_owner || 'is_of_others' in type.fields) return records
    const readsMore = options.hasReaders || context.can(...widening, ...keysForAll(rights.view))
    const changeable = readsMore
      ? await visible({ ...context, query: {} }, 'update').catch(noneAfterRefusal)
      : undefined
    const unreached = await outside(table as any, () => changeable)(context, records as any)
    const ofOthers = mustBeOwn(context, 'update')
    const changing = [keysOf(rights.update) ?? []].flat()
    const onlyReads = options.hasReaders && changing.length > 0 && !context.can(...changing)
    records.forEach((row, index) => {
      if (onlyReads || unreached[index] || ofOthers(row)) row.is_of_others = true
    })
    return records
  }

  const listed = async (context: Context, action?: Action) => {
    const { query } = context
    const conditions = [await visible(context, action), inWorkingBranch(context, columns.branch_id)]
    const found = matches(
      search.map(name => columns[name]),
      query.search,
    )
    // A number with its branch also finds the document.
    const { branch_id, display_id } = columns
    const numbered = search.includes('display_id' as never) && isNumbered({ branch_id, display_id }, query.search)
    conditions.push(found && numbered ? or(found, numbered) : found)
    for (const name of filters) if (name in query) conditions.push(equals(columns[name], query[name]))
    for (const [name, where] of Object.entries(options.where ?? {}))
      if (name in query) conditions.push(await where(query[name], context))
    return and(...conditions)
  }

  const orderFor = (context: Context) =>
    (typeof options.order === 'function' ? options.order(context) : options.order) ?? [desc(columns.id)]

  type Part = { per_page: number; offset: number }
  const rowsIn = ({ db }: Context, where: SQL | undefined, order: SQL[], { per_page, offset }: Part) =>
    db
      .select()
      .from(table)
      .where(where)
      .orderBy(...order)
      .limit(per_page)
      .offset(offset)

  const rowsOfParts = async (context: Context, where: SQL | undefined, parts: ListPart[], page: Part) => {
    const rows: Row[] = []
    let { offset } = page
    for (const part of parts) {
      const own = and(where, part.where)
      const found = await rowsIn(context, own, part.order, { per_page: page.per_page - rows.length, offset })
      rows.push(...found)
      if (rows.length === page.per_page) break
      offset = found.length || !offset ? 0 : offset - (await countRows(context, table, own))
    }
    return rows
  }

  const recordsIn = async (context: Context, where: SQL | undefined, page: Part) => {
    const parts = options.parts?.(context)
    const rows = parts
      ? await rowsOfParts(context, where, parts, page)
      : await rowsIn(context, where, orderFor(context), page)
    return markOthers(context, await type.complete(context, rows))
  }

  const exportPart = async (context: Context, part: Part, chosen?: unknown) => {
    if (rights.export && !context.can(...[rights.export].flat())) throw forbidden()
    const where = await listed(context)
    if (context.query.exportable) refuseLongExport(await countRows(context, table, where))
    const sheet = typeof options.sheet === 'function' ? await options.sheet(context) : (options.sheet ?? [])
    const described = chosenColumns(sheet, chosen).map(column => ({
      ...(columns[column.key]?.getSQLType() === 'numeric(18, 4)' && { amount: true }),
      ...(columns[column.key]?.enumValues?.length && { states: true }),
      ...(columns[column.key] && markOf(columns[column.key]).kind === 'noon' && { day: true }),
      ...column,
    }))
    return exportRows(context, described, await recordsIn(context, where, part))
  }

  const exportRange = (context: Context) => {
    const asked = { ...context.query, ...context.body }
    return exportPart({ ...context, query: asObject(asked.filters) }, exportedRange(asked), asked.columns)
  }

  const list = async (context: Context) => {
    const exported = options.sheet && exportedPage(context)
    if (exported) return exportPart(context, exported)
    const where = await listed(context)
    if ((typeof options.paged === 'function' ? options.paged(context) : options.paged) === false) {
      const extra = await options.extra?.(context, where)
      const data = await markOthers(context, await type.select(context, where, orderFor(context)))
      return { data, ...(extra !== undefined && { extra }) }
    }
    const page = paging(context, options.perPage)
    const records = await recordsIn(context, where, page)
    const whole = records.length < page.per_page && (records.length > 0 || page.page === 1)
    const total = whole ? page.offset + records.length : await countRows(context, table, where)
    return paged(records, total, page, await options.extra?.(context, where))
  }

  const tell = async (context: Context, event: Omit<Parameters<typeof raise>[1], 'table'>) => {
    if (options.events !== false) await raise(context, { ...event, table })
  }

  /** Reads and checks the sent values of a record and its lines. */
  const read = async (context: Context, names: readonly string[], body: Row, before?: Row) => {
    const errors: FieldErrors = {}
    const values = await readInput(context, table, names, body, { partial: !!before, before }).catch(collecting(errors))
    const former: Record<string, Row[]> = {}
    const lines: Record<string, Row[]> = {}
    for (const [name, kind] of kinds) {
      former[name] = before ? await kind.stored(context, before.id) : []
      lines[name] =
        before && body[name] === undefined
          ? structuredClone(former[name])
          : ((await kind.read(context, name, body[name], structuredClone(former[name])).catch(collecting(errors))) ??
            [])
    }
    if (values && !Object.keys(errors).length) {
      await options.complete?.(context, values, before, lines)
      Object.assign(errors, await options.check?.(context, Object.freeze({ ...values }), before, lines))
    }
    if (!values || Object.keys(errors).length) throw invalid(errors)

    /** Stores everything that belongs to the record, once its row exists. */
    const storeRest = async (row: Row) => {
      const changes: Changes = {}
      for (const [name, kind] of kinds)
        Object.assign(changes, await kind.store(context, name, row.id, lines[name], former[name]))
      return { ...changes, ...(await options.saved?.(context, row, body, before, lines, changes, former)) }
    }
    return { values, storeRest }
  }

  const create = async (context: Context) => {
    const { body } = context
    const branch = columns.display_id && { branch_id: body.branch_id || (await workingBranch(context)) }
    const { values, storeRest } = await read(
      context,
      branch ? [...fields, 'branch_id'] : fields,
      Object.assign(body, branch),
    )
    const series = values[tables.get(table)?.series ?? ''] as string | undefined
    if (branch) values.display_id = await nextNumber(context, table, values.branch_id as number, series)
    const [row] = (await context.db
      .insert(table)
      .values(values as any)
      .returning()) as Row[]
    await storeRest(row)
    const saved = await full(context, row)
    await tell(context, { name: 'created', record: saved })
    return saved
  }

  /** For a document the message contains its number, since people use it to find the document. */
  const stored = (context: Context, text: 'created' | 'updated', record: Row) =>
    columns.display_id || options.lines
      ? storedDocument(context, text, table, record as Row & { id: number })
      : done(context, text, record)

  const createHere = async (context: Context) => {
    // Below another record, the scope refuses callers who may not change that record.
    if (path.includes('{')) await options.scope?.(context, 'update')
    return stored(context, 'created', await create(context))
  }

  const change = async (context: Context, id: unknown, names: readonly string[], body: Row) => {
    const [before] = await find(context, [id], 'update')
    refuseChanged(body, before)
    if (type.fields.version) refuseStale(body.version, (await type.fields.version(context, [before], [before]))[0])
    const { values, storeRest } = await read(context, names, body, before)
    const [row] = (await context.db
      .update(table)
      .set({ ...values, updated_at: new Date() } as any)
      .where(eq(columns.id, before.id))
      .returning()) as Row[]
    const changes = await storeRest(row)
    const saved = await full(context, row)
    await tell(context, { name: 'updated', record: saved, before, after: row, changes })
    return saved
  }

  const update = async (context: Context) =>
    stored(context, 'updated', await change(context, context.params.id, fields, context.body))

  const updateField = async (context: Context) => {
    const { id, field } = context.params
    if (!fields.includes(field)) throw notFound()
    return done(
      context,
      'updated',
      await change(context, id, [field], { ...context.body, [field]: context.body.value }),
    )
  }

  const removeAll = async (context: Context, ids: unknown[]) => {
    const rows = await find(context, ids, 'delete')
    if (options.remove) for (const row of rows) await options.remove(context, row)
    else await context.db.delete(table).where(among(columns.id, idsOf(rows)))
    for (const row of rows) await tell(context, { name: 'deleted', record: row })
  }

  const remove = async (context: Context) => {
    const { params, query, body } = context
    await removeAll(context, params.id ? [params.id] : asIds(query.ids ?? body.params?.ids))
    return done(context, 'deleted')
  }

  /** The query of the caller's own request must not affect other records that are created with it. */
  const asking = (context: Context, body: Row = {}) => ({ ...context, query: {}, body: { ...body } })

  const operations: Operations<PgTable, Fields> = {
    create: (context, body) => create(asking(context, body)),
    update: (context, id, body) => change(asking(context, body), id, fields, body),
    remove: (context, ids) => removeAll(asking(context), ids),
    row: async (context, id, action) => (await find(asking(context), [id], action))[0],
    listed,
  }

  const { rangedExport: method } = options
  const holdsDocument = Object.values(columns).some(column => ['html', 'longText'].includes(markOf(column).kind!))
  const accepted = {
    ...(holdsDocument && { largestBody: bodySizes.document }),
    ...(kinds.length && takingLines(...kinds.map(([name]) => name))),
  }
  const endpoints = {
    list: [
      get(path, list, reading),
      ...(method ? [{ ...get(`${path}/export`, exportRange, access(rights.view ?? rights.export)), method }] : []),
    ],
    get: [
      get(
        `${path}/{id}`,
        async context => {
          const found = await full(context, (await find(context, [context.params.id]))[0])
          return { data: (await markOthers(context, [found]))[0] }
        },
        reading,
      ),
    ],
    create: [
      post(path, createHere, {
        ...access(rights.create),
        ...accepted,
      }),
    ],
    update: [
      put(`${path}/{id}`, update, { ...access(rights.update), ...accepted }),
      put(`${path}/{id}/{field}`, updateField, { ...access(rights.update), ...accepted }),
    ],
    delete: [del(`${path}/{id}`, remove, access(rights.delete)), del(path, remove, access(rights.delete))],
  }
  const changing = methods.some(method => method !== 'list' && method !== 'get')
  if (changing && options.events !== false) changingTables.add(table)
  // Records below another one cannot be found without their path, so they are left out here.
  if (methods.includes('get') && !path.includes('{'))
    showsRecords({
      table,
      endpoint: endpoints.get[0],
      scope: visible,
      mayChange: (context, row) => !refusalOf(context, endpoints.update[0]) && !mustBeOwn(context, 'update')(row),
    })
  return Object.assign(
    methods.flatMap(method => endpoints[method]),
    operations as unknown as Operations<T, F>,
  )
}
