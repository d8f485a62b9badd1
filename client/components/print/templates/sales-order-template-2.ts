/*
 * Draws a sales order that can show its payment plan as a grid of small cells above the items. The
 * plan is split into rows of ten and added as its own table, and the items then follow it. Totals
 * and notes come last, without a signature.
 */
import dayjs from 'dayjs'
import type { CellDef } from 'jspdf-autotable'
import { formatMoney } from '@/core/format'
import { drawnTemplate, topBorder } from '../drawing'
import type { PrintDocumentData, ScheduledPayment } from '../print-document'
import {
  drawOrderHeader,
  drawOrderNotes,
  drawOrderTotals,
  lineNumber,
  orderColumns,
  orderNumber,
} from './sales-order-parts'

/**
 * Ten cells of 55.5 fill 555, which is an A4 page of 595 points less the margin of 20 on both
 * sides. Change the count and `cellWidth` together.
 */
const paymentsInRow = 10
const softHead = { fillColor: '#eff3f6', textColor: '#000', fontStyle: 'bold' } as const

/**
 * Each payment takes four lines: day, short month, year and amount. Completed payments get a
 * tinted background.
 */
const paymentCell = ({ pay_at, amount, completed_at }: ScheduledPayment): CellDef => ({
  content: [...dayjs(pay_at).format('DD|MMM|YYYY').split('|'), formatMoney(amount)].join('\n'),
  styles: { fillColor: completed_at ? '#e2fff0' : '#fff', lineColor: '#e1e1e3', lineWidth: 1 },
})

/**
 * With 23 payments there are 3 rows, and the last has 3 payments and 7 empty cells. An empty list
 * gives no rows.
 */
const paymentRows = (payments: ScheduledPayment[]) =>
  Array.from({ length: Math.ceil(payments.length / paymentsInRow) }, (_, row) => {
    const cells = payments.slice(row * paymentsInRow, (row + 1) * paymentsInRow).map(paymentCell)
    // Empty cells keep the payments of a short row at the side where reading begins.
    return [...cells, ...Array<string>(paymentsInRow - cells.length).fill('')]
  })

/** With the payment plan above the lines, and pictures next to them. */
export const templateSetup = drawnTemplate<PrintDocumentData>(async ({ draw, writer, t, data }) => {
  const { pageStartY: top, pdfDocLastYPos, tableLastPos, addTable } = writer
  draw.hairline('#f4f6f5', top + 100)
  draw.hairline('#f4f6f5', top + 135)
  await draw.logo(data.logo, { x: 475, rtlX: 20, y: 20, width: 100 })
  draw.put(orderNumber(t('shared.sales_order'), data), 20, top + 60, { size: 20 })
  drawOrderHeader(draw, t, data, top + 120)

  // Without payments the items start at a height derived from the header. With them `startY` stays
  // undefined, so the position after the plan is left to `draw.table`.
  const payments = data.extra?.payments ?? []
  if (payments.length) {
    addTable({
      theme: 'plain',
      tableWidth: 'wrap',
      startY: draw.below(top + 250),
      margin: { top: top + 20, left: 20, right: 20 },
      body: paymentRows(payments),
      styles: { font: 'Default', fontSize: 8, halign: 'center', cellPadding: 3, cellWidth: 55.5 },
    })
  }
  await draw.table(
    [lineNumber, { title: 'shared.code', text: ({ code }) => code }, ...orderColumns(data)],
    data.items ?? [],
    {
      theme: 'plain',
      startY: payments.length ? undefined : draw.below(top + 250),
      styles: topBorder,
      headStyles: softHead,
      bodyStyles: { valign: 'middle' },
      picture: ({ image }) => image,
    },
  )
  drawOrderTotals(draw, t, data)
  // The latest table is the totals at this point, so the notes are meant to start 30 below them.
  pdfDocLastYPos.value = tableLastPos() + 30
  drawOrderNotes(draw, data.notes)
})
