import type { jsPDF } from 'jspdf'
import { addBand, heightOf, type Band } from './band'
import { headAt, pageCuts, type TableHead } from './page-cuts'
import { pictureOfElement, type Picture } from './picture'

const newDocument = async (unit: 'pt' | 'mm', format: string) => {
  const { jsPDF } = await import('jspdf')
  return new jsPDF({ orientation: 'portrait', unit, format, compress: true })
}

/** Text is still sharp at this quality, and the file is three times smaller than a PNG. */
const addPicture = (pdf: jsPDF, canvas: HTMLCanvasElement, x: number, y: number, width: number, height: number) =>
  pdf.addImage(canvas.toDataURL('image/jpeg', 0.92), 'JPEG', x, y, width, height)

interface PageLayout {
  x: number
  y: number
  width: number
  height: number
  /** The number of pixels across the width. A wider picture is made smaller, so that no column is lost. */
  pixels?: number
}

/** The margins in points at the top and bottom of a page that office printers cannot print. */
const unprinted = 24

/**
 * Draws the picture on as many pages as necessary. Pages end between rows, and the headings of a table are repeated on
 * each page.
 */
const addPages = async (pdf: jsPDF, picture: Picture, { x, y, width, height, pixels = 0 }: PageLayout) => {
  const scale = width / Math.max(pixels, picture.width)
  const ends = picture.height * scale <= height + 1
  // The content has its own white margins, but there are none where it is split between two pages.
  const [above, below] = [y, pdf.internal.pageSize.getHeight() - y - height].map(white =>
    ends ? 0 : Math.max(0, unprinted - white),
  )
  const pageHeight = (height - above - below) / scale
  const heads = picture.heads(pageHeight)
  const cuts = pageCuts(picture.height, pageHeight, picture.blocks(pageHeight), heads)
  const drawnHeads = new Map<TableHead, HTMLCanvasElement>()
  for (const head of new Set(cuts.map(cut => headAt(heads, cut))))
    if (head) drawnHeads.set(head, await picture.draw(head.top, head.bottom))

  for (let page = 1; page < cuts.length; page++) {
    const [from, to] = [cuts[page - 1], cuts[page]]
    if (page > 1) pdf.addPage()
    let place = page > 1 ? y + above : y
    const draw = (canvas: HTMLCanvasElement, pixelsHigh: number) => {
      addPicture(pdf, canvas, x, place, picture.width * scale, pixelsHigh * scale)
      place += pixelsHigh * scale
    }
    const head = headAt(heads, from)
    if (head) draw(drawnHeads.get(head)!, head.bottom - head.top)
    draw(await picture.draw(from, to), to - from)
  }
}

/** The width of a page in screen pixels. "dl" is the narrow page for receipts. */
export const pageFormats = { A4: 794, A5: 559, letter: 816, dl: 416 }

interface HtmlDocument {
  header?: Band
  footer?: Band
  format?: keyof typeof pageFormats
  /** How much finer the content is drawn than on the screen. */
  scale?: number
}

/** A document with the content of a page. The same pictures are at the top and bottom of each page. */
export const htmlDocument = async (content: HTMLElement, { header, footer, format = 'A4', scale }: HtmlDocument) => {
  const pdf = await newDocument('pt', format.toLowerCase())
  const [pageWidth, pageHeight] = [pdf.internal.pageSize.getWidth(), pdf.internal.pageSize.getHeight()]
  const top = header ? heightOf(header) + 5 : 1
  const bottom = footer ? heightOf(footer) + 5 : 1
  await addPages(pdf, pictureOfElement(content, scale), {
    x: 1,
    y: top,
    width: pageWidth - 2,
    height: pageHeight - top - bottom,
  })
  await addBand(pdf, 'HEADER', header?.url, [0, pageWidth, heightOf(header)])
  await addBand(pdf, 'FOOTER', footer?.url, [pageHeight - heightOf(footer), pageWidth, heightOf(footer)])
  return pdf
}

/** The content on one A4 page. Anything that does not fit is cut off. PDF viewers offer to print it immediately. */
export const onePageDocument = async (picture: Picture) => {
  const pdf = await newDocument('mm', 'a4')
  const width = pdf.internal.pageSize.getWidth()
  const shown = Math.min(picture.height, (pdf.internal.pageSize.getHeight() / width) * picture.width)
  pdf.autoPrint()
  addPicture(pdf, await picture.draw(0, shown), 0, 0, width, (shown / picture.width) * width)
  return pdf
}

export const pagePixels = 960
const pointsAPixel = 0.62

/**
 * The height in pixels of the content on one page. With a header but no footer, a page has less room than a normal
 * slice needs.
 */
export const sliceHeight = (header: boolean, footer: boolean) => {
  const [above, below] = [header ? 80 : 0, footer ? 120 : 0]
  return Math.min(1260 - above - below, Math.floor((792 - above) / pointsAPixel))
}

/** A document with pages in letter format. If an address is empty, the space for its picture stays free. */
export const letterDocument = async (picture: Picture, headerUrl?: string | null, footerUrl?: string | null) => {
  const pdf = await newDocument('pt', 'letter')
  const [header, footer] = [headerUrl, footerUrl].map(url => url !== undefined && url !== null)
  await addPages(pdf, picture, {
    x: 0,
    y: header ? 80 : 0,
    width: pagePixels * pointsAPixel,
    pixels: pagePixels,
    height: sliceHeight(header, footer) * pointsAPixel,
  })
  await addBand(pdf, 'HEADER', headerUrl, [0, 615, 80])
  await addBand(pdf, 'FOOTER', footerUrl, [735, 615, 60])
  return pdf
}
