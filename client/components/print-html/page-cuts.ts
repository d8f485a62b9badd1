/** Something that must not be split, such as a table row: its top and bottom, from the top of the content. */
export interface Block {
  top: number
  bottom: number
}

/** The headings of a table. They are repeated on every page with further rows of the table. */
export interface TableHead extends Block {
  /** The end of the rows. */
  end: number
}

export const headAt = (heads: TableHead[], start: number) =>
  heads.find(({ bottom, end }) => bottom <= start + 1 && end > start + 1)

const straddles = ({ top, bottom }: Block, cut: number) => top < cut - 1 && bottom > cut + 1

/** A heading and the beginning of its text or table. No page may end between the two. */
const joined = (top: number, next: number): Block => ({ top, bottom: next + 2 })

/**
 * The places where the pages of long content begin, and where the last page ends. Only blocks that are higher than a
 * page are split.
 */
export const pageCuts = (height: number, pageHeight: number, blocks: Block[] = [], heads: TableHead[] = []) => {
  const whole = [...blocks, ...heads.map(({ top, bottom }) => joined(top, bottom))].filter(
    ({ top, bottom }) => bottom - top <= pageHeight,
  )
  // White space after the content does not need a page of its own.
  const reach = blocks.length ? Math.min(height, Math.max(...blocks.map(({ bottom }) => bottom))) : height
  const cuts = [0]
  for (let start = 0; ;) {
    const head = headAt(heads, start)
    let end = start + pageHeight - (head ? head.bottom - head.top : 0)
    // The same applies to a remainder of less than a pixel.
    if (reach - end <= 1) return [...cuts, Math.min(height, end)]
    for (;;) {
      const tops = whole.filter(block => block.top > start && straddles(block, end)).map(({ top }) => top)
      if (!tops.length) break
      end = Math.min(...tops)
    }
    cuts.push(end)
    start = end
  }
}

/** An empty box may be the place for a signature, and the foot of a table contains its totals. */
const pictures = 'img, svg, canvas, tr, tfoot, hr, div:empty, span:empty'

const holdsText = (element: Element) =>
  [...element.childNodes].some(node => node.nodeType === Node.TEXT_NODE && node.textContent!.trim())

const linesOf = (element: Element) => {
  const range = document.createRange()
  range.selectNodeContents(element)
  return [...range.getClientRects()]
}

/** The size of an element in its layout, even if a narrow window or an opening dialog shows it smaller. */
export const sizeOf = (element: Element) => {
  const { width, height } = getComputedStyle(element)
  return { width: parseFloat(width) || 0, height: parseFloat(height) || 0 }
}

/** Returns a function that converts positions in the window into positions in the content. */
const placesIn = (content: Element) => {
  const { top: start, width } = content.getBoundingClientRect()
  const scale = sizeOf(content).width / width
  return ({ top, bottom }: DOMRect): Block => ({ top: (top - start) * scale, bottom: (bottom - start) * scale })
}

/** In letters, people often just make the line above a text bold. */
const isHeading = (element: Element) =>
  element.matches('h1, h2, h3, h4, h5, h6') ||
  (element.matches('p') &&
    [...element.querySelectorAll('b, strong')].some(({ textContent }) => textContent === element.textContent))

const staysWhole = (element: Element) =>
  element.matches(pictures) || getComputedStyle(element).breakInside.startsWith('avoid')

/**
 * Rows, pictures, paragraphs, and everything that its style keeps together. For a paragraph that is higher than a page,
 * its lines.
 */
export const blocksOf = (content: Element, pageHeight: number): Block[] => {
  const placed = placesIn(content)
  const placeOf = (element: Element) => placed(element.getBoundingClientRect())
  const elements = [...content.querySelectorAll('*')].filter(element => holdsText(element) || staysWhole(element))
  const blocks = elements.flatMap(element => {
    const box = placeOf(element)
    return box.bottom - box.top > pageHeight && holdsText(element) ? linesOf(element).map(placed) : [box]
  })
  const headings = [...content.querySelectorAll('h1, h2, h3, h4, h5, h6, p')].filter(isHeading).flatMap(heading => {
    const { top, bottom } = placeOf(heading)
    const next = blocks.find(block => block.top >= bottom - 1)
    return next ? [joined(top, next.top)] : []
  })
  return [...blocks, ...headings]
}

export const headsOf = (content: Element, pageHeight: number): TableHead[] => {
  const placed = placesIn(content)
  return [...content.querySelectorAll('table')].flatMap(table => {
    const first = [...table.rows].findIndex(({ cells }) => [...cells].some(({ nodeName }) => nodeName === 'TD'))
    const body = [...table.tBodies].at(-1)
    if (first < 1 || !body) return []
    const [{ top }, { bottom }, { bottom: end }] = [table.rows[0], table.rows[first - 1], body].map(part =>
      placed(part.getBoundingClientRect()),
    )
    return bottom - top < pageHeight / 4 ? [{ top, bottom, end }] : []
  })
}
