import type { AppRoute, MenuEntry } from './app-module'
import { routes } from './routes'

const namesOf = (route: AppRoute): string[] => [
  ...(route.name ? [route.name] : []),
  ...(route.children ?? []).flatMap(namesOf),
]

const names = new Set(routes.flatMap(namesOf))

export const isRegistered = (name: string) => names.has(name)

/** The entries that lead somewhere: pages that are registered, and groups that still hold one. */
export const registeredEntries = (entries: MenuEntry[]): MenuEntry[] =>
  entries.flatMap(entry => {
    if (!entry.children) return isRegistered(entry.key) ? [entry] : []
    const children = registeredEntries(entry.children)
    return children.length ? [{ ...entry, children }] : []
  })
