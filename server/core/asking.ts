import type { Context } from './context'
import type { Query } from './query'

/** For a watched query: the query itself, and the names of the fields that were read from it. */
const watched = new WeakMap<Query, { query: Query; read: Set<unknown> }>()

const watch = (query: Query, read: Set<unknown>): Query => {
  const watching = new Proxy(query, {
    get: (fields, name) => (read.add(name), Reflect.get(fields, name)),
    has: (fields, name) => (read.add(name), Reflect.has(fields, name)),
  })
  watched.set(watching, { query, read })
  return watching
}

/** The same request with other values for some fields of its query; `undefined` removes one. */
export const asking = <Asking extends Pick<Context, 'query'>>(context: Asking, changes: Query): Asking => {
  const known = watched.get(context.query)
  const values = Object.entries({ ...(known?.query ?? context.query), ...changes })
  const query = Object.fromEntries(values.filter(([, value]) => value !== undefined))
  return { ...context, query: known ? watch(query, known.read) : query }
}

/**
 * Finds filters without effect. A page under development sends the names of its filters, also if they are empty. `unread`
 * returns the names that the endpoint did not look for. A copy of the query made without `asking` is not watched.
 */
export const watchFilters = (query: Query, params: Context['params'], names: string) => {
  // The path may contain one of them, as in `hotels/{hotel_id}/rooms`.
  const read = new Set<unknown>(Object.keys(params))
  return { query: watch(query, read), unread: () => names.split(',').filter(name => !read.has(name)) }
}
