/*
 * Holds the values of the quotation form and converts between them and a stored quotation.
 * blankQuotation sets the keys and their defaults, valuesOfQuotation fills the same keys from a
 * record, and sentQuotation turns them into what is sent. In between, takeItem and followRate
 * change lines in place when an item is picked or the exchange rate changes. The type of the
 * values is derived from blankQuotation, so a new field starts there.
 */
import { costAtRate } from '@contract/invoices'
import { priceFor } from '@contract/item-pricing'
import {
  quotationLineFigures,
  quotationTotals,
  type QuotationLineEntry,
  type QuotationTerms,
} from '@contract/quotations'
import { numberOrZero, valueCasts } from '@contract/values'
import { sentApproval, type ApprovalRecord } from '@/components/approvals/approval'
import type { PhoneNumberValue } from '@/components/people/phone-number'
import { filledRows } from '@/components/rows/context'
import type { AnyRecord, Id } from '@/core/crud'
import { copyOf } from '@/core/helpers/copy'
import { randomId } from '@/core/helpers/random'
import type { FileEntry } from '@/core/stores/file-manager'
import { settingOf, useSettingsStore } from '@/core/stores/settings'
import type { Item } from '@/core/stores/shared-resources'
import { contactsPayload, withoutBlanks, type EditedContact } from '@/modules/customers/contacts'
import { proposePrice, renewPrices } from '@/modules/items/catalog-prices'
import type { CrmCustomerQuotation } from './store'

type Picked = (AnyRecord & { id: number }) | null
type Named = { name: string } | null
type Text = string | null

/** A line in the form. A new one has a text as its id. */
export interface QuotationLine extends QuotationLineEntry {
  id: Id
  /** It was typed by hand and is not an item of the catalog. */
  is_free?: boolean
  /**
   * Only its id is sent, as item_id.
   */
  item?: Picked
  name?: Text
  description?: Text
  code?: Text
  brand?: Text
  /**
   * In the currency of the quotation, which is why followRate has to convert it.
   */
  cost?: number | null
  unit_capacity?: number | null
  unit_amount?: number | null
  extra_data?: Record<string, string> | null
}

/** The terms, and the default values for new lines. */
export interface LineDefaults extends QuotationTerms {
  currency: string
  /**
   * It is 1 in a blank quotation, which starts in the company's currency.
   */
  currency_rate: number
  tax_value: number
  discount_value: number
}

/**
 * These keys also decide what valuesOfQuotation takes from a record, so a field left out here is
 * lost when a stored quotation is opened.
 */
export const blankQuotation = () => {
  // A default of 14 starts the quotation with the tax type 'percentage' and the value 14. Without
  // a default, or with 0, it starts with 'no' and 0.
  const vat = settingOf('invoices.default_vat_ratio')
  return {
    is_customer: true,
    customer: null as Picked,
    client_name: null as Text,
    client_email: null as Text,
    client_phone: null as PhoneNumberValue | null,
    client_address: null as Text,
    contacts: [] as EditedContact[],
    project: null as Picked,
    call_id: null as number | null,
    member: null as Picked,
    participants: [] as NonNullable<Picked>[],

    type: 'attachment' as CrmCustomerQuotation['type'],
    status: 'pending' as CrmCustomerQuotation['status'],
    refuse_reason: null as Named,
    tag: null as Named,
    invoice_date: new Date().toISOString(),
    due_date: null as Text,
    po: null as Text,

    ...({
      currency: useSettingsStore().currency,
      currency_rate: 1,
      extra_tax: null,
      tax_type: vat ? 'percentage' : 'no',
      tax_value: numberOrZero(vat),
      discount_type: 'no',
      discount_value: 0,
    } as LineDefaults),
    price: 0 as number | null,
    items: [] as QuotationLine[],

    notes: settingOf('invoices.notes') ?? {},
    terms: settingOf('invoices.terms') ?? {},
    attachments: [] as FileEntry[],
    logo: [] as FileEntry[],
    signature: [] as FileEntry[],
    signature_image: null as Text,
    approval: null as ApprovalRecord | null,
  }
}

export type QuotationValues = ReturnType<typeof blankQuotation>

export const filesOf = ({ files }: CrmCustomerQuotation, collection: 'attachments' | 'company_logo' | 'signature') =>
  files.filter(file => file.collection === collection)

/**
 * Goes through the keys of a blank quotation, so other fields of the record, such as its id, are
 * dropped, and values that are missing become null instead of the defaults.
 */
export const valuesOfQuotation = (quotation: CrmCustomerQuotation): QuotationValues => {
  // The record has a plain text where the form has an object with a name: 'Urgent' becomes { name:
  // 'Urgent' }, and an empty text becomes null. sentQuotation turns this back.
  const named = (name: Text) => (name ? { name } : null)
  const all: AnyRecord = {
    ...quotation,
    refuse_reason: named(quotation.refuse_reason),
    tag: named(quotation.tag),
    items: quotation.items.map(line => ({ ...line, is_free: !line.item_id })),
    attachments: filesOf(quotation, 'attachments'),
    logo: filesOf(quotation, 'company_logo'),
    signature: filesOf(quotation, 'signature'),
  }
  return copyOf(
    Object.fromEntries(Object.keys(blankQuotation()).map(key => [key, all[key] ?? null])),
  ) as QuotationValues
}

/** The values that a quotation takes from its customer. */
export const clientOf = (customer: Picked) => ({
  contacts: copyOf(customer?.contacts ?? []),
  client_name: customer?.company_name ?? '',
  client_email: customer?.primary_contact?.email ?? '',
  client_phone: customer?.primary_contact?.contact_phone ?? null,
  client_address: customer?.area?.locale_name ?? '',
})

/**
 * The rates of the quotation are only starting values, and each line can change its own later.
 */
export const newLine = ({ discount_value, tax_value }: LineDefaults): QuotationLine => ({
  id: randomId(),
  quantity: 1,
  price: 0,
  cost: 0,
  unit_capacity: 0,
  unit_amount: 0,
  discount_value,
  tax_value,
  tax_included: false,
})

/** The catalog has amounts in the company's currency. */
export const takeItem = (line: QuotationLine, item: Item, terms: LineDefaults, category_id?: number | null) => {
  // The average cost goes before the plain cost even when it is 0, because only null and undefined
  // fall through.
  const { name, description, code, avg_cost, cost } = item
  proposePrice(line, 'price', priceFor(item, category_id), terms)
  proposePrice(line, 'cost', avg_cost ?? cost, terms)
  Object.assign(line, { name, description, code })
}

/**
 * When the exchange rate changes, typed and stored prices stay, but costs are converted, because the goods cost the same in
 * every currency.
 */
export const followRate = (values: QuotationValues, former: number) => {
  // The values must already have the new rate when this runs; the old one is known only from
  // former.
  const { items, currency_rate } = values
  renewPrices(items, 'price', values)
  // Reads the present cost as an amount at the former rate and restates it at the new one. A
  // missing cost counts as 0.
  const costOf = (line: QuotationLine) =>
    costAtRate({ currency_cost: line.cost ?? 0, currency_rate: former }, currency_rate)
  // Only the lines that renewPrices returns are converted, with 4 decimals kept. The call for
  // prices ignores the returned lines, so their prices stay as typed.
  for (const line of renewPrices(items, 'cost', values)) line.cost = valueCasts.number(costOf(line), 4)
}

/**
 * For items the total is calculated anew from the filled rows. Otherwise it is the typed price,
 * which can be null.
 */
export const priceOf = (values: QuotationValues) =>
  values.type === 'items' ? quotationTotals(filledRows(values.items), values).total : values.price

export const sentQuotation = (values: QuotationValues) => {
  // The records taken out here are sent as ids or in another form. Everything else stays in plain,
  // including client_phone, tag and refuse_reason, so plain must be spread first and their
  // converted values after it.
  const { customer, project, member, participants, attachments, logo, signature, approval, ...plain } = values
  const { client_phone, refuse_reason, tag } = values
  const idsOf = (records: { id: Id }[]) => records.map(({ id }) => id)
  // The form can still hold lines after a change of type; for types other than 'items' an empty
  // list is sent.
  const lines = values.type === 'items' ? filledRows(values.items) : []
  // In each line the calculated figures come after the entered values and replace those of the
  // same name. The item_id is set last and is null for a line without a catalog item.
  return {
    ...plain,
    customer_id: customer?.id ?? null,
    project_id: project?.id ?? null,
    member_id: member?.id,
    refuse_reason: refuse_reason?.name ?? null,
    tag: tag?.name ?? null,
    price: priceOf(values),
    items: lines.map(({ item, is_free: _, ...line }) => ({
      ...line,
      ...quotationLineFigures(line, values),
      item_id: item?.id ?? null,
    })),
    ...sentApproval(approval),
    participants_ids: idsOf(participants),
    attachment_file_ids: idsOf(attachments),
    logo_file_ids: idsOf(logo),
    signature_file_ids: idsOf(signature),
    client_phone: { ...client_phone, value: withoutBlanks(client_phone?.value) },
    contacts: contactsPayload(values.contacts),
  }
}
