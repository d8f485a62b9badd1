import { expect, it, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { useAuthStore } from '@/core/stores/auth'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import CustomerSelect from './CustomerSelect.vue'

const saved = { id: 7, company_name: 'Lotus' }

// Vitest moves this call above the imports. That works because `saved` is read only when the
// dialog is opened, long after it got its value.
vi.mock('./CustomerFormDialog.vue', () => ({
  default: defineComponent((_, { emit, expose }) => {
    expose({ open: () => setTimeout(() => emit('success', saved)) })
    return () => h('div')
  }),
}))

/**
 * Only the second case passes this mock to the select, so its calls need no reset between the
 * cases.
 */
const onadd = vi.fn()

it.each([
  ['chooses the customer that was made on the spot', { addNew: true }, [saved]],
  ['leaves him to a parent that takes him itself', { onadd }, []],
])('%s, and never its own "add new" entry', async (_, offered, chosen) => {
  fakeServer()
  const [onSelected, choose] = [vi.fn(), vi.fn()]
  const props = { onSelected, 'onUpdate:modelValue': choose, virtualScroll: false }
  const { root, unmount } = mount(CustomerSelect, { ...props, ...offered })
  useAuthStore().member = { is_owner: true } as any
  await nextTick()
  root.querySelector<HTMLElement>('.n-base-selection')!.click()
  const entry = await vi.waitUntil(() => document.querySelector<HTMLElement>('.smart-select-add'))
  entry.click()
  await vi.waitUntil(() => onSelected.mock.calls.length)
  expect(onSelected.mock.calls).toEqual([[saved]])
  expect(choose.mock.calls.flat()).toEqual(chosen)
  expect(onadd.mock.calls).toEqual('onadd' in offered ? [[saved]] : [])
  // The entry is looked up in the whole document, so a menu left open here could be found by the
  // next test.
  unmount()
})

it('offers no new customer to whoever may not save one', async () => {
  fakeServer()
  const { root } = mount(CustomerSelect, { addNew: true, virtualScroll: false })
  root.querySelector<HTMLElement>('.n-base-selection')!.click()
  // Waits for the open menu first, because before that the entry would be absent for everybody.
  await vi.waitUntil(() => document.querySelector('.n-base-select-menu'))
  expect(document.querySelector('.smart-select-add')).toBeNull()
})
