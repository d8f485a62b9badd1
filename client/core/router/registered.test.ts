/*
 * Filters a small menu against a mocked list of apps, in which crm_calls is the single named
 * route.
 */
import { expect, it, vi } from 'vitest'
import { registeredEntries } from './registered'

vi.mock('@/modules', () => ({
  apps: [{ routes: [{ path: '/crm', children: [{ path: 'calls', name: 'crm_calls' }] }] }],
}))

it('leaves out menu entries that lead nowhere, and groups without any other', () => {
  // Without children the spread of 0 adds no key, so a plain entry is not an empty group.
  const entry = (key: string, ...children: string[]) => ({
    key,
    label: key,
    ...(children.length && { children: children.map(child => ({ key: child, label: child })) }),
  })
  const shown = registeredEntries([
    entry('home'),
    entry('crm_leads'),
    entry('activities', 'crm_calls', 'crm_visits'),
    entry('reports', 'crm_reports'),
  ])
  expect(shown).toEqual([entry('home'), entry('activities', 'crm_calls')])
})
