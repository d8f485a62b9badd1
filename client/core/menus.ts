import type { RouteLocation } from 'vue-router'
import { router } from './router'
import type { AppModule, MenuEntry } from './router/app-module'
import { mayOpen } from './router/access'
import { apps } from './router/registered'
import { useAuthStore } from './stores/auth'
import { useTenantStore } from './stores/tenant'

/** An app from the user's view: a tab in the sidebar and a card on the home page. */
export interface AppMenu extends Pick<AppModule, 'key' | 'name' | 'icon' | 'group'> {
  /** Whether the tenant has the app. An app that it does not have is only shown. */
  active: boolean
  entries: MenuEntry[]
  /** The first page of the app. */
  target?: ReturnType<typeof linkTo>
}

export const linkTo = ({ key, params }: Pick<MenuEntry, 'key' | 'params'>) => ({ name: key, params })

/** Entries that lead somewhere: pages with a route, and groups that still contain such a page. */
const registeredEntries = (entries: MenuEntry[]): MenuEntry[] =>
  entries.flatMap(entry => {
    if (!entry.children) return router.hasRoute(entry.key) ? [entry] : []
    const children = registeredEntries(entry.children)
    return children.length ? [{ ...entry, children }] : []
  })

const isEnabled = (keys: string[] | undefined) => !keys || useTenantStore().$hasAnyApp(...keys)

/** An entry is visible to everybody who may open its page. So it does not repeat the apps and rights of its route. */
const isOffered = (entry: MenuEntry) => {
  const meta = entry.children ? {} : router.resolve(linkTo(entry)).meta
  const { display_apps, permissions } = { ...meta, ...entry }
  return isEnabled(display_apps) && (!permissions || useAuthStore().$can(...permissions)) && mayOpen(meta)
}

const offered = (entries: MenuEntry[]): MenuEntry[] =>
  entries.filter(isOffered).flatMap(entry => {
    if (!entry.children) return [entry]
    const children = offered(entry.children)
    return children.length ? [{ ...entry, children }] : []
  })

const firstPage = ([entry]: MenuEntry[]): MenuEntry | undefined => (entry?.children ? firstPage(entry.children) : entry)

/** The apps of the logged-in user, with the pages that he may open. */
export const appMenus = (): AppMenu[] => {
  const { member, isOwner } = useAuthStore()
  const isGiven = ({ display_apps: keys }: AppModule) =>
    !member || isOwner || !keys || keys.some(key => member.apps?.includes(key))

  return apps.filter(isGiven).flatMap(app => {
    const declared = registeredEntries((member ? app.menu : app.customerMenu) ?? [])
    const active = isEnabled(app.display_apps)
    const entries = active ? offered(declared) : []
    // Leaves out apps in which the user cannot open anything.
    if (!declared.length || (active && !entries.length)) return []

    const { key, name, icon, group } = app
    const first = firstPage(entries)
    return [{ key, name, icon, group, active, entries, target: first && linkTo(first) }]
  })
}

/** A page with its name in the menu and the names of its groups. */
interface PlacedPage {
  entry: MenuEntry
  groups: string[]
}

const placedPages = (entries: MenuEntry[], groups: string[] = []): PlacedPage[] =>
  entries.flatMap(entry =>
    entry.children ? placedPages(entry.children, [...groups, entry.label]) : [{ entry, groups }],
  )

const pagesOf = (entries: MenuEntry[]) => placedPages(entries).map(({ entry }) => entry)

/** All pages that the logged-in user has in his menus. */
export const menuPages = () => appMenus().flatMap(app => placedPages(app.entries).map(page => ({ ...page, app })))

/**
 * The key of the entry to highlight: the entry of the page, or else the one with the closest address above it, as for a
 * form below its list.
 */
export const currentEntry = (entries: MenuEntry[], { name, path }: Pick<RouteLocation, 'name' | 'path'>) => {
  const pages = pagesOf(entries)
  const own = pages.find(({ key, leadsTo }) => key === name || leadsTo?.includes(name as string))
  if (own) return own.key
  return pages
    .map(entry => ({ key: entry.key, address: router.resolve(linkTo(entry)).path }))
    .filter(({ address }) => path.startsWith(`${address}/`))
    .sort((a, b) => b.address.length - a.address.length)
    .at(0)?.key
}

const memberPages: MenuEntry[] = [
  {
    key: 'settings_module',
    label: 'settings.settings',
    icon: 'cog',
    children: [
      { key: 'app_settings', label: 'settings.app_settings', icon: 'sliders-h' },
      { key: 'api_settings', label: 'settings.api', icon: 'plug' },
    ],
  },
  {
    key: 'other_routes',
    label: 'shared.other',
    icon: 'ellipsis-h',
    children: [{ key: 'other-pages', params: { page_slug: 'terms' }, label: 'shared.terms_page_title', icon: 'info' }],
  },
]

/** The entries below the apps' menus. */
export const bottomMenu = () => (useAuthStore().member ? offered(registeredEntries(memberPages)) : [])
