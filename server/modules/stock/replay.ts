/*
 * Rebuilds the stock history of some items from a given position onwards. `replay` deletes their
 * movements from there, loads the stock and deliveries that remain, and applies the completed
 * lines again in memory, in order of day, note and line. Only then does it write movements, line
 * values, average costs and journals, and tell the listeners. Quantities are counted in
 * thousandths and values in minor units while calculating, and are converted back just before
 * storing. A refusal can come after the deletion, so the caller's transaction has to be rolled
 * back with it.
 */
import { branchNumber } from '@contract/branch-number'
import { minorUnits, roundMoney, decimalsOf } from '@contract/money'
import { and, eq, sql, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { invalid } from '../../core/refusal'
import { insertAll } from '../../core/rows'
import { filled } from '../../core/texts'
import { credit, debit, postJournal, resize, reversed } from '../books'
import { baseCurrency } from '../common/exchange-rates'
import { items } from '../items/tables'
import { isOutgoing, kinds, noteReference } from './kinds'
import { stockLines, stockMovements, stockTransactions, warehouses, type Note, type NoteLine } from './tables'
import { texts } from './texts'
import {
  arriving,
  averageIn,
  averageOf,
  issue,
  lotOf,
  receive,
  shelfOf,
  StockFault,
  thousandths,
  unit,
  valueAt,
  withoutPicked,
  type ItemStock,
  type Lot,
  type Movement,
  type Worth,
} from './valuation'

// Works out anew what has happened to goods since a note: movements, values and journals.

/** The position of a note in the order in which notes take effect. */
export type Place = Pick<Note, 'day' | 'id'>

type Step = { note: Note; line: NoteLine }

/**
 * A line without an origin gives a key such as "null/7", which no delivery is stored under, so its
 * lookup simply finds nothing.
 */
const keyOf = (note: number | null, item: number) => `${note}/${item}`

/** The stock of these items after all stored movements. */
const storedStock = async ({ db }: Context, itemIds: number[], currency: string) => {
  const { item_id, warehouse_id, expires_at, quantity, value, serial_numbers, id } = stockMovements
  // Every requested item gets an entry, even one without movements, because the lookups below and
  // in `replay` rely on finding one.
  const stocks = new Map(itemIds.map(item => [item, { shelves: new Map() } as ItemStock]))
  const place = { item_id, warehouse_id, expires_at }

  const lots = await db
    .select({
      ...place,
      quantity: sql<number>`sum(${quantity})`,
      value: sql<number>`sum(${value})`,
      latest: sql<number>`max(${id})`,
      numbered: sql<boolean>`bool_or(${serial_numbers} <> '[]')`,
    })
    .from(stockMovements)
    .where(among(item_id, itemIds))
    .groupBy(item_id, warehouse_id, expires_at)
  for (const lot of lots) {
    const shelf = shelfOf(stocks.get(lot.item_id)!, lot.warehouse_id)
    // The quantity is set per expiry date, but the value is added up per shelf. Two lots worth 30
    // and 20 in one warehouse give two quantities and a single value of 50.
    lotOf(shelf, lot.expires_at).quantity = thousandths(lot.quantity)
    shelf.value += minorUnits(lot.value, currency)
  }

  // Fetches the newest movement of each lot. They are read in ascending id, so for an item with
  // several lots the last assignment wins, which is its newest movement overall. Outgoing
  // movements are negative, hence the absolute values.
  const latest = await db
    .select()
    .from(stockMovements)
    .where(
      among(
        id,
        lots.map(lot => lot.latest),
      ),
    )
    .orderBy(id)
  for (const moved of latest)
    stocks.get(moved.item_id)!.last = {
      quantity: thousandths(Math.abs(moved.quantity)),
      value: minorUnits(Math.abs(moved.value), currency),
    }

  const numbered = lots.filter(lot => lot.numbered).map(lot => lot.item_id)
  // A serial number counts +1 for each arrival and -1 for each departure, so in, out and in again
  // gives 1 and it is present, while in and out gives 0 and it is dropped. The arrays compare by
  // movement id first and position second, which lists the numbers in the order of their latest
  // movement.
  const serials = !numbered.length
    ? []
    : await db
        .select({ ...place, serial: sql<string>`serial` })
        .from(stockMovements)
        .crossJoin(sql`jsonb_array_elements_text(${serial_numbers}) with ordinality as numbers (serial, position)`)
        .where(among(item_id, numbered))
        .groupBy(item_id, warehouse_id, expires_at, sql`serial`)
        .having(sql`sum(sign(${quantity})) > 0`)
        .orderBy(sql`max(array[${id}, position])`)
  for (const found of serials)
    lotOf(shelfOf(stocks.get(found.item_id)!, found.warehouse_id), found.expires_at).serials.push(found.serial)
  return stocks
}

/** What has left by a delivery, and what of it has not come back yet. */
interface Delivered extends Worth {
  /**
   * Shrinks with each return, while the inherited quantity and value keep the full delivery. After
   * 4 of 10 pieces have come back, `gone` holds 6 and `quantity` still stands for 10.
   */
  gone: Worth
}

const nothing: Worth = { quantity: 0, value: 0 }

/**
 * Returns a new object and leaves both arguments alone, so the shared `nothing` can serve as a
 * starting value. A sign of -1 subtracts.
 */
const added = (worth: Worth, { quantity, value }: Worth, sign = 1): Worth => ({
  quantity: worth.quantity + sign * quantity,
  value: worth.value + sign * value,
})

/** The deliveries whose goods these steps return, as they were at the start. */
const storedDeliveries = async ({ db }: Context, steps: Step[], start: SQL, currency: string) => {
  // A null origin becomes an empty array, which `flatMap` drops, so only real delivery ids remain.
  const origins = [...new Set(steps.flatMap(({ line }) => line.origin_id ?? []))]
  const deliveries = new Map<string, Delivered>()
  if (!origins.length) return deliveries
  const worthOf = (row: Worth): Worth => ({
    quantity: thousandths(row.quantity),
    value: minorUnits(row.value, currency),
  })
  const { transaction_id, item_id, quantity, value } = stockMovements
  // Departures are stored as negative amounts, so the sums are negated. Deliveries at or after the
  // start have no movements left for these items by now; `replay` adds them when it reaches them.
  const left = await db
    .select({ transaction_id, item_id, quantity: sql<number>`-sum(${quantity})`, value: sql<number>`-sum(${value})` })
    .from(stockMovements)
    .where(among(transaction_id, origins))
    .groupBy(transaction_id, item_id)
  for (const row of left)
    deliveries.set(keyOf(row.transaction_id, row.item_id), { ...worthOf(row), gone: worthOf(row) })
  // Counts only returns before the start. The later ones are subtracted while they are replayed,
  // and including them here would take them off twice.
  const returned = await db
    .select({
      origin_id: stockLines.origin_id,
      item_id: stockLines.item_id,
      quantity: sql<number>`sum(${stockLines.quantity})`,
      value: sql<number>`sum(${stockLines.value})`,
    })
    .from(stockLines)
    .innerJoin(stockTransactions, eq(stockTransactions.id, stockLines.transaction_id))
    .where(
      and(
        among(stockLines.origin_id, origins),
        eq(stockTransactions.state, 'completed'),
        sql`(${stockTransactions.day}, ${stockTransactions.id}) < ${start}`,
      ),
    )
    .groupBy(stockLines.origin_id, stockLines.item_id)
  for (const row of returned) {
    const delivery = deliveries.get(keyOf(row.origin_id, row.item_id))
    if (delivery) delivery.gone = added(delivery.gone, worthOf(row), -1)
  }
  return deliveries
}

/** Applies one line to its item's stock. The movements in the note's own warehouse come first. */
const move = (
  stock: ItemStock,
  { note, line }: Step,
  currency: string,
  { delivered, former }: { delivered?: Delivered; former?: Lot[] },
): Movement[] => {
  const { warehouse_id, target_warehouse_id } = note
  const goods = { quantity: thousandths(line.quantity), expires_at: line.expires_at, serials: line.serial_numbers }
  if (isOutgoing(note.type)) {
    // `former` holds the lots this note took before the replay, so that the same pieces can be
    // picked again. In a transfer, each part that leaves then becomes an arrival in the target
    // warehouse.
    const left = issue(stock, warehouse_id, goods, former)
    const arrived = target_warehouse_id ? left.map(part => receive(stock, arriving(part, target_warehouse_id))) : []
    return [...left, ...arrived]
  }
  // Whoever returns the last of the goods takes back the last cent too.
  const origin = delivered && (delivered.gone.quantity >= goods.quantity ? delivered.gone : delivered)
  // Take three pieces delivered for 1000 cents: once one is back for 333, `gone` is two pieces
  // worth 667, and the next return is valued from that remainder, so the parts add up to 1000. A
  // return larger than `gone` uses the figures of the whole delivery, and one without a known
  // delivery uses the average in the warehouse.
  const average = note.type === 'refund_note' && (origin ?? averageIn(stock, warehouse_id))
  // `worth` is an amount for the whole line, whereas `cost` and `landed_cost` are multiplied by
  // the quantity. A landed cost takes precedence over both others, even when it is 0.
  const own = line.worth ?? line.cost * line.quantity
  const value = average
    ? valueAt(average, goods.quantity)
    : minorUnits(line.landed_cost === null ? own : line.landed_cost * line.quantity, currency)
  return [receive(stock, { ...goods, warehouse_id, value })]
}

/**
 * The item has to exist, but a warehouse that is not given or not found yields an empty name.
 */
export const namesOf = async ({ db }: Context, item_id: number, warehouse_id?: number) => {
  const [item] = await db.select().from(items).where(eq(items.id, item_id))
  const [warehouse] = warehouse_id ? await db.select().from(warehouses).where(eq(warehouses.id, warehouse_id)) : []
  return { item: item.name, warehouse: warehouse?.name ?? '' }
}

export const refusal = (text: (typeof texts)[keyof typeof texts], values = {}, field = 'items') =>
  invalid({ [field]: filled(text, values) }, filled(text, values))

/**
 * The kind of the fault is also the key of its text, so a new kind needs a text of the same name.
 * The available quantity is counted in thousandths and is divided to match the scale of the wanted
 * one.
 */
const explained = async (context: Context, { kind, detail }: StockFault, { note, line }: Step) =>
  refusal(texts[kind], {
    ...(await namesOf(context, line.item_id, note.warehouse_id)),
    day: note.day.replaceAll('-', '/'),
    serial: detail.serial,
    wanted: line.quantity,
    available: (detail.available ?? 0) / unit,
  })

/**
 * The lines are written for an arrival, with inventory debited, and are reversed for outgoing
 * notes. An account on the note itself overrides that of its kind. The assertion holds because
 * `repost` passes only notes whose kind has such an account.
 */
const book = (context: Context, note: Note, value: number) => {
  const lines = [debit('inventory', value), credit(note.against ?? kinds[note.type].against!, value)]
  return postJournal(context, noteReference(note.id), `wsm_${note.type}`, {
    date: note.date,
    branch_id: note.branch_id,
    number: branchNumber(note),
    lines: isOutgoing(note.type) ? reversed(lines) : lines,
  })
}

/** Books the changed note again, and updates the amounts in the journals of later notes. */
const repost = async (context: Context, changed: Note, later: Note[]) => {
  const notes = [changed, ...later].filter(note => kinds[note.type].against)
  const { transaction_id, value } = stockLines
  // Reads the stored line values, so the new ones must have been written before. The sum covers
  // all lines of a note, including items that were not replayed, because the journal has one
  // amount for the whole note.
  const sums = await context.db
    .select({ id: transaction_id, amount: sql<number>`sum(${value})` })
    .from(stockLines)
    .where(
      among(
        transaction_id,
        notes.map(note => note.id),
      ),
    )
    .groupBy(transaction_id)
  const values = new Map(sums.map(({ id, amount }) => [id, amount]))
  // The changed note is left out so that it is booked in full below, with its date, branch and
  // number. Later notes need only a new amount; those that `resize` does not report back are
  // booked in full as well.
  const resized = await resize(
    context,
    noteReference(changed.id).type,
    sums.filter(({ id }) => id !== changed.id),
  )
  for (const note of notes) if (!resized.has(note.id)) await book(context, note, values.get(note.id) ?? 0)
}

/** Stores new figures in one column for many rows, with a single statement. */
const setFigures = async (
  { db }: Context,
  column: typeof items.avg_cost | typeof stockLines.value,
  figures: [number, number | null][],
) => {
  if (!figures.length) return
  const name = sql.identifier(column.name)
  // The ids are given a second time, because the database would otherwise read the whole table to find them.
  const ids = figures.map(([id]) => id)
  // Each figure is a pair of id and value. A null in the JSON arrives as an SQL null, so an
  // average can be cleared, and `is distinct from` compares nulls too, which leaves unchanged rows
  // untouched.
  await db.execute(sql`
    update ${column.table} set ${name} = (given->>1)::numeric
    from jsonb_array_elements(${JSON.stringify(figures)}::text::jsonb) figures (given)
    where ${among(sql`id`, ids)} and id = (given->>0)::int and ${name} is distinct from (given->>1)::numeric`)
}

const listeners: ((context: Context, notes: Note[]) => unknown)[] = []

/**
 * Adds a listener for changed notes, and for later notes whose value has changed because of them. It runs in the same
 * transaction. If something was produced from the goods, the listener can call `revalue` for it.
 */
export const onRevalued = (listener: (typeof listeners)[0]) => void listeners.push(listener)

export const tellRevalued = async (context: Context, notes: Note[]) => {
  // Listeners run one after another in the order they were added, and an error in one stops the
  // rest and fails the caller.
  for (const listener of listeners) await listener(context, notes)
}

/**
 * Works out again everything that has happened to these items since this position: movements, values, averages and
 * journals. So after a note was back-dated, edited or canceled, the result is the same as if it had always been like
 * that. Only the pieces that have left stay the same, because they have come into other hands.
 */
export const replay = async (context: Context, changed: Note, itemIds: number[], from: Place) => {
  const { db } = context
  const currency = await baseCurrency(context)
  const major = (value: number) => roundMoney(value / 10 ** decimalsOf(currency), currency)
  // Rows compare by day first and id second: note 7 of 1 March comes before note 3 of 2 March. The
  // position itself belongs to the part that is replayed.
  const start = sql`(${from.day}::date, ${from.id}::int)`

  // Has to run before the stock is loaded, which is then the stock just before the start. The
  // deleted rows are returned because they are the only record of which lots each note had picked.
  const undone = await db
    .delete(stockMovements)
    .where(
      and(
        among(stockMovements.item_id, itemIds),
        sql`(${stockMovements.day}, ${stockMovements.transaction_id}) >= ${start}`,
      ),
    )
    .returning()
  const picked = new Map<string, Lot[]>()
  for (const { transaction_id, item_id, quantity, expires_at, serial_numbers: serials } of undone) {
    // Only departures are remembered, with their quantity made positive. Arrivals are worked out
    // anew from the lines.
    if (quantity > 0) continue
    const lots = picked.get(keyOf(transaction_id, item_id)) ?? []
    picked.set(keyOf(transaction_id, item_id), [...lots, { quantity: -thousandths(quantity), expires_at, serials }])
  }
  // Only completed notes are applied again, so a canceled one loses its movements without getting
  // new ones. The order matters, since each line is valued from the stock that the previous ones
  // left.
  const steps: Step[] = await db
    .select({ note: stockTransactions, line: stockLines })
    .from(stockTransactions)
    .innerJoin(stockLines, eq(stockLines.transaction_id, stockTransactions.id))
    .where(
      and(
        among(stockLines.item_id, itemIds),
        eq(stockTransactions.state, 'completed'),
        sql`${stockTransactions.day} >= ${from.day} and (${stockTransactions.day}, ${stockTransactions.id}) >= ${start}`,
      ),
    )
    .orderBy(stockTransactions.day, stockTransactions.id, stockLines.id)
  const stocks = await storedStock(context, itemIds, currency)
  const deliveries = await storedDeliveries(context, steps, start, currency)

  const movements: (typeof stockMovements.$inferInsert)[] = []
  const values: [line: number, value: number][] = []
  const revalued = new Map<number, Note>()
  for (const step of steps) {
    const { note, line } = step
    const origin = deliveries.get(keyOf(line.origin_id, line.item_id))
    const former = picked.get(keyOf(note.id, line.item_id))
    let moved: Movement[]
    try {
      moved = move(stocks.get(line.item_id)!, step, currency, { delivered: origin, former })
    } catch (error) {
      throw error instanceof StockFault ? await explained(context, error, step) : error
    }
    // A transfer also has parts in the target warehouse. Adding -500 and +500 would give 0, so
    // only the note's own side counts towards the value of the line.
    const own = moved.filter(part => part.warehouse_id === note.warehouse_id)
    // What one line has picked again is no longer there for the next line of its note.
    if (former) picked.set(keyOf(note.id, line.item_id), withoutPicked(former, own))
    const value = Math.abs(own.reduce((sum, part) => sum + part.value, 0))
    const worth = { quantity: thousandths(line.quantity), value }
    // Updates the entry in the map, so the next return of the same delivery sees what is still
    // out.
    if (origin) origin.gone = added(origin.gone, worth, -1)
    if (note.type === 'delivery_note') {
      // A delivery may have the same item on several lines: 2 and 3 pieces add up to one entry of
      // 5. `gone` is split off because it is added up separately from the full delivery.
      const { gone, ...before } = deliveries.get(keyOf(note.id, line.item_id)) ?? { ...nothing, gone: nothing }
      deliveries.set(keyOf(note.id, line.item_id), { ...added(before, worth), gone: added(gone, worth) })
    }
    // Only values that differ are stored. The map keeps a note once even if several of its lines
    // change, and the changed note stays out because `repost` receives it separately.
    if (major(value) !== line.value) {
      values.push([line.id, major(value)])
      if (note.id !== changed.id) revalued.set(note.id, note)
    }
    for (const { warehouse_id, expires_at, serials, ...part } of moved)
      movements.push({
        transaction_id: note.id,
        day: note.day,
        item_id: line.item_id,
        warehouse_id,
        expires_at,
        serial_numbers: serials,
        quantity: part.quantity / unit,
        value: major(part.value),
      })
  }

  await insertAll(context, stockMovements, movements)
  // Must come before `repost`, which adds up the line values from the database.
  await setFigures(context, stockLines.value, values)
  const averages = [...stocks].map(([item, stock]): [number, number | null] => {
    const average = averageOf(stock)
    // For an average of 3 pieces worth 1000 cents this gives 10.00 / 3, a price per piece that is
    // not rounded here. Without an average the cost becomes null.
    return [item, average ? major(average.value) / (average.quantity / unit) : null]
  })
  await setFigures(context, items.avg_cost, averages)
  await repost(context, changed, [...revalued.values()])
  // Comes last, so that listeners find the new movements, values and journals already stored.
  if (revalued.size) await tellRevalued(context, [...revalued.values()])
}
