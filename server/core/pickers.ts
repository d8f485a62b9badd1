import type { Context } from './context'
import { refusalOf, type Access, type Endpoint } from './endpoint'
import type { Query } from './query'
import type { AnyRow } from './record'

export interface Offered {
  /** What a picker is told of each record. */
  names: readonly string[]
  /** What it may ask, beside the page. */
  params?: readonly string[]
  /** Whose members pick, where that is not only the endpoint's own app. */
  app?: Access['app']
}

/** Other records name these too. Who may not view them finds in pickers no more than he needs for that. */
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

/** The page of a list shows all records. Without a page it answers a picker, for which these query fields hold unless it names them. */
export const offering = (defaults: Query, list: Endpoint): Endpoint => ({
  ...list,
  answer: (context: Context) =>
    list.answer(context.query.page ? context : { ...context, query: { ...defaults, ...context.query } }),
})
