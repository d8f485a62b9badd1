/*
 * Turns the rows of a spreadsheet into the lines of one opening stock note for a single warehouse.
 * `reader` prepares what all rows share and returns the function that reads one row; each call
 * adds a line to the same note and returns that note. Only afterwards does `saveAll` compare the
 * finished note with those of today and save it through `makeNote`.
 */
import { transactionRight } from '@contract/stock-transactions'
import { isTruthy } from '@contract/values'
import { and, eq, gte, ne } from 'drizzle-orm'
import { numberIn } from '../../core/branch-numbers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { finderOf, named, savingEach, spreadsheetImport } from '../../core/import'
import { asMoment, startOfToday } from '../../core/dates'
import { readInput, readValues } from '../../core/input'
import { idsOf } from '../../core/record'
import { invalid, Refusal } from '../../core/refusal'
import { filled } from '../../core/texts'
import { holdBooks } from '../books'
import { items } from '../items/tables'
import type { StockLine, StockMove } from '../stock'
import { stockLines, stockTransactions, warehouseSections } from '../stock/tables'
import { usualWarehouse } from './access'
import { texts } from './texts'
import { makeNote, transactionsPath } from './transactions'

/**
 * The usual warehouse goes through `readInput` just like one that the request names, so both meet
 * the same checks.
 */
const warehouseOf = async (context: Context) => {
  const warehouse_id = context.body.warehouse_id || (await usualWarehouse(context))?.id
  return (await readInput(context, stockTransactions, ['warehouse_id'], { warehouse_id })).warehouse_id as number
}

/** What a note brings, whatever the order of its lines. */
const contentOf = (lines: Pick<StockLine, 'item_id' | 'quantity'>[]) =>
  JSON.stringify(lines.map(({ item_id, quantity }) => `${item_id} ${quantity}`).sort())

/** The same goods are rarely counted twice on a day, so the form asks whether the file was taken by mistake. */
const refuseTakenToday = async (context: Context, { warehouse_id, lines }: StockMove) => {
  const { db, body } = context
  // This comes before today's notes are read. Otherwise the same file, sent twice at once, could
  // pass both times, as neither request would see the note of the other.
  await holdBooks(context)
  if (isTruthy(body.taken_again)) return
  const { type, state, created_at } = stockTransactions
  // What counts is when a note was entered, not the date it bears, which the request may set to an
  // earlier day. Canceled notes are left out, so a file can be taken again after its note was
  // canceled.
  const today = await db
    .select()
    .from(stockTransactions)
    .where(
      and(
        eq(type, 'opening_stock'),
        ne(state, 'canceled'),
        eq(stockTransactions.warehouse_id, warehouse_id),
        gte(created_at, startOfToday(context)),
      ),
    )
  const stored = await db
    .select()
    .from(stockLines)
    .where(among(stockLines.transaction_id, idsOf(today)))
  // Only items and quantities are compared; cost, section and serial numbers make no difference.
  // Lines "7 1" and "12 5" match in either order, but two lines of 5 do not match one line of 10.
  const same = today.find(
    ({ id }) => contentOf(stored.filter(line => line.transaction_id === id)) === contentOf(lines ?? []),
  )
  if (!same) return
  const number = numberIn(stockTransactions, same)
  // `taken_today` tells this refusal from other conflicts. A request that then sends `taken_again`
  // gets past the check.
  throw new Refusal(409, filled(texts.taken_today, { number }), undefined, { taken_today: true })
}

/** Each file becomes one note of opening stock. A row names its item by code, barcode or name. */
export default spreadsheetImport(`${transactionsPath}/import`, {
  can: transactionRight('opening_stock'),
  required: ['item', 'quantity'],
  optional: ['cost', 'expires_at', 'serial_numbers', 'section', 'level'],
  async reader(context) {
    const { db, body } = context
    const itemNamed = finderOf(await db.select().from(items), ({ code, barcode, name }) => [code, barcode, name])
    // The warehouse must be known before the sections are read, because a section's name is only
    // looked up within it.
    const warehouse_id = await warehouseOf(context)
    const inWarehouse = eq(warehouseSections.warehouse_id, warehouse_id)
    const sectionNamed = finderOf(await db.select().from(warehouseSections).where(inWarehouse))
    const date = asMoment(body.transaction_date, context)
    // A missing date is accepted, but one that can't be read refuses the whole file before its
    // first row.
    if (body.transaction_date && !date) throw invalid({ transaction_date: 'wrong' })
    const note = { type: 'opening_stock' as const, warehouse_id, date, lines: [] as StockLine[] }

    // Faults are collected in `wrong` under the name of their column instead of being thrown, so
    // that one row can report several.
    return async (cells, wrong) => {
      // Cost is only read where its cell is filled, so an empty cell leaves the line without a
      // cost instead of one read from nothing.
      const fields = ['quantity', 'expires_at', 'level', ...(cells.cost ? ['cost'] : [])]
      const { values, errors } = await readValues(context, stockLines, fields, cells)
      Object.assign(wrong, errors)
      if (!cells.item) wrong.item = 'required'
      // Serial numbers may be separated by a Latin or an Arabic comma or a line break. Empty parts
      // are dropped: "A1,, A2" gives A1 and A2.
      note.lines.push({
        ...values,
        item_id: named(cells, 'item', itemNamed, wrong)?.id,
        section_id: named(cells, 'section', sectionNamed, wrong)?.id,
        serial_numbers: cells.serial_numbers.split(/[,،\n]/).flatMap(serial => serial.trim() || []),
      } as StockLine)
      return note
    }
  },
  into: {
    async saveAll(context, notes, refused) {
      // All notes are checked before the first is saved, so a refusal comes before anything is
      // written.
      for (const note of notes) await refuseTakenToday(context, note)
      await savingEach(makeNote).saveAll(context, notes, refused)
    },
  },
})
