import { invoiceNumber, invoiceState, isReturn, noteTypeOf } from '@contract/invoices'
import { modelClass } from '@contract/models'
import { and, eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { credit, debit, post, reversed, unpost, type AccountRef } from '../books'
import { definePayable } from '../payments'
import { defineChainedDocument, orderReference } from '../sales'
import { defineStockSource } from '../stock'
import { invoiceLines, invoiceReference } from './lines'
import { isLive } from './sums'
import { invoices, type InvoiceRow } from './tables'

// What a sales document is to the books, the payments, the stock and the chains.

export const isPublished = (invoice: InvoiceRow) => invoiceState(invoice) === 'published'

export const findInvoice = async ({ db }: Context, id: number | null) =>
  id ? (await db.select().from(invoices).where(eq(invoices.id, id))).at(0) : undefined

/** The published returns and credit notes of an invoice. */
export const returnsOf = ({ db }: Context, id: number) =>
  db
    .select()
    .from(invoices)
    .where(and(eq(invoices.reference_id, id), isLive))

const partyOf = ({ customer_id }: InvoiceRow): AccountRef =>
  customer_id ? { type: modelClass.customer, id: customer_id } : 'walkIn'

const orderOf = ({ sales_order_id }: InvoiceRow) => (sales_order_id ? [orderReference(sales_order_id)] : [])

/** The documents whose notes move the goods of this one. */
export const movedBy = (invoice: InvoiceRow) => [invoiceReference(invoice.id), ...orderOf(invoice)]

export const postInvoice = async (context: Context, invoice: InvoiceRow) => {
  const { type, branch_id, currency, currency_rate: rate, invoice_date: date } = invoice
  if (type === 'quotations') return
  const source = invoiceReference(invoice.id)
  const kind = type === 'invoices' ? 'invoice' : type
  if (!isPublished(invoice)) return unpost(context, source, kind)
  const lines = [
    debit(partyOf(invoice), invoice.currency_total),
    debit('taxPrepaid', invoice.currency_extra_tax_amount),
    debit('discountGiven', invoice.currency_total_discount_amount),
    credit(isReturn(type) ? 'returns' : 'sales', invoice.currency_subtotal),
    credit('vatOut', invoice.currency_taxes),
    credit('shipping', invoice.currency_shipping_cost),
  ]
  await post(context, source, kind, {
    ...{ date, branch_id, currency, rate, number: invoiceNumber(invoice) },
    lines: isReturn(type) ? reversed(lines) : lines,
  })
}

definePayable(modelClass.invoice, async (context, id) => {
  const invoice = await findInvoice(context, id)
  if (!invoice) return
  const open = invoice.type === 'invoices' && isPublished(invoice)
  return {
    is: 'invoice',
    state: open ? 'open' : invoice.is_canceled ? 'canceled' : 'draft',
    total: invoice.currency_total,
    returns: open ? (await returnsOf(context, id)).map(({ currency_total }) => currency_total) : [],
    currency: invoice.currency,
    rate: invoice.currency_rate,
    account: partyOf(invoice),
    branch_id: invoice.branch_id,
    date: invoice.invoice_date,
    name: invoice.to_name,
    order: orderOf(invoice)[0],
  }
})

defineStockSource(modelClass.invoice, async (context, id) => {
  const invoice = await findInvoice(context, id)
  const moves = invoice && isPublished(invoice) && noteTypeOf(invoice.type)
  if (!moves) return
  const sale = await findInvoice(context, invoice.reference_id)
  return {
    moves,
    party_id: invoice.customer_id,
    lines: await invoiceLines.stored(context, id),
    along: orderOf(invoice),
    undoes: sale ? [invoiceReference(sale.id), ...orderOf(sale)] : [],
  }
})

defineChainedDocument(invoices, record => {
  const invoice = record as InvoiceRow
  if (invoice.type === 'quotations') return
  return {
    document: { type: isReturn(invoice.type) ? modelClass.bouncedInvoice : modelClass.invoice, id: invoice.id },
    customer_id: invoice.customer_id,
    member_id: invoice.member_id,
    follows: invoice.reference_id ? invoiceReference(invoice.reference_id) : orderOf(invoice)[0],
    state: { status: invoiceState(invoice) },
  }
})
