import { modelClass } from '@contract/models'
import { text, type PgTable } from 'drizzle-orm/pg-core'
import { flag, list, localText, money, quantity, ref, table } from '../../core/columns'
import { customerCategories } from '../customers/tables'

/** Two levels: main categories, and those below them. */
export const itemCategories = table('item_categories', {
  name: localText().notNull(),
  parent_id: ref((): PgTable => itemCategories),
  /** Offered at the point of sale. */
  pos_module: flag(),
})

export const items = table(
  'items',
  {
    name: text().notNull(),
    code: text(),
    barcode: text(),
    description: text(),
    /** The name of an entry of the named records "item-unit". */
    unit: text(),
    category_id: ref(() => itemCategories),
    /** Is bought and sold, but never in stock. */
    is_service: flag(),

    price: money().notNull().default(0),
    cost: money().notNull().default(0),
    /** Only the stock writes it. Empty until the item has moved; `cost` stands in until then. */
    avg_cost: money(),
    commission_type: text({ enum: ['percentage', 'flat'] })
      .notNull()
      .default('percentage'),
    /** Percent of what a line sells for, or an amount for each unit sold. */
    commission_rate: money().notNull().default(0),

    tracking_method: text({ enum: ['default', 'expiration'] })
      .notNull()
      .default('default'),
    /** Is reported when its stock has fallen to `minimum_amount`. */
    minimum_alert: flag(),
    minimum_amount: quantity().notNull().default(0),
    /** Of a spare part: the meter amount that one of them lasts. */
    lifetime: quantity().notNull().default(0),
    alternative_codes: list(),
    replacement_codes: list(),
  },
  { model: modelClass.item, unique: [['code'], ['barcode']] },
)

/** What customers of one category pay in place of the base price. */
export const itemPrices = table(
  'item_prices',
  {
    item_id: ref(() => items, 'cascade').notNull(),
    category_id: ref(() => customerCategories, 'cascade').notNull(),
    price: money().notNull(),
  },
  { unique: [['item_id', 'category_id']] },
)

/** What goes into one unit of an item. */
export const itemIngredients = table(
  'item_ingredients',
  {
    item_id: ref(() => items, 'cascade').notNull(),
    ingredient_id: ref(() => items).notNull(),
    quantity: quantity().notNull(),
  },
  { unique: [['item_id', 'ingredient_id']] },
)
