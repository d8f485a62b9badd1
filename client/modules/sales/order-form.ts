/*
 * Turns orders into the values of the form and back into the body for the server. `blankOrder`
 * decides which fields exist: `knownValues` copies only those from a given record, and
 * `valuesOfOrder` first reshapes a stored order to fit them. `sentOrder` goes the other way and
 * replaces picked records and files with their ids. The choices for the selects are built here
 * too.
 */
import type { RatedTerms } from '@contract/item-pricing'
import { orderDiscountTypes, orderSourceGroup, orderTaxTypes, paymentTypes } from '@contract/sales-orders'
import { numberOrZero } from '@contract/values'
import type { SalesOrder } from '@server/modules/sales/record'
import { filledRows } from '@/components/rows/context'
import type { AnyRecord } from '@/core/crud'
import { copyOf } from '@/core/helpers/copy'
import { t } from '@/core/i18n'
import type { FileEntry } from '@/core/stores/file-manager'
import { settingOf, useSettingsStore } from '@/core/stores/settings'
import type { CompletingRecord } from './installments'
import { newLine, sentLine, type LineDefaults, type OrderLine } from './order-lines'
import { signatureOf } from './printed-order'

/** What `SalesOrderDialog` and the list pass to the form. */
export interface OrderOpening {
  /** Shows the order without letting the user change it. */
  view?: boolean
  /** The record that is sent with the order and its payments. */
  context?: CompletingRecord
  /** First values of a new order, for example `items`, `saleable_type` and `saleable_id`. */
  values?: AnyRecord
  /** The order from which the items come, if theirs is another currency. */
  pricedBy?: RatedTerms
  customer?: AnyRecord | null
}

/**
 * A record chosen in a picker, or null while there is none. The form keeps the whole record, but
 * only its id is sent.
 */
type Picked = (AnyRecord & { id: number }) | null

/** New documents are taxed by the rate of the settings. */
const usualTerms = (): LineDefaults & { currency: string } => {
  // If this is zero, new documents get the tax type `no`. A ratio of 14 gives `percentage` with
  // 14.
  const tax_value = numberOrZero(settingOf('invoices.default_vat_ratio'))
  return {
    currency: useSettingsStore().currency,
    currency_rate: 1,
    extra_tax: null,
    discount_type: 'no',
    discount_value: 0,
    tax_type: tax_value ? 'percentage' : 'no',
    tax_value,
  }
}

/**
 * A function, so that each form gets its own arrays and first line, and the settings are read at
 * that moment. A field that is missing here is dropped by `knownValues`. The casts widen the
 * types, as `null` alone would allow no later value.
 */
export const blankOrder = () => ({
  ...usualTerms(),
  code: null as string | null,
  notes: null as string | null,
  customer: null as Picked,
  warehouse: null as Picked,
  source: null as { name: string } | null,
  saleable_type: null as string | null,
  saleable_id: null as number | null,
  payment_type: 'cash' as (typeof paymentTypes)[number],
  pay_starts_at: null as string | null,
  pay_ends_at: null as string | null,
  cash_payment_confirmation: null as string | null,
  approvers: [] as NonNullable<Picked>[],
  signature: null as FileEntry | null,
  files: [] as FileEntry[],
  items: [newLine(usualTerms())] as OrderLine[],
})

type OrderValues = ReturnType<typeof blankOrder>

/** The fields of any record that the form has too. */
export const knownValues = (given: AnyRecord): Partial<OrderValues> =>
  copyOf(Object.fromEntries(Object.keys(blankOrder()).flatMap(key => (given[key] == null ? [] : [[key, given[key]]]))))

/**
 * The confirmation of a cash order is stored with its first payment. Orders paid in another way,
 * and those without a payment or confirmation, give null.
 */
export const cashConfirmationOf = ({ payment_type, scheduled_payments }: SalesOrder) =>
  (payment_type === 'cash' && scheduled_payments[0]?.confirmed_at) || null

/**
 * The signature is taken out of `files` because the form keeps it in a field of its own and sends
 * its id separately. Fields that are null in the order are absent from the result, whereas 0,
 * false and empty texts are kept.
 */
export const valuesOfOrder = (order: SalesOrder) =>
  knownValues({
    ...order,
    source: (order.source && { name: order.source }) || null,
    signature: signatureOf(order),
    files: order.files.filter(file => file !== signatureOf(order)),
    cash_payment_confirmation: cashConfirmationOf(order),
  })

/**
 * Fields that are not named in the parameter are sent unchanged through `header`, so a new field
 * of the form that holds a record must be taken apart here. Without a customer the id is undefined
 * and JSON leaves it out, but a missing warehouse or source is sent as null.
 */
export const sentOrder = ({
  customer,
  warehouse,
  source,
  approvers,
  signature,
  files,
  items,
  ...header
}: OrderValues) => ({
  ...header,
  customer_id: customer?.id,
  warehouse_id: warehouse?.id ?? null,
  source: source?.name ?? null,
  approvers: approvers.map(({ id }) => id),
  signature_file_ids: signature ? [signature.id] : [],
  files_ids: files.map(({ id }) => id),
  items: filledRows(items).map(sentLine),
})

/**
 * One table serves the discount, tax and payment kinds. A kind in the contract's lists without a
 * label here fails the type check in `choices`.
 */
const labels = {
  no: 'shared.none',
  flat_rate: 'shared.flat',
  percentage: 'shared.percentage',
  cash: 'shared.cash',
  installment: 'shared.installment',
}
const choices = (values: readonly (keyof typeof labels)[]) => values.map(value => ({ value, label: t(labels[value]) }))

/**
 * A function, so that the labels are translated when the form asks for them and not when the
 * module loads.
 */
export const orderChoices = () => ({
  discount_type: choices(orderDiscountTypes),
  tax_type: choices(orderTaxTypes),
  payment_type: choices(paymentTypes),
})

export const sourcePicker = { group: orderSourceGroup, fetchOnMount: true, clearable: true }
