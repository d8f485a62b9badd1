import { modelClass } from '@contract/models'
import { decimalsOf } from '@contract/money'
import { and, eq, isNull, sql, type SQL } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { baseCurrency } from '../common/exchange-rates'
import { paidOutOn } from '../payments'
import { notesOf } from '../stock'
import { stockTransactions } from '../stock/tables'
import { documentLines } from './lines'
import * as tables from './tables'
import { purchaseInvoices as invoices, purchaseOrders as orders, type DocumentTable, type LineTable } from './tables'

/** One of the three kinds of purchase documents. */
export interface Kind {
  type: string
  table: DocumentTable
  lineTable: LineTable
  lines: ReturnType<typeof documentLines>
  /** How much has been paid for a document, in its currency. */
  paid: SQL<number>
}

const kind = (type: string, table: DocumentTable, lineTable: LineTable, paid: SQL<number>): Kind => ({
  type,
  table,
  lineTable,
  paid,
  lines: documentLines(lineTable),
})

const paidOnInvoice = paidOutOn(modelClass.pmsInvoice, sql`pms_invoices.id`)

/** An order is paid through the invoices for its receiving notes. */
const paidOnOrder = sql<number>`(
  select coalesce(sum(${paidOnInvoice}), 0) from ${invoices} join ${stockTransactions} on stock_transactions.id = pms_invoices.reference_id
  where ${notesOf({ type: modelClass.pmsPurchaseOrder, id: sql`pms_purchase_orders.id` })}
    and pms_invoices.currency = pms_purchase_orders.currency)`

export const invoiceKind = kind(modelClass.pmsInvoice, invoices, tables.purchaseInvoiceItems, paidOnInvoice)
export const orderKind = kind(modelClass.pmsPurchaseOrder, orders, tables.purchaseOrderItems, paidOnOrder)
/** A return reduces what the company owes the supplier, and cannot be paid. */
export const returnKind = kind(
  modelClass.pmsBounceInvoice,
  tables.purchaseReturns,
  tables.purchaseReturnItems,
  sql`0::numeric`,
)

export const isPublished = ({ table }: Kind) => and(eq(table.is_draft, false), isNull(table.canceled_at))!

/**
 * How much the books show as paid for documents, in the company's currency. Payments reduce the supplier's account at
 * the document's exchange rate.
 */
export const paidWorth = async (context: Context, { table, paid }: Kind) =>
  sql<number>`round(${paid} * ${table.currency_rate}, ${decimalsOf(await baseCurrency(context))}::int)`

export const stateOf = ({ canceled_at, is_draft }: tables.DocumentRow) =>
  canceled_at ? 'canceled' : is_draft ? 'draft' : 'open'
