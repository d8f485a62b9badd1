/*
 * Draws an invoice whose header is a grid of fixed places, all measured from the top of the page's
 * content. Logo, title, number, date and issuer share the upper part, and the customer's labelled
 * details share the lower part with the QR code. The items start below that grid, and totals,
 * signature and remarks follow one another from there.
 */
import { drawnTemplate } from '../drawing'
import type { PrintDocumentData } from '../print-document'
import { lineColumns, signatureRoom, signBesideTotals, totalRows, underlinedTotal } from './invoice-parts'

/** The issuer is next to the logo, the customer's details are below their labels, and there is a QR code. */
export const templateSetup = drawnTemplate<PrintDocumentData>(async ({ draw, writer, t, data }) => {
  const { pageStartY: top } = writer
  // 20 + 100 + 475 is 595, the width of an A4 page in points, so `rtlX` is the mirror image of
  // `x`.
  await draw.logo(data.logo, { x: 20, rtlX: 475, y: top + 20, width: 100 })
  draw.put(data.type && t(`invoices.${data.type}_preview_title`), 285, top + 40, {
    size: 20,
    align: 'center',
    maxWidth: 260,
    lines: 1,
  })
  for (const [label, text, x] of [
    ['invoices.inv_no', data.id, 240],
    ['shared.date', data.date, 350],
  ] as const) {
    // Skips the label too, so no label stands without its value.
    if (!text) continue
    draw.put(t(label), x, top + 70, { size: 14, align: 'center' })
    draw.put(text, x, top + 90, { align: 'center' })
  }
  const { issuerEmail, issuerPhone, issuerAddress, vatNo } = data
  draw.put(data.issuerName, 420, top + 40, { size: 14 })
  draw.putLines(420, top + 70, [issuerEmail, issuerPhone, issuerAddress, vatNo && t('shared.tax_no'), vatNo])

  draw.put(data.date && t('invoices.to_header'), 20, top + 170)
  // The widths keep neighbours apart: the name ends at 160 before the phone number at 170, that
  // ends at 310 before the email at 320, and the email and the long rows end at 455 before the QR
  // code at 460.
  for (const [label, text, x, y, room] of [
    ['shared.name', data.clientName, 20, 185, { maxWidth: 140 }],
    ['shared.phone_number', data.clientPhone, 170, 185, { maxWidth: 140, lines: 1 }],
    ['shared.email', data.clientEmail, 320, 185, { maxWidth: 135, lines: 1 }],
    ['shared.tax_record_number', data.clientTaxNumber, 20, 220, { maxWidth: 435 }],
    ['shared.address', data.clientAddress, 20, 250, { maxWidth: 435 }],
  ] as const) {
    if (text) draw.putLabelled(label, text, x, top + y, { size: 10, ...room })
  }
  await draw.qrCode(data.qrcode, { x: 460, rtlX: 20, y: top + 150 })

  await draw.table(lineColumns('invoices', data, data.extra), data.items ?? [], {
    startY: draw.below(top + 285),
    headStyles: draw.primaryFill,
  })
  const rows = totalRows('invoices', t, data, { totalStyles: underlinedTotal(draw) })
  const start = draw.totals(rows, { beside: signatureRoom(data.signature) })
  await signBesideTotals(draw, writer, data.signature, start)
  draw.remark('invoices.terms', data.terms)
  draw.remark('invoices.notes', data.notes, 10)
})
