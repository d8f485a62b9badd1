import { transactionRight } from '@contract/stock-transactions'
import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { finderOf, named, savingEach, spreadsheetImport } from '../../core/import'
import { asMoment } from '../../core/dates'
import { readInput, readValues } from '../../core/input'
import { invalid } from '../../core/refusal'
import { items } from '../items/tables'
import type { StockLine } from '../stock'
import { stockLines, stockTransactions, warehouseSections } from '../stock/tables'
import { usualWarehouse } from './access'
import { makeNote, transactionsPath } from './transactions'

const warehouseOf = async (context: Context) => {
  const warehouse_id = context.body.warehouse_id || (await usualWarehouse(context))?.id
  return (await readInput(context, stockTransactions, ['warehouse_id'], { warehouse_id })).warehouse_id as number
}

/** Each file becomes one note of opening stock. A row names its item by code, barcode or name. */
export default spreadsheetImport(`${transactionsPath}/import`, {
  can: transactionRight('opening_stock'),
  required: ['item', 'quantity'],
  optional: ['cost', 'expires_at', 'serial_numbers', 'section', 'level'],
  async reader(context) {
    const { db, body } = context
    const itemNamed = finderOf(await db.select().from(items), ({ code, barcode, name }) => [code, barcode, name])
    const warehouse_id = await warehouseOf(context)
    const inWarehouse = eq(warehouseSections.warehouse_id, warehouse_id)
    const sectionNamed = finderOf(await db.select().from(warehouseSections).where(inWarehouse))
    const date = asMoment(body.transaction_date, context)
    if (body.transaction_date && !date) throw invalid({ transaction_date: 'wrong' })
    const note = { type: 'opening_stock' as const, warehouse_id, date, lines: [] as StockLine[] }

    return async (cells, wrong) => {
      const fields = ['quantity', 'expires_at', 'level', ...(cells.cost ? ['cost'] : [])]
      const { values, errors } = await readValues(context, stockLines, fields, cells)
      Object.assign(wrong, errors)
      if (!cells.item) wrong.item = 'required'
      note.lines.push({
        ...values,
        item_id: named(cells, 'item', itemNamed, wrong)?.id,
        section_id: named(cells, 'section', sectionNamed, wrong)?.id,
        serial_numbers: cells.serial_numbers.split(/[,،\n]/).flatMap(serial => serial.trim() || []),
      } as StockLine)
      return note
    }
  },
  into: savingEach(makeNote),
})
