import { supportedLocales, type Locale } from '@/core/i18n'
import { randomId } from '@/core/helpers/random'

/** The markup of each text, by the id of its element. */
export type Texts = Record<string, string>
export type PageTranslations = Record<Locale, Texts>

/** The attribute with the id under which the texts of an element are stored. */
export const idMark = 'dpb-i18n-id'

const idOf = (element: Element) => element.getAttribute(idMark)!
const marked = (root: ParentNode) => [...root.querySelectorAll(`[${idMark}]`)]
/** The element and all elements around it that have texts. */
const around = (element: Element | null | undefined): Element[] => {
  const next = element?.closest(`[${idMark}]`)
  return next ? [next, ...around(next.parentElement)] : []
}
const newId = () => `m-${randomId()}`
/**
 * An empty text would not be written, and the text of the other language would stay visible. A comment takes its place.
 */
const orNothing = (html: string) => html || '<!---->'

/** Writes the texts into the page, outer elements first, since their text can contain further elements with texts. */
const fill = (root: ParentNode, texts: Texts) => {
  for (const element of marked(root)) {
    const id = idOf(element)
    const isInItself = around(element.parentElement).some(outer => idOf(outer) === id)
    if (!texts[id] || isInItself || !root.contains(element)) continue
    element.innerHTML = texts[id]
    fill(element, texts)
  }
}

/**
 * The texts of a page in all languages. The page itself is always up to date in the shown language: texts are written
 * into it only here and when the language changes, and are read from it in between. No element may be chosen for
 * editing when these functions are called.
 */
export const pageTexts = (main: Element, stored: Partial<PageTranslations>, locale: Locale) => {
  const texts: PageTranslations = { en: { ...stored.en }, ar: { ...stored.ar } }
  /** The content of each element when it was last written or read. */
  const held: Texts = {}
  const typed = new Set<string>()

  const inEnglish = (html: string) => {
    const template = document.createElement('template')
    template.innerHTML = html
    fill(template.content, texts.en)
    return orNothing(template.innerHTML)
  }

  /** Gives a copied block its own ids, also inside its texts. */
  const partCopies = () => {
    const seen = new Set<string>()
    for (const element of marked(main)) {
      const own = new Map<string, string>()
      const renamed = (id: string): string => {
        if (own.has(id)) return own.get(id)!
        const copy = newId()
        own.set(id, copy)
        for (const list of [texts.en, texts.ar, held])
          if (id in list) list[copy] = list[id].replace(/(?<= dpb-i18n-id=")[^"]+/g, renamed)
        return copy
      }
      if (seen.has(idOf(element)))
        for (const copy of [element, marked(element)].flat()) copy.setAttribute(idMark, renamed(idOf(copy)))
      seen.add(idOf(element))
    }
  }

  const write = () => {
    fill(main, texts[locale])
    partCopies()
    for (const element of marked(main)) held[idOf(element)] = element.innerHTML
  }

  /**
   * Reads the changes from the page. If an element has no Arabic text, a change of its content affects both languages,
   * unless the user has typed it.
   */
  const take = () => {
    partCopies()
    for (const element of marked(main).reverse()) {
      const id = idOf(element)
      const now = element.innerHTML
      const before = held[id] ?? now
      if (now === held[id]) continue
      held[id] = now
      if (locale === 'en' || around(element).some(outer => typed.has(idOf(outer)) || idOf(outer) in texts.ar)) {
        texts.en[id] ??= inEnglish(before)
        texts[locale][id] = orNothing(now)
      } else texts.en[id] = inEnglish(now)
    }
    typed.clear()
  }

  write()
  return {
    take,
    /** Call this before the user types a text. The change then affects only the shown language. */
    typing(element: Element) {
      if (!element.hasAttribute(idMark)) {
        element.setAttribute(idMark, newId())
        held[idOf(element)] = element.innerHTML
      }
      typed.add(idOf(element))
    },
    /** Call this before the user edits the markup of the whole page. */
    typingAll: () => marked(main).forEach(element => typed.add(idOf(element))),
    show(next: Locale) {
      take()
      locale = next
      write()
    },
    /**
     * The content to store. The texts of removed elements are left out, but stay in memory, since the user can bring
     * the elements back.
     */
    content() {
      take()
      const ids = new Set(marked(main).map(idOf))
      const kept = (list: Texts) => Object.fromEntries(Object.entries(list).filter(([id]) => ids.has(id)))
      const translations = Object.fromEntries(supportedLocales.map(name => [name, kept(texts[name])]))
      return { view: main.innerHTML, translations: translations as PageTranslations }
    },
  }
}

export type PageTexts = ReturnType<typeof pageTexts>
