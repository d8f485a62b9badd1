import { modelClass } from '@contract/models'
import type { WsmTransactionType } from '@contract/stock-transactions'
import { and, eq, ne, or, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { Context } from '../../core/context'
import type { Reference } from '../books'
import { stockLines, stockTransactions } from './tables'
import { thousandths, unit } from './valuation'

/** What a document has to say about the notes that are made from it. */
export interface StockSource {
  /** The one kind of note that it takes. */
  moves: WsmTransactionType
  /** Its customer or supplier. */
  party_id: number | null
  /** Costs and prices are for one unit, in the company's currency. Lines without an item, and services, move nothing. */
  lines: { item_id: number | null; quantity: number; cost?: number; price?: number; expires_at?: string | null }[]
  /** Documents whose notes move the same goods: an invoice's order, and an order's invoice. */
  along?: Reference[]
  /** Of a return: the documents whose deliveries come back, at the value at which they left. */
  undoes?: Reference[]
}

type Load = (context: Context, id: number) => Promise<StockSource | undefined>

const sources = new Map<string, Load>()

/** Lets notes be made from a kind of document. One that takes none, such as a draft, loads as nothing. */
export const defineStockSource = (type: string, load: Load) => void sources.set(type, load)

export const loadSource = (context: Context, { type, id }: Reference) => sources.get(type)?.(context, id)

/** The notes of a document that still count, pending ones too. Its id may be a column. */
export const notesOf = ({ type, id }: { type: string; id: number | SQLWrapper }) =>
  and(
    ne(stockTransactions.state, 'canceled'),
    type === modelClass.salesOrder
      ? eq(stockTransactions.sales_order_id, id)
      : and(eq(stockTransactions.reference_type, type), eq(stockTransactions.reference_id, id)),
  )!

/** How much of each item the notes of these documents have moved or hold. */
export const movedFor = async ({ db }: Context, documents: Reference[], where?: SQL) => {
  const moved = await db
    .select({ item_id: stockLines.item_id, quantity: sql<number>`sum(${stockLines.quantity})` })
    .from(stockLines)
    .innerJoin(stockTransactions, eq(stockTransactions.id, stockLines.transaction_id))
    .where(and(or(...documents.map(notesOf)) ?? sql`false`, where))
    .groupBy(stockLines.item_id)
  return new Map(moved.map(({ item_id, quantity }) => [item_id, quantity]))
}

/** How much of each line of a document is done, where the lines of one item are served in their order. */
export const processedQuantities = (
  lines: Pick<StockSource['lines'][0], 'item_id' | 'quantity'>[],
  moved: Map<number, number>,
) => {
  const left = new Map<number | null, number>([...moved].map(([item, quantity]) => [item, thousandths(quantity)]))
  return lines.map(({ item_id, quantity }) => {
    const done = Math.min(thousandths(quantity), left.get(item_id) ?? 0)
    left.set(item_id, (left.get(item_id) ?? 0) - done)
    return done / unit
  })
}
