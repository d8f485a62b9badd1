/*
 * Builds the records that the API gives out for purchase invoices, orders and returns, by adding
 * computed fields to table rows. A field gets a whole batch of rows and answers with one value per
 * row in the same order, so values are matched by index throughout. Some fields also read the
 * records as filled so far, which makes their order binding: the covered amount needs the paid
 * amount, the paid status needs both, and an order's sums need its items.
 */
import { groupsOf } from '@contract/groups'
import { roundMoney, sumMoney } from '@contract/money'
import type { BilledPart } from '@contract/purchases'
import { exactSum } from '@contract/values'
import { and, eq, isNull, ne, sql, type SQL } from 'drizzle-orm'
import { numberOf } from '../../core/branch-numbers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { dealt, idsOf, one, only, record, type Field, type RecordFrom } from '../../core/record'
import { bankAccounts, treasuries } from '../books/tables'
import { attachedFiles } from '../files/record'
import { shortItem } from '../items'
import { leftOfLines, notesOf } from '../stock'
import { stockLines, stockTransactions as notes } from '../stock/tables'
import { shortSupplier } from '../suppliers'
import { shortMember } from '../team/members'
import { coveredAmounts } from './debts'
import { invoiceKind, orderKind, returnKind, stateOf, type Kind } from './kinds'
import * as tables from './tables'
import type { DocumentRow, InvoiceRow } from './tables'

interface Settled {
  total: number
  currency: string
  paid_amount: number
  covered_amount: number
}

/**
 * The total is compared first, so a document with a total of 0 is 'paid' although nothing was
 * settled. With a total of 100, 40 paid and 60 covered give 'paid', 40 alone gives 'partly_paid',
 * and nothing gives 'unpaid'.
 */
const paidStatus = ({ total, currency, paid_amount, covered_amount }: Settled) => {
  const settled = sumMoney([paid_amount, covered_amount], currency)
  return settled >= total ? 'paid' : settled > 0 ? 'partly_paid' : 'unpaid'
}

const coveredField = (kind: Kind) => async (context: Context, rows: DocumentRow[], records: Settled[]) => {
  // Only open documents that their own payments leave short can draw on the supplier's account.
  // Here paid_amount must already be in the records.
  const open = rows.filter((row, index) => stateOf(row) === 'open' && records[index].paid_amount < row.total)
  // The row object itself is the key, so the lookup below works only with the very objects in
  // `rows`. Rows that were left out above get 0.
  const amounts = new Map(
    (await coveredAmounts(context, kind, open)).map((amount, index) => [
      open[index],
      roundMoney(amount, open[index].currency),
    ]),
  )
  return rows.map(row => amounts.get(row) ?? 0)
}

/**
 * Lets the database work out one value per document from an expression over the document's table.
 */
const reckoned =
  <Value>({ table }: Kind, value: SQL<Value>): Field<Value> =>
  async ({ db }, rows) => {
    // The inner select keeps the table names on the columns of the expression. Drizzle drops them
    // from columns that stand directly in a selected expression of a one-table query, and `id`
    // could then mean that of an inner table.
    const found = await db
      .select({ id: table.id, value: sql<Value>`(select ${value})` })
      .from(table)
      .where(among(table.id, idsOf(rows)))
    // The query has no order of its own, so the values are dealt back to the rows by id. An id is
    // found at most once, hence the first value is the only one.
    return dealt(
      rows,
      found.map(({ id, value }) => [id, value]),
    ).map(([value]) => value)
  }

/**
 * The goods that have moved for each document: through its own notes, or through the note from which it was created. Only
 * its own notes name its lines.
 */
const movedOn = async ({ db }: Context, { type }: Kind, rows: (DocumentRow & Partial<InvoiceRow>)[]) => {
  const billed = rows.flatMap(row => row.reference_id ?? [])
  // The type is needed beside the id, because documents of different kinds can share an id.
  const own = and(eq(notes.reference_type, type), among(notes.reference_id, idsOf(rows)), ne(notes.state, 'canceled'))
  const { item_id, quantity, source_line_id } = stockLines
  const found = await db
    .select({ note: notes.id, document: notes.reference_id, item_id, quantity, source_line_id })
    .from(notes)
    .innerJoin(stockLines, eq(stockLines.transaction_id, notes.id))
    .where(sql`${own} or ${among(notes.id, billed)}`)
    .orderBy(stockLines.id)
  // The rows found carry no document type, so a billed note must be kept from a document that
  // merely shares its number. If invoice 9 bills a note of order 7, that note would otherwise
  // count for invoice 7 as well.
  const ofBilled = new Set(billed)
  return rows.map(({ id, reference_id }) =>
    reference_id
      ? found.filter(({ note }) => note === reference_id).map(line => ({ ...line, source_line_id: null }))
      : found.filter(({ note, document }) => document === id && !ofBilled.has(note)),
  )
}

/**
 * Adds to each stored line how much of it has moved, worked out from what is still open: of a
 * quantity of 10 with 4 open, 6 are processed.
 */
const itemsField = (kind: Kind) => {
  const stored = kind.lines.field({ item: one('item_id', () => shortItem) })
  return async (context: Context, rows: DocumentRow[]) => {
    const [lines, moved] = [await stored(context, rows), await movedOn(context, kind, rows)]
    return lines.map((own, index) => {
      const { currency_rate } = rows[index]
      const open = leftOfLines(own, moved[index])
      return own.map((line, at) => ({
        ...line,
        processed_quantity: exactSum([line.quantity, -open[at]]),
        currency_rate,
      }))
    })
  }
}

/**
 * The fields that the short and the full records share. Those about payment must keep this order,
 * since each reads the ones before it.
 */
const headFields = (kind: Kind) => ({
  canceled: (_: Context, rows: DocumentRow[]) => rows.map(row => row.canceled_at !== null),
  supplier: one('supplier_id', () => shortSupplier),
  paid_amount: reckoned(kind, kind.paid),
  /** What else on the supplier's account settles it, such as goods that went back to him. */
  covered_amount: coveredField(kind),
  paid_status: (_context: Context, _rows: DocumentRow[], records: Settled[]) => records.map(paidStatus),
})

const documentFields = (kind: Kind) => ({
  ...headFields(kind),
  member: one('member_id', () => shortMember),
  items: itemsField(kind),
  files: attachedFiles(kind.table),
  wsm_transaction_count: reckoned(
    kind,
    sql<number>`(select count(*) from ${notes} where ${notesOf({ type: kind.type, id: kind.table.id })})`,
  ),
})

type Received = { items: { quantity: number; processed_quantity: number }[] }

/**
 * Reads the items from the finished part of the record and not from the row, so it has to come
 * after `items`.
 */
const sumOfLines = (name: keyof Received['items'][0]) => (_context: Context, _rows: unknown, orders: Received[]) =>
  orders.map(({ items }) => exactSum(items.map(line => line[name])))

/** How much of each order has been invoiced, in the order's currency. The oldest order comes first. */
const billedParts = async ({ db }: Context, orders: DocumentRow[]) => {
  const { purchaseInvoices: invoices, purchaseInvoiceItems: lines, purchaseOrders } = tables
  // An invoice leads to its order through the stock note that it bills. Canceled invoices are left
  // out, and so are those in another currency, whose amounts could not be set against the order's.
  const found = await db
    .select({ order: notes.reference_id, invoice: invoices, line: lines })
    .from(invoices)
    .innerJoin(notes, eq(notes.id, invoices.reference_id))
    .innerJoin(purchaseOrders, eq(purchaseOrders.id, notes.reference_id))
    .innerJoin(lines, eq(lines.invoice_id, invoices.id))
    .where(
      and(
        eq(notes.reference_type, orderKind.type),
        among(notes.reference_id, idsOf(orders)),
        isNull(invoices.canceled_at),
        eq(invoices.currency, purchaseOrders.currency),
      ),
    )
    .orderBy(invoices.id, lines.position)
  return dealt(
    orders,
    found.map(row => [row.order, row]),
  ).map(rows =>
    [...groupsOf(rows, ({ invoice }) => invoice.id).values()].map((own): BilledPart => {
      // The join repeats the invoice on each of its lines, so its own costs are taken once, from
      // the first. A group has at least one row.
      const { shipping_cost, other_cost, discount_amount } = own[0].invoice
      // Inside this callback discount_amount is the line's. The one returned below is the
      // invoice's.
      const items = own.map(({ line: { item_id, price, quantity, discount_amount, tax_amount } }) => ({
        item_id,
        price,
        quantity,
        discount_amount,
        tax_amount,
      }))
      return { shipping_cost, other_cost, discount_amount, items }
    }),
  )
}

const namedWallet = (table: typeof treasuries | typeof bankAccounts, column: string) =>
  one(column, () => only(record(table), ['id', 'name', 'currency']))

/**
 * The payment details take the place of rows here, because the wallet ids are inside them and not
 * in columns of the invoice.
 */
const advanceWallet = async (context: Context, rows: InvoiceRow[]) => {
  const details = rows.map(row => row.adv_payment_details)
  const treasury = await namedWallet(treasuries, 'treasury_id')(context, details)
  const bank = await namedWallet(bankAccounts, 'bank_account_id')(context, details)
  return rows.map((_, index) => ({ treasury: treasury[index], bank_account: bank[index] }))
}

/** An invoice inside its payments. */
export const shortInvoice = record(tables.purchaseInvoices, headFields(invoiceKind))

export const invoiceRecord = record(tables.purchaseInvoices, {
  ...documentFields(invoiceKind),
  adv_payment_wallet: advanceWallet,
  reference_display_id: reckoned(
    invoiceKind,
    sql<string | null>`(select ${numberOf(notes)} from ${notes} where ${notes.id} = pms_invoices.reference_id)`,
  ),
})

/**
 * The two sums follow the shared fields because they add up the `items` that those provide.
 */
export const orderRecord = record(tables.purchaseOrders, {
  ...documentFields(orderKind),
  items_sum_quantity: sumOfLines('quantity'),
  items_sum_processed_quantity: sumOfLines('processed_quantity'),
  billed: billedParts,
})

export const returnRecord = record(tables.purchaseReturns, documentFields(returnKind))

export type PmsInvoice = RecordFrom<typeof invoiceRecord>
export type ShortPmsInvoice = RecordFrom<typeof shortInvoice>
export type PmsPurchaseOrder = RecordFrom<typeof orderRecord>
export type PmsBounceInvoice = RecordFrom<typeof returnRecord>
/**
 * Taken from returns, but the lines of all three kinds are built by the same field.
 */
export type PmsInvoiceItem = PmsBounceInvoice['items'][number]
