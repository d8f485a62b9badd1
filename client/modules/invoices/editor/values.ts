/*
 * Holds the values of the invoice form and converts them from stored invoices and to the body that
 * is sent. `blankInvoice` fixes the shape: `InvoiceValues` is derived from it, and `knownValues`
 * keeps only its keys. A stored invoice enters through `valuesOfInvoice`, on which
 * `valuesOfReturn` builds, and `sentInvoice` turns the form into ids, totals and JSON lines. The
 * document's rate and tax must be set before lines are added, because `newLine` and `takeItem`
 * read them.
 */
import { linesLeft, type LeftOfSale } from '@contract/invoice-returns'
import {
  costAtRate,
  invoiceLineFigures,
  isReturn,
  totalFields,
  withSharedDiscounts,
  type InvoiceLineEntry,
  type InvoiceType,
} from '@contract/invoices'
import { modelClass } from '@contract/models'
import { exactSum, numberOrZero } from '@contract/values'
import type { PhoneNumberValue } from '@/components/people/phone-number'
import { filledRows as filledLines, isUntouched } from '@/components/rows/context'
import type { AnyRecord, Id } from '@/core/crud'
import { copyOf } from '@/core/helpers/copy'
import { randomId } from '@/core/helpers/random'
import type { FileEntry } from '@/core/stores/file-manager'
import { settingOf, useSettingsStore } from '@/core/stores/settings'
import { useTenantStore } from '@/core/stores/tenant'
import { proposePrice } from '@/modules/items/catalog-prices'
import type { Invoice } from '../store'

export { filledLines, isUntouched }

export interface InvoiceLine extends InvoiceLineEntry {
  id: Id
  /**
   * The whole catalog record, for use in the form. `sentInvoice` strips it from each line, so the
   * server gets `item_id`.
   */
  item: AnyRecord | null
  item_id: number | null
  name: string
  description?: string | null
  /** The lines from which it comes: that of the order, and for a return that of the invoice. */
  order_line_id?: number | null
  sale_line_id?: number | null
  /** The service order whose parts it bills. They have left the stock already. Undefined as long as nobody has said so. */
  service_order_id?: number | null
  /** Of a credit note: the customer keeps the goods. Undefined until the form proposes something. */
  is_price_only?: boolean
  /** It charges use beyond what a maintenance contract grants. */
  is_excess?: boolean
}

/**
 * A record chosen in the form. It is held whole, but `sentInvoice` sends just its id.
 */
type Picked = (AnyRecord & { id: number }) | null
type Text = string | null

/**
 * An empty setting counts as none here, so the company's currency applies then too.
 */
export const defaultCurrency = (): string => settingOf('invoices.currency') || useSettingsStore().currency

/**
 * A new field has to be added here, or `knownValues` drops it from every record and prefill. The
 * casts on the nulls give those fields their real type, since `InvoiceValues` is inferred from
 * this object.
 */
export const blankInvoice = (type: InvoiceType) => {
  const now = new Date().toISOString()
  return {
    type,
    is_draft: true,
    invoice_date: now,
    due_date: null as Text,
    po: null as Text,
    member: null as Picked,

    from_name: null as Text,
    from_email: null as Text,
    from_phone: null as Text,
    from_address: null as Text,
    client_type: 'customer',
    invoiceable: null as Picked,
    customer_branch: null as Picked,
    to_name: null as Text,
    to_email: null as Text,
    to_phone: null as PhoneNumberValue | null,
    to_address: null as Text,
    receiver_type: 'B',

    targetable_type: null as Text,
    targetable_id: null as number | null,
    target_type: 'sales',
    sales_order_id: null as number | null,
    service_order_id: null as number | null,
    charged_order_id: null as number | null,
    charged_months: undefined as number | undefined,
    reference_id: null as number | null,

    currency: defaultCurrency(),
    currency_rate: 1,
    custom_currency_rate: false,
    tax_type: 'percentage',
    tax_value: 0,
    price_includes_tax: false,
    discount_type: 'no',
    discount_value: 0,
    total_discount_type: 'none',
    total_discount_value: 0,
    extra_tax: null as Text,
    currency_shipping_cost: 0,
    items: [] as InvoiceLine[],
    /** For a return: what can still be taken back from its invoice. */
    left: null as LeftOfSale | null,

    payment_type: type === 'invoices' ? 'installment' : 'cash',
    pay_starts_at: now,
    pay_ends_at: now,
    paid_amount: 0,
    paid_at: null as Text,
    payment_method: null as Text,
    bank_account: null as Picked,
    payment_notes: null as Text,

    terms: { en: '', ar: '' },
    notes: { en: '', ar: '' },
    signature_text: null as Text,
    signature_image: null as Text,
    template_id: null as number | null,
    logo_files: [] as FileEntry[],
    signature_files: [] as FileEntry[],
  }
}

export type InvoiceValues = ReturnType<typeof blankInvoice>

/** The fields of a record or a prefill that a document has too. Empty ones are left out, so the default value stays. */
export const knownValues = (given: AnyRecord): Partial<InvoiceValues> =>
  copyOf(
    Object.fromEntries(
      Object.keys(blankInvoice('invoices')).flatMap(key => ((given[key] ?? null) === null ? [] : [[key, given[key]]])),
    ),
  )

/**
 * At most one file, still as a list because the form fields are lists. Without a match the list is
 * empty.
 */
export const filesOf = (invoice: Invoice, collection: 'company_logo' | 'signature') =>
  invoice.files.filter(file => file.collection === collection).slice(0, 1)

/**
 * Empty fields are missing from the result, so whoever needs a complete document has to lay it
 * over a blank one, as `valuesOfReturn` does.
 */
export const valuesOfInvoice = (invoice: Invoice) =>
  knownValues({
    ...invoice,
    left: isReturn(invoice.type) ? invoice.left : null,
    logo_files: filesOf(invoice, 'company_logo'),
    signature_files: filesOf(invoice, 'signature'),
  })

/**
 * A return begins with what can still be taken back from its invoice, without the payments and the terms of payment.
 */
export const valuesOfReturn = (invoice: Invoice, type: InvoiceType): Partial<InvoiceValues> => {
  const sale = withSharedDiscounts({ ...blankInvoice('invoices'), ...valuesOfInvoice(invoice) })
  const { left } = invoice
  // Without `left`, or with nothing open in it, this list is empty and `items` below falls back to
  // all lines of the sale.
  const open = left ? linesLeft(sale.items, left, sale.currency) : []
  // The fields after the spread replace those of the sale, so their order matters. `ownLine` gives
  // each line a new id, which is why `sale_line_id` is taken from the original line.
  // `is_price_only` returns to undefined so that the editor can make its proposal again.
  return {
    ...sale,
    type,
    reference_id: invoice.id,
    is_draft: true,
    invoice_date: new Date().toISOString(),
    due_date: null,
    payment_type: 'cash',
    paid_amount: 0,
    sales_order_id: null,
    targetable_type: null,
    targetable_id: null,
    currency_shipping_cost: left?.amounts.shipping_cost ?? sale.currency_shipping_cost,
    left: left ?? null,
    items: (open.length ? open : sale.items).map(line => ({
      ...ownLine(line),
      order_line_id: null,
      sale_line_id: Number(line.id),
      service_order_id: null,
      is_price_only: undefined,
    })),
  }
}

/**
 * A line takes over the document's tax only where that is a percentage. With `tax_type`
 * "percentage" and `tax_value` 15 it begins at 15, with "no" at 0.
 */
export const newLine = (document: InvoiceValues): InvoiceLine => ({
  id: randomId(),
  item: null,
  item_id: null,
  name: '',
  quantity: 1,
  currency_price: 1,
  currency_cost: 0,
  tax_included: document.price_includes_tax,
  tax_value: ['percentage', 'percentage_total'].includes(document.tax_type) ? document.tax_value : 0,
  discount_value: document.discount_value ?? 0,
})

/** Copies a line of another document as a new line. */
export const ownLine = (given: AnyRecord): InvoiceLine => {
  const line = copyOf(given)
  // Missing values come from the nested item or the plain price: a line with item { id: 7, name:
  // 'Box' } and price 20 gets `item_id` 7, name "Box" and `currency_price` 20. An empty name is
  // kept, because only null and undefined fall back.
  return {
    ...line,
    id: randomId(),
    item: line.item ?? null,
    item_id: line.item_id ?? line.item?.id ?? null,
    name: line.name ?? line.item?.name ?? '',
    currency_price: line.currency_price ?? line.price,
  }
}

/** How much of each item a document moves. */
export const goodsMoved = (lines: Pick<InvoiceLine, 'item' | 'quantity' | 'is_price_only' | 'service_order_id'>[]) => {
  const goods: Record<string, number> = {}
  // Services, lines without an item, price reductions and parts from a service order move nothing.
  // Lines of the same item add up, so quantities 2 and 3 give one entry of 5. The editor compares
  // the results as JSON, and integer ids come out in ascending order whatever the order of the
  // lines.
  for (const { item, quantity, is_price_only, service_order_id } of lines)
    if (item && !item.is_service && !is_price_only && !service_order_id)
      goods[item.id] = exactSum([goods[item.id] ?? 0, numberOrZero(quantity)])
  return goods
}

/** The catalog has amounts in the company's currency. They are converted at the rate of the document. */
export const takeItem = (line: InvoiceLine, item: AnyRecord | null, document: InvoiceValues) => {
  // Another item no longer belongs to the order or invoice line it came from, so the links go
  // first, also when the item is cleared.
  Object.assign(line, { order_line_id: null, sale_line_id: null, service_order_id: undefined })
  // Clearing the item leaves name, price and cost as they stand.
  if (!item) return Object.assign(line, { item_id: null })
  const cost = useTenantStore().$hasAnyApp('wsm', 'pms') ? item.avg_cost : item.cost
  const { id: item_id, name, description, price } = item
  // The rate 1 marks the catalog cost as an amount in the company's currency.
  const currency_cost = costAtRate({ currency_cost: cost ?? 0, currency_rate: 1 }, document.currency_rate)
  proposePrice(line, 'currency_price', price, document)
  // This sets `item_id` but not `item`, which `goodsMoved` reads.
  return Object.assign(line, { item_id, name, description, currency_cost, is_excess: false })
}

export const sentInvoice = (values: InvoiceValues) => {
  // Taking these out of `rest` keeps whole records and file entries out of the body. Their ids are
  // added below, while `left` is not sent at all.
  const { member, invoiceable, customer_branch, bank_account, logo_files, signature_files, left: _, ...rest } = values
  // Totals and sent lines both use this list, so they cover the same rows.
  const items = filledLines(values.items)
  // "12 34" becomes "1234". If nothing remains, `to_phone` is sent as null.
  const phone = values.to_phone?.value?.replace(/\s/g, '')
  // Calculated figures come after the line's own fields and win over them. An undecided
  // `is_price_only` counts as goods that come back.
  return {
    ...rest,
    ...totalFields(items, values),
    items: JSON.stringify(
      items.map(({ item: _, ...line }) => ({
        ...line,
        ...invoiceLineFigures(line, values),
        goods_come_back: !line.is_price_only,
      })),
    ),
    invoiceable_type: invoiceable ? modelClass.customer : null,
    invoiceable_id: invoiceable?.id ?? null,
    customer_branch_id: customer_branch?.id ?? null,
    member_id: member?.id ?? null,
    bank_account_id: bank_account?.id ?? null,
    to_phone: phone ? { ...values.to_phone, value: phone } : null,
    logo_file_ids: logo_files.map(({ id }) => id),
    signature_file_ids: signature_files.map(({ id }) => id),
  }
}
