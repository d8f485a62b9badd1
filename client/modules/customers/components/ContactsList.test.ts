/*
 * Tests the list of contacts in a customer's form through its rendered inputs and buttons. Each
 * test mounts it with `show`, which plays the parent that owns the value, then compares the names
 * on the screen with the contacts that the parent holds.
 */
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { mount } from '@/core/testing/mount'
import type { EditedContact } from '../contacts'
import ContactsList from './ContactsList.vue'

const contact = (id: number, value: string, country = 'EG', is_primary = false): EditedContact => ({
  id,
  name: `Contact ${id}`,
  is_primary,
  contact_phone: { value, country },
})

const show = async (modelValue: EditedContact[]) => {
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: {} }] })
  // Filled by the ref callback during mounting. Vue calls that callback with null on unmounting,
  // and `found ?? list` keeps the last instance then.
  let list!: { validate(): boolean; addContacts(added?: EditedContact[]): void }
  const given = { modelValue, ref: (found: any) => (list = found ?? list) }
  const { root, props } = mount(ContactsList, given, {}, router)
  // Does the parent's half of `v-model`. Without it, `contacts()` would go on returning the
  // initial list.
  props['onUpdate:modelValue'] = (changed: EditedContact[]) => (props.modelValue = changed)
  await nextTick()
  // `row` counts the contacts as they are displayed at that moment, not in the order in which they
  // were given.
  const press = async (label: string, row = 0) => {
    root.querySelectorAll('article')[row].querySelector<HTMLElement>(`[aria-label="${label}"]`)!.click()
    await nextTick()
    await nextTick()
  }
  const names = () =>
    Array.from(
      root.querySelectorAll<HTMLInputElement>('article input[aria-label="shared.contact_name"]'),
      ({ value }) => value,
    )
  return { root, list, press, names, contacts: () => props.modelValue as EditedContact[] }
}

test('an empty list shows a first contact, and stays empty until somebody fills it', async () => {
  const { root, names, contacts } = await show([])
  expect([names(), contacts()]).toEqual([[''], []])
  const name = root.querySelector<HTMLInputElement>('[aria-label="shared.contact_name"]')!
  name.value = 'Nadia'
  name.dispatchEvent(new Event('input'))
  await nextTick()
  expect(contacts()).toMatchObject([{ name: 'Nadia', is_primary: true, contact_phone: { country: 'EG' } }])
})

// After the first press, contact 2 is in row 0, so the deletion without a row removes the new
// primary contact. Contact 1 stays behind without becoming primary, and as the last one it has no
// delete button.
test('the primary contact comes first, and may be replaced or removed', async () => {
  const { root, press, names, contacts } = await show([
    contact(1, '+201001234567', 'EG', true),
    contact(2, '+201001234568'),
  ])
  await press('shared.mark_as_primary', 1)
  expect(names()).toEqual(['Contact 2', 'Contact 1'])
  await press('shared.delete')
  expect(contacts()).toMatchObject([{ id: 1, is_primary: false }])
  expect(root.querySelector('[aria-label="shared.delete"]')).toBeNull()
})

// Blanks do not make numbers different: "0 100" and "01 00" are both 0100 in EG. The same digits
// in another country are a different number.
test.each([
  ['0 100', 'EG', '01 00', 'EG', false],
  ['0100', 'EG', '0100', 'SA', true],
  ['0100', 'EG', '0101', 'EG', true],
])('%s of %s beside %s of %s passes: %s', async (one, here, other, there, valid) => {
  const { list } = await show([contact(1, one, here), contact(2, other, there)])
  expect(list.validate()).toBe(valid)
})
