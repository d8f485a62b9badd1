import { markupCleaner } from '@contract/page-markup'
import { proxyRefs, ref, shallowRef, watch } from 'vue'
import type { Locale } from '@/core/i18n'
import { activeMark, globalStyleId, turnFrame } from './frame'
import { idMark, pageTexts, type PageTexts, type PageTranslations } from './texts'

export type ScreenSize = 'full' | 'tablet' | 'mobile'

export interface PageContent {
  view: string
  style: string
  translations: PageTranslations
}

const activeElement = shallowRef<HTMLElement>()
const frameWindow = shallowRef<Window>()
const frameDocument = shallowRef<Document>()
/** The element with the content of the page. Undefined until the page has been filled. */
const main = shallowRef<HTMLElement>()
const screenSize = ref<ScreenSize>('full')
const activeLocale = ref<Locale>('en')
const htmlEditorShown = ref(false)
/** Grows when an element editor changes the page. */
const frameRefreshKey = ref(0)
/** Grows with every other change of the content, or of the places of the elements. */
const frameMovedKey = ref(0)
const frameWindowScrollX = ref(0)
const frameWindowScrollY = ref(0)
const changed = ref(false)

let texts: PageTexts | undefined

const marks = [activeMark, 'contenteditable']
const ownAttributes = [...marks, idMark]
const note = (records: MutationRecord[]) => {
  if (!records.length) return
  frameMovedKey.value++
  if (records.some(({ attributeName }) => !ownAttributes.includes(attributeName!))) changed.value = true
}
const observer = new MutationObserver(note)
/** Changes the page without counting it as a change of the user. */
const unobserved = (write: () => unknown) => {
  note(observer.takeRecords())
  write()
  observer.takeRecords()
  frameMovedKey.value++
}

const frameRefresh = () => void frameRefreshKey.value++

const release = () => {
  const element = activeElement.value
  if (!element) return
  for (const mark of marks) element.removeAttribute(mark)
  activeElement.value = undefined
  texts?.take()
}

const setActiveElement = (element?: HTMLElement) => {
  release()
  if (!element || !main.value) return
  element.setAttribute(activeMark, 'true')
  if (!element.hasAttribute('dpb-no-contenteditable')) element.setAttribute('contenteditable', 'true')
  activeElement.value = element
}

/** Fills a frame with a page and begins to edit it. Markup is cleaned before it enters the frame. */
const openPage = (window: Window, { view, style, translations }: PageContent) => {
  const page = window.document
  const clean = markupCleaner()
  frameWindow.value = window
  frameDocument.value = page
  frameWindowScrollX.value = frameWindowScrollY.value = 0
  page.getElementById(globalStyleId)!.textContent = style
  turnFrame(page, activeLocale.value)
  const root = page.querySelector('main')!
  root.innerHTML = clean(view)
  const cleaned = Object.entries(translations).map(([locale, stored]) => [
    locale,
    Object.fromEntries(Object.entries(stored).map(([id, html]) => [id, clean(html)])),
  ])
  texts = pageTexts(root, Object.fromEntries(cleaned), activeLocale.value)
  observer.observe(root, { attributes: true, characterData: true, childList: true, subtree: true })
  changed.value = false
  main.value = root
}

const closePage = () => {
  observer.disconnect()
  texts = undefined
  for (const part of [activeElement, main, frameDocument, frameWindow]) part.value = undefined
}

watch(activeLocale, locale => {
  const element = activeElement.value
  release()
  if (frameDocument.value) turnFrame(frameDocument.value, locale)
  unobserved(() => texts?.show(locale))
  if (element?.isConnected) setActiveElement(element)
})

const getHeadStyle = () => frameDocument.value?.getElementById(globalStyleId)

const editor = proxyRefs({
  activeElement,
  screenSize,
  frameWindow,
  frameDocument,
  main,
  frameRefreshKey,
  frameMovedKey,
  activeLocale,
  htmlEditorShown,
  frameWindowScrollX,
  frameWindowScrollY,
  /** Whether there are unpublished changes. */
  changed,
  setActiveElement,
  frameRefresh,
  openPage,
  closePage,
  unobserved,
  getHeadStyle,
  setHeadStyle(css: string) {
    const style = getHeadStyle()
    if (!style || style.textContent === css) return
    style.textContent = css
    changed.value = true
    frameMovedKey.value++
  },
  /** Call this before the user changes a text. The change then affects only the shown language. */
  typing: () => activeElement.value && texts?.typing(activeElement.value),
  /** Replaces the content of the page with markup that the user has typed. */
  replaceView(html: string) {
    release()
    texts?.typingAll()
    main.value!.innerHTML = markupCleaner()(html)
    texts?.take()
    frameRefresh()
  },
  /** The markup of the page without the attributes that the builder adds to the chosen element. */
  viewText() {
    if (!activeElement.value) return main.value?.innerHTML ?? ''
    const copy = main.value!.cloneNode(true) as HTMLElement
    for (const element of copy.querySelectorAll(`[${activeMark}]`))
      for (const mark of marks) element.removeAttribute(mark)
    return copy.innerHTML
  },
  /** Makes an element of the page from the markup of a preset. */
  elementOf(html: string) {
    const template = frameDocument.value!.createElement('template')
    template.innerHTML = html.trim()
    return frameDocument.value!.importNode(template.content.firstElementChild as HTMLElement, true)
  },
  content(): PageContent | undefined {
    if (!texts) return
    release()
    let content = {} as ReturnType<PageTexts['content']>
    unobserved(() => (content = texts!.content()))
    return { ...content, style: getHeadStyle()?.textContent ?? '' }
  },
})

/** The state of the page builder. All components share it, and it exists as long as the client runs. */
export const useDpbEditor = () => editor
