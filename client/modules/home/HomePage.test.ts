/*
 * Checks the home page, with its grouping of apps and its search, and the text comparison behind
 * that search. The menus are replaced by a small fixed set, so the results do not depend on the
 * real apps.
 */
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { mount } from '@/core/testing/mount'
import HomePage from './pages/HomePage.vue'
import { tells } from './search'

vi.mock('@/core/menus', () => {
  // Active unless told otherwise. Only `hr_app` is inactive, and it comes first here although the
  // page must show it last.
  const app = (key: string, group: string | undefined, active = true) => ({ key, group, active, target: { name: key } })
  const apps = [
    app('hr_app', 'erp', false),
    app('crm_app', 'crm'),
    app('hidden_app', undefined),
    app('gf_app', 'erp'),
    app('hd_app', 'crm'),
  ]
  // Each page belongs to `crm_app`, the second entry of the list.
  const page = (label: string, ...groups: string[]) => ({ app: apps[1], groups, entry: { key: 'crm_app', label } })
  return {
    appMenus: () => apps,
    menuPages: () => [page('Visits', 'Reports'), page('Reports of calls'), page('Leads')],
    linkTo: ({ key }: { key: string }) => ({ name: key }),
  }
})

it('groups the apps, those that the company lacks last and out of reach, and finds them and their pages by name', async () => {
  // Only the active apps get routes. The inactive one is shown without a link, and `hidden_app`
  // has no group and is not expected anywhere.
  const names = ['crm_app', 'gf_app', 'hd_app']
  const routes = names.map(name => ({ path: `/${name}`, name, component: {} }))
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push('/crm_app')
  const { root } = mount(HomePage, {}, {}, router)
  // Reads each group as its heading followed by the links of its cards. The last section of the
  // page is left out, and a card without a link gives null.
  const groups = () =>
    [...root.querySelectorAll('section:not(.welcome)')]
      .slice(0, -1)
      .map(section => [
        section.querySelector('h2')!.textContent,
        ...[...section.querySelectorAll('.app-card')].map(card => card.getAttribute('href')),
      ])
  expect(groups()).toEqual([
    ['shared.apps_crm', '/crm_app', '/hd_app'],
    ['shared.apps_erp', '/gf_app'],
    ['shared.inactive_apps', null],
  ])

  const search = async (text: string) => {
    const field = root.querySelector('input')!
    field.value = text
    field.dispatchEvent(new Event('input'))
    await nextTick()
  }
  // Capitals make no difference, and inactive apps are searched too.
  await search('HR_')
  expect(groups()).toEqual([['shared.inactive_apps', null]])
  // The word is not in the key `hd_app` but among its other names.
  await search('Support')
  expect(groups()).toEqual([['shared.apps_crm', '/hd_app']])
  // Both words must be found, one in the app and one in the label. "Visits" is not expected,
  // although its group is called "Reports".
  await search('crm_app reports')
  expect([...root.querySelectorAll('.page-link strong')].map(title => title.textContent)).toEqual(['Reports of calls'])
})

// The cases cover different spellings of alef, a final ha for ta marbuta, vowel signs, changed
// word order and a typed article. In the last one a single letter differs, which must not match.
it.each([
  ['الموظفين والإجازات', 'اجازات', true],
  ['إجازة', 'اجازه', true],
  ['طلب حُضور', 'حضور طلب', true],
  ['مخزن', 'المخزن', true],
  ['مخزن', 'مخبز', false],
])('%s is found by %s: %s', (text, typed, found) => expect(tells(text, typed)).toBe(found))
