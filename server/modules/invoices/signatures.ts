import { invoiceNumber } from '@contract/invoices'
import { desc, eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { noonOf } from '../../core/dates'
import { customers } from '../customers/tables'
import { settingValue } from '../settings/values'
import { findInvoice } from './documents'
import { invoiceLines } from './lines'
import { invoices, invoiceSignatures, type InvoiceRow } from './tables'

// The signatures of electronic invoices.

/** All names are in capitals and all values in quotes. Each entry of a list repeats the name of the list. */
const canonical = (value: unknown): string => {
  if (value === null || typeof value !== 'object') return `"${String(value ?? '').replace(/["\\]/g, '\\$&')}"`
  const parts = Object.entries(value).map(([key, part]) => {
    const name = `"${key.toUpperCase()}"`
    return name + (Array.isArray(part) ? part.map(entry => name + canonical(entry)).join('') : canonical(part))
  })
  return parts.join('')
}

const numberOf = (invoice?: InvoiceRow) => invoice && invoiceNumber(invoice)

/** The text that is signed. It is always the same for the same document. */
export const serializeInvoice = async (context: Context, invoice: InvoiceRow) => {
  const setting = (key: string) => settingValue<string>(context, 'invoices', key)
  const [customer] = await context.db
    .select()
    .from(customers)
    .where(eq(customers.id, invoice.customer_id ?? 0))
  const lines = await invoiceLines.stored(context, invoice.id)
  const { invoice_date, created_at } = invoice
  // The invoice's date is stored as noon. An invoice that is signed in the morning must not have a time of issue after
  // the signing.
  const isOfThatDay = (await noonOf(context, created_at)).getTime() === invoice_date.getTime()
  return canonical({
    issuer: {
      id: await setting('vat_no'),
      name: invoice.from_name,
      address: {
        branchID: await setting('issuer_branch_code'),
        governate: await setting('issuer_governorate'),
        regionCity: await setting('issuer_city'),
        street: invoice.from_address,
        buildingNumber: await setting('issuer_building_number'),
        postalCode: await setting('issuer_postal_code'),
      },
    },
    receiver: {
      type: invoice.receiver_type,
      id: customer?.tax_card_number,
      name: invoice.to_name,
      address: { country: customer?.country_code, street: invoice.to_address },
    },
    documentType: invoice.type === 'invoices' ? 'I' : 'C',
    dateTimeIssued: (isOfThatDay && created_at < invoice_date ? created_at : invoice_date).toISOString(),
    taxpayerActivityCode: await setting('issuer_activity_code'),
    internalID: numberOf(invoice),
    reference: numberOf(await findInvoice(context, invoice.reference_id)),
    purchaseOrderReference: invoice.po,
    currency: invoice.currency,
    currencyExchangeRate: invoice.currency_rate,
    invoiceLines: lines.map(line => ({
      description: line.name,
      quantity: line.quantity,
      unitValue: line.price,
      discount: line.discount_amount,
      netTotal: line.amount,
      taxRate: line.tax_value,
      taxAmount: line.tax_amount,
    })),
    netAmount: invoice.subtotal,
    extraDiscountAmount: invoice.total_discount_amount,
    taxTotal: invoice.taxes,
    withheldAmount: invoice.extra_tax_amount,
    shippingAmount: invoice.shipping_cost,
    totalAmount: invoice.total,
  })
}

/** A signature is valid only for the content that was signed. After a change, the document must be signed again. */
export const forgetOutdatedSignature = async (context: Context, invoice: InvoiceRow) => {
  if (!invoice.eta_submitted_at) return
  const [last] = await context.db
    .select()
    .from(invoiceSignatures)
    .where(eq(invoiceSignatures.invoice_id, invoice.id))
    .orderBy(desc(invoiceSignatures.id))
    .limit(1)
  if (last?.document === (await serializeInvoice(context, invoice))) return
  invoice.eta_submitted_at = null
  await context.db.update(invoices).set({ eta_submitted_at: null }).where(eq(invoices.id, invoice.id))
}
