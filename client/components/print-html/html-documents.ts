import type { jsPDF } from 'jspdf'
import { heightOf, loadBand, type Band } from './band'
import { pageCuts } from './page-cuts'
import { pictureOfElement, type Picture } from './picture'

const newDocument = async (unit: 'pt' | 'mm', format: string) => {
  const { jsPDF } = await import('jspdf')
  return new jsPDF({ orientation: 'portrait', unit, format, compress: true })
}

/** Text stays sharp at this quality, in a third of a PNG's bytes. */
const addPicture = (pdf: jsPDF, canvas: HTMLCanvasElement, x: number, y: number, width: number, height: number) =>
  pdf.addImage(canvas.toDataURL('image/jpeg', 0.92), 'JPEG', x, y, width, height)

interface PageLayout {
  x: number
  y: number
  width: number
  height: number
  /** Pixels across the width; a wider picture is made smaller, so that none of its columns is lost. */
  pixels: number
}

/** The picture on as many pages as it needs, cut between rows. */
const addPages = async (pdf: jsPDF, picture: Picture, { x, y, width, height, pixels }: PageLayout) => {
  const scale = width / Math.max(pixels, picture.width)
  const pageHeight = height / scale
  const cuts = pageCuts(picture.height, pageHeight, picture.blocks(pageHeight))
  for (let page = 1; page < cuts.length; page++) {
    const [from, to] = [cuts[page - 1], cuts[page]]
    if (page > 1) pdf.addPage()
    addPicture(pdf, await picture.draw(from, to), x, y, picture.width * scale, (to - from) * scale)
  }
}

const onEveryPage = (pdf: jsPDF, draw: () => unknown) => {
  for (let page = 1; page <= pdf.getNumberOfPages(); page++) {
    pdf.setPage(page)
    draw()
  }
}

const addBand = (pdf: jsPDF, image: HTMLCanvasElement | undefined, y: number, width: number, height: number) => {
  // One alias: the document holds the picture once, however many pages show it.
  if (image) onEveryPage(pdf, () => pdf.addImage(image, 'PNG', 0, y, width, height, `band-${y}`, 'FAST'))
}

export interface HtmlDocument {
  header?: Band
  footer?: Band
  format?: string
  /** How much finer than the screen the content is drawn. */
  scale?: number
}

/** Content of a page as a document of its own, with the same pictures at the top and the bottom of every page. */
export const htmlDocument = async (content: HTMLElement, { header, footer, format = 'a4', scale }: HtmlDocument) => {
  const pdf = await newDocument('pt', format.toLowerCase())
  const [pageWidth, pageHeight] = [pdf.internal.pageSize.getWidth(), pdf.internal.pageSize.getHeight()]
  const top = header ? heightOf(header) + 5 : 1
  const bottom = footer ? heightOf(footer) + 5 : 1
  const [headerImage, footerImage] = [await loadBand(header?.url, 'HEADER'), await loadBand(footer?.url, 'FOOTER')]
  await addPages(pdf, pictureOfElement(content, scale), {
    ...{ x: 1, y: top, width: pageWidth - 2, height: pageHeight - top - bottom, pixels: 0 },
  })
  addBand(pdf, headerImage, 0, 595, heightOf(header))
  addBand(pdf, footerImage, pageHeight - heightOf(footer), 595, heightOf(footer))
  return pdf
}

/** The content on one A4 page; what does not fit is cut. Viewers offer to print it at once. */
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

/** Pixels of content on one page. With a header alone, the page has less room than the usual slice takes. */
export const sliceHeight = (header: boolean, footer: boolean) => {
  const [above, below] = [header ? 80 : 0, footer ? 120 : 0]
  return Math.min(1260 - above - below, Math.floor((792 - above) / pointsAPixel))
}

/** Letter pages. An address that is empty keeps the room of its picture. */
export const letterDocument = async (picture: Picture, headerUrl?: string | null, footerUrl?: string | null) => {
  const pdf = await newDocument('pt', 'letter')
  const [header, footer] = [headerUrl, footerUrl].map(url => url !== undefined && url !== null)
  const [headerImage, footerImage] = [await loadBand(headerUrl, 'HEADER'), await loadBand(footerUrl, 'FOOTER')]
  await addPages(pdf, picture, {
    ...{ x: 0, y: header ? 80 : 0, width: pagePixels * pointsAPixel, pixels: pagePixels },
    height: sliceHeight(header, footer) * pointsAPixel,
  })
  addBand(pdf, headerImage, 0, 615, 80)
  addBand(pdf, footerImage, 735, 615, 60)
  return pdf
}
