/*
 * Serves the HTTP endpoints for sales documents: listing and exporting one series at a time,
 * showing, creating, updating, cancelling and making stock notes. Most requests pass through
 * invoiceResource, which joins the field list, filters, completion and checks, and whose saved
 * hook brings files, goods and payments in line after a write. Handlers first find the document
 * with namedInvoice, so one of the wrong series is answered as missing. Create and update then
 * share one answer step, which adds the neighbouring documents and, where goods still wait, a
 * hint. Cancelling and making notes call holdBooks before they read the document they change.
 */
import { amountNames } from '@contract/invoice-returns'
import { invoiceState, invoiceTypes, issuerSettings, noteTypeOf } from '@contract/invoices'
import { roundMoney } from '@contract/money'
import { hasOpenGoods } from '@contract/stock-transactions'
import { isTruthy } from '@contract/values'
import { and, asc, desc, eq, gt, lt, or, sql, type SQL } from 'drizzle-orm'
import type { Purpose } from '../../core/access'
import { adding, done } from '../../core/answers'
import { asking, reshaped } from '../../core/asking'
import { storedDocument } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { del, get, post, put, type Endpoint } from '../../core/endpoint'
import { takingLines } from '../../core/lines'
import { asId, asNumber, asObject } from '../../core/query'
import { forbidden, invalid, notFound, Refusal } from '../../core/refusal'
import { byTextOf, during, matches, resource } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { holdBooks } from '../books'
import { baseCurrency } from '../common/exchange-rates'
import { byCustomerPhone, soughtDigits } from '../customers'
import { customers } from '../customers/tables'
import { attachFiles } from '../files/record'
import { settingValue } from '../settings/values'
import { movedFor, moveWhatIsOpen } from '../stock'
import { mustWorkIn } from '../warehouses'
import { invoicesOfTeam, openInvoices } from './access'
import { checkInvoice, completeInvoice } from './check'
import { findInvoice, isPublished, leftToReturn, goodsOfSale } from './documents'
import { followInvoice } from './follow'
import { invoiceLines, invoiceReference } from './lines'
import { invoiceRecord } from './record'
import { invoiceSheet } from './sheet'
import { forgetOutdatedSignature } from './signatures'
import { byNumber, isLive, isOverdueIn, isSale, paymentStatus } from './sums'
import { invoices, type InvoiceRow } from './tables'
import { texts } from './texts'

// Invoices, quotations, returns and credit notes: their list, and what can be done with them.

export const invoicesPath = 'modules/invoices/invoices'

/**
 * Conditions for the state filter. Cancelling leaves is_draft as it was, so the draft condition
 * must also rule out canceled rows; otherwise a canceled draft would show up under both states.
 */
const states: Record<string, SQL | undefined> = {
  published: isLive,
  draft: and(eq(invoices.is_draft, true), eq(invoices.is_canceled, false)),
  canceled: eq(invoices.is_canceled, true),
}

/**
 * Looks in the name written on the document as well as the company name of the linked customer,
 * since the two can differ.
 */
const byCustomerName = (name: unknown) =>
  or(matches([invoices.to_name], name), byTextOf(invoices.customer_id, [customers.company_name])(name))

const byPhone = (phone: unknown, context: Context) => {
  const ofCustomer = byCustomerPhone(invoices.customer_id)(phone, context)
  // When the customer search gives no condition, the phone filter gives none either. Otherwise a
  // document matches by its own phone, where the digits may stand anywhere in the stored value, or
  // by its customer's.
  return ofCustomer && or(sql`${invoices.to_phone}->>'value' like ${`%${soughtDigits(phone)}%`}`, ofCustomer)
}

/** With automatic invoicing, the seller moves the goods. Otherwise only storekeepers do. */
const checkMayMove = async (
  context: Context,
  note: NonNullable<ReturnType<typeof noteTypeOf>>,
  warehouse_id: number | null | undefined,
) => {
  // The permission name is built from the note type, so a delivery_note needs
  // wsm_modify_delivery_note_transactions.
  const isStorekeeper = context.can(`wsm_modify_${note}_transactions`)
  const automatic = (await settingValue(context, 'wsm', 'invoicing_method')) === 'auto'
  // The wsm app is required in every case. With it, either automatic invoicing or the storekeeper
  // permission is enough; a user with neither is refused.
  if (!context.tenant.apps.includes('wsm') || !(automatic || isStorekeeper)) throw forbidden()
  // The warehouse is checked only without automatic invoicing, and only if one is given. A missing
  // warehouse passes here, so a caller that needs one must ask for it itself, as makeNote does.
  if (!automatic && warehouse_id) await mustWorkIn(context, warehouse_id)
  return { isStorekeeper }
}

/**
 * The field list leaves out is_canceled and canceled_at, which cancelInvoice sets on its own path.
 * A new column that forms should save has to be added to the list.
 */
export const invoiceResource = resource(invoicesPath, invoiceRecord, {
  fields: [
    'type',
    'is_draft',
    'invoice_date',
    'due_date',
    'po',
    'member_id',
    'from_name',
    'from_email',
    'from_phone',
    'from_address',
    'client_type',
    'customer_id',
    'customer_branch_id',
    'to_name',
    'to_email',
    'to_phone',
    'to_address',
    'targetable_type',
    'targetable_id',
    'target_type',
    'sales_order_id',
    'service_order_id',
    'reference_id',
    'warehouse_id',
    'currency',
    'custom_currency_rate',
    'tax_type',
    'tax_value',
    'price_includes_tax',
    'discount_type',
    'discount_value',
    'total_discount_type',
    'total_discount_value',
    'extra_tax',
    'currency_shipping_cost',
    'payment_type',
    'pay_starts_at',
    'pay_ends_at',
    'down_payment',
    'paid_at',
    'payment_method',
    'bank_account_id',
    'payment_notes',
    'terms',
    'notes',
    'signature_text',
    'signature_image',
    'template_id',
    'receiver_type',
  ],
  lines: { items: invoiceLines },
  scope: openInvoices,
  narrowed: invoicesOfTeam,
  search: ['display_id', 'to_name', 'po'],
  filters: [
    'type',
    'customer_id',
    'payment_type',
    'sales_order_id',
    'reference_id',
    'targetable_type',
    'targetable_id',
  ],
  where: {
    display_id: byNumber,
    invoice_number: byNumber,
    date_range: (range, context) => during(invoices.invoice_date, range, context),
    customer: byCustomerName,
    phone_number: byPhone,
    // Object.hasOwn keeps inherited names out: a state of "constructor" gives no condition instead
    // of a function. Unknown states also give none.
    state: state => (Object.hasOwn(states, state) ? states[state] : undefined),
    // Payment status is asked of sales only, so returns and other documents drop out of the list
    // as soon as this filter is set.
    status: status => (status ? sql`${isSale} and ${paymentStatus} = ${String(status)}` : undefined),
    payment_due_days: (band, context) => (asId(band) ? isOverdueIn(context, asId(band)!) : undefined),
  },
  sheet: invoiceSheet,
  rangedExport: 'GET',
  // The exchange rate is read from the request body and handed over separately, because
  // currency_rate is not among the fields above.
  complete: (context, values, before, lines, former) =>
    completeInvoice(context, values, before, lines, former, asNumber(context.body.currency_rate)),
  check: checkInvoice,
  async saved(context, invoice, body, before) {
    const owner = { type: invoices, id: invoice.id }
    await attachFiles(context, owner, body.logo_file_ids, 'company_logo')
    await attachFiles(context, owner, body.signature_file_ids, 'signature')

    // Goods move only if the request asks for it, the document is published and its kind takes a
    // note. In all other cases note stays undefined and followInvoice is told not to move goods.
    const note = isTruthy(body.validate_wsm_stock) && isPublished(invoice) ? noteTypeOf(invoice) : undefined
    if (note) await checkMayMove(context, note, invoice.warehouse_id)
    // The sent amount wins, then the stored one, then 0. An update without down_payment on a
    // document holding 40 keeps 40, while a sent 0 is not skipped, because ?? passes over only
    // null and undefined.
    const downPayment = roundMoney(asNumber(body.down_payment) ?? before?.down_payment ?? 0, invoice.currency)
    await followInvoice(context, invoice, before, { moveGoods: Boolean(note), downPayment })
    await forgetOutdatedSignature(context, invoice)
  },
})

/** The document that a request names. If it does not belong to the requested series, it counts as missing. */
export const namedInvoice = async (context: Context, id: unknown, type?: unknown, purpose?: Purpose) => {
  const invoice = await invoiceResource.row(context, id, purpose)
  // Without a type the series is not checked; makeNote relies on this, as it compares the kind of
  // note instead.
  if (type && type !== invoice.type) throw notFound()
  return invoice
}

/**
 * Renames a form's fields to the names of the columns. The form sends 0 if there is no bank account, and a phone object
 * even without a number.
 */
const asColumns = ({ invoiceable_id, paid_amount, ...body }: Context['body']): Context['body'] => ({
  ...body,
  ...(invoiceable_id !== undefined && { customer_id: invoiceable_id }),
  ...(paid_amount !== undefined && { down_payment: paid_amount }),
  ...('bank_account_id' in body && {
    bank_account_id: Number(body.bank_account_id) === 0 ? null : body.bank_account_id,
  }),
  ...(body.to_phone !== undefined && !asObject(body.to_phone).value && { to_phone: null }),
})

/**
 * A missing or unknown type falls back to invoices, so a list is never left without a series.
 */
const seriesOf = ({ query }: Context) => invoiceTypes.find(type => type === query.type) ?? 'invoices'

/**
 * The type, branch and display_id place a document among its neighbours; the whole object also
 * goes to leftToReturn.
 */
type Numbered = Pick<InvoiceRow, 'id' | 'type' | 'branch_id' | 'display_id' | 'reference_id'>

/** Further fields for the answer with a single document. */
const withNeighbours = async <Invoice extends Numbered>(context: Context, invoice: Invoice) => {
  const { type, branch_id, display_id } = invoice
  // The query is replaced by type and branch alone, so filters or a search in the current request
  // do not change which documents count as neighbours.
  const series = await invoiceResource.listed({ ...context, query: { type, branch_id } })
  // Takes the first row on one side, so the order must run away from the current document:
  // descending for previous, ascending for next. With 3, 5 and 8 in the series, document 5 gets 3
  // and 8, and document 8 gets null as next.
  const nearest = async (side: SQL, order: SQL) =>
    (await context.db.select({ id: invoices.id }).from(invoices).where(and(series, side)).orderBy(order).limit(1)).at(0)
  return {
    ...invoice,
    previous: (await nearest(lt(invoices.display_id, display_id), desc(invoices.display_id)))?.id ?? null,
    next: (await nearest(gt(invoices.display_id, display_id), asc(invoices.display_id)))?.id ?? null,
    left: await leftToReturn(context, invoice),
  }
}

const show = async (context: Context) => {
  const invoice = await namedInvoice(context, context.params.id, context.query.type)
  return { data: await withNeighbours(context, (await invoiceRecord.complete(context, [invoice]))[0]) }
}

/** Default values for programs, which may leave out these fields. Forms always send them. */
const defaultsOf = async (context: Context) => {
  const defaults: Context['body'] = { invoice_date: now(context).toISOString() }
  // Only fields absent from the body get a default; a sent null stays null. The setting is not
  // even read for a field that was sent.
  for (const [field, key] of Object.entries({ ...issuerSettings, currency: 'currency' }))
    if (context.body[field] === undefined) defaults[field] = await settingValue(context, 'invoices', key)
  // If the request brought its own currency, defaults.currency is undefined here and the base
  // currency is not looked up.
  if (defaults.currency === '') defaults.currency = await baseCurrency(context)
  return defaults
}

type SavedInvoice = Awaited<ReturnType<typeof invoiceResource.create>>

/** Whoever has just published a document is told that its goods still wait for their note. */
const saved = async (context: Context, text: 'created' | 'updated', invoice: SavedInvoice, before?: InvoiceRow) => {
  const answer = storedDocument(context, text, invoices, await withNeighbours(context, invoice))
  // True when this save made the document published: it is published now and was not before. A
  // newly created document has no former row, so being published is enough.
  const isNew = invoiceState(invoice) === 'published' && !(before && isPublished(before))
  const note = isNew && context.tenant.apps.includes('wsm') && noteTypeOf(invoice)
  // Price-only lines are left out before looking for open goods, so a document with nothing else
  // gets the plain answer.
  if (!note || !hasOpenGoods(invoice.items.filter(line => !line.is_price_only))) return answer
  // Goods that have never left do not come back.
  const sale = note === 'refund_note' && (await findInvoice(context, invoice.reference_id))
  // For a refund note, the goods moved for the original sale are looked up. If there are none,
  // nothing can come back and the hint is dropped.
  if (sale && !(await movedFor(context, (await goodsOfSale(context, sale)).by)).size) return answer
  return adding(context, answer, note === 'delivery_note' ? texts.leave_by_note : texts.back_by_note)
}

const create = async (context: Context) => {
  const defaults = await defaultsOf(context)
  // Defaults are spread first, so whatever the form sent overrides them, including the invoice
  // date.
  const body = reshaped(context.body, sent => ({ ...defaults, ...asColumns(sent) }))
  const created = await invoiceResource.create(context, body)
  return saved(context, 'created', created)
}

const update = async (context: Context) => {
  // The row is read before the write because saved compares both states to tell whether this
  // update published the document.
  const before = await namedInvoice(context, context.params.id, context.body.type)
  const updated = await invoiceResource.update(context, before.id, reshaped(context.body, asColumns))
  return saved(context, 'updated', updated, before)
}

const updateField = async (context: Context) => {
  const { params, body } = context
  // Just these two fields can be changed singly; any other name in the path is answered as not
  // found.
  if (!['member_id', 'template_id'].includes(params.field)) throw notFound()
  const { id } = await namedInvoice(context, params.id, body.type)
  return done(context, 'updated', await invoiceResource.update(context, id, { [params.field]: body.value }))
}

export const cancelInvoice = async (context: Context, id: unknown) => {
  await holdBooks(context)
  const before = await namedInvoice(context, id, context.query.type, 'update')
  // A document can be canceled once; a second attempt gets a 409. Drafts may be canceled too.
  if (invoiceState(before) === 'canceled') throw new Refusal(409, texts.frozen)
  const canceled = { is_canceled: true, canceled_at: now(context), down_payment: 0 }
  // The follow-up runs on the changed row with the former one beside it, and without the options
  // for moving goods or a down payment that the saved hook passes.
  return updateRow(context, invoiceRecord, before, canceled, after => followInvoice(context, after, before))
}

/** A second request does not create another note. It updates the existing one to the present lines. */
const makeNote = (note: 'delivery_note' | 'refund_note') => async (context: Context) => {
  const warehouse_id = asId(context.params.warehouse)
  // The right to move goods is checked before the warehouse is required, so a user without it is
  // refused even when the warehouse is missing.
  const { isStorekeeper } = await checkMayMove(context, note, warehouse_id)
  if (!warehouse_id) throw invalid({ warehouse_id: 'required' })
  await holdBooks(context)
  // A storekeeper needs only view access to the document, since the permission for notes has been
  // checked. Others, who come this far through automatic invoicing, need update access.
  const invoice = await namedInvoice(context, context.params.id, undefined, isStorekeeper ? 'view' : 'update')
  // Guards against asking for the wrong kind of note, such as a delivery note for a return, and
  // against drafts and canceled documents.
  if (noteTypeOf(invoice) !== note || !isPublished(invoice)) throw new Refusal(409, texts.takes_no_note)
  // The note takes the date of the invoice, not the day of the request.
  const made = await moveWhatIsOpen(context, invoiceReference(invoice.id), { warehouse_id, date: invoice.invoice_date })
  // The invoice takes over the warehouse only when a note came about. If nothing was open, it
  // stays unchanged and the answer carries null.
  if (made) await context.db.update(invoices).set({ warehouse_id }).where(eq(invoices.id, invoice.id))
  return done(context, texts.note_made, made ? { id: made.id, type: made.type } : null)
}

/** Lists and exports contain documents of only one series. */
const ofSeries = (endpoint: Endpoint): Endpoint => ({
  ...endpoint,
  answer: context => {
    const type = seriesOf(context)
    // The type comes last, so it replaces one sent inside the filters. The same value is set in
    // both places to keep them from disagreeing.
    const filters = { ...asObject(context.query.filters), type }
    return endpoint.answer(asking(context, { type, filters }))
  },
})

const { list, export: exported } = invoiceResource.endpoints
const one = `${invoicesPath}/{id}`
/** The amounts in the company's currency are rounded here, and the stock knows what the goods have cost. */
const saving = { ...takingLines('items'), ignores: [...amountNames, 'currency_total_cost'] }

/**
 * Deleting cancels the document and keeps its row. The pdf route takes the type from the body,
 * which is why it puts it into the query that show reads.
 */
export default [
  ...[list, exported].map(ofSeries),
  get(one, show),
  post(invoicesPath, create, saving),
  post(one, update, saving),
  put(`${one}/{field}`, updateField),
  del(one, async context => done(context, texts.canceled, await cancelInvoice(context, context.params.id))),
  // The client draws the document; this answers the data for it.
  post(`${invoicesPath}/pdf/{id}`, context => show({ ...context, query: { type: context.body.type } })),
  post(`${one}/delivery-note/{warehouse}`, makeNote('delivery_note')),
  post(`${one}/refund-note/{warehouse}`, makeNote('refund_note')),
]
