/*
 * Builds the plain layout for two kinds of documents, chosen by the message namespace. The
 * namespace decides the texts, the headings of the parties, the columns and whether a count of
 * items closes the totals. A signature is either a picture beside the totals or a typed text below
 * the notes, and the choice is made first because it affects the room kept beside the totals.
 */
import { drawnTemplate, type TotalRow } from '../drawing'
import type { PrintDocumentData } from '../print-document'
import { drawParties, lineColumns, signatureRoom, signBesideTotals, totalRows } from './invoice-parts'

const partyHeaders = {
  invoices: ['invoices.from_header', 'invoices.to_header'],
  pms: ['pms.from_header', 'shared.supplier'],
} as const

/**
 * Quantities 0.1 and 0.2 become 100 and 200, and 300 / 1000 gives 0.3. A missing quantity counts
 * as 0.
 */
const quantityOf = ({ items = [] }: PrintDocumentData) =>
  // Adds whole thousandths, because quantities have up to three decimals and sums of fractions are not exact.
  items.reduce((sum, { qty }) => sum + Math.round(Number(qty ?? 0) * 1000), 0) / 1000

/** For sales invoices, and for purchase documents with their number of items. */
export const plainInvoice = (namespace: 'invoices' | 'pms') =>
  drawnTemplate<PrintDocumentData>(async ({ draw, writer, t, data, texts }) => {
    const purchase = namespace === 'pms'
    // For purchases this replaces the document's own flags, so its `hideItemTax` and
    // `hideItemDiscount` do not affect the columns. `totalRows` still reads the extras from
    // `data`.
    const extra = purchase ? { hideItemUnit: true } : data.extra
    const typedSignature = data.extra?.signature_text
    // A typed signature takes precedence over the picture, so no room is kept for one.
    const signature = typedSignature ? undefined : data.signature

    // With a logo the heading ends at 20 + 290 = 310, just before the logo at 320.
    draw.heading(
      [
        [texts.title, 100],
        [texts.subtitle, 120],
        [data.date, 140],
      ],
      20,
      { maxWidth: data.chosenLogo ? 290 : 430 },
    )
    await draw.logo(data.chosenLogo, { x: 320, rtlX: 155, y: writer.pageStartY + 8, width: 120 })
    // Drawn before the texts, because they may reach into its white margin.
    await draw.qrCode(data.qrcode, { x: 460, rtlX: 20, y: writer.pageStartY })
    drawParties(draw, t, data, partyHeaders[namespace])

    await draw.table(lineColumns(namespace, data, extra), data.items ?? [], {
      startY: draw.below(270),
      headStyles: draw.primaryFill,
    })
    const itemsCount: TotalRow = { label: t('shared.items_count'), value: quantityOf(data), when: purchase }
    const rows = totalRows(namespace, t, data, { totalStyles: draw.primaryFill })
    const start = draw.totals([...rows, itemsCount], { beside: signatureRoom(signature) })

    await signBesideTotals(draw, writer, signature, start)
    draw.remark(`${namespace}.terms`, data.terms, typedSignature ? 10 : 0)
    draw.remark(`${namespace}.notes`, data.notes, 10)
    // Comes last, because it is placed 20 below whatever was drawn before it.
    if (typedSignature) writer.addTextBlock(typedSignature, 20, writer.pdfDocLastYPos.value + 20, { size: 10 })
  })
