import 'jodit/es2021/jodit.min.css'
import { formatDateTime } from '@/core/format'
import { directionOf, locale, t } from '@/core/i18n'
import { Jodit } from './jodit'
import { fonts, type Editor, type EditorSettings } from './settings'

const icon = (name: string) => `<i class="las la-${name}"></i>`
const icons = {
  deletetable: icon('trash-alt'),
  datetime: icon('calendar'),
  ltr: icon('long-arrow-alt-right'),
  rtl: icon('long-arrow-alt-left'),
  picture: icon('image'),
}

const currentElement = (editor: Editor, selector: string) => {
  const node = editor.s.current()
  const element = node instanceof HTMLElement ? node : node?.parentElement
  const found = element?.closest<HTMLElement>(selector)
  return found && editor.editor.contains(found) && found !== editor.editor ? found : undefined
}

const blocks = 'p, h1, h2, h3, h4, h5, h6, li, td, th, blockquote, pre, div'

const directionTool = (direction: 'ltr' | 'rtl') => ({
  tooltip: t(`shared.text_${direction}`),
  isActive: (editor: Editor) => currentElement(editor, '[dir]')?.dir === direction,
  exec: (editor: Editor) => {
    const chosen = new Set<HTMLElement>()
    editor.s.eachSelection(node => {
      const element = node instanceof HTMLElement ? node : node.parentElement
      const block = element?.closest<HTMLElement>(blocks)
      if (block && editor.editor.contains(block) && block !== editor.editor) chosen.add(block)
    })
    for (const block of chosen) block.dir = direction
    editor.setEditorValue()
  },
})

const tools = (settings: EditorSettings, choosePicture: () => void) => ({
  font: { list: Jodit.atom(fonts) },
  fontsize: { list: Jodit.atom(settings.fontSizes) },
  deletetable: {
    tooltip: t('shared.delete_table'),
    isDisabled: (editor: Editor) => !currentElement(editor, 'table'),
    exec: (editor: Editor) => {
      currentElement(editor, 'table')?.remove()
      editor.setEditorValue()
    },
  },
  datetime: {
    tooltip: t('shared.insert_date_time'),
    exec: (editor: Editor) => editor.s.insertHTML(formatDateTime()),
  },
  ltr: directionTool('ltr'),
  rtl: directionTool('rtl'),
  picture: { tooltip: t('shared.insert_picture'), exec: choosePicture },
})

/**
 * A template's variables can only be moved or deleted as a whole. This mark exists only in the editor and is not
 * stored.
 */
const keepTagsWhole = (editor: Editor) => {
  for (const tag of editor.editor.querySelectorAll<HTMLElement>('.mceNonEditable')) tag.contentEditable = 'false'
}

/** Pasted text stays exactly as it is, even if it looks like markup, as in "Mona <mona@example.com>". */
const pasteText = (editor: Editor, event: ClipboardEvent) => {
  event.preventDefault()
  const holder = document.createElement('div')
  holder.innerText = event.clipboardData?.getData('text/plain') ?? ''
  if (holder.innerHTML) editor.s.insertHTML(holder.innerHTML)
}

/**
 * The HTML for storing, without the editor's own additions and without pictures that are still being uploaded. An empty
 * editor returns an empty text, so that forms notice a missing value.
 */
export const storedHtml = (html: string) =>
  html
    .replace(/(<[^<>]*\bmceNonEditable\b[^<>]*?) contenteditable="false"/g, '$1')
    .replace(/<img[^<>]*\bdata-uploading\b[^<>]*>/g, '')
    .replace(/^(<p>)?(<br>)?(<\/p>)?$/, '')

/** The Tab key stops once at the toolbar, and the arrow keys move between its buttons. */
const reachByKeys = (bar: HTMLElement | null) => {
  if (!bar) return
  const tools = () => [...bar.querySelectorAll<HTMLElement>('button:not([disabled])')]
  bar.tabIndex = 0
  bar.addEventListener('focus', () => tools()[0]?.focus())
  // When the Tab key leaves a button backwards, it must not stop at the toolbar again.
  bar.addEventListener('focusin', ({ target }) => target !== bar && (bar.tabIndex = -1))
  bar.addEventListener('focusout', () => (bar.tabIndex = 0))
  bar.addEventListener('keydown', event => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    const at = tools().indexOf(event.target as HTMLElement)
    if (!step || at < 0) return
    const direction = getComputedStyle(bar).direction === 'rtl' ? -step : step
    tools()
      .at((at + direction) % tools().length)!
      .focus()
    event.preventDefault()
  })
}

interface Helpers {
  /** Cleans all HTML before the editor shows it. */
  sanitize: (html: string) => string
  choosePicture: () => void
}

export const createEditor = (
  place: HTMLTextAreaElement,
  settings: EditorSettings,
  { sanitize, choosePicture }: Helpers,
) => {
  const direction = directionOf(locale.value)
  const editor = Jodit.make(place, {
    minHeight: settings.height,
    height: 'auto',
    buttons: settings.toolbar,
    toolbarAdaptive: false,
    direction,
    language: locale.value,
    theme: 'default',
    toolbarSticky: false,
    statusbar: false,
    tabIndex: 0,
    controls: tools(settings, choosePicture) as any,
    extraIcons: icons,
    defaultFontSizePoints: 'pt',
    disablePlugins: ['about', 'iframe', 'stat', 'powered-by-jodit', 'placeholder', 'image'],
    // Without these settings, the source view would load code from other hosts.
    sourceEditor: 'area',
    beautifyHTML: false,
    enableDragAndDropFileToEditor: false,
    createAttributes: { table: { class: 'table table-bordered', border: '1' } } as any,
    // Stored text stays unchanged, except for anything that could run.
    cleanHTML: {
      sanitizer: sanitize,
      removeEmptyElements: false,
      fillEmptyParagraph: false,
      replaceNBSP: false,
      replaceOldTags: false,
      safeLinksTarget: false,
    } as any,
  })
  editor.e.on('afterSetNativeEditorValue', () => keepTagsWhole(editor))
  editor.e.on('paste', (event: ClipboardEvent) => pasteText(editor, event))
  reachByKeys(editor.container.querySelector<HTMLElement>('[role=toolbar]'))
  return editor
}
