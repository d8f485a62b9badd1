/*
 * Checks that a tenant being installed is held on the installing page, that an installed one
 * leaves both tenancy pages for home, and that undefined means no redirect.
 */
import { expect, it } from 'vitest'
import { resolveTenancyRoute } from './resolve-route'

it.each([
  ['pending', 'home', 'tenancy-installing'],
  ['installing', 'tenancy-e404', 'tenancy-installing'],
  ['installing', 'tenancy-installing', undefined],
  ['installed', 'tenancy-installing', 'home'],
  ['installed', 'tenancy-e404', 'home'],
  ['installed', 'crm_dashboard', undefined],
])('a tenant that is %s turns %s into %s', (state, route, required) => {
  expect(resolveTenancyRoute({ state }, route)).toBe(required)
})
