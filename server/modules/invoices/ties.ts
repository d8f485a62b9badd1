import { isReturn } from '@contract/invoices'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { dealt, idsOf } from '../../core/record'
import { salesOrderItems } from '../sales/tables'
import { invoiceItems, type InvoiceRow } from './tables'

// Which line comes from which: that of an invoice from its order, and that of a return from its invoice. Forms hand the
// ids on. Programs do not, so for them the lines themselves must tell it.

type InvoiceItemRow = typeof invoiceItems.$inferSelect
type Sold = Pick<InvoiceItemRow, 'id' | 'item_id' | 'name' | 'quantity' | 'currency_price' | 'position'>
type Tied = Omit<Sold, 'id'> & Pick<InvoiceItemRow, 'order_line_id' | 'sale_line_id' | 'service_order_id'>

/**
 * An item is sold at a price, and anything else under a name. If several lines fit equally well, nobody can tell which it
 * was. An invoice has its lines in the order of those that it bills. No return takes back more than its line has sold.
 */
const likeliest = (line: Tied, sold: Sold[], inOrder: boolean) => {
  const [best, next] = sold
    .filter(({ item_id, quantity }) => item_id === line.item_id && (inOrder || quantity >= line.quantity))
    .map(({ id, name, currency_price, position }) => {
      const [named, priced] = [name === line.name, currency_price === line.currency_price].map(Number)
      const fit = line.item_id ? 1 + 4 * priced + 2 * named : 4 * named + 2 * priced
      return { id, fit: fit && fit + Number(inOrder && position === line.position) }
    })
    .toSorted((one, other) => other.fit - one.fit)
  return best?.fit && best.fit !== next?.fit ? best.id : null
}

const tied = (line: Tied, sold: Sold[], given: number | null, inOrder = false) =>
  sold.some(({ id, item_id }) => id === given && item_id === line.item_id) ? given : likeliest(line, sold, inOrder)

type Documented = Pick<InvoiceRow, 'type' | 'reference_id' | 'sales_order_id'>

/** Gives the lines of each document the ids of those from which they come. */
export const tieAll = async ({ db }: Context, documents: (Documented & { lines: Tied[] })[]) => {
  const orders = documents.map(({ type, sales_order_id }) => ({ id: (type === 'invoices' && sales_order_id) || 0 }))
  const sales = documents.map(({ type, reference_id }) => ({ id: (isReturn(type) && reference_id) || 0 }))
  const named = (rows: { id: number }[]) => idsOf(rows).filter(Boolean)
  const ordered = named(orders).length
    ? await db
        .select()
        .from(salesOrderItems)
        .where(among(salesOrderItems.order_id, named(orders)))
    : []
  const billed = named(sales).length
    ? await db
        .select()
        .from(invoiceItems)
        .where(among(invoiceItems.invoice_id, named(sales)))
    : []
  const ofOrders = dealt(
    orders,
    ordered.map(line => [line.order_id, line]),
  )
  const ofSales = dealt(
    sales,
    billed.map(line => [line.invoice_id, line]),
  )
  documents.forEach(({ lines }, index) => {
    for (const line of lines) {
      line.order_line_id = line.service_order_id ? null : tied(line, ofOrders[index], line.order_line_id, true)
      line.sale_line_id = tied(line, ofSales[index], line.sale_line_id)
    }
  })
}

/** The same for one document that is being saved. */
export const tieLines = async (context: Context, document: Documented, lines: Omit<Tied, 'position'>[]) => {
  const placed = lines.map((line, position) => ({ ...line, position }))
  await tieAll(context, [{ ...document, lines: placed }])
  placed.forEach(({ order_line_id, sale_line_id }, index) =>
    Object.assign(lines[index], { order_line_id, sale_line_id }),
  )
}
