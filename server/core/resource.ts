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
 * With `all` somebody does this, and only this, to everybody's records. Others need `own`, if it is named: they see what
 * they see anyway, and change or delete only the records whose `member` they are. With `led` it is also those of the members
 * whom they lead.
 */
type Right = Keys | { own?: Keys; all: Keys } | { led: Keys; all: Keys }

interface Rights {
  view?: Right
  create?: Keys
  update?: Right
  delete?: Right
  /** Needed for spreadsheets, beside the right to view. */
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
/** The lines of each kind as they will be stored: those that were sent, else those that the document has. */
export type LinesRead<L extends LineKinds> = { [K in keyof L]: Awaited<ReturnType<L[K]['read']>> }

/** Narrows a list by the value of one query field. */
export type ListFilter = (value: any, context: Context) => SQL | undefined | Promise<SQL | undefined>

interface ListPart {
  where: SQL
  order: SQL[]
}

export interface ResourceOptions<T extends PgTable = PgTable, L extends LineKinds = Record<never, never>> extends Pick<
  Access,
  'for' | 'app'
> {
  /** The rights of a resource are its `rights`; one that came by a spread would hold for nothing. */
  can?: never
  orIn?: never
  /** The only fields that a request can write. */
  fields: readonly Name<T>[]
  /** The lines of a document, by the names under which they are sent. */
  lines?: L
  /** Columns in which the `search` of a list looks. */
  search?: readonly Name<T>[]
  /** Columns that a list can be narrowed by, under their own names; several values are alternatives. */
  filters?: readonly Name<T>[]
  /** Further narrowing, by the name of the query field. */
  where?: Record<string, ListFilter>
  /** Applies to every reading and writing of these records. What the caller may only read is out of reach for an update. */
  scope?: (context: Context, purpose: Purpose) => SQL | undefined | Promise<SQL | undefined>
  /** Some only read records: those whom others ask to approve them, and those without the right to change any. */
  hasReaders?: true
  /** The column that names the member whose record it is: lists then follow the rules of record access. */
  member?: Name<T>
  /** As a function it can follow what the caller sorts by. */
  order?: SQL[] | ((context: Context) => SQL[])
  /** A list whose parts stand one after the other, each in an order of its own, which an index can give. */
  parts?: (context: Context) => ListPart[] | undefined
  /** Without paging a list is answered whole. */
  paged?: boolean | ((context: Context) => boolean)
  perPage?: number
  extra?: (context: Context, where: SQL | undefined) => Promise<unknown>
  /** Offers the list as a spreadsheet: whole with `exportable`, or the 500 records of the part `should_export`. */
  sheet?: SheetColumn[] | ((context: Context) => Promise<SheetColumn[]>)
  /** Offers the sheet at `…/export` too, by this method: the records `from` `to` under `filters`, with chosen `columns`. */
  rangedExport?: 'GET' | 'POST'
  rights?: Rights
  /** Whoever works in this app reads these records too, and needs no right to. */
  readIn?: AppKey
  /** False for measurements, which are no change that anybody waits for. */
  events?: boolean
  methods?: readonly ('list' | 'get' | 'create' | 'update' | 'delete')[]
  /** Completes the values and the lines, before they are checked. */
  complete?: (context: Context, values: Partial<RowOf<T>>, before: RowOf<T> | undefined, lines: LinesRead<L>) => unknown
  /** Rules beyond those of the columns. */
  check?: (
    context: Context,
    values: Readonly<Partial<RowOf<T>>>,
    before: RowOf<T> | undefined,
    lines: LinesRead<L>,
  ) => FieldErrors | void | Promise<FieldErrors | void>
  /** Stores what belongs to the record but lies in other tables, and may answer what has changed there, as `tie` does. */
  saved?: (
    context: Context,
    row: RowOf<T>,
    body: Row,
    before: RowOf<T> | undefined,
    lines: LinesRead<L>,
    /** What of the lines has changed. */
    changes: Changes,
    /** The lines that the document had before. */
    former: LinesRead<L>,
  ) => Promise<Changes | void>
  /** Stands in for removing the row. */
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

/**
 * What the endpoints do, for imports, actions and other apps: with the same reading, rules, lines and events, and only to
 * records that the caller sees. The right to do it at all is the matter of the endpoint that calls them.
 */
interface Operations<T extends PgTable, F extends Fields> {
  create(context: Context, body: Row): Promise<RecordOf<T, F>>
  update(context: Context, id: unknown, body: Row): Promise<RecordOf<T, F>>
  remove(context: Context, ids: unknown[]): Promise<void>
  /** The row, or 404. For a change it is held, and its rule of own and others' records applies. */
  row(context: Context, id: unknown, action?: Action): Promise<T['$inferSelect']>
  /** The condition of the list under the query of this context; for a change only what the caller may change. */
  listed(context: Context, action?: Action): Promise<SQL | undefined>
}

type Action = Purpose | 'delete'

/** Refusals of several readers as one, so that a form learns of all its wrong fields at once. */
const collecting = (errors: FieldErrors) => (refusal: unknown) => {
  if (!(refusal instanceof Refusal && refusal.errors)) throw refusal
  Object.assign(errors, refusal.errors)
  return undefined
}

/** For `complete`: a new record is that of the member who enters it. */
export const enteredBy =
  <Column extends string>(column: Column) =>
  ({ member }: Context, values: { [K in Column]?: number | null }, before?: object) => {
    if (!before) values[column] = member!.id
  }

/** Whether a change gives any of these fields another value; in a new record all are new. */
export const differ = <Values extends object>(
  values: Readonly<Partial<Values>>,
  before: Values | undefined,
  ...fields: (keyof Values & string)[]
) => !before || fields.some(field => field in values && !isDeepStrictEqual(values[field], before[field]))

/** Who names a version that has been replaced meanwhile would undo what others have done. Who names none knows. */
export const refuseStale = (named: unknown, current: unknown) => {
  const text = (version: unknown) => (version instanceof Date ? version.toISOString() : String(version ?? ''))
  if (named !== undefined && text(named) !== text(current))
    throw new Refusal(409, 'changed_meanwhile', undefined, { stale: true })
}

/** For whoever writes records without a `resource`: a form names when the record that it shows was last changed. */
export const refuseChanged = ({ unchanged_since }: Row, { updated_at }: Row) => refuseStale(unchanged_since, updated_at)

/** The record above may refuse the change of all that lies below it. */
const noneAfterRefusal = (refusal: unknown) => {
  if (refusal instanceof Refusal) return sql`false`
  throw refusal
}

/** List, reading, creating, changing and deleting of one kind of record, under one path. */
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

  /** The right to see the reports of others widens what is read, and nothing else. */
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

  /** The rows that are somebody else's, where the right to an action is one for own records alone. */
  const mustBeOwn = (context: Context, action: 'update' | 'delete') => {
    const right = rights[action]
    const onlyOwn = isSplit(right) && !('led' in right) && !context.can(...keysForAll(right))
    return (row: Row) => onlyOwn && row[options.member ?? 'member_id'] !== context.member?.id
  }

  /** All of these records or none. To be changed they are held, so that nobody changes them in between. */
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
      // Whoever can read all of them is told that he may do no more.
      await find(context, ids)
      throw forbidden()
    }
    if (action !== 'view' && rows.some(mustBeOwn(context, action))) throw forbidden()
    return rows
  }

  const full = async (context: Context, row: Row) => (await type.complete(context, [row] as any))[0]

  /** Marks the records that the caller only reads, unless they tell it themselves. */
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
    // Typed with its branch, a number finds that document too.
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

  /** Reads and checks what is sent of a record and its lines. */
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

    /** Once the row is there: stores all that belongs to it. */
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

  /** Of a document the notice tells the number, by which people ask for it. */
  const stored = (context: Context, text: 'created' | 'updated', record: Row) =>
    columns.display_id || options.lines
      ? storedDocument(context, text, table, record as Row & { id: number })
      : done(context, text, record)

  const createHere = async (context: Context) => {
    // Below another record, its scope refuses whoever cannot change that one.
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

  /** What the caller's own request says has no bearing on a record that it makes on the side. */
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
  // Below another record, the path has a say about what is there.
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
