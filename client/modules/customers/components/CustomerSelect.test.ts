import { expect, it, vi } from 'vitest'
import { defineComponent, h } from 'vue'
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
  const { root } = mount(CustomerSelect, { onSelected, onadd, virtualScroll: false })
  root.querySelector<HTMLElement>('.n-base-selection')!.click()
  const entry = await vi.waitUntil(() => document.querySelector<HTMLElement>('.smart-select-add'))
  entry.click()
  expect([onSelected.mock.calls, onadd.mock.calls]).toEqual([[[saved]], [[saved]]])
})
