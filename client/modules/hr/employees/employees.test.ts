/*
 * Checks who is offered the form for an employee's member. The page shows three employees: one
 * without a member, one with an ordinary member and one whose member is the owner. Each case logs
 * in with other rights, opens all menus and counts the entries.
 */
import { expect, test, vi } from 'vitest'
import type { App } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { installMixin } from '@/core/mixin'
import { useAuthStore } from '@/core/stores/auth'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import EmployeesPage from './EmployeesPage.vue'

const changing = { permissions: { common: ['team_update_other_members'] } }

test.each([
  ['nobody’s member form to whoever cannot save it', {}, 0],
  ['all but the owner’s to whoever looks after members', changing, 1],
  ['every member’s to the owner', { is_owner: true }, 2],
])('employees offer %s', async (_, member, count) => {
  const employee = { name: 'Karim', employee_settings: {} }
  const data = [
    { ...employee, id: 1, member: null },
    { ...employee, id: 2, member: { id: 5 } },
    { ...employee, id: 3, member: { id: 6, is_owner: true } },
  ]
  fakeServer({ 'GET modules/human-resources/employees': { data, current_page: 1, last_page: 1 } })
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: EmployeesPage }] })
  await router.push('/')
  const logIn = (app: App) => {
    installMixin(app)
    // The id 1 matches neither member 5 nor member 6, so nobody in the list is the user himself.
    useAuthStore().member = { id: 1, ...member }
  }
  const { root, unmount } = mount(EmployeesPage, {}, {}, router, logIn)
  await vi.waitFor(() => expect(root.querySelectorAll('article')).toHaveLength(3))
  root.querySelectorAll<HTMLElement>('article header button').forEach(button => button.click())
  const entries = (label: string) =>
    [...document.querySelectorAll('[role=menuitem]')].filter(({ textContent }) => textContent === label)
  // Each menu has this entry, so three of them prove that all menus are open. Without the wait, a
  // count of 0 would prove nothing.
  await vi.waitFor(() => expect(entries('hr.employee_info')).toHaveLength(3))
  expect(entries('hr.update_employee_internal_member')).toHaveLength(count)
  // Entries are sought in the whole document, so a page left mounted could add its own to the next
  // case.
  unmount()
})
