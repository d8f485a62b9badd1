import bidiFactory from 'bidi-js'

const bidi = bidiFactory()
const bracket = /[()[\]{}<>«»‹›]/g

/**
 * The places of brackets whose direction differs from that of the text, such as those around English words on an Arabic
 * page.
 */
export const bracketsAgainst = (text: string, direction: 'ltr' | 'rtl') => {
  const places = [...text.matchAll(bracket)].map(({ index }) => index)
  if (!places.length) return []
  const { levels } = bidi.getEmbeddingLevels(text, direction)
  return places.filter(place => Boolean(levels[place] & 1) !== (direction === 'rtl'))
}

const lookOf = (element: Element) => element.ownerDocument.defaultView!.getComputedStyle(element)

/** Whether the content of an element has its own text direction, as in a paragraph, a cell or a `bdi`. */
const standsApart = (element: Element) => {
  const { display, unicodeBidi } = lookOf(element)
  return display !== 'inline' || /isolate|plaintext/.test(unicodeBidi) || element.matches('svg')
}

/** The parts of one text. An element with its own direction counts as a single character. */
const partsOf = (element: Element): (Text | string)[] =>
  [...element.childNodes].flatMap(node => {
    if (node.nodeType === Node.TEXT_NODE) return node as Text
    if (node.nodeType !== Node.ELEMENT_NODE) return []
    if (node.nodeName === 'BR') return '\n'
    return standsApart(node as Element) ? '\uFFFC' : partsOf(node as Element)
  })

/** Puts a node into an element that no style sheet changes. */
const wrapped = (node: ChildNode) => {
  const holder = node.ownerDocument!.createElement('printed-text')
  node.replaceWith(holder)
  holder.append(node)
  return holder
}

/**
 * The renderer draws every bracket separately, in the direction of its element. So brackets that belong to words of the
 * other direction get an element with that direction. Nothing else changes.
 */
export const turnBrackets = (content: Element) => {
  const holds = ({ textContent }: Node) => textContent!.search(bracket) >= 0
  const holders = [content, ...content.querySelectorAll('*:not(svg, svg *)')].filter(holds)
  // In a flex or grid container each text is a separate box. It is wrapped first, so that splitting it does not create
  // several boxes.
  const boxes = holders
    .filter(holder => /flex|grid/.test(lookOf(holder).display))
    .flatMap(({ childNodes }) => [...childNodes].filter(node => node.nodeType === Node.TEXT_NODE && holds(node)))
    .map(wrapped)
  for (const holder of [...holders, ...boxes]) {
    if (holder !== content && !standsApart(holder)) continue
    const direction = lookOf(holder).direction as 'ltr' | 'rtl'
    const parts = partsOf(holder).map(part => ({ part, text: typeof part === 'string' ? part : part.data }))
    const turned = bracketsAgainst(parts.map(({ text }) => text).join(''), direction)
    let start = 0
    for (const { part, text } of parts) {
      const places = turned.filter(place => place >= start && place < start + text.length).map(place => place - start)
      start += text.length
      if (typeof part === 'string') continue
      // Begins with the last one, so that the places before it stay valid.
      for (const place of places.reverse()) {
        const sign = part.splitText(place)
        sign.splitText(1)
        wrapped(sign).style.direction = direction === 'rtl' ? 'ltr' : 'rtl'
      }
    }
  }
}

/**
 * If a word contains a direction mark, the renderer draws it letter by letter, which separates Arabic letters. So each
 * mark becomes a text node of its own. Nothing else changes.
 */
export const separateMarks = (content: Element) => {
  const walker = content.ownerDocument.createTreeWalker(content, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) {
    const text = walker.currentNode as Text
    const place = text.data.search(/[\u2066-\u2069]/)
    if (place >= 0 && text.length > 1) text.splitText(place || 1)
  }
}
