import { supportedLocales, type Locale } from '@/core/i18n'
import { randomId } from '@/core/helpers/random'

/** Markup by element id. */
export type Texts = Record<string, string>
export type PageTranslations = Record<Locale, Texts>

/** Leads from an element to its texts. */
export const idMark = 'dpb-i18n-id'

const idOf = (element: Element) => element.getAttribute(idMark)!
const marked = (root: ParentNode) => [...root.querySelectorAll(`[${idMark}]`)]
/** The element itself, if it has texts, and all around it that have. */
const around = (element: Element | null | undefined): Element[] => {
  const next = element?.closest(`[${idMark}]`)
  return next ? [next, ...around(next.parentElement)] : []
}
const newId = () => `m-${randomId()}`
/** An empty text is never written, so the other language would stay in sight. */
const orNothing = (html: string) => html || '<!---->'

/** Writes texts from the outside in: an outer one brings its inner elements along. */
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
 * The texts of a page in all languages. What the page shows is kept: texts are written into it only now and when the
 * language changes, and taken over from it in between. Whenever this is called, no element bears marks of being edited.
 */
export const pageTexts = (main: Element, stored: Partial<PageTranslations>, locale: Locale) => {
  const texts: PageTranslations = { en: { ...stored.en }, ar: { ...stored.ar } }
  /** What each element held when it was last written or taken. */
  const held: Texts = {}
  const typed = new Set<string>()

  const inEnglish = (html: string) => {
    const template = document.createElement('template')
    template.innerHTML = html
    fill(template.content, texts.en)
    return orNothing(template.innerHTML)
  }

  /** A copied block gets ids of its own, inside its texts as well. */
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

  /** Takes over what has changed. Inside an element without Arabic text, all but typing changes both languages. */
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
    /** Before a text is typed, which changes the shown language alone. */
    typing(element: Element) {
      if (!element.hasAttribute(idMark)) {
        element.setAttribute(idMark, newId())
        held[idOf(element)] = element.innerHTML
      }
      typed.add(idOf(element))
    },
    /** Before the markup of the whole page is typed. */
    typingAll: () => marked(main).forEach(element => typed.add(idOf(element))),
    show(next: Locale) {
      take()
      locale = next
      write()
    },
    /** What to store. The texts of removed elements stay here, since they can be brought back. */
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
