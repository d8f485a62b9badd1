/*
 * Brings everything that depends on a saved or canceled document in line with it, or throws a
 * `Refusal`. `followInvoice` is the entry: it posts the journal, checks notes made by hand and
 * returns, syncs order and payments, moves stock and finally reads the costs back into the row.
 * The earlier row, `before`, steers most branches: without it the document is new, and if it was
 * unpublished, payments treat the invoice as new too.
 */
import { sellsTheSame, takeBack } from '@contract/invoice-returns'
import { isReturn, noteTypeOf } from '@contract/invoices'
import { modelClass } from '@contract/models'
import { minorUnits } from '@contract/money'
import { sumOf } from '@contract/values'
import { eq } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { idsOf } from '../../core/record'
import { invalid, Refusal } from '../../core/refusal'
import { filled } from '../../core/texts'
import {
  checkNoPlan,
  collect,
  collectInCash,
  enteredToday,
  followDate,
  forgetCash,
  installmentsOf,
  syncPayable,
} from '../payments'
import { findOrder, keepUnitsFree, syncInvoicedOrder } from '../sales'
import { automaticNoteOf, concernsStock, movedFor, moveWhatIsOpen } from '../stock'
import { stockTransactions } from '../stock/tables'
import { costAsMoved } from './costs'
import { findInvoice, isPublished, postInvoice, returnsOf } from './documents'
import { invoiceLines, invoiceReference } from './lines'
import { invoiceItems, type InvoiceRow } from './tables'
import { texts } from './texts'

// What follows when a document is saved or canceled: its journal, order, payments and stock.

/** Returns cannot exceed the sale, and they have the same terms as the invoice. */
const checkReturns = async (context: Context, sale: InvoiceRow) => {
  const returns = await returnsOf(context, sale.id)
  if (!returns.length) return
  const terms = ['customer_id', 'currency', 'currency_rate'] as const
  if (!isPublished(sale) || returns.some(back => terms.some(term => back[term] !== sale[term])))
    throw new Refusal(409, texts.has_returns)

  // Each further return is rounded separately, so the sum may differ by a cent.
  const beyond = minorUnits(sumOf(returns, 'currency_total') - sale.currency_total, sale.currency)
  // Each return beyond the first may add one cent of rounding. Three returns may exceed the sale
  // by two cents but not by three, and a single return by nothing.
  if (beyond >= returns.length) throw new Refusal(409, texts.returned_too_much)

  const goods = returns.filter(({ type }) => type === 'bounce_invoice')
  const back = await context.db
    .select()
    .from(invoiceItems)
    .where(among(invoiceItems.invoice_id, idsOf(goods)))
  const lines = await invoiceLines.stored(context, sale.id)
  // Lines without an item are left out here, so the amount check above is what limits them. Credit
  // notes count there too, but not in these quantities.
  const [over] = takeBack(lines, back).excess.filter(({ item_id }) => item_id)
  if (over) {
    const { name: item, sale_line_id } = over
    const same = lines.filter(line => (sale_line_id ? line.id === sale_line_id : sellsTheSame(line, over)))
    throw new Refusal(409, filled(texts.returned_too_many, { item, sold: sumOf(same, 'quantity') }))
  }
}

/** Whoever has the goods that storekeepers have moved by hand stays the customer of a published document. */
const checkNotes = async (context: Context, invoice: InvoiceRow, before: InvoiceRow) => {
  const kept =
    isPublished(invoice) &&
    noteTypeOf(invoice) &&
    invoice.customer_id === before.customer_id &&
    invoice.currency === before.currency
  const byHand = eq(stockTransactions.automatic, false)
  // Looks for notes only when the document stops being published, no longer calls for a note, or
  // changes customer or currency. Other edits pass this check.
  if (!kept && (await movedFor(context, [invoiceReference(invoice.id)], byHand)).size)
    throw new Refusal(409, texts.has_notes)
}

const followStock = async (context: Context, invoice: InvoiceRow, { moveGoods }: Wishes) => {
  const document = invoiceReference(invoice.id)
  const note = await automaticNoteOf(context, document)
  const chosen = moveGoods ? invoice.warehouse_id : null
  if (moveGoods && !chosen && (await concernsStock(context, document))) throw invalid({ warehouse_id: 'required' })
  // Without a wish to move goods, an existing automatic note still follows the document in its own
  // warehouse. With neither, no stock moves.
  const warehouse_id = chosen ?? note?.warehouse_id
  if (warehouse_id) await moveWhatIsOpen(context, document, { warehouse_id, date: invoice.invoice_date })
}

/** The day on which the money came that was entered together with an invoice. */
const paidAt = ({ paid_at, invoice_date }: InvoiceRow) => paid_at ?? invoice_date

const followPaymentType = async (context: Context, invoice: InvoiceRow, wishes: Wishes, before?: InvoiceRow) => {
  const document = invoiceReference(invoice.id)
  // A draft that is published now counts as new although `before` exists. So its down payment is
  // collected at this point, and not again when the published invoice is saved later.
  const isNew = !before || !isPublished(before)
  const changed = isNew || before.payment_type !== invoice.payment_type
  const payment = {
    method: invoice.payment_method ?? undefined,
    bank_account_id: invoice.bank_account_id ?? undefined,
    notes: invoice.payment_notes ?? undefined,
    completed_at: paidAt(invoice),
  }
  if (!isNew) await followDate(context, document, paidAt(before), paidAt(invoice))
  if (invoice.payment_type === 'cash') {
    if (!changed) return
    const order = isNew && invoice.sales_order_id ? await findOrder(context, invoice.sales_order_id) : undefined
    const isPlanned = [before, order].some(agreed => agreed?.payment_type === 'installment') || order?.is_renewal
    if (isPlanned) await checkNoPlan(context, document)
    // Whoever chooses cash on a later day has received it now.
    const isLater = !isNew && !(await enteredToday(context))(before)
    await collectInCash(context, document, isLater ? { ...payment, completed_at: now(context) } : payment)
  } else if (isNew) {
    if (wishes.downPayment)
      await collect(context, [document], { ...payment, pay_at: paidAt(invoice), amount: wishes.downPayment })
  } else if (changed) {
    const rows = await installmentsOf(context, document)
    // Passes on only what was entered on the invoice itself. A payment that came from the order
    // stays, because the order needs it again if the invoice is canceled.
    const own = rows.filter(({ entered_on }) => entered_on === modelClass.invoice)
    await forgetCash(context, document, own)
  }
}

/** Additional requests that a member can make when saving a document. */
interface Wishes {
  moveGoods?: boolean
  downPayment?: number
}

/**
 * Call it after a document has been saved or canceled. It updates journal, order, payments and stock, or refuses the
 * change.
 */
export const followInvoice = async (
  context: Context,
  invoice: InvoiceRow,
  before?: InvoiceRow,
  wishes: Wishes = {},
) => {
  const published = isPublished(invoice)
  await postInvoice(context, invoice)
  if (before) await checkNotes(context, invoice, before)

  if (invoice.type === 'invoices') {
    if (before) await checkReturns(context, invoice)
    // The earlier order counts too, so an invoice that has dropped its order still reaches the
    // sync. An unpublished invoice passes null and thereby gives its order up.
    if (invoice.sales_order_id || before?.sales_order_id)
      await syncInvoicedOrder(context, invoice, published ? invoice.sales_order_id : null)
  }
  if (before || invoice.sales_order_id) await syncPayable(context, invoiceReference(invoice.id))
  if (invoice.type === 'invoices' && published) await followPaymentType(context, invoice, wishes, before)

  // A return may have been moved from one sale to another, so both are checked and synced. The set
  // avoids doing it twice when they are the same.
  if (isReturn(invoice.type))
    for (const id of new Set([before?.reference_id, invoice.reference_id])) {
      const sale = await findInvoice(context, id ?? null)
      if (!sale) continue
      await checkReturns(context, sale)
      if (before && sale.sales_order_id) await keepUnitsFree(context, sale.sales_order_id)
      await syncPayable(context, invoiceReference(sale.id))
    }
  if (before || wishes.moveGoods) await followStock(context, invoice, wishes)
  // Comes after the stock has moved, since the moves can change the costs. It writes into the
  // caller's row, and leaves it as it is if no costs are found for it.
  Object.assign(invoice, (await costAsMoved(context, [invoice.id])).get(invoice.id))
}
