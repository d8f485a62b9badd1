/*
 * Loads sales documents with their lines and describes them to the other modules. postInvoice
 * writes the journal entry of a published document and removes it otherwise. The calls to
 * definePayable, defineStockSource and defineChainedDocument run on import and register functions
 * that answer for a document; those for payments and stock load it anew by its id, and give
 * nothing if it is not there. Whether a document is published decides most answers. What goods a
 * sale has moved comes from goodsOfSale, which serves both deliveries and returns.
 */
import { invoiceNumber, invoiceState, isReturn, noteTypeOf } from '@contract/invoices'
import { leftOfSale, subtotalOf } from '@contract/invoice-returns'
import { modelClass } from '@contract/models'
import { and, eq } from 'drizzle-orm'
import { knownByNumber } from '../../core/branch-numbers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { idsOf } from '../../core/record'
import { credit, debit, postJournal, reversed, unpostJournal, type AccountRef, type Reference } from '../books'
import { definePayable } from '../payments'
import { defineChainedDocument, orderReference, rateOfPayments } from '../sales'
import { defineStockSource } from '../stock'
import { invoiceLines, invoiceReference, type InvoiceLine } from './lines'
import { isLive } from './sums'
import { invoiceItems, invoices, type InvoiceRow } from './tables'

// How a sales document appears to the books, the payments, the stock, and related documents.

export const isPublished = (invoice: InvoiceRow) => invoiceState(invoice) === 'published'

/**
 * A null id gives undefined without a query, so callers can pass an empty reference as it is.
 */
export const findInvoice = async ({ db }: Context, id: number | null) =>
  id ? (await db.select().from(invoices).where(eq(invoices.id, id))).at(0) : undefined

/** The published returns and credit notes of an invoice. */
export const returnsOf = ({ db }: Context, id: number) =>
  db
    .select()
    .from(invoices)
    .where(and(eq(invoices.reference_id, id), isLive))

/** How much of a sale can still be returned, not counting this document. */
export const leftToReturn = async (context: Context, { id, type, reference_id }: Partial<InvoiceRow>) => {
  // An invoice is its own sale, while a return or credit note points to it by its reference.
  const sale = await findInvoice(context, (type === 'invoices' ? id : reference_id) ?? null)
  // Without a published sale there is nothing to measure against, so the result is undefined
  // rather than zero.
  if (!sale || !isPublished(sale)) return
  // If 10 were sold, another return took 3 and this one has stored 4, then 7 are left for it.
  // Counting its own 4 would leave only 3 when it is saved again.
  const returns = (await returnsOf(context, sale.id)).filter(back => back.id !== id)
  // One query fetches the lines of the sale and all its returns; `withLines` then deals them out
  // by document and keeps their order.
  const lines = await context.db
    .select()
    .from(invoiceItems)
    .where(among(invoiceItems.invoice_id, [sale.id, ...idsOf(returns)]))
    .orderBy(invoiceItems.position)
  const withLines = (invoice: InvoiceRow) => ({
    ...invoice,
    items: lines.filter(({ invoice_id }) => invoice_id === invoice.id),
  })
  return leftOfSale(withLines(sale), returns.map(withLines))
}

/**
 * Sales without a customer share one account, that of walk-in customers.
 */
const partyOf = ({ customer_id }: InvoiceRow): AccountRef =>
  customer_id ? { type: modelClass.customer, id: customer_id } : 'walkIn'

/**
 * A list of none or one, so that it can be spread into other lists. Who needs a single reference
 * takes the first.
 */
const orderOf = ({ sales_order_id }: InvoiceRow) => (sales_order_id ? [orderReference(sales_order_id)] : [])

/** The documents whose notes move the goods of this document. */
export const movedBy = (invoice: InvoiceRow) => [invoiceReference(invoice.id), ...orderOf(invoice)]

const repairReference = (id: number) => ({ type: modelClass.afsServiceRequest, id })

/**
 * Lines that only carry a price move no goods, so they stay out of everything that concerns the
 * stock.
 */
const linesWithGoods = async (context: Context, { id }: InvoiceRow) =>
  (await invoiceLines.stored(context, id)).filter(line => !line.is_price_only)

/**
 * What an invoice has sold, what came back of it, and all documents by whose notes it left. `from` narrows this to the parts of
 * some service orders, or to what it sells from the stock (null).
 */
export const goodsOfSale = async (context: Context, sale: InvoiceRow, from?: (number | null)[]) => {
  const all = await linesWithGoods(context, sale)
  // Here null stands for the stock itself. If an invoice sells from the stock and bills service
  // order 7, `[null]` puts the parts of order 7 into `others`; without `from`, both places count
  // and `others` is empty.
  const places = new Set(from ?? [null, ...all.map(line => line.service_order_id)])
  const lines = all.filter(line => places.has(line.service_order_id))
  const others = all.filter(line => !places.has(line.service_order_id))
  const returns = await Promise.all((await returnsOf(context, sale.id)).map(back => linesWithGoods(context, back)))
  // What came back is left out only if its line points to one of the `others`. A returned line
  // that names no sale line still counts.
  return {
    lines,
    others,
    returned: returns.flat().filter(line => !others.some(({ id }) => id === line.sale_line_id)),
    by: [...places].flatMap((repair): Reference[] => (repair ? [repairReference(repair)] : movedBy(sale))),
  }
}

/** What a return takes back, from where its lines have sold it. If one of them does not tell that, it may be from anywhere. */
const undoneBy = async (context: Context, sale: InvoiceRow, lines: InvoiceLine[]) => {
  const sold = await linesWithGoods(context, sale)
  const origins = lines.map(line => sold.find(({ id }) => id === line.sale_line_id))
  // A line whose origin is unknown adds nothing, but one sold from the stock adds null, as flatMap
  // drops only empty lists.
  const from = origins.flatMap(line => (line ? line.service_order_id : []))
  // With three lines of which two are traced, the lengths differ and the whole sale is taken. The
  // same goes for a return without lines.
  return goodsOfSale(context, sale, from.length && from.length === lines.length ? from : undefined)
}

export const postInvoice = async (context: Context, invoice: InvoiceRow) => {
  const { type, branch_id, currency, currency_rate: rate, invoice_date: date } = invoice
  if (type === 'quotations') return
  const source = invoiceReference(invoice.id)
  // The kind is part of what finds the entry again, so posting and unposting must use the same
  // one.
  const kind = type === 'invoices' ? 'invoice' : type
  // Covers drafts and cancellations alike: an entry posted earlier does not outlive the published
  // state.
  if (!isPublished(invoice)) return unpostJournal(context, source, kind)
  // Uses the same converted amounts as the document, so that sales reports and the books never differ.
  const lines = [
    debit(partyOf(invoice), invoice.currency_total, { base: invoice.total }),
    debit('taxPrepaid', invoice.currency_extra_tax_amount, { base: invoice.extra_tax_amount }),
    debit('discountGiven', invoice.currency_total_discount_amount, { base: invoice.total_discount_amount }),
    credit(isReturn(type) ? 'returns' : 'sales', invoice.currency_subtotal, { base: subtotalOf(invoice) }),
    credit('vatOut', invoice.currency_taxes, { base: invoice.taxes }),
    credit('shipping', invoice.currency_shipping_cost, { base: invoice.shipping_cost }),
  ]
  // Debits and credits must be equal. With a subtotal of 100, a discount of 10 and taxes of 13.50,
  // the customer owes 103.50, and 103.50 + 10 equals 100 + 13.50. A return swaps the sides, so the
  // same positive amounts lower his debt.
  await postJournal(context, source, kind, {
    date,
    branch_id,
    currency,
    rate,
    number: invoiceNumber(invoice),
    lines: isReturn(type) ? reversed(lines) : lines,
  })
}

// Both types live in the same table and share one way of writing their number.
knownByNumber([modelClass.invoice, modelClass.bouncedInvoice], invoices, invoiceNumber)

definePayable(modelClass.invoice, async (context, id) => {
  const invoice = await findInvoice(context, id)
  if (!invoice) return
  // Only a published invoice can be open for payment, and only then are its returns looked up.
  const open = invoice.type === 'invoices' && isPublished(invoice)
  const returns = open ? await returnsOf(context, id) : []
  return {
    is: 'invoice',
    state: open ? 'open' : invoice.is_canceled ? 'canceled' : 'draft',
    total: invoice.currency_total,
    returns: returns.map(back => ({
      document: invoiceReference(back.id),
      number: invoiceNumber(back),
      date: back.invoice_date,
      amount: back.currency_total,
      worth: back.total,
      is_older: back.is_older,
    })),
    worth: invoice.total,
    currency: invoice.currency,
    rate: invoice.currency_rate,
    worth_rate: rateOfPayments({ ...invoice, sales: invoice.total, currency_sales: invoice.currency_total }),
    account: partyOf(invoice),
    branch_id: invoice.branch_id,
    date: invoice.invoice_date,
    due_on: invoice.due_date,
    is_older: invoice.is_older,
    name: invoice.to_name,
    order: orderOf(invoice)[0],
  }
})

defineStockSource(modelClass.invoice, async (context, id) => {
  const invoice = await findInvoice(context, id)
  // False or undefined unless the document is published and its kind moves goods, and then the
  // stock gets no answer.
  const moves = invoice && isPublished(invoice) && noteTypeOf(invoice)
  if (!moves) return
  const party_id = invoice.customer_id
  if (moves === 'refund_note') {
    const [lines, sale] = [await linesWithGoods(context, invoice), await findInvoice(context, invoice.reference_id)]
    // If the sale cannot be found, `undoes` is undefined, and the lines of the return stand alone.
    return { moves, party_id, lines, undoes: sale && (await undoneBy(context, sale, lines)) }
  }
  // The parts of repairs have left already.
  const { lines, returned, others } = await goodsOfSale(context, invoice, [null])
  // The parts of repairs go along as `handed_out`, so they are known but not among the lines to
  // deliver.
  return { moves, party_id, lines, returned, handed_out: others, along: orderOf(invoice) }
})

defineChainedDocument(invoices, record => {
  const invoice = record as InvoiceRow
  // Quotations stay out of the chain of documents.
  if (invoice.type === 'quotations') return
  return {
    document: { type: isReturn(invoice.type) ? modelClass.bouncedInvoice : modelClass.invoice, id: invoice.id },
    customer_id: invoice.customer_id,
    member_id: invoice.member_id,
    follows: invoice.reference_id ? invoiceReference(invoice.reference_id) : orderOf(invoice)[0],
    state: { status: invoiceState(invoice) },
  }
})
