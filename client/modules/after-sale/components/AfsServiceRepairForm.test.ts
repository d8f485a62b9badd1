/*
 * Mounts the repair form against a fake server and checks that a repair without a warehouse can be
 * sent only while it has no spare parts.
 */
import { expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { installMixin } from '@/core/mixin'
import { useAuthStore } from '@/core/stores/auth'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import AfsServiceRepairForm from './AfsServiceRepairForm.vue'

test.each([
  ['is saved without parts', []],
  ['is not saved with one', [{ id: 3, item_id: 4, quantity: 1, is_confirmed: true }]],
])('a repair without a warehouse %s', async (_, items) => {
  const at = 'modules/afs/after-sale-services/repair/7'
  const { sent } = fakeServer({ [`GET ${at}`]: { data: { id: 1, labor_cost: 5, types: [], items } } })
  const Page = defineComponent(() => {
    useAuthStore().member = { is_owner: true } as any
    return () => h(AfsServiceRepairForm, { serviceRef: { id: 7, devices: [] } as any })
  })
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: Page }] })
  const { root } = mount(Page, {}, {}, router, installMixin)
  // The labor cost of 5 comes from the reply, so seeing it proves that the form has loaded. A
  // submit before that would act on an unfilled form.
  await vi.waitUntil(() => root.querySelector<HTMLInputElement>('input[name="labor_cost"]')?.value === '5')
  root.querySelector('form')!.dispatchEvent(new Event('submit'))
  const isSent = () => sent.some(({ method }) => method === 'POST')
  // A rejected form sends no POST to wait for, so the wait ends at either outcome.
  await vi.waitUntil(() => isSent() || root.querySelector('.is-invalid'))
  expect(isSent()).toBe(!items.length)
})
