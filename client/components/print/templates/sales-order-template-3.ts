/*
 * Draws an invoice whose header grows with its content, unlike layouts with fixed heights. Each
 * text moves the shared `pdfDocLastYPos`, and the next one is placed relative to it, so the calls
 * must stay in reading order. The totals are plain lines in the same manner and not a table, with
 * the signature beside them.
 */
import { formatDate } from '@/core/format'
import { drawnTemplate } from '../drawing'
import type { TextOptions } from '../pdf-document'
import type { PrintDocumentData } from '../print-document'
import { collectionLines, lineNumber, orderColumns, orderNumber } from './sales-order-parts'

/** A plain invoice with a header that is as long as its content. */
export const templateSetup = drawnTemplate<PrintDocumentData>(async ({ draw, writer, t, data }) => {
  const { pageStartY: top, pageStartX, pageEndX, pageWidth, pdfDocLastYPos, isRtlLayout, tableLastPos } = writer
  const { extra = {}, date } = data
  // Without a value the result is empty too, so `block` skips the line with its label.
  const labelled = (label: string, value?: string) => value && `${t(label)}: ${value}`
  // A skipped text also takes no gap, which lets the header shrink.
  const block = (text: string | undefined, gap: number, options: TextOptions = { size: 10 }) => {
    if (text) writer.addTextBlock(text, 20, pdfDocLastYPos.value + gap, options)
  }
  // The title is drawn even if all its texts are missing, so a caller has to check first when the
  // whole section is optional.
  const section = (title: string, texts: (string | undefined)[]) => {
    block(`${t(title)}:`, 15, { size: 12 })
    texts.forEach(text => block(text, 5, { size: 10, maxWidth: 280 }))
  }

  draw.hairline('#c5c5c5', top + 125)
  await draw.logo(data.logo, { x: 475, rtlX: 20, y: 0, width: 100 })
  // With a logo, the centred name reaches at most 170 to each side of the middle, which leaves the
  // corner to the logo.
  const nameWidth = data.logo ? 340 : pageWidth
  draw.put(data.companyName, pageStartX + pageWidth / 2, top + 60, {
    size: 56,
    align: 'center',
    maxWidth: nameWidth,
    lines: 1,
  })
  // The alignment is switched by hand here, because `addText` is called directly at `pageEndX`.
  const farEdge = { align: isRtlLayout ? 'left' : 'right' } as const
  writer.addText(orderNumber(t('shared.invoice'), data), pageEndX, top + 100, { size: 16, ...farEdge })
  writer.addText(labelled('shared.date', date) ?? '', pageEndX, top + 116, { size: 10, ...farEdge })

  pdfDocLastYPos.value = top + 135
  section('shared.from', [
    data.issuerName,
    data.issuerGovernorate,
    data.issuerCity,
    labelled('shared.phone', data.issuerPhone),
    labelled('shared.email', data.issuerEmail),
  ])
  section('shared.sales_invoiced_to', [
    data.clientName,
    extra.customerArea,
    data.clientAddress,
    labelled('shared.phone', data.clientPhone),
    labelled('shared.email', data.clientEmail),
  ])
  // Finds the latest due date. `map` creates a new array, so sorting does not change the order of
  // `extra.payments`. An empty list gives undefined, and the section is left out.
  const lastPayment = extra.payments
    ?.map(({ pay_at }) => pay_at)
    .sort((a, b) => Date.parse(a) - Date.parse(b))
    .at(-1)
  if (lastPayment) section('shared.payment_date', [formatDate(lastPayment)])

  await draw.table([lineNumber, ...orderColumns(data)], data.items ?? [], {
    theme: 'plain',
    startY: pdfDocLastYPos.value + 15,
    headStyles: { textColor: '#000', fontStyle: 'bold' },
  })

  const { adjustments = [] } = extra
  // Reserves the height for the closing block before its line is drawn, so that line and figures
  // stay together. Without a signature, two adjustments need 100 + 17 * 2 = 134.
  const end = draw.roomFor(data.signature ? 155 : 100 + 17 * adjustments.length, tableLastPos() + 15)
  draw.hairline('#c5c5c5', end)
  // Signature and figures both start at this height, at 350 and at 20.
  pdfDocLastYPos.value = end + 15
  await draw.signature(data.signature, { x: 350, rtlX: 20, y: pdfDocLastYPos.value, width: 205 })
  // As in `totalRows`, only 'no' removes discount or tax. Entries without a value are undefined
  // and are skipped by `block`.
  const figures = [
    labelled('crm.sub_total', data.subtotal),
    data.discountType === 'no' ? undefined : labelled('crm.discount', data.discount),
    data.taxType === 'no' ? undefined : labelled('crm.tax', data.tax),
    ...adjustments.map(({ label, value }) => `${label}: ${value}`),
    labelled('crm.total', data.total),
    ...collectionLines(t, data),
  ]
  figures.forEach(text => block(text, 5))
})
