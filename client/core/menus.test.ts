import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { routes } from '@/boot/routes'
import { appMenus, bottomMenu, currentEntry } from './menus'
import { router } from './router'
import { defineApp, routeRecord, type MenuEntry } from './router/app-module'
import { addApps } from './router/registered'
import { useAuthStore, type Session } from './stores/auth'
import { useTenantStore } from './stores/tenant'

for (const route of routes) router.addRoute(routeRecord(route))

const page = async () => ({ default: {} })
const entry = (key: string, children?: MenuEntry[]) => ({ key, label: key, children })
addApps(router, [
  defineApp({
    key: 'crm_app',
    name: 'crm.crm',
    icon: 'users-cog',
    group: 'crm',
    display_apps: ['crm'],
    menu: [
      entry('crm_reports_group', [entry('crm_reports'), entry('crm_unbuilt')]),
      entry('crm_calls'),
      { ...entry('crm_invoices'), display_apps: ['invoices'] },
    ],
    customerMenu: [entry('crm_meetings')],
    routes: [
      { path: '/crm/reports', name: 'crm_reports', page, permissions: ['crm_view_reports'] },
      { path: '/crm/calls', name: 'crm_calls', page },
      { path: '/crm/invoices', name: 'crm_invoices', page },
      { path: '/crm/meetings', name: 'crm_meetings', page },
    ],
  }),
  defineApp({ key: 'hr_app', name: 'hr.app_name', icon: 'users', menu: [entry('hr_jobs')], routes: [] }),
])

const keysOf = (entries: MenuEntry[]): unknown[] =>
  entries.map(({ key, children }) => (children ? { [key]: keysOf(children) } : key))
const shown = () =>
  appMenus().map(({ key, active, entries, target }) => [key, active, keysOf(entries), target?.name ?? ''])

const logIn = (session: Session, apps = ['crm']) => {
  useTenantStore().subscription = { apps: apps.map(key => ({ key })) }
  useAuthStore().setSession({ user: { id: 1 }, ...session })
}

beforeEach(() => setActivePinia(createPinia()))

const reporter = { id: 1, apps: ['crm'], permissions: { crm: ['crm_view_reports'] } }
const reports = { crm_reports_group: ['crm_reports'] }

it.each<[string, Session, string[], unknown[]]>([
  ['with the right', { member: reporter }, ['crm'], ['crm_app', true, [reports, 'crm_calls'], 'crm_reports']],
  ['without it', { member: { id: 1, apps: ['crm'] } }, ['crm'], ['crm_app', true, ['crm_calls'], 'crm_calls']],
  ['whose company lacks the app', { member: reporter }, ['hr'], ['crm_app', false, [], '']],
  [
    'who owns the company',
    { member: { id: 1, is_owner: true } },
    ['crm', 'invoices'],
    ['crm_app', true, [reports, 'crm_calls', 'crm_invoices'], 'crm_reports'],
  ],
  ['who is a customer', { customer: { id: 1 } }, ['crm'], ['crm_app', true, ['crm_meetings'], 'crm_meetings']],
])('shows a person %s only what leads somewhere', (_, session, apps, menu) => {
  logIn(session, apps)
  expect(shown()).toEqual([menu])
})

it.each([
  ['/crm/calls', 'crm_calls'],
  ['/crm/reports/sales/7', 'crm_reports'],
  ['/crm/calls-log', undefined],
  ['/crm/invoices', 'crm_calls'],
])('marks for %s the entry that it lies under', (path, key) => {
  const calls = { ...entry('crm_calls'), leadsTo: ['crm_invoices'] }
  const menu = [entry('home'), entry('crm_reports_group', [entry('crm_reports')]), calls]
  expect(currentEntry(menu, router.resolve(path))).toBe(key)
})

it('leaves nothing of one person to the next', () => {
  logIn({ member: reporter })
  expect([shown().length, bottomMenu().length]).toEqual([1, 1])
  logIn({ member: { id: 2, apps: ['hr'] } })
  expect(shown()).toEqual([])
  logIn({ customer: { id: 3 } })
  expect(bottomMenu()).toEqual([])
})
