/** What must not be cut through, as a table row: where it begins and ends, from the top of the content. */
export interface Block {
  top: number
  bottom: number
}

const straddles = ({ top, bottom }: Block, cut: number) => top < cut - 1 && bottom > cut + 1

/** Where the pages of a long content begin, and where the last one ends. Only what is higher than a page is cut. */
export const pageCuts = (height: number, pageHeight: number, blocks: Block[] = []) => {
  const whole = blocks.filter(({ top, bottom }) => bottom - top <= pageHeight)
  const cuts = [0]
  // A rest of less than a pixel is no page.
  for (let start = 0; height - start > pageHeight + 1;) {
    let end = start + pageHeight
    for (;;) {
      const tops = whole.filter(block => block.top > start && straddles(block, end)).map(({ top }) => top)
      if (!tops.length) break
      end = Math.min(...tops)
    }
    cuts.push(end)
    start = end
  }
  return [...cuts, height]
}

const pictures = 'img, svg, canvas, tr'

const holdsText = (element: Element) =>
  [...element.childNodes].some(node => node.nodeType === Node.TEXT_NODE && node.textContent!.trim())

const linesOf = (element: Element) => {
  const range = document.createRange()
  range.selectNodeContents(element)
  return [...range.getClientRects()]
}

/** Rows, pictures and paragraphs; of a paragraph that is higher than a page, its lines. */
export const blocksOf = (content: Element, pageHeight: number): Block[] => {
  const { top: start } = content.getBoundingClientRect()
  return [...content.querySelectorAll('*')]
    .filter(element => element.matches(pictures) || holdsText(element))
    .flatMap(element => {
      const box = element.getBoundingClientRect()
      return box.height > pageHeight && holdsText(element) ? linesOf(element) : [box]
    })
    .map(({ top, bottom }) => ({ top: top - start, bottom: bottom - start }))
}
