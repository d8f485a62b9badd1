/*
 * Prepares a quotation for print in two ways. For the drawn templates, loadPictures has to run
 * first, and printedQuotation then joins its pictures with formatted amounts, issuer settings and
 * client data. For the company's own templates, templateRecordOf keeps the shape of the record and
 * replaces amounts, status and phone with printable values. Both build new objects and leave the
 * quotation as it is.
 */
import { sumOf } from '@contract/values'
import { companyLogo } from '@/components/print/company-picture'
import type { PrintDocumentData } from '@/components/print/print-document'
import { formatDateTime, formatMoney } from '@/core/format'
import { imageUrlToDataUrl } from '@/core/helpers/files'
import { t } from '@/core/i18n'
import { settingOf } from '@/core/stores/settings'
import { filesOf } from './quotation-form'
import { statusBadges } from './statuses'
import type { CrmCustomerQuotation } from './store'

/** Pictures that cannot be loaded are left out. */
export const loadPictures = async (quotation: CrmCustomerQuotation) => {
  // Only the first file of a collection is used; without one the result is undefined.
  const own = (collection: 'company_logo' | 'signature') => filesOf(quotation, collection)[0]?.detail?.original_url
  // The order matters, because the results are taken apart by position: logo, signature, then one
  // entry for each line.
  const addresses = [
    own('company_logo') ?? companyLogo(),
    own('signature'),
    ...quotation.items.map(line => line.item?.image),
  ]
  // Each failure turns into null by itself, so one missing picture neither rejects the whole load
  // nor shifts the others.
  const [logo, signature, ...ofLines] = await Promise.all(
    addresses.map(address => imageUrlToDataUrl(address).catch(() => null)),
  )
  // The entry at an index of ofLines belongs to the line at the same index, so printedQuotation
  // needs the same quotation with its lines in the same order.
  return { logo, signature, ofLines }
}

export type Pictures = Awaited<ReturnType<typeof loadPictures>>

/** The quotation for the drawn templates. It is addressed to one of its contacts or to all of them. */
export const printedQuotation = (
  quotation: CrmCustomerQuotation,
  { logo, signature, ofLines }: Pictures,
  contact_id?: number | null,
): PrintDocumentData => {
  // A quotation without lines prints its total as itemsTotal and 'no' as discount and tax type.
  // The extra tax appears as an adjustment with its sign reversed, so 5 is printed as -5, and
  // there is no adjustment when it is 0.
  const { currency, customer, items, discount_type, discount_amount, extra_tax_amount } = quotation
  // Amounts are shown in the currency of the quotation. On a line, itemTotal is before discount
  // and tax, so 3 at 100 gives 300, while amount is total_price plus tax.
  const money = (amount: number) => formatMoney(amount, currency)
  const contact = quotation.contacts.find(({ id }) => id === contact_id)
  // Without a contact_id, or with one that is not among the contacts, the emails and phone numbers
  // of all contacts are joined and no contact name is printed.
  const contacts = contact ? [contact] : quotation.contacts
  return {
    logo,
    signature,
    date: formatDateTime(quotation.created_at),
    vatNo: settingOf('invoices.vat_no'),
    companyName: settingOf('invoices.issuer_name'),
    issuerName: settingOf('invoices.issuer_name'),
    issuerEmail: settingOf('invoices.issuer_email'),
    issuerPhone: settingOf('invoices.phone_number'),
    issuerAddress: settingOf('invoices.issuer_address'),
    clientName: customer?.company_name ?? quotation.client_name ?? undefined,
    clientAddress: quotation.client_address ?? undefined,
    clientContactName: contact?.name,
    clientEmail: contacts.flatMap(({ email }) => email || []).join(', '),
    clientPhone: contacts.map(({ contact_phone }) => contact_phone.value).join(','),
    items: items.map((line, index) => ({
      image: ofLines[index],
      name: line.name,
      description: line.description,
      code: line.code,
      qty: line.quantity,
      price: money(line.price),
      amount: money(line.total_price + line.tax_amount),
      itemTotal: money(line.quantity * line.price),
      discountAmount: money(line.discount_amount),
      discountRatio: formatMoney(line.discount_value, discount_type === 'percentage' ? '%' : currency),
      taxAmount: money(line.tax_amount),
      taxRatio: formatMoney(line.tax_value, '%'),
      extra: { unit_capacity: line.unit_capacity, unit_amount: line.unit_amount },
    })),
    // In print, the subtotal is below the discount.
    subtotal: money(quotation.subtotal - discount_amount),
    discount: money(discount_amount),
    tax: money(quotation.tax_amount),
    total: money(quotation.total),
    notes: quotation.notes,
    terms: quotation.terms,
    // An offer in attached files has only a price.
    ...(items.length
      ? { discountType: discount_type, taxType: quotation.tax_type }
      : { discountType: 'no', taxType: 'no' }),
    extra: {
      itemsTotal: money(
        items.length
          ? sumOf(
              items.map(line => ({ gross: line.price * line.quantity })),
              'gross',
            )
          : quotation.total,
      ),
      clientVatNo: customer?.tax_card_number ?? undefined,
      adjustments: extra_tax_amount ? [{ label: t('shared.extra_tax'), value: money(-extra_tax_amount) }] : [],
    },
  }
}

/**
 * Returns only the named amounts, formatted without the currency. The result must be spread after
 * the record, or the raw numbers would win.
 */
const amountsOf = <Source extends object>(source: Source, names: (keyof Source)[], currency: string) =>
  Object.fromEntries(names.map(name => [name, formatMoney(source[name], currency, { currency: false })]))

/** The quotation for the company's own templates. They print all values without formatting, so this formats them. */
export const templateRecordOf = (quotation: CrmCustomerQuotation) => ({
  ...quotation,
  ...amountsOf(quotation, ['price', 'total', 'tax_amount', 'discount_amount'], quotation.currency),
  status: t(statusBadges[quotation.status][0]),
  client_phone: quotation.client_phone?.value,
  items: quotation.items.map(line => ({
    ...line,
    ...amountsOf(line, ['price', 'cost', 'total_price', 'tax_amount', 'discount_amount'], quotation.currency),
  })),
})
