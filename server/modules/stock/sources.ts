import { modelClass } from '@contract/models'
import type { WsmTransactionType } from '@contract/stock-transactions'
import { and, eq, isNull, ne, or, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import type { Reference } from '../books'
import { stockLines, stockTransactions } from './tables'
import { thousandths, unit } from './valuation'

// What documents say of the goods that they move, and what notes have moved of these.

interface SourceLine {
  id?: number | null
  item_id: number | null
  quantity: number
  cost?: number
  /** For incoming goods: the value of the whole quantity, if it cannot be divided exactly into unit costs. */
  worth?: number
  price?: number
  expires_at?: string | null
}

/** What a sale has sold, what came back of it on paper, and the documents whose notes have delivered it. */
export interface SoldGoods {
  lines: SourceLine[]
  returned?: Pick<SourceLine, 'item_id' | 'quantity'>[]
  by: Reference[]
}

/** What a document tells about the notes that are created from it. */
export interface StockSource {
  /** The only type of note that can be created from it. */
  moves: WsmTransactionType
  /** Its customer or supplier. */
  party_id: number | null
  /** Costs and prices are for one unit, in the company's currency. Services and lines without an item move nothing. */
  lines: SourceLine[]
  /** What it also sells, but another document has handed out, such as the parts of a repair. */
  handed_out?: SourceLine[]
  /** Documents whose notes move the same goods, such as an invoice and its order. */
  along?: Reference[]
  /** For returns of a sale. The goods come back at the value with which they left. */
  undoes?: SoldGoods
  /** For sales: the goods on their returns, whether they had left or not. */
  returned?: Pick<SourceLine, 'item_id' | 'quantity'>[]
}

type Load = (context: Context, id: number) => Promise<StockSource | undefined>

const sources = new Map<string, Load>()

/**
 * Allows notes to be created from a kind of document. `load` returns undefined for documents that allow none, such as
 * drafts.
 */
export const defineStockSource = (type: string, load: Load) => void sources.set(type, load)

export const loadSource = (context: Context, { type, id }: Reference) => sources.get(type)?.(context, id)

/** The valid notes of a document, including pending ones. The id can be a column. */
export const notesOf = ({ type, id }: { type: string; id: number | SQLWrapper }) =>
  and(
    ne(stockTransactions.state, 'canceled'),
    type === modelClass.salesOrder
      ? eq(stockTransactions.sales_order_id, id)
      : and(eq(stockTransactions.reference_type, type), eq(stockTransactions.reference_id, id)),
  )!

/** How much of each item the notes for these documents have moved or reserved. */
export const movedFor = async ({ db }: Context, documents: Reference[], where?: SQL) => {
  const moved = await db
    .select({ item_id: stockLines.item_id, quantity: sql<number>`sum(${stockLines.quantity})` })
    .from(stockLines)
    .innerJoin(stockTransactions, eq(stockTransactions.id, stockLines.transaction_id))
    .where(and(or(...documents.map(notesOf)) ?? sql`false`, where))
    .groupBy(stockLines.item_id)
  return new Map(moved.map(({ item_id, quantity }) => [item_id, quantity]))
}

/**
 * The same for a list of documents, without what has come back by notes that name no document: its customer may get other
 * pieces for it. Each comes together with the documents whose notes move the same goods.
 */
export const movedForEach = async ({ db }: Context, documents: Reference[][]) => {
  const all = documents.flat()
  const delivery = alias(stockTransactions, 'delivery')
  const named = (notes: typeof stockTransactions | typeof delivery) =>
    or(
      ...[...new Set(all.map(({ type }) => type))].map(type => {
        const ids = all.flatMap(document => (document.type === type ? document.id : []))
        return type === modelClass.salesOrder
          ? among(notes.sales_order_id, ids)
          : and(eq(notes.reference_type, type), among(notes.reference_id, ids))
      }),
    ) ?? sql`false`
  const { item_id, quantity, origin_id, transaction_id } = stockLines
  const { id, state, reference_type, reference_id, sales_order_id } = stockTransactions
  const gone = await db
    .select({ sales_order_id, reference_type, reference_id, item_id, quantity })
    .from(stockLines)
    .innerJoin(stockTransactions, eq(id, transaction_id))
    .where(and(named(stockTransactions), ne(state, 'canceled')))
  const back = await db
    .select({
      sales_order_id: delivery.sales_order_id,
      reference_type: delivery.reference_type,
      reference_id: delivery.reference_id,
      item_id,
      quantity: sql<number>`-${quantity}`.mapWith(Number),
    })
    .from(stockLines)
    .innerJoin(stockTransactions, eq(id, transaction_id))
    .innerJoin(delivery, eq(delivery.id, origin_id))
    .where(and(named(delivery), ne(state, 'canceled'), isNull(reference_id), isNull(sales_order_id)))
  const moved = [...gone, ...back]
  const byDocument = new Map<string, Set<(typeof moved)[0]>>()
  const tie = (type: string | null, id: number | null, line: (typeof moved)[0]) => {
    const lines = byDocument.get(`${type} ${id}`) ?? new Set()
    byDocument.set(`${type} ${id}`, lines.add(line))
  }
  for (const line of moved) {
    tie(modelClass.salesOrder, line.sales_order_id, line)
    tie(line.reference_type, line.reference_id, line)
  }
  return documents.map(own => {
    const lines = new Set(own.flatMap(({ type, id }) => [...(byDocument.get(`${type} ${id}`) ?? [])]))
    const sums = new Map<number, number>()
    for (const { item_id, quantity } of lines) sums.set(item_id, (sums.get(item_id) ?? 0) + quantity)
    return sums
  })
}

type SourceGoods = Pick<SourceLine, 'id' | 'item_id' | 'quantity'>

/**
 * Takes goods from the lines of a document, in thousandths: first from the line that they name, and then from the others
 * with that item, in their order. `open` is what each line has left.
 */
export const takeOpen = (
  lines: SourceGoods[],
  open: number[],
  { item_id, quantity, source_line_id }: Omit<SourceGoods, 'id'> & { source_line_id?: number | null },
) => {
  const same = lines.flatMap((line, at) => (line.item_id === item_id ? at : []))
  const named = same.filter(at => source_line_id && lines[at].id === source_line_id)
  let wanted = thousandths(quantity)
  return [...new Set([...named, ...same])].flatMap(at => {
    const taken = Math.min(wanted, open[at])
    open[at] -= taken
    wanted -= taken
    return taken > 0 ? [{ at, taken }] : []
  })
}

/** What each line of a document has left after these goods, in thousandths. Those that name their line come first. */
const openAfter = (lines: SourceGoods[], moved: Parameters<typeof takeOpen>[2][]) => {
  const open = lines.map(({ quantity }) => thousandths(quantity))
  for (const isNamed of [true, false])
    for (const row of moved) if (Boolean(row.source_line_id) === isNamed) takeOpen(lines, open, row)
  return open
}

/** How much each line of a document has left after these goods. */
export const leftOfLines = (...given: Parameters<typeof openAfter>) => openAfter(...given).map(open => open / unit)

/** What each line of a document has left to move besides this note, in thousandths. */
export const openOf = async (context: Context, document: Reference, source: StockSource, note = 0) => {
  const { id, reference_type, reference_id, sales_order_id } = stockTransactions
  const moved = await context.db
    .select({
      item_id: stockLines.item_id,
      quantity: stockLines.quantity,
      source_line_id: stockLines.source_line_id,
      reference_type,
      reference_id,
      sales_order_id,
    })
    .from(stockLines)
    .innerJoin(stockTransactions, eq(id, stockLines.transaction_id))
    .where(and(or(...[document, ...(source.along ?? [])].map(notesOf)), ne(id, note)))
    .orderBy(stockLines.id)
  // Notes of other documents name the lines of those.
  const isOwn = (row: (typeof moved)[0]) =>
    document.type === modelClass.salesOrder
      ? row.sales_order_id === document.id
      : row.reference_type === document.type && row.reference_id === document.id
  return openAfter(
    source.lines,
    moved.map(row => (isOwn(row) ? row : { ...row, source_line_id: null })),
  )
}

/** How much of each line of a document is done. If an item has several lines, they are filled in their order. */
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

/** Adds to each line how much of it is done. */
export const withProcessed = <Line extends Pick<StockSource['lines'][0], 'item_id' | 'quantity'>>(
  lines: Line[],
  moved: Map<number, number>,
) => {
  const processed = processedQuantities(lines, moved)
  return lines.map((line, at) => ({ ...line, processed_quantity: processed[at] }))
}
