// The web views of older phones lack what the other build takes for granted.
import { getDocument, PDFWorker } from 'pdfjs-dist/legacy/build/pdf.mjs'
import PdfReader from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?worker'

/** Draws the first page of the PDF at an address, as wide as the canvas is shown. */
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
