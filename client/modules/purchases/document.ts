import type { ExtraTax } from '@contract/extra-tax'
import { purchaseLineAmounts, purchaseOrderTracking, purchaseTotals } from '@contract/purchases'
import { valueCasts } from '@contract/values'
import { filled } from '@/components/form/fields'
import { filledRows } from '@/components/rows/context'
import type { AnyRecord, Id } from '@/core/crud'
import { copyOf } from '@/core/helpers/copy'
import type { FileEntry } from '@/core/stores/file-manager'
import { useSettingsStore } from '@/core/stores/settings'
import { walletChoice, walletIds } from '@/modules/finances/wallet'
import type { PurchaseType } from './kinds'
import type { PmsDocument, PmsRequest, PurchaseInvoicePrefill } from './store'

export const newLine = () => ({
  id: undefined as number | undefined,
  item: null as AnyRecord | null,
  name: '',
  description: null as string | null,
  quantity: 1 as number | null,
  price: 0 as number | null,
  /** The price in the company's currency, if it was filled in. Null after the user has typed a price. */
  base_price: null as number | null,
  percentage_discount: false,
  discount_value: 0 as number | null,
  percentage_tax: false,
  tax_value: 0 as number | null,
  expires_at: null as string | null,
  processed_quantity: 0,
})

export type FormLine = ReturnType<typeof newLine>

const taken = <Blank extends AnyRecord>(blank: Blank, given: AnyRecord) =>
  Object.fromEntries(Object.entries(blank).map(([name, usual]) => [name, copyOf(given[name] ?? usual)])) as Blank

/**
 * Makes a line of the form from a stored or prefilled one. If that has only the id of its item, the item gets the name
 * of the line.
 */
const lineFrom = (given: AnyRecord): FormLine => ({
  ...taken(newLine(), given),
  item: given.item ?? (given.item_id ? { id: given.item_id, name: given.name } : null),
})

/** Fills in a price that is given in the company's currency. Without a rate the price of the line is 0. */
export const fillPrice = (line: FormLine, base_price: number, rate: number) =>
  Object.assign(line, { base_price, price: rate > 0 ? valueCasts.number(base_price / rate, 4) : 0 })

/** Converts the prices that were filled in to a new rate. Prices that the user has typed do not change. */
export const followRate = (lines: FormLine[], rate: number) => {
  for (const line of lines) if (line.base_price !== null) fillPrice(line, line.base_price, rate)
}

/** Lines of a note or a request have a `currency_price`, which is in the company's currency and is converted here. */
export const prefilledLines = (items: NonNullable<PurchaseInvoicePrefill['items']>, rate: number) =>
  items.map(({ id: _, ...given }) => {
    const line = lineFrom(given)
    return given.currency_price ? fillPrice(line, given.currency_price, rate) : line
  })

const delivery = { due_days: 0 as number | null, delivered_at: null as string | null }

/** The fields that only one kind of document has. */
const ownValues = {
  invoice: {
    ...delivery,
    payment_type: null as string | null,
    custom_currency_rate: false,
    reference_id: null as Id | null,
    reference_type: null as string | null,
  },
  purchase_order: {
    ...delivery,
    stage: 'pending',
    priority: 'normal',
    delivery_date: null as string | null,
    request_id: null as number | null,
  },
  bounce_invoice: {},
}

export const blankDocument = (type: PurchaseType, currency: string) => ({
  ...(ownValues[type] as Partial<typeof ownValues.invoice & typeof ownValues.purchase_order>),
  supplier: null as PurchaseInvoicePrefill['supplier'],
  invoice_number: null as string | null,
  start_date: new Date().toISOString(),
  currency,
  currency_rate: 1,
  percentage_discount: false,
  discount_value: 0 as number | null,
  shipping_cost: 0 as number | null,
  other_cost: 0 as number | null,
  extra_tax: null as ExtraTax | null,
  percentage_adv_payment: false,
  adv_payment_value: 0 as number | null,
  adv_payment_paid: false,
  adv_method: 'cash',
  adv_check_number: null as string | null,
  adv_wallet: walletChoice(),
  notes: null as string | null,
  terms: null as string | null,
  items: [] as FormLine[],
  files: [] as FileEntry[],
})

export type DocumentValues = ReturnType<typeof blankDocument>

export const valuesOf = (stored: AnyRecord, usual: Partial<DocumentValues>): Partial<DocumentValues> => ({
  ...filled(usual),
  items: stored.items.map(lineFrom),
  adv_method: stored.adv_payment_details.method,
  adv_check_number: stored.adv_payment_details.check_number ?? null,
  adv_wallet: walletChoice(stored.adv_payment_wallet ?? undefined),
})

export const payloadOf = (values: DocumentValues, is_draft: boolean) => {
  const { supplier, items, files, adv_method: method, adv_check_number: check_number, adv_wallet, ...document } = values
  const rate = document.currency_rate
  return {
    ...document,
    ...purchaseTotals(document, items, useSettingsStore().currency),
    is_draft,
    supplier_id: supplier?.id,
    adv_payment_details: { method, check_number, is_bank_payment: adv_wallet.isBank, ...walletIds(adv_wallet) },
    items: filledRows(items).map(({ item, base_price: _, ...line }) => ({
      ...line,
      ...purchaseLineAmounts(line, rate),
      item_id: item?.id,
    })),
    file_ids: files.map(({ id }) => id),
  }
}

export const trackingOf = (values: DocumentValues) =>
  Object.fromEntries(purchaseOrderTracking.map(name => [name, values[name]]))

/** The message key of the reason why a stored document cannot be changed. Undefined if it can. */
export const whyFixed = (type: PurchaseType, stored: PmsDocument, hasWarehouses: boolean) => {
  if (stored.canceled) return 'pms.fixed_canceled'
  if (stored.is_draft) return undefined
  if (stored.wsm_transaction_count > 0) return 'pms.fixed_by_stock'
  return hasWarehouses || type === 'bounce_invoice' ? undefined : 'pms.fixed_published'
}

/** The values of a purchase order for the items of a request, at what they cost. */
export const prefillOfRequest = ({ id, items }: PmsRequest): PurchaseInvoicePrefill => ({
  request_id: id,
  items: items.flatMap(({ item, quantity }) =>
    item ? [{ item, item_id: item.id, name: item.name, currency_price: item.cost, quantity }] : [],
  ),
})
