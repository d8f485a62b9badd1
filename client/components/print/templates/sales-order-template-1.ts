/*
 * Draws a sales order with a colored bar across the top, followed by the shared header, the items,
 * the totals and the signature beside them. The colors of the bar, the table head and the total
 * row come from the same `primaryFill`.
 */
import { drawnTemplate, topBorder } from '../drawing'
import type { PrintDocumentData } from '../print-document'
import { signatureRoom, signBesideTotals } from './invoice-parts'
import {
  drawOrderHeader,
  drawOrderNotes,
  drawOrderTotals,
  lineNumber,
  orderColumns,
  orderNumber,
} from './sales-order-parts'

export const templateSetup = drawnTemplate<PrintDocumentData>(async ({ draw, writer, t, data }) => {
  const { pageStartY: top, fullPageWidth } = writer
  const { fillColor, textColor: color } = draw.primaryFill
  // Has to come first, as later drawing covers earlier drawing in a PDF. It starts at the edge of
  // the page, not at `top`.
  draw.fill(fillColor, 0, 0, fullPageWidth, 72)
  await draw.logo(data.logo, { x: 475, rtlX: 20, y: 0, width: 100 })
  // The name ends at 20 + 440 = 460, before the logo at 475.
  draw.put(data.companyName, 20, top + 30, { size: 20, color, maxWidth: 440, lines: 1 })
  draw.put(orderNumber(t('shared.sales_order'), data), 20, top + 50, { size: 16, color })
  drawOrderHeader(draw, t, data, top + 100)

  await draw.table([lineNumber, ...orderColumns(data)], data.items ?? [], {
    theme: 'plain',
    startY: draw.below(top + 230),
    styles: topBorder,
    headStyles: { ...draw.primaryFill, fontStyle: 'bold' },
  })
  // `beside` and the returned start must belong to the same signature that is drawn next.
  const start = drawOrderTotals(draw, t, data, {
    beside: signatureRoom(data.signature),
    fontSize: 12,
    totalStyles: { ...draw.primaryFill, fontSize: 14 },
  })
  await signBesideTotals(draw, writer, data.signature, start)
  drawOrderNotes(draw, data.notes)
})
