import { takeTurns, type Context } from '../../core/context'
import { finderOf, repeats, spreadsheetImport, type Cells } from '../../core/import'
import { readInput } from '../../core/input'
import { invalid, type FieldErrors } from '../../core/refusal'
import { storeRows } from '../../core/rows'
import { namedRecords } from '../common/tables'
import { withinFilters } from '../team/access'
import { itemRecord } from './record'
import { itemFaults, itemsPath, unitGroup } from './rules'
import { itemCategories, items } from './tables'

type Item = typeof items.$inferSelect
type NewItem = typeof items.$inferInsert

const plain = ['name', 'code', 'barcode', 'unit', 'price', 'cost', 'description'] as const
type Column = (typeof plain)[number] | 'id' | 'category'

/**
 * A row changes the stored item with the same code. It also changes the item with its id, if the names are equal or
 * neither has a code, so that an exported list can be edited and imported again. Empty cells change nothing.
 */
const reader = async (context: Context) => {
  await takeTurns(context, 'items')
  const { db } = context
  const stored = await db.select().from(items)
  const seen = new Set(
    (await db.select({ id: items.id }).from(items).where(withinFilters(context, items))).map(({ id }) => id),
  )
  const withCode = finderOf(stored, ({ code }) => [code])
  const withBarcode = finderOf(stored, ({ barcode }) => [barcode])
  const withIdAndName = finderOf(stored, ({ id, name }) => [`${id} ${name}`])
  const uncodedWithId = finderOf(
    stored.filter(({ code }) => !code),
    ({ id }) => [id],
  )
  const categoryNamed = finderOf(await db.select().from(itemCategories))
  const repeated = { code: repeats(), barcode: repeats(), id: repeats() }

  return async (cells: Cells<Column>) => {
    const before =
      withCode(cells.code) ??
      withIdAndName(`${cells.id} ${cells.name}`) ??
      (cells.code ? undefined : uncodedWithId(cells.id))
    const category = categoryNamed(cells.category)
    const errors: FieldErrors = {}
    if (cells.category && !category) errors.category = 'missing_record'
    if (before && !seen.has(before.id)) errors.code = 'taken'
    if (before && repeated.id(String(before.id))) errors[cells.code ? 'code' : 'id'] = 'taken'
    for (const field of ['code', 'barcode'] as const)
      if (cells[field] && repeated[field](cells[field])) errors[field] = 'taken'
    if ((withBarcode(cells.barcode) ?? before) !== before) errors.barcode = 'taken'

    const given = plain.filter(field => cells[field] || field === 'name')
    const values = (await readInput(context, items, given, cells, { errors })) as NewItem
    const faults = itemFaults(context, values, before)
    if (Object.keys(faults).length) throw invalid(faults)
    return { before, values: { ...values, ...(category && { category_id: category.id }) } }
  }
}

const store = async (context: Context, rows: { before?: Item; values: NewItem }[]) => {
  const { db } = context
  const units = new Set(rows.flatMap(({ values }) => values.unit ?? []))
  for (const name of units) await db.insert(namedRecords).values({ group: unitGroup, name }).onConflictDoNothing()

  await storeRows(context, itemRecord, rows)
}

export default spreadsheetImport(`${itemsPath}/import`, {
  required: ['name'],
  optional: ['id', 'category', ...plain.filter(column => column !== 'name')],
  reader,
  store,
})
