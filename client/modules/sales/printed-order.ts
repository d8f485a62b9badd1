/*
 * Loads the order for a print preview and turns an order with its payments into the data that a
 * printed document takes. Money and dates become formatted texts here, and pictures are fetched
 * and put in as data URLs, so building the data is asynchronous. The issuer's details come from
 * the invoice settings. The signature is looked up among the order's files by a function that the
 * order form uses as well.
 */
import type { SalesOrder } from '@server/modules/sales/record'
import { ref, shallowRef } from 'vue'
import { lineTotal, subTotal, taxInPrices } from '@/components/print-html/sales-orders/sales-order'
import type { PrintDocumentData, ScheduledPayment } from '@/components/print/print-document'
import type { Id } from '@/core/crud'
import { formatDate, formatMoney } from '@/core/format'
import { imageUrlToDataUrl } from '@/core/helpers/files'
import { t } from '@/core/i18n'
import { settingOf } from '@/core/stores/settings'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'

/**
 * The part of a stored file that is needed to load its picture.
 */
type Stored = { detail?: { original_url: string } | null }

/**
 * Returns the very object from `files`, or undefined if there is none. The order form relies on
 * this: it leaves the signature out of the other files by comparing objects.
 */
export const signatureOf = ({ files }: SalesOrder) => files.find(({ collection }) => collection === 'signature')

/** The order that a preview shows. If loading fails, the last order stays. */
export const usePrintedOrder = (given?: SalesOrder) => {
  // Shallow, so a preview updates when the order is replaced, not when a field inside it changes.
  const order = shallowRef(given)
  const loading = ref(false)
  const load = async (id: Id) => {
    // While one order is loading, a further call returns at once and its id is not queued.
    if (loading.value) return
    loading.value = true
    // A failed request gives back the present order instead of throwing, so the line that ends
    // `loading` is still reached.
    order.value = await useSharedResourcesStore()
      .getSalesOrder(id, {}, true)
      .catch(() => order.value)
    loading.value = false
  }
  return { order, loading, load }
}

/** A picture that cannot be loaded is left out. */
const pictureOf = (file?: Stored) => imageUrlToDataUrl(file?.detail?.original_url, 'image/png').catch(() => null)

/** All amounts are in the company's currency, also those of the payments. */
export const printedOrder = async (order: SalesOrder, payments: ScheduledPayment[]): Promise<PrintDocumentData> => {
  // `sales` is the order's total and `collection` is what has been paid of it. With 500 and 200,
  // the amount due is printed as 300.
  const { customer, sales, collection } = order
  const issuer = (name: string) => settingOf(`invoices.${name}`)
  // The pictures are awaited one after another, which keeps the lines in the order of the
  // document. A line whose picture fails is still printed, with null as its image.
  const items = []
  for (const line of order.items)
    items.push({
      name: line.name,
      description: line.description,
      code: line.itemizable?.code,
      qty: line.quantity,
      image: await pictureOf(line.itemizable?.files?.[0]),
      price: formatMoney(line.price),
      amount: formatMoney(lineTotal(line)),
      discountAmount: formatMoney(line.discount_total),
      taxAmount: formatMoney(line.tax_total),
      extra: { unit_capacity: line.unit_capacity, unit_amount: line.unit_amount },
    })
  // Adjustments of zero or without a value get no row. The payments are in the order's currency
  // and are multiplied by its rate, so 10 at a rate of 50 becomes 500, in line with the other
  // amounts.
  return {
    id: String(order.id),
    date: formatDate(order.created_at),
    companyName: settingOf('general.app_name'),
    signature: await pictureOf(signatureOf(order)),
    issuerName: issuer('issuer_name'),
    issuerEmail: issuer('issuer_email'),
    issuerPhone: issuer('phone_number'),
    issuerAddress: issuer('issuer_address'),
    issuerGovernorate: issuer('issuer_governorate'),
    issuerCity: issuer('issuer_city'),
    clientName: customer?.company_name,
    clientPhone: customer?.primary_contact?.contact_phone.value,
    clientEmail: customer?.primary_contact?.email ?? undefined,
    clientAddress: customer?.address ?? undefined,
    items,
    subtotal: formatMoney(subTotal(order.items)),
    discount: formatMoney(order.discount_total),
    tax: formatMoney(order.tax_total),
    total: formatMoney(sales),
    notes: order.notes,
    discountValue: order.discount_value,
    discountType: order.discount_type,
    taxType: order.tax_type,
    extra: {
      adjustments: Object.entries({
        'shared.tax_included': taxInPrices(order),
        'shared.extra_tax': order.extra_tax_amount,
      }).flatMap(([label, amount]) => (amount ? [{ label: t(label), value: `- ${formatMoney(amount)}` }] : [])),
      collection: formatMoney(collection),
      collection_due: formatMoney(sales - collection),
      customerArea: customer?.area?.locale_name,
      saleableType: order.saleable_type,
      saleableId: order.saleable_id,
      saleable: order.saleable,
      showPrivate: Boolean(settingOf('shared.print_sales_order_private')),
      payments: payments.map(payment => ({ ...payment, amount: Number(payment.amount) * order.currency_rate })),
    },
  }
}
