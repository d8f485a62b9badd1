import type { Context } from './context'
import type { Query } from './query'

/** What is watched, and which fields of it somebody has looked for. */
const watched = new WeakMap<Query, { query: Query; read: Set<unknown> }>()

const watch = (query: Query, read: Set<unknown>): Query => {
  const watching = new Proxy(query, {
    get: (fields, name) => (read.add(name), Reflect.get(fields, name)),
    has: (fields, name) => (read.add(name), Reflect.has(fields, name)),
  })
  watched.set(watching, { query, read })
  return watching
}

/** The same request with other values for some fields of its query, or `undefined` for none. */
export const asking = <Asking extends Pick<Context, 'query'>>(context: Asking, changes: Query): Asking => {
  const known = watched.get(context.query)
  const query = { ...(known?.query ?? context.query), ...changes }
  return { ...context, query: known ? watch(query, known.read) : query }
}

/**
 * A client under development names the fields that its page can ask for, also those that are still empty. It learns which
 * of them the endpoint has never looked for: such a filter narrows nothing, and nobody would notice.
 */
export const watchFields = (query: Query, names: string) => {
  const read = new Set<unknown>()
  return { query: watch(query, read), unread: () => names.split(',').filter(name => !read.has(name)) }
}
