/*
 * Fills in what a sales document needs before it is saved and names the fields that do not fit.
 * completeInvoice runs four steps in a fixed order and writes what each one returns back into the
 * caller's `values`, so a later step sees what the earlier ones have settled; prices and repairs
 * follow last. checkInvoice changes neither values nor lines: it returns errors by field, but
 * throws if goods moved by hand would be taken off. Both look at the stored row overlaid with the
 * new values. The map of origins is shared by the whole process, and other modules fill it through
 * defineInvoiceOrigin.
 */
import { isReturn } from '@contract/invoices'
import { modelClass } from '@contract/models'
import { valueCasts } from '@contract/values'
import { and, eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { guardChanges } from '../../core/events'
import { invalid, namedIn, Refusal, type FieldErrors } from '../../core/refusal'
import { visibleRecord } from '../../core/visible-record'
import { holdBooks } from '../books'
import { invoiceTemplates } from '../central/tables'
import { documentRate } from '../common/exchange-rates'
import { pickableCustomers } from '../customers'
import { customerBranches, customers } from '../customers/tables'
import { findOrder, visibleOrder } from '../sales'
import { salesOrders } from '../sales/tables'
import { keptOf, movedFor, quantityOf } from '../stock'
import { stockTransactions } from '../stock/tables'
import { members } from '../team/tables'
import { invoicesFor } from './access'
import { findInvoice, isPublished, leftToReturn, movedBy } from './documents'
import { invoiceReference, priceInvoice, type InvoiceLine } from './lines'
import { completeRepairs } from './repairs'
import { invoices, type InvoiceRow } from './tables'
import { texts } from './texts'

// Completes a document before it is saved, and refuses what does not fit.

type Step = (
  context: Context,
  invoice: InvoiceRow,
  before: InvoiceRow | undefined,
  lines: InvoiceLine[],
) => Promise<Partial<InvoiceRow>>

/**
 * Keyed by `targetable_type`. Defining a type a second time replaces its earlier function.
 */
const origins = new Map<string, Step>()

/**
 * For apps further up: a function for invoices that are created from their records. It completes the invoice or refuses
 * it. `before` is the stored invoice if it was created from the same record already. An invoice can never be separated
 * from its record.
 */
export const defineInvoiceOrigin = (type: string, complete: Step) => void origins.set(type, complete)

guardChanges(async ({ db }, { table, before, after }) => {
  // With an `after` the order lives on, so only its removal is looked at here.
  if (table !== salesOrders || after) return
  const drafts = and(
    eq(invoices.sales_order_id, before.id),
    eq(invoices.is_draft, true),
    eq(invoices.is_canceled, false),
  )
  // Published and canceled documents do not count, so they do not hold the order back here.
  if (await db.$count(invoices, drafts)) throw new Refusal(409, texts.order_drafted)
})

/** An invoice that is created from an order, or from a call with an order, belongs to that order. */
const origin: Step = async (context, invoice, before, lines) => {
  const { type, targetable_type, targetable_id } = invoice
  // A new document has no `before`, so this is true even if its target is null (null is not
  // undefined). That is why the uses below also ask for a target.
  const moved = targetable_id !== before?.targetable_id || targetable_type !== before?.targetable_type
  // A return copies its invoice, but it was not created from the invoice's call or order.
  if (isReturn(type) && invoice.reference_id) {
    const { target_type } = (await findInvoice(context, invoice.reference_id)) ?? invoice
    // These nulls are written over whatever the request sent, so a return cannot carry a target or
    // an order of its own.
    const none = { targetable_type: null, targetable_id: null, sales_order_id: null, service_order_id: null }
    return { target_type, ...none }
  }
  // Only a new link is looked up. An unchanged one is left alone, so whoever saves the document
  // again need not have access to its record.
  const target =
    moved && targetable_id
      ? await namedIn('targetable_id', visibleRecord(context, targetable_type, targetable_id, { toChange: true }))
      : undefined
  if (type !== 'invoices') return { sales_order_id: null, service_order_id: null }
  // A draft that is now being published with the same link. The lookup above skipped that link, so
  // the order is looked for again here.
  const isOrphan = targetable_type === modelClass.salesOrder && targetable_id && !moved && !invoice.is_draft
  if (isOrphan && before?.is_draft && !(await findOrder(context, targetable_id)))
    throw new Refusal(409, texts.order_deleted)
  if (before && moved && origins.has(before.targetable_type ?? '')) throw new Refusal(409, texts.keeps_origin)

  const orders = new Map<string | null, number | undefined>([
    [modelClass.salesOrder, target?.id],
    [modelClass.crmCall, target?.sales_order_id],
  ])
  // The stored order goes before the new target's. If the document belongs to order 7 and is now
  // linked to order 9, it inherits 7. Other types of target give no order.
  const inherited: number | null = before?.sales_order_id ?? orders.get(targetable_type) ?? null
  const sales_order_id = invoice.sales_order_id ?? inherited
  // An order that the request names itself needs its own check; an inherited one does not. A null
  // that is sent falls back to the inherited order, so it does not cut the link.
  if (sales_order_id !== inherited)
    await namedIn('sales_order_id', visibleOrder(context, sales_order_id, { toChange: true }))
  const complete = targetable_id ? origins.get(targetable_type ?? '') : undefined
  // After a change of link the origin gets no `before`, as the stored values came from another
  // record.
  const own = await complete?.(context, invoice, moved ? undefined : before, lines)
  // The origin's values are spread last, so they win over the order and the empty service order.
  return { sales_order_id, service_order_id: null, ...own }
}

/**
 * The customer of the original sale. He stays the customer of the document even if another member now looks after him.
 */
const followedCustomer = async (context: Context, { type, reference_id, sales_order_id }: InvoiceRow) => {
  const sale = isReturn(type) && reference_id ? await findInvoice(context, reference_id) : undefined
  return (sale ?? (sales_order_id ? await findOrder(context, sales_order_id) : undefined))?.customer_id
}

const recipient: Step = async (context, invoice, before) => {
  const { db } = context
  const { client_type, customer_id, customer_branch_id, to_name } = invoice
  if (client_type === 'anonymous') return { customer_id: null, customer_branch_id: null }
  if (!customer_id) throw invalid({ customer_id: 'required' })
  // The stored customer and the one of the original sale or order pass without the limit to
  // pickable customers. `and` ignores an undefined condition, so only the id is compared then.
  const known = [before?.customer_id, await followedCustomer(context, invoice)].includes(customer_id)
  const allowed = known ? undefined : pickableCustomers(context)
  const [customer] = await db
    .select({ name: customers.company_name })
    .from(customers)
    .where(and(eq(customers.id, customer_id), allowed))
  if (!customer) throw invalid({ customer_id: 'missing_record' })
  const ofCustomer = and(eq(customerBranches.id, customer_branch_id!), eq(customerBranches.customer_id, customer_id))
  if (customer_branch_id && !(await db.$count(customerBranches, ofCustomer)))
    throw invalid({ customer_branch_id: 'missing_record' })
  return { to_name: to_name ?? customer.name }
}

const rate =
  (typed: number | undefined): Step =>
  async (context, invoice, before) => {
    const { currency, reference_id, invoice_date } = invoice
    // Anything that is not a return of a known invoice loses its reference here.
    if (!isReturn(invoice.type) || !reference_id)
      return { reference_id: null, currency_rate: await documentRate(context, currency, typed, before, invoice_date) }
    if (reference_id !== before?.reference_id)
      await namedIn('reference_id', visibleRecord(context, modelClass.invoice, reference_id, { toChange: true }))
    const sale = (await findInvoice(context, reference_id))!
    if (sale.type !== 'invoices' || !isPublished(sale))
      throw invalid({ reference_id: texts.unfit_reference }, texts.unfit_reference)
    // A return takes over the rate of its sale, so both must be in the same currency. If 100 were
    // sold at 3.75, a return of 40 takes back 150, whatever the rate is today.
    for (const field of ['customer_id', 'currency'] as const)
      if (sale[field] !== invoice[field]) throw invalid({ [field]: texts.as_invoice }, texts.as_invoice)
    return { currency_rate: sale.currency_rate }
  }

/** The caller can choose only a member whose invoices he may also change later. */
const seller: Step = async (context, { member_id, sales_order_id }, before) => {
  // A seller who stays is not checked again, and a missing or null value keeps him.
  if (before && (member_id ?? before.member_id) === before.member_id) return { member_id: before.member_id }
  const served = invoicesFor(context, members.id)
  const serves = (id: number) => context.db.$count(members, and(eq(members.id, id), served))
  if (member_id) {
    if (!(await serves(member_id))) throw invalid({ member_id: 'missing_record' })
    return {}
  }
  const ofOrder = sales_order_id && (await findOrder(context, sales_order_id))?.member_id
  // If the order's seller is out of reach for the current member, the document goes to the current
  // member instead of being refused.
  return { member_id: ofOrder && (await serves(ofOrder)) ? ofOrder : context.member!.id }
}

/**
 * These amounts are cast before pricing and refused if they are below zero.
 */
const entered = [
  'tax_value',
  'discount_value',
  'total_discount_value',
  'currency_shipping_cost',
  'down_payment',
] as const

/**
 * A PNG or JPEG as a data URL, with at most 400,000 characters after the comma.
 */
const drawnSignature = /^data:image\/(png|jpeg);base64,[\w+/=]{1,400000}$/

/** Nobody takes goods off a published document that its notes, or those of its order, have moved by hand. */
const checkMoved = async (context: Context, invoice: InvoiceRow, ...versions: InvoiceLine[][]) => {
  // The new lines come first, the stored ones second. Lines that bill a service order are left out
  // of both.
  const [lines, former] = versions.map(all => all.filter(line => !line.service_order_id))
  const lowered = new Set(former.flatMap(({ item_id }) => item_id ?? []))
  // Starts with every stored item and drops those whose quantity has not gone down. A Set may lose
  // the current element during its loop without skipping others.
  for (const item of lowered) if (quantityOf(lines, item) >= quantityOf(former, item)) lowered.delete(item)
  if (!lowered.size) return
  const moved = await movedFor(context, movedBy(invoice), eq(stockTransactions.automatic, false))
  const kept = await keptOf(context, invoiceReference(invoice.id), moved)
  // If 5 pieces were moved by hand and are still out, lowering a line from 8 to 6 passes, but
  // lowering it to 4 is refused.
  for (const item of lowered)
    if ((kept.get(item) ?? 0) > quantityOf(lines, item)) throw new Refusal(409, texts.has_notes)
}

export const checkInvoice = async (
  context: Context,
  values: Readonly<Partial<InvoiceRow>>,
  before: InvoiceRow | undefined,
  { items: lines }: { items: InvoiceLine[] },
  former: { items: InvoiceLine[] },
) => {
  const { db } = context
  const invoice = { ...before, ...values } as InvoiceRow
  // Runs only if the document was published and stays so. Drafts and cancellations skip it.
  if (before && isPublished(before) && isPublished(invoice)) await checkMoved(context, before, lines, former.items)
  const { pay_starts_at, pay_ends_at, signature_image, to_phone, template_id } = invoice
  const errors: FieldErrors = {}
  for (const field of entered) if (invoice[field] < 0) errors[field] = 'not_negative'
  // A negative amount is reported at the discount of its line, so the third line gives
  // `items.2.discount_value`.
  lines.forEach(({ currency_amount }, index) => {
    if (currency_amount < 0) errors[`items.${index}.discount_value`] = texts.discount_too_high
  })
  // The limit never falls below 0. With a subtotal of -5, a discount of 0 adds no second error to
  // that of the line.
  if (invoice.currency_total_discount_amount > Math.max(0, invoice.currency_subtotal))
    errors.total_discount_value = texts.discount_too_high
  const day = 86_400_000
  // The start may be later than the end by less than 24 hours, so a start at 15:00 with an end at
  // midnight of the same day passes.
  if (pay_starts_at && pay_ends_at && pay_starts_at.getTime() - pay_ends_at.getTime() >= day)
    errors.pay_ends_at = texts.before_start
  if (signature_image && !drawnSignature.test(signature_image)) errors.signature_image = 'wrong'
  if (to_phone && typeof to_phone.value !== 'string') errors.to_phone = 'wrong'
  // A template that was stored before is not looked up again, so its removal does not block later
  // changes.
  const isChosen = template_id && template_id !== before?.template_id
  if (isChosen && !(await db.$count(invoiceTemplates, eq(invoiceTemplates.id, template_id))))
    errors.template_id = 'missing_record'
  return errors
}

/** Completes the values that a request sends for a document, and works out its prices. `typedRate` is its exchange rate, if it sends one. */
export const completeInvoice = async (
  context: Context,
  values: Partial<InvoiceRow>,
  before: InvoiceRow | undefined,
  { items }: { items: InvoiceLine[] },
  former: { items: InvoiceLine[] },
  typedRate?: number,
) => {
  if (before?.is_canceled) throw new Refusal(409, texts.frozen)
  if (before && (values.type ?? before.type) !== before.type) throw invalid({ type: 'wrong' })
  await holdBooks(context)
  // A function, because `values` changes after each step. A copy made once would miss what the
  // steps have added.
  const invoice = () => ({ ...before, ...values }) as InvoiceRow
  // The order matters: `origin` settles the sales order, which `recipient` and `seller` read, and
  // `recipient` settles the customer, whom `rate` compares with that of the sale.
  for (const step of [origin, recipient, rate(typedRate), seller])
    Object.assign(values, await step(context, invoice(), before, items))
  for (const field of entered)
    values[field] = valueCasts.number(invoice()[field], field === 'total_discount_value' ? 10 : 4)
  // Quotations and returns have no payment plan of their own; being cash also sets their down
  // payment to 0 below.
  if (invoice().type !== 'invoices') values.payment_type = 'cash'
  const left = isReturn(invoice().type) ? await leftToReturn(context, invoice()) : undefined
  Object.assign(values, await priceInvoice(context, { ...invoice(), left }, items))
  // Once the customer has changed, the former lines are withheld, so the repairs are judged as if
  // none had been billed here before.
  await completeRepairs(context, invoice(), items, before?.customer_id === invoice().customer_id ? former.items : [])
  // The down payment is collected when the invoice is published. From then on it is a normal installment.
  if (!invoice().is_draft || (before && !before.is_draft) || invoice().payment_type === 'cash') values.down_payment = 0
}
