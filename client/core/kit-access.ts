import { nextTick, watchPostEffect, type ComponentPublicInstance } from 'vue'
import { t } from './i18n'

type Part = ComponentPublicInstance & Record<string, any>

/** Removes attributes without a value. */
export const mark = (element: Element | null | undefined, attributes: Record<string, unknown>) => {
  for (const [name, value] of Object.entries(attributes))
    if (value === undefined || value === null) element?.removeAttribute(name)
    else element?.setAttribute(name, String(value))
}

/**
 * The arrow keys move between tabs; Enter or the space bar opens one. A tab is not opened directly, because it may load
 * a page or refuse to be left.
 */
const moveAmongTabs = (event: KeyboardEvent) => {
  const bar = event.currentTarget as HTMLElement
  const tabs = [...bar.querySelectorAll<HTMLElement>('[role=tab]:not([aria-disabled=true])')]
  const at = tabs.indexOf(event.target as HTMLElement)
  if (at < 0) return
  const step = getComputedStyle(bar).direction === 'rtl' ? -1 : 1
  const place = { ArrowRight: at + step, ArrowLeft: at - step, Home: 0, End: -1 }[event.key]
  if (place !== undefined) tabs.at(place % tabs.length)!.focus()
  else if ([' ', 'Enter'].includes(event.key)) tabs[at].click()
  else return
  event.preventDefault()
}

interface Box {
  /**
   * The part of a picker that shows the chosen entries and contains the search. It is gone when the picker leaves the
   * page.
   */
  selection?: Part | null
  menu?: Element | null
  role: 'listbox' | 'tree'
}

const nameOf = (element: Element) => element.getAttribute('aria-label') || undefined

const led = new WeakSet<Element>()

/**
 * Moves the focus of a picker to its input, so that the user can type at once. It must listen to "focusin". After
 * "focus", the browser would not inform the picker, and a picker that loads its entries on focus would stay empty.
 */
const leadToInput = (frame: HTMLElement, selection: Part) => {
  if (led.has(frame)) return
  led.add(frame)
  frame.addEventListener('focusin', ({ target }) => {
    // Not on touch screens, because the keyboard would appear after each choice.
    if (target === frame && matchMedia('(hover: hover)').matches) selection.focusInput()
  })
}

/** The name of a picker belongs to its input, or to its frame if it has no input. */
const describePicker = (picker: Part, { selection, menu, role }: Box) => {
  if (!selection) return
  const { mergedShow: open, multiple, inputProps, disabled } = picker
  const root = picker.$el as HTMLElement
  const frame = selection.$el.querySelector('.n-base-selection-label, .n-base-selection-tags') as HTMLElement
  const input = frame.querySelector('input')
  const box = input ?? frame
  // Without a search, the control kit creates no input that could have the name.
  const given = nameOf(root) ?? inputProps?.['aria-label']
  if (given) mark(box, { 'aria-label': given })
  mark(root, { 'aria-label': undefined })
  const labelled = input?.labels?.[0] ?? document.querySelector(`label[for="${CSS.escape(inputProps?.id ?? root.id)}"]`)
  if (labelled) labelled.id ||= `name-${picker.$.uid}`
  const name = { 'aria-label': nameOf(box), 'aria-labelledby': nameOf(box) ? undefined : labelled?.id }
  const list = menu ? `list-${picker.$.uid}` : undefined
  mark(menu, { ...name, id: list, role, 'aria-multiselectable': multiple || undefined })
  const chosen = [
    ...frame.querySelectorAll('.n-tag__content, .n-base-selection-input__content, .n-base-selection-overlay'),
  ]
  mark(box, {
    ...name,
    role: 'combobox',
    'aria-haspopup': role,
    'aria-expanded': Boolean(open),
    'aria-controls': open ? list : undefined,
    'aria-activedescendant': open ? menu?.querySelector('[class*=--pending]')?.id : undefined,
    // The input contains only the search text, so the chosen entries are added as a description.
    'aria-description': input ? chosen.map(({ textContent }) => textContent).join(', ') || undefined : undefined,
    'aria-disabled': disabled || undefined,
  })
  leadToInput(frame, selection)
  if (input) input.onfocus = () => document.activeElement === input && selection.focusInput()
}

/** The focus stays in the picker's box. Its attribute names the entry that the arrow keys have reached. */
const pointOut = (entry: Element) => {
  const box = document.activeElement
  if (box?.getAttribute('aria-expanded') === 'true') mark(box, { 'aria-activedescendant': entry.id })
}

const describeOption = ({ $el, $, isSelected, isPending, tmNode }: Part) => {
  mark($el, {
    id: `option-${$.uid}`,
    role: 'option',
    'aria-selected': isSelected,
    'aria-disabled': tmNode.disabled || undefined,
    // Long lists contain only the visible entries, so the place of each is given here.
    'aria-posinset': tmNode.index + 1,
    'aria-setsize': tmNode.siblings.length,
  })
  if (isPending) pointOut($el)
}

const describeNode = ({ $el, $, selected, checked, checkable, expanded, pending, tmNode }: Part) => {
  const node = $el.querySelector('.n-tree-node')
  mark(node, {
    id: `node-${$.uid}`,
    role: 'treeitem',
    'aria-level': tmNode.level + 1,
    'aria-selected': checkable ? checked : selected,
    'aria-expanded': tmNode.isLeaf ? undefined : expanded,
  })
  if (pending) pointOut(node)
}

/**
 * Moves the focus into the menu, and back before anything else happens. Escape closes only the menu, not a dialog
 * behind it.
 */
const enterMenu = (menu: Part) => {
  const root = menu.$el as HTMLElement
  mark(root, { role: 'menu', tabindex: -1 })
  if (menu.parentKey !== null) return
  const opener = document.activeElement as HTMLElement
  mark(root, { 'aria-label': nameOf(opener) ?? opener.textContent?.trim() })
  root.focus({ preventScroll: true })
  const goBack = () => opener.focus({ preventScroll: true })
  root.addEventListener('click', goBack, true)
  root.addEventListener('keydown', event => {
    if (event.key === ' ') (event.target as HTMLElement).click()
    if (![' ', 'Enter', 'Escape', 'Tab'].includes(event.key)) return
    goBack()
    if (event.key === 'Enter') return
    if (event.key !== 'Tab') event.preventDefault()
    event.stopPropagation()
    let owner = menu.$parent as Part | null
    while (owner && !owner.doUpdateShow) owner = owner.$parent as Part | null
    owner?.doUpdateShow(false)
  })
}

/** Makes elements usable by keyboard that the control kit made only for the mouse. */
const asButton = (element: HTMLElement, attributes: Record<string, unknown> = {}, press = () => element.click()) => {
  mark(element, { role: 'button', tabindex: 0, ...attributes })
  element.onkeydown = event => {
    if (event.target !== element || ![' ', 'Enter'].includes(event.key)) return
    event.preventDefault()
    press()
  }
}

/** Moves the focus into the color picker. Escape closes only the color picker. */
const enterColors = async (opener: Part) => {
  opener.$el.click()
  await nextTick()
  const panel = [...document.querySelectorAll<HTMLElement>('.n-color-picker-panel')].at(-1)
  panel?.querySelector('input')?.focus()
  panel?.addEventListener('keydown', event => {
    if (event.key !== 'Escape') return
    event.stopPropagation()
    let picker = opener.$parent as Part | null
    while (picker && !picker.handleClickOutside) picker = picker.$parent as Part | null
    picker?.handleClickOutside(event)
    opener.$el.focus()
  })
}

/**
 * If a list opens under a resting mouse, it must not select the entry there. Only a real movement of the mouse does.
 */
const ignoreRest = (menu: Part) => {
  const stop = (event: MouseEvent) => event.movementX || event.movementY || event.stopPropagation()
  for (const kind of ['mouseenter', 'mousemove'] as const) menu.$el.addEventListener(kind, stop, true)
}

interface Help {
  stands?(part: Part): void
  changes?(part: Part): void
}

const pickerWith = (boxOf: (picker: Part) => Box): Help => {
  const describe = (picker: Part) => {
    const box = boxOf(picker)
    // A picker that leaves together with its page may be updated once more.
    if (box.selection) describePicker(picker, box)
  }
  return { stands: picker => void watchPostEffect(() => describe(picker)), changes: describe }
}

/**
 * Adds what the parts of the control kit lack for keyboard and screen reader: when they appear, and at every change.
 */
const parts: Record<string, Help> = {
  Tabs: {
    stands({ $el }) {
      const bar = $el.querySelector('.n-tabs-wrapper, .n-tabs-rail')
      mark(bar, { role: 'tablist' })
      bar.addEventListener('keydown', moveAmongTabs)
    },
    /** If no tab is selected, the first one can get the focus. */
    changes({ $el }) {
      const bar = $el.querySelector('[role=tablist]')
      if (!bar.querySelector('[tabindex="0"]')) mark(bar.querySelector('[role=tab]'), { tabindex: 0 })
    },
  },
  Tab: {
    changes({ $el, $, name, value, disabled }) {
      const chosen = name === value
      const state = { 'aria-selected': chosen, 'aria-disabled': disabled || undefined, tabindex: chosen ? 0 : -1 }
      mark($el.querySelector('.n-tabs-tab'), { id: `tab-${$.uid}`, role: 'tab', ...state })
    },
  },
  TabPane: {
    stands({ $el, name }) {
      const tab = $el.closest('.n-tabs').querySelector(`[role=tab][data-name="${CSS.escape(name)}"]`)
      mark($el, { role: 'tabpanel', 'aria-labelledby': tab?.id })
    },
  },
  Card: {
    stands({ $el }) {
      mark($el.querySelector('.n-card-header'), { role: undefined })
      mark($el.querySelector('.n-card-header__main'), { 'aria-level': 2 })
    },
  },
  Select: pickerWith(({ triggerRef, menuRef }) => ({ selection: triggerRef, menu: menuRef?.$el, role: 'listbox' })),
  InternalSelectMenu: { stands: ignoreRest },
  NBaseSelectOption: { changes: describeOption },
  TreeSelect: pickerWith(({ triggerInstRef, menuElRef }) => ({
    selection: triggerInstRef,
    menu: menuElRef?.querySelector('.n-tree'),
    role: 'tree',
  })),
  TreeNode: { changes: describeNode },
  Progress: { changes: ({ $el }) => mark($el, { 'aria-label': $el.textContent.trim() || undefined }) },
  // A picker contains a loading sign even when nothing is loading.
  BaseLoading: { changes: ({ $el, show }) => mark($el, { 'aria-hidden': show ? undefined : true }) },
  // Uses the control kit's own word in the current language. It is in small letters, so it differs from the button of a
  // form.
  BaseClose: {
    stands: ({ $el }) => watchPostEffect(() => mark($el, { 'aria-label': t('shared.close').toLowerCase() })),
  },
  Input: {
    stands({ $el }) {
      const eye = $el.querySelector('.n-input__eye')
      if (eye) asButton(eye, { 'aria-label': t('shared.show_password') })
    },
    changes({ $el }) {
      const shown = $el.querySelector('input')?.type === 'text'
      mark($el.querySelector('.n-input__eye'), { 'aria-pressed': shown })
    },
  },
  /** A list of short texts. Both the button and the input that it opens get the name of its label. */
  DynamicTags: {
    changes({ $el }) {
      const name = $el.id && document.querySelector(`label[for="${CSS.escape($el.id)}"]`)?.textContent?.trim()
      mark($el.querySelector('input'), { 'aria-label': name || undefined })
      mark($el.querySelector('.n-button'), {
        'aria-label': [t('shared.add'), name].filter(Boolean).join(': '),
      })
    },
  },
  /** The name that was given to a slider or to the group around it belongs to the movable handle. */
  Slider: {
    changes({ $el }) {
      const name = nameOf($el) ?? $el.closest('[role=group]')?.getAttribute('aria-label')
      const handles = [...$el.querySelectorAll('[role=slider]')]
      const ends = handles.length > 1 ? [t('shared.from'), t('shared.to')] : []
      handles.forEach((handle, end) => mark(handle, { 'aria-label': [name, ends[end]].filter(Boolean).join(': ') }))
    },
  },
  ColorPickerTrigger: {
    stands: opener => asButton(opener.$el, { 'aria-haspopup': 'dialog' }, () => enterColors(opener)),
  },
  CollapseItem: {
    stands: ({ $el }) => asButton($el.querySelector('.n-collapse-item__header-main')),
    changes({ $el, collapsed }) {
      mark($el.querySelector('.n-collapse-item__header-main'), { 'aria-expanded': !collapsed })
    },
  },
  /**
   * The control kit returns the focus when a dialog closes, and again after it has faded out. By then the user may be
   * typing somewhere else.
   */
  FocusTrap: {
    stands({ $, $el }) {
      const get = () => document.activeElement === document.body || $el.parentElement.contains(document.activeElement)
      Object.defineProperty($.props, 'returnFocusOnDeactivated', { get, set() {} })
    },
  },
  DropdownMenu: { stands: enterMenu },
  DropdownOption: {
    changes({ $el, pending, mergedDisabled }) {
      const entry = $el.querySelector('.n-dropdown-option-body')
      mark(entry, { role: 'menuitem', tabindex: -1, 'aria-disabled': mergedDisabled || undefined })
      if (pending) entry.focus({ preventScroll: true })
    },
  },
}
const partOf = (component: ComponentPublicInstance) => parts[component.$.type.name!]

export const kitAccess = {
  mounted(this: ComponentPublicInstance) {
    const part = partOf(this)
    part?.stands?.(this)
    part?.changes?.(this)
  },
  updated(this: ComponentPublicInstance) {
    partOf(this)?.changes?.(this)
  },
}
