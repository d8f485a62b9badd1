/*
 * Describes how warehouses, their sections and stock notes are read as records. The computed
 * fields of a note receive a whole batch and return one value per note in the same order, so
 * related rows are read for the batch and not note by note. The longest path is linesOfNotes: it
 * loads lines, items, sections and returns, deals the lines to their notes and blanks the costs
 * that the caller may not see. Conditions for billed notes are collected in a shared list, which
 * isBilled reads whenever a query is built.
 */
import { modelClass } from '@contract/models'
import { valueCasts } from '@contract/values'
import { and, eq, or, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { dealt, idsOf, one, record, type Field, type RecordFrom } from '../../core/record'
import { areaRecord } from '../common/areas'
import { shortCustomer, withoutReach } from '../customers'
import { shortItem } from '../items'
import { isOutgoing, processedQuantities } from '../stock'
import { stockLines, stockTransactions, warehouses, warehouseSections, type Note, type NoteLine } from '../stock/tables'
import { shortSupplier } from '../suppliers'
import { shortMember } from '../team/members'

export const shortWarehouse = record(warehouses)
export const warehouseRecord = record(warehouses, { area: one('area_id', () => areaRecord) })
export const sectionRecord = record(warehouseSections)

const billing: ((note: PgColumn) => SQL)[] = []

/**
 * For apps further up: tells which notes already have a valid invoice. These notes are no longer offered, and
 * cannot be changed.
 */
export const defineBilledNotes = (billed: (note: PgColumn) => SQL) => void billing.push(billed)

/**
 * A function and not a constant, so that conditions registered after this module was loaded still
 * count. Without any condition, or() gives undefined and the fallback says that no note is billed.
 */
export const isBilled = () => or(...billing.map(billed => billed(stockTransactions.id))) ?? sql`false`

const billed: Field<boolean> = async ({ db }, notes: Note[]) => {
  const { id } = stockTransactions
  const found = await db
    .select({ id })
    .from(stockTransactions)
    .where(and(among(id, idsOf(notes)), isBilled()))
  return notes.map(note => idsOf(found).includes(note.id))
}

/** Whoever writes the invoice for a receipt needs its costs. */
export const seesCosts = ({ can }: Context, { type }: Pick<Note, 'type'>) =>
  can('wsm_view_transactions_costs') || (type === 'receiving_note' && can('pms_invoices_create'))

/** For each note, how much of each item was returned. */
const returnsOf = async ({ db }: Context, notes: Note[]) => {
  // Only these two types can have returns here. If the batch has none of them, the query is
  // skipped and the notes get empty maps.
  const ids = idsOf(notes.filter(({ type }) => type === 'delivery_note' || type === 'receiving_note'))
  const { origin_id, item_id, quantity, transaction_id } = stockLines
  const { related_id, state, id } = stockTransactions
  const back = (of: PgColumn, where?: SQL) =>
    db
      .select({ of: sql<number>`${of}`.as('of'), item_id, quantity: sql<number>`sum(${quantity})`.as('back') })
      .from(stockLines)
      .innerJoin(stockTransactions, eq(id, transaction_id))
      .where(and(among(of, ids), eq(state, 'completed'), where))
      .groupBy(of, item_id)
  // A returned line counts for the note in its own origin_id, or else for the one in related_id of
  // the note it stands in. The null condition keeps a line out of both halves: 2 pieces with
  // origin_id 7, in a note that is also related to note 7, count as 2 and not as 4.
  const found = !ids.length ? [] : await back(origin_id).unionAll(back(related_id, sql`${origin_id} is null`))
  return dealt(
    notes,
    found.map(row => [row.of, row]),
  ).map(rows => new Map(rows.map(row => [row.item_id, row.quantity])))
}

/** The value of one unit in a line: the cost with which it came in, or the value with which it left. */
const unitValue = ({ type, state }: Note, line: NoteLine, average: number) => {
  // A landed cost of 0 is kept, because only a missing one falls back to the plain cost.
  if (type === 'opening_stock' || type === 'receiving_note') return valueCasts.number(line.landed_cost ?? line.cost, 4)
  // A completed line has its final value, so a value of 10 for 4 pieces gives 2.5 per unit. In any
  // other state the average cost of the item stands in.
  return state === 'completed' ? valueCasts.number(line.value / line.quantity, 4) : average
}

/** The lines of notes. Each is the item itself, with the values of the note in `transaction`. */
const linesOfNotes = async (context: Context, notes: Note[]) => {
  const lines = await context.db
    .select()
    .from(stockLines)
    .where(among(stockLines.transaction_id, idsOf(notes)))
    .orderBy(stockLines.id)
  const catalog = await one('item_id', () => shortItem)(context, lines)
  const sections = await one('section_id', () => sectionRecord)(context, lines)
  const returns = await returnsOf(context, notes)
  // Items and sections are matched to the lines by position, so lines must not be sorted or
  // filtered between these reads. A line may lack a section, but its item is taken for granted.
  const completed = lines.map((line, at) => ({ ...line, item: catalog[at]!, section: sections[at] }))

  return dealt(
    notes,
    completed.map(line => [line.transaction_id, line]),
  ).map((own, place) => {
    const note = notes[place]
    // Has one entry per line of this note, in the order of own. That is why it can be read by the
    // same index below.
    const bounced = processedQuantities(own, returns[place])
    // Decided for each note, since seesCosts depends on its type: one caller may see the costs of
    // a receipt but not those of a delivery. Hidden costs are null, which differs from a real cost
    // of 0.
    const shown = (cost: number) => (seesCosts(context, note) ? cost : null)
    return own.map(({ item, ...line }, at) => {
      const { id, transaction_id, source_line_id, quantity, serial_numbers, expires_at, section_id, section, level } =
        line
      // The id at the top is that of the item. The id of the line is found in transaction.
      return {
        ...item,
        cost: shown(item.cost),
        avg_cost: shown(item.avg_cost),
        transaction: {
          id,
          transaction_id,
          source_line_id,
          quantity,
          serial_numbers,
          expires_at,
          section_id,
          section,
          level,
          bounced_quantity: bounced[at],
          oct_price: line.price,
          oct_avg_cost: shown(unitValue(note, line, item.avg_cost)),
          custom_cost: shown(line.cost),
        },
      }
    })
  })
}

/** Goods need an address. Beyond that, a note doesn't tell how to reach customers whom its reader may not open. */
const targets = async (context: Context, notes: Note[]) => {
  const addressed = await one('customer_id', () => shortCustomer)(context, notes)
  const customers = await withoutReach(context, addressed)
  const suppliers = await one('supplier_id', () => shortSupplier)(context, notes)
  const destinations = await one('target_warehouse_id', () => shortWarehouse)(context, notes)
  return notes.map((_, at) => {
    // The address is taken from the customer as first read, because withoutReach may have removed
    // it from the other copy. Without a customer this stays empty and the supplier or the
    // warehouse is used instead.
    const customer = customers[at] && { ...customers[at], address: addressed[at]?.primary_contact?.address ?? null }
    return customer ?? suppliers[at] ?? destinations[at]
  })
}

/** The column for the other side of a note, by the class name of the record there. */
export const targetColumns = {
  [modelClass.customer]: 'customer_id',
  [modelClass.supplier]: 'supplier_id',
  [modelClass.wsmWarehouse]: 'target_warehouse_id',
} as Record<string, 'customer_id' | 'supplier_id' | 'target_warehouse_id'>

/**
 * Takes the first filled column in the order of targetColumns, or null if the note has no other
 * side.
 */
const targetTypeOf = (note: Pick<Note, (typeof targetColumns)[string]>) =>
  Object.keys(targetColumns).find(type => note[targetColumns[type]]) ?? null

export const transactionRecord = record(stockTransactions, {
  out: (_, notes: Note[]) => notes.map(({ type }) => isOutgoing(type)),
  warehouse: one('warehouse_id', () => shortWarehouse),
  operator: one('operator_id', () => shortMember),
  target_type: (_, notes: Note[]) => notes.map(targetTypeOf),
  // Follows the same order as targetColumns and targets. If one of them changes alone, type, id
  // and target could describe different records.
  target_id: (_, notes: Note[]) => notes.map(note => note.customer_id ?? note.supplier_id ?? note.target_warehouse_id),
  target: targets,
  items: linesOfNotes,
  billed,
})

export type WsmWarehouse = RecordFrom<typeof warehouseRecord>
export type WsmWarehouseSection = RecordFrom<typeof sectionRecord>
export type WsmTransaction = RecordFrom<typeof transactionRecord>
