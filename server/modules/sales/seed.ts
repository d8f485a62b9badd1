/*
 * Builds sample sales by sending requests in the names of several members, on past dates, so that
 * the results come from the same routes as real entries. Rights are granted first, because the
 * requests after them are made by those members. Then orders are created from the oldest to the
 * newest, each followed by its approval and payments where it is old enough. Their list is read by
 * position afterwards, to attach extra costs and subscriptions. Renewals run once the
 * subscriptions exist, and an offer comes last.
 */
import type { PermissionKey } from '@contract/apps'
import { priceFor } from '@contract/item-pricing'
import { modelClass } from '@contract/models'
import { splitMoney } from '@contract/money'
import { firstDay, type Seeding } from '../../core/seeding'
import { bankAccounts } from '../books/tables'
import { customers } from '../customers/tables'
import { itemRecord } from '../items'
import { ordersPath } from './orders'
import type { SalesOrder } from './record'
import { renewSubscriptions } from './subscriptions'

const base = 'modules/common/sales'
const representatives = ['karim', 'sara', 'mona'] as const
const sources = ['Field Visit', 'Phone', 'Showroom', 'Website']

/**
 * What customers usually buy together. All baskets bring a similar profit, so that no month is much worse than others.
 */
const baskets: Record<string, number>[] = [
  { 'LAP-14': 7, 'KBD-01': 7, 'SRV-IN': 12 },
  { 'PAP-A4': 140, 'PEN-BL': 60, 'FIL-LV': 300, 'TNR-85': 30 },
  { 'CHR-ER': 20, 'DSK-14': 12 },
  { 'PRN-LS': 10, 'TNR-85': 50, 'PAP-A4': 40 },
  { 'CHR-ER': 12, 'COF-1K': 55, 'TEA-10': 110, 'SAN-5L': 55 },
  { 'MON-24': 22, 'KBD-01': 22, 'LAP-15': 2 },
  { 'DSK-14': 10, 'CHR-ER': 10, 'MON-24': 10 },
]

/** Which orders go abroad, which are paid in cash at the counter, and which have an overdue last payment. */
const [exported, overTheCounter, overdue] = [
  [4, 13, 22, 34],
  [1, 10, 19, 28],
  [23, 26, 30],
]

/** The note on a payment that the representative receives when he makes the sale. */
export const downPayment = 'Down payment'

const selling: PermissionKey[] = [
  'common_sales_orders_view',
  'common_sales_orders_create',
  'common_sales_orders_update',
]
const leading: PermissionKey[] = [
  'common_sales_orders_delete',
  'common_sales_offers_create',
  'common_sales_costs_view',
  'common_sales_costs_create',
]

export const sample = async ({
  context,
  db,
  as,
  grant,
  memberId,
  memberIds,
  daysAgo,
  monthly,
  random,
  pick,
  branches,
}: Seeding) => {
  await grant('karim', { common: [...selling, 'common_strict_item_pricing'] })
  await grant('mona', { common: [...selling, ...leading] })
  await grant('youssef', {
    common: ['common_sales_orders_view', 'common_sales_orders_create_all', 'common_sop_confirmation'],
  })

  const catalog = new Map((await itemRecord.select(context, undefined)).map(item => [item.code, item]))
  // Sorting by id keeps the first nine buyers and their rotation the same on each run.
  const everybody = await db.select().from(customers).orderBy(customers.id)
  const [buyers, abroad] = [everybody.slice(0, 9), everybody.filter(({ country_code }) => country_code !== 'EG')]
  const [bank] = await db.select().from(bankAccounts)
  const transfer = { method: 'money_transfer', bank_account_id: bank.id }
  const ids = await memberIds(representatives)
  type Buyer = (typeof buyers)[number]

  // Compares by identity, which works because both lists hold the same objects from `everybody`.
  const taxOf = (buyer: Buyer) => (abroad.includes(buyer) ? 0 : 14)
  // An unknown code throws here, as nothing checks that the catalog has it.
  const line = (code: string, quantity: number, buyer: Buyer, discount_value = 0) => {
    const item = catalog.get(code)!
    const link = { itemizable_type: modelClass.item, itemizable_id: item.id }
    return {
      ...link,
      quantity,
      currency_price: priceFor(item, buyer.category_id),
      discount_value,
      tax_value: taxOf(buyer),
    }
  }
  // Needs `ids` in the order of `representatives`, and a buyer whose member is one of them.
  // Otherwise the index is -1 and no name is found.
  const seller = (buyer: Buyer, on: Date) =>
    as(representatives[ids.indexOf(buyer.member_id!)], { on, branch: branches[0] })
  // Spread first into an order, so that a later `tax_value` can replace the 14, as for buyers
  // abroad.
  const terms = { tax_type: 'percentage', tax_value: 14, discount_type: 'percentage' }
  const installment = (id: number) => `${base}/scheduled-payments/${id}`

  /** A down payment, and the rest six weeks later. */
  const payInParts = async (order: SalesOrder, buyer: Buyer, on: Date, days: number, isLate: boolean) => {
    const [down, rest] = splitMoney(order.currency_sales, [40, 60])
    const pay_at = daysAgo(days - 42)
    // Takes the id of the second payment, so the answer must keep the order in which the payments
    // were sent.
    const [, { id }] = await seller(buyer, on).post(`${base}/scheduled-payments/bulk`, {
      payable_type: modelClass.salesOrder,
      payable_id: order.id,
      payments: [
        { amount: down, pay_at: on, notes: downPayment },
        { amount: rest, pay_at },
      ],
    })
    // Up to 42 days after the sale the rest is not yet past due, and a late one stays open on
    // purpose.
    if (days <= 42 || isLate) return
    await seller(buyer, pay_at).put(installment(id), { status: 'completed', ...transfer })
    // An order from 50 days ago has its rest completed 8 days ago but still unconfirmed. From 61
    // days on it is confirmed too.
    if (days > 60) await as('omar', { on: pay_at }).put(installment(id), { confirmed_at: pay_at })
  }

  // Three orders in every month, growing over the year, and two small ones today.
  const orderDays = [4, 13, 22]
    .flatMap(monthly)
    .filter(days => days && days < firstDay - 5)
    .sort((one, other) => other - one)
  const orders: SalesOrder[] = []
  // The index decides buyer, basket, discount and payment, and the lists of special orders refer
  // to it. Another number of order days moves the two orders of today to other indexes.
  for (const [index, days] of [...orderDays, 0, 0].entries()) {
    const on = daysAgo(days, index > orderDays.length ? 11 : 9)
    // Nobody buys before he was created as a customer. At least one must remain, or there is no
    // buyer.
    const known = (exported.includes(index) ? abroad : buyers).filter(({ created_at }) => created_at < on)
    // Shifts by one after nine orders: with nine known buyers, index 9 gives buyer 1 and not 0.
    // Without the shift a buyer would always pay in the same way, since 9 is a multiple of 3.
    const buyer = known[(index + Math.floor(index / 9)) % known.length]
    // Indexes 1, 4, 7 and so on are paid at once. The overdue indexes must stay outside this
    // series, and those paid at the counter inside it.
    const inParts = index % 3 !== 1
    // Index 0 gives 0.92 to 1.04 of the usual quantities, index 30 gives 1.07 to 1.19. Today's
    // orders take 0.4, so 7 laptops become 3.
    const size = days ? 0.92 + index / 200 + random() * 0.12 : 0.4
    const order = await seller(buyer, on).post<SalesOrder>(ordersPath, {
      ...terms,
      tax_value: taxOf(buyer),
      customer_id: buyer.id,
      source: abroad.includes(buyer) ? 'Website' : pick(sources),
      items: Object.entries(baskets[index % baskets.length]).map(([code, usual]) =>
        line(code, Math.round(usual * size), buyer, index % 4 ? 0 : 3),
      ),
      ...(inParts && { payment_type: 'installment', pay_starts_at: daysAgo(days), pay_ends_at: daysAgo(days - 62) }),
      ...(index % 4 === 0 && { approvers: [await memberId('omar')] }),
    })
    orders.push(order)
    const omar = as('omar', { on })
    // Newer orders that need an approval keep waiting for it.
    if (order.approvers.length && days > 15) await omar.put(`${ordersPath}/${order.id}/approve`)
    if (inParts) await payInParts(order, buyer, on, days, overdue.includes(index))
    else if (days > 20) {
      // Orders paid at the counter are confirmed without a bank account.
      const paid = { confirmed_at: on, ...(!overTheCounter.includes(index) && transfer) }
      await omar.put(installment(order.scheduled_payments[0].id), paid)
    }
  }

  const omar = as('omar')
  for (const [index, [name, default_cost]] of Object.entries({
    Delivery: 900,
    Packing: 350,
    Insurance: 1200,
  }).entries()) {
    const cost = await omar.post('modules/common/resources/sales-costs', { name, default_cost })
    // Counts back from the newest order: the last, the fifth last and the ninth last. Fewer than
    // nine orders would fail here.
    const { id } = orders.at(-1 - index * 4)!
    await omar.post(`${ordersPath}/${id}/extra-costs`, { cost_id: cost.id, cost_amount: default_cost })
  }

  const maintained = seller(buyers[1], daysAgo(100))
  const maintenance = await maintained.post(ordersPath, {
    ...terms,
    customer_id: buyers[1].id,
    source: sources[0],
    notes: 'صيانة شهرية لأجهزة الفرع',
    items: [line('SRV-MT', 2, buyers[1])],
  })
  // Three monthly periods after the first have begun within 100 days, so the renewal below finds
  // three orders to create.
  const period = { starts_at: daysAgo(100), ends_at: daysAgo(-264), invoice_period: 'monthly' }
  await maintained.post(`${base}/subscriptions`, { order_id: maintenance.id, ...period })
  // Position in `orders`, and days until the end, negative if it has passed. The order at position
  // 0 must be older than 150 days, because a term that ends before its start is refused.
  for (const [place, daysLeft] of [
    [0, -150],
    [3, -60],
    [8, 20],
    [16, 200],
  ]) {
    const { id, created_at } = orders[place]
    const term = {
      starts_at: created_at,
      ends_at: daysAgo(-daysLeft),
      invoice_period: daysLeft > 0 ? 'yearly' : 'full',
    }
    await omar.post(`${base}/subscriptions`, { order_id: id, ...term })
  }
  // Must follow the subscriptions above. Those with the period `full` are left out of it.
  await omar.run(renewSubscriptions)

  // A quantity of 12 reaches only the first step, with 5 percent.
  const slices = [
    { target_value: 10, discount_value: 5 },
    { target_value: 25, discount_value: 10 },
  ]
  const offer = await omar.post(`${base}/offers`, {
    name: 'Stationery Season',
    starts_at: daysAgo(20),
    ends_at: daysAgo(-70),
    groups: [{ name: 'Paper and files', target: 'qty', slices }],
  })
  // Items are added by id to the group, whose own id is known only from the answer above.
  await omar.post(`${base}/offers/groups/${offer.groups[0].id}/items`, {
    item_ids: ['PAP-A4', 'PEN-BL', 'FIL-LV'].map(code => catalog.get(code)!.id),
  })
}
