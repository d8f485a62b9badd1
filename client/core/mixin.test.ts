import { expect, it, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { mount } from './testing/mount'
import { installMixin } from './mixin'
import { useModalStates } from './modal-states'
import { useAuthStore } from './stores/auth'

it('gives every component its own dialog flags, in its template and in its code', async () => {
  const fill = vi.fn()
  let states!: ReturnType<typeof useModalStates>
  const Page = defineComponent({
    setup() {
      states = useModalStates()
    },
    render() {
      return `${this.md$.form} ${this.md$.title('form')}`
    },
  })
  const { root } = mount({ render: () => [h(Page), h('i'), h(Page)] }, {}, {}, installMixin)
  expect(root.textContent).toBe('false false ')

  states.value.shown('form', fill).open('form').title('form', 'Edit')
  await nextTick()
  expect(root.textContent).toBe('false true Edit')

  states.value.on('form').shown(7)
  expect(fill).toHaveBeenCalledWith(7)
  expect(() => states.value.on('other').shown()).not.toThrow()

  states.value.toggle('form')
  expect(states.value.form).toBe(false)
})

it('lets templates follow the session', async () => {
  const Page = defineComponent({
    render() {
      return `${this.$isOwner} ${this.$can('crm_view_reports')}`
    },
  })
  const { root } = mount(Page, {}, {}, installMixin)
  expect(root.textContent).toBe('false false')
  useAuthStore().member = { is_owner: true } as any
  await nextTick()
  expect(root.textContent).toBe('true true')
})
