import { branchNumber } from '@contract/branch-number'
import { and, eq, ne, or, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import type { Reference } from '../books'
import { kinds } from './kinds'
import { stockLevels } from './levels'
import { namesOf, refusal } from './replay'
import { notBackYet, goodsOfSource } from './returned'
import { loadSource, movedFor, type StockSource } from './sources'
import { stockLines, stockTransactions, type Note } from './tables'
import { texts } from './texts'
import { thousandths, unit } from './valuation'

// How much a note can move: no more than its document leaves open, no more back than has left, and nothing that others have
// reserved.

type Moved = Pick<StockSource['lines'][0], 'item_id' | 'quantity'>

export const thousandthsOf = (lines: Moved[], item_id: number) =>
  lines.reduce((sum, line) => sum + (line.item_id === item_id ? thousandths(line.quantity) : 0), 0)

/** How much of an item these lines hold together. */
export const quantityOf = (lines: Moved[], item_id: number) => thousandthsOf(lines, item_id) / unit

interface Moving {
  id?: number
  /** What it has moved already. */
  gone: Moved[]
}

/**
 * How much a note of a document can move of each item, in thousandths: what the document contains, less what its other notes
 * have moved.
 *
 * - What was returned on paper before it left does not leave any more. Ten are sold, two are returned, then all is delivered:
 *   eight leave.
 * - Whoever has brought a piece back without a paper gets another one.
 * - Goods come back once, whether by a refund note or by a return of their invoice.
 * - What this note has moved already may stay as it is.
 */
export const mostOf = async (context: Context, document: Reference, source: StockSource, { id = 0, gone }: Moving) => {
  const moved = await movedFor(context, [document, ...(source.along ?? [])], ne(stockTransactions.id, id))
  const { undoes } = source
  const sale = undoes ?? (source.moves === 'delivery_note' ? await goodsOfSource(context, document, source) : undefined)
  const unmoved = sale?.returned && (await notBackYet(context, sale, id))
  const delivered =
    undoes && unmoved ? await movedFor(context, undoes.by, eq(stockTransactions.type, 'delivery_note')) : undefined
  const ids = [...source.lines, ...gone].flatMap(({ item_id }) => item_id ?? [])
  return new Map(
    ids.map(item_id => {
      const left = thousandthsOf(source.lines, item_id) - thousandths(moved.get(item_id) ?? 0)
      const [unwanted, stays] = [unmoved?.get(item_id) ?? 0, thousandthsOf(gone, item_id)]
      // What left beyond the sale was never sold, so its coming back is no return. Ten are ordered and delivered, the driver
      // brings four back, and six are billed. Later the customer returns two of those: they come in too.
      const beyond = Math.max(
        0,
        thousandths(delivered?.get(item_id) ?? 0) - thousandthsOf(undoes?.lines ?? [], item_id),
      )
      const most = !unmoved
        ? left
        : undoes
          ? Math.min(left, Math.max(unwanted + beyond, stays))
          : Math.max(left - unwanted, Math.min(left, stays))
      return [item_id, Math.max(0, most)]
    }),
  )
}

/** What a new note of a document can move of each item, and of which type it is. */
export const openGoodsOf = async (context: Context, document: Reference) => {
  const source = await loadSource(context, document)
  if (!source) return
  const most = await mostOf(context, document, source, { gone: [] })
  const goods = [...most].flatMap(([item_id, open]) => (open ? [{ item_id, quantity: open / unit }] : []))
  return { type: source.moves, goods }
}

/** The notes for a document cannot move more than the document contains. */
export const checkWithinSource = async (
  context: Context,
  document: Reference,
  source: StockSource,
  note: Moving & { lines: Moved[] },
) => {
  const most = await mostOf(context, document, source, note)
  for (const item_id of new Set(note.lines.map(line => line.item_id!))) {
    const open = most.get(item_id) ?? 0
    if (thousandthsOf(note.lines, item_id) > open)
      throw refusal(open ? texts.more_than_open : texts.none_open, {
        ...(await namesOf(context, item_id)),
        open: open / unit,
      })
  }
}

/**
 * How much of each item a document must still contain, where `moved` is what its notes have moved. What came back without
 * a paper can be taken off the document.
 */
export const keptOf = async (context: Context, document: Reference, moved: Map<number, number>) => {
  const source = moved.size ? await loadSource(context, document) : undefined
  const unmoved = source && (await notBackYet(context, await goodsOfSource(context, document, source)))
  return new Map(
    [...moved].map(([item_id, quantity]) => [item_id, quantity + Math.min(0, unmoved?.get(item_id) ?? 0) / unit]),
  )
}

/**
 * Whether a note can return goods of another one, which has moved them before. If it names that one itself, and not a
 * document, both must have the same party.
 */
export const canReturn = (note: Note, moved?: Note) =>
  moved?.state === 'completed' &&
  moved.type === kinds[note.type].undoes &&
  moved.day <= note.day &&
  (!note.related_id || (moved.customer_id ?? moved.supplier_id) === (note.customer_id ?? note.supplier_id))

/**
 * No more can be returned than was moved, and not before. Checks this for the note itself, and for all that return some
 * of its goods, also by way of a document.
 */
export const checkReturnsWithin = async (context: Context, changed: Note) => {
  const { db } = context
  const ids = [changed.id, changed.related_id ?? changed.id]
  const { origin_id, item_id, quantity } = stockLines
  const rows = await db
    .select({ note: stockTransactions, origin_id, item_id, quantity })
    .from(stockTransactions)
    .innerJoin(stockLines, eq(stockLines.transaction_id, stockTransactions.id))
    .where(
      and(
        or(among(stockTransactions.id, ids), among(stockTransactions.related_id, ids), among(origin_id, ids)),
        ne(stockTransactions.state, 'canceled'),
      ),
    )
  const undone = (row: (typeof rows)[0]) => row.note.related_id ?? row.origin_id
  for (const row of rows) {
    const id = undone(row)
    if (!id || !ids.includes(id)) continue
    const went = rows.filter(({ note }) => note.id === id)
    if (!canReturn(row.note, went.at(0)?.note)) throw refusal(texts.has_returns, { note: branchNumber(row.note) })
    const back = rows.filter(other => undone(other) === id)
    if (thousandthsOf(back, row.item_id) > thousandthsOf(went, row.item_id))
      throw refusal(texts.more_than_moved, await namesOf(context, row.item_id))
  }
}

/** Nobody takes what a pending note has reserved. */
export const checkHeldStock = async (context: Context, itemIds: number[]) => {
  const { db } = context
  // Usually nothing is reserved, and then there is nothing to add up.
  const held = await db
    .selectDistinct({ item_id: stockLines.item_id })
    .from(stockTransactions)
    .innerJoin(stockLines, eq(stockLines.transaction_id, stockTransactions.id))
    .where(and(eq(stockTransactions.state, 'pending'), among(stockLines.item_id, itemIds)))
  if (!held.length) return
  const pending = sql`item_id in ${held.map(({ item_id }) => item_id)}`
  const [short] = await db
    .select({
      item_id: sql<number>`item_id`,
      warehouse_id: sql<number>`warehouse_id`,
      stock: sql<number>`stock`,
      held: sql<number>`holding_stock`,
    })
    .from(sql`${stockLevels(pending)} levels`)
    .where(sql`holding_stock > stock`)
    .limit(1)
  if (short) throw refusal(texts.held, { ...short, ...(await namesOf(context, short.item_id, short.warehouse_id)) })
}
