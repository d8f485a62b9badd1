import { separateMarks, turnBrackets } from './brackets'
import { blocksOf, headsOf, sizeOf, type Block, type TableHead } from './page-cuts'

/** Something that can be drawn in pieces. Its size is in its own pixels. */
export interface Picture {
  width: number
  height: number
  blocks(pageHeight: number): Block[]
  heads(pageHeight: number): TableHead[]
  /** Draws the piece between two heights. */
  draw(from: number, to: number): Promise<HTMLCanvasElement>
}

/** Draws any picture that the browser can show, and makes it smaller if it is higher than this number of pixels. */
export const drawnOnCanvas = async (source: string, mostHeight = Infinity) => {
  const image = new window.WebImage()
  image.src = source
  await image.decode()
  const scale = Math.min(1, mostHeight / image.naturalHeight)
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(image.naturalWidth * scale))
  canvas.height = Math.max(1, Math.round(image.naturalHeight * scale))
  canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas
}

const piece = (source: HTMLCanvasElement, scale: number, from: number, to: number) => {
  const canvas = document.createElement('canvas')
  canvas.width = source.width
  canvas.height = Math.max(1, Math.round((to - from) * scale))
  const pen = canvas.getContext('2d')!
  pen.fillStyle = '#fff'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  pen.imageSmoothingQuality = 'high'
  pen.drawImage(source, 0, -Math.round(from * scale))
  return canvas
}

export const pictureOfCanvas = (source: HTMLCanvasElement): Picture => ({
  width: source.width,
  height: source.height,
  blocks: () => [],
  heads: () => [],
  draw: async (from, to) => piece(source, 1, from, to),
})

/** If a style sheet is not loaded, it may have failed already. Only a new link shows that. */
const sheetLoaded = (link: HTMLLinkElement) =>
  new Promise((onload, reject) => {
    const onerror = () => reject(new Error(`${link.href} could not be loaded.`))
    link.replaceWith(Object.assign(link.cloneNode(), { onload, onerror }))
  })

/** The renderer draws a copy of the page. It would not wait for the copy's style sheets and fonts. */
const prepareCopy = async (copy: Document, content: HTMLElement) => {
  const links = [...copy.querySelectorAll<HTMLLinkElement>('link[rel=stylesheet]')]
  await Promise.all(links.filter(({ sheet }) => !sheet).map(sheetLoaded))
  for (let around = content.parentElement; around; around = around.parentElement)
    around.style.setProperty('transform', 'none', 'important')
  // Fonts are loaded only when the layout of a text is worked out.
  content.getBoundingClientRect()
  await copy.fonts.ready
  turnBrackets(content)
  separateMarks(content)
}

/** Phones do not allow a canvas with more pixels. */
const mostPoints = 16_000_000

/** An element of the page. Several pieces are drawn at once, as many as fit on one canvas. */
export const pictureOfElement = (element: HTMLElement, scale = 2): Picture => {
  const { width, height } = sizeOf(element)
  const atOnce = Math.floor(mostPoints / scale ** 2 / width)
  let drawn: { canvas: HTMLCanvasElement; from: number; to: number } | undefined

  const drawFrom = async (from: number, least: number) => {
    const { default: html2canvas } = await import('html2canvas-pro')
    const to = Math.min(height, from + Math.max(atOnce, least))
    const canvas = await html2canvas(element, {
      scale,
      y: from,
      height: to - from,
      useCORS: true,
      logging: false,
      onclone: prepareCopy,
      backgroundColor: getComputedStyle(element).backgroundColor === 'rgba(0, 0, 0, 0)' ? '#fff' : null,
    })
    return { canvas, from, to }
  }

  return {
    width,
    height,
    blocks: pageHeight => blocksOf(element, pageHeight),
    heads: pageHeight => headsOf(element, pageHeight),
    async draw(from, to) {
      if (!drawn || from < drawn.from || to > drawn.to) drawn = await drawFrom(from, to - from)
      return piece(drawn.canvas, scale, from - drawn.from, to - drawn.from)
    },
  }
}
