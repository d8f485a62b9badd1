/*
 * Checks that the rights the client asks for can be given by the apps concerned. One test walks
 * through the routes and menus, the other searches the source text of the modules. Both compare
 * with the rights that `given` reads from the registry, and collect their findings as text, so a
 * failure shows the whole list at once.
 */
import { allPermissionKeys, appPermissionKeys, appRegistry, type AppEntry, type AppKey } from '@contract/apps'
import { expect, test } from 'vitest'
import type { AppModule, AppRoute, MenuEntry } from '@/core/router/app-module'
import { apps } from '.'

const entries = Object.values<AppEntry>(appRegistry)

/** All rights that a company with only these apps can give its members. */
const given = (...keys: AppKey[]) =>
  entries.filter(({ key }) => ['common', ...keys].includes(key)).flatMap(entry => appPermissionKeys(entry))

/**
 * The common shape of routes and menu entries, so that `closed` can check both.
 */
type Asking = Pick<MenuEntry, 'display_apps' | 'permissions'> & { name: string; within?: Asking[] }

/**
 * A route without a name is reported by its path.
 */
const ofRoute = ({ path, name = path, children = [], ...route }: AppRoute): Asking => ({
  ...route,
  name,
  within: children.map(ofRoute),
})
const ofEntry = ({ key, children = [], ...entry }: MenuEntry): Asking => ({
  ...entry,
  name: key,
  within: children.map(ofEntry),
})

/**
 * Lists the entries that nobody could open, as "name in app". Each app is tried alone, and one
 * matching right is enough. An entry for apps A and B whose only right comes from A is reported
 * for B. Without permissions there is nothing to report.
 */
const closed = ({ name, within = [], ...asking }: Asking): string[] => {
  const { display_apps = ['common' as const], permissions = [] } = asking
  const missing = display_apps.filter(app => permissions.length && !permissions.some(key => given(app).includes(key)))
  // Children take over the apps and rights of their parent, unless they name their own.
  return [...missing.map(app => `${name} in ${app}`), ...within.flatMap(entry => closed({ ...asking, ...entry }))]
}

test('each page and menu entry asks for a right that a company with just its app can give', () => {
  // A menu entry starts with the apps of its module and can replace them. A route counts with the
  // apps it carries itself, or else as 'common'.
  const asking = apps.flatMap(({ routes, menu = [], display_apps }) => [
    ...routes.map(ofRoute),
    ...menu.map(entry => ({ display_apps, ...ofEntry(entry) })),
  ])
  expect(asking.flatMap(closed)).toEqual([])
})

/** Some pages lead into another app. They need rights of that app, and are shown only if the company has it. */
const leadingTo: Record<string, AppKey[]> = {
  accounting: ['pms'],
  'after-sale': ['wsm'],
  campaigns: ['crm'],
  education: ['general-finances'],
  items: ['wsm'],
  production: ['pms'],
  purchases: ['general-finances'],
  sales: ['wsm'],
  warehouses: ['pms'],
}

test('so does each button', () => {
  const declared = import.meta.glob<Record<string, AppModule>>('./*/index.ts', { eager: true })
  const sources = import.meta.glob<string>(['./*/**/*.{ts,vue}', '!./**/*.test.ts'], {
    query: '?raw',
    import: 'default',
    eager: true,
  })
  const faults = Object.entries(sources).flatMap(([path, code]) => {
    // './sales/cash-box.ts' gives 'sales'.
    const folder = path.split('/')[1]
    const own = Object.values(declared[`./${folder}/index.ts`] ?? {}).flatMap(app => app.display_apps ?? [])
    // A module may use the common rights, those of its own apps and those of the apps it leads to.
    const known: string[] = given(...own, ...(leadingTo[folder] ?? []))
    // The set reports a key once per file, even if several apps share it. The search includes the
    // single quotes, so a key is not found inside a longer one.
    return [...new Set(allPermissionKeys)]
      .filter(key => code.includes(`'${key}'`) && !known.includes(key))
      .map(key => `${path}: ${key}`)
  })
  expect(faults).toEqual([])
})
