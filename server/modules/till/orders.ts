/*
 * Sells at the till, lists and changes orders, and moves them along the boards. `orderResource`
 * holds the common rules: `complete` prices a new order or stamps a new status, `check` refuses
 * what is not allowed, and `saved` hands the order on to books, payments and stock. It serves only
 * list, get and delete by itself; `sell`, `changeOrder` and `moveOn` call its create and update
 * after deciding which fields a request may set. Reading for a board goes through a second
 * resource with the same path and records but its own order.
 */
import type { PermissionKey } from '@contract/apps'
import {
  boardMoves,
  isLiveOrder,
  posLineNets,
  posOrderStatuses,
  posOrderTotals,
  type PosOrderStatus,
} from '@contract/till'
import { exactSum } from '@contract/values'
import { and, eq, isNull, or, sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import { isNumbered } from '../../core/branch-numbers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { get, post, put, type Endpoint } from '../../core/endpoint'
import { takingLines } from '../../core/lines'
import { onceByKey } from '../../core/once'
import { asNumber } from '../../core/query'
import { invalid, Refusal } from '../../core/refusal'
import { updateAll } from '../../core/rows'
import { byTextOf, during, refuseChanged, resource } from '../../core/resource'
import { filled } from '../../core/texts'
import { holdBooks } from '../books'
import { baseCurrency } from '../common/exchange-rates'
import { faultOfCustomer } from '../customers'
import { customers } from '../customers/tables'
import { items } from '../items/tables'
import { settingValue } from '../settings/values'
import { activeMembers } from '../team/access'
import { handsOver } from '../team/handover'
import { rightsOf } from '../team/rights'
import { members } from '../team/tables'
import { changedSince, onBoard } from './board'
import { followOrder, isUnpaid } from './follow'
import { changing, orderLines, orderRecord } from './record'
import { base, cashier, currentSession, placeOf } from './sessions'
import { posOrders, type PosOrderRow } from './tables'
import { statusNames, texts } from './texts'

export const ordersPath = `${base}/orders`

const reading: PermissionKey[] = ['pos_access_operator', 'pos_access_kds', 'pos_access_dms', 'pos_view_orders']

const byCustomerName = byTextOf(posOrders.customer_id, [customers.company_name])

/** Finds an order by one of the two numbers on its card, or by its customer. */
const sought = (text: unknown) => {
  // "#1042" and " 1042 " both give 1042. Nine digits at most keep the number within PostgreSQL's
  // integer, which ends at 2,147,483,647. For other text the condition is undefined, and `or`
  // leaves it out.
  const id = /^\s*#?(\d{1,9})\s*$/.exec(String(text))?.[1]
  return or(byCustomerName(text), isNumbered(posOrders, text), id ? eq(posOrders.id, Number(id)) : undefined)
}

type Lines = Awaited<ReturnType<typeof orderLines.read>>

/** Gives the lines the names of their items, and works out the order's total. */
const price = async (context: Context, values: Partial<PosOrderRow>, products: Lines) => {
  const ids = products.map(line => line.item_id)
  const named = new Map(
    (await context.db.select().from(items).where(among(items.id, ids))).map(item => [item.id, item]),
  )
  for (const line of products) {
    // Relies on each line's item having been found above. Name and code are copied into the line,
    // so they stay as they were at the sale when the item is renamed later.
    const { name, code } = named.get(line.item_id)!
    Object.assign(line, { name, sku: code })
  }
  const currency = await baseCurrency(context)
  const rates = {
    services_rate: await settingValue(context, 'pos', 'services_rate'),
    vat_rate: await settingValue(context, 'pos', 'vat_rate'),
  }
  // A request that leaves these out is an in-house sale with nothing paid, which `check` then
  // refuses if the total is above zero.
  const { delivery_type = 'in_house', delivery_cost = 0, paid_amount = 0 } = values
  // `net` is taken out because the rest is assigned to the order as it is.
  const { net: _, ...totals } = posOrderTotals({ products, delivery_type, delivery_cost, paid_amount }, rates, currency)
  // Needs the totals of the whole order first. The nets come back in the order of the lines, so
  // the index joins them.
  posLineNets(products, totals, currency).forEach((net, index) => (products[index].net_amount = net))
  // Quantities can have decimals, and plain addition would turn 0.1 + 0.2 into
  // 0.30000000000000004.
  Object.assign(values, { currency, ...totals, quantity: exactSum(products.map(line => line.quantity)) })
}

/**
 * Pairs a status with its time column, such as `delivered` with `delivered_at`. A status without
 * such a column drops out, so a new column is picked up here by its name alone.
 */
const stamps = posOrderStatuses.flatMap(status => {
  const column = `${status}_at`
  return column in posOrders ? [[status, column as keyof PosOrderRow] as const] : []
})

/** The times for all statuses that the order has passed. */
const stampsOf = (context: Context, status: PosOrderStatus) =>
  Object.fromEntries(
    stamps
      .filter(([own]) => posOrderStatuses.indexOf(own) >= posOrderStatuses.indexOf(status))
      .map(([own, column]) => [column, own === status ? now(context) : null]),
  )

/**
 * Whether this member can be given deliveries: he must be active, and either an owner or hold the
 * right to the delivery board in at least one of his permission lists.
 */
const delivers = async (context: Context, id: number) => {
  const isMember = and(eq(members.id, id), activeMembers)
  const [member] = await context.db.select().from(members).where(isMember)
  if (!member) return false
  const { permissions } = await rightsOf(context, member)
  return member.is_owner || Object.values(permissions).flat().includes('pos_access_dms')
}

/** Only to somebody who delivers. */
handsOver(posOrders.delivery_member_id, async (context, from, to) => {
  // Delivered and canceled orders keep the name of the driver who had them.
  const open = and(
    eq(posOrders.delivery_member_id, from),
    isNull(posOrders.delivered_at),
    isNull(posOrders.canceled_at),
  )
  // Locks the rows, so that no order is delivered or canceled between this query and the update.
  // If the new member does not deliver, they stay with the old one.
  const rows = await context.db.select().from(posOrders).where(open).for('update')
  if (rows.length && (await delivers(context, to)))
    await updateAll(context, orderRecord, rows, { delivery_member_id: to })
})

export const orderResource = resource(ordersPath, orderRecord, {
  methods: ['list', 'get', 'delete'],
  // Which of these fields a request can really change is decided by the endpoints below.
  fields: [
    'session_id',
    'device_id',
    'member_id',
    'warehouse_id',
    'customer_id',
    'status',
    'paid_amount',
    'delivery_type',
    'delivery_cost',
    'delivery_member_id',
    'addresses',
  ],
  lines: { products: orderLines },
  rights: { view: reading, update: changing, delete: 'pos_delete_orders' },
  filters: ['status', 'delivery_type'],
  where: {
    date_range: (range, context) => during(posOrders.created_at, range, context),
    customer_name: byCustomerName,
    search: sought,
  },
  // Runs for new and changed orders. `holdBooks` comes first, before payments are read or anything
  // is posted.
  async complete(context, values, before, { products }) {
    await holdBooks(context)
    // Only a new order is priced. Later changes keep its amounts, even if rates or items have
    // changed since.
    if (!before) return price(context, values, products)
    const { status = before.status } = values
    // Sets the time of the new status and clears those of the statuses after it in
    // `posOrderStatuses`. An order taken back from delivered thus loses its `delivered_at`.
    if (status !== before.status) Object.assign(values, stampsOf(context, status))
    // Has to be read now, because `saved` cancels the payment afterwards and the difference would
    // be lost. `followOrder` uses it if the order is reactivated.
    if (isLiveOrder(before.status) && !isLiveOrder(status)) values.payment_canceled = await isUnpaid(context, before)
  },
  async check(context, values, before) {
    const driver = values.delivery_member_id
    // Only a new driver is checked, so an order can still be changed after its driver has lost the
    // right to deliver.
    if (driver && driver !== before?.delivery_member_id && !(await delivers(context, driver)))
      return { delivery_member_id: texts.no_driver }
    // The rest concerns the sale itself and uses the total from `complete`. The first fault is the
    // answer: a total of 570 with 500 paid is refused under `paid_amount`.
    if (before) return
    const { total = 0, delivery_cost = 0, paid_amount = 0, currency } = values
    if (delivery_cost < 0) return { delivery_cost: 'not_negative' }
    if (total < 0) return { products: texts.total_below_zero }
    if (paid_amount < total) return { paid_amount: filled(texts.paid_too_little, { total: `${total} ${currency}` }) }
    return faultOfCustomer(context, values)
  },
  async saved(context, order, _body, before) {
    // Books, payments and stock care only whether an order is live. A step from one live status to
    // another leaves them alone.
    if (!before || isLiveOrder(before.status) !== isLiveOrder(order.status)) await followOrder(context, order)
  },
  async remove(context, order) {
    await holdBooks(context)
    const own = eq(posOrders.id, order.id)
    // Canceled first and deleted last, because payments and stock look the order up by its id
    // while `followOrder` takes back what it had caused. The returned row carries the new status,
    // which `followOrder` goes by.
    const [canceled] = await context.db.update(posOrders).set({ status: 'canceled' }).where(own).returning()
    await followOrder(context, canceled)
    await context.db.delete(posOrders).where(own)
  },
})

/**
 * Numbers are accepted too, as a phone number may arrive as one. Anything else, such as null or an
 * object, becomes an empty text.
 */
const textOf = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '')

const sell = async (context: Context) => {
  const { body, member } = context
  const session = await currentSession(context)
  if (!session) throw new Refusal(409, texts.start_session_first)
  const { customer_id, products, paid_amount, delivery_type, delivery_cost, delivery_member_id } = body
  const [name, phone_number, address] = [body.name, body.phone_number, body.address].map(textOf)
  // Session and cashier come from the running session and the login, not from the request. Cost,
  // driver and address are taken only for a delivery; otherwise the spread of `false` adds
  // nothing.
  const order = await orderResource.create(context, {
    ...(await placeOf(context, session)),
    session_id: session.id,
    member_id: member!.id,
    customer_id,
    products,
    paid_amount,
    delivery_type,
    ...(delivery_type === 'delivery' && {
      delivery_cost,
      delivery_member_id,
      addresses: [{ name, phone_number, address }],
    }),
  })
  // The change that the cashier gives back comes from the total on his screen.
  if ((asNumber(body.total) ?? order.total) !== order.total)
    throw new Refusal(409, filled(texts.total_changed, { total: `${order.total} ${order.currency}` }))
  return done(context, 'created', order)
}

/**
 * If the answer to a sale was lost and the cashier then changes the cart, the error says which order was already
 * created.
 */
const soldAlready = ({ data }: Awaited<ReturnType<typeof sell>>) =>
  new Refusal(409, filled(texts.sold_already, { order: String((data as PosOrderRow).display_id) }))

const changeOrder = async (context: Context) => {
  const { params, body } = context
  const { status, delivery_member_id } = body
  // Null and empty text are refused, but a missing status passes: it means that only the driver
  // changes.
  if (status === null || status === '') throw invalid({ status: 'required' })
  const order = await orderResource.row(context, params.id, 'update')
  refuseChanged(body, order)
  // Everything else in the request is ignored, and so is a driver for an order that is not
  // delivered.
  const values = { status, ...(order.delivery_type === 'delivery' && { delivery_member_id }) }
  return done(context, 'updated', await orderResource.update(context, params.id, values))
}

/** The boards can move an order only to its next status. So an outdated card can never reactivate a canceled order. */
const moveOn = async (context: Context) => {
  const { params, can } = context
  const { status } = await orderResource.row(context, params.id, 'update')
  const wanted = posOrderStatuses.find(known => known === context.body.status)
  if (!wanted) throw invalid({ status: 'wrong' })
  // A second tap on the same button gets the order as its answer, without an update, so the time
  // of the status stays that of the first tap.
  if (wanted === status) return done(context, 'updated', await orderRecord.find(context, params.id))
  // Somebody with rights to both boards may make the moves of either.
  const moves = (['kds', 'dms'] as const).flatMap(board =>
    can(`pos_access_${board}`) ? (boardMoves[board][status] ?? []) : [],
  )
  if (!moves.includes(wanted)) throw new Refusal(409, filled(texts.moved_on, { status: statusNames(status) }))
  return done(context, 'updated', await orderResource.update(context, params.id, { status: wanted }))
}

/** The same orders, the oldest first. */
const { list: boardList } = resource(ordersPath, orderRecord, {
  methods: ['list'],
  fields: [],
  where: { loading_mode: (_mode, context) => onBoard(context) },
  order: [sql`${posOrders.id}`],
}).endpoints

const withBoards = (list: Endpoint): Endpoint => ({
  ...list,
  // Rights and path stay those of the normal list; just the answer differs when a request names a
  // board.
  answer: context => (context.query.loading_mode ? boardList : list).answer(context),
})

/**
 * Takes the filters of the normal list as well, so a screen hears only about orders it could have
 * listed.
 */
const changes = async (context: Context) =>
  orderRecord.select(context, and(await orderResource.listed(context), changedSince(context)))

/**
 * A sale runs under the key from its request, so that sending it again does not sell twice.
 * `soldAlready` words the refusal when the cart has changed in the meantime.
 */
export default [
  ...orderResource.served({ list: withBoards }),
  get(`${ordersPath}/changes`, changes, { can: reading }),
  post(ordersPath, context => onceByKey(context, context.body.key, () => sell(context), soldAlready), {
    ...cashier,
    ...takingLines('products'),
  }),
  put(`${ordersPath}/{id}`, changeOrder, { can: changing }),
  put(`${ordersPath}/{id}/status`, moveOn, { can: ['pos_access_kds', 'pos_access_dms'] }),
]
