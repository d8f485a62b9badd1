/*
 * Checks how the client finds its tenant and what it keeps or drops on the way: apps, settings,
 * login and the records of other stores. Each test starts with empty storage, so no tenant is
 * chosen until the test stores a subdomain or names one. The fake server then answers the lookup
 * for acme or other.
 */
import { beforeEach, expect, test } from 'vitest'
import { failure, fakeServer } from '../testing/fake-server'
import { useAuthStore } from './auth'
import { useSettingsStore } from './settings'
import { useSharedResourcesStore } from './shared-resources'
import { useTenantStore } from './tenant'

/**
 * Entries of more go to the top level, beside the settings, and those of tenancy go inside the
 * outer tenant object. Both are spread last and so replace the defaults. The public_key differs
 * for each subdomain, and the store tells tenants apart by it.
 */
const lookup = (subdomain: string, more = {}, tenancy = {}) => ({
  tenant: {
    tenant: { public_key: `${subdomain}-key`, subdomain, state: 'installed' },
    maintenance: null,
    subscription: { apps: [{ key: 'crm' }, { key: 'hr' }] },
    ...tenancy,
  },
  settings: [{ group: 'general', key: 'app_name', value: subdomain }],
  ...more,
})

let server: ReturnType<typeof fakeServer>
beforeEach(() => {
  server = fakeServer({
    'GET tenants/acme': lookup('acme', {}, { maintenance: '120' }),
    'GET tenants/other': lookup('other'),
  })
})

test('without a chosen tenant nothing is asked', async () => {
  const tenancy = useTenantStore()
  await tenancy.fetchTenantData()
  expect(tenancy).toMatchObject({ mobileMode: true, fetching: false, subdomain: 'app', activeApps: [] })
  expect(server.requests).toEqual([])
  // The subdomain is read from storage at each use, so the change shows without another lookup.
  localStorage.setItem('qv_tenant_subdomain', 'acme')
  expect(tenancy.subdomain).toBe('acme')
})

test('looks the tenant up with its apps and settings', async () => {
  localStorage.setItem('qv_tenant_subdomain', 'acme')
  const tenancy = useTenantStore()
  await tenancy.fetchTenantData()
  expect(tenancy).toMatchObject({ maintenance: 120, fetching: false, tenantUrl: 'https://acme.quorvantis.com' })
  // Without keys, $hasApps is true and $hasAnyApp is false, as every and some behave on an empty
  // array.
  expect([tenancy.$hasApps(), tenancy.$hasApps('crm', 'pos')]).toEqual([true, false])
  expect([tenancy.$hasAnyApp(), tenancy.$hasAnyApp('crm', 'pos')]).toEqual([false, true])
  expect(useSettingsStore().find('general.app_name')?.value).toBe('acme')
  expect(useAuthStore().loggedIn).toBe(false)
})

test('a failed lookup ends the waiting and rejects', async () => {
  // A 404 is a real answer, so the lookup is not repeated as it would be for a 500 or 429 during
  // the start.
  server.replies['GET tenants/acme'] = () => Promise.reject(failure(404))
  localStorage.setItem('qv_tenant_subdomain', 'acme')
  const tenancy = useTenantStore()
  await expect(tenancy.fetchTenantData()).rejects.toMatchObject({ status: 404 })
  expect(tenancy.fetching).toBe(false)
})

test('a link gives a session of its own, also past an outdated login', async () => {
  const auth = useAuthStore()
  auth.setLocalToken('outdated')
  auth.session_token = 'from-link'
  // The first request does not carry the link's token, because the outdated login is still stored.
  // The answer has no user, so the store drops that login and asks again, now with from-link. The
  // fresh token then replaces both.
  server.replies['GET tenants/acme'] = ({ headers }: any) =>
    headers.Authorization === 'Bearer from-link'
      ? lookup('acme', { user: { id: 1 }, customer: { id: 3 }, session_token: 'fresh' })
      : lookup('acme')
  await useTenantStore().setupTenantBySubdomain('acme')
  expect(auth).toMatchObject({ loggedIn: true, loginRole: 'customers', token: 'fresh', session_token: 'fresh' })
  expect(auth.getLocalToken()).toBe('fresh')
})

test('another tenant sees nothing of the former one', async () => {
  const tenancy = useTenantStore()
  const auth = useAuthStore()
  const shared = useSharedResourcesStore()
  await tenancy.setupTenantBySubdomain('acme')
  auth.setLocalToken('of-acme')
  shared.suppliers.data = [{ id: 1 } as never]
  // The same public_key comes back, so the supplier has to stay. Only the change from acme-key to
  // other-key below clears the stores.
  await tenancy.setupTenantBySubdomain('acme')
  expect(shared.suppliers.data).toHaveLength(1)
  await tenancy.setupTenantBySubdomain('other')
  expect(shared.suppliers.data).toEqual([])
  expect(auth.getAuthToken()).toBeUndefined()
  expect(useSettingsStore().find('general.app_name')?.value).toBe('other')
})
