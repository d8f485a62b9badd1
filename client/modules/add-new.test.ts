/*
 * Checks that opening the form for a new record does not clear the current choice of a picker. One
 * test runs over four pickers, each with the props that make it offer the add entry.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { nextTick } from 'vue'
import { useAuthStore } from '@/core/stores/auth'
import { installMixin } from '@/core/mixin'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import CustomerSelect from './customers/components/CustomerSelect.vue'
import ItemSelectV2 from './items/components/ItemSelectV2.vue'
import SupplierSelect from './suppliers/components/SupplierSelect.vue'
import WarehouseSelect from './warehouses/components/WarehouseSelect.vue'

// The dialog renders nothing and so never reports a new record, which stands for a user who gives
// up.
vi.mock('@/components/form/FormDialog.vue', () => ({ default: () => null }))

it.each([
  ['an item', ItemSelectV2, { addable: true, addItem: () => {} }],
  ['a supplier', SupplierSelect, { addable: true }],
  ['a warehouse', WarehouseSelect, { addNew: true }],
  ['a customer whom the form adds itself', CustomerSelect, { addable: true }],
])('whoever adds no new record after all keeps the one that was chosen: %s', async (_, picker, offered) => {
  fakeServer()
  onTestFinished(() => document.body.replaceChildren())
  const choose = vi.fn()
  const chosen = { id: 7, name: 'Lotus', company_name: 'Lotus' }
  const props = { modelValue: chosen, 'onUpdate:modelValue': choose, virtualScroll: false, ...offered }
  const { root } = mount(picker, props, {}, { install: installMixin })
  // The member is set after mounting, so the next tick is needed before the picker shows what an
  // owner may do.
  useAuthStore().member = { is_owner: true } as any
  await nextTick()
  root.querySelector<HTMLElement>('.n-base-selection')!.click()
  // The menu appears with a delay and is looked up in the whole document, not within the picker's
  // root.
  const entry = await vi.waitUntil(() => document.querySelector<HTMLElement>('.smart-select-add'))
  entry.click()
  // Lets pending promises finish first. Otherwise a late update could slip past the check below.
  await new Promise(resolve => setTimeout(resolve))
  expect(choose).not.toHaveBeenCalled()
})
