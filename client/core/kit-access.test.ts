import {
  NCollapse,
  NCollapseItem,
  NColorPicker,
  NInput,
  NModal,
  NProgress,
  NSelect,
  NSlider,
  NTabPane,
  NTabs,
  NTreeSelect,
} from 'naive-ui'
import { expect, it, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { kitAccess } from './kit-access'
import { mount } from './testing/mount'

const options = [
  { label: 'Wood', value: 'wood', key: 'wood' },
  { label: 'Steel', value: 'steel', key: 'steel' },
]
const Page = defineComponent(() => () => [
  h(NTabs, { defaultValue: 'b' }, () => [
    h(NTabPane, { name: 'a' }, { tab: () => 'First' }),
    h(NTabPane, { name: 'b' }, { tab: () => 'Second', default: () => 'its content' }),
  ]),
  h(NSelect, {
    options,
    value: 'steel',
    filterable: true,
    show: true,
    to: false,
    virtualScroll: false,
    'aria-label': 'Material',
  }),
  h(NTreeSelect, { options, value: 'wood', show: true, to: false, virtualScroll: false, 'aria-label': 'Kind' }),
  h(NCollapse, { defaultExpandedNames: ['open'] }, () => h(NCollapseItem, { name: 'open', title: 'More' })),
  h(NProgress, { type: 'circle', percentage: 40 }),
  h(NInput, { type: 'password', showPasswordOn: 'click' }),
  h(NColorPicker, { 'aria-label': 'Color' }),
  h(NSlider, { range: true, value: [1, 5], 'aria-label': 'Price' }),
])

/** Checks the information for screen readers. A new version of the control kit may rename its parts. */
it('the parts of the control kit say what they are, what they are called and how they stand', async () => {
  const { root } = mount(Page, {}, {}, app => void app.mixin(kitAccess))
  await nextTick()
  await nextTick()
  const told = [...root.querySelectorAll('[role]:not([role=none], [role=img])')].map(part => {
    const namedBy = part.getAttribute('aria-labelledby')
    const name = part.getAttribute('aria-label') ?? (namedBy ? document.getElementById(namedBy)! : part).textContent
    const state = ['selected', 'expanded', 'description'].flatMap(key => part.getAttribute(`aria-${key}`) ?? [])
    return [part.getAttribute('role'), name, ...state].join(' ')
  })
  expect(told).toEqual([
    'tablist FirstSecond',
    'tab First false',
    'tab Second true',
    'tabpanel Second',
    'combobox Material true Steel',
    'listbox Material',
    'option Wood false',
    'option Steel true',
    'combobox Kind true',
    'tree Kind',
    'treeitem Wood true',
    'treeitem Steel false',
    'button More true',
    'progressbar 40%',
    'button shared.show_password',
    'button Color',
    'slider Price: shared.from',
    'slider Price: shared.to',
  ])
})

it('a dialog gives the focus back once, and takes it from nobody who types while it fades away', async () => {
  const { root, props } = mount(
    defineComponent({
      props: ['show'],
      setup: given => () => [
        h('button', 'Add'),
        h('input'),
        h(NModal, { show: given.show, preset: 'card' }, () => h('input', { class: 'in-dialog' })),
      ],
    }),
    { show: false },
    {},
    app => void app.mixin(kitAccess),
  )
  const within = () => document.querySelector('.in-dialog')
  root.querySelector('button')!.focus()
  props.show = true
  await vi.waitFor(() => expect(within()).toBeTruthy())
  await new Promise(resolve => setTimeout(resolve, 50))
  props.show = false
  await nextTick()
  expect(document.activeElement).toBe(root.querySelector('button'))
  root.querySelector('input')!.focus()
  await vi.waitFor(() => expect(within()).toBeNull())
  expect(document.activeElement).toBe(root.querySelector('input'))
})
