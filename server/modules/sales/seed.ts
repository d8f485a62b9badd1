import type { PermissionKey } from '@contract/apps'
import { priceFor } from '@contract/item-pricing'
import { modelClass } from '@contract/models'
import { splitMoney } from '@contract/money'
import type { Seeding } from '../../core/seeding'
import { customers } from '../customers/tables'
import { itemRecord } from '../items/record'
import { ordersPath } from './orders'
import type { SalesOrder } from './record'
import { renewSubscriptions } from './subscriptions'

const base = 'modules/common/sales'
const representatives = ['karim', 'sara', 'mona'] as const
const sources = ['Field Visit', 'Phone', 'Showroom', 'Website']

/** What customers tend to buy together: codes with the most that they take. */
const baskets: Record<string, number>[] = [
  { 'LAP-14': 2, 'KBD-01': 2, 'SRV-IN': 3 },
  { 'PAP-A4': 12, 'PEN-BL': 6, 'FIL-LV': 30 },
  { 'CHR-ER': 5, 'DSK-14': 3 },
  { 'PRN-LS': 1, 'TNR-85': 5 },
  { 'COF-1K': 6, 'TEA-10': 12, 'SAN-5L': 5 },
  { 'MON-24': 4, 'KBD-01': 4 },
  { 'TNR-85': 8, 'PAP-A4': 8 },
]

const selling: PermissionKey[] = [
  'common_sales_orders_view',
  'common_sales_orders_create',
  'common_sales_orders_update',
]
const leading: PermissionKey[] = [
  ...(['common_sales_orders_delete', 'common_sales_offers_create'] as const),
  ...(['common_sales_costs_view', 'common_sales_costs_create'] as const),
]

export const sample = async ({ context, db, as, grant, memberId, daysAgo, random, pick, branches }: Seeding) => {
  await grant('karim', { common: [...selling, 'common_strict_item_pricing'] })
  await grant('mona', { common: [...selling, ...leading] })
  await grant('youssef', {
    common: ['common_sales_orders_view', 'common_sales_orders_create_all', 'common_sop_confirmation'],
  })

  const catalog = new Map((await itemRecord.select(context, undefined)).map(item => [item.code, item]))
  const buyers = await db.select().from(customers).orderBy(customers.id).limit(9)
  const ids = await Promise.all(representatives.map(memberId))
  type Buyer = (typeof buyers)[number]

  const line = (code: string, quantity: number, { category_id }: Buyer, discount_value = 0) => {
    const item = catalog.get(code)!
    const link = { itemizable_type: modelClass.item, itemizable_id: item.id }
    return { ...link, quantity, currency_price: priceFor(item, category_id), discount_value, tax_value: 14 }
  }
  const seller = (buyer: Buyer, days: number) =>
    as(representatives[Math.max(0, ids.indexOf(buyer.member_id!))], { on: daysAgo(days), branch: branches[0] })
  const terms = { tax_type: 'percentage', tax_value: 14, discount_type: 'percentage' }
  const confirm = (id: number, days: number) =>
    as('omar', { on: daysAgo(days) }).put(`${base}/scheduled-payments/${id}`, { confirmed_at: daysAgo(days) })

  /** Three monthly parts. Those that are past are paid, but for the last ones of a customer who is `behind`. */
  const payInParts = async (order: SalesOrder, buyer: Buyer, days: number, behind: number) => {
    const due = [days - 5, days - 35, days - 65]
    const payments = splitMoney(order.currency_sales, [40, 30, 30]).map((amount, part) => ({
      amount,
      pay_at: daysAgo(due[part]),
    }))
    const payable = { payable_type: modelClass.salesOrder, payable_id: order.id }
    const plan = await seller(buyer, days).post(`${base}/scheduled-payments/bulk`, { ...payable, payments })
    for (const [part, { id }] of plan.slice(0, 3 - behind).entries()) {
      if (due[part] < 1) return
      await seller(buyer, due[part]).put(`${base}/scheduled-payments/${id}`, { status: 'completed' })
      if (due[part] > 20) await confirm(id, due[part] - 1)
    }
  }

  const orders: SalesOrder[] = []
  for (let index = 0, days = 335; days > 0; index++, days -= Math.max(4, 15 - Math.floor(index / 3))) {
    const known = buyers.filter(({ created_at }) => created_at < daysAgo(days))
    const buyer = known[index % known.length]
    const inParts = index % 3 !== 1
    const order = await seller(buyer, days).post<SalesOrder>(ordersPath, {
      ...terms,
      customer_id: buyer.id,
      source: pick(sources),
      items: Object.entries(baskets[index % baskets.length]).map(([code, most]) =>
        line(code, Math.ceil(most * (0.4 + random() * 0.6)), buyer, index % 4 ? 0 : 5),
      ),
      ...(inParts && { payment_type: 'installment', pay_starts_at: daysAgo(days), pay_ends_at: daysAgo(days - 92) }),
      ...(index % 4 === 0 && { approvers: [await memberId('omar')] }),
    })
    orders.push(order)
    if (order.approvers.length && days > 15) await as('omar').put(`${ordersPath}/${order.id}/approve`)
    if (inParts) await payInParts(order, buyer, days, days < 170 && index % 5 === 0 ? 2 : 0)
    else if (days > 20) await confirm(order.scheduled_payments[0].id, days - 1)
  }

  const omar = as('omar')
  for (const [index, [name, default_cost]] of Object.entries({
    Delivery: 250,
    Packing: 80,
    Insurance: 400,
  }).entries()) {
    const cost = await omar.post('modules/common/resources/sales-costs', { name, default_cost })
    const { id } = orders.at(-1 - index * 4)!
    await omar.post(`${ordersPath}/${id}/extra-costs`, { cost_id: cost.id, cost_amount: default_cost })
  }

  const maintained = seller(buyers[1], 100)
  const maintenance = await maintained.post(ordersPath, {
    ...{ ...terms, customer_id: buyers[1].id, source: sources[0], notes: 'صيانة شهرية لأجهزة الفرع' },
    items: [line('SRV-MT', 2, buyers[1])],
  })
  const period = { starts_at: daysAgo(100), ends_at: daysAgo(-264), invoice_period: 'monthly' }
  await maintained.post(`${base}/subscriptions`, { order_id: maintenance.id, ...period })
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
  await omar.run(renewSubscriptions)

  const slices = [
    { target_value: 10, discount_value: 5 },
    { target_value: 25, discount_value: 10 },
  ]
  const offer = await omar.post(`${base}/offers`, {
    ...{ name: 'Stationery Season', starts_at: daysAgo(20), ends_at: daysAgo(-70) },
    groups: [{ name: 'Paper and files', target: 'qty', slices }],
  })
  await omar.post(`${base}/offers/groups/${offer.groups[0].id}/items`, {
    item_ids: ['PAP-A4', 'PEN-BL', 'FIL-LV'].map(code => catalog.get(code)!.id),
  })
}
