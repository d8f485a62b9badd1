/*
 * Turns a list of goods to produce into the materials and overheads their bills call for, and
 * words the refusals when something is lacking. The bills are read first, and their ids then
 * select the material and overhead rows, which are multiplied by the quantity of each good. Goods
 * without a bill come back as ids, which can be handed on to be refused by name. The stock check
 * is separate: it compares needed quantities with the free stock of one warehouse.
 */
import { asc, desc, inArray, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { invalid } from '../../core/refusal'
import { filled, type Words } from '../../core/texts'
import { items } from '../items/tables'
import { freeStockIn } from '../stock'
import { addedUp } from './goods'
import { bomItems, bomOverheads, boms, overheads } from './tables'
import { texts } from './texts'

type Goods = ReturnType<typeof addedUp>

/**
 * Removes floating-point noise: 3 * 0.1 gives 0.30000000000000004, which becomes 0.3.
 */
const thousandths = (quantity: number) => Math.round(quantity * 1000) / 1000

/** `(id, good_id)`: if a good has several bills, the newest applies. */
export const newestBoms = sql`(select distinct on (good_id) id, good_id from ${boms} order by good_id, id desc)`

/** The materials that these goods need according to their bills, and the goods without a bill. */
export const planFor = async ({ db }: Context, goods: Goods) => {
  const ids = goods.map(({ item_id }) => item_id)
  // `distinct on` keeps the first row per good, so the descending id decides: of bills 4 and 9,
  // bill 9 stays.
  const bills = await db
    .selectDistinctOn([boms.good_id], { id: boms.id, good_id: boms.good_id })
    .from(boms)
    .where(among(boms.good_id, ids))
    .orderBy(boms.good_id, desc(boms.id))
  const billIds = bills.map(({ id }) => id)
  // An item listed at several stages becomes one row: 3 legs to cut and 1 to join give 4. The
  // average cost wins over the plain cost whenever it is not null.
  const materials = await db
    .select({
      bom_id: bomItems.bom_id,
      item_id: bomItems.item_id,
      quantity: sql<number>`sum(${bomItems.quantity})`.mapWith(Number),
      unit_cost: sql<number>`coalesce(${items.avg_cost}, ${items.cost})`.mapWith(Number),
    })
    .from(bomItems)
    .innerJoin(items, sql`${items.id} = ${bomItems.item_id}`)
    .where(among(bomItems.bom_id, billIds))
    .groupBy(bomItems.bom_id, bomItems.item_id, items.avg_cost, items.cost)
    .orderBy(asc(bomItems.item_id))
  const charged = await db
    .select({
      bom_id: bomOverheads.bom_id,
      overhead_id: bomOverheads.overhead_id,
      quantity: sql<number>`sum(${bomOverheads.quantity})`.mapWith(Number),
      unit_cost: overheads.unit_cost,
    })
    .from(bomOverheads)
    .innerJoin(overheads, sql`${overheads.id} = ${bomOverheads.overhead_id}`)
    .where(among(bomOverheads.bom_id, billIds))
    .groupBy(bomOverheads.bom_id, bomOverheads.overhead_id, overheads.unit_cost)
    .orderBy(asc(bomOverheads.overhead_id))

  // Picks the rows of this good's bill, swaps `bom_id` for `good_id`, and scales: 4 legs per desk
  // for 3 desks are 12.
  const forGood = <Line extends { bom_id: number; quantity: number }>(lines: Line[], good: Goods[0]) =>
    lines
      .filter(({ bom_id }) => bills.some(({ id, good_id }) => id === bom_id && good_id === good.item_id))
      .map(({ bom_id: _, ...line }) => ({ ...line, good_id: good.item_id, quantity: line.quantity * good.quantity }))
  // Two goods that share a material yield two lines, not one. Material quantities are rounded
  // before the filter, so 0.0004 drops out as 0; overhead quantities stay unrounded.
  return {
    unplanned: ids.filter(id => !bills.some(({ good_id }) => good_id === id)),
    materials: goods
      .flatMap(good => forGood(materials, good))
      .map(line => ({ ...line, quantity: thousandths(line.quantity) }))
      .filter(({ quantity }) => quantity > 0),
    overheads: goods.flatMap(good => forGood(charged, good)).filter(({ quantity }) => quantity > 0),
  }
}

const namesOf = async ({ db }: Context, ids: number[]) =>
  new Map(
    (await db.select({ id: items.id, name: items.name }).from(items).where(inArray(items.id, ids))).map(item => [
      item.id,
      item.name,
    ]),
  )

const listed = (parts: Words[]): Words => [parts.map(([en]) => en).join('\n'), parts.map(([, ar]) => ar).join('\n')]

export const refuseUnplanned = async (context: Context, unplanned: number[]) => {
  if (!unplanned.length) return
  const names = await namesOf(context, unplanned)
  // The same text serves as the error of the `items` field and as the overall message.
  const text = listed(unplanned.map(id => filled(texts.missing_bom, { item: names.get(id)! })))
  throw invalid({ items: text }, text)
}

/**
 * Which materials are missing in a warehouse. Materials reserved by other notes count as missing. Returns a text for
 * each item.
 */
export const missingIn = async (context: Context, warehouse_id: number, needed: Goods): Promise<Words | undefined> => {
  const free = await freeStockIn(
    context,
    warehouse_id,
    needed.map(({ item_id }) => item_id),
  )
  const missing = needed.flatMap(({ item_id, quantity }) => {
    // Negative free stock counts as none: needing 4 with -2 free lacks 4, not 6.
    const lacking = thousandths(quantity - Math.max(0, free.get(item_id) ?? 0))
    return lacking > 0 ? [[item_id, lacking] as const] : []
  })
  // Undefined means that nothing is lacking.
  if (!missing.length) return
  const names = await namesOf(
    context,
    missing.map(([id]) => id),
  )
  return listed(missing.map(([id, lacking]) => filled(texts.short, { item: names.get(id)!, missing: lacking })))
}
