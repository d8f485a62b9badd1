import { ecomDiscountTypes, ecomOrderStatuses, ecomProductTypes, ecomWeightTypes } from '@contract/marketplace'
import { modelClass } from '@contract/models'
import { integer, text } from 'drizzle-orm/pg-core'
import { branches } from '../../core/branch-numbers'
import { code, flag, html, localText, moment, money, quantity, ref, table } from '../../core/columns'
import { customers } from '../customers/tables'
import { items } from '../items/tables'

const amount = () => money().notNull().default(0)
/** If none is given, it is filled in. */
const slug = () => text().notNull().default('')

export const ecomCategories = table(
  'ecom_categories',
  { name: localText().notNull(), slug: slug(), published: flag() },
  { model: modelClass.ecomCategory, unique: [['slug']] },
)

export const ecomBrands = table(
  'ecom_brands',
  { name: text().notNull(), slug: slug(), published: flag() },
  { unique: [['slug']] },
)

export const ecomSlides = table('ecom_slides', { name: text().notNull(), published: flag() })

export const ecomProducts = table(
  'ecom_products',
  {
    type: text({ enum: ecomProductTypes }).notNull().default('physical'),
    name: localText().notNull(),
    description_en: html(),
    description_ar: html(),
    slug: slug(),
    published: flag(),
    category_id: ref(() => ecomCategories),
    brand_id: ref(() => ecomBrands),

    /** The item of the catalog that it sells. Price, code and stock are then taken from the item. */
    resource_type: text({ enum: [modelClass.item] }),
    resource_id: ref(() => items),
    price: amount(),
    sku: text(),

    sale_price: money(),
    sale_ends_at: moment(),
    weight: quantity(),
    weight_type: text({ enum: ecomWeightTypes }).notNull().default('kg'),
    /** The row of a deleted product stays, because orders and coupons refer to it. */
    deleted_at: moment(),
  },
  { model: modelClass.ecomProduct, unique: [['slug']] },
)

export const ecomCoupons = table('ecom_coupons', {
  code: text().notNull(),
  description: text(),
  discount_type: text({ enum: ecomDiscountTypes }).notNull().default('flat'),
  discount_value: money().notNull(),
  /** The highest discount, for a percentage. */
  discount_max: money(),
  starts_at: moment(),
  ends_at: moment(),
  minimum_sales: amount(),
  use_per_all: integer(),
  use_per_customer: integer(),
  exclude_onsale: flag(),
  /** Whether the shop shows the highest discount. */
  display_discount_max: flag(),
  free_shipping: flag(),
})

/** A category or product for which a coupon is valid, or is not valid. */
export const ecomCouponScopes = table(
  'ecom_coupon_scopes',
  {
    coupon_id: ref(() => ecomCoupons, 'cascade').notNull(),
    excluded: flag(),
    category_id: ref(() => ecomCategories),
    product_id: ref(() => ecomProducts),
  },
  { indexes: [['coupon_id']] },
)

export const ecomOrders = table(
  'ecom_orders',
  {
    branch_id: ref(() => branches).notNull(),
    /** Empty for a guest. */
    customer_id: ref(() => customers),
    phone_number: code().notNull(),
    notes: text(),
    status: text({ enum: ecomOrderStatuses }).notNull().default('pending'),
    /** When it was delivered and paid. */
    completed_at: moment(),

    currency: text().notNull(),
    subtotal: amount(),
    coupon_id: ref(() => ecomCoupons, 'set null'),
    coupon_code: text(),
    discount_amount: amount(),
    total: amount(),
    /** The quantity of all lines together. */
    quantity: quantity().notNull().default(0),
  },
  { model: modelClass.ecomOrder, indexes: [['created_at'], ['coupon_id'], ['completed_at']] },
)

/** Names and prices of the products on the day of the sale. Later changes of a product do not matter. */
export const ecomOrderItems = table(
  'ecom_order_items',
  {
    order_id: ref(() => ecomOrders, 'cascade').notNull(),
    position: integer().notNull(),
    product_id: ref(() => ecomProducts).notNull(),
    name: localText().notNull(),
    qty: quantity().notNull(),
    price: amount(),
    amount: amount(),
    /** After its share of the order's discount. */
    net_amount: amount(),
    /** The item that is taken from the stock. */
    item_id: ref(() => items),
  },
  { indexes: [['order_id', 'position']] },
)

export type ProductRow = typeof ecomProducts.$inferSelect
export type CouponRow = typeof ecomCoupons.$inferSelect
export type EComOrderRow = typeof ecomOrders.$inferSelect
