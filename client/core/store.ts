import { defineStore, getActivePinia, getStores } from 'pinia'
import { computed, isReadonly, isRef, reactive, toRaw, toRefs, type ComputedRef, type Ref } from 'vue'
import { wholeOf } from './changes'
import {
  crudActions,
  emptyList,
  payloadOf,
  type AnyRecord,
  type CrudActions,
  type DeleteOptions,
  type Fetched,
  type Id,
  type ListState,
  type Mapper,
} from './crud'
import {
  apiClient,
  buildFormData,
  centralApiClient,
  downloadExport,
  pathSegment,
  type ApiClient,
  type RequestConfig,
} from './http'

// Makes the store of an app. From each `collection(...)` it gets a list and the actions that read and change it, such as
// `fetchSuppliers` and `storeSupplier`.

interface CollectionOptions extends Omit<DeleteOptions, 'crudUpdate'> {
  /**
   * The address below the store's. `{name}` stands for a field of the record or query. The default is the key in kebab
   * case.
   */
  path?: string
  /** After the first load, the list is taken from memory. */
  cached?: boolean
  /** Records are sent as multipart forms, which can contain files. */
  formData?: boolean
  /** After a change the list is loaded again, not just updated with the answer. */
  refetch?: boolean
  /** False: changes do not update the list. */
  listUpdate?: boolean
  /** False: deletes without a question. */
  confirm?: boolean
  /** The collection belongs to the central API. */
  central?: boolean
  mapper?: Mapper
}

export interface Collection<Row extends AnyRecord, Data, One extends string, Many extends string> {
  options: CollectionOptions
  names?: [one: One, many: Many]
  /** Sets other names for the actions than those made from the key. */
  named<O extends string, M extends string>(one: O, many: M): Collection<Row, Data, O, M>
  /** Only for the types; never set. */
  holds?: { row: Row; data: Data }
}

/** A collection of records. `Data` is the type of its data if that is not a list. */
export function collection<Row extends AnyRecord = AnyRecord, Data = Row[]>(
  options: CollectionOptions = {},
): Collection<Row, Data, '', ''> {
  const described = { options, named: (one: string, many: string) => ({ ...described, names: [one, many] }) }
  return described as Collection<Row, Data, '', ''>
}

type Collections = Record<string, Collection<any, any, any, any>>
type RowOf<C> = C extends Collection<infer Row, any, any, any> ? Row : never
type DataOf<C> = C extends Collection<any, infer Data, any, any> ? Data : never

type Pascal<S extends string> = S extends `${infer Word}_${infer Rest}`
  ? `${Capitalize<Word>}${Pascal<Rest>}`
  : Capitalize<S>
type Snake<S extends string> = S extends `${infer Letter}${infer Rest}`
  ? `${Letter extends Lowercase<Letter> ? Letter : `_${Lowercase<Letter>}`}${Snake<Rest>}`
  : S
type Singular<S extends string> = S extends `${infer Stem}ies`
  ? `${Stem}y`
  : S extends `${infer Stem}sses`
    ? `${Stem}ss`
    : S extends `${infer Stem}shes`
      ? `${Stem}sh`
      : S extends `${infer Stem}ches`
        ? `${Stem}ch`
        : S extends `${infer Stem}xes`
          ? `${Stem}x`
          : S extends `${infer Stem}tuses`
            ? `${Stem}tus`
            : S extends `${infer Stem}s`
              ? Stem
              : S

type One<C extends Collections, K extends keyof C> =
  C[K] extends Collection<any, any, infer Name, any> ? (Name extends '' ? Singular<Pascal<K & string>> : Name) : never
type Many<C extends Collections, K extends keyof C> =
  C[K] extends Collection<any, any, any, infer Name> ? (Name extends '' ? Pascal<K & string> : Name) : never

/** For example, `item_categories` gives `ItemCategory` and `ItemCategories`. */
export const actionNames = (key: string): [one: string, many: string] => {
  const many = key.replace(/(?:^|_)(\w)/g, (_, letter: string) => letter.toUpperCase())
  const one = many.endsWith('ies') ? many.replace(/ies$/, 'y') : many.replace(/(ss|sh|ch|x|tus)es$|s$/, '$1')
  return [one, many]
}

const snakeCase = (name: string) => name.replace(/(?!^)[A-Z]/g, '_$&').toLowerCase()

export interface FetchOptions {
  /** Returns only the answer and does not change the store. */
  dontStore?: boolean
  /** Asks the server even if the collection is in memory. */
  forceFetch?: boolean
}

/** The record above a nested path: its id, or an object with the fields that the path needs. */
type Parent = Id | AnyRecord

type ParamChange<Name extends string, Row> = Record<Name, Row> & { param: keyof Row & string; value?: unknown }

type Actions<C extends Collections> = {
  [K in keyof C as `reset${Many<C, K>}`]: () => Promise<void>
} & {
  [K in keyof C as `fetch${Many<C, K>}`]: (
    params?: AnyRecord,
    options?: FetchOptions | boolean,
  ) => Promise<Fetched<DataOf<C[K]>> | undefined>
} & {
  [K in keyof C as `get${One<C, K>}`]: (id?: Id | null, params?: Parent, forceFetch?: boolean) => Promise<RowOf<C[K]>>
} & {
  [K in keyof C as `store${One<C, K>}`]: (payload: AnyRecord, config?: RequestConfig) => Promise<RowOf<C[K]>>
} & {
  [K in keyof C as `update${One<C, K>}`]: (payload: AnyRecord) => Promise<RowOf<C[K]>>
} & {
  [K in keyof C as `update${One<C, K>}Param`]: (
    change: ParamChange<Snake<Uncapitalize<One<C, K>>>, RowOf<C[K]>>,
  ) => Promise<RowOf<C[K]>>
} & {
  [K in keyof C as `delete${One<C, K>}`]: (id: Id | Id[], parent?: Parent) => Promise<void>
}

/** The tools for a store's own actions: the operations on a collection and other requests near its address. */
export interface CollectionTools<Row extends AnyRecord = AnyRecord, Data = Row[]> extends CrudActions<Row, Data> {
  readonly list: ListState<Row, Data>
  address: string
  client: ApiClient
  /** The same collection below another record. */
  under(parent: Parent): CollectionTools<Row, Data>
  /** The same list, but requests go to an address below the collection's, such as `/12/approve`. */
  at(suffix: string): CollectionTools<Row, Data>
  /** The same list, loaded from another address of the API. */
  from(address: string): CollectionTools<Row, Data>
  /** Sends GET to an address below the collection, such as `/12/balance`. Resolves with the record or figures. */
  read<T = any>(suffix: string, params?: AnyRecord): Promise<T>
  /** Sends POST to an address below the collection. Resolves with the body of the answer. */
  send<T = any>(suffix: string, payload?: unknown, config?: RequestConfig): Promise<T>
  /** Uploads a spreadsheet. Whether that succeeds or not, the current page is then loaded again with its filters. */
  importFile<T = any>(file: Blob, extra?: AnyRecord, suffix?: string): Promise<T>
  exportFile(params?: AnyRecord, suffix?: string, method?: string): Promise<void>
}

const fillPath = (path: string, parent: Parent) =>
  path.replace(/\{(\w+)\}/g, (_, name: string) => {
    const value = typeof parent === 'object' ? (parent[name] ?? wholeOf(parent)?.[name]) : parent
    if (value === undefined || value === null) throw new Error(`${path} needs ${name}`)
    return pathSegment(value)
  })

const collectionTools = (
  lists: Record<string, ListState<any, any>>,
  key: string | undefined,
  address: string,
  options: CollectionOptions = {},
): CollectionTools<any, any> => {
  const client = options.central ? centralApiClient : apiClient
  const crud = crudActions<any, any>(lists, key, address, options.central, { mapper: options.mapper })
  return {
    ...crud,
    get list() {
      return lists[key!]
    },
    address,
    client,
    under: parent => collectionTools(lists, key, fillPath(address, parent), options),
    at: suffix => collectionTools(lists, key, address + suffix, options),
    from: other => collectionTools(lists, key, other, options),
    read: async (suffix, params) => payloadOf((await client.get(address + suffix, { params })).data),
    send: async (suffix, payload, config) => (await client.post(address + suffix, payload, config)).data,
    async importFile(file, extra, suffix = '/import') {
      try {
        return (await client.post(address + suffix, buildFormData({ file, ...extra }))).data
      } finally {
        await crud.reload().catch(() => {})
      }
    },
    exportFile: (params, suffix = '/export', method) =>
      downloadExport({ url: address + suffix, params, method }, client),
  }
}

const actionGroup = ([one, many]: [string, string], tools: CollectionTools, options: CollectionOptions) => {
  const { cached, refetch, formData, forcePost, softDelete, alertMessage, alertAction, confirm = true, idKey } = options
  const crudUpdate = options.listUpdate !== false && !refetch
  const saving = { crudUpdate, idKey, forcePost, useFormData: formData }

  /** The change has already succeeded. If loading the list fails, the change must not look failed. */
  const followed = async <T>(place: CollectionTools, change: Promise<T>) => {
    const result = await change
    if (refetch) await place.refetch().catch(() => {})
    return result
  }

  return {
    [`reset${many}`]: tools.reset,
    [`fetch${many}`]: async (params: AnyRecord = {}, wanted: FetchOptions | boolean = {}) => {
      const { dontStore, forceFetch } = typeof wanted === 'boolean' ? { dontStore: wanted } : wanted
      const place = tools.under(params)
      // If the collection is kept in memory, waits for a running request, so that the caller does not get nothing.
      return cached && !dontStore
        ? place.refetch(params, !forceFetch)
        : place.fetch(params, dontStore, cached && !forceFetch)
    },
    [`get${one}`]: async (id?: Id | null, params: Parent = {}, forceFetch = false) =>
      tools.under(params).get(id, typeof params === 'object' ? params : {}, { forceFetch, idKey }),
    [`store${one}`]: async (payload: AnyRecord, config?: RequestConfig) => {
      const place = tools.under(payload)
      return followed(place, place.store(payload, saving, config))
    },
    [`update${one}`]: async (payload: AnyRecord) => {
      const place = tools.under(payload)
      return followed(place, place.update(payload, saving))
    },
    [`update${one}Param`]: async ({ param, value, ...rest }: AnyRecord) => {
      const record = rest[snakeCase(one)]
      return tools.under(record).updateParam(record, param, value)
    },
    [`delete${one}`]: async (id: Id | Id[], parent: Parent = {}) => {
      const place = tools.under(parent)
      const asking = { softDelete, alertMessage, alertAction }
      return followed(place, place.destroy(id, confirm, { crudUpdate, idKey, forcePost, ...asking }))
    },
  }
}

/** The keys of a store's collections. Any text if the store's type is not known. */
export type CollectionOf<Store> = Store extends { actionNames: infer Names } ? keyof Names & string : string

/** The type of the records in a store's collection. Any type if the store does not define it. */
export type RowIn<Store, Key> = Key extends keyof Store
  ? Store[Key] extends { data: (infer Row extends AnyRecord)[] }
    ? string extends keyof Row
      ? any
      : Row
    : any
  : any

export interface CollectionCrud {
  reset(): Promise<void>
  fetch(params?: AnyRecord, options?: FetchOptions): Promise<Fetched<any> | undefined>
  get(id?: Id | null, params?: AnyRecord, forceFetch?: boolean): Promise<any>
  create(payload: AnyRecord): Promise<any>
  update(payload: AnyRecord): Promise<any>
  destroy(id: Id): Promise<void>
}

/** The actions of one collection under general names, for lists and forms that work with any collection. */
export const crudOf = (store: object, collection: string): CollectionCrud => {
  const actions = store as AnyRecord
  const [one, many] = actions.actionNames[collection]
  return {
    reset: actions[`reset${many}`],
    fetch: actions[`fetch${many}`],
    get: actions[`get${one}`],
    create: actions[`store${one}`],
    update: actions[`update${one}`],
    destroy: actions[`delete${one}`],
  }
}

/** The refs among a store's own members, with their initial values. */
const startingValues = (members: object) =>
  Object.values(members)
    .filter((member): member is Ref => isRef(member) && !isReadonly(member))
    .map(member => [member, structuredClone(toRaw(member.value))] as const)

type Tools<C extends Collections> = { [K in keyof C]: CollectionTools<RowOf<C[K]>, DataOf<C[K]>> }

interface StoreTools extends CollectionTools {
  /** Clears the store. `clearStores` calls it. */
  clear(): void
}

type StoreMembers<C extends Collections, Own> = {
  [K in keyof C]: Ref<ListState<RowOf<C[K]>, DataOf<C[K]>>>
} & {
  apiBaseUri: ComputedRef<string>
  actionNames: ComputedRef<Record<keyof C, [one: string, many: string]>>
  $reset: () => void
} & Omit<Actions<C>, keyof Own> &
  Own

/**
 * The store of an app: for each collection a `ListState` under its key and the actions named after it.
 *
 *     export const useHrStore = appStore('hr', 'modules/human-resources', {
 *       job_titles: collection<JobTitle>(),
 *     })
 *
 * gives `job_titles`, `resetJobTitles`, `fetchJobTitles`, `getJobTitle`, `storeJobTitle`, `updateJobTitle`,
 * `updateJobTitleParam` and `deleteJobTitle`. `own` adds further actions, refs and computed values, or replaces some.
 */
export function appStore<Id extends string, C extends Collections, Own extends object = Record<never, never>>(
  id: Id,
  apiBaseUri: string,
  collections: C,
  own?: (collections: Tools<C>, store: StoreTools) => Own,
) {
  return defineStore(id, () => {
    const keys = Object.keys(collections)
    const lists = reactive(Object.fromEntries(keys.map(key => [key, emptyList()])))
    const tools: Record<string, CollectionTools> = {}
    const actions = {}
    const named: Record<string, [one: string, many: string]> = {}
    for (const [key, { options, names }] of Object.entries(collections)) {
      tools[key] = collectionTools(
        lists,
        key,
        `/${apiBaseUri}${options.path ?? `/${key.replaceAll('_', '-')}`}`,
        options,
      )
      named[key] = names ?? actionNames(key)
      Object.assign(actions, actionGroup(named[key], tools[key], options))
    }

    const $reset = () => {
      for (const key of keys) lists[key] = emptyList()
      for (const [member, value] of initially) member.value = structuredClone(value)
    }
    const store = Object.assign(collectionTools(lists, undefined, `/${apiBaseUri}`), { clear: $reset })
    const members = own?.(tools as unknown as Tools<C>, store) ?? {}
    const initially = startingValues(members)

    return {
      ...toRefs(lists),
      apiBaseUri: computed(() => apiBaseUri),
      actionNames: computed(() => named),
      $reset,
      ...actions,
      ...members,
    } as unknown as StoreMembers<C, Own>
  })
}

interface StorePart<C extends Collections = any, Own extends object = any> {
  collections: C
  own?: (collections: Tools<C>, store: StoreTools) => Own
}

/** Some collections of a large store with their own actions. `joinedStore` combines such parts. */
export const storePart = <C extends Collections, Own extends object = Record<never, never>>(
  collections: C,
  own?: (collections: Tools<C>, store: StoreTools) => Own,
): StorePart<C, Own> => ({ collections, own })

type Joined<Parts, Key extends 'collections' | 'own'> = Parts extends [StorePart<infer C, infer Own>, ...infer Rest]
  ? (Key extends 'own' ? Own : C) & Joined<Rest, Key>
  : Record<never, never>

/** The store of an app with several parts. */
export const joinedStore = <
  Id extends string,
  Parts extends { collections: Collections; own?: (...tools: any[]) => object }[],
>(
  id: Id,
  apiBaseUri: string,
  parts: [...Parts],
) =>
  appStore<Id, Joined<Parts, 'collections'> & Record<never, never>, Joined<Parts, 'own'>>(
    id,
    apiBaseUri,
    Object.assign({}, ...parts.map(({ collections }) => collections)),
    (...tools) => Object.assign({}, ...parts.map(({ own }) => own?.(...tools))),
  )

/** Stores that stay after a logout: the tenant itself, and visible messages. */
const lastingStores = ['tenant', 'alert', 'dialogs', 'message']

/** Removes everything of a session: records, lists for pickers, branch, user and token. */
export const clearStores = () => {
  for (const store of getStores(getActivePinia()!)) if (!lastingStores.includes(store.$id)) store.$reset()
}
