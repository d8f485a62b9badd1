import { carriers } from '@contract/carriers'
import { plainLetters } from '@contract/letters'
import { sql } from 'drizzle-orm'
import { takeTurns } from '../../core/context'
import { alreadyThere, finderOf, named, repeats, spreadsheetImport } from '../../core/import'
import { withinFilters } from '../team/access'
import { importedItems, offerUnits } from './items'
import { itemsPath } from './rules'
import { itemCategories, items } from './tables'
import { texts } from './texts'

const plain = ['name', 'code', 'barcode', 'unit', 'price', 'cost', 'description'] as const

/**
 * A row changes the stored item with the same code. It also changes the item with its id and name, so that an exported
 * list can be edited and imported again. An id alone may come from another program's list. Empty cells change nothing.
 * A new item without a code or barcode must differ from all others in its name, unit, category or description.
 */
export default spreadsheetImport(`${itemsPath}/import`, {
  ...carriers.items,
  required: ['name'],
  optional: ['id', 'category', ...plain.filter(column => column !== 'name')],
  async reader(context, rows) {
    await takeTurns(context, 'items')
    const { db } = context
    await offerUnits(
      context,
      rows.map(({ unit }) => unit),
    )
    const { id, name, code, barcode, unit, description, category_id } = items
    const isSeen = sql<boolean>`${withinFilters(context, items) ?? true}`
    const stored = await db.select({ id, name, code, barcode, unit, description, category_id, isSeen }).from(items)
    const withCode = finderOf(stored, ({ code }) => [code])
    const withBarcode = finderOf(stored, ({ barcode }) => [barcode])
    const withId = new Map(stored.map(item => [String(item.id), item]))
    const categoryNamed = finderOf(await db.select().from(itemCategories))
    const repeated = { code: repeats(), barcode: repeats(), id: repeats() }
    const isKnown = alreadyThere(stored, 'unit', 'category_id', 'description')

    return (cells, wrong) => {
      const same = withId.get(cells.id)
      const isSame = same && plainLetters(same.name) === plainLetters(cells.name)
      const before = withCode(cells.code) ?? (isSame ? same : undefined)
      if (same && !before) wrong.id = texts.other_id
      if (before && !before.isSeen) wrong.code = 'taken'
      if (before && repeated.id(String(before.id))) wrong[cells.code ? 'code' : 'id'] = 'taken'
      for (const field of ['code', 'barcode'] as const)
        if (cells[field] && repeated[field](cells[field])) wrong[field] = 'taken'
      if ((withBarcode(cells.barcode) ?? before) !== before) wrong.barcode = 'taken'
      const category = named(cells, 'category', categoryNamed, wrong)
      const isNew = !before && !cells.code && !cells.barcode
      if (isNew && isKnown({ ...cells, category_id: category?.id })) wrong.name = texts.known_item

      const given = plain.filter(field => cells[field] || field === 'name')
      return {
        id: before?.id,
        ...Object.fromEntries(given.map(field => [field, cells[field]])),
        ...(category && { category_id: category.id }),
      }
    }
  },
  into: importedItems,
})
