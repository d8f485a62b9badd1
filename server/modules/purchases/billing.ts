import { branchNumber } from '@contract/branch-number'
import { modelClass } from '@contract/models'
import { landedLines } from '@contract/purchases'
import { sumOf } from '@contract/values'
import { and, eq, isNull, ne, sql, type SQLWrapper } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import type { Context } from '../../core/context'
import { onEventOf } from '../../core/events'
import { Refusal, type FieldErrors } from '../../core/refusal'
import { filled } from '../../core/texts'
import { baseCurrency } from '../common/exchange-rates'
import { settingValue } from '../settings/values'
import { quantityOf, setReceiptCosts } from '../stock'
import { stockLines, stockTransactions } from '../stock/tables'
import { defineBilledNotes } from '../warehouses'
import { invoiceKind, stateOf } from './kinds'
import { itemsOf, type PurchaseLine } from './lines'
import { purchaseInvoices as invoices, type InvoiceRow } from './tables'
import { texts } from './texts'

// An invoice can be created from a receiving note. A note has only one such invoice, and it cannot contain more than
// was received.

const bills = (note: number | SQLWrapper) => and(eq(invoices.reference_id, note), isNull(invoices.canceled_at))

defineBilledNotes(note => sql`exists (select from ${invoices} where ${bills(note)})`)

const invoicesTakeOverCosting = (context: Context) => settingValue<boolean>(context, 'pms', 'pms_costing_takeover')

const linesOfNote = ({ db }: Context, id: number) =>
  db.select().from(stockLines).where(eq(stockLines.transaction_id, id))

export const faultsOfBilling = async (context: Context, invoice: InvoiceRow, lines: PurchaseLine[]) => {
  const { db } = context
  const { id, reference_id, reference_type } = invoice
  if (!reference_id && !reference_type)
    return (await invoicesTakeOverCosting(context)) ? { reference_type: texts.needs_note } : {}
  if (!reference_id || !reference_type) return { reference_id: 'required' } satisfies FieldErrors

  const [note] = await db.select().from(stockTransactions).where(eq(stockTransactions.id, reference_id))
  if (note?.type !== 'receiving_note' || note.state !== 'completed') return { reference_id: texts.unfit_note }
  const others = await db.$count(invoices, and(bills(note.id), ne(invoices.id, id ?? 0)))
  if (others || note.reference_type === modelClass.pmsInvoice) return { reference_id: texts.billed_already }
  if (note.supplier_id && note.supplier_id !== invoice.supplier_id) return { supplier_id: texts.other_supplier }

  const [received, catalogue] = [await linesOfNote(context, note.id), await itemsOf(context, lines)]
  const errors: FieldErrors = {}
  lines.forEach(({ item_id }, index) => {
    if (!item_id || catalogue.get(item_id)!.is_service) return
    const quantity = quantityOf(received, item_id)
    if (quantityOf(lines, item_id) > quantity)
      errors[`items.${index}.quantity`] = filled(texts.more_than_received, { quantity })
  })
  return errors
}

/** The cost of one unit of each item, according to an invoice and its settlement. */
const landedCosts = async (context: Context, invoice: InvoiceRow) => {
  const { settlement } = invoice
  const settled = settlement ? (settlement.shipping_cost + settlement.other_cost) * settlement.currency_rate : 0
  const items = await invoiceKind.lines.stored(context, invoice.id)
  const lines = landedLines({ ...invoice, items }, await baseCurrency(context), settled)
  const costs = new Map<number, number>()
  for (const { item_id, quantity } of lines) {
    const ofItem = lines.filter(line => line.item_id === item_id)
    if (item_id && quantity) costs.set(item_id, sumOf(ofItem, 'worth') / sumOf(ofItem, 'quantity'))
  }
  return costs
}

const restoreCosts = async (context: Context, note: number) => {
  if ((await linesOfNote(context, note)).some(line => line.landed_cost !== null)) await setReceiptCosts(context, note)
}

const isSameCost = (one: number | null = null, other: number | null) =>
  one === null || other === null ? one === other : Math.abs(one - other) <= 1e-9

/**
 * If invoices determine the costs, the goods of a note have the cost on its published invoice. Otherwise only those do that
 * came without a cost, as whoever has received them may not see any.
 */
export const costBilledNote = async (context: Context, invoice: InvoiceRow, before?: InvoiceRow) => {
  const { reference_id: note } = invoice
  if (before?.reference_id && before.reference_id !== note) await restoreCosts(context, before.reference_id)
  if (!note) return
  if (stateOf(invoice) !== 'open') await restoreCosts(context, note)
  else {
    const [received, costs] = [await linesOfNote(context, note), await landedCosts(context, invoice)]
    // What an older version has left an expense stays one, unless the invoice comes to another total.
    const isSame =
      before?.reference_id === note &&
      stateOf(before) === 'open' &&
      before.total === invoice.total &&
      received.every(({ landed_cost }) => landed_cost === null)
    if (!(await invoicesTakeOverCosting(context)))
      for (const { item_id, cost, landed_cost } of received)
        if (landed_cost === null && (cost || isSame)) costs.delete(item_id)
    // With new costs, all later stock is worked out again.
    if (!received.every(({ item_id, landed_cost }) => isSameCost(costs.get(item_id), landed_cost)))
      await setReceiptCosts(context, note, costs)
  }
}

const goodsIn = (lines: unknown) =>
  (lines as Pick<PurchaseLine, 'item_id' | 'quantity'>[]).map(line => `${line.item_id} ${line.quantity}`).sort()

// If a note has an invoice, its goods, supplier and state can no longer change. Its costs, dates and places can.
onEventOf(stockTransactions, async ({ db }, { name, record, changes, allChanges: { items } }) => {
  if (name !== 'updated') return
  const otherGoods = items && !isDeepStrictEqual(goodsIn(items[0]), goodsIn(items[1]))
  if (!otherGoods && !['state', 'supplier_id', 'reference_type', 'reference_id'].some(field => field in changes)) return
  const [invoice] = await db.select().from(invoices).where(bills(record.id))
  if (invoice) throw new Refusal(409, filled(texts.note_is_billed, { number: branchNumber(invoice) }))
})
