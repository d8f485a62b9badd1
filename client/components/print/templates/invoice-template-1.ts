/*
 * Draws an invoice from top to bottom: band, heading, parties, items, totals with the signature,
 * then terms and notes. The order matters because the start of the table and the remarks depend on
 * what has been drawn before them.
 */
import { drawnTemplate } from '../drawing'
import type { PrintDocumentData } from '../print-document'
import { drawParties, lineColumns, signatureRoom, signBesideTotals, totalRows, underlinedTotal } from './invoice-parts'

/** With a bar in the company's color that contains its name and logo. */
export const templateSetup = drawnTemplate<PrintDocumentData>(async ({ draw, writer, t, data, texts }) => {
  await draw.band(data.companyName, data.logo)
  draw.heading([
    [texts.title, 100],
    [texts.subtitle, 120],
    [data.date, 140],
  ])
  drawParties(draw, t, data)

  await draw.table(lineColumns('invoices', data, data.extra), data.items ?? [], {
    startY: draw.below(270),
    headStyles: draw.primaryFill,
  })
  // Here the discount label also carries its percentage, if there is one.
  const rows = totalRows('invoices', t, data, { showRate: true, totalStyles: underlinedTotal(draw) })
  const start = draw.totals(rows, { beside: signatureRoom(data.signature) })
  await signBesideTotals(draw, writer, data.signature, start)
  draw.remark('invoices.terms', data.terms)
  draw.remark('invoices.notes', data.notes, 10)
})
