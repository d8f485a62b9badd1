/*
 * Offers form controls for the chosen page element. A group's `shown` decides whether it fits the
 * element, and its controls read classes, attributes or properties with `get` and write them back
 * with `set`, so the page itself holds all values. Small factories build the controls that recur,
 * and the class lists go through `replaceClass`, which keeps their classes exclusive. The actions
 * in `elementTools` work on the editor's active element instead of an argument, and move it,
 * delete it or pass the selection to its parent.
 */
import type { Control, ControlGroup, Option } from './controls'
import { useDpbEditor } from './editor'
import { headings, numberIn, useDpbElement } from './element'

/**
 * These functions take no element: they look up the shared editor's active element at each call.
 * Calling `useDpbElement` once at load time is therefore enough, but their answers fit a control
 * only while its element is the active one.
 */
const { isButton, isDisabled, isHeading } = useDpbElement()

const tones = ['Primary', 'Info', 'Success', 'Warning', 'Secondary', 'Light', 'Dark']
/**
 * The label in lower case completes the class name, so `variants('btn-')` turns "Primary" into
 * `btn-primary`. A new tone needs a label that matches the ending of its class.
 */
const variants = (prefix: string, names = tones): Option[] =>
  names.map(label => ({ label, value: prefix + label.toLowerCase() }))

const buttonVariants = [
  variants('btn-'),
  variants('btn-outline-').map(({ label, value }) => ({ label: `Outline ${label}`, value })),
].flat()
const textAndBackground = variants('text-bg-', ['Default', ...tones])
const backgrounds = variants('bg-', ['Default', ...tones])

/**
 * Takes the name first and returns a test, so that `has('alert')` can itself serve as the `shown`
 * of a group.
 */
const has = (name: string) => (element: Element) => element.classList.contains(name)
/**
 * Tags must be given in upper case, because `tagName` has that form for HTML elements in an HTML
 * page.
 */
const isOneOf =
  (...tags: string[]) =>
  (element: Element) =>
    tags.includes(element.tagName)

/** Replaces the element's class from this list with the chosen one. */
const replaceClass = ({ classList }: Element, among: string[], chosen?: string) => {
  // Removing the whole list first leaves at most one of its classes, even if the element carried
  // several. Names that the element lacks are ignored.
  classList.remove(...among)
  // An empty choice only removes. `classList.add('')` would throw, so options with an empty value,
  // such as "None", depend on this test.
  if (chosen) classList.add(chosen)
}

/**
 * Finds the element that a control really changes, which can lie inside the chosen one. With null,
 * class controls read an empty or false value and write nothing.
 */
type Part = (element: HTMLElement) => Element | null

/** A choice between classes. The element's first class from the list is the current one. */
const variant = (label: string, options: Option[], part: Part = element => element): Control => {
  const classes = options.map(({ value }) => value)
  return {
    kind: 'select',
    label,
    options,
    // The order of the element's classes decides, not the order of the options. `card
    // text-bg-info` gives `text-bg-info`, and an element without a listed class gives an empty
    // string.
    get: element => [...(part(element)?.classList ?? [])].find(name => classes.includes(name)) ?? '',
    set(element, chosen) {
      const target = part(element)
      if (target) replaceClass(target, classes, chosen)
    },
  }
}

const classSwitch = (label: string, name: string, part: Part = element => element): Control => ({
  kind: 'check',
  label,
  get: element => Boolean(part(element)?.classList.contains(name)),
  set: (element, on) => part(element)?.classList.toggle(name, on),
})

const attribute = (label: string, name: string): Control => ({
  kind: 'text',
  label,
  live: true,
  // Reads the attribute as it is written. The property `src` of a picture would give the resolved
  // address instead of a relative one.
  get: element => element.getAttribute(name) ?? '',
  // For a picture an empty `alt` has a meaning. Other attributes are removed if they are empty.
  set: (element, text) => (text || name === 'alt' ? element.setAttribute(name, text) : element.removeAttribute(name)),
})

const adding = (label: string, html: string): Control => ({
  kind: 'action',
  label,
  // Appends a last child and leaves the existing children in place, which rewriting `innerHTML`
  // would not. The leading space keeps inline items apart.
  run: element => element.insertAdjacentHTML('beforeend', ` ${html}`),
})

/**
 * If an element has several of these classes, the first one in this list is shown as the current
 * one, whatever their order on the element.
 */
const alignments = ['text-center', 'text-start', 'text-end']
const sizes = ['btn-sm', 'btn-md', 'btn-lg']
const bar: Part = element => element.querySelector('.progress-bar')
/** The attribute that says where a link or a form opens. */
const targetOf = ({ tagName }: Element) => (tagName === 'BUTTON' ? 'formtarget' : 'target')
const source: Part = element => element.querySelector('source')

/**
 * A new `src` on a `source` element has no effect until `load()` makes the video choose its source
 * again, so the order matters. `play()` returns a promise that rejects if the browser forbids
 * playback or another load interrupts it; that is ignored, since the address is already set.
 */
const playFrom = (video: HTMLVideoElement, address: string) => {
  const from = source(video)
  if (!from) return
  video.pause()
  from.setAttribute('src', address)
  video.load()
  video.play().catch(() => {})
}
/**
 * These three properties reflect attributes of the same name, so a change also appears in the
 * markup of the page.
 */
const videoSwitch = (label: string, name: 'autoplay' | 'loop' | 'controls'): Control => ({
  kind: 'check',
  label,
  get: element => (element as HTMLVideoElement)[name],
  set: (element, on) => ((element as HTMLVideoElement)[name] = on),
})

/** The editors of the tab "Content", in their order. */
export const contentEditors: ControlGroup[] = [
  { title: 'General', controls: [attribute('Id', 'id'), attribute('Class', 'class')] },
  {
    title: 'Heading',
    shown: isHeading,
    controls: [
      {
        kind: 'select',
        label: 'Size',
        options: headings,
        // A size class wins over the tag: `<h2 class="h4">` gives `H4`, and a plain `<h2>` gives
        // `H2`. Longer names such as `h-100` do not match the pattern.
        get: ({ classList, tagName }) => [...classList].find(name => /^h.$/.test(name))?.toUpperCase() ?? tagName,
        // Only the class changes, the tag stays. Choosing `H3` for `<h2 class="h4">` leaves `<h2
        // class="h3">`, so the element and its place in the outline are kept.
        set: (element, tag) =>
          replaceClass(
            element,
            headings.map(heading => heading.class),
            tag.toLowerCase(),
          ),
      },
    ],
  },
  {
    title: 'Paragraph',
    shown: element => isOneOf('SPAN', 'P')(element) || isHeading(),
    controls: [
      {
        kind: 'buttons',
        label: 'Text align',
        options: [
          { value: '', label: 'None', icon: 'la-times' },
          { value: 'text-start', label: 'Start', icon: 'la-align-left' },
          { value: 'text-center', label: 'Center', icon: 'la-align-center' },
          { value: 'text-end', label: 'End', icon: 'la-align-right' },
        ],
        get: element => alignments.find(name => has(name)(element)) ?? '',
        set: (element, name) => replaceClass(element, alignments, name),
      },
    ],
  },
  {
    title: 'Image',
    shown: isOneOf('IMG'),
    controls: [
      { ...attribute('Source', 'src'), file: true } as Control,
      attribute('Width', 'width'),
      attribute('Height', 'height'),
      attribute('Alt', 'alt'),
    ],
  },
  {
    // A link with `role="button"` counts as a button too, so the preset "Button", which is an `A`,
    // gets this title and the button controls.
    title: () => (isButton() ? 'Button' : 'Anchor'),
    shown: isOneOf('A', 'BUTTON'),
    controls: [
      { ...attribute('Link', 'href'), live: false } as Control,
      { ...variant('Variant', buttonVariants), shown: element => isButton() && has('btn')(element) },
      {
        kind: 'select',
        label: 'Size',
        options: [
          { label: 'Small', value: 'btn-sm' },
          { label: 'Default', value: 'btn-md' },
          { label: 'Large', value: 'btn-lg' },
        ],
        shown: element => isButton() && has('btn')(element),
        get: element => sizes.find(name => has(name)(element)) ?? 'btn-md',
        // The default size is stored as no class at all. Going from `btn-lg` to `btn-md` therefore
        // only removes `btn-lg`, and `get` reads the missing class as `btn-md` again.
        set: (element, name) => replaceClass(element, sizes, name === 'btn-md' ? undefined : name),
      },
      {
        kind: 'check',
        label: 'Disabled',
        shown: isButton,
        get: isDisabled,
        // Class and attribute change together because `isDisabled` accepts either: if one stayed
        // behind, the box would remain checked. The class is what gives a link the disabled look.
        set(element, on) {
          element.classList.toggle('disabled', on)
          if (on) element.setAttribute('disabled', 'true')
          else element.removeAttribute('disabled')
        },
      },
      {
        kind: 'select',
        label: 'Target',
        options: ['', '_blank', '_parent', '_self', '_top'].map(value => ({ value, label: value || '–' })),
        get: element => element.getAttribute(targetOf(element)) ?? '',
        set: (element, target) =>
          target ? element.setAttribute(targetOf(element), target) : element.removeAttribute(targetOf(element)),
      },
    ],
  },
  { title: 'Alert', shown: has('alert'), controls: [variant('Variant', variants('alert-'))] },
  { title: 'Badge', shown: has('badge'), controls: [variant('Variant', variants('bg-'))] },
  {
    title: 'Breadcrumb',
    shown: has('breadcrumb'),
    controls: [adding('Add Item', '<li class="breadcrumb-item active"><a>New Item</a></li>')],
  },
  {
    title: 'Button Group',
    shown: has('btn-group'),
    controls: [
      variant('Size', [
        { label: 'Small', value: 'btn-group-sm' },
        { label: 'Large', value: 'btn-group-lg' },
      ]),
      adding('Add Item', '<button type="button" class="btn btn-primary">New Item</button>'),
    ],
  },
  { title: 'Card', shown: has('card'), controls: [variant('Variant', textAndBackground)] },
  {
    title: 'Container',
    // Both classes have to match, or the group would vanish as soon as the user changes the type
    // to "Fluid".
    shown: element => has('container')(element) || has('container-fluid')(element),
    controls: [
      variant('Type', [
        { label: 'Default', value: 'container' },
        { label: 'Fluid', value: 'container-fluid' },
      ]),
      variant('Variant', textAndBackground),
    ],
  },
  {
    title: 'Grid Row',
    shown: has('row'),
    controls: [
      variant('Spacing', [
        { label: 'None', value: 'g-0' },
        { label: 'Small', value: 'g-2' },
        { label: 'Medium', value: 'g-4' },
        { label: 'Large', value: 'g-5' },
      ]),
      adding('Add Column', '<div class="col"><p>New Column</p></div>'),
    ],
  },
  {
    title: 'List Group',
    shown: has('list-group'),
    controls: [adding('Add Item', '<li class="list-group-item"><span class="badge bg-primary">1</span>New Item</li>')],
  },
  {
    title: 'Pagination',
    shown: has('pagination'),
    controls: [
      variant('Size', [
        { label: 'Small', value: 'pagination-sm' },
        { label: 'Large', value: 'pagination-lg' },
      ]),
      adding('Add Item', '<li class="page-item"><a class="page-link" href="#">New</a></li>'),
    ],
  },
  {
    title: 'Progress Bar',
    shown: has('progress'),
    controls: [
      variant('Background Variant', backgrounds),
      variant('Progress Variant', backgrounds, bar),
      {
        kind: 'number',
        label: 'Progress %',
        min: 0,
        max: 100,
        // A width of `50%` gives 50. Without a bar or an inline width the result is undefined, and
        // the field has no number.
        get: element => numberIn((bar(element) as HTMLElement | null)?.style.width),
        // An emptied field is written as `0%`, so the bar keeps an explicit width.
        set: (element, percent) => (bar(element) as HTMLElement | null)?.style.setProperty('width', `${percent ?? 0}%`),
      },
      classSwitch('Striped', 'progress-bar-striped', bar),
    ],
  },
  {
    title: 'Table',
    shown: has('table'),
    controls: [
      variant('Variant', textAndBackground),
      ...['Responsive', 'Small', 'Hover', 'Bordered', 'Striped'].map(label =>
        classSwitch(label, `table-${label === 'Small' ? 'sm' : label.toLowerCase()}`),
      ),
    ],
  },
  {
    title: 'Horizontal Rule',
    shown: isOneOf('HR'),
    controls: [
      variant(
        'Color',
        ['Primary', 'Secondary', 'Success', 'Danger', 'Warning', 'Info'].map(label => ({
          label,
          value: `text-${label.toLowerCase()}`,
        })),
      ),
      variant('Thickness', [
        { label: 'Thin', value: 'border-1' },
        { label: 'Medium', value: 'border-2' },
        { label: 'Thick', value: 'border-4' },
      ]),
    ],
  },
  {
    title: 'Video',
    shown: isOneOf('VIDEO'),
    controls: [
      {
        kind: 'text',
        label: 'Source Url',
        get: element => source(element)?.getAttribute('src') ?? '',
        set: (element, address) => playFrom(element as HTMLVideoElement, address),
      },
      videoSwitch('Auto play', 'autoplay'),
      videoSwitch('Loop', 'loop'),
      videoSwitch('Show Controls', 'controls'),
    ],
  },
]

/** The actions below the editors, which change the element as a whole. */
export const elementTools = () => {
  const editor = useDpbEditor()
  // Wraps a move so that it reads the active element on each click, not when the list is built.
  // The moves shift the neighbour, not the element: with A before B, moving B up puts A after B.
  // At either end there is no neighbour and nothing moves.
  const swap = (move: (element: HTMLElement) => unknown) => () => {
    if (editor.activeElement) move(editor.activeElement)
    editor.frameRefresh()
  }
  return [
    {
      label: 'Select parent',
      icon: 'la-level-up-alt',
      run() {
        const parent = editor.activeElement?.parentElement
        // Selection stops below `main`, which holds the page and must not become an element that
        // can be moved or deleted.
        if (parent && parent !== editor.main) editor.setActiveElement(parent)
      },
    },
    {
      label: 'Move up',
      icon: 'la-arrow-up',
      run: swap(element => element.previousElementSibling && element.after(element.previousElementSibling)),
    },
    {
      label: 'Move down',
      icon: 'la-arrow-down',
      run: swap(element => element.nextElementSibling && element.before(element.nextElementSibling)),
    },
    {
      label: 'Delete',
      icon: 'la-trash',
      danger: true,
      // The order matters: `setActiveElement()` clears the active element, so calling it first
      // would leave nothing to remove. Calling it afterwards keeps the editor from holding an
      // element that has left the page.
      run() {
        editor.activeElement?.remove()
        editor.setActiveElement()
      },
    },
  ]
}
