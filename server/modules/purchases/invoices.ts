/*
 * Serves purchase invoices, their settlements and the payments made for them. On loading, it also
 * registers invoices as something that can be paid and as a source of goods for receiving notes.
 * Saving, canceling and settling an invoice all end in `follow`, which books the journals, brings
 * the payable up to date, handles the advance and then the costs of the receiving note. An advance
 * is entered on the invoice, but becomes a payment of its own once the invoice is published.
 */
import { roundMoney } from '@contract/money'
import { isTruthy } from '@contract/values'
import { eq, inArray } from 'drizzle-orm'
import { done } from '../../core/answers'
import { isNumbered } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { post } from '../../core/endpoint'
import { readInput } from '../../core/input'
import { asObject } from '../../core/query'
import { faultsOfNegatives, invalid, Refusal, unlessRefused } from '../../core/refusal'
import { equals, resource } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { visibleRecord } from '../../core/visible-record'
import { credit, debit, holdBooks, postJournal } from '../books'
import { baseCurrency } from '../common/exchange-rates'
import { definePayable, followDate, pay, paymentRecord, syncPayable } from '../payments'
import { payments } from '../payments/tables'
import { defineStockSource } from '../stock'
import { costBilledNote, faultsOfBilling } from './billing'
import { coveredAmounts, ofDebtAge } from './debts'
import { base, documentEndpoints, findDocument, stockSourceOf, postingOf, supplierOf } from './documents'
import { invoiceKind, stateOf } from './kinds'
import { invoiceRecord, shortInvoice } from './record'
import { purchaseInvoices as invoices, type AdvanceDetails, type InvoiceRow } from './tables'
import { texts } from './texts'

const { type } = invoiceKind

definePayable(
  type,
  async (context, id) => {
    const invoice = await findDocument(context, invoices, id)
    if (!invoice) return
    const { total, currency, currency_rate: rate, branch_id, start_date: date } = invoice
    // What went back to the supplier, or was paid to him without naming an invoice, is not paid again.
    const [covered] = await coveredAmounts(context, invoiceKind, [invoice])
    return { state: stateOf(invoice), total, covered, currency, rate, branch_id, date, account: supplierOf(invoice) }
  },
  {
    key: 'pms_invoices',
    category: ['Purchase Invoices', 'فواتير المشتريات'],
    access: { app: 'pms', can: ['pms_invoices_create', 'pms_invoices_update'] },
    viewing: { app: 'pms', can: 'pms_supplier_payments_view' },
    record: () => shortInvoice,
  },
)

// If an invoice was created from a note, its goods have already been received.
defineStockSource(type, async (context, id) => {
  const invoice = await findDocument(context, invoices, id)
  return invoice?.reference_id ? undefined : stockSourceOf(context, invoiceKind, 'receiving_note', invoice)
})

/**
 * Tells whether the advance counts as a payment already. A draft never does, even if its advance
 * is marked as paid, so publishing it is what triggers the payment.
 */
const hasPaidAdvance = (invoice?: InvoiceRow) =>
  Boolean(invoice && stateOf(invoice) === 'open' && invoice.adv_payment_paid && invoice.adv_payment_amount > 0)

/**
 * Includes calculated amounts beside the entered ones. Totals are worked out before `complete`
 * below puts these fields back, so an amount missing here could differ from the payment that was
 * made.
 */
const advanceFields = [
  'percentage_adv_payment',
  'adv_payment_value',
  'adv_payment_amount',
  'currency_adv_payment',
  'adv_payment_paid',
  'adv_payment_details',
] as const

/**
 * Checks the way of paying against the columns of payments, so that `payAdvance` can later use it
 * as it is. A refusal about a single column is reported for the whole field, as the form knows
 * only that one.
 */
const readAdvance = async (context: Context, sent: unknown) => {
  const { check_number, is_bank_payment, ...chosen } = asObject(sent)
  const read = await unlessRefused(readInput(context, payments, ['method', 'treasury_id', 'bank_account_id'], chosen))
  if (!read) throw invalid({ adv_payment_details: 'wrong' })
  // A number is kept only for checks and is stored as text: 77 becomes "77". With other methods it
  // is dropped.
  const isNumbered = read.method === 'check' && ['string', 'number'].includes(typeof check_number)
  const is_bank = isTruthy(is_bank_payment) || undefined
  return { ...read, is_bank, ...(isNumbered && { check_number: String(check_number) }) } as AdvanceDetails
}

/**
 * The payment takes its date and rate from the invoice. The check number moves into `details`, and
 * the rest of the stored way of paying becomes fields of the payment.
 */
const payAdvance = (context: Context, invoice: InvoiceRow) => {
  const { check_number, ...way } = invoice.adv_payment_details
  const { id, adv_payment_amount: amount, start_date: paid_at, currency_rate } = invoice
  const values = { ...way, amount, paid_at, currency_rate, details: { check_number } }
  return pay(context, { type, id }, values, { isAdvance: true })
}

/**
 * Books up to two journals for the same invoice, told apart by their names: one for the document
 * and one for its settlement, which may have another currency and date.
 */
export const postInvoice = async (context: Context, invoice: InvoiceRow) => {
  const source = { type, id: invoice.id }
  const posting = postingOf(invoice)
  await postJournal(context, source, 'pms_invoice', posting)
  if (!invoice.settlement) return
  const { shipping_cost, other_cost, currency, currency_rate: rate, created_at } = invoice.settlement
  // When the invoice is no longer open, the costs become 0 instead of the journal being skipped,
  // so the settlement does not keep its former amounts. While it is open, 40 for shipping and 10
  // for other costs debit purchases and credit accrued costs with 50.
  const costs = stateOf(invoice) === 'open' ? shipping_cost + other_cost : 0
  const lines = [debit('purchases', costs), credit('accrued', costs)]
  // Only branch and number are kept from the invoice's posting; everything else is the
  // settlement's own.
  await postJournal(context, source, 'pms_settlement', {
    ...posting,
    date: new Date(created_at),
    currency,
    rate,
    lines,
  })
}

const follow = async (context: Context, invoice: InvoiceRow, before?: InvoiceRow) => {
  await postInvoice(context, invoice)
  await syncPayable(context, { type, id: invoice.id })
  // The `else` belongs to the inner `if`. An advance is paid once, when the invoice first meets
  // the conditions; on later saves, the existing payment only follows the invoice's date.
  if (hasPaidAdvance(invoice))
    if (before && hasPaidAdvance(before))
      await followDate(context, { type, id: invoice.id }, before.start_date, invoice.start_date)
    else await payAdvance(context, invoice)
  // Called for invoices without a note too, since the one before may have named a note whose costs
  // have to be restored.
  await costBilledNote(context, invoice, before)
}

/** An invoice has one settlement, in its own currency or in the company's. A second one replaces the first. */
const saveSettlement = async (context: Context) => {
  const invoice = (await visibleRecord(context, type, context.params.id, { hold: true })) as InvoiceRow
  await holdBooks(context)
  if (stateOf(invoice) !== 'open') throw new Refusal(409, texts.not_published)
  const currency = context.body.currency || invoice.currency
  const costs = (await readInput(context, invoices, ['shipping_cost', 'other_cost'], context.body)) as InvoiceRow
  const errors = faultsOfNegatives(costs, ['shipping_cost', 'other_cost'])
  // Only these two currencies are possible, because the rate below is known only for them.
  if (![invoice.currency, await baseCurrency(context)].includes(currency)) errors.currency = 'wrong'
  if (Object.keys(errors).length) throw invalid(errors)

  // The rate turns costs into the company's currency: 12 in an invoice's currency at 3.75 count as
  // 45, while costs already in the company's currency have rate 1. A replacement keeps the first
  // date, so its journal stays on that day.
  const settlement = {
    shipping_cost: roundMoney(costs.shipping_cost, currency),
    other_cost: roundMoney(costs.other_cost, currency),
    currency,
    currency_rate: currency === invoice.currency ? invoice.currency_rate : 1,
    created_at: invoice.settlement?.created_at ?? now(context).toISOString(),
  }
  // Passes the invoice as it was before, so `follow` sees that an advance has been paid already
  // and does not pay it again.
  const saved = await updateRow(context, invoiceRecord, invoice, { settlement }, after =>
    follow(context, after, invoice),
  )
  return done(context, 'updated', saved)
}

/**
 * Turns a condition on invoices into one on their payments. Without a condition the result is
 * empty too, and the list is not narrowed.
 */
const ofInvoices = ({ db }: Context, where: ReturnType<typeof equals>) =>
  where && inArray(payments.payable_id, db.select({ id: invoices.id }).from(invoices).where(where))

export default [
  ...documentEndpoints({
    path: 'invoices',
    kind: invoiceKind,
    record: invoiceRecord,
    rights: { view: 'pms_invoices_view', create: 'pms_invoices_create', update: 'pms_invoices_update' },
    proposes: 'invoice_id',
    movedBy: texts.come_by_note,
    fields: ['due_days', 'delivered_at', 'payment_type', 'custom_currency_rate', 'reference_type', 'reference_id'],
    where: { payment_due_days: ofDebtAge(invoiceKind) },
    async complete(context, invoice, before) {
      // After an advance has become a payment, it can be changed only as a payment.
      if (hasPaidAdvance(before)) for (const name of advanceFields) Object.assign(invoice, { [name]: before![name] })
      else invoice.adv_payment_details = await readAdvance(context, invoice.adv_payment_details)
      // Only an invoice without payments becomes a draft again. So its advance was taken back, and is not paid by itself again.
      if (hasPaidAdvance(before) && invoice.is_draft) invoice.adv_payment_paid = false
    },
    check: (context, invoice, _before, lines) => faultsOfBilling(context, invoice, lines),
    follow,
  }),
  post(`${base}/invoices/{id}/settlement`, saveSettlement, { can: 'pms_invoices_update' }),
  ...resource(`${base}/suppliers/payments`, paymentRecord, {
    methods: ['list', 'get'],
    fields: [],
    rights: { view: 'pms_supplier_payments_view' },
    // The filters below compare only `payable_id`, and another kind of document can have the same
    // id, so the type has to be fixed here.
    scope: () => eq(payments.payable_type, type),
    filters: ['method'],
    where: {
      supplier_id: (id, context) => ofInvoices(context, equals(invoices.supplier_id, id)),
      // Looks for the invoice's number, not its id, despite the name of the filter.
      invoice_id: (number, context) => ofInvoices(context, isNumbered(invoices, number)),
    },
  }),
]
