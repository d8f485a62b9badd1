/*
 * Turns a purchase document into the plain data of the print template. The company's invoice
 * settings supply the issuer, and the supplier takes the place of the client. Money leaves here as
 * formatted text in the currency of the document, while quantities, notes and terms pass through
 * unchanged.
 */
import { branchNumber } from '@contract/branch-number'
import type { PrintDocumentData } from '@/components/print/print-document'
import { formatDate, formatMoney } from '@/core/format'
import { t } from '@/core/i18n'
import { settingOf } from '@/core/stores/settings'
import type { PmsDocument } from './store'

/**
 * A null setting becomes undefined, like a detail that is not there.
 */
const issuer = (key: string) => settingOf(`invoices.${key}`) ?? undefined

/** The data that the template of a purchase document needs. Discounts and taxes get a column only if a line has one. */
export const printedPurchase = (document: PmsDocument): PrintDocumentData => {
  // Without a supplier or a first contact, the client fields that depend on it are undefined.
  const { items, supplier } = document
  const contact = supplier?.contacts.at(0)
  const money = (amount: number) => formatMoney(amount, document.currency)
  // Only a percentage has a ratio: '%' takes the place of the currency, and a fixed amount shows
  // '--'.
  const ratio = (value: number, isPercentage: boolean) => (isPercentage ? formatMoney(value, '%') : '--')
  // Decides discountType below. One percentage among the discounted lines is enough for
  // 'percentage'; only fixed discounts give 'flat_rate', and no discounted line gives 'flat'.
  const discounted = items.filter(line => line.discount_amount)
  // The keys are translation keys, and their order is the order of the adjustments. Extra tax 0,
  // shipping 15 and no other cost give a single adjustment, for shipping.
  const added = {
    'shared.extra_tax': document.extra_tax_amount,
    'pms.shipping_cost': document.shipping_cost,
    'pms.other_cost': document.other_cost,
  }
  return {
    id: branchNumber(document),
    date: formatDate(document.start_date),
    companyName: issuer('issuer_name'),
    issuerName: issuer('issuer_name'),
    issuerEmail: issuer('issuer_email'),
    issuerPhone: issuer('phone_number'),
    issuerAddress: issuer('issuer_address'),
    vatNo: issuer('vat_no'),
    clientName: supplier?.name,
    clientEmail: contact?.email ?? undefined,
    clientPhone: contact?.contact_phone.value,
    clientAddress: contact?.address ?? undefined,
    items: items.map(line => ({
      name: line.name,
      description: line.description,
      qty: line.quantity,
      price: money(line.price),
      amount: money(line.total_amount),
      discountAmount: money(line.discount_amount),
      discountRatio: ratio(line.discount_value, line.percentage_discount),
      taxAmount: money(line.tax_amount),
      taxRatio: ratio(line.tax_value, line.percentage_tax),
    })),
    discountType: discounted.some(line => line.percentage_discount)
      ? 'percentage'
      : discounted.length
        ? 'flat_rate'
        : 'flat',
    taxType: document.total_tax ? 'percentage' : undefined,
    subtotal: money(document.subtotal),
    discount: money(document.total_discount),
    tax: money(document.total_tax),
    total: money(document.total),
    notes: document.notes,
    terms: document.terms,
    extra: {
      adjustments: Object.entries(added).flatMap(([label, amount]) =>
        amount ? [{ label: t(label), value: money(amount) }] : [],
      ),
    },
  }
}
