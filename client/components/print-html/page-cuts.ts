/** What must not be cut through, as a table row: where it begins and ends, from the top of the content. */
export interface Block {
  top: number
  bottom: number
}

/** The headings of a table, which stand again on every page that goes on with its rows. */
export interface TableHead extends Block {
  /** Where the rows end. */
  end: number
}

export const headAt = (heads: TableHead[], start: number) =>
  heads.find(({ bottom, end }) => bottom <= start + 1 && end > start + 1)

const straddles = ({ top, bottom }: Block, cut: number) => top < cut - 1 && bottom > cut + 1

/** A heading, of a text or a table, and the place where that begins: no page ends between the two. */
const joined = (top: number, next: number): Block => ({ top, bottom: next + 2 })

/** Where the pages of a long content begin, and where the last one ends. Only what is higher than a page is cut. */
export const pageCuts = (height: number, pageHeight: number, blocks: Block[] = [], heads: TableHead[] = []) => {
  const whole = [...blocks, ...heads.map(({ top, bottom }) => joined(top, bottom))].filter(
    ({ top, bottom }) => bottom - top <= pageHeight,
  )
  // The white around content is no page of its own.
  const reach = blocks.length ? Math.min(height, Math.max(...blocks.map(({ bottom }) => bottom))) : height
  const cuts = [0]
  for (let start = 0; ;) {
    const head = headAt(heads, start)
    let end = start + pageHeight - (head ? head.bottom - head.top : 0)
    // Nor is a rest of less than a pixel.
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

/** An empty box may be the place to sign in; the foot of a table holds its totals. */
const pictures = 'img, svg, canvas, tr, tfoot, hr, div:empty, span:empty'

const holdsText = (element: Element) =>
  [...element.childNodes].some(node => node.nodeType === Node.TEXT_NODE && node.textContent!.trim())

const linesOf = (element: Element) => {
  const range = document.createRange()
  range.selectNodeContents(element)
  return [...range.getClientRects()]
}

/** An element as it is laid out, however small a narrow window or an opening dialog shows it. */
export const sizeOf = (element: Element) => {
  const { width, height } = getComputedStyle(element)
  return { width: parseFloat(width) || 0, height: parseFloat(height) || 0 }
}

/** Turns places in the window into places in the content. */
const placesIn = (content: Element) => {
  const { top: start, width } = content.getBoundingClientRect()
  const scale = sizeOf(content).width / width
  return ({ top, bottom }: DOMRect): Block => ({ top: (top - start) * scale, bottom: (bottom - start) * scale })
}

/** Who writes a letter often only makes the line above a text bold. */
const isHeading = (element: Element) =>
  element.matches('h1, h2, h3, h4, h5, h6') ||
  (element.matches('p') &&
    [...element.querySelectorAll('b, strong')].some(({ textContent }) => textContent === element.textContent))

const staysWhole = (element: Element) =>
  element.matches(pictures) || getComputedStyle(element).breakInside.startsWith('avoid')

/** Rows, pictures, paragraphs and what its style keeps together; of a paragraph that is higher than a page, its lines. */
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
