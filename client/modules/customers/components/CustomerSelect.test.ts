import { expect, it, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { useAuthStore } from '@/core/stores/auth'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import CustomerSelect from './CustomerSelect.vue'

const saved = { id: 7, company_name: 'Lotus' }

vi.mock('./CustomerFormDialog.vue', () => ({
  default: defineComponent((_, { emit, expose }) => {
    expose({ open: () => emit('success', saved) })
    return () => h('div')
  }),
}))

it('hands on the customer that was made on the spot, and never its own "add new" entry', async () => {
  fakeServer()
  const [onSelected, onadd] = [vi.fn(), vi.fn()]
  const { root, unmount } = mount(CustomerSelect, { onSelected, onadd, virtualScroll: false })
  useAuthStore().member = { is_owner: true } as any
  await nextTick()
  root.querySelector<HTMLElement>('.n-base-selection')!.click()
  const entry = await vi.waitUntil(() => document.querySelector<HTMLElement>('.smart-select-add'))
  entry.click()
  expect([onSelected.mock.calls, onadd.mock.calls]).toEqual([[[saved]], [[saved]]])
  unmount()
})

it('offers no new customer to whoever may not save one', async () => {
  fakeServer()
  const { root } = mount(CustomerSelect, { addNew: true, virtualScroll: false })
  root.querySelector<HTMLElement>('.n-base-selection')!.click()
  await vi.waitUntil(() => document.querySelector('.n-base-select-menu'))
  expect(document.querySelector('.smart-select-add')).toBeNull()
})
