import { modelClass } from '@contract/models'
import { wsmTransactionTypes } from '@contract/stock-transactions'
import { integer, text, type PgTable } from 'drizzle-orm/pg-core'
import { ofBranch } from '../../core/branch-numbers'
import { day, flag, list, moment, money, quantity, ref, refAbove, table, unitMoney } from '../../core/columns'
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
    /** Whether it buys from suppliers. Other warehouses receive their goods by transfer. */
    is_primary: flag(true),
    active: flag(true),
  },
  { unique: [['code']] },
)

export const warehouseSections = table('warehouse_sections', {
  warehouse_id: ref(() => warehouses, 'cascade').notNull(),
  name: text().notNull(),
})

/** The items that a warehouse has or has had, and their place in it. */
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
    /**
     * The date on the calendar of the member who created it. Notes take effect in the order of their days, and within a
     * day in the order of their ids.
     */
    day: day().notNull(),
    warehouse_id: ref(() => warehouses).notNull(),
    operator_id: ref(() => members),
    notes: text(),

    /** The other side of the note. At most one of these three is set, depending on the type. */
    customer_id: ref(() => customers),
    supplier_id: ref(() => suppliers),
    target_warehouse_id: ref(() => warehouses),

    /** The document from which it was created. */
    reference_type: text(),
    reference_id: integer(),
    sales_order_id: refAbove(),
    /** Created by that document, which also keeps it up to date. */
    automatic: flag(),
    /** The delivery or receipt whose goods it returns. */
    related_id: ref((): PgTable => stockTransactions),
    /** Set if it is booked against another account than usual for its type. */
    against: text().$type<Role>(),
  },
  { model: modelClass.wsmTransaction, indexes: [['reference_type', 'reference_id'], ['date'], ['day'], ['state']] },
)

export const stockLines = table(
  'stock_transaction_items',
  {
    transaction_id: ref(() => stockTransactions, 'cascade').notNull(),
    item_id: ref(() => items).notNull(),
    /** The line of the document from which the note was created. */
    source_line_id: integer(),
    quantity: quantity().notNull(),
    price: money().notNull(),
    /**
     * The unit cost on the note itself. It gives the value of goods that come in from outside, or that have no average
     * cost yet.
     */
    cost: money().notNull(),
    /** The unit cost on a purchase invoice, which then replaces the note's own. */
    landed_cost: unitMoney(),
    /** The value that a document gives for the whole line, so that no unit cost has to be rounded. */
    worth: money(),
    /** For refunds: the delivery whose value comes back. */
    origin_id: ref(() => stockTransactions, 'set null'),
    /** The value of the whole line. 0 while it has not moved. */
    value: money().notNull().default(0),
    serial_numbers: list(),
    expires_at: day(),
    section_id: ref(() => warehouseSections, 'set null'),
    level: text(),
  },
  { model: modelClass.wsmTransactionItem },
)

/** The movements of all completed notes. For each item, the ids are in the order in which the movements take effect. */
export const stockMovements = table(
  'stock_movements',
  {
    transaction_id: ref(() => stockTransactions, 'cascade').notNull(),
    item_id: ref(() => items).notNull(),
    warehouse_id: ref(() => warehouses).notNull(),
    day: day().notNull(),
    expires_at: day(),
    serial_numbers: list(),
    /** Quantity and value are below zero for outgoing goods. */
    quantity: quantity().notNull(),
    value: money().notNull(),
  },
  { indexes: [['item_id', 'id']] },
)

export type Warehouse = typeof warehouses.$inferSelect
export type Note = typeof stockTransactions.$inferSelect
export type NoteLine = typeof stockLines.$inferSelect
