/*
 * Describes how the rows of the production tables are shown: each record takes a table and adds
 * related records, lines or computed fields to it. The line definitions are used twice, as fields
 * of the records here and by the endpoints that save or read the lines. Computed fields receive
 * all rows of a page at once and must return one value per row in the same order.
 */
import { modelClass } from '@contract/models'
import { pricedLine } from '@contract/production'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { linesOf } from '../../core/lines'
import { one, only, record, shownOnlyWithout, type RecordFrom } from '../../core/record'
import { faultsOfNegatives } from '../../core/refusal'
import { ownPlainAccount } from '../books'
import { attachedFiles } from '../files/record'
import { shortItem } from '../items'
import { shortMember } from '../team/members'
import { shortWarehouse } from '../warehouses'
import { goodsLines } from './goods'
import * as tables from './tables'

const item = one('item_id', () => shortItem)

export const overheadRecord = record(tables.overheads, {
  ga_standard_cost_account: ownPlainAccount(modelClass.prodOverhead, 'standard'),
  ga_actual_cost_account: ownPlainAccount(modelClass.prodOverhead, 'actual'),
})
/**
 * Leaves out the two accounts, which the lines of a bill do not show.
 */
const shortOverhead = record(tables.overheads)

/**
 * Fits both kinds of lines in a bill: a material brings its item, an overhead line its overhead.
 */
interface Priced {
  quantity: number
  item?: { avg_cost: number | null } | null
  overhead?: { unit_cost: number } | null
}

/** The present cost of the material or overhead. */
const prices = {
  // The item or overhead must be attached to the line, so `prices` belongs next to one of these
  // fields. An average cost of 0 is used as it is, because only null or undefined passes on to the
  // unit cost.
  cost: (_context: unknown, _rows: unknown, lines: Priced[]) =>
    lines.map(({ item, overhead, quantity }) => pricedLine(quantity, item?.avg_cost ?? overhead?.unit_cost).cost),
  total_cost: (_context: unknown, _rows: unknown, lines: Priced[]) =>
    lines.map(({ item, overhead, quantity }) => pricedLine(quantity, item?.avg_cost ?? overhead?.unit_cost).total_cost),
}

/**
 * `fields` replaces the list from goodsLines, so the common fields are repeated before the stage
 * is added.
 */
export const bomMaterials = linesOf(tables.bomItems, 'bom_id', {
  ...goodsLines,
  fields: [...goodsLines.fields, 'stage'],
})
export const bomOverheads = linesOf(tables.bomOverheads, 'bom_id', {
  fields: ['overhead_id', 'quantity'],
  naming: 'overhead_id',
  // A negative quantity would lower the cost of the bill.
  check: (_context, line) => faultsOfNegatives(line, ['quantity']),
})
/** Changing a locked bill needs a separate right. */
const isShownOnly = ({ can }: Context, rows: { locked_at: Date | null }[]) =>
  rows.map(({ locked_at }) => !can('prod_update_boms') || Boolean(locked_at && !can('prod_modify_locked_boms')))

/**
 * `is_of_others` only tells the reader that the bill cannot be changed. The lock itself is
 * enforced by mustBeOpen in resources.ts, so the two conditions must stay in step.
 */
export const bomRecord = record(tables.boms, {
  is_of_others: isShownOnly,
  good: one('good_id', () => shortItem),
  items: bomMaterials.field({ item, ...prices }),
  overheads: bomOverheads.field({ overhead: one('overhead_id', () => shortOverhead), ...prices }),
})

export const lineRecord = record(tables.lines, { warehouse: one('warehouse_id', () => shortWarehouse) })

export const targetItems = linesOf(tables.targetItems, 'target_id', goodsLines)
export const targetRecord = record(tables.targets, {
  is_of_others: shownOnlyWithout('prod_update_lines'),
  line: one('line_id', () => lineRecord),
  items: targetItems.field({ item }),
})

export const requestItems = linesOf(tables.requestItems, 'request_id', goodsLines)

export const orderItems = linesOf(tables.orderItems, 'order_id', goodsLines)
/**
 * The request is built from its plain table and not from requestRecord, so showing an order does
 * not also look up the status and lines of its request.
 */
export const orderRecord = record(tables.orders, {
  member: one('member_id', () => shortMember),
  line: one('line_id', () => lineRecord),
  /** Entered by hand while the order runs. */
  complete_percent: (_, rows: tables.ProdOrderRow[]) =>
    rows.map(({ finished_at, complete_percent }) => (finished_at ? 100 : complete_percent)),
  warehouse: one('warehouse_id', () => shortWarehouse),
  items: orderItems.field({ item }),
  files: attachedFiles(tables.orders, 'files'),
  request: one('request_id', () => only(record(tables.requests), ['id', 'reference_type', 'reference_id'])),
})

/**
 * A receipt has no lines of its own. Its goods are those of the order, so the items must stay in
 * this selection.
 */
const orderOfReceipt = only(orderRecord, ['id', 'title', 'status', 'warehouse', 'items'])
export const receiptRecord = record(tables.receipts, { order: one('order_id', () => orderOfReceipt) })

/** A request is completed when it has an order. */
export const requestRecord = record(tables.requests, {
  is_of_others: shownOnlyWithout('prod_update_requests'),
  items: requestItems.field({ item }),
  // One query serves all rows. The status of the order is not looked at, so a draft completes the
  // request too, and the request is pending again once its last order is deleted.
  status: async ({ db }, rows: { id: number }[]): Promise<('pending' | 'completed')[]> => {
    const found = await db
      .select({ id: tables.orders.request_id })
      .from(tables.orders)
      .where(
        among(
          tables.orders.request_id,
          rows.map(({ id }) => id),
        ),
      )
    // Going through the rows keeps their order: for requests 4, 7 and 9 with an order for 7 only,
    // the result is pending, completed, pending. Several orders for one request do no harm.
    return rows.map(row => (found.some(({ id }) => id === row.id) ? 'completed' : 'pending'))
  },
})

export type ProdOverhead = RecordFrom<typeof overheadRecord>
export type ProdBom = RecordFrom<typeof bomRecord>
export type ProdLine = RecordFrom<typeof lineRecord>
export type ProdLineTarget = RecordFrom<typeof targetRecord>
export type ProdOrder = RecordFrom<typeof orderRecord>
export type ProdOrderReceipt = RecordFrom<typeof receiptRecord>
export type ProdRequest = RecordFrom<typeof requestRecord>
