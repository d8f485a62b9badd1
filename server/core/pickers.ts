import { asking } from './asking'
import type { Context } from './context'
import { refusalOf, type Access, type Endpoint } from './endpoint'
import type { Query } from './query'
import type { AnyRow } from './record'

export interface Offered {
  /** The fields of each record that a picker gets. */
  names: readonly string[]
  /** Query fields that a picker may send, apart from the search and the page. */
  params?: readonly string[]
  /** The app whose members use the picker. The default is the app of the endpoint. */
  app?: Access['app']
}

/**
 * Members who may not view these records still need them in pickers, because other records refer to them. They get only
 * the fields in `names`.
 */
export const alsoForPickers = (endpoint: Endpoint, { names, params = [], app = endpoint.app }: Offered): Endpoint => ({
  ...endpoint,
  app,
  can: undefined,
  async answer(context) {
    if (!refusalOf(context, endpoint)) return endpoint.answer(context)
    const query = Object.fromEntries(
      ['search', 'page', 'per_page', ...params].flatMap(name =>
        name in context.query ? [[name, context.query[name]]] : [],
      ),
    )
    const { data, ...answer } = (await endpoint.answer({ ...context, query })) as { data: AnyRow | AnyRow[] }
    const short = (record: AnyRow) => Object.fromEntries(names.map(name => [name, record[name]]))
    return { ...answer, data: Array.isArray(data) ? data.map(short) : short(data) }
  },
})

/**
 * A page shows all records of a list. A picker sends no page number: then these query fields apply, unless the picker
 * sends them itself.
 */
export const offering = (defaults: Query, list: Endpoint): Endpoint => ({
  ...list,
  answer(context: Context) {
    if (context.query.page) return list.answer(context)
    const missing = Object.entries(defaults).filter(([name]) => !(name in context.query))
    return list.answer(asking(context, Object.fromEntries(missing)))
  },
})
