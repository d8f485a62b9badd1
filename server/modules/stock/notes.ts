import { modelClass } from '@contract/models'
import type { WsmTransactionType } from '@contract/stock-transactions'
import { and, eq, ne, sql } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import { nextNumber } from '../../core/branch-numbers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { asDay, now } from '../../core/dates'
import { changingTables, raise } from '../../core/events'
import { invalid, notFound, Refusal, type FieldErrors } from '../../core/refusal'
import { linesGone } from '../../core/lines'
import { insertAll } from '../../core/rows'
import { holdBooks, type Reference, type Role } from '../books'
import { customers } from '../customers/tables'
import { items } from '../items/tables'
import { suppliers } from '../suppliers/tables'
import { kinds } from './kinds'
import { canReturn, checkHeldStock, checkReturnsWithin, checkWithinSource, mostOf, thousandthsOf } from './limits'
import { refusal, replay, tellRevalued } from './replay'
import { loadSource, notesOf, openOf, takeOpen, type StockSource } from './sources'
import {
  stockLines,
  stockTransactions,
  warehouseItems,
  warehouses,
  warehouseSections,
  type Note,
  type NoteLine,
} from './tables'
import { asTheyLeft, deliveriesOf, limitToReturnable } from './returned'
import { texts } from './texts'
import { thousandths, unit } from './valuation'

// Notes are made, changed and canceled here, and with them all stock.

export interface StockLine {
  item_id: number
  /** The line of its document that it moves. */
  source_line_id?: number | null
  quantity: number
  /**
   * The cost of one unit in the company's currency. The default is the stored cost, then the document's, then the
   * item's.
   */
  cost?: number | null
  /** The value of the whole incoming quantity. It has priority over the cost. */
  worth?: number | null
  serial_numbers?: string[]
  expires_at?: string | null
  section_id?: number | null
  level?: string | null
}

/** The values for a note. For a stored note, values that are left out stay. */
export interface StockMove {
  id?: number
  type: WsmTransactionType
  warehouse_id: number
  /** The customer or supplier, or the other warehouse for a transfer. The default is that of the reference. */
  target_id?: number | null
  /** The document from which it is created, which may be a sales order. */
  reference?: Reference | null
  related_id?: number | null
  date?: Date
  /** The day that somebody has chosen on his calendar. The default is the day of the moment on the caller's clock. */
  day?: string
  state?: 'pending' | 'completed'
  notes?: string | null
  /** Created by its document and not by hand. */
  automatic?: boolean
  against?: Role
  lines?: StockLine[]
}

changingTables.add(stockTransactions)

const storedNote = async (context: Context, id: number) => {
  await holdBooks(context)
  const [note] = await context.db.select().from(stockTransactions).where(eq(stockTransactions.id, id))
  if (!note) throw notFound()
  const lines = await context.db
    .select()
    .from(stockLines)
    .where(eq(stockLines.transaction_id, id))
    .orderBy(stockLines.id)
  return { note, lines }
}

type Stored = Awaited<ReturnType<typeof storedNote>>

/** The goods that a note has moved already. */
const goneWith = (before?: Stored) => (before?.note.state === 'completed' ? before.lines : [])

const referenceOf = ({ reference_type, reference_id, sales_order_id }: Note): Reference | null =>
  reference_type && reference_id
    ? { type: reference_type, id: reference_id }
    : sales_order_id
      ? { type: modelClass.salesOrder, id: sales_order_id }
      : null

const referenceColumns = (reference: Reference | null) => {
  const ofOrder = reference?.type === modelClass.salesOrder
  const document = ofOrder ? null : reference
  return {
    reference_type: document?.type ?? null,
    reference_id: document?.id ?? null,
    sales_order_id: ofOrder ? reference.id : null,
  }
}

/** `own` are those in which the note is already: it may stay there when a warehouse was closed since. */
const openWarehouse = async ({ db }: Context, id: number, field: string, own: (number | null)[]) => {
  const [warehouse] = await db.select().from(warehouses).where(eq(warehouses.id, id))
  if (!warehouse) throw invalid({ [field]: 'missing_record' })
  if (!warehouse.active && !own.includes(id)) throw refusal(texts.inactive, { warehouse: warehouse.name }, field)
  return warehouse
}

/** The column for the other side of the note: customer, supplier or warehouse. */
const targetOf = async (
  context: Context,
  { type, warehouse_id }: StockMove,
  id: number | null | undefined,
  source: StockSource | undefined,
  own: (number | null)[],
) => {
  const none = { customer_id: null, supplier_id: null, target_warehouse_id: null }
  const column = kinds[type].target
  if (column === 'target_warehouse_id') {
    if (!id) throw invalid({ target_id: 'required' })
    if (id === warehouse_id) throw refusal(texts.same_warehouse, {}, 'target_id')
    return { ...none, target_warehouse_id: (await openWarehouse(context, id, 'target_id', own)).id }
  }
  if (id && source?.party_id && id !== source.party_id) throw refusal(texts.other_party, {}, 'target_id')
  const party = id ?? source?.party_id
  if (!column || !party) return none
  const parties = column === 'customer_id' ? customers : suppliers
  if (!(await context.db.$count(parties, eq(parties.id, party)))) throw invalid({ target_id: 'missing_record' })
  return { ...none, [column]: party }
}

/** Finds mistakes in a line that do not depend on the stock. */
const lineFaults = ({ quantity, cost, serial_numbers: serials = [] }: StockLine, item?: { is_service: boolean }) => {
  const faults: FieldErrors = {}
  if (!item || item.is_service) faults.item_id = item ? texts.service : 'missing_record'
  if (!(thousandths(quantity) > 0 && quantity < 1e9)) faults.quantity = 'wrong'
  if ((cost ?? 0) < 0 || (cost ?? 0) * quantity >= 1e12 || Number.isNaN(cost)) faults.custom_cost = 'wrong'
  if (serials.length && (serials.length !== quantity || new Set(serials).size < quantity))
    faults.serial_numbers = texts.serials_count
  return faults
}

/** What the goods of a line are worth to the cent, unless somebody gives them another unit cost than is known. */
const knownWorth = (
  { cost, quantity }: StockLine,
  known?: { quantity: number; cost?: number; worth?: number | null },
  proposed?: number,
) => {
  const { worth = null } = known ?? {}
  const stands = (cost ?? null) === null || cost === known?.cost || cost === proposed
  return worth !== null && stands ? (worth * quantity) / known!.quantity : null
}

/**
 * What a document says of goods that its other notes have left open. Of two lines with one item, each note gets what it
 * moves, so together they are worth what the document says.
 */
const documentedAs = (lines: StockSource['lines'], open: number[], line: StockLine) => {
  const parts = takeOpen(lines, open, line).map(({ at, taken }) => ({ ...lines[at], taken }))
  const [first, second] = parts
  if (!second) return first
  const perUnit = (of: (part: StockSource['lines'][0]) => number) => {
    const sum = (amounts: number[]) => amounts.reduce((total, amount) => total + amount, 0)
    return sum(parts.map(part => of(part) * part.taken)) / sum(parts.map(({ taken }) => taken))
  }
  return {
    id: null,
    quantity: 1,
    cost: first.cost === undefined ? undefined : perUnit(({ cost = 0 }) => cost),
    price: first.price === undefined ? undefined : perUnit(({ price = 0 }) => price),
    worth: first.worth === undefined ? undefined : perUnit(({ worth = 0, quantity }) => worth / quantity),
  }
}

/** Checks and completes the requested lines. */
const completeLines = async (
  context: Context,
  note: Note,
  sent: StockLine[],
  stored: NoteLine[],
  source?: StockSource,
) => {
  if (!sent.length) throw refusal(texts.no_lines)
  const { db } = context
  const found = await db
    .select()
    .from(items)
    .where(
      among(
        items.id,
        sent.map(line => line.item_id),
      ),
    )
  const catalogue = new Map(found.map(item => [item.id, item]))
  const sections = !sent.some(line => line.section_id)
    ? []
    : await db.select().from(warehouseSections).where(eq(warehouseSections.warehouse_id, note.warehouse_id))

  const errors: FieldErrors = {}
  sent.forEach((line, index) => {
    const faults = lineFaults(line, catalogue.get(line.item_id))
    if (line.section_id && !sections.some(({ id }) => id === line.section_id)) faults.section_id = 'missing_record'
    for (const [field, text] of Object.entries(faults)) errors[`items.${index}.${field}`] = text
  })
  if (Object.keys(errors).length) throw invalid(errors)

  const deliveries = deliveriesOf(note.type, note.related_id, source)
  const given: (StockLine & { origin_id?: number })[] = deliveries
    ? await asTheyLeft(context, note, deliveries, sent)
    : sent
  const open = source ? await openOf(context, referenceOf(note)!, source, note.id) : []
  const seen = new Map<NoteLine | undefined, number>()
  return given.map(line => {
    const { item_id } = line
    const item = catalogue.get(item_id)!
    // If an item appears twice, each line takes its values from the stored line for the same line of the document. Without
    // such a line it takes them from the next one with that item.
    const { source_line_id: named } = line
    const same = stored.filter(
      other => other.item_id === item_id && (!named || !other.source_line_id || other.source_line_id === named),
    )
    const turn = seen.get(same[0]) ?? 0
    seen.set(same[0], turn + 1)
    const before = same.at(turn) ?? same.at(-1)
    const source_line_id = line.source_line_id ?? before?.source_line_id
    const documented = source && documentedAs(source.lines, open, { ...line, source_line_id })
    const worth = line.worth ?? knownWorth(line, before ?? documented, documented?.cost)
    return {
      transaction_id: note.id,
      item_id,
      source_line_id: source_line_id ?? documented?.id ?? null,
      quantity: thousandths(line.quantity) / unit,
      price: documented?.price ?? before?.price ?? item.price,
      cost: worth !== null ? worth / line.quantity : (line.cost ?? before?.cost ?? documented?.cost ?? item.cost),
      worth,
      landed_cost: before?.landed_cost ?? null,
      origin_id: line.origin_id ?? null,
      serial_numbers: line.serial_numbers ?? [],
      expires_at: line.expires_at ?? null,
      section_id: line.section_id ?? null,
      level: line.level ?? null,
    }
  })
}

/** Registers the note's items in the warehouses, with the place where its lines have put them. */
const placeItems = async ({ db }: Context, note: Note, lines: StockLine[]) => {
  const places = new Map<number, Pick<StockLine, 'section_id' | 'level'>>()
  for (const { item_id, section_id, level } of lines)
    if (section_id || !places.has(item_id)) places.set(item_id, section_id ? { section_id, level } : {})
  const rows = [...places].flatMap(([item_id, place]) => [
    { warehouse_id: note.warehouse_id, item_id, ...place },
    ...(note.target_warehouse_id ? [{ warehouse_id: note.target_warehouse_id, item_id }] : []),
  ])
  await db
    .insert(warehouseItems)
    .values(rows)
    .onConflictDoUpdate({
      target: [warehouseItems.tenant_id, warehouseItems.warehouse_id, warehouseItems.item_id],
      set: { section_id: sql`excluded.section_id`, level: sql`excluded.level` },
      setWhere: sql`excluded.section_id is not null`,
    })
}

const told = (lines: Omit<NoteLine, 'id' | 'tenant_id' | 'created_at' | 'updated_at' | 'value'>[]) =>
  lines.map(({ item_id, quantity, cost, landed_cost, serial_numbers, expires_at }) => ({
    item_id,
    quantity,
    cost: landed_cost ?? cost,
    serial_numbers,
    expires_at,
  }))

/** Updates stock and books after a note has changed, and raises the event. */
const followNote = async (context: Context, note: Note, lines: Parameters<typeof told>[0], before?: Stored) => {
  const itemIds = [...new Set([...lines, ...(before?.lines ?? [])].map(line => line.item_id))]
  const day = before && before.note.day < note.day ? before.note.day : note.day
  if (before || note.related_id) await checkReturnsWithin(context, note)
  await replay(context, note, itemIds, { day, id: note.id })
  await tellRevalued(context, before ? [before.note, note] : [note])
  await checkHeldStock(context, itemIds)

  const [was, is] = [told(before?.lines ?? []), told(lines)]
  await raise(context, {
    name: before ? 'updated' : 'created',
    table: stockTransactions,
    record: { ...note, model_name: modelClass.wsmTransaction, items: is },
    before: before?.note,
    changes: before && !isDeepStrictEqual(was, is) ? { items: [was, is] } : {},
  })
  return note
}

const writeNote = async (
  context: Context,
  head: Omit<typeof stockTransactions.$inferInsert, 'display_id'>,
  before?: Note,
) => {
  const display_id =
    before?.branch_id === head.branch_id
      ? before.display_id
      : await nextNumber(context, stockTransactions, head.branch_id)
  const { db } = context
  const [note] = before
    ? await db
        .update(stockTransactions)
        .set({ ...head, display_id })
        .where(eq(stockTransactions.id, before.id))
        .returning()
    : await db
        .insert(stockTransactions)
        .values({ ...head, display_id, operator_id: context.member?.id })
        .returning()
  return note
}

/** The day of a moment on the caller's calendar. It stays the same as long as the moment does. */
const dayOf = (context: Context, date: Date, was?: Note, chosen?: string) =>
  was?.date.getTime() === date.getTime() ? was.day : (chosen ?? asDay(date.toISOString(), context)!)

/** Creates a note or changes a stored one. Stock, averages and books are updated. The caller must check the rights. */
export const moveStock = async (context: Context, move: StockMove): Promise<Note> => {
  await holdBooks(context)
  const before = move.id ? await storedNote(context, move.id) : undefined
  if (before?.note.state === 'canceled') throw new Refusal(409, texts.canceled)
  if (before && before.note.type !== move.type) throw invalid({ type: 'wrong' })
  const was = before?.note
  const kept = <T>(given: T | undefined, stored: T | undefined) => (given === undefined ? stored : given)

  const { type } = move
  const state = move.state ?? was?.state ?? 'completed'
  const sums = (lines: Pick<StockLine, 'item_id' | 'quantity'>[]) =>
    new Map(lines.map(({ item_id }) => [item_id, thousandthsOf(lines, item_id)]))
  const movesAsBefore =
    before && was?.state === state && isDeepStrictEqual(sums(move.lines ?? before.lines), sums(before.lines))
  const own = movesAsBefore ? [before.note.warehouse_id, before.note.target_warehouse_id] : []
  const automatic = kept(move.automatic, was?.automatic) ?? false
  const warehouse = await openWarehouse(context, move.warehouse_id, 'warehouse_id', own)
  if (kinds[type].target === 'supplier_id' && !automatic && !warehouse.is_primary)
    throw refusal(texts.not_primary, {}, 'warehouse_id')

  const reference = kept(move.reference, was && referenceOf(was)) ?? null
  const source = reference ? await loadSource(context, reference) : undefined
  if (reference && source?.moves !== type) throw refusal(texts.unfit_reference, {}, 'reference_id')

  const related_id = kept(move.related_id, was?.related_id) ?? null
  const related = related_id ? (await storedNote(context, related_id)).note : undefined
  const targetIn = (note?: Note) => note && (note.customer_id ?? note.supplier_id ?? note.target_warehouse_id)
  const target = await targetOf(context, move, kept(move.target_id, targetIn(was)) ?? targetIn(related), source, own)

  const date = move.date ?? was?.date ?? now(context)
  const note = await writeNote(
    context,
    {
      type,
      automatic,
      related_id,
      ...target,
      ...referenceColumns(reference),
      warehouse_id: warehouse.id,
      branch_id: warehouse.branch_id,
      notes: move.notes,
      // A returned delivery is booked on the same account as the delivery.
      against: move.against ?? (type === 'refund_note' ? related?.against : null) ?? null,
      state,
      date,
      day: dayOf(context, date, was, move.day),
    },
    was,
  )

  if (related && !canReturn(note, related)) throw refusal(texts.unfit_related, {}, 'related_id')
  // A note that gets its document only now is worth what that says.
  const isTied = before && reference && !referenceOf(before.note)
  const known = isTied ? before.lines.map(line => ({ ...line, cost: null, worth: null })) : (before?.lines ?? [])
  const stored = isTied ? [] : (before?.lines ?? [])
  const lines = await completeLines(context, note, move.lines ?? known, stored, source)
  if (source) await checkWithinSource(context, reference!, source, { id: note.id, lines, gone: goneWith(before) })
  if (before) await context.db.delete(stockLines).where(eq(stockLines.transaction_id, note.id))
  await insertAll(context, stockLines, lines)
  // Saving a note again must not move goods back to the shelf where they were at its time.
  const placed = (line: StockLine) =>
    before?.lines.some(
      old => old.item_id === line.item_id && old.section_id === line.section_id && old.level === line.level,
    )
  await placeItems(
    context,
    note,
    lines.map(line => (placed(line) && was?.warehouse_id === note.warehouse_id ? { ...line, section_id: null } : line)),
  )
  return followNote(context, note, lines, before)
}

const markCanceled = async (context: Context, { note }: Stored) => {
  await context.db.update(stockLines).set({ value: 0 }).where(eq(stockLines.transaction_id, note.id))
  return writeNote(context, { ...note, state: 'canceled' }, note)
}

/** Undoes everything that a note has done. The note stays as canceled and can then be deleted. */
export const cancelStock = async (context: Context, id: number) => {
  const before = await storedNote(context, id)
  if (before.note.state === 'canceled') return before.note
  return followNote(context, await markCanceled(context, before), before.lines, before)
}

/** Undoes a note and deletes it. The event still names its goods. */
export const deleteStock = async (context: Context, id: number) => {
  const { lines } = await storedNote(context, id)
  const note = await cancelStock(context, id)
  const { db } = context
  await db.delete(stockTransactions).where(eq(stockTransactions.id, id))
  const ids = lines.map(({ item_id }) => item_id)
  const found = await db.select({ id: items.id, name: items.name }).from(items).where(among(items.id, ids))
  const names = new Map(found.map(item => [item.id, item.name]))
  const goods = told(lines).map(line => ({ name: names.get(line.item_id), ...line }))
  await raise(context, { name: 'deleted', table: stockTransactions, record: note, changes: linesGone('items', goods) })
}

/** Gives a receipt the unit costs of a purchase invoice, by item. Without `costs`, its own costs apply again. */
export const setReceiptCosts = async (context: Context, id: number, costs: Map<number, number> = new Map()) => {
  const before = await storedNote(context, id)
  const lines = before.lines.map(line => ({ ...line, landed_cost: costs.get(line.item_id) ?? null }))
  await context.db
    .update(stockLines)
    .set({ landed_cost: sql`(${JSON.stringify(Object.fromEntries(costs))}::text::jsonb ->> item_id::text)::numeric` })
    .where(eq(stockLines.transaction_id, id))
  return followNote(context, before.note, lines, before)
}

/**
 * Changes the value of goods that these notes have brought in. Everything that happened to the goods since then is
 * worked out again.
 */
export const revalue = async (context: Context, worths: { note: number; item_id: number; worth: number }[]) => {
  if (!worths.length) return
  await holdBooks(context)
  const { db } = context
  await db
    .update(stockLines)
    .set({ worth: sql`given.worth`, cost: sql`given.worth / ${stockLines.quantity}` })
    .from(sql`jsonb_to_recordset(${JSON.stringify(worths)}::text::jsonb) given (note int, item_id int, worth numeric)`)
    .where(sql`${stockLines.transaction_id} = given.note and ${stockLines.item_id} = given.item_id`)
  const [first] = await db
    .select()
    .from(stockTransactions)
    .where(
      among(
        stockTransactions.id,
        worths.map(({ note }) => note),
      ),
    )
    .orderBy(stockTransactions.day, stockTransactions.id)
    .limit(1)
  await replay(context, first, [...new Set(worths.map(({ item_id }) => item_id))], first)
}

export const automaticNoteOf = async ({ db }: Context, document: Reference) =>
  (
    await db
      .select()
      .from(stockTransactions)
      .where(and(notesOf(document), eq(stockTransactions.automatic, true)))
  ).at(0)

/**
 * Cancels the automatic note of a document, and all notes that have already returned some of its goods, so that these
 * are not returned twice. The stock is updated only after all notes are canceled. Otherwise goods that have since left
 * again would seem to be missing.
 */
export const cancelAutomaticNote = async (context: Context, document: Reference) => {
  const note = await automaticNoteOf(context, document)
  if (!note) return
  const { id, related_id, state } = stockTransactions
  const returns = await context.db
    .select({ id })
    .from(stockTransactions)
    .where(and(eq(related_id, note.id), ne(state, 'canceled')))
    .orderBy(id)
  const canceled: [Note, Stored][] = []
  for (const { id } of [note, ...returns]) {
    const before = await storedNote(context, id)
    canceled.push([await markCanceled(context, before), before])
  }
  for (const [after, before] of canceled) await followNote(context, after, before.lines, before)
}

/** The goods among these lines. The others are services, or texts without an item. */
const goodsIn = async ({ db }: Context, lines: { item_id: number | null }[]) => {
  const named = among(
    items.id,
    lines.flatMap(line => line.item_id ?? []),
  )
  return db
    .select({ id: items.id })
    .from(items)
    .where(and(named, eq(items.is_service, false)))
}

/** Whether a document has goods for a warehouse to move, or has moved them already. */
export const concernsStock = async (context: Context, document: Reference) =>
  (await goodsIn(context, (await loadSource(context, document))?.lines ?? [])).length > 0

/**
 * Creates or updates the one automatic note of a document. It moves everything that other notes have not moved yet, and
 * returns only what has left. If nothing is left, or the document no longer allows notes, the automatic note is removed. A
 * pending note only reserves the goods; another call can complete it.
 */
export const moveWhatIsOpen = async (
  context: Context,
  document: Reference,
  how: Pick<StockMove, 'warehouse_id' | 'date' | 'state' | 'against'>,
) => {
  await holdBooks(context)
  const [source, existing] = [await loadSource(context, document), await automaticNoteOf(context, document)]
  const goods = await goodsIn(context, source?.lines ?? [])
  if (!source || !goods.length) return cancelAutomaticNote(context, document)
  const gone = goneWith(existing && (await storedNote(context, existing.id)))
  const most = await mostOf(context, document, source, { id: existing?.id, gone })
  const open = await openOf(context, document, source, existing?.id)
  const date = how.date ?? existing?.date ?? now(context)
  const deliveries = deliveriesOf(source.moves, null, source)
  const back = { id: existing?.id ?? 0, date, day: dayOf(context, date, existing) }
  const onDay = deliveries ? await limitToReturnable(context, source.undoes!, deliveries, back, most) : undefined
  const lines = source.lines.flatMap(({ id, item_id, quantity, cost, worth, expires_at }, index) => {
    if (!goods.some(({ id }) => id === item_id)) return []
    const limit = most.get(item_id!)!
    const part = Math.min(open[index], limit) / unit
    most.set(item_id!, limit - part * unit)
    const value = worth && (worth * part) / quantity
    return part > 0 ? [{ item_id: item_id!, source_line_id: id, quantity: part, cost, worth: value, expires_at }] : []
  })
  // What has come back stays delivered, also when it is taken off the document.
  const kept = [...most].flatMap(([item_id, rest]) => {
    const stays = Math.min(rest, thousandthsOf(gone, item_id) - thousandthsOf(lines, item_id))
    return stays > 0 ? [{ item_id, quantity: stays / unit }] : []
  })
  if (!lines.length && !kept.length) return cancelAutomaticNote(context, document)
  const note = {
    id: existing?.id,
    type: source.moves,
    target_id: source.party_id,
    reference: document,
    automatic: true,
  }
  return moveStock(context, { ...note, ...how, ...onDay, lines: [...lines, ...kept] })
}
