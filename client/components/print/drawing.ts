import type { CellHookData, Styles, UserOptions } from 'jspdf-autotable'
import { isolated, type t } from '@/core/i18n'
import { drawPicture, loadPicture } from './picture'
import type { PdfDocumentHelper, TextOptions } from './pdf-document'
import {
  localisedText,
  type DocumentStyle,
  type DocumentTexts,
  type LocalisedText,
  type TemplateSetup,
} from './print-document'
import { cellPadding, fitColumns } from './table-fit'

export interface Place extends TextOptions {
  /** The most lines of the text. If it needs more, it is made smaller. */
  lines?: number
}

export interface Column<Row> {
  /** A message key. */
  title: string
  text: (row: Row, index: number) => unknown
  /** False leaves out the column. */
  when?: boolean
  /** Long texts may have several lines. Figures and codes stay on one. */
  wraps?: boolean
  /** Aligned to the right, so that the digits of a column are below each other. */
  amount?: boolean
}

export interface TableOptions<Row> extends Omit<UserOptions, 'head' | 'body' | 'styles'> {
  styles?: Partial<Styles>
  /** The pictures of the rows. If a row has one, they get a separate column. */
  picture?: (row: Row) => string | null | undefined
}

export interface TotalRow {
  label: string
  value?: unknown
  when?: boolean
  styles?: Partial<Styles>
}

interface PicturePlace {
  x: number
  /** The left edge on a right-to-left page. */
  rtlX: number
  y: number
  height: number
  /** The greatest width. The default reaches to the page's margin. */
  width?: number
}

const lineHeight = 1.15
const totalWidth = 150
/** The free space at the bottom of a page. */
const foot = 20
const muted = '#667085'

const channel = (value: number) => (value <= 0.03928 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)

/** White or black, depending on which is easier to read on this color. */
const textColorOn = (color: string) => {
  const digits = color.replace('#', '')
  const [red, green, blue] = (digits.length < 6 ? [...digits].map(digit => digit + digit) : digits.match(/../g)!).map(
    part => channel(parseInt(part, 16) / 255),
  )
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue < 0.179 ? '#fff' : '#000'
}

export const topBorder: Partial<Styles> = { lineWidth: { top: 1, right: 0, bottom: 0, left: 0 }, lineColor: '#e1e1e3' }

/** The functions for drawing templates. Positions are those on a left-to-right page. */
const drawingOn = (writer: PdfDocumentHelper, translate: typeof t, primaryColor = '#000') => {
  const { pdfDoc, isRtlLayout, pageStartX, pageStartY, pageEndX, fullPageWidth, fullPageHeight, pdfDocLastYPos } =
    writer
  const margin = { top: pageStartY + 20, left: pageStartX, right: pageStartX }
  /** The same in both languages, so that the last digits are below each other. */
  const atEnd = { halign: 'right' } as const
  const onPrimary = textColorOn(primaryColor)
  const placed: { from: number; to: number; y: number; bottom: number }[] = []

  /** The height for something that belongs at `y`. It is lower if a long text above needs the space. */
  const freeFrom = (y: number, from: number, to: number, distance: number) => {
    const above = placed.filter(other => other.y < y && other.from < to && other.to > from)
    return Math.max(y, ...above.map(({ bottom }) => bottom + distance))
  }

  /** Draws a text at its place. If a long text above needs the space, it is moved down. */
  const put = (text: unknown, x: number, y: number, { lines: most = Infinity, ...options }: Place = {}) => {
    if (text === undefined || text === null || text === '') return
    const centred = options.align === 'center'
    const width = Math.min(options.maxWidth ?? Infinity, centred ? writer.pageWidth : pageEndX - x)
    let size = options.size ?? 12
    let lines = writer.wrap(String(text), width, size)
    while (lines.length > most && size > 6) lines = writer.wrap(String(text), width, --size)

    const reach = Math.max(...lines.map(line => writer.widthOf(line, size)))
    const from = centred ? x - reach / 2 : x
    const baseline = freeFrom(y, from, from + reach, size * 1.2)
    writer.addText(lines, x, baseline, { ...options, size, maxWidth: undefined })
    placed.push({ from, to: from + reach, y, bottom: baseline + (lines.length - 1) * size * lineHeight })
  }

  /** Draws each text on its own line, 15 points apart. A missing text leaves an empty line. */
  const putLines = (x: number, y: number, texts: unknown[], place: Place = {}) =>
    texts.forEach((text, index) => put(text, x, y + index * 15, { size: 10, ...place }))

  /** Draws a text below its label. */
  const putLabelled = (label: string, text: unknown, x: number, y: number, place: Place = {}) => {
    put(translate(label), x, y, { color: muted, ...place })
    put(text, x, y + 15, { ...place, size: 10 })
  }

  /** The height at which a table can begin: the given one, or lower if texts above need more space. */
  const below = (y: number) => Math.max(y, ...placed.map(({ bottom }) => bottom + 10))

  const fill = (color: string, x: number, y: number, width: number, height: number) => {
    pdfDoc.setDrawColor('#000').setFillColor(color).rect(x, y, width, height, 'F')
  }

  const hairline = (color: string, y: number) => fill(color, pageStartX, y, writer.pageWidth, 1)

  const picture = async (source: string | null | undefined, failure: string, { x, rtlX, y, ...room }: PicturePlace) => {
    const loaded = await loadPicture(pdfDoc, source, room.height, failure)
    const left = isRtlLayout ? rtlX : x
    if (loaded) drawPicture(pdfDoc, loaded, [left, y, room.width ?? pageEndX - left, room.height], failure)
  }

  const logo = (source: string | null | undefined, place: Omit<PicturePlace, 'height'>) =>
    picture(source, 'FAILED TO PRINT LOGO', { ...place, height: 72 })

  const qrCode = async (text: string | undefined, { x, rtlX, y: wanted }: Omit<PicturePlace, 'height'>) => {
    if (!text) return
    const y = freeFrom(wanted, x, x + 100, 4)
    placed.push({ from: x, to: x + 100, y, bottom: y + 85 })
    try {
      const { toDataURL } = await import('qrcode')
      const code = await toDataURL(text, { width: 400 })
      await picture(code, 'FAILED TO PRINT QR CODE', { x, rtlX, y, height: 100 })
    } catch (error) {
      console.error('FAILED TO PRINT QR CODE', error)
    }
  }

  /** Draws a colored bar over the whole width, with the company's name and logo. */
  const band = async (companyName: string | undefined, logoSource: string | null | undefined, y = 0) => {
    fill(primaryColor, 0, y, fullPageWidth, 72)
    put(companyName, 20, y + 40, { size: 20, color: onPrimary, maxWidth: 310, lines: 2 })
    await logo(logoSource, { x: 344, rtlX: 20, y, width: 205 })
  }

  const heading = (texts: [text: unknown, y: number][], x = 300, place: Place = { align: 'center' }) =>
    texts.forEach(([text, y], index) => put(text, x, y, { ...place, size: index ? 12 : 18 }))

  const fits = (height: number, y: number) => y + height <= fullPageHeight - foot

  /** Begins a new page if there is less space than this below `y`. Returns the height at which to continue. */
  const roomFor = (height: number, y: number) => {
    if (fits(height, y)) return y
    pdfDoc.addPage()
    return pageStartY + 20
  }

  const table = async <Row>(columns: Column<Row>[], rows: Row[], options: TableOptions<Row> = {}) => {
    const { picture: pictureOf, styles, ...rest } = options
    const shown = columns.filter(({ when }) => when !== false)
    const filled = shown.map(({ title, text, wraps, amount }) => ({
      head: translate(title),
      texts: rows.map((row, index) => String(text(row, index) ?? '')),
      wraps,
      aligned: amount ? atEnd : {},
    }))

    const failure = 'FAILED TO RENDER ITEM IMAGE'
    const withPictures = Boolean(pictureOf && rows.some(row => pictureOf(row)))
    const pictures = withPictures
      ? await Promise.all(rows.map(row => loadPicture(pdfDoc, pictureOf!(row), 40, failure)))
      : []
    const pictureCells = withPictures ? [{ content: '', styles: { cellWidth: 50, minCellHeight: 50 } }] : []
    const pictureColumn = isRtlLayout ? shown.length : 0
    const drawCellPicture = ({ section, column, row, cell }: CellHookData) => {
      const loaded = section === 'body' && column.index === pictureColumn && pictures[row.index]
      const left = cell.getTextPos().x - (isRtlLayout ? 40 : 0)
      if (loaded) drawPicture(pdfDoc, loaded, [left, cell.y + cell.height / 2 - 20, 40, 40], failure)
    }

    const { fontSize, widths } = fitColumns(writer, filled, writer.pageWidth - (withPictures ? 50 : 0))
    writer.addTable({
      margin,
      rowPageBreak: 'avoid',
      ...rest,
      head: [
        [...pictureCells.map(() => ''), ...filled.map(({ head, aligned }) => ({ content: head, styles: aligned }))],
      ],
      body: rows.map((_, row) => [
        ...pictureCells,
        ...filled.map(({ texts, aligned }, index) => ({
          content: texts[row],
          styles: { minCellWidth: widths[index], ...aligned },
        })),
      ]),
      styles: { font: 'Default', fontSize, cellPadding, ...styles },
      headStyles: { overflow: 'linebreak', valign: 'middle', ...rest.headStyles },
      ...(withPictures && { didDrawCell: drawCellPicture }),
    })
  }

  /**
   * Draws labels with their amounts below the last table, on the side where reading begins. All are on the same page,
   * together with the `beside` points of anything next to them. Returns the height at which they start.
   */
  const totals = (rows: TotalRow[], { beside = 0, styles = {} as Partial<Styles> } = {}) => {
    const shown = rows.filter(({ when }) => when !== false)
    const startY = roomFor(Math.max(beside, shown.length * 28), writer.tableLastPos() + 20)
    const farSide = fullPageWidth - pageStartX - 2 * totalWidth
    writer.addTable({
      theme: 'plain',
      tableWidth: 'wrap',
      // Allows the table to use all the space that `roomFor` has checked.
      margin: { ...margin, bottom: foot, [isRtlLayout ? 'left' : 'right']: farSide },
      startY,
      body: shown.map(({ label, value, styles: own }) =>
        [label, String(value ?? '')].map((content, index) => ({
          content,
          styles: { cellWidth: totalWidth, ...(index ? atEnd : {}), ...own },
        })),
      ),
      styles: { font: 'Default', fontStyle: 'bold', fontSize: 14, textColor: '#000', ...styles },
    })
    return startY
  }

  const signature = (source: string | null | undefined, place: Omit<PicturePlace, 'height'>) =>
    picture(source, 'FAILED TO PRINT SIGNATURE', { ...place, height: 125 })

  /** Draws a text below its heading. It is split between two pages only if it needs more than half a page. */
  const headed = (title: string, text: string, { gap = 0, size = 10, distance = 5 } = {}) => {
    if (!text) return
    const lines = writer.wrap(text, writer.pageWidth - pageStartX, 10).length
    // Down to the last line of text, which may be slightly lower than the end of a table.
    const height = distance + lines * 10 * lineHeight - 10
    const y = pdfDocLastYPos.value + gap
    writer.addTextBlock(translate(title), 20, height < fullPageHeight / 2 ? roomFor(height, y) : y, { size })
    writer.addTextBlock(text, 20, pdfDocLastYPos.value + distance, { size: 10 })
  }

  /** Draws a heading with its text, if there is a text in the language of the document. */
  const remark = (title: string, given: LocalisedText | undefined, gap = 0) =>
    headed(title, localisedText(given, isRtlLayout ? 'ar' : 'en'), { gap })

  /** Later pages show at the bottom to which document they belong, in case they get separated. */
  const numberLaterPages = (document: string) => {
    const pages = pdfDoc.getNumberOfPages()
    for (let page = 2; page <= pages; page++) {
      pdfDoc.setPage(page)
      const text = `${document} - ${translate('shared.page_x_of_y', { page, pages })}`
      writer.addText(text, fullPageWidth / 2, fullPageHeight - 8, { size: 8, color: muted, align: 'center' })
    }
  }

  const primaryFill = { fillColor: primaryColor, textColor: onPrimary }

  return {
    put,
    putLines,
    putLabelled,
    heading,
    below,
    fill,
    hairline,
    band,
    logo,
    qrCode,
    signature,
    table,
    totals,
    headed,
    remark,
    fits,
    roomFor,
    numberLaterPages,
    primaryFill,
  }
}

export type Drawing = ReturnType<typeof drawingOn>

interface TemplateParts<Data> {
  draw: Drawing
  writer: PdfDocumentHelper
  t: typeof t
  data: Data
  texts: DocumentTexts
  style: DocumentStyle
}

export const drawnTemplate =
  <Data>(drawDocument: (parts: TemplateParts<Data>) => void | Promise<void>): TemplateSetup<Data> =>
  (writer, translate, data, texts = {}, style = {}) => ({
    async setupDocument() {
      const color = /^#([\da-f]{3}){1,2}$/i.test(style.primaryColor ?? '') ? style.primaryColor : undefined
      const draw = drawingOn(writer, translate, color)
      await drawDocument({ draw, writer, t: translate, data, texts, style })
      const { id } = data as { id?: unknown }
      if (id) draw.numberLaterPages(`${translate('invoices.inv_no')} ${isolated(id)}`)
    },
  })
