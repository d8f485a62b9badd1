/*
 * Manages the shop's products, which can be tied to an item whose price, code and stock then count
 * instead of the product's own. ofItem works out price and code at reading time and is shared by
 * the full record, the short form and soldProducts, so they agree on both. On writing, complete
 * settles the texts, the tie and the slug, check tests the result, and saved attaches the files.
 * Deleting only sets deleted_at, which restore clears again.
 */
import { customerPrice, isOnSale } from '@contract/marketplace'
import { modelClass } from '@contract/models'
import { eq, inArray, isNull, or } from 'drizzle-orm'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { post } from '../../core/endpoint'
import { readValues } from '../../core/input'
import { asObject, asText } from '../../core/query'
import {
  one,
  only,
  record,
  shownOnlyWithout,
  withheld,
  type Field,
  type Found,
  type RecordFrom,
} from '../../core/record'
import { faultsOfNegatives, invalid } from '../../core/refusal'
import { matches, resource } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { attachedFiles, attachFiles } from '../files/record'
import { items } from '../items/tables'
import { base, brandRecord, categoryRecord, completeSlug, faultOfPictures, faultOfSlug } from './catalog'
import { countsStock, freeStock, shopBranch } from './stock'
import { ecomProducts, type ProductRow } from './tables'
import { texts } from './texts'

export const mostPictures = 10

const tiedItem = only(record(items), ['id', 'name', 'code', 'price', 'unit', 'is_service'])
type TiedItem = Found<typeof tiedItem>
interface Tied {
  resource: TiedItem | null
}

/** Values of the item are never copied, so that price and stock are the same everywhere. */
const ofItem = {
  name: ({ locale }: Context, rows: ProductRow[]) => rows.map(({ name }) => name[locale]),
  resource: one('resource_id', () => tiedItem),
  // The item's price wins and the product's own is the fallback: with 8 on the item and 10 on the
  // product, 8 is shown.
  price: (_context: Context, rows: ProductRow[], records: Tied[]) =>
    rows.map(({ price }, index) => records[index].resource?.price ?? price),
  // Unlike the price, this has no fallback: a tied product shows its item's code even if that is
  // empty.
  sku: (_context: Context, rows: ProductRow[], records: Tied[]) =>
    rows.map(({ sku }, index) => (records[index].resource ? records[index].resource.code : sku)),
}

/** Null for products whose stock is not counted. */
const stock: Field<number | null> = async (context, _rows, records: Tied[]) => {
  // Keeps one entry per row, undefined for services and products without an item, so that the last
  // step can match by position.
  const goods = records.map(({ resource }) => (resource && !resource.is_service ? resource.id : undefined))
  const counted = countsStock(context) ? goods.flatMap(id => id ?? []) : []
  if (!counted.length) return records.map(() => null)
  const free = await freeStock(context, await shopBranch(context), counted)
  // A negative free stock is shown as 0, because null already means that stock is not counted.
  return goods.map(id => (id ? Math.max(0, free.get(id) ?? 0) : null))
}

const productRecord = record(ecomProducts, {
  ...ofItem,
  stock,
  description: ({ locale }: Context, rows: ProductRow[]) => rows.map(row => row[`description_${locale}`]),
  // Reads the raw rows, so it still has both descriptions although they are withheld as fields of
  // their own.
  translations: (_context: Context, rows: ProductRow[]) =>
    rows.map(({ name, description_en, description_ar }) => ({
      en: { name: name.en, description: description_en },
      ar: { name: name.ar, description: description_ar },
    })),
  description_en: withheld,
  description_ar: withheld,
  category: one('category_id', () => categoryRecord),
  brand: one('brand_id', () => brandRecord),
  files: attachedFiles(ecomProducts),
  is_of_others: shownOnlyWithout('ecom_modify_products'),
})

/** A product inside orders and coupons. */
export const shortProduct = only(record(ecomProducts, ofItem), [
  'id',
  'name',
  'slug',
  'sku',
  'price',
  'weight',
  'weight_type',
  'published',
  'deleted_at',
])

export type EComProduct = RecordFrom<typeof productRecord>

/** The products for an order, with their present prices and stock. */
export const soldProducts = async (context: Context, ids: number[]) => {
  const found = await record(ecomProducts, {
    ...ofItem,
    // Replaces the single-language name of ofItem, because order lines store the name in both
    // languages.
    name: (_context, rows: ProductRow[]) => rows.map(row => row.name),
  }).select(context, among(ecomProducts.id, ids))
  // Unpublished and deleted products are included, which lets priceLines refuse them by name. pays
  // starts from the price resolved by ofItem, so a tied item's price counts here too.
  return new Map(
    found.map(product => [
      product.id,
      { ...product, pays: customerPrice(product, now(context)), on_sale: isOnSale(product, now(context)) },
    ]),
  )
}

const readTranslations = async (context: Context, values: Partial<ProductRow>) => {
  const { translations } = context.body
  const { en, ar } = asObject(translations)
  const descriptions = { description_en: asObject(en).description, description_ar: asObject(ar).description }
  const read = await readValues(context, ecomProducts, Object.keys(descriptions), descriptions)
  if (Object.keys(read.errors).length) throw invalid(read.errors)
  // The name is one value holding both languages and is replaced whole, so a request that changes
  // one has to send the other too.
  Object.assign(values, read.values, { name: { en: asText(asObject(en).name), ar: asText(asObject(ar).name) } })
}

const productsPath = `${base}/products`

export const productResource = resource(productsPath, productRecord, {
  fields: [
    'type',
    'slug',
    'published',
    'category_id',
    'brand_id',
    'resource_type',
    'resource_id',
    'price',
    'sku',
    'sale_price',
    'sale_ends_at',
    'weight',
    'weight_type',
  ],
  // The list on the page also shows deleted products. Pickers get only existing ones.
  inPickers: { in_pickers: true },
  where: {
    in_pickers: () => isNull(ecomProducts.deleted_at),
    search: (text, { db }) => {
      const { name, slug, sku, resource_id } = ecomProducts
      const found = matches([name, slug, sku], text)
      if (!found) return
      // A tied product shows its item's code as sku, so the search has to look at that code
      // besides the product's own columns.
      const coded = db
        .select({ id: items.id })
        .from(items)
        .where(matches([items.code], text))
      return or(found, inArray(resource_id, coded))
    },
  },
  rights: {
    // Needed for both, because coupons refer to products.
    view: ['ecom_view_products', 'ecom_view_coupons'],
    create: 'ecom_modify_products',
    update: 'ecom_modify_products',
    delete: 'ecom_modify_products',
  },
  async complete(context, values, before) {
    if (!before || context.body.translations !== undefined) await readTranslations(context, values)
    // Must come before the next line: a null type sent with resource_id 7 unties the product,
    // while resource_id 7 alone on an untied product gets the item type.
    if (values.resource_type === null) values.resource_id = null
    if (values.resource_id && !before?.resource_type) values.resource_type ??= modelClass.item
    await completeSlug(context, ecomProducts, values, (values.name ?? before?.name)?.en, before)
  },
  async check(context, values, before) {
    // Lays the sent values over the stored row, so that a partial update is judged by the row it
    // would leave behind.
    const { name, resource_type, resource_id } = { ...before, ...values }
    return {
      ...(!name?.en && { english_name: 'required' }),
      ...(!name?.ar && { arabic_name: 'required' }),
      ...(resource_type && !resource_id && { resource_id: 'required' }),
      ...faultsOfNegatives(values, ['price', 'sale_price', 'weight']),
      ...(await faultOfSlug(context, ecomProducts, values, before)),
      ...(await faultOfPictures(context, mostPictures)),
    }
  },
  saved: (context, { id }, body) => attachFiles(context, { type: ecomProducts, id }, body.files_ids),
  // The row stays, so orders can still refer to it. Deleting it a second time keeps the first
  // deletion time.
  remove: (context, { id, deleted_at }) =>
    context.db
      .update(ecomProducts)
      .set({ deleted_at: deleted_at ?? now(context) })
      .where(eq(ecomProducts.id, id)),
})

const restore = async (context: Context) => {
  const before = await productResource.row(context, context.params.id, 'update')
  // Sends no change but deleted_at, so published keeps its value and decides whether the product
  // can be sold again.
  return done(context, texts.product_restored, await updateRow(context, productRecord, before, { deleted_at: null }))
}

export default [...productResource, post(`${productsPath}/{id}/restore`, restore, { can: 'ecom_modify_products' })]
