import { onScopeDispose } from 'vue'

/** A filter without effect is easily overlooked. So developers and the tests in a browser are told about it. */
const isWatched = import.meta.env.DEV || navigator.webdriver

const panels = new Set<() => string[]>()

/** A filter panel reports the names of its filters. */
export const offerFilters = (names: () => string[]) => {
  if (!isWatched) return
  panels.add(names)
  onScopeDispose(() => panels.delete(names))
}

/** Tells the server which filters the page offers, including the empty ones that are not in the query. */
export const filterHeader = (params: Record<string, any> = {}): Record<string, string> => {
  const names = [...panels]
    .flatMap(namesOf => namesOf())
    .filter(name => name in params)
    .map(name => name.split('[', 1)[0])
  return names.length ? { 'offered-filters': [...new Set(names)].join() } : {}
}

/** The server answers with the filters that its endpoint did not read. */
export const reportUnread = (url: string, headers?: Record<string, string>) => {
  const names = headers?.['unread-filters']
  if (names) console.error(`The endpoint ${url} does not read the filters: ${names}`)
}
