import { toRaw } from 'vue'
import { changes } from './renewal'
import { upToDate } from './helpers/copy'
import { recordNames } from './helpers/record-name'
import { apiClient, buildFormData, centralApiClient, pathSegment, type RequestConfig } from './http'
import { t } from './i18n'
import { agreed } from './stores/dialogs'

export type AnyRecord = Record<string, any>
export type Id = number | string

type Within<Value> = Value extends readonly unknown[] ? string : Value extends object ? keyof Value & string : never
type PathOf<Row> = {
  [K in keyof Row & string]-?: K | `${K}.${Within<Row[K]>}` | `${K}.${Within<Row[K]>}.${string}`
}[keyof Row & string]

/** A field of a record or a dotted path into its relations. What is no field of it begins with an underscore. */
export type FieldOf<Row> = string extends keyof Row ? string : PathOf<Row> | `_${string}`

export interface Pagination extends AnyRecord {
  current_page?: number
  last_page?: number
  per_page?: number
  total?: number
  from?: number | null
  to?: number | null
}

/** What a store holds of one collection. Few collections are an object keyed by a code instead of a list. */
export interface ListState<Row = AnyRecord, Data = Row[]> {
  data: Data
  pagination: Pagination
  extra?: any
  loading: boolean
}

export interface Fetched<Data> {
  data: Data
  pagination: Pagination
  extra?: any
}

export interface SaveOptions {
  useFormData?: boolean
  /** Whether the loaded list follows the answer. */
  crudUpdate?: boolean
  idKey?: string
}

export interface DeleteOptions extends Omit<SaveOptions, 'useFormData'> {
  forcePost?: boolean
  /** The server keeps the record, and so does the list, stamped as deleted. */
  softDelete?: boolean
  /** A text or message key in place of the usual question, which may tell what goes with the rows. */
  alertMessage?: string | ((rows: any[]) => string)
  /** What is done instead of deleting: the message key of the button that does it. */
  alertAction?: string
  /** What the record is called, where that is not to be seen from its row. */
  record?: string
}

export interface FindOptions {
  canCache?: boolean
  idKey?: string
}

export type Mapper = (data: any, answer: any, target: any) => any

export const emptyList = (): ListState<any, any> => ({ data: [], pagination: {}, extra: undefined, loading: false })

/** An answer's payload: its `data`, or the whole body when there is none. */
export const payloadOf = (body: any) => (body && typeof body === 'object' && body.data !== undefined ? body.data : body)

const sameId = (left: unknown, right: unknown) => String(left) === String(right)

const paginationOf = (body: any): Pagination => {
  if (body?.pagination) return body.pagination
  if (!body || typeof body !== 'object' || body.data === undefined) return {}
  const { data: _, ...paginator } = body
  return paginator
}

const rowsOf = (list: ListState<any, any>): AnyRecord[] =>
  Array.isArray(list.data) ? list.data : Object.values(list.data ?? {})

const isLoaded = ({ data }: ListState<any, any>) => (Array.isArray(data) ? data.length > 0 : Boolean(data))

const upsert = (list: ListState<any, any>, record: AnyRecord, key: string, onlyLoaded = false) => {
  // An answer without a record, a mere message, is no row.
  if (record?.[key] === undefined || record[key] === null) return
  const loaded = rowsOf(list).find(row => sameId(row[key], record[key]))
  if (loaded) Object.assign(loaded, record)
  else if (!onlyLoaded && Array.isArray(list.data)) list.data.unshift(record)
}

/** The usual buttons say "Cancel" and "OK", which tells nobody how to cancel a document. */
const buttonsFor = (action: string) => ({ title: action, positiveText: action, negativeText: t('shared.go_back') })

const mayDelete = ({ softDelete, alertMessage, alertAction }: DeleteOptions, rows: AnyRecord[], record?: string) =>
  agreed({
    type: softDelete ? 'warning' : 'error',
    record,
    content: t(
      (typeof alertMessage === 'function' ? alertMessage(rows) : alertMessage) ??
        (softDelete ? 'shared.default_delete_alert' : 'shared.soft_delete_alert'),
    ),
    ...(alertAction && buttonsFor(t(alertAction))),
  })

/** The running stored fetch of each list. */
const running = new WeakMap<object, Promise<unknown>>()

interface Asked {
  params: AnyRecord
  request(): Promise<Fetched<any>>
  /** The latest change before it was asked. */
  known: number
}

const isAnswer = ({ data }: Fetched<any>) => data !== undefined && data !== null

/** What each list was last asked for. */
const asked = new WeakMap<object, Asked>()

/** Fetches again what the list shows, while that stays in sight: after a change, or `anyway`, since others change too. */
export const renewList = async (list: ListState<any, any>, anyway = false) => {
  const key = toRaw(list)
  await running.get(key)?.catch(() => {})
  const latest = asked.get(key)
  const known = changes.value
  if (!latest || (latest.known === known && !anyway)) return
  const fetched = await latest.request()
  // Another page has been asked for meanwhile, or something has changed that this answer does not know.
  if (asked.get(key) !== latest || list.loading || known !== changes.value) return
  latest.known = known
  if (isAnswer(fetched)) Object.assign(list, { ...fetched, data: upToDate(list.data, fetched.data) })
}

/** What a form is made of: what is known shows at once, and what others have changed meanwhile follows. */
export const readForForm = (list: ListState<any, any>, fetch: () => Promise<unknown>) =>
  isLoaded(list) ? renewList(list, true) : fetch()

/**
 * The operations on one collection: requests to `address`, and the list state under `key` of `target` kept in step.
 * An operation holds on to the list state it began with, so an answer that comes after `clearStores` reaches nobody.
 */
export const crudActions = <Row extends AnyRecord = AnyRecord, Data = Row[]>(
  target?: any,
  key?: string,
  address = '',
  central = false,
  { mapper = data => data }: { mapper?: Mapper } = {},
) => {
  const client = central ? centralApiClient : apiClient
  const state = (): ListState<Row, Data> | undefined => (key ? target[key] : undefined)
  const loadedRow = (id: Id, idKey: string) => {
    const list = state()
    return list && (rowsOf(list).find(row => sameId(row[idKey], id)) as Row | undefined)
  }
  const addressOf = (...parts: Id[]) => [address, ...parts.map(pathSegment)].join('/')
  const bodyOf = (payload: AnyRecord, asForm = false) => (asForm ? buildFormData(payload) : payload)

  const reset = async () => {
    const list = state()
    if (!list) return
    Object.assign(list, { data: [], pagination: {} })
    asked.delete(toRaw(list))
  }

  const request = async (params: AnyRecord, config: RequestConfig): Promise<Fetched<Data>> => {
    const { data: body } = await client.get(address, { ...config, params })
    return { data: mapper(payloadOf(body), body, target), extra: body?.extra, pagination: paginationOf(body) }
  }

  /** A page that has gone with its last row gives way to the one that is now the last. */
  const requestPage = async (params: AnyRecord, config: RequestConfig) => {
    const fetched = await request(params, config)
    const { last_page: page } = fetched.pagination
    return page && params.page > page ? request({ ...params, page }, config) : fetched
  }

  const load = async (list: ListState<Row, Data>, params: AnyRecord, config: RequestConfig) => {
    list.loading = true
    asked.set(toRaw(list), {
      params,
      known: changes.value,
      request: () => requestPage(params, { ...config, silent: true }),
    })
    try {
      const fetched = await requestPage(params, config)
      if (isAnswer(fetched)) Object.assign(list, fetched)
      return fetched
    } finally {
      list.loading = false
      running.delete(toRaw(list))
    }
  }

  /** Resolves with nothing while a stored fetch of the same collection runs. */
  const fetch = async (
    params: AnyRecord = {},
    dontStore = false,
    useCache = false,
    config: RequestConfig = {},
  ): Promise<Fetched<Data> | undefined> => {
    const list = state()
    if (list && useCache && isLoaded(list)) return { data: list.data, pagination: list.pagination, extra: list.extra }
    if (list?.loading) return
    if (!list || dontStore) return request(params, config)
    const loading = load(list, params, config)
    running.set(toRaw(list), loading)
    return loading
  }

  /** A stored fetch that waits for a running one, for callers that cannot do without its answer. */
  const refetch = async (params: AnyRecord = {}, useCache = false) => {
    const list = state()
    const mustWait = () => list?.loading && !(useCache && isLoaded(list)) && running.get(toRaw(list))
    for (let current = mustWait(); current; current = mustWait()) await current.catch(() => {})
    return fetch(params, false, useCache)
  }

  /** The page that the list shows, with the filters under which it was fetched. */
  const reload = () => {
    const list = state()!
    return refetch({ ...asked.get(toRaw(list))?.params, page: list.pagination.current_page ?? 1 })
  }

  const find = async (id?: Id | null, { canCache = false, idKey = 'id' }: FindOptions = {}) => {
    if (!id || !state()) return
    if (canCache) await refetch({}, true)
    return loadedRow(id, idKey)
  }

  const findAsync = (id?: Id | null, { canCache = false, idKey = 'id' }: FindOptions = {}) => {
    if (!id || !state()) return
    if (canCache) fetch({}, false, true).catch(() => {})
    return loadedRow(id, idKey)
  }

  const get = async (
    id?: Id | null,
    params: AnyRecord = {},
    {
      forceFetch = false,
      crudUpdate = false,
      idKey = 'id',
    }: Omit<SaveOptions, 'useFormData'> & { forceFetch?: boolean } = {},
  ): Promise<Row> => {
    const loaded = id && !forceFetch && loadedRow(id, idKey)
    // A change to an old version would be refused, again and again.
    if (loaded && !('version' in loaded)) return loaded
    const list = state()
    const { data: body } = await client.get(id ? addressOf(id) : address, { params })
    const record = payloadOf(body)
    if (list && crudUpdate) upsert(list, record, idKey, true)
    return record
  }

  const save = async (
    send: () => Promise<{ data: any }>,
    { crudUpdate = true, idKey = 'id' }: SaveOptions,
  ): Promise<Row> => {
    const list = state()
    const { data: body } = await send()
    const record = mapper(payloadOf(body), body, target)
    if (list && crudUpdate) upsert(list, record, idKey)
    return record
  }

  const store = (payload: AnyRecord = {}, options: SaveOptions = {}, config?: RequestConfig) =>
    save(() => client.post(address, bodyOf(payload, options.useFormData), config), options)

  const update = (payload: AnyRecord = {}, options: SaveOptions & { forcePost?: boolean } = {}) =>
    save(
      () =>
        client[options.forcePost ? 'post' : 'put'](
          payload.id ? addressOf(payload.id) : address,
          bodyOf(payload, options.useFormData),
        ),
      options,
    )

  const updateParam = async (row: AnyRecord, field: string, value: unknown = row[field], extra: AnyRecord = {}) => {
    const list = state()
    const { data: body } = await client.put(addressOf(row.id, field), { value, ...extra })
    const record = (body?.data && mapper(body.data, body, target)) || row
    record[field] = value
    if (list) upsert(list, record, 'id')
    return record as Row
  }

  const removeRows = (list: ListState<Row, Data>, ids: Id[], { softDelete, idKey = 'id' }: DeleteOptions) => {
    const isDeleted = (row: AnyRecord) => ids.some(id => sameId(id, row[idKey]))
    if (!softDelete && Array.isArray(list.data)) list.data = list.data.filter(row => !isDeleted(row)) as Data
    if (!softDelete) return
    for (const row of rowsOf(list)) if (isDeleted(row) && 'deleted_at' in row) row.deleted_at = new Date().toISOString()
  }

  const destroy = async (ids: Id | Id[], confirm = false, options: DeleteOptions = {}, params: AnyRecord = {}) => {
    // A request without ids could be read as "all".
    if (Array.isArray(ids) && !ids.length) return
    const list = state()
    if (confirm) {
      const rows = [ids].flat().flatMap(id => loadedRow(id, options.idKey ?? 'id') ?? [])
      const record = options.record ?? recordNames(rows, [ids].flat().length)
      if (!(await mayDelete(options, rows, record))) return Promise.reject()
    }
    const url = Array.isArray(ids) ? address : addressOf(ids)
    const query = Array.isArray(ids) ? { ...params, ids } : params
    if (options.forcePost) await client.post(url, { params: query })
    else await client.delete(url, { params: query })
    if (list && options.crudUpdate !== false) removeRows(list, [ids].flat(), options)
  }

  return { reset, fetch, refetch, reload, find, findAsync, get, store, update, updateParam, destroy }
}

export type CrudActions<Row extends AnyRecord = AnyRecord, Data = Row[]> = ReturnType<typeof crudActions<Row, Data>>
