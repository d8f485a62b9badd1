/*
 * Prepares what a print template needs from an invoice. One function loads the chosen layout, one
 * turns logo and signature into data URLs, and one maps the invoice to formatted texts. The first
 * two are asynchronous and independent of each other, while the mapping is synchronous and reads
 * the settings at the moment of the call, so these must be loaded by then.
 */
import { invoiceNumber, lineShares, netPriceOf } from '@contract/invoices'
import { companyLogo, settingPicture } from '@/components/print/company-picture'
import type { PrintDocumentData } from '@/components/print/print-document'
import { readPhoneNumber } from '@/components/people/phone-number'
import { formatDate, formatMoney } from '@/core/format'
import { imageUrlToDataUrl } from '@/core/helpers/files'
import { t } from '@/core/i18n'
import { settingOf } from '@/core/stores/settings'
import { adjustmentsOf, beforeDiscounts } from '../documents'
import { filesOf } from '../editor/values'
import type { Invoice } from '../store'
import { buildInvoiceQrCode } from './qr-code'

/**
 * showQrCode is used up while mapping. The other flags reach the template unchanged in `extra`,
 * which leaves the hiding of columns to the layout.
 */
interface PrintOptions {
  showQrCode: boolean
  hideItemTax: boolean
  hideItemDiscount: boolean
  hideItemUnit: boolean
}

/**
 * The numbers 1 and 18 and the text receipt have layouts of their own. Any other value, null
 * included, gets the common layout.
 */
export type TemplateId = number | string | null

/**
 * Each layout is a dynamic import, so only the chosen one is loaded. The comparison is strict: a
 * text '1' is not the number 1 and leads to the common layout.
 */
export const loadTemplate = async (id: TemplateId) => {
  const { templateSetup: template } = await (id === 1
    ? import('@/components/print/templates/invoice-template-1')
    : id === 18
      ? import('@/components/print/templates/invoice-template-18')
      : id === 'receipt'
        ? import('@/components/print/templates/invoice-template-receipt')
        : import('@/components/print/templates/invoice-template'))
  const url = settingPicture('invoices.print_header') ?? ''
  // The first layout has its own band at the top.
  return { template, headerImage: id === 1 ? undefined : { url } }
}

/** Leaves out pictures that cannot be loaded. */
export const loadPictures = async (invoice: Invoice) => {
  // A file attached to the invoice goes before the fallback. A failed load becomes null here, so
  // one broken picture does not make the Promise.all below reject and lose the other.
  const load = (collection: 'company_logo' | 'signature', otherwise: string | null) =>
    imageUrlToDataUrl(filesOf(invoice, collection)[0]?.detail?.original_url ?? otherwise).catch(() => null)
  const [logo, signature] = await Promise.all([load('company_logo', companyLogo()), load('signature', null)])
  // The logo may be just the fallback of the company. chosenLogo is filled only if the settings or
  // the invoice itself name one, so a template can tell the two cases apart.
  const isChosen = settingPicture('invoices.logo') || filesOf(invoice, 'company_logo').length
  return { logo, chosenLogo: isChosen ? logo : null, signature: invoice.signature_image ?? signature }
}

/** The data that the templates need, with every amount in the currency of the document. */
export const printedInvoice = (invoice: Invoice, { showQrCode, ...hidden }: PrintOptions): PrintDocumentData => {
  // Formats only and converts nothing, so it must be given amounts that are already in the
  // currency of the document, such as the currency_ fields.
  const money = (amount: number) => formatMoney(amount, invoice.currency)
  const percent = (ratio: number) => formatMoney(ratio, '%')
  // Turns null into undefined for the optional fields of the print data. An empty text stays as it
  // is.
  const text = (value: string | null | undefined) => value ?? undefined
  const itemsTotal = beforeDiscounts(invoice, 'currency_')
  // For the QR code an empty number is turned into null below, because buildInvoiceQrCode puts
  // 0000 only in place of null or undefined.
  const vatNo = settingOf('invoices.vat_no')
  const { currency_subtotal: subtotal, currency_taxes: taxes, currency_discount: discount } = invoice
  // Spreads the totals of the document over its lines. The result is read by index next to
  // invoice.items, so both must keep the same order.
  const shares = lineShares(invoice.items, invoice, { subtotal, taxes, discount })
  return {
    id: invoiceNumber(invoice),
    type: invoice.type,
    date: formatDate(invoice.invoice_date),
    companyName: settingOf('invoices.issuer_name'),
    vatNo,
    issuerName: text(invoice.from_name),
    issuerEmail: text(invoice.from_email),
    issuerPhone: text(invoice.from_phone),
    issuerAddress: text(invoice.from_address),
    clientName: text(invoice.to_name),
    clientEmail: text(invoice.to_email),
    clientAddress: text(invoice.to_address),
    clientPhone: invoice.to_phone ? readPhoneNumber(invoice.to_phone).value : '',
    clientTaxNumber: text(invoice.invoiceable?.tax_card_number),
    qrcode: showQrCode ? buildInvoiceQrCode(invoice, settingOf('general.app_name'), vatNo || null) : undefined,
    items: invoice.items.map((line, index) => ({
      name: line.name,
      description: line.description,
      qty: line.quantity,
      unit: line.item?.unit,
      // Beside the amount, which is without tax, a price that contains it would be wrong.
      price: money(netPriceOf(line)),
      amount: money(shares[index].amount),
      discountAmount: money(shares[index].discount),
      discountRatio: (invoice.discount_type === 'percentage' ? percent : money)(line.discount_value),
      taxAmount: money(shares[index].tax),
      taxRatio: percent(line.tax_value),
    })),
    subtotal: money(invoice.currency_subtotal),
    discount: money(invoice.currency_discount),
    tax: money(invoice.currency_taxes),
    total: money(invoice.currency_total),
    notes: invoice.notes,
    terms: invoice.terms,
    discountValue: invoice.discount_value,
    discountType: invoice.discount_type as PrintDocumentData['discountType'],
    taxType: invoice.tax_type as PrintDocumentData['taxType'],
    extra: {
      ...hidden,
      signature_text: text(invoice.signature_text),
      itemsTotal: itemsTotal ? money(itemsTotal) : undefined,
      adjustments: adjustmentsOf(invoice, 'currency_').map(({ label, sign, amount }) => ({
        label: t(label),
        value: sign + money(amount),
      })),
    },
  }
}
