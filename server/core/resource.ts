import { getTableColumns, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { reshaped } from './asking'
import { bodySizes } from './body'
import { markOf } from './columns'
import type { Context } from './context'
import { del, get, ofEveryBranch, post, put, refusalOf, type Access, type Endpoint } from './endpoint'
import { changingTables } from './events'
import type { SheetColumn } from './export'
import { takingLines, type LineKinds } from './lines'
import { alsoForPickers, offering } from './pickers'
import { record, type AnyRow, type Fields, type RecordOf, type RecordType } from './record'
import { unlessRefused, type Refusal } from './refusal'
import { accessTo, keysOf, type Action, type Described } from './resource/access'
import { changesOf } from './resource/changes'
import { listsOf } from './resource/lists'
import { endpointsOf, type EndpointName, type ResourceOptions, type Right } from './resource/options'
import { showsRecords } from './visible-record'

// Makes the endpoints of one kind of record from a short description. The files in `resource/` do the work.

// What apps need to describe their resources.
export { differ, enteredBy, refuseChanged, refuseStale } from './resource/changes'
export { byTextOf, during, equals, holdsNames, inWorkingBranch, isOther, matches, running } from './resource/conditions'
export type { ListFilter, ResourceOptions } from './resource/options'

/**
 * The same as the endpoints do, for imports, actions and other apps: with the same input, rules, lines and events, and only
 * for records that the caller can see. Whether he may do it at all is decided by the endpoint that calls them.
 */
interface Operations<T extends PgTable, F extends Fields> {
  create(context: Context, body: AnyRow): Promise<RecordOf<T, F>>
  update(context: Context, id: unknown, body: AnyRow): Promise<RecordOf<T, F>>
  /**
   * Creates many records, as from a spreadsheet, or changes those whose `id` is given. What is wrong with one of them goes to
   * `refused`. Then nothing may be kept.
   */
  saveAll(context: Context, bodies: AnyRow[], refused: (index: number, refusal: Refusal) => void): Promise<void>
  remove(context: Context, ids: unknown[]): Promise<void>
  /** The row, or 404. For a change it is locked, and the caller's right to change or delete it is checked. */
  row(context: Context, id: unknown, action?: Action): Promise<T['$inferSelect']>
  /** The row, or undefined if there is none that the caller can see. */
  seen(context: Context, id: unknown, action?: Action): Promise<T['$inferSelect'] | undefined>
  /** The condition of all records that the caller sees or, with an action, reaches by it. */
  visible(context: Context, action?: Action): Promise<SQL | undefined>
  /** The condition of the list for the query of this context. */
  listed(context: Context): Promise<SQL | undefined>
}

/** Spread into a list of endpoints, it gives those of its `methods`. */
interface Resource<T extends PgTable, F extends Fields> extends Array<Endpoint>, Operations<T, F> {
  /** Each endpoint by its name, including those that `methods` leaves out. */
  endpoints: Record<EndpointName, Endpoint>
  /** The endpoints of its `methods`, of which some are changed, or left out with `false`: `served({ get: stamped })`. */
  served(changes: { [Name in EndpointName]?: false | ((endpoint: Endpoint) => Endpoint) }): Endpoint[]
}

/** The endpoints that list, show, create, change and delete one kind of record under one path. */
export const resource = <
  T extends PgTable,
  F extends Fields = Record<never, never>,
  L extends LineKinds = Record<never, never>,
>(
  path: string,
  described: T | RecordType<T, F>,
  typed: ResourceOptions<NoInfer<T>, L, NoInfer<SheetColumn<RecordOf<T, F>>>>,
): Resource<T, F> => {
  const options = typed as unknown as Described['options']
  const type = ('complete' in described ? described : record(described)) as unknown as RecordType
  const { table } = type
  const columns = getTableColumns(table) as Record<string, PgColumn>
  const { rights = {}, methods = ['list', 'get', 'create', 'update', 'delete'] } = options

  const parts: Described = { path, type, columns, options }
  const access = accessTo(parts)
  const { listed, list, exportRange } = listsOf(parts, access)
  const { create, change, saveAll, removeAll, answers } = changesOf(parts, access)

  const show = async (context: Context) => {
    const found = await type.complete(context, (await access.find(context, [context.params.id])) as any)
    return { data: (await access.markOthers(context, found))[0] }
  }

  const accessFor = (right?: Right): Access => ({ for: options.for, app: options.app, can: keysOf(right) })
  const changingBy = (right?: Right): Access =>
    right || !options.carriers ? accessFor(right) : { ...accessFor(), ...options.carriers }
  const reading = { ...accessFor(rights.view), orIn: options.readIn }
  const hasDocument = Object.values(columns).some(column => ['html', 'longText'].includes(markOf(column).kind!))
  const accepted = {
    ...(hasDocument && { largestBody: bodySizes.document }),
    ...(options.lines && takingLines(...Object.keys(options.lines))),
    ...(options.member && { ofMember: true }),
    ignores: options.ignores,
  }
  const changing = { ...changingBy(rights.update), ...accepted }
  const one = `${path}/{id}`
  const plain: Record<EndpointName, Endpoint> = {
    list: get(path, list, reading),
    export: {
      ...get(`${path}/export`, exportRange, accessFor(rights.view ?? rights.export)),
      method: options.rangedExport ?? 'GET',
    },
    get: get(one, show, reading),
    create: post(path, answers.create, { ...changingBy(rights.create), ...accepted }),
    update: (options.postsChanges ? post : put)(one, answers.update, changing),
    updateField: put(`${one}/{field}`, answers.updateField, changing),
    delete: del(one, answers.delete, changingBy(rights.delete)),
    deleteAll: del(path, answers.delete, changingBy(rights.delete)),
  }

  const { everyBranch, inPickers, alsoForPickers: offered } = options
  const branched = (endpoint: Endpoint) => (everyBranch ? ofEveryBranch(endpoint) : endpoint)
  const picked = (endpoint: Endpoint) => (offered ? alsoForPickers(endpoint, offered) : endpoint)
  const endpoints = {
    ...plain,
    list: picked(branched(inPickers ? offering(inPickers, plain.list) : plain.list)),
    export: branched(plain.export),
    get: picked(branched(plain.get)),
  }
  const names = methods
    .flatMap((method): readonly EndpointName[] => endpointsOf[method])
    .filter(name => name !== 'export' || options.rangedExport)
  const served: Resource<T, F>['served'] = changes =>
    names.flatMap(name => {
      const change = changes[name]
      return change === false ? [] : (change?.(endpoints[name]) ?? endpoints[name])
    })

  const isChanged = methods.some(method => method !== 'list' && method !== 'get')
  if (isChanged && options.events !== false) changingTables.add(table)
  // Below another record, the path decides which records there are.
  if (methods.includes('get') && !path.includes('{'))
    showsRecords({
      table,
      endpoint: plain.get,
      scope: access.visible,
      mayChange: (context, row) => !refusalOf(context, plain.update) && !access.mustBeOwn(context, 'update')(row),
    })

  /** The query and body of the caller's own request do not matter for what an app does on the side. */
  const asking = (context: Context, body: AnyRow = {}) => ({
    ...context,
    query: {},
    body: reshaped(body, {}),
  })
  const row = async (context: Context, id: unknown, action?: Action) =>
    (await access.find(asking(context), [id], action))[0]
  const operations: Operations<PgTable, Fields> = {
    create: (context, body) => create(asking(context, body)),
    update: (context, id, body) => change(asking(context, body), id, options.fields, body),
    saveAll,
    remove: (context, ids) => removeAll(asking(context), ids),
    row,
    seen: (context, id, action) => unlessRefused(row(context, id, action)),
    visible: access.visible,
    listed,
  }
  return Object.assign(served({}), operations as unknown as Operations<T, F>, { endpoints, served })
}
