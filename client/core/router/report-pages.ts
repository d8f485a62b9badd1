import type { PermissionKey } from '@contract/apps'
import { defineComponent, h, type Component } from 'vue'
import { useRoute } from 'vue-router'
import type { AppRoute, MenuEntry } from './app-module'

type Page = NonNullable<AppRoute['page']>

interface Departures extends Partial<Pick<AppRoute, 'name' | 'title' | 'permissions' | 'display_apps'>> {
  /** The right for this page, if it differs from that of the others. */
  can?: PermissionKey
  /** The page's entries in the menu: one for each set of parameters, or none. */
  entries?: Pick<MenuEntry, 'label' | 'params'>[]
}

interface Group extends Partial<Pick<MenuEntry, 'key' | 'label' | 'icon'>> {
  /** The right that all these reports need. */
  can: PermissionKey
  /** The path below the app's address. */
  path?: string
}

/** A page that gets the parameters of its address as props. It is created again when they change. */
const withParameters = (page: Page, name: string) => async () => {
  const { default: Report } = await page()
  const Keyed: Component = defineComponent(() => {
    const route = useRoute()
    let { params } = route
    return () => {
      if (route.name === name) params = route.params
      return h(Report, { ...params, key: JSON.stringify(params) })
    }
  })
  return { default: Keyed }
}

/**
 * The routes of an app's reports, and their group in the app's menu. In the app "ga", `'cash-flow': () => import(…)`
 * becomes the page `reports/cash-flow` with the name "ga_reports_cash_flow" and the title "ga.reports_cash_flow".
 */
export const reportPages = (app: string, group: Group, pages: Record<string, Page | [Page, Departures]>) => {
  const { can: usual, path: under = 'reports', ...entry } = group
  const reports = Object.entries(pages).map(([path, given]) => {
    const [page, { can = usual, entries, ...departures } = {} as Departures] = Array.isArray(given) ? given : [given]
    const words = path.split('/:')[0].replace(/[-/]/g, '_')
    const { name = `${app}_reports_${words}`, title = entries?.length ? undefined : `${app}.reports_${words}` } =
      departures
    const route = { permissions: [can], ...departures, path: `${under}/${path}`, name, title }
    return {
      route: { ...route, page: path.includes(':') ? withParameters(page, name) : page },
      entries: (entries ?? [{ label: title! }]).map(shown => ({ ...shown, key: name })),
    }
  })
  const children = reports.flatMap(({ entries }) => entries)
  return {
    routes: reports.map(({ route }): AppRoute => route),
    menu: { key: `${app}_reports`, label: 'shared.reports', icon: 'chart-bar', ...entry, children } as MenuEntry,
  }
}
