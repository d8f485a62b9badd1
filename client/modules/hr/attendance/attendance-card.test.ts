/*
 * Mounts the attendance card against a fake server and checks which times are sent. Employee 1
 * checks in with a chosen time and checks out without one. A time chosen after that must be
 * dropped when employee 2 is chosen. The employee select and the date picker are replaced by
 * stubs, which the test operates through controls.
 */
import { expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { installMixin } from '@/core/mixin'
import { useAuthStore } from '@/core/stores/auth'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import HrEmployeeAttendanceCard from './HrEmployeeAttendanceCard.vue'

/**
 * Vitest moves vi.mock above the imports, so what its factories use must be created in vi.hoisted
 * to exist by then.
 */
const controls = vi.hoisted(() => ({}) as { [name in 'employee' | 'time']?: (value: unknown) => void })
const control = vi.hoisted(() => (name: 'employee' | 'time') => ({
  __esModule: true,
  default: {
    emits: ['update:modelValue'],
    setup: (_: any, { emit }: any) => {
      // Filled when the stub is set up, so an entry also shows that the component has been
      // mounted.
      controls[name] = value => emit('update:modelValue', value)
      return () => null
    },
  },
}))
vi.mock('../employees/HrEmployeeSelect.vue', () => control('employee'))
vi.mock('@/components/date/AppDatepicker.vue', () => control('time'))

test('a chosen time counts for one press, and for nobody who is chosen after it', async () => {
  const at = 'modules/human-resources/attendances'
  const running = { id: 7, checkin_at: '2026-03-02T07:00:00.000Z', checkout_at: null }
  const { sent } = fakeServer({
    // Employee 2 has a running attendance and can check out. Anyone else gets an empty list and
    // can check in.
    [`GET ${at}/info`]: ({ params }: any) => ({ data: params.employee_id === 2 ? running : [] }),
    // The answer is held back until the header's button is disabled. The handler may use root,
    // which is declared below, because it runs only after mounting.
    [`POST ${at}/check-in`]: async () => {
      // The answer belongs to the employee who is shown.
      await vi.waitUntil(() => root.querySelector<HTMLButtonElement>('header button')!.disabled)
      return { data: running }
    },
    [`POST ${at}/check-out`]: {},
  })
  const { root } = mount(
    defineComponent(() => {
      vi.spyOn(useAuthStore(), '$can').mockReturnValue(true)
      return () => h(HrEmployeeAttendanceCard)
    }),
    {},
    {},
    createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: HrEmployeeAttendanceCard }] }),
    installMixin,
  )
  // Goes by the aria-label, or by the text without one. Disabled buttons are passed over, so a
  // press waits until a running request has released its button.
  const button = (label: string) =>
    vi.waitUntil(() =>
      [...root.querySelectorAll('button')].find(
        ({ disabled, textContent, attributes }) =>
          !disabled && (attributes.getNamedItem('aria-label')?.value ?? textContent!.trim()) === label,
      ),
    )
  const press = async (label: string) => (await button(label)).click()
  const choose = async (id: number) => {
    await press(id === 1 ? 'hr.choose_employee' : 'hr.choose_other_employee')
    const form = await vi.waitUntil(() => document.querySelector('form'))
    controls.employee!({ id, name: `Employee ${id}` })
    // Gives Vue a turn to take over the chosen employee before the form is submitted.
    await new Promise(done => setTimeout(done))
    form.dispatchEvent(new Event('submit'))
  }
  const chosen = '2026-03-02T09:00:00.000Z'
  const chooseTime = async () => {
    // Without this, the wait below would end at once with the function of an earlier picker.
    controls.time = undefined
    await press('hr.choose_time')
    ;(await vi.waitUntil(() => controls.time))(chosen)
    await press('hr.choose_time')
  }

  await choose(1)
  await chooseTime()
  await press('hr.check_in')
  // A second tap finds the opposite button in the same place.
  const opposite = await vi.waitUntil(() => root.querySelector<HTMLButtonElement>('[aria-label="hr.checkout"]'))
  // Three requests are expected in all, so this click and the next press together may cause only
  // one check-out.
  opposite.click()
  await press('hr.checkout')
  await button('hr.check_in')
  await chooseTime()
  await choose(2)
  await press('hr.checkout')
  const presses = () => sent.filter(({ method }) => method === 'POST').map(({ data }: any) => data.attendance_at)
  // One entry for each request in order: employee 1 in with the chosen time, then employee 1 out
  // and employee 2 out, both without a time.
  await vi.waitFor(() => expect(presses()).toEqual([chosen, undefined, undefined]))
})
