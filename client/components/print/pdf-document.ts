import { jsPDF, type TextOptionsLight } from 'jspdf'
import { autoTable, type CellDef, type RowInput, type UserOptions } from 'jspdf-autotable'
import { ref } from 'vue'
import { openFile } from '@/core/files-out'
import { locale } from '@/core/i18n'
import { drawable, visualOrder } from './arabic-text'
import { registerPdfFont } from './pdf-font'

interface PdfDocumentOptions {
  defaults?: {
    pageHeight?: number
    pageWidth?: number
    padding?: { top?: number; bottom?: number; left?: number; right?: number }
  }
}

export interface TextOptions extends Omit<TextOptionsLight, 'align'> {
  color?: string
  size?: number
  align?: 'left' | 'center' | 'right'
}

type Transform = Parameters<jsPDF['text']>[4]

/** The characters are already in the right order, so the PDF writer must not change it. */
const keepOrder = { isInputVisual: true, isOutputVisual: true, isInputRtl: false, isOutputRtl: false }

const eachLine = (text: any, change: (line: string) => string): any =>
  Array.isArray(text) ? text.map(part => eachLine(part, change)) : typeof text === 'string' ? change(text) : text

/**
 * Draws one document. Positions are in points from the top left corner, and `y` is the baseline of a text. They are
 * given for left-to-right pages and are mirrored on right-to-left pages. Pictures and rectangles that are drawn
 * directly on `pdfDoc` are not mirrored.
 */
export const usePdfDocument = (pdfDoc: jsPDF, { defaults = {} }: PdfDocumentOptions = {}) => {
  const { pageHeight: fullPageHeight = 842, pageWidth: fullPageWidth = 595, padding = {} } = defaults
  const { top = 0, bottom = 0, left = 20, right = left } = padding
  const isRtlLayout = locale.value === 'ar'
  const pageEndX = fullPageWidth - right
  const pageWidth = pageEndX - left
  const pdfDocLastYPos = ref(0)
  const readingAlign = isRtlLayout ? 'right' : 'left'

  pdfDoc.internal.events.subscribe('preProcessText', (drawing: { text: unknown; options: object }) => {
    drawing.text = eachLine(drawing.text, line => visualOrder(line, isRtlLayout))
    drawing.options = { ...drawing.options, ...keepOrder }
  })

  const addText = (
    text: string | string[],
    x: number,
    y: number,
    { color = '#000', size = 12, align = readingAlign, ...options }: TextOptions = {},
    transform?: Transform,
  ) => {
    pdfDoc.setTextColor(color).setFontSize(size)
    pdfDoc.text(eachLine(text, drawable), isRtlLayout ? fullPageWidth - x : x, y, { ...options, align }, transform)
  }

  /** The lines of a text with this font size and width. */
  const wrap = (text: string, width: number, size = 12): string[] =>
    pdfDoc.splitTextToSize(drawable(text), width, { fontSize: size })

  const widthOf = (line: string, size: number) =>
    (pdfDoc.getStringUnitWidth(drawable(line)) * size) / pdfDoc.internal.scaleFactor

  const addTextBlock = (text: string, x: number, y: number, options: TextOptions = {}, transform?: Transform) => {
    const { maxWidth = pageWidth - left, size = 12, ...lineOptions } = options
    const lines = wrap(text, maxWidth, size)
    const height = size * lines.length * pdfDoc.getLineHeightFactor()
    if (y + height <= fullPageHeight) {
      addText(text, x, y, { ...options, maxWidth }, transform)
      pdfDocLastYPos.value = y + height
      return
    }
    const step = size + 1
    let base = y
    let count = 1
    for (const line of lines) {
      let baseline = base + step * count++
      if (baseline > fullPageHeight) {
        pdfDoc.addPage()
        base = top + 20
        baseline = base + 0.5 + step
        count = 2
      }
      addText(line, x, baseline, { ...lineOptions, size })
      pdfDocLastYPos.value = baseline
    }
  }

  const joinCell = (cell: any): any => {
    if (typeof cell === 'string') return drawable(cell)
    if (Array.isArray(cell)) return readingOrder(cell)
    return cell && typeof cell === 'object' && 'content' in cell
      ? { ...cell, content: eachLine((cell as CellDef).content, drawable) }
      : cell
  }
  const readingOrder = (cells: any[]): any[] => {
    const joined = cells.map(joinCell)
    return isRtlLayout ? joined.reverse() : joined
  }
  const rows = (given?: RowInput[]) => given?.map(row => (Array.isArray(row) ? readingOrder(row) : row) as RowInput)

  const addTable = (table: UserOptions) =>
    autoTable(pdfDoc, {
      ...table,
      head: rows(table.head),
      body: rows(table.body),
      foot: rows(table.foot),
      styles: { halign: readingAlign, ...table.styles },
      headStyles: { overflow: 'hidden', ...table.headStyles },
    })

  return {
    pdfDoc,
    fullPageHeight,
    fullPageWidth,
    pageStartX: left,
    pageEndX,
    pageStartY: top,
    pageEndY: fullPageHeight - bottom,
    pageWidth,
    isRtlLayout,
    pdfDocLastYPos,
    wrap,
    widthOf,
    addText,
    addTextBlock,
    addTable,
    tableLastPos: (): number => (pdfDoc as any).lastAutoTable.finalY,
    /**
     * Opens the document. A phone saves it among its documents. Returns false if the browser has blocked the window.
     */
    async exportOutput(name = 'pdf-render', done?: () => void) {
      const opened = await openFile(pdfDoc.output('blob'), `${name}.pdf`)
      done?.()
      return opened
    },
    clear() {
      pdfDocLastYPos.value = 0
    },
  }
}

export type PdfDocumentHelper = ReturnType<typeof usePdfDocument>

/** An empty A4 document with the font for all documents, and the functions for writing into it. */
export const newPdfDocument = (options?: PdfDocumentOptions) => {
  const pdfDoc = new jsPDF({
    orientation: 'portrait',
    unit: 'pt',
    format: 'a4',
    compress: true,
    putOnlyUsedFonts: true,
  })
  registerPdfFont(pdfDoc)
  return usePdfDocument(pdfDoc, options)
}
