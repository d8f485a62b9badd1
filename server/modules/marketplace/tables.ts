import { ecomDiscountTypes, ecomOrderStatuses, ecomProductTypes, ecomWeightTypes } from '@contract/marketplace'
import { modelClass } from '@contract/models'
import { integer, text } from 'drizzle-orm/pg-core'
import { branches } from '../../core/branch-numbers'
import { code, flag, html, localText, moment, money, quantity, ref, table } from '../../core/columns'
import { customers } from '../customers/tables'
import { items } from '../items/tables'

const amount = () => money().notNull().default(0)
/** Filled in where none is given. */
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

    /** The catalog's item that it sells; price, code and stock are then those of the item. */
    resource_type: text({ enum: [modelClass.item] }),
    resource_id: ref(() => items),
    price: amount(),
    sku: text(),

    sale_price: money(),
    sale_ends_at: moment(),
    weight: quantity(),
    weight_type: text({ enum: ecomWeightTypes }).notNull().default('kg'),
    /** Orders and coupons keep a deleted product. */
    deleted_at: moment(),
  },
  { model: modelClass.ecomProduct, unique: [['slug']] },
)

export const ecomCoupons = table('ecom_coupons', {
  code: text().notNull(),
  description: text(),
  discount_type: text({ enum: ecomDiscountTypes }).notNull().default('flat'),
  discount_value: money().notNull(),
  /** Of a percentage. */
  discount_max: money(),
  starts_at: moment(),
  ends_at: moment(),
  minimum_sales: amount(),
  use_per_all: integer(),
  use_per_customer: integer(),
  exclude_onsale: flag(),
  /** For the shop to show. */
  display_discount_max: flag(),
  free_shipping: flag(),
})

/** A category or a product for which a coupon holds, or does not hold. */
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
    /** None for a guest. */
    customer_id: ref(() => customers),
    phone_number: code().notNull(),
    notes: text(),
    status: text({ enum: ecomOrderStatuses }).notNull().default('pending'),
    /** When it was handed over and paid. */
    completed_at: moment(),

    currency: text().notNull(),
    subtotal: amount(),
    coupon_id: ref(() => ecomCoupons, 'set null'),
    coupon_code: text(),
    discount_amount: amount(),
    total: amount(),
    /** Of all lines together. */
    quantity: quantity().notNull().default(0),
  },
  { model: modelClass.ecomOrder, indexes: [['created_at'], ['coupon_id'], ['completed_at']] },
)

/** What was sold stays as it was on that day, whatever becomes of the product. */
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
    /** Less its share of the discount. */
    net_amount: amount(),
    /** The item that leaves the stock for it. */
    item_id: ref(() => items),
  },
  { indexes: [['order_id', 'position']] },
)

export type ProductRow = typeof ecomProducts.$inferSelect
export type CouponRow = typeof ecomCoupons.$inferSelect
export type EComOrderRow = typeof ecomOrders.$inferSelect
