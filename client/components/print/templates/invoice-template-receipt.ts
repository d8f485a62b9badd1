/*
 * Draws a short receipt with the company, the client, a table of just names and amounts, and the
 * totals. It has no signature or remarks, so the height returned by `draw.totals` is not needed.
 */
import { drawnTemplate } from '../drawing'
import type { PrintDocumentData } from '../print-document'
import { totalRows, underlinedTotal } from './invoice-parts'

export const templateSetup = drawnTemplate<PrintDocumentData>(async ({ draw, writer, t, data, texts }) => {
  const { pageStartY: top } = writer
  draw.put(data.companyName, 300, top + 40, { size: 20, align: 'center', lines: 1 })
  draw.heading([
    [texts.title, top + 65],
    [texts.subtitle, top + 85],
    [data.date, top + 105],
  ])
  draw.put(t('shared.client_info'), 20, top + 130)
  draw.putLines(20, top + 145, [data.clientName, data.clientPhone])
  draw.put(data.clientAddress, 20, top + 175, { size: 10, maxWidth: 230 })

  await draw.table(
    [
      {
        title: 'invoices.item',
        // An item "Tea" with quantity 2 reads "Tea (2)". Only an undefined quantity drops the
        // brackets, so 0 is still printed.
        text: ({ name = '', qty }) => (qty === undefined ? name : `${name} (${qty})`),
        wraps: true,
      },
      { title: 'invoices.amount', text: ({ amount }) => amount },
    ],
    data.items ?? [],
    { startY: draw.below(top + 190), headStyles: draw.primaryFill },
  )
  const { discount, tax } = data
  // Replaces the document's own types, because `totalRows` hides a row only for 'no'. A discount
  // or tax that is empty thus loses its row, and 'flat_rate' merely stands for a row that is
  // shown.
  const applied = { discountType: discount ? 'flat_rate' : 'no', taxType: tax ? 'flat_rate' : 'no' } as const
  draw.totals(totalRows('invoices', t, { ...data, ...applied }, { totalStyles: underlinedTotal(draw) }))
})
