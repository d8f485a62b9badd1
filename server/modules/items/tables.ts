import { modelClass } from '@contract/models'
import { text, type PgTable } from 'drizzle-orm/pg-core'
import { flag, list, localText, money, quantity, ref, table } from '../../core/columns'
import { customerCategories } from '../customers/tables'

/** There are two levels: main categories, and the categories below them. */
export const itemCategories = table('item_categories', {
  name: localText().notNull(),
  parent_id: ref((): PgTable => itemCategories),
  /** Available at the point of sale. */
  pos_module: flag(),
})

export const items = table(
  'items',
  {
    name: text().notNull(),
    code: text(),
    barcode: text(),
    description: text(),
    /** The name of an entry in the group "item-unit" of the named records. */
    unit: text(),
    category_id: ref(() => itemCategories),
    /** It is bought and sold, but not kept in stock. */
    is_service: flag(),

    price: money().notNull().default(0),
    cost: money().notNull().default(0),
    /** Only the stock engine writes it. It is empty until the item has moved; until then `cost` is used. */
    avg_cost: money(),
    commission_type: text({ enum: ['percentage', 'flat'] })
      .notNull()
      .default('percentage'),
    /** A percentage of the line's price, or an amount for each sold unit. */
    commission_rate: money().notNull().default(0),

    tracking_method: text({ enum: ['default', 'expiration'] })
      .notNull()
      .default('default'),
    /** Whether to report the item when its stock falls to `minimum_amount`. */
    minimum_alert: flag(),
    minimum_amount: quantity().notNull().default(0),
    /** For spare parts: how much the device's counter can rise before the part must be replaced. */
    lifetime: quantity().notNull().default(0),
    alternative_codes: list(),
    replacement_codes: list(),
  },
  { model: modelClass.item, unique: [['code'], ['barcode']] },
)

/** The price for customers of one category, which replaces the base price. */
export const itemPrices = table(
  'item_prices',
  {
    item_id: ref(() => items, 'cascade').notNull(),
    category_id: ref(() => customerCategories, 'cascade').notNull(),
    price: money().notNull(),
  },
  { unique: [['item_id', 'category_id']] },
)

/** The ingredients for one unit of an item. */
export const itemIngredients = table(
  'item_ingredients',
  {
    item_id: ref(() => items, 'cascade').notNull(),
    ingredient_id: ref(() => items).notNull(),
    quantity: quantity().notNull(),
  },
  { unique: [['item_id', 'ingredient_id']] },
)
