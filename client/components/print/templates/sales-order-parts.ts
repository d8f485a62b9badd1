/*
 * Supplies the parts from which the sales order layouts are put together: number, header, columns,
 * totals and notes. The functions either return plain texts and columns, which a layout can
 * combine freely, or draw directly with the `Drawing` they are given. They keep no state of their
 * own, though the optional columns depend on settings in the browser's local storage.
 */
import { modelClass } from '@contract/models'
import { receivedAt } from '@/components/print-html/sales-orders/sales-order'
import type { t } from '@/core/i18n'
import { topBorder, type Column, type Drawing, type TotalRow } from '../drawing'
import type { PrintDocumentData, PrintDocumentItem } from '../print-document'
import { hasDiscountValue, totalRows } from './invoice-parts'

/**
 * Without an id the result ends with a bare "#".
 */
export const orderNumber = (label: string, { id }: PrintDocumentData) => `${label} #${id ?? ''}`

/**
 * Private amounts appear only with `showPrivate`. The empty list otherwise lets callers spread the
 * result without a check. A missing amount leaves just its label.
 */
export const collectionLines = (translate: typeof t, { extra = {} }: PrintDocumentData) =>
  extra.showPrivate
    ? [
        `${translate('shared.collection')}: ${extra.collection ?? ''}`,
        `${translate('shared.due_amount')}: ${extra.collection_due ?? ''}`,
      ]
    : []

export const drawOrderHeader = (draw: Drawing, translate: typeof t, data: PrintDocumentData, top: number) => {
  const { date, clientName, clientPhone, clientAddress, extra = {} } = data
  // `saleable` can belong to several kinds of records, so it is used as a track only if the type
  // says so.
  const track = extra.saleableType === modelClass.orderTrack ? extra.saleable : undefined
  draw.put(date && `${translate('shared.date')}: ${date}`, 20, top, { size: 10 })
  draw.put(date && `${translate('shared.sales_invoiced_to')}:`, 20, top + 40, { size: 10 })
  // Lines of the client end at 20 + 280 = 300 and stay clear of the second column at 320.
  draw.putLines(20, top + 55, [clientName, clientPhone, extra.customerArea, clientAddress], { maxWidth: 280 })
  draw.putLines(320, top + 55, [track?.id, receivedAt(track), ...collectionLines(translate, data)])
}

/**
 * Needs the exact text 'true'. The one setting for 'unit' controls both the capacity and the
 * amount column.
 */
const shows = (columns: string) => localStorage.getItem(`sales_order_show_item_${columns}`) === 'true'

/**
 * The line number is not included, so that a layout can put other columns, such as the code,
 * between it and the name.
 */
export const orderColumns = (data: PrintDocumentData): Column<PrintDocumentItem>[] => {
  const { hideItemDiscount, hideItemTax } = data.extra ?? {}
  return [
    { title: 'shared.item', text: ({ name }) => name, wraps: true },
    { title: 'crm.description', text: ({ description }) => description, wraps: true, when: shows('description') },
    { title: 'shared.price', text: ({ price }) => price, amount: true },
    { title: 'shared.unit_capacity', text: ({ extra }) => extra?.unit_capacity, when: shows('unit') },
    { title: 'shared.unit_amount', text: ({ extra }) => extra?.unit_amount, when: shows('unit') },
    { title: 'shared.quantity', text: ({ qty }) => qty },
    { title: 'shared.total', text: ({ amount }) => amount, amount: true },
    {
      title: 'shared.discount',
      text: ({ discountAmount }) => discountAmount,
      amount: true,
      when: hasDiscountValue(data) && !hideItemDiscount,
    },
    {
      title: 'shared.tax',
      text: ({ taxAmount }) => taxAmount,
      amount: true,
      when: data.taxType === 'percentage' && !hideItemTax,
    },
  ]
}

export const lineNumber: Column<PrintDocumentItem> = { title: '#', text: (_, index) => index + 1 }

/**
 * Passes on the result of `draw.totals`, which a layout with a signature needs as its starting
 * height. The discount label includes the percentage.
 */
export const drawOrderTotals = (
  draw: Drawing,
  translate: typeof t,
  data: PrintDocumentData,
  { beside = 0, fontSize = 10, totalStyles = {} as TotalRow['styles'] } = {},
) =>
  draw.totals(totalRows('crm', translate, data, { showRate: true, totalStyles }), {
    beside,
    styles: { fillColor: '#f8f8f8', fontSize, ...topBorder },
  })

/** Notes in two languages are from other documents and are left out. */
export const drawOrderNotes = (draw: Drawing, notes: unknown) => {
  // Anything but a string is skipped, which covers missing notes as well.
  if (typeof notes === 'string') draw.headed('crm.notes', notes, { size: 12, distance: 2 })
}
