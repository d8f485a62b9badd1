import { onScopeDispose } from 'vue'
import { wholeOf } from './changes'
import { keyOf } from './once'
import { isSameWork } from './unsaved'

/**
 * A filter without effect is easily overlooked, and so is a field that is not saved. So developers and the tests in a
 * browser are told about them.
 */
const isWatched = import.meta.env.DEV || navigator.webdriver

const panels = new Set<() => string[]>()

/** A filter panel reports the names of its filters. */
export const offerFilters = (names: () => string[]) => {
  if (!isWatched) return
  panels.add(names)
  onScopeDispose(() => panels.delete(names))
}

/** The filters on the page, including the empty ones that are not in the query. */
const filtersIn = (params: Record<string, any> = {}) =>
  [...panels].flatMap(namesOf => namesOf()).filter(name => name in params)

/** What a form sends. Other requests may contain whole records, of which only a part matters. */
const fieldsIn = (data: unknown) => {
  if (!keyOf(data) && !wholeOf(data)) return []
  const fields = data instanceof FormData ? [...data] : Object.entries(data as object)
  return fields.flatMap(([name, value]) => (value === undefined || name === 'id' ? [] : name))
}

interface Offering {
  url: string
  method: string
  params?: Record<string, any>
  data?: unknown
}

/** Tells the server which filters the page offers, or which fields its form has. */
export const offeredHeader = ({ method, params, data }: Offering): Record<string, string> => {
  if (!isWatched) return {}
  const names = method === 'GET' ? filtersIn(params) : fieldsIn(data)
  return names.length ? { offered: [...new Set(names.map(name => name.split('[', 1)[0]))].join() } : {}
}

/** An empty field loses nothing, nor one for which the server finds the same value itself, such as the total of a document. */
const isLost = (name: string, sent: any, stored: any) => {
  const value = sent instanceof FormData ? sent.get(name) : sent[name]
  return Boolean(value) && !isSameWork(value, stored?.[name])
}

/** The server answers with those that its endpoint did not read. */
export const reportUnread = (
  { url, method, data }: Offering,
  answer: { data: any; headers?: Record<string, string> },
) => {
  const isFilter = method === 'GET'
  const unread = answer.headers?.unread?.split(',') ?? []
  const names = unread.filter(name => isFilter || isLost(name, data, answer.data?.data))
  if (names.length) console.error(`The endpoint ${url} does not read the ${isFilter ? 'filters' : 'fields'}: ${names}`)
}
