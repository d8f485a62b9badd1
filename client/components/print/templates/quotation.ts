/*
 * Builds quotation layouts that differ in header height, gaps, signature place and band. The two
 * parties are drawn as borderless tables side by side, and the items start below the longer one.
 * Totals and remarks follow, and the signature comes last because its place depends on the page
 * they end on. Several optional columns are switched on by settings in the browser's local
 * storage.
 */
import { drawnTemplate, type Column } from '../drawing'
import type { PrintDocumentData, PrintDocumentItem } from '../print-document'
import { hasDiscountValue } from './invoice-parts'

interface Layout {
  withBand?: boolean
  /** How far the heading is below the top of the page. */
  header: number
  /**
   * Added to the end of the longer party block to give the start of the items.
   */
  itemsGap: number
  /** The message namespace for the columns of units. */
  unitColumns: 'shared' | 'crm'
  /**
   * Used when the signature is below the remarks. Beside the totals it is at 350 in every layout.
   */
  signatureX: number
}

/**
 * Only the stored text 'true' shows a column, so a setting that was not saved yet hides it.
 */
const shows = (column: string) => localStorage.getItem(`crm_customer_quotation_show_item_${column}`) === 'true'

const columnsOf = (data: PrintDocumentData, unitColumns: string): Column<PrintDocumentItem>[] => {
  // Tax and discount columns must be requested with `true` here, unlike in `lineColumns`, where
  // they show unless a flag hides them.
  const { showItemTax, showItemDiscount } = data.extra ?? {}
  const withDiscount = showItemDiscount === true
  return [
    { title: '#', text: (_, index) => index + 1 },
    { title: 'crm.item', text: ({ name }) => name, wraps: true },
    { title: 'crm.description', text: ({ description }) => description, wraps: true, when: shows('description') },
    { title: 'crm.code', text: ({ code }) => code, when: shows('code') },
    { title: `${unitColumns}.unit_capacity`, text: ({ extra }) => extra?.unit_capacity, when: shows('unit') },
    { title: `${unitColumns}.unit_amount`, text: ({ extra }) => extra?.unit_amount, when: shows('unit') },
    { title: 'crm.qty', text: ({ qty }) => qty },
    { title: 'crm.price', text: ({ price }) => price, amount: true },
    { title: 'crm.inv_item_total', text: ({ itemTotal }) => itemTotal, amount: true },
    {
      title: 'crm.tax_value',
      text: ({ taxAmount }) => taxAmount,
      amount: true,
      when: data.taxType === 'percentage' && showItemTax === true,
    },
    {
      title: 'crm.discount_ratio',
      text: ({ discountRatio }) => discountRatio,
      amount: true,
      when: data.discountType === 'percentage' && withDiscount,
    },
    {
      title: 'crm.discount_value',
      text: ({ discountAmount }) => discountAmount,
      amount: true,
      when: hasDiscountValue(data) && withDiscount,
    },
  ]
}

export const quotation = ({ withBand, header, itemsGap, unitColumns, signatureX }: Layout) =>
  drawnTemplate<PrintDocumentData>(async ({ draw, writer, t, data, texts }) => {
    const { pageStartY, pageWidth, pdfDocLastYPos, isRtlLayout, tableLastPos } = writer
    const top = pageStartY + header
    // Gives label and number as a pair, or an empty list that adds nothing when it is spread into
    // the lines of a party.
    const taxed = (number?: string) => (number ? [t('shared.tax_no'), number] : [])

    if (withBand) await draw.band(data.companyName, data.logo, pageStartY)
    draw.heading([
      [texts.title, top + 20],
      [texts.subtitle, top + 40],
      [data.date, top + 60],
    ])

    const half = pageWidth / 2
    // Draws one party and returns the height where it ends. Without values no table is added, and
    // `tableLastPos()` would then tell the end of some other table, hence the fixed `top + 95`.
    const party = (title: string, x: number, values: unknown[], margin: { left: number; right: number }) => {
      draw.put(t(title), x, top + 90)
      if (!values.some(Boolean)) return top + 95
      writer.addTable({
        theme: 'plain',
        startY: top + 95,
        margin,
        body: values.filter(Boolean).map(value => [String(value)]),
        styles: { font: 'Default', valign: 'middle', cellPadding: { top: 1, bottom: 1 } },
      })
      // Has to be read before the next table is added, since it tells the end of the latest one.
      return tableLastPos()
    }
    const [near, far] = [
      { left: 20, right: half + 20 },
      { left: half + 40, right: 20 },
    ]
    // `addTable` gets its margins by side, so they are swapped for right-to-left pages. The `x` of
    // the headings is passed unchanged in both directions.
    const mirrored = ({ left, right }: typeof near) => (isRtlLayout ? { left: right, right: left } : { left, right })
    const { issuerName, issuerEmail, issuerPhone, issuerAddress, vatNo, clientName, clientContactName } = data
    const issuer = [issuerName, issuerEmail, issuerPhone, issuerAddress, ...taxed(vatNo)]
    const { clientPhone, clientEmail, clientAddress, extra = {} } = data
    const client = [clientName, clientContactName, clientPhone, clientEmail, clientAddress, ...taxed(extra.clientVatNo)]
    // If the issuer ends at 210 and the client at 180, the items start at 210 plus `itemsGap`.
    // Both blocks start at the same height, so the order of the calls affects only what
    // `tableLastPos()` reports afterwards.
    const partiesEnd = Math.max(
      party('crm.from_header', 20, issuer, mirrored(near)),
      party('crm.to_header', half + 40, client, mirrored(far)),
    )

    await draw.table(columnsOf(data, unitColumns), data.items ?? [], {
      startY: partiesEnd + itemsGap,
      headStyles: draw.primaryFill,
      bodyStyles: { valign: 'middle' },
      picture: ({ image }) => image,
    })
    // A function rather than a value, because the count has to be taken again after the remarks.
    const pages = () => writer.pdfDoc.getNumberOfPages()
    // Stays undefined when the totals are hidden, which rules out placing the signature beside
    // them.
    let besideTotals: { y: number; page: number } | undefined
    if (!extra.hideTotals) {
      // The items total is shown only if it differs from the subtotal, as otherwise two rows would
      // tell the same figure.
      const { itemsTotal } = extra
      const y = draw.totals([
        { label: t('crm.items_total'), value: itemsTotal, when: data.subtotal !== itemsTotal },
        { label: t('crm.discount'), value: data.discount, when: data.discountType !== 'no' },
        { label: t('crm.sub_total'), value: data.subtotal },
        { label: t('crm.tax'), value: data.tax, when: data.taxType !== 'no' },
        ...(extra.adjustments ?? []),
        { label: t('crm.total'), value: data.total, styles: draw.primaryFill },
      ])
      // The page count is kept with the height, since `y` is only meaningful while no further page
      // has been added.
      besideTotals = { y, page: pages() }
    }

    // The latest table is the totals, or the items if the totals are hidden.
    pdfDocLastYPos.value = tableLastPos() + 30
    draw.remark('crm.terms', data.terms)
    draw.remark('crm.notes', data.notes, 20)
    if (!data.signature) return
    // A signature needs 125 of height from here. If that does not fit and the remarks added no
    // page, it goes beside the totals. In the other cases `draw.roomFor` determines its height.
    const below = pdfDocLastYPos.value + 20
    // The signature is placed next to the totals if it would otherwise be alone on a page.
    if (besideTotals?.page === pages() && !draw.fits(125, below))
      await draw.signature(data.signature, { x: 350, rtlX: 20, y: besideTotals.y, width: 205 })
    else await draw.signature(data.signature, { x: signatureX, rtlX: 20, y: draw.roomFor(125, below) })
  })
