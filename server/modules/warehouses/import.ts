import { transactionRight } from '@contract/stock-transactions'
import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { finderOf, spreadsheetImport } from '../../core/import'
import { asMoment } from '../../core/dates'
import { readInput, readValues } from '../../core/input'
import { invalid } from '../../core/refusal'
import { items } from '../items/tables'
import { lineFaults, type StockLine } from '../stock'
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
    const { db } = context
    const catalog = await db.select().from(items)
    const finders = (['code', 'barcode', 'name'] as const).map(field => finderOf(catalog, item => [item[field]]))
    const inWarehouse = eq(warehouseSections.warehouse_id, await warehouseOf(context))
    const sectionNamed = finderOf(await db.select().from(warehouseSections).where(inWarehouse))

    return async cells => {
      const item = finders.map(find => find(cells.item)).find(Boolean)
      const section = sectionNamed(cells.section)
      const fields = ['quantity', 'expires_at', 'level', ...(cells.cost ? ['cost'] : [])]
      const { values, errors } = await readValues(context, stockLines, fields, cells)
      const serial_numbers = cells.serial_numbers.split(/[,،\n]/).flatMap(serial => serial.trim() || [])
      const line = { ...values, item_id: item?.id, section_id: section?.id, serial_numbers } as StockLine
      const { item_id, custom_cost, ...faults } = lineFaults(line, item)
      const wrong = {
        ...faults,
        ...(item_id && { item: item_id }),
        ...(custom_cost && { cost: custom_cost }),
        ...errors,
      }
      if (cells.section && !section) throw invalid({ ...wrong, section: 'missing_record' })
      if (Object.keys(wrong).length) throw invalid(wrong)
      return line
    }
  },
  async store(context, lines) {
    const { transaction_date } = context.body
    const date = asMoment(transaction_date, context)
    if (transaction_date && !date) throw invalid({ transaction_date: 'wrong' })
    await makeNote(context, { type: 'opening_stock', warehouse_id: await warehouseOf(context), date, lines })
  },
})
