/*
 * Defines how devices, sales sessions, orders and order lines are stored. A device belongs to a
 * branch and draws on a warehouse, a session joins a member to a device, and an order refers to
 * its session but also keeps the device and the member itself. Lines hang on their order and are
 * deleted with it. The row types at the end are derived from the columns.
 */
import { modelClass } from '@contract/models'
import { posDiscountTypes, posOrderStatuses, posOrderTypes, prepareSeconds } from '@contract/till'
import { integer, text } from 'drizzle-orm/pg-core'
import { branches, ofBranch } from '../../core/branch-numbers'
import { flag, list, moment, money, quantity, ref, table } from '../../core/columns'
import { customers } from '../customers/tables'
import { items } from '../items/tables'
import { warehouses } from '../stock/tables'
import { members } from '../team/tables'

/**
 * A function, because each column needs a builder of its own; sharing one would tie the columns
 * together.
 */
const amount = () => money().notNull().default(0)

/**
 * Deleting a device would take its sessions along, but a device with orders stays, as they refer
 * to it without a cascade.
 */
export const posDevices = table('pos_devices', {
  name: text().notNull(),
  active: flag(true),
  branch_id: ref(() => branches).notNull(),
  warehouse_id: ref(() => warehouses).notNull(),
})

/** A member sells at a device. A member and a device can each have only one open session. */
export const posSessions = table('pos_sessions', {
  member_id: ref(() => members).notNull(),
  device_id: ref(() => posDevices, 'cascade').notNull(),
  ended_at: moment(),
})

interface PosAddress {
  name: string
  phone_number: string
  address: string
}

/**
 * The amounts are stored with the order. For 3 × 99.75 less 10% the goods come to 269.325; 12%
 * service (32.319) and 14% tax (37.7055), both on the goods, make a total of 339.35.
 */
export const posOrders = table(
  'pos_orders',
  {
    ...ofBranch(),
    session_id: ref(() => posSessions).notNull(),
    device_id: ref(() => posDevices).notNull(),
    member_id: ref(() => members).notNull(),
    customer_id: ref(() => customers),

    status: text({ enum: posOrderStatuses }).notNull().default('pending'),
    preparing_at: moment(),
    finished_at: moment(),
    handed_at: moment(),
    delivered_at: moment(),
    canceled_at: moment(),
    prepare_seconds: integer().notNull().default(prepareSeconds),

    delivery_type: text({ enum: posOrderTypes }).notNull().default('in_house'),
    delivery_member_id: ref(() => members, 'set null'),
    addresses: list<PosAddress>(),

    currency: text().notNull(),
    subtotal: amount(),
    discount_amount: amount(),
    services_rate: amount(),
    services_amount: amount(),
    tax_value: amount(),
    tax_amount: amount(),
    delivery_cost: amount(),
    total: amount(),
    paid_amount: amount(),
    change_amount: amount(),
    /** The quantity of all lines together. */
    quantity: quantity().notNull().default(0),

    /** The warehouse that supplies its goods. Empty if the sale does not change the stock. */
    warehouse_id: ref(() => warehouses),
    /** Finance has canceled its payment, so it must not be paid automatically again. */
    payment_canceled: flag(),
  },
  { model: modelClass.posOrder, indexes: [['created_at'], ['updated_at'], ['status']] },
)

/**
 * `position` holds the place of a line, since rows have no order of their own in the database.
 * `name` and `sku` are kept here besides the reference to the item.
 */
export const posOrderItems = table('pos_order_items', {
  order_id: ref(() => posOrders, 'cascade').notNull(),
  position: integer().notNull(),
  item_id: ref(() => items).notNull(),
  name: text().notNull().default(''),
  sku: text(),
  price: amount(),
  quantity: quantity().notNull(),
  discount_type: text({ enum: posDiscountTypes }).notNull().default('none'),
  discount_value: amount(),
  notes: text(),

  amount: amount(),
  discount_amount: amount(),
  /** For reports, rounded to cents. */
  net_amount: amount(),
})

export type PosOrderRow = typeof posOrders.$inferSelect
export type PosSessionRow = typeof posSessions.$inferSelect
