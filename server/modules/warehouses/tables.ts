/*
 * Defines who works in a warehouse and the requests by which one warehouse asks another for items.
 * A request has its lines in a table of its own, and points to the transfer that served it.
 */
import { modelClass } from '@contract/models'
import { integer, text } from 'drizzle-orm/pg-core'
import type { WarehousePermission } from '@contract/stock-transactions'
import { list, quantity, ref, table } from '../../core/columns'
import { items } from '../items/tables'
import { stockTransactions, warehouses } from '../stock/tables'
import { members } from '../team/tables'

/** The members who work in a warehouse. A warehouse without members is open to everybody. */
export const warehouseMembers = table(
  'warehouse_members',
  {
    warehouse_id: ref(() => warehouses, 'cascade').notNull(),
    member_id: ref(() => members, 'cascade').notNull(),
    permissions: list<WarehousePermission>(),
  },
  { unique: [['warehouse_id', 'member_id']] },
)

/**
 * Deleting the transfer empties `transaction_id` but leaves `status` as it was, so a completed
 * request can be without a transaction.
 */
export const stockRequests = table('stock_requests', {
  from_warehouse_id: ref(() => warehouses).notNull(),
  to_warehouse_id: ref(() => warehouses).notNull(),
  member_id: ref(() => members),
  status: text({ enum: ['pending', 'completed'] })
    .notNull()
    .default('pending'),
  /** The transfer with which it was completed. */
  transaction_id: ref(() => stockTransactions, 'set null'),
})

/**
 * Lines go when their request is deleted. `position` has no default, so whoever inserts a line
 * must number it.
 */
export const stockRequestItems = table(
  'stock_request_items',
  {
    request_id: ref(() => stockRequests, 'cascade').notNull(),
    item_id: ref(() => items).notNull(),
    quantity: quantity().notNull(),
    position: integer().notNull(),
  },
  { model: modelClass.wsmRequestItem },
)
