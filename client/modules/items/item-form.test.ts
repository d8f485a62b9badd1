/*
 * Opens the item form on a stored item, changes the name alone and looks at what is sent. The form
 * runs inside a small page with a router and the global mixin, and a fake server answers both the
 * loading and the saving.
 */
import { expect, test, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { installMixin } from '@/core/mixin'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import ItemForm from './components/ItemForm.vue'

test('whoever renames an item leaves its price and cost to those who have changed them meanwhile', async () => {
  const at = 'modules/common/resources/items/4'
  const item = { id: 4, name: 'Desk', price: 100, cost: 60, files: [], catalogue_files: [] }
  const { sent } = fakeServer({ [`GET ${at}`]: { data: item }, [`PUT ${at}`]: { data: item } })
  const form = ref()
  const Page = defineComponent(() => () => h(ItemForm, { ref: form, specific: true }))
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: Page }] })
  const { root } = mount(Page, {}, {}, router, installMixin)
  await form.value.open(4)
  // The fields appear some time after `open`, so the test waits for the input before it touches
  // it.
  const name = await vi.waitUntil(() => root.querySelector<HTMLInputElement>('input[name="name"]'))
  name.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  Object.assign(name, { value: 'Oak Desk' }).dispatchEvent(new Event('input', { bubbles: true }))
  root.querySelector('form')!.dispatchEvent(new Event('submit'))
  const { data } = await vi.waitUntil(() => sent.find(({ method }) => method === 'PUT'))
  expect(data).toMatchObject({ name: 'Oak Desk' })
  // The loaded item had the price 100 and the cost 60. Sending them back would overwrite newer
  // values of a colleague.
  expect(data).not.toHaveProperty('price')
  expect(data).not.toHaveProperty('cost')
})
