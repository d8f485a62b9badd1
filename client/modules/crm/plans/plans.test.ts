/*
 * Mounts the slot form with a fake server, clicks its call button and checks what the call form
 * receives: the call's id, the customer and the presets.
 */
import { expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import { installMixin } from '@/core/mixin'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import ActionPlanSlotForm from './ActionPlanSlotForm.vue'

/**
 * Vitest moves `vi.mock` above the imports, so the function it uses must be created by
 * `vi.hoisted`.
 */
const setCall = vi.hoisted(() => vi.fn())
vi.mock('../calls/CrmCallForm.vue', () => ({
  __esModule: true,
  default: defineComponent((_, { expose }) => (expose({ setCall, setLocation: () => {} }), () => h('div'))),
}))

const visit = { is_visit: true, action_type: 'visit' }
// Without a call the slot's 18000 is passed on as text. With call 5 no duration is passed, so the
// stored one isn't overwritten.
test.each([
  ['a new call takes the time of its visit', null, 'crm.create_call', { ...visit, duration: '18000' }],
  ['a stored one keeps its own', 5, 'crm.view_call', visit],
])('%s', async (_, call_id, button, presets) => {
  const slot = { id: 2, day: 1, call_id, starts_at: '2026-03-01T09:00:00Z', timer_duration: 18_000 }
  const plan = { id: 1, customer_id: 7, period_date: '2026-03-01', slots: [slot] }
  fakeServer({ 'GET modules/crm/action-plans/1': { data: plan } })
  const form = ref<InstanceType<typeof ActionPlanSlotForm>>()
  const { root } = mount(() => h(ActionPlanSlotForm, { ref: form }), {}, {}, { install: installMixin })
  await form.value!.setActionPlanSlot(1, 1)
  // The loaded slot must be rendered before its button can be found.
  await nextTick()
  const buttons = [...root.querySelectorAll('button')]
  buttons.find(({ textContent }) => textContent!.trim() === button)!.click()
  await vi.waitFor(() => expect(setCall).toHaveBeenLastCalledWith(call_id, 7, presets))
})
