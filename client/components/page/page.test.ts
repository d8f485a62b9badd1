/*
 * Mounts five small components and checks what a user would see: content behind a flag, messages
 * of failed rules, a hint for empty data, content that a click replaces, and a choice of views.
 * Some tests then change `props` as a parent would, and wait a tick before they read the page.
 */
import { expect, it, vi } from 'vitest'
import { h, nextTick } from 'vue'
import { mount } from '@/core/testing/mount'
import EmptiableContent from './EmptiableContent.vue'
import Strictable from './Strictable.vue'
import SwitchableContent from './SwitchableContent.vue'
import ValidateInput from './ValidateInput.vue'
import ViewToggler from './ViewToggler.vue'

/**
 * Resolves after Vue has updated the page. A missing element throws here and so fails the test.
 */
const click = (element: Element | null | undefined) => {
  ;(element as HTMLElement).click()
  return nextTick()
}

it('never creates content that the user may not see', () => {
  // A spy as the slot shows that the content is not even built, which the page's text alone could
  // not prove.
  const created = vi.fn(() => 'secret')
  const { root } = mount(Strictable, { flag: false }, { default: created })
  expect(created).not.toHaveBeenCalled()
  expect(root.textContent).toContain('shared.access_denied')
})

it('shows one line for each rule that still fails, once the field was touched', async () => {
  const rule = (invalid: boolean, parameters = {}) => ({ $invalid: invalid, $params: parameters })
  const rules = {
    required: rule(false),
    minLength: rule(true, { min: 8 }),
    email: rule(true),
    mustHasValue: rule(true),
  }
  // Names `required` too, although it passes. Only three lines are expected, so `$invalid` decides
  // and not this list.
  const $errors = Object.keys(rules).map($validator => ({ $validator }))
  const control = ({ class: name }: { class: string }) => h('input', { class: name })
  const { root, props } = mount(
    ValidateInput,
    { validate: { $error: false, $errors: [], ...rules }, messages: { email: 'Not a mail address' } },
    { default: control },
  )
  expect(root.querySelector('.invalid-feedback, .is-invalid')).toBeNull()

  props.validate = { $error: true, $errors, ...rules }
  await nextTick()
  expect(root.querySelector('input')?.className).toBe('is-invalid')
  expect([...root.querySelectorAll('.invalid-feedback > div')].map(line => line.textContent)).toEqual([
    'shared.form_input_length_must_be_higher_than 8 shared.characters',
    'Not a mail address',
    'shared.input_err_mustHasValue',
  ])
})

// An object with a key counts as content even if its value is undefined, and an empty list is not
// called empty until `loading` is false.
it.each([
  [undefined, false, true],
  [[], false, true],
  [{}, false, true],
  [{ total: undefined }, false, false],
  [[], undefined, false],
])('tells that %o (loading: %s) is empty: %s', (data, loading, told) => {
  const { root } = mount(EmptiableContent, { data, loading })
  expect(root.querySelector<HTMLElement>('.text-center')?.style.display).toBe(told ? '' : 'none')
})

it('switches on a click, and back only by its owner', async () => {
  const switched = vi.fn()
  const { root, props } = mount(
    SwitchableContent,
    { modelValue: false, 'onUpdate:modelValue': switched },
    { before: () => 'name', after: () => h('input') },
  )
  await click(root.firstElementChild)
  expect(root.querySelector('input')).not.toBeNull()
  expect(switched.mock.calls).toEqual([[true]])

  // The prop is still false after the click. It has to become true first, with a tick between, or
  // setting it to false would be no change that the component could notice.
  props.modelValue = true
  await nextTick()
  props.modelValue = false
  await nextTick()
  expect(root.textContent).toBe('name')
})

it('starts with the first view and emits the chosen one', async () => {
  const chosen = vi.fn()
  const views = [1, 2].map(value => ({ key: `view ${value}`, value, icon: 'la-list' }))
  const { root, props } = mount(ViewToggler, { views, 'onUpdate:modelValue': chosen })
  const active = () => root.querySelector('.active')?.textContent?.trim()
  expect(active()).toBe('view 1')
  await click(root.querySelectorAll('button')[1])
  expect([active(), chosen.mock.calls]).toEqual(['view 2', [[2]]])
  // The text '1' has to select the view whose value is the number 1.
  props.modelValue = '1'
  await nextTick()
  expect(active()).toBe('view 1')
})
