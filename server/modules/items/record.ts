/*
 * Describes which fields are joined or calculated when rows of items, categories and ingredients
 * become records. Calculated fields get a whole batch of rows and return one value for each, in
 * the same order. The short item is the base of the full one, so a change to it shows in both and
 * in ingredients.
 */
import { many, one, record, type RecordFrom } from '../../core/record'
import { attachedFiles, type FileEntry } from '../files/record'
import { itemCategories, itemIngredients, itemPrices, items } from './tables'

type CategoryRow = typeof itemCategories.$inferSelect
type ItemRow = typeof items.$inferSelect

const namedCategory = record(itemCategories, {
  locale_name: ({ locale }, rows: CategoryRow[]) => rows.map(({ name }) => name[locale]),
})

export const itemCategoryRecord = record(itemCategories, {
  ...namedCategory.fields,
  parent: one('parent_id', () => namedCategory),
})

/**
 * A missing file, detail or address all end as null.
 */
const addressOf = (file?: FileEntry) => file?.detail?.original_url ?? null
const isPicture = ({ detail }: FileEntry) => detail?.mime_type.startsWith('image/')

/** An item inside the lines of documents. */
export const shortItem = record(items, {
  // Only null falls back to `cost`; an average of 0 stays 0.
  avg_cost: (_, rows: ItemRow[]) => rows.map(({ avg_cost, cost }) => avg_cost ?? cost),
  files: attachedFiles(items, 'files'),
  // Takes the first file that is a picture, wherever it stands in the list, and relies on `files`
  // being present in the records.
  image: (_context, _rows, records: { files: FileEntry[] }[]) =>
    records.map(({ files }) => addressOf(files.find(isPicture))),
})

export const itemRecord = record(items, {
  ...shortItem.fields,
  category: one('category_id', () => namedCategory),
  category_prices: many(() => record(itemPrices), 'item_id'),
  // Each code gets its own object: "A1" becomes an entry with `alternative_code` "A1".
  alternatives: (_, rows: ItemRow[]) =>
    rows.map(row => row.alternative_codes.map(alternative_code => ({ alternative_code }))),
  replacements: (_, rows: ItemRow[]) =>
    rows.map(row => row.replacement_codes.map(replacement_code => ({ replacement_code }))),
  catalogue_files: attachedFiles(items, 'catalogue'),
  catalogue: (_context, _rows, records: { catalogue_files: FileEntry[] }[]) =>
    records.map(({ catalogue_files }) => addressOf(catalogue_files[0])),
})

export const ingredientRecord = record(itemIngredients, { ingredient: one('ingredient_id', () => shortItem) })

export type Item = RecordFrom<typeof itemRecord>
export type ItemCategory = RecordFrom<typeof itemCategoryRecord>
export type ItemIngredient = RecordFrom<typeof ingredientRecord>
