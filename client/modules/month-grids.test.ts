import { expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { installMixin } from '@/core/mixin'
import { useAuthStore } from '@/core/stores/auth'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import CrmExpenseMonthlyStatsReport from './crm/reports/expenses/CrmExpenseMonthlyStatsReport.vue'
import HrEmployeeAttendanceReport from './hr/reports/HrEmployeeAttendanceReport.vue'

/**
 * `vi.mock` is moved above the imports, so the object that its factory uses must be hoisted too.
 */
const panel = vi.hoisted(() => ({ emit: undefined as any }))
vi.mock('@/components/filter/SmartFilter.vue', () => ({
  default: {
    emits: ['update:payout', 'updated'],
    // Keeps the emitter of the mounted panel and renders nothing.
    setup: (_: any, { emit }: any) => ((panel.emit = emit), () => null),
  },
}))

const attendances = {
  employees: { data: [{ id: 1, name: 'Mona', days_off: [] }] },
  attendances: [],
  holidays: [],
  absences: [],
}

test.each([
  ['modules/human-resources/reports/employee-attendances', HrEmployeeAttendanceReport, attendances],
  [
    'modules/crm/reports/expense-monthly-stats',
    CrmExpenseMonthlyStatsReport,
    { sales: {}, collection: {}, expenses: {} },
  ],
])('%s keeps the days that it was asked with while another month is being chosen', async (path, Report, answer) => {
  fakeServer({ [`GET ${path}`]: answer })
  const Page = defineComponent(() => {
    // Grants all permissions before the report is rendered.
    vi.spyOn(useAuthStore(), '$can').mockReturnValue(true)
    return () => h(Report)
  })
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: Page }] })
  await router.push('/')
  const { root } = mount(Page, {}, {}, router, installMixin)
  // One header cell is not a day.
  const days = () => root.querySelectorAll('thead th').length - 1

  // Months count from 0, so this is January with 31 days, and month 1 below is February 2026 with
  // 28.
  panel.emit('updated', { month: { month: 0, year: 2026 } })
  await vi.waitFor(() => expect(days()).toBe(31))
  panel.emit('update:payout', { month: { month: 1, year: 2026 } })
  await nextTick()
  expect(days()).toBe(31)
  panel.emit('updated', { month: { month: 1, year: 2026 } })
  await vi.waitFor(() => expect(days()).toBe(28))
})
