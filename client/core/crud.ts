import { toRaw } from 'vue'
import { changes } from './renewal'
import { upToDate } from './helpers/copy'
import { recordNames } from './helpers/record-name'
import { apiClient, buildFormData, centralApiClient, pathSegment, type RequestConfig } from './http'
import { t } from './i18n'
import { agreed } from './stores/dialogs'

// Reads, creates, changes and deletes the records of one collection on the server, and keeps the loaded list up to date.

export type AnyRecord = Record<string, any>
export type Id = number | string

type Within<Value> = Value extends readonly unknown[] ? string : Value extends object ? keyof Value & string : never
type PathOf<Row> = {
  [K in keyof Row & string]-?: K | `${K}.${Within<Row[K]>}` | `${K}.${Within<Row[K]>}.${string}`
}[keyof Row & string]

/**
 * A field of a record, or a path with dots into related records. Names that are not fields begin with an underscore.
 */
export type FieldOf<Row> = string extends keyof Row ? string : PathOf<Row> | `_${string}`

export interface Pagination extends AnyRecord {
  current_page?: number
  last_page?: number
  per_page?: number
  total?: number
  from?: number | null
  to?: number | null
}

/** The state of one collection in a store. A few collections are objects with a code as key, not lists. */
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

interface SaveOptions {
  useFormData?: boolean
  /** Whether the answer also updates the loaded list. */
  crudUpdate?: boolean
  idKey?: string
}

export interface DeleteOptions extends Omit<SaveOptions, 'useFormData'> {
  forcePost?: boolean
  /** The server keeps the record. The list keeps it too, marked as deleted. */
  softDelete?: boolean
  /** A text or message key that replaces the usual question. It can ask first what else will be deleted. */
  alertMessage?: string | ((ids: Id[]) => Promise<string>)
  /** The action that replaces deleting: the message key of its button. */
  alertAction?: string
  /** The name of the record, if its row does not contain one. */
  record?: string
}

interface FindOptions {
  canCache?: boolean
  idKey?: string
}

export type Mapper = (data: any, answer: any, target: any) => any

export const emptyList = (): ListState<any, any> => ({ data: [], pagination: {}, extra: undefined, loading: false })

/** The payload of an answer: its `data`, or the whole body if there is no `data`. */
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
  // An answer that contains only a message is not a row.
  if (record?.[key] === undefined || record[key] === null) return
  const loaded = rowsOf(list).find(row => sameId(row[key], record[key]))
  if (loaded) Object.assign(loaded, record)
  else if (!onlyLoaded && Array.isArray(list.data)) list.data.unshift(record)
}

/** The usual buttons say "Cancel" and "OK". For canceling a document that would be confusing. */
const buttonsFor = (action: string) => ({ title: action, positiveText: action, negativeText: t('shared.go_back') })

const mayDelete = ({ softDelete, alertAction }: DeleteOptions, question?: string, record?: string) =>
  agreed({
    type: softDelete ? 'warning' : 'error',
    record,
    content: t(question ?? (softDelete ? 'shared.default_delete_alert' : 'shared.soft_delete_alert')),
    ...(alertAction && buttonsFor(t(alertAction))),
  })

/** The request for each list that is still running and will be stored. */
const running = new WeakMap<object, Promise<unknown>>()

interface Asked {
  params: AnyRecord
  request(): Promise<Fetched<any>>
  /** The latest change when the request was sent. */
  known: number
}

const isAnswer = ({ data }: Fetched<any>) => data !== undefined && data !== null

/** The latest request for each list. */
const asked = new WeakMap<object, Asked>()

/**
 * Reads a visible list again if something has changed since. `anyway` reads it in any case, because other people make
 * changes too.
 */
export const renewList = async (list: ListState<any, any>, anyway = false) => {
  const key = toRaw(list)
  await running.get(key)?.catch(() => {})
  const latest = asked.get(key)
  const known = changes.value
  if (!latest || (latest.known === known && !anyway)) return
  const fetched = await latest.request()
  // The user has asked for another page in the meantime, or there is a change that this answer does not include yet.
  if (asked.get(key) !== latest || list.loading || known !== changes.value) return
  latest.known = known
  if (isAnswer(fetched)) Object.assign(list, { ...fetched, data: upToDate(list.data, fetched.data) })
}

/** For lists that a form needs: shows what is known at once, and then reads what others have changed. */
export const readForForm = (list: ListState<any, any>, fetch: () => Promise<unknown>) =>
  isLoaded(list) ? renewList(list, true) : fetch()

/**
 * The operations on one collection. They send requests to `address` and update the list under `key` of `target`. An
 * operation keeps the list state with which it began. So an answer that arrives after `clearStores` changes nothing.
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

  /** If the last row of the last page was deleted, that page no longer exists. Then the new last page is loaded. */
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

  /** Resolves undefined if another request for the same collection is running. */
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

  /** Waits for a running request first, for callers that need an answer in any case. */
  const refetch = async (params: AnyRecord = {}, useCache = false) => {
    const list = state()
    const mustWait = () => list?.loading && !(useCache && isLoaded(list)) && running.get(toRaw(list))
    for (let current = mustWait(); current; current = mustWait()) await current.catch(() => {})
    return fetch(params, false, useCache)
  }

  /** Reads the visible page again, with the same filters. */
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
    // A record with a version is always read again, because changing an old version would be refused each time.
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

  const update = (
    payload: AnyRecord = {},
    options: SaveOptions & { forcePost?: boolean } = {},
    config?: RequestConfig,
  ) =>
    save(
      () =>
        client[options.forcePost ? 'post' : 'put'](
          payload.id ? addressOf(payload.id) : address,
          bodyOf(payload, options.useFormData),
          config,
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
    // The server could read a request without ids as "all records".
    if (Array.isArray(ids) && !ids.length) return
    const list = state()
    if (confirm) {
      const rows = [ids].flat().flatMap(id => loadedRow(id, options.idKey ?? 'id') ?? [])
      const record = options.record ?? recordNames(rows, [ids].flat().length)
      const { alertMessage } = options
      const question = typeof alertMessage === 'function' ? await alertMessage([ids].flat()) : alertMessage
      if (!(await mayDelete(options, question, record))) return Promise.reject()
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
