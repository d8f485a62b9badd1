/*
 * Checks where the provider leads the user, depending on the stored tenant, the address and the
 * answer to the tenant lookup. `open` mounts it with a router of empty pages and waits until the
 * lookup is over. The tests then compare the route, the stored values and the recorded requests.
 * Each test starts with a fresh fake server, whose reply to the lookup it may replace before
 * calling `open`.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { Plugin } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { t } from '@/core/i18n'
import { selectedBranchId } from '@/core/stores/branch'
import { useTenantStore } from '@/core/stores/tenant'
import { failure, fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import { useNetworkStatus } from '@/core/platform/network'
import TenancyProvider from './TenancyProvider.vue'

const names = ['home', 'auth-session-transfer', 'mobile', 'e404', 'installing', 'tenancy-maintenance', 'offline']
const addresses: Record<string, string> = { home: '/', 'auth-session-transfer': '/auth/session-transfer' }

const open = async (address = '/') => {
  // A router with memory history does not touch the browser's address, so the address is set in
  // both places.
  window.history.replaceState(null, '', address)
  const router = createRouter({
    history: createMemoryHistory(),
    routes: names.map(name => ({
      path: addresses[name] ?? `/tenancy/${name}`,
      name: addresses[name] || name.startsWith('tenancy-') ? name : `tenancy-${name}`,
      component: { render: () => null },
    })),
  })
  router.push(address)
  const failures: unknown[] = []
  // Collects errors that reach the app's handler, so that a test can compare them.
  const collect: Plugin = app => (app.config.errorHandler = thrown => failures.push(thrown))
  const view = mount(TenancyProvider, {}, { default: () => 'the page' }, router, collect)
  // Resolves only when loading has ended, so a lookup that never finished would fail here.
  await expect.poll(() => useTenantStore().loading).toBe(false)
  return { ...view, failures, router, route: () => router.currentRoute.value.name }
}

const tenant = { public_key: 'key-of-acme', subdomain: 'acme', state: 'installed' }
const lookup = 'GET tenants/acme'
let server: ReturnType<typeof fakeServer>

beforeEach(() => {
  server = fakeServer({ [lookup]: { tenant: { tenant }, user: { id: 1 }, member: { id: 2, branch: { id: 4 } } } })
  localStorage.setItem('qv_tenant_subdomain', 'acme')
})

it('shows the page once the tenant is known', async () => {
  const { root, route } = await open()
  expect(root.textContent).toContain('the page')
  expect(route()).toBe('home')
  // The branch id comes as the number 4 and is kept as a string.
  expect([localStorage.getItem('qv_tenant_key'), selectedBranchId()]).toEqual(['key-of-acme', '4'])
})

it.each([
  ['tenancy-e404', undefined],
  ['tenancy-installing', { tenant: { tenant: { ...tenant, state: 'pending' } } }],
  ['tenancy-maintenance', { tenant: { tenant, maintenance: '30' } }],
])('leads to %s', async (name, answer) => {
  // A tenant that is installed still leads to the maintenance page when the answer has
  // `maintenance`.
  server.replies[lookup] = answer
  expect((await open()).route()).toBe(name)
})

it('lets the tenant be chosen when none is stored', async () => {
  localStorage.clear()
  expect((await open()).route()).toBe('tenancy-mobile')
  // Without a stored subdomain there is nothing to look up, so no request goes out.
  expect(server.requests).toEqual([])
})

it('opens the tenant that a link names, but keeps its own when there is none of that name', async () => {
  localStorage.clear()
  expect((await open('/?__tenant=acme')).route()).toBe('home')
  // The server has no reply for this name. The subdomain stored by the first link must survive the
  // failed lookup.
  expect((await open('/?__tenant=nobody')).route()).toBe('tenancy-e404')
  expect(localStorage.getItem('qv_tenant_subdomain')).toBe('acme')
})

it('ends the splash when the lookup fails', async () => {
  server.replies[lookup] = () => {
    throw failure(404)
  }
  const { route, failures } = await open()
  expect([route(), failures]).toEqual(['tenancy-e404', [failure(404)]])
})

it('asks a server that does not answer until it does', async () => {
  // Only `setTimeout` is faked, so other timers and the date go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  // Thrown one by one: no response at all, a server error and too many requests. The fourth
  // attempt gets the usual answer.
  const answers = [undefined, failure(500, { message: 'Something went wrong' }), failure(429)]
  const answer = server.replies[lookup]
  server.replies[lookup] = () => {
    if (answers.length) throw answers.shift()
    return answer
  }
  // Not awaited here, since it cannot resolve before the clock below has been moved past the
  // retries.
  const opening = open()
  await vi.waitFor(() => expect(document.body.textContent).toContain(t('shared.server_not_reached')))
  for (let turn = 0; turn < 3; turn++) await vi.advanceTimersByTimeAsync(5000)
  const { root, route } = await opening
  // The exact text shows that the message about the server is gone as well.
  expect([route(), root.textContent]).toEqual(['home', 'the page'])
})

it('takes a session over from a link and leaves no trace of its token', async () => {
  // The token in the link must win over this stored one for the lookup, and the one in the answer
  // then replaces it.
  localStorage.setItem('qv_tenant_auth', '"former"')
  server.replies[lookup] = { tenant: { tenant }, user: { id: 1 }, session_token: 'fresh' }
  const { router } = await open('/auth/session-transfer?__auth_token=handed-over&kept=1')
  expect(server.sent[0].headers.Authorization).toBe('Bearer handed-over')
  expect(localStorage.getItem('qv_tenant_auth')).toBe('"fresh"')
  // The token is removed from the browser's address and from the route, while the other parameter
  // is kept.
  expect([location.search, router.currentRoute.value.fullPath]).toEqual(['?kept=1', '/auth/session-transfer?kept=1'])
})

it('leads to the offline page when the phone loses its network', async () => {
  const { route } = await open()
  useNetworkStatus().setStatus({ connected: false })
  // Polls, because the route changes some time after the status does.
  await expect.poll(route).toBe('tenancy-offline')
})
