import { modelClass } from '@contract/models'
import { allProdOrderStatuses } from '@contract/production'
import { integer, text } from 'drizzle-orm/pg-core'
import { day, flag, moment, money, quantity, ref, table, unitPrice } from '../../core/columns'
import { items } from '../items/tables'
import { warehouses } from '../stock/tables'
import { members } from '../team/tables'

/** Costs of production besides materials. Each has its own unit, such as an hour. */
export const overheads = table(
  'prod_overheads',
  { name: text().notNull(), active: flag(true), unit: text(), unit_cost: money().notNull().default(0) },
  { model: modelClass.prodOverhead },
)

/** What is needed for one unit of a good. */
export const boms = table(
  'prod_boms',
  {
    name: text().notNull(),
    good_id: ref(() => items).notNull(),
    locked_at: moment(),
  },
  { indexes: [['good_id']] },
)

const rate = () => quantity().notNull().default(0)

export const bomItems = table(
  'prod_bom_items',
  {
    bom_id: ref(() => boms, 'cascade').notNull(),
    position: integer().notNull(),
    item_id: ref(() => items).notNull(),
    quantity: rate(),
    stage: text().notNull().default(''),
  },
  { model: modelClass.prodBomItem },
)

export const bomOverheads = table(
  'prod_bom_overheads',
  {
    bom_id: ref(() => boms, 'cascade').notNull(),
    position: integer().notNull(),
    overhead_id: ref(() => overheads).notNull(),
    quantity: rate(),
  },
  { model: modelClass.prodBomOverhead },
)

/** Orders on this line take their materials from the line's warehouse. */
export const lines = table('prod_lines', {
  name: text().notNull(),
  active: flag(true),
  warehouse_id: ref(() => warehouses).notNull(),
})

/** What a line should produce in a number of whole months. Any day of a month can stand for it. */
export const targets = table(
  'prod_targets',
  { line_id: ref(() => lines, 'cascade').notNull(), start_date: day().notNull(), end_date: day().notNull() },
  { indexes: [['line_id']] },
)

export const targetItems = table(
  'prod_target_items',
  {
    target_id: ref(() => targets, 'cascade').notNull(),
    position: integer().notNull(),
    item_id: ref(() => items).notNull(),
    quantity: rate(),
  },
  { model: modelClass.prodTargetItem },
)

export const requests = table(
  'prod_requests',
  {
    member_id: ref(() => members, 'set null'),
    type: text().notNull(),
    notes: text(),
    /** The document that needs the goods, if there is one. */
    reference_type: text(),
    reference_id: integer(),
  },
  { model: modelClass.prodRequest },
)

export const requestItems = table('prod_request_items', {
  request_id: ref(() => requests, 'cascade').notNull(),
  position: integer().notNull(),
  item_id: ref(() => items).notNull(),
  quantity: rate(),
})

export const orders = table(
  'prod_orders',
  {
    member_id: ref(() => members, 'set null'),
    title: text().notNull(),
    line_id: ref(() => lines).notNull(),
    /** The warehouse that receives the goods. */
    warehouse_id: ref(() => warehouses).notNull(),
    is_draft: flag(true),
    status: text({ enum: allProdOrderStatuses }).notNull().default('pending'),
    starts_at: moment().notNull(),
    ends_at: moment().notNull(),
    complete_percent: money().notNull().default(0),
    request_id: ref(() => requests, 'set null'),
    run_at: moment(),
    finished_at: moment(),
  },
  { model: modelClass.prodOrder, unique: [['request_id']], indexes: [['status'], ['created_at']] },
)

export const orderItems = table(
  'prod_order_items',
  {
    order_id: ref(() => orders, 'cascade').notNull(),
    position: integer().notNull(),
    item_id: ref(() => items).notNull(),
    quantity: rate(),
  },
  { model: modelClass.prodOrderItem, indexes: [['item_id']] },
)

// A copy of the bills at the moment when the order was started. Later changes of a bill do not affect the order.

const ofGood = () => ({
  order_id: ref(() => orders, 'cascade').notNull(),
  good_id: ref(() => items).notNull(),
})

export const usedMaterials = table(
  'prod_used_materials',
  {
    ...ofGood(),
    item_id: ref(() => items).notNull(),
    quantity: quantity().notNull(),
    unit_cost: money().notNull(),
  },
  { indexes: [['order_id']] },
)

export const usedOverheads = table(
  'prod_used_overheads',
  {
    ...ofGood(),
    overhead_id: ref(() => overheads).notNull(),
    quantity: unitPrice(),
    unit_cost: money().notNull(),
  },
  { indexes: [['order_id']] },
)

/** The receipt for an order's finished goods. They are added to the stock when it is completed. */
export const receipts = table(
  'prod_receipts',
  {
    order_id: ref(() => orders).notNull(),
    status: text({ enum: ['pending', 'completed'] })
      .notNull()
      .default('pending'),
    completed_at: moment(),
  },
  { model: modelClass.prodOrderReceipt, unique: [['order_id']], indexes: [['created_at']] },
)

export type ProdOrderRow = typeof orders.$inferSelect
export type ReceiptRow = typeof receipts.$inferSelect
