import { appsWithStock, transactionRight, wsmTransactionTypes } from '@contract/stock-transactions'
import { isTruthy } from '@contract/values'
import { and, eq, inArray, sql } from 'drizzle-orm'
import { done, paging } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { get, put } from '../../core/endpoint'
import { changingTables } from '../../core/events'
import { chosenColumns, exportedRange, exportRows, type SheetColumn } from '../../core/export'
import { readInput } from '../../core/input'
import { asId } from '../../core/query'
import { completeRows, idsOf, one, record, type RecordOf, type Sent } from '../../core/record'
import { forbidden, invalid, notFound } from '../../core/refusal'
import { reportScope, type Part } from '../../core/report-scope'
import { equals, isOther, matches } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { anywhere } from '../../core/search'
import { itemRecord, shortItem } from '../items'
import { items } from '../items/tables'
import { serialsInStock, stockLevels, stockLots } from '../stock'
import { stockMovements, warehouseItems, warehouses, warehouseSections } from '../stock/tables'
import { withinFilters } from '../team/access'
import { hasApp, isWarehouse, mustWorkIn, namedWarehouse, permittedIn, usualWarehouse } from './access'
import { sectionRecord, shortWarehouse } from './record'
import { warehousesPath } from './warehouses'

// For seeing what is in the warehouses.

const viewing = 'wsm_view_warehouses_items'
const read = (context: Context) => reportScope(context, [])

/**
 * For members who may see the content of warehouses, or who need it for a note, a request or a repair. The path may
 * name a warehouse.
 */
const openShelves = async (context: Context) => {
  const id = context.params.warehouse_id ? (await namedWarehouse(context)).id : undefined
  const allowed =
    context.can(viewing, ...wsmTransactionTypes.map(transactionRight)) ||
    hasApp(context, 'afs', 'pos', 'prod') ||
    (id && (await isWarehouse(context, id, permittedIn(context, warehouses.id, 'request_items'))))
  if (!allowed) throw forbidden()
  return id ? sql`warehouse_id = ${id}` : sql`true`
}

const numberedLike = (text: unknown) => sql`serial_number ilike ${anywhere(String(text ?? '').trim())}`

type Lot = Pick<typeof warehouseItems.$inferSelect, 'warehouse_id' | 'item_id' | 'section_id' | 'level'> & {
  id: string
  name: string
  expires_at: string | null
  stock: number
  holding_stock: number
}

const serialNumbers = async (context: Context, lots: Lot[], completed: { warehouse: { name: string } }[]) => {
  const { search_by, search } = context.query
  const of = (column: 'item_id' | 'warehouse_id') =>
    among(
      sql`${sql.identifier(column)}`,
      lots.map(lot => lot[column]),
    )
  const units = await read(context).rows(sql<Lot & { serial_number: string }>`
    select * from ${serialsInStock(and(of('item_id'), of('warehouse_id')))} units
    where ${numberedLike(search_by === 'serial_number' ? search : '')} order by serial_number`)
  const keyOf = (lot: Lot) => [lot.warehouse_id, lot.item_id, lot.expires_at].join()
  return lots.map((lot, at) =>
    units
      .filter(unit => keyOf(unit) === keyOf(lot))
      .map(({ serial_number }) => ({ serial_number, warehouse: { name: completed[at].warehouse.name } })),
  )
}

const lotFields = {
  item: one('item_id', () => itemRecord),
  warehouse: one('warehouse_id', () => shortWarehouse),
  section: one('section_id', () => sectionRecord),
  serial_numbers: serialNumbers,
}

type ShownLot = Lot & Pick<RecordOf<typeof warehouseItems, typeof lotFields>, keyof typeof lotFields>

export type WsmWarehouseItem = Sent<ShownLot>

/** One row for each item and expiry date. An item that is out of stock still has one row. */
const lotsOf = async (context: Context, part: Part) => {
  const { search, search_by, has_stock } = context.query
  const place = await openShelves(context)
  const bySerial = search_by === 'serial_number'
  const called = [items.name, items.code, items.barcode]
  const named = and(bySerial ? undefined : matches(called, search), withinFilters(context, items))
  const shelves = and(place, named && sql`item_id in (select id from ${items} where ${named})`)
  const numbered = sql`exists (
    select from ${serialsInStock(shelves)} units where ${numberedLike(search)}
    and (units.warehouse_id, units.item_id) = (shelf.warehouse_id, shelf.item_id)
    and units.expires_at is not distinct from lots.expires_at)`
  const lots = sql<Lot & { is_other: boolean }>`
    select ${isOther(called, search)} as is_other, concat_ws('-', shelf.id, expires_at) as id, warehouse_id, item_id, items.name, section_id, level, expires_at,
      coalesce(stock, 0) as stock, coalesce(holding_stock, 0) as holding_stock
    from ${warehouseItems} shelf left join ${stockLots(shelves)} lots using (warehouse_id, item_id)
    join ${items} on items.id = item_id
    where ${and(shelves, bySerial ? numbered : undefined, isTruthy(has_stock) ? sql`stock > 0` : undefined)}`
  const page = await read(context).page(
    lots,
    { sort: ['is_other', 'name', 'item_id', 'warehouse_id', 'expires_at'], ascending: true },
    part,
  )
  const found = page.data.map(({ is_other: _, ...lot }) => lot)
  return { ...page, data: (await completeRows(context, lotFields, found)) as ShownLot[] }
}

const sheet: SheetColumn<ShownLot>[] = [
  { key: 'name' },
  { key: 'code', value: ({ item }) => item?.code },
  { key: 'stock' },
  { key: 'category', value: ({ item }) => item?.category },
  { key: 'item_barcode', value: ({ item }) => item?.barcode },
  { key: 'item_unit', value: ({ item }) => item?.unit },
]

const exportLots = async ({ query, ...context }: Context) => {
  const { data } = await lotsOf({ ...context, query: {} }, { page: 1, ...exportedRange(query) })
  return exportRows(context, chosenColumns(sheet, query.columns), data)
}

/**
 * With a warehouse, the serial numbers in stock there. Without one, all that the item has ever had, because sold
 * devices are at the customers.
 */
const serials = async (context: Context) => {
  const { item_id, search } = context.query
  const where = and(await openShelves(context), item_id ? sql`item_id = ${asId(item_id) ?? 0}` : undefined)
  const known = sql`(select serial_number from ${stockMovements}, jsonb_array_elements_text(serial_numbers) serial_number
    where serial_numbers <> '[]' and ${where})`
  const found = await read(context).rows(sql<{ serial_number: string }>`
    select distinct serial_number from ${context.params.warehouse_id ? serialsInStock(where) : known} units
    where ${numberedLike(search)} order by 1 limit 300`)
  return { data: found.map(({ serial_number }) => serial_number) }
}

changingTables.add(warehouseItems)

/** Sets the place of an item in its warehouse. */
const placeItem = async (context: Context) => {
  const { db, params, body } = context
  const { id: warehouse_id } = await namedWarehouse(context)
  await mustWorkIn(context, warehouse_id)
  const shelf = and(eq(warehouseItems.warehouse_id, warehouse_id), equals(warehouseItems.item_id, params.item_id))
  const [before] = await db.select().from(warehouseItems).where(shelf)
  if (!before) throw notFound()
  const values = await readInput(context, warehouseItems, ['section_id', 'level'], body, { partial: true })
  const ownSection = and(
    eq(warehouseSections.warehouse_id, warehouse_id),
    equals(warehouseSections.id, values.section_id),
  )
  if (values.section_id && !(await db.$count(warehouseSections, ownSection)))
    throw invalid({ section_id: 'missing_record' })
  // Each section has its own levels.
  const isMoved = values.section_id !== undefined && values.section_id !== before.section_id
  const placed = { ...(isMoved && { level: null }), ...values, updated_at: new Date() }
  return done(context, 'updated', await updateRow(context, record(warehouseItems), before, placed))
}

const namedItem = async (context: Context) => {
  const named = and(eq(items.id, asId(context.params.item_id) ?? 0), withinFilters(context, items))
  const [item] = await context.db.select().from(items).where(named)
  if (!item) throw notFound()
  return item
}

/**
 * The stock of an item in the chosen warehouse, or else in the caller's usual one. With `item_alts`, the stock of items
 * that can replace it.
 */
const itemStock = async (context: Context) => {
  const item = await namedItem(context)
  const { warehouse_id } = context.query
  const warehouse = warehouse_id
    ? await namedWarehouse({ ...context, params: { warehouse_id } })
    : await usualWarehouse(context)
  const alternatives = isTruthy(context.query.item_alts)
    ? await shortItem.select(context, and(inArray(items.code, item.alternative_codes), withinFilters(context, items)))
    : undefined
  const where = sql`warehouse_id = ${warehouse?.id ?? 0} and ${among(sql`item_id`, idsOf(alternatives ?? [item]))}`
  const stocks = await read(context).map(
    sql<{ key: number; value: number }>`select item_id as key, stock as value from ${stockLevels(where)} levels`,
  )
  const item_stocks = alternatives?.map(item => ({ id: item.id, item_id: item.id, item, stock: stocks[item.id] ?? 0 }))
  return { warehouse: warehouse?.name ?? null, ...(item_stocks ? { item_stocks } : { stock: stocks[item.id] ?? 0 }) }
}

const itemStocks = async (context: Context) =>
  read(context).rows(sql`
    select name as warehouse, coalesce(stock, 0) as item_stock
    from ${warehouses} left join ${stockLevels(sql`item_id = ${(await namedItem(context)).id}`)} levels on warehouse_id = id
    where active or stock > 0 order by id`)

const everywhere = { app: appsWithStock }
const ofOne = `${warehousesPath}/{warehouse_id}/items`

export default [
  ...[`${warehousesPath}/items`, ofOne].flatMap(path => [
    get(path, context => lotsOf(context, paging(context)), everywhere),
    get(`${path}/serials`, serials, everywhere),
  ]),
  get(`${ofOne}/export`, exportLots, { can: viewing }),
  put(`${ofOne}/{item_id}`, placeItem, { can: [viewing, 'wsm_modify_warehouses'] }),
  get(`${warehousesPath}/item-stock/{item_id}`, itemStock, everywhere),
  get(`${warehousesPath}/item-stocks/{item_id}`, itemStocks, everywhere),
]
