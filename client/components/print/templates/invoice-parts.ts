/*
 * Supplies the pieces that several document layouts share: the blocks of the two parties, the
 * columns of the items, the rows of the totals and the signature beside them. The last steps form
 * a chain. `signatureRoom` tells `draw.totals` how much height to keep, the start that
 * `draw.totals` returns goes to `signBesideTotals`, and that moves the writer's shared position so
 * that terms and notes follow below both.
 */
import type { t } from '@/core/i18n'
import type { Column, Drawing, TotalRow } from '../drawing'
import type { PdfDocumentHelper } from '../pdf-document'
import type { PrintDocumentData, PrintDocumentItem } from '../print-document'

/** The message namespace for a document's headings and columns. */
type Namespace = 'invoices' | 'pms' | 'crm'

/**
 * The heights are fixed, so a layout has to keep its own header above 170. Issuer lines may be 310
 * wide and thus end at 330, before the second column at 350. Both headings depend on the
 * document's date, not on the names below them.
 */
export const drawParties = (
  draw: Drawing,
  translate: typeof t,
  data: PrintDocumentData,
  [from, to]: readonly [string, string] = ['invoices.from_header', 'invoices.to_header'],
) => {
  const { issuerName, issuerEmail, issuerPhone, issuerAddress, vatNo, clientAddress } = data
  // The label exists only together with a number.
  const taxLabel = vatNo && translate('shared.tax_no')
  draw.put(data.date && translate(from), 20, 170)
  draw.put(data.date && translate(to), 350, 170)
  draw.putLines(20, 185, [issuerName, issuerEmail, issuerPhone, issuerAddress, taxLabel, vatNo], { maxWidth: 310 })
  draw.putLines(350, 185, [data.clientName, data.clientPhone, data.clientEmail, data.clientTaxNumber, clientAddress])
}

/**
 * False for 'no' and also for a missing type, whereas `totalRows` still shows the discount row
 * when the type is missing.
 */
export const hasDiscountValue = ({ discountType }: PrintDocumentData) =>
  discountType === 'percentage' || discountType === 'flat_rate'

/**
 * Tax columns need a percentage tax. A percentage discount gives a ratio and a value column, a
 * flat one gives the value column alone. The hide flags only remove columns and cannot force one
 * to appear.
 */
export const lineColumns = (
  namespace: Namespace,
  data: PrintDocumentData,
  { hideItemTax, hideItemDiscount, hideItemUnit }: NonNullable<PrintDocumentData['extra']> = {},
): Column<PrintDocumentItem>[] => {
  const withTax = data.taxType === 'percentage' && !hideItemTax
  const withRatio = data.discountType === 'percentage' && !hideItemDiscount
  // One item with a description is enough to show the column for the whole table.
  const described = Boolean(data.items?.some(({ description }) => description))
  return [
    { title: '#', text: (_, index) => index + 1 },
    { title: `${namespace}.item`, text: ({ name }) => name, wraps: true },
    { title: `${namespace}.description`, text: ({ description }) => description, wraps: true, when: described },
    { title: `${namespace}.qty`, text: ({ qty, unit }) => (unit && !hideItemUnit ? `${qty ?? ''} ${unit}` : qty) },
    { title: `${namespace}.price`, text: ({ price }) => price, amount: true },
    { title: `${namespace}.amount`, text: ({ amount }) => amount, amount: true },
    { title: `${namespace}.tax_ratio`, text: ({ taxRatio }) => taxRatio, amount: true, when: withTax },
    { title: `${namespace}.tax_value`, text: ({ taxAmount }) => taxAmount, amount: true, when: withTax },
    { title: `${namespace}.discount_ratio`, text: ({ discountRatio }) => discountRatio, amount: true, when: withRatio },
    {
      title: `${namespace}.discount_value`,
      text: ({ discountAmount }) => discountAmount,
      amount: true,
      when: hasDiscountValue(data) && !hideItemDiscount,
    },
  ]
}

/** If the type of tax or discount is missing, its row is shown. */
export const totalRows = (
  namespace: Namespace,
  translate: typeof t,
  { subtotal, discountType, discountValue, discount, taxType, tax, total, extra }: PrintDocumentData,
  { showRate = false, totalStyles = {} as TotalRow['styles'] } = {},
): TotalRow[] => {
  // With `showRate`, a percentage discount of 10 adds " (10%)" to the label. Flat discounts and an
  // empty value add nothing.
  const rate = showRate && discountType === 'percentage' && discountValue ? ` (${discountValue}%)` : ''
  const reduction = { label: translate(`${namespace}.discount`) + rate, value: discount, when: discountType !== 'no' }
  const sum = { label: translate(`${namespace}.sub_total`), value: subtotal }
  // If the subtotal is after the discount, it is shown below the discount.
  const itemsTotal = extra?.itemsTotal
  // With an items total of 100, a discount of 10 and a subtotal of 90, the rows read 100, 10, 90.
  // Without an items total the subtotal comes first. Adjustments sit between tax and total in both
  // cases.
  return [
    ...(itemsTotal
      ? [{ label: translate(`${namespace}.items_total`), value: itemsTotal }, reduction, sum]
      : [sum, reduction]),
    { label: translate(`${namespace}.tax`), value: tax, when: taxType !== 'no' },
    ...(extra?.adjustments ?? []),
    { label: translate(`${namespace}.total`), value: total, styles: totalStyles },
  ]
}

/** Highlights the last row of the totals. */
export const underlinedTotal = ({ primaryFill }: Drawing): TotalRow['styles'] => ({
  ...primaryFill,
  lineWidth: { top: 0, right: 0, bottom: 2, left: 0 },
  lineColor: '#27625a',
})

/** Draws the signature next to the totals. Returns the height below both. */
export const signBesideTotals = async (
  draw: Drawing,
  { tableLastPos, pdfDocLastYPos }: PdfDocumentHelper,
  signature: string | null | undefined,
  totalsStart: number,
) => {
  await draw.signature(signature, { x: 350, rtlX: 20, y: totalsStart, width: 205 })
  // The taller side decides. If the totals start at 400 and end at 480, the signature wins with
  // 535 over 510. Without a signature the position is 510.
  pdfDocLastYPos.value = Math.max(tableLastPos() + 30, signature ? totalsStart + 135 : 0)
}

/**
 * Height that the totals must leave free beside them. `signBesideTotals` moves on by 135, which is
 * 10 more than this.
 */
export const signatureRoom = (signature?: string | null) => (signature ? 125 : 0)
