// The normal build needs functions that the web views of older phones do not have.
import { getDocument, PDFWorker } from 'pdfjs-dist/legacy/build/pdf.mjs'
import PdfReader from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?worker'

/** Draws the first page of a PDF, as wide as the canvas on the screen. */
export const drawFirstPage = async (url: string, canvas: HTMLCanvasElement) => {
  const port = new PdfReader()
  try {
    const pdf = await getDocument({ url, worker: PDFWorker.create({ port }) }).promise
    const page = await pdf.getPage(1)
    const scale = (canvas.clientWidth * devicePixelRatio) / page.getViewport({ scale: 1 }).width
    const viewport = page.getViewport({ scale })
    Object.assign(canvas, { width: viewport.width, height: viewport.height })
    await page.render({ canvas, viewport }).promise
  } finally {
    port.terminate()
  }
}
