import type { Context } from './context'

/** The query of a request, or its body. */
type Fields = Context['query']

/** For watched fields: the fields themselves, and the names of those that were read. */
const watched = new WeakMap<Fields, { fields: Fields; read: Set<unknown> }>()

const watch = (fields: Fields, read: Set<unknown>): Fields => {
  const watching = new Proxy(fields, {
    get: (own, name) => (read.add(name), Reflect.get(own, name)),
    has: (own, name) => (read.add(name), Reflect.has(own, name)),
  })
  watched.set(watching, { fields, read })
  return watching
}

/** The same request with other values for some fields of its query; `undefined` removes one. */
export const asking = <Asking extends Pick<Context, 'query'>>(context: Asking, changes: Fields): Asking => {
  const known = watched.get(context.query)
  const values = Object.entries({ ...(known?.fields ?? context.query), ...changes })
  const query = Object.fromEntries(values.filter(([, value]) => value !== undefined))
  return { ...context, query: known ? watch(query, known.read) : query }
}

/**
 * A body in another form, for the code that reads it next: with further values, or as a function makes it. Fields that it no longer
 * has count as read.
 */
export const reshaped = (body: Fields, shape: Fields | ((sent: Fields) => Fields)): Fields => {
  const shapedFrom = (sent: Fields) => (typeof shape === 'function' ? shape(sent) : { ...sent, ...shape })
  const known = watched.get(body)
  if (!known) return shapedFrom(body)
  const shaped = shapedFrom(known.fields)
  for (const name of Object.keys(known.fields)) if (!(name in shaped)) known.read.add(name)
  return watch(shaped, known.read)
}

/** For an endpoint that need not look at the fields, because it has answered the same request before. */
export const countAsRead = (body: Fields) => void reshaped(body, () => ({}))

/**
 * Finds filters without effect, and fields of forms that are not saved. A page under development sends the names of its
 * filters, also if they are empty, or of its form's fields. `unread` returns the names that the endpoint did not look for,
 * apart from those that are `known` without the query and body, as from the path `hotels/{hotel_id}/rooms`. In a copy made
 * without `asking` or `reshaped`, all count as read.
 */
export const watchOffered = (names: string, known: string[]) => {
  const read = new Set<unknown>(known)
  return {
    watch: (fields: Fields) => watch(fields, read),
    unread: () => names.split(',').filter(name => !read.has(name)),
  }
}
