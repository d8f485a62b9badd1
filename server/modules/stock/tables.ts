import { modelClass } from '@contract/models'
import { wsmTransactionTypes } from '@contract/stock-transactions'
import { integer, text, type PgTable } from 'drizzle-orm/pg-core'
import { ofBranch } from '../../core/branch-numbers'
import { day, flag, list, moment, money, quantity, ref, refAbove, table } from '../../core/columns'
import type { Role } from '../books'
import { areas } from '../common/tables'
import { customers } from '../customers/tables'
import { items } from '../items/tables'
import { suppliers } from '../suppliers/tables'
import { members } from '../team/tables'

export const warehouses = table(
  'warehouses',
  {
    ...ofBranch(),
    name: text().notNull(),
    code: text(),
    area_id: ref(() => areas),
    /** Deals with suppliers; a branched one gets its goods by transfers. */
    is_primary: flag(true),
    active: flag(true),
  },
  { unique: [['code']] },
)

export const warehouseSections = table('warehouse_sections', {
  warehouse_id: ref(() => warehouses, 'cascade').notNull(),
  name: text().notNull(),
})

/** The items that a warehouse holds or has held, and where in it they lie. */
export const warehouseItems = table(
  'warehouse_items',
  {
    warehouse_id: ref(() => warehouses, 'cascade').notNull(),
    item_id: ref(() => items, 'cascade').notNull(),
    section_id: ref(() => warehouseSections, 'set null'),
    level: text(),
  },
  { model: modelClass.wsmWarehouseItem, unique: [['warehouse_id', 'item_id']] },
)

export const stockTransactions = table(
  'stock_transactions',
  {
    ...ofBranch(),
    type: text({ enum: wsmTransactionTypes }).notNull(),
    state: text({ enum: ['pending', 'completed', 'canceled'] }).notNull(),
    date: moment().notNull(),
    /** The date on its maker's calendar. Notes take effect in the order of their days, then of their ids. */
    day: day().notNull(),
    warehouse_id: ref(() => warehouses).notNull(),
    operator_id: ref(() => members),
    notes: text(),

    /** The other side: at most one of these three, as the type says. */
    customer_id: ref(() => customers),
    supplier_id: ref(() => suppliers),
    target_warehouse_id: ref(() => warehouses),

    /** The document that it was made from. */
    reference_type: text(),
    reference_id: integer(),
    sales_order_id: refAbove(),
    /** Made by that document, which keeps it up to date. */
    automatic: flag(),
    /** The delivery or receipt of which it takes something back. */
    related_id: ref((): PgTable => stockTransactions),
    /** Where it is booked against another account than its type's. */
    against: text().$type<Role>(),
  },
  { model: modelClass.wsmTransaction, indexes: [['reference_type', 'reference_id'], ['date'], ['day'], ['state']] },
)

export const stockLines = table(
  'stock_transaction_items',
  {
    transaction_id: ref(() => stockTransactions, 'cascade').notNull(),
    item_id: ref(() => items).notNull(),
    quantity: quantity().notNull(),
    price: money().notNull(),
    /** The note's own unit cost. It values what comes in from outside, and what has no average yet. */
    cost: money().notNull(),
    /** A purchase invoice's unit cost, while that stands in for the note's own. */
    landed_cost: money(),
    /** What a document says that all of the line is worth, so that no unit's cost need be rounded. */
    worth: money(),
    /** Of a refund: the delivery whose value comes back. */
    origin_id: ref(() => stockTransactions, 'set null'),
    /** What all of the line is worth; nothing while it has not moved. */
    value: money().notNull().default(0),
    serial_numbers: list(),
    expires_at: day(),
    section_id: ref(() => warehouseSections, 'set null'),
    level: text(),
  },
  { model: modelClass.wsmTransactionItem },
)

/** What the lines of completed notes come to. Within an item, ids follow the order in which they take effect. */
export const stockMovements = table(
  'stock_movements',
  {
    transaction_id: ref(() => stockTransactions, 'cascade').notNull(),
    item_id: ref(() => items).notNull(),
    warehouse_id: ref(() => warehouses).notNull(),
    day: day().notNull(),
    expires_at: day(),
    serial_numbers: list(),
    /** Both are below zero for what leaves. */
    quantity: quantity().notNull(),
    value: money().notNull(),
  },
  { indexes: [['item_id', 'id']] },
)

export type Warehouse = typeof warehouses.$inferSelect
export type Note = typeof stockTransactions.$inferSelect
export type NoteLine = typeof stockLines.$inferSelect
