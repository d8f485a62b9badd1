/*
 * Runs the opening of tenants against a fake server and checks what it leaves in localStorage, in
 * the router and in `opening`. `chooser` mounts a bare component to get the composable together
 * with its router. The tests then call `open` as a page would and read the list back through
 * `storedTenants`.
 */
import { expect, it } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { failure, fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import { storedTenants, useTenantOpening } from './known-tenants'

/**
 * Without a title there is no app_name row, and the stored title becomes 'Unnamed Tenant'.
 */
const answer = (subdomain: string, title?: string) => ({
  tenant: { tenant: { public_key: `key-of-${subdomain}`, subdomain, state: 'installed' } },
  settings: title ? [{ group: 'general', key: 'app_name', value: title }] : [],
})

const chooser = () => {
  const routes = ['chooser', 'auth-login'].map(name => ({ path: `/${name}`, name, component: { render: () => null } }))
  const history = createMemoryHistory()
  history.replace('/chooser')
  const router = createRouter({ history, routes })
  let opening!: ReturnType<typeof useTenantOpening>
  // `useRouter` works by injection, so the composable has to be called inside the setup of a
  // mounted component.
  mount({ setup: () => void (opening = useTenantOpening()), render: () => null }, {}, {}, router)
  return { ...opening, router }
}

it('keeps the opened tenants, the latest first and each once', async () => {
  const server = fakeServer({ 'GET tenants/acme': answer('acme'), 'GET tenants/nile': answer('nile', 'Nile Foods') })
  // Text that is no JSON list has to count as an empty list, or the first tenant could not be
  // stored.
  localStorage.setItem('qv_tenants_list', 'not a list')
  const { open, router } = chooser()
  await open('acme')
  await open('nile')
  expect(storedTenants().map(({ title }) => title)).toEqual(['Nile Foods', 'Unnamed Tenant'])
  // Opening acme again replaces its entry, which is matched by public_key, so the new title
  // appears and no second entry is left.
  server.replies['GET tenants/acme'] = answer('acme', 'Acme Trading')
  await open('acme')
  expect(storedTenants().map(({ title }) => title)).toEqual(['Acme Trading', 'Nile Foods'])
  expect(localStorage.getItem('qv_tenant_subdomain')).toBe('acme')
  expect(localStorage.getItem('qv_tenant_key')).toBe('key-of-acme')
  expect(router.currentRoute.value.name).toBe('auth-login')
})

it('opens one at a time, and is ready again after a failure', async () => {
  const server = fakeServer({
    'GET tenants/acme': () => {
      throw failure(404)
    },
  })
  const { open, opening } = chooser()
  // The first call sets `opening` before it waits for anything, so the second one returns without
  // a request. The 404 is caught inside `open`, so neither promise rejects.
  await Promise.all([open('acme'), open('nile')])
  expect(server.requests).toEqual(['GET tenants/acme'])
  expect([opening.value, storedTenants()]).toEqual([undefined, []])
})
