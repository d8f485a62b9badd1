import { and, desc, eq, gt, inArray, lte, ne, or, sum, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import type { Reference } from '../books'
import { namesOf, refusal } from './replay'
import { loadSource, notesOf, type StockSource, type SoldGoods } from './sources'
import { stockLines, stockMovements, stockTransactions, type Note } from './tables'
import { texts } from './texts'
import { pickAny, pickNumbered, StockFault, thousandths, unit, type Lot } from './valuation'

// Goods that customers send back. They come back as they left: by the same delivery, at its value, with their expiry
// dates and serial numbers.

/** Goods of a delivery that have not come back yet. */
interface Gone extends Lot {
  origin_id: number
  item_id: number
}

interface Returned {
  item_id: number
  quantity: number
  expires_at?: string | null
  serial_numbers?: string[]
  origin_id?: number | null
}

const sumOfLots = (lots: Lot[]) => lots.reduce((sum, lot) => sum + lot.quantity, 0)

/** Half a piece with a serial number cannot come back. */
const unlessShort = (pick: () => Lot[]) => {
  try {
    return pick()
  } catch (error) {
    if (error instanceof StockFault) return []
    throw error
  }
}

/**
 * Takes returned goods out of those that are gone. Units that are named by their number or date come first. What
 * somebody writes down about the goods in his hands is believed, also if another piece should have left.
 */
const takeFrom = (gone: Gone[], { item_id, quantity, expires_at, serial_numbers = [], origin_id }: Returned) => {
  const parts: Gone[] = []
  const take = (from: Gone[], pick: (lots: Lot[]) => Lot[]) =>
    unlessShort(() => pick(from)).forEach((part, at) => {
      if (!part.quantity) return
      const lot = from[at]
      lot.quantity -= part.quantity
      lot.serials = lot.serials.filter(serial => !part.serials.includes(serial))
      parts.push({ ...lot, ...part })
    })
  const open = () => thousandths(quantity) - sumOfLots(parts)
  const fitting = (where: (lot: Gone) => unknown = () => true) =>
    gone.filter(lot => lot.item_id === item_id && (!origin_id || lot.origin_id === origin_id) && where(lot))

  const known = serial_numbers.filter(serial => fitting().some(lot => lot.serials.includes(serial)))
  if (known.length) take(fitting(), lots => pickNumbered(lots, known))
  const dated = expires_at ? fitting(lot => lot.expires_at === expires_at) : []
  for (const lots of [dated, fitting()]) {
    const most = Math.min(open(), sumOfLots(lots))
    if (most > 0) take(lots, some => pickAny(some, most))
  }
  // A number that nobody knows stands in for one that is known.
  const others = serial_numbers.filter(serial => !known.includes(serial))
  if (others.length)
    for (const part of parts)
      if (!part.serials.some(serial => known.includes(serial))) part.serials = others.splice(0, part.quantity / unit)
  return { parts, missing: open() }
}

/**
 * The goods that have left by these deliveries until a day, the latest delivery first, without those that other notes
 * have brought back.
 */
const goodsGone = async ({ db }: Context, deliveries: SQL | undefined, back: Pick<Note, 'id' | 'day'>) => {
  const { expires_at, quantity, serial_numbers, item_id, transaction_id } = stockMovements
  const left = await db
    .select({ origin_id: transaction_id, item_id, expires_at, quantity, serials: serial_numbers })
    .from(stockMovements)
    .innerJoin(stockTransactions, eq(stockTransactions.id, transaction_id))
    .where(and(deliveries, eq(stockTransactions.type, 'delivery_note'), lte(stockTransactions.day, back.day)))
    .orderBy(desc(transaction_id), stockMovements.id)
  const gone: Gone[] = left.map(lot => ({ ...lot, quantity: -thousandths(lot.quantity) }))
  const returns = await db
    .select({ line: stockLines })
    .from(stockLines)
    .innerJoin(stockTransactions, eq(stockTransactions.id, stockLines.transaction_id))
    .where(
      and(
        among(
          stockLines.origin_id,
          gone.map(lot => lot.origin_id),
        ),
        ne(stockTransactions.state, 'canceled'),
        ne(stockTransactions.id, back.id),
      ),
    )
    .orderBy(stockLines.id)
  for (const { line } of returns) takeFrom(gone, line)
  return gone
}

/** How much of each item is gone, in thousandths. */
const quantitiesOf = (gone: Gone[]) => {
  const sums = new Map<number, number>()
  for (const { item_id, quantity } of gone) sums.set(item_id, (sums.get(item_id) ?? 0) + quantity)
  return sums
}

/**
 * Lowers `most` to what can come back of these deliveries. A paper may be dated before its goods have left. They come back
 * on the day on which they left, then, and only what the customer has beyond his purchase. Returns that day.
 */
export const limitToReturnable = async (
  context: Context,
  undoes: SoldGoods,
  deliveries: SQL,
  back: Pick<Note, 'id' | 'day' | 'date'>,
  most: Map<number, number>,
) => {
  const lower = (gone: Map<number, number>) => {
    for (const [item_id, quantity] of most) most.set(item_id, Math.min(quantity, Math.max(0, gone.get(item_id) ?? 0)))
  }
  const gone = quantitiesOf(await goodsGone(context, deliveries, back))
  const isShort = [...most].some(([item_id, quantity]) => quantity > (gone.get(item_id) ?? 0))
  const { day, date, id, type, state } = stockTransactions
  const [last] = !isShort
    ? []
    : await context.db
        .select({ day, date })
        .from(stockTransactions)
        .where(and(deliveries, eq(type, 'delivery_note'), eq(state, 'completed'), gt(day, back.day)))
        .orderBy(desc(day), desc(id))
        .limit(1)
  if (last) {
    const later = quantitiesOf(await goodsGone(context, deliveries, { ...back, ...last }))
    for (const { item_id, quantity } of undoes.lines)
      if (item_id) later.set(item_id, (later.get(item_id) ?? 0) - thousandths(quantity))
    for (const { item_id, quantity } of undoes.returned ?? [])
      if (item_id) later.set(item_id, (later.get(item_id) ?? 0) + thousandths(quantity))
    if ([...most].some(([item_id, quantity]) => quantity && (later.get(item_id) ?? 0) > (gone.get(item_id) ?? 0))) {
      lower(later)
      return last
    }
  }
  lower(gone)
  return { day: back.day, date: back.date }
}

/** What a document itself has sold, together with those that move the same goods. */
export const goodsOfSource = async (context: Context, document: Reference, source: StockSource): Promise<SoldGoods> => {
  const along = await Promise.all((source.along ?? []).map(one => loadSource(context, one)))
  return {
    lines: source.lines,
    returned: [source, ...along].flatMap(one => one?.returned ?? []),
    by: [document, ...(source.along ?? [])],
  }
}

/**
 * How much more of each item a customer has given back on paper than by notes, in thousandths. Either it has never left, or
 * he still has it. Below zero, it has come back without a paper. The goods of this note do not count.
 */
export const notBackYet = async ({ db }: Context, { returned = [], by }: SoldGoods, note = 0) => {
  const open = new Map<number, number>()
  const add = (item_id: number | null, quantity: number) =>
    item_id && open.set(item_id, (open.get(item_id) ?? 0) + thousandths(quantity))
  for (const { item_id, quantity } of returned) add(item_id, quantity)
  const { id, state } = stockTransactions
  const deliveries = db
    .select({ id })
    .from(stockTransactions)
    .where(or(...by.map(notesOf)))
  const back = await db
    .select({ item_id: stockLines.item_id, quantity: sum(stockLines.quantity).mapWith(Number) })
    .from(stockLines)
    .innerJoin(stockTransactions, eq(id, stockLines.transaction_id))
    .where(and(inArray(stockLines.origin_id, deliveries), ne(state, 'canceled'), ne(id, note)))
    .groupBy(stockLines.item_id)
  for (const { item_id, quantity } of back) add(item_id, -quantity)
  return open
}

/** The deliveries whose goods a note returns, if they are known. */
export const deliveriesOf = (type: Note['type'], related_id?: number | null, source?: StockSource) => {
  if (type !== 'refund_note') return undefined
  return related_id ? eq(stockTransactions.id, related_id) : or(...(source?.undoes?.by ?? []).map(notesOf))
}

/** The least that is told of returned goods comes last, so that it takes none that another line names. */
const vagueness = ({ serial_numbers, expires_at }: Returned) => (serial_numbers?.length ? 0 : expires_at ? 1 : 2)

/**
 * The lines of a refund, as the goods have left. A line becomes several if its goods left by several deliveries or with
 * several dates.
 */
export const asTheyLeft = async <Line extends Returned>(
  context: Context,
  note: Note,
  deliveries: SQL,
  lines: Line[],
): Promise<(Line & Pick<Gone, 'origin_id'>)[]> => {
  const gone = await goodsGone(context, deliveries, note)
  const split = new Map<Line, (Line & Pick<Gone, 'origin_id'>)[]>()
  for (const line of lines.toSorted((one, other) => vagueness(one) - vagueness(other))) {
    const { parts, missing } = takeFrom(gone, line)
    if (missing > 0) throw refusal(texts.more_than_left, await namesOf(context, line.item_id))
    split.set(
      line,
      parts.flatMap(({ origin_id, expires_at, quantity, serials }) => {
        const part = { ...line, origin_id, expires_at: line.expires_at ?? expires_at }
        const unnumbered = quantity - serials.length * unit
        return [
          ...(unnumbered ? [{ ...part, quantity: unnumbered / unit, serial_numbers: [] }] : []),
          ...(serials.length ? [{ ...part, quantity: serials.length, serial_numbers: serials }] : []),
        ]
      }),
    )
  }
  return lines.flatMap(line => split.get(line)!)
}
