/*
 * Leads production orders from planning to approval. A waiting order is pending, scheduled or
 * short of materials; from pending it goes through running, completed and in quality to approved,
 * and each action accepts only the status before it. Starting an order records the materials and
 * overheads it uses and moves the materials out of stock; finishing it creates a receipt. While an
 * order waits, its status is worked out anew by `waitsAs`, on each save and by the routine
 * `renewWaiting`. Later its goods and places are fixed.
 */
import { termsOfLine } from '@contract/item-pricing'
import { modelClass } from '@contract/models'
import { isWaiting, mostQualityFiles, waitingStatuses, type ProdOrderStatus } from '@contract/production'
import { and, eq, inArray, lte, ne } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import { done } from '../../core/answers'
import { takeTurns, type Context } from '../../core/context'
import { now } from '../../core/dates'
import { post } from '../../core/endpoint'
import { raise } from '../../core/events'
import { invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { during, enteredBy, equals, resource } from '../../core/resource'
import { insertAll, raiseCreated } from '../../core/rows'
import { say, type Words } from '../../core/texts'
import { defineApproval } from '../approvals/agreement'
import { holdBooks } from '../books'
import { attachFiles, faultOfFileCount } from '../files/record'
import { defineChainedDocument } from '../sales'
import { settingValue } from '../settings/values'
import { cancelAutomaticNote, defineStockSource, moveWhatIsOpen } from '../stock'
import { changeOrder, orderReference } from './course'
import { addedUp } from './goods'
import { missingIn, planFor, refuseUnplanned } from './plan'
import { completeReceipt, takeBackReceipt } from './receipts'
import { orderItems, orderRecord, receiptRecord } from './record'
import { faultOfTitle, path } from './resources'
import * as tables from './tables'
import type { ProdOrderRow } from './tables'
import { texts } from './texts'

const { lines, orders, receipts, usedMaterials, usedOverheads } = tables
const ordersPath = `${path}/orders`

type Goods = ReturnType<typeof addedUp>

/**
 * Materials are looked for and taken in the warehouse of the line, which may differ from the
 * order's own `warehouse_id`.
 */
const lineOf = async ({ db }: Context, { line_id }: Pick<ProdOrderRow, 'line_id'>) =>
  (await db.select().from(lines).where(eq(lines.id, line_id)))[0]

/** Which of an order's materials are not in stock. */
const missingFor = async (context: Context, order: Pick<ProdOrderRow, 'line_id'>, goods: Goods) =>
  missingIn(context, (await lineOf(context, order)).warehouse_id, addedUp((await planFor(context, goods)).materials))

/** The status of an order that has not been started yet. */
const waitsAs = async (
  context: Context,
  order: Pick<ProdOrderRow, 'line_id' | 'is_draft' | 'starts_at'> & { status?: ProdOrderStatus },
  goods: Goods,
): Promise<ProdOrderStatus> => {
  // A draft is pending whatever its start, and `run` refuses it separately. Otherwise the start
  // decides: in 50 seconds counts as now, in 70 seconds as scheduled.
  if (order.is_draft) return 'pending'
  // A member's clock may be ahead, so his "now" can lie in the next minute.
  if (order.starts_at.getTime() > now(context).getTime() + 60_000) return 'scheduled'
  // Stock is examined only for orders already known to lack materials. A new order becomes pending
  // unexamined, and `run` discovers a shortage.
  return order.status === 'no_mat_stock' && (await missingFor(context, order, goods)) ? 'no_mat_stock' : 'pending'
}

/** Once goods are in production, the order's goods, line and warehouse can no longer change. */
const faultsOfRun = (order: ProdOrderRow, before: ProdOrderRow, goods: Goods, former: Goods): FieldErrors => ({
  ...Object.fromEntries(
    (['line_id', 'warehouse_id', 'is_draft'] as const)
      .filter(field => order[field] !== before[field])
      .map(field => [field, texts.has_run]),
  ),
  ...(!isDeepStrictEqual(new Set(goods), new Set(former)) && { items: texts.has_run }),
})

/** A request can have only one order, even if two members create one at the same time. */
const faultOfRequest = async (context: Context, { id, request_id }: Partial<ProdOrderRow>): Promise<FieldErrors> => {
  if (!request_id) return {}
  // The turn must be taken before counting. Otherwise two requests could both count zero and both
  // create an order.
  await takeTurns(context, `order for production request ${request_id}`)
  // An order being updated must not count as its own rival.
  const others = and(eq(orders.request_id, request_id), id ? ne(orders.id, id) : undefined)
  return (await context.db.$count(orders, others)) ? { request_id: texts.taken } : {}
}

defineApproval(orders, {
  agreed: ['title', 'line_id', 'warehouse_id', 'starts_at', 'ends_at', 'items'],
  ofLines: termsOfLine,
  own: ({ member_id }) => [member_id],
  byRight: {
    // Approval is the order's status itself. Withdrawing it leads back to `in_quality`, from where
    // `approve` accepts the order again.
    isApproved: ({ status }) => status === 'approved',
    withdrawn: { status: 'in_quality' },
    may: ({ can }) => can('prod_approve_orders'),
  },
})

export const orderResource = resource(ordersPath, orderRecord, {
  readIn: 'quality',
  fields: ['title', 'line_id', 'warehouse_id', 'is_draft', 'starts_at', 'ends_at', 'complete_percent', 'request_id'],
  lines: { items: orderItems },
  search: ['title'],
  filters: ['id', 'line_id'],
  where: {
    date_range: (range, context) => during(orders.created_at, range, context),
    stage: status => equals(orders.status, status),
    // The subquery lists an order once, even if the item is on several of its lines. If `equals`
    // gives no condition, the list is not limited.
    item_id: (ids, { db }) => {
      const made = equals(tables.orderItems.item_id, ids)
      return (
        made && inArray(orders.id, db.select({ id: tables.orderItems.order_id }).from(tables.orderItems).where(made))
      )
    },
  },
  rights: {
    view: 'prod_view_orders',
    create: 'prod_create_orders',
    update: 'prod_update_orders',
    delete: 'prod_delete_orders',
  },
  async complete(context, values, before, { items }) {
    enteredBy('member_id')(context, values, before)
    values.title = (values.title ?? before?.title)?.trim()
    // An update may send only some fields, so the status is judged by the stored row with the new
    // values over it.
    const order = { ...before, ...values } as ProdOrderRow
    // After the start, saving must leave the status alone, or editing a running order would make
    // it pending again. `status` is not among the fields, so a request cannot set it either.
    if (!before || isWaiting(before.status)) values.status = await waitsAs(context, order, addedUp(items))
  },
  async check(context, values, before, { items }) {
    const order = { ...before, ...values } as ProdOrderRow
    const { complete_percent: percent } = order
    // The negated range also catches a percentage that is undefined or not a number. Goods are
    // compared added up and regardless of order, so splitting a line of 3 into 1 and 2 counts as
    // no change after the start. The request is checked only when it changes.
    return {
      ...faultOfTitle(order.title, 'title'),
      ...(!(percent >= 0 && percent <= 100) && { complete_percent: 'wrong' }),
      ...(order.ends_at < order.starts_at && { ends_at: 'before_start' }),
      ...(before &&
        !isWaiting(before.status) &&
        faultsOfRun(order, before, addedUp(items), addedUp(await orderItems.stored(context, before.id)))),
      ...(order.request_id !== before?.request_id && (await faultOfRequest(context, order))),
    }
  },
  async remove(context, order) {
    const { db } = context
    if (order.status === 'approved') throw new Refusal(409, texts.approved)
    await holdBooks(context)
    const ofOrder = await db.select().from(receipts).where(eq(receipts.order_id, order.id))
    // All receipts are examined before the first is taken back. One completed receipt is enough to
    // need the additional right.
    if (!context.can('prod_delete_receipts') && ofOrder.some(({ status }) => status === 'completed'))
      throw new Refusal(403, texts.received)
    // The receipts do not pass through an endpoint of their own here, so their event is raised by
    // hand.
    for (const receipt of ofOrder) {
      await takeBackReceipt(context, receipt)
      await raise(context, { name: 'deleted', table: receipts, record: receipt })
    }
    // The note is found by its reference to the order, so it is cancelled while the order still
    // exists.
    await cancelAutomaticNote(context, orderReference(order.id))
    await db.delete(orders).where(eq(orders.id, order.id))
  },
})

// Tells the stock what an order takes out. It reads the materials recorded by `run`; before that
// there are none, and the order moves nothing.
defineStockSource(modelClass.prodOrder, async ({ db }, id) => {
  const used = await db.select().from(usedMaterials).where(eq(usedMaterials.order_id, id)).orderBy(usedMaterials.id)
  return used.length ? { moves: 'delivery_note', party_id: null, lines: addedUp(used) } : undefined
})

// In a chain of documents it follows the sales order whose goods were requested.
defineChainedDocument(orders, ({ id, member_id, status, request }) => {
  // Only a request that refers to a sales order gives a predecessor. An order without one stays
  // out of the chain.
  const sale = request?.reference_type === modelClass.salesOrder && request.reference_id
  const document = orderReference(id)
  // For a deleted order the event contains only its row, without the request.
  if (request === undefined) return { document, member_id }
  return sale
    ? { document, member_id, follows: { type: modelClass.salesOrder, id: sale }, state: { status } }
    : undefined
})

/** The order of an action, locked. If the button is pressed twice, the second request is refused. */
const orderAt = async (context: Context, status: ProdOrderStatus, otherwise: Words) => {
  // The row is locked before its status is compared, so the second request sees what the first has
  // made of it.
  const order = await orderResource.row(context, context.params.id, 'update')
  if (order.status !== status) throw new Refusal(409, otherwise)
  return order
}

const run = post(
  `${ordersPath}/{id}/run`,
  async context => {
    const order = await orderAt(context, 'pending', texts.not_pending)
    // Drafts have the status pending too, so the status alone does not keep them from running.
    if (order.is_draft) throw new Refusal(409, texts.not_pending)
    const goods = addedUp(await orderItems.stored(context, order.id))
    // `addedUp` drops quantities of zero, so an order with nothing but such lines is refused as
    // well.
    if (!goods.length) throw invalid({ items: texts.no_goods }, texts.no_goods)
    await holdBooks(context)
    const { unplanned, materials, overheads } = await planFor(context, goods)
    await refuseUnplanned(context, unplanned)
    const { warehouse_id } = await lineOf(context, order)
    const missing = await missingIn(context, warehouse_id, addedUp(materials))
    // A shortage is not a refusal. The order is saved as `no_mat_stock`, which lets `renewWaiting`
    // pick it up again, and the answer tells what is missing. Nothing has been recorded as used at
    // this point.
    if (missing) {
      const waiting = await changeOrder(context, order, { status: 'no_mat_stock' })
      const answer = done(context, texts.missing_materials, waiting)
      return { ...answer, status: 'info', message: say(context.locale, missing) }
    }

    // The materials are stored as planned, not added up as for the stock check, because the cost
    // of a material is later divided among the goods that used it.
    const ofOrder = { order_id: order.id }
    await insertAll(
      context,
      usedMaterials,
      materials.map(used => ({ ...used, ...ofOrder })),
    )
    await insertAll(
      context,
      usedOverheads,
      overheads.map(used => ({ ...used, ...ofOrder })),
    )
    // One moment serves both the stock movement and the start of the order.
    const date = now(context)
    // This must follow the inserts above, since the stock source reads the used materials from
    // their table.
    await moveWhatIsOpen(context, orderReference(order.id), { warehouse_id, date, against: 'production' })
    return done(context, 'updated', await changeOrder(context, order, { status: 'running', run_at: date }))
  },
  { can: 'prod_update_orders' },
)

const finish = post(
  `${ordersPath}/{id}/receipt`,
  async context => {
    const order = await orderAt(context, 'running', texts.not_running)
    // The receipt starts out open. It is completed below only if the setting is `auto`; otherwise
    // that remains a separate step.
    const [receipt] = await insertAll(context, receipts, [{ order_id: order.id }])
    await raiseCreated(context, receiptRecord, [receipt])
    await changeOrder(context, order, { status: 'completed', finished_at: now(context) })
    if ((await settingValue(context, 'prod', 'order_complete_method')) === 'auto')
      await completeReceipt(context, receipt)
    // The receipt is read again, because completing it may have changed the row inserted above.
    return done(context, 'created', await receiptRecord.find(context, receipt.id))
  },
  { can: 'prod_update_orders' },
)

const submit = post(
  `${ordersPath}/{id}/quality/submit`,
  async context => {
    const order = await orderAt(context, 'completed', texts.not_completed)
    const { files_ids } = context.body
    // The number of files is checked before any is attached. An empty result means no fault.
    const faults = faultOfFileCount(files_ids, mostQualityFiles)
    if (Object.keys(faults).length) throw invalid(faults)
    await attachFiles(context, { type: orders, id: order.id }, files_ids)
    return done(context, 'updated', await changeOrder(context, order, { status: 'in_quality' }))
  },
  { can: 'prod_update_orders', orIn: 'quality' },
)

const approve = post(
  `${ordersPath}/{id}/quality/approve`,
  async context => {
    // A completed order must first be submitted for quality, even if it has no files to show.
    const order = await orderAt(context, 'in_quality', texts.not_in_quality)
    return done(context, 'updated', await changeOrder(context, order, { status: 'approved' }))
  },
  { for: 'person', can: 'prod_approve_orders', orIn: 'quality' },
)

/** Scheduled orders can start at their time, and others when their materials are in stock. */
export const renewWaiting = async (context: Context) => {
  // Pending orders are left out, as they can already be started. For orders short of materials,
  // the start must have been reached as well.
  const due = and(
    inArray(
      orders.status,
      waitingStatuses.filter(status => status !== 'pending'),
    ),
    lte(orders.starts_at, now(context)),
  )
  // The rows are locked, so no member can start or change an order between the reading and the new
  // status.
  for (const order of await context.db.select().from(orders).where(due).orderBy(orders.id).for('update')) {
    const status = await waitsAs(context, order, addedUp(await orderItems.stored(context, order.id)))
    // An order that still lacks materials keeps its status, and without a change no event is
    // raised.
    if (status !== order.status) await changeOrder(context, order, { status })
  }
}

export default [...orderResource, run, finish, submit, approve]
