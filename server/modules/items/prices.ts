/*
 * Sets and deletes the price of an item for a customer category, and recalculates a whole price
 * list by a rule. Setting a price and applying a rule both wait for the same turn, read the former
 * state, write with one statement and then raise events that carry the state before and after. A
 * rule without a category changes the base price on the items themselves, otherwise it changes the
 * rows of category prices.
 */
import { carriers } from '@contract/carriers'
import { categoryPriceOf, pricingChoices, repriced, type ItemPricingRule } from '@contract/item-pricing'
import { and, eq, sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import { takeTurns, type Context } from '../../core/context'
import { post } from '../../core/endpoint'
import { raise } from '../../core/events'
import { readInput } from '../../core/input'
import { asId, asNumber } from '../../core/query'
import { record } from '../../core/record'
import { invalid, notFound, Refusal, type FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { filled, firstOf } from '../../core/texts'
import { baseCurrency } from '../common/exchange-rates'
import { customerCategories } from '../customers/tables'
import { withinFilters } from '../team/access'
import { itemInPath } from './ingredients'
import { itemRecord } from './record'
import { itemsPath, mayPrice } from './rules'
import { itemPrices, items } from './tables'
import { texts } from './texts'

const path = `${itemsPath}/{item_id}/prices`
const priceRecord = record(itemPrices)

interface NewPrice {
  item_id: number
  price: number
}

/** Passes any number of prices to a statement as a single value. */
const asTable = (prices: NewPrice[]) =>
  sql`jsonb_to_recordset(${JSON.stringify(prices)}::text::jsonb) as given (item_id int, price numeric)`

/** An item has one price for each category. A second one replaces the first. */
const storeCategoryPrices = ({ db }: Context, category_id: number, prices: NewPrice[]) =>
  db.execute(sql`
    insert into ${itemPrices} (item_id, category_id, price) select item_id, ${category_id}::int, price from ${asTable(prices)}
    on conflict (tenant_id, item_id, category_id) do update set price = excluded.price, updated_at = now()`)

/**
 * `given.price` needs its prefix because `items` has a column of that name too.
 */
const storeBasePrices = ({ db }: Context, prices: NewPrice[]) =>
  db.execute(
    sql`update ${items} set price = given.price, updated_at = now() from ${asTable(prices)} where id = item_id`,
  )

const checkMayPrice = (context: Context) => {
  if (!mayPrice(context)) throw new Refusal(403, texts.price_fixed)
}

const setPrice = async (context: Context) => {
  checkMayPrice(context)
  const item_id = await itemInPath(context)
  const read = await readInput(context, itemPrices, ['category_id', 'price'], context.body)
  const { category_id, price } = read as { category_id: number; price: number }
  // The smallest accepted price is 0.0001, so zero and negative prices are refused.
  if (price < 0.0001) throw invalid({ price: 'above_zero' })
  // From here on, `applyRule` and other calls of this function must wait, so `before` still holds
  // when the price is written.
  await takeTurns(context, 'prices')
  const isEntry = and(eq(itemPrices.item_id, item_id), eq(itemPrices.category_id, category_id))
  // This must be read before the upsert, which replaces an existing row. Afterwards nothing would
  // tell a created price from an updated one.
  const [before] = await priceRecord.select(context, isEntry)
  await storeCategoryPrices(context, category_id, [{ item_id, price }])
  const [stored] = await priceRecord.select(context, isEntry)
  await raise(context, { name: before ? 'updated' : 'created', table: itemPrices, record: stored, before })
  return done(context, 'updated', stored)
}

/**
 * Faults are gathered first and thrown together, so one answer names every wrong field. An amount
 * of zero is refused like a missing one, while a negative one passes here and `applyRule` judges
 * the resulting prices.
 */
const readRule = (body: Record<string, unknown>) => {
  const errors: FieldErrors = {}
  for (const [field, choices] of Object.entries<readonly unknown[]>(pricingChoices))
    if (!choices.includes(body[field])) errors[field] = 'wrong'
  const amount = asNumber(body.amount)
  if (!amount) errors.amount = 'wrong'
  if (Object.keys(errors).length) throw invalid(errors)
  return { ...body, amount } as ItemPricingRule
}

/** For the base prices, the path has -1 in place of a category's id. */
const categoryInPath = async ({ db, params }: Context) => {
  // Undefined is the sign for base prices, and `applyRule` branches on it three times: for the
  // former price, the statement and the events.
  if (params.id === '-1') return undefined
  const [category] = await db
    .select()
    .from(customerCategories)
    .where(eq(customerCategories.id, asId(params.id) ?? 0))
  if (!category) throw notFound()
  return category.id
}

/** Changes a price list for every item that has a starting price, or for none. */
const applyRule = async (context: Context) => {
  const category_id = await categoryInPath(context)
  const rule = readRule(context.body)
  await takeTurns(context, 'prices')
  // The row locks keep the items from changing between the calculation and the write. Ordering by
  // id makes overlapping runs lock rows in the same order, which lowers the risk of a deadlock.
  const rows = await context.db
    .select()
    .from(items)
    .where(withinFilters(context, items))
    .orderBy(items.id)
    .for('update')
  const currency = await baseCurrency(context)
  const priced = (await itemRecord.complete(context, rows))
    .map(item => ({ item, ...repriced(item, rule, currency, category_id) }))
    .filter(({ current }) => current)

  // This stands before the first write, so a single price of zero or below refuses the whole rule
  // and no item is changed.
  const lost = priced.filter(({ next }) => next <= 0).map(({ item }) => item.name)
  if (lost.length) throw new Refusal(422, filled(texts.prices_lost, { names: firstOf(lost) }))

  // `former` is the price in the list being written. An item without a price in the category has
  // undefined there and so always counts as changed, whereas a former 12 with a next 12 is dropped
  // and gets neither a write nor an event.
  const changed = priced
    .map(({ item, next }) => ({
      item,
      next,
      former: category_id ? categoryPriceOf(item, category_id)?.price : item.price,
    }))
    .filter(({ next, former }) => next !== former)
  // If nothing changed, this is an empty list. The statement then touches no rows, and the answer
  // reports 0.
  const prices = changed.map(({ item, next }) => ({ item_id: item.id, price: next }))
  await (category_id ? storeCategoryPrices(context, category_id, prices) : storeBasePrices(context, prices))

  if (category_id) {
    // One query fetches the stored rows for all events. The former prices still come from `item`,
    // which was loaded before the write.
    const stored = await priceRecord.select(context, eq(itemPrices.category_id, category_id))
    const byItem = new Map(stored.map(entry => [entry.item_id, entry]))
    for (const { item } of changed) {
      const before = categoryPriceOf(item, category_id)
      await raise(context, {
        name: before ? 'updated' : 'created',
        table: itemPrices,
        record: byItem.get(item.id)!,
        before,
      })
    }
  } else
    for (const { item, next: price } of changed)
      await raise(context, { name: 'updated', table: items, record: { ...item, price }, before: item })
  return done(context, filled(texts.repriced, { count: changed.length }))
}

export default [
  post(path, setPrice, carriers.items),
  ...resource(path, priceRecord, {
    methods: ['delete'],
    fields: [],
    carriers: carriers.items,
    // The scope does two jobs for deletion: it stops members who may not price, and it limits the
    // reachable rows to the item in the path.
    scope: async context => {
      checkMayPrice(context)
      return eq(itemPrices.item_id, await itemInPath(context))
    },
  }),
  post('modules/common/customers/categories/{id}/bulk-item-prices', applyRule, { can: 'admin' }),
]
