import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAuthStore } from '@/core/stores/auth'
import { useDialogsStore } from '@/core/stores/dialogs'
import { useTenantStore } from '@/core/stores/tenant'
import { defineApp, routeRecord } from '@/core/router/app-module'
import { installGuards } from './guards'
import { routes } from './routes'

vi.mock('@/core/i18n', async original => ({
  ...(await original<typeof import('@/core/i18n')>()),
  changeLocale: async () => {},
  loadMessages: async () => {},
}))
vi.mock('@/modules', () => ({
  get apps() {
    asked()
    return [crm]
  },
}))
vi.mock('./layouts', () => ({ loadLayout: async () => {} }))

const asked = vi.fn()
const page = async () => ({ default: { render: () => null } })

/** The suite's real routes, but with empty pages. */
const emptied = (route: (typeof routes)[number]): typeof route => ({
  ...route,
  page: route.page && page,
  children: route.children?.map(emptied),
})

const crm = defineApp({
  key: 'crm_app',
  name: 'crm.app_name',
  icon: 'users-cog',
  display_apps: ['crm'],
  routes: [
    {
      path: '/crm',
      children: [
        { path: 'calls', name: 'crm_calls', page },
        { path: 'reports', name: 'crm_reports', page, permissions: ['crm_view_reports'] },
        { path: 'apply', name: 'crm_apply', page, requiresAuth: false },
        { path: 'broken', name: 'crm_broken', page: () => Promise.reject(new Error('gone')) },
      ],
    },
  ],
})

const makeRouter = () => {
  const router = createRouter({
    history: createMemoryHistory(),
    routes: routes.map(emptied).map(routeRecord),
  })
  installGuards(router)
  return router
}

interface Session {
  member?: { is_owner?: boolean; apps?: string[]; permissions?: Record<string, string[]> }
  customer?: object
  state?: string
  tenant?: null
}

const begin = ({ member, customer, state = 'installed', tenant }: Session) => {
  useTenantStore().$patch({
    fetching: false,
    tenant: tenant === null ? undefined : ({ state, public_key: 'k' } as any),
    subscription: { apps: [{ key: 'crm' }] } as any,
  })
  useAuthStore().$patch({ user: member || customer ? { id: 1 } : undefined, member, customer } as any)
}

beforeEach(() => setActivePinia(createPinia()))

const visitor = {}
const member = { member: { apps: ['crm'], permissions: { crm: [] } } }
const reporter = { member: { apps: ['crm'], permissions: { crm: ['crm_view_reports'] } } }
const warehouseman = { member: { apps: ['wsm'], permissions: { crm: ['crm_view_reports'] } } }
const owner = { member: { is_owner: true } }
const customer = { customer: {} }

it.each<[string, Session, string, string]>([
  ['a visitor', visitor, '/home', 'auth-login'],
  ['a visitor', visitor, '/auth', 'auth-login'],
  ['a visitor', visitor, '/auth/logout', 'auth-login'],
  ['a visitor', visitor, '/crm/apply', 'crm_apply'],
  ['a visitor', visitor, '/other/pages/terms', 'other-pages'],
  ['a visitor', visitor, '/tenancy', 'e404'],
  ['a visitor', visitor, '/unauthorized', 'unauthorized'],
  ['a visitor without a tenant', { tenant: null }, '/home', 'home'],
  ['a member', member, '/', 'index'],
  ['a member', member, '/auth/login', 'home'],
  ['a member', member, '/crm/calls', 'crm_calls'],
  ['a member without the permission', member, '/crm/reports', 'unauthorized'],
  ['a member with the permission', reporter, '/crm/reports', 'crm_reports'],
  ['a member without the app', warehouseman, '/crm/reports', 'unauthorized'],
  ['the owner', owner, '/crm/reports', 'crm_reports'],
  ["a customer of the tenant's app", customer, '/crm/calls', 'crm_calls'],
  ['a customer', customer, '/crm/reports', 'unauthorized'],
  ['a member while the tenant is installed', { ...member, state: 'installing' }, '/auth/login', 'tenancy-installing'],
  ['a member of an installed tenant', member, '/tenancy/installing', 'home'],
])('%s (%o) who opens %s lands on %s', async (_, session, address, name) => {
  begin(session)
  const router = makeRouter()
  await router.push(address)
  expect(router.currentRoute.value.name).toBe(name)
})

it('waits for the tenant lookup', async () => {
  const router = makeRouter()
  const opened = router.push('/home')
  await new Promise(resolve => setTimeout(resolve, 20))
  expect(router.currentRoute.value.name).toBeUndefined()
  begin(member)
  await opened
  expect(router.currentRoute.value.name).toBe('home')
})

it('keeps the page and offers another try when the next one cannot be loaded', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  begin(owner)
  const router = makeRouter()
  await router.push('/home')
  await expect(router.push('/crm/broken')).rejects.toThrow('gone')
  expect(router.currentRoute.value.name).toBe('home')
  expect(useDialogsStore().items).toMatchObject([{ accept: expect.any(Function), decline: expect.any(Function) }])
  logged.mockRestore()
})

it('offers one other try when parts of an open page cannot be loaded, and none while the page itself is on its way', async () => {
  const fail = () => window.dispatchEvent(new Event('vite:preloadError'))
  begin(owner)
  const router = makeRouter()
  router.beforeResolve(() => void fail())
  await router.push('/home')
  expect(useDialogsStore().items).toEqual([])
  fail()
  fail()
  expect(useDialogsStore().items).toMatchObject([{ accept: expect.any(Function), decline: expect.any(Function) }])
})

it('loads the apps for a page behind the login, and not for the login', async () => {
  asked.mockClear()
  begin(visitor)
  const router = makeRouter()
  await router.push('/home')
  expect(asked).not.toHaveBeenCalled()
  begin(member)
  await router.push('/home')
  expect(router.hasRoute('crm_calls')).toBe(true)
})

it('keeps the query of a link into an app, unless the link has been replaced meanwhile', async () => {
  begin(member)
  const router = makeRouter()
  void router.push('/crm/calls?view=7&__auth_token=secret')
  await router.replace('/crm/calls?view=7#notes')
  await new Promise(resolve => setTimeout(resolve, 20))
  expect(router.currentRoute.value.fullPath).toBe('/crm/calls?view=7#notes')
})
