/*
 * Fills the till with sample data: rights and settings first, then goods and a counter, then one
 * long session with all its sales. The dates must run in that order: the goods arrive 94 days ago,
 * the device follows on day 93, the session on day 92 and the first sale on day 91. One shared
 * generator draws baskets, customers and hours, and `sell` takes each order from its creation to
 * the status asked for.
 */
import type { PosOrderStatus, PosOrderType } from '@contract/till'
import { asc, eq } from 'drizzle-orm'
import { fixedRandom, type Seeding } from '../../core/seeding'
import { customers } from '../customers/tables'
import { items } from '../items/tables'
import { warehouses } from '../stock/tables'
import { transactionsPath } from '../warehouses'
import { ordersPath } from './orders'
import type { PosOrder } from './record'
import { base } from './sessions'

/** The shop's stock for three months, and the largest quantity that one customer buys. */
const shelf: Record<string, [stock: number, most: number]> = {
  'TEA-10': [50, 3],
  'COF-1K': [22, 1],
  'SAN-5L': [24, 1],
  'PEN-BL': [28, 2],
  'FIL-LV': [70, 4],
}
/**
 * The stock has to last for 34 + 7 = 41 sales, because a sale beyond it is refused. On average a
 * customer takes 2/3 × 1.5 = 1 of TEA-10, so about 41 of the 50 go. Raise the stock along with
 * this number.
 */
const past = 34

/** Orders of today, so that both boards show something. */
const todays: [PosOrderType, PosOrderStatus][] = [
  ['delivery', 'delivered'],
  ['delivery', 'declined'],
  ['takeaway', 'canceled'],
  ['delivery', 'handed'],
  ['in_house', 'finished'],
  ['takeaway', 'preparing'],
  ['in_house', 'pending'],
]

/**
 * The statuses to set one after another once the order exists. `pending` needs none, as new orders
 * start with it.
 */
const wayTo: Record<PosOrderStatus, PosOrderStatus[]> = {
  pending: [],
  preparing: ['preparing'],
  finished: ['finished'],
  handed: ['finished', 'handed'],
  delivered: ['finished', 'delivered'],
  declined: ['finished', 'declined'],
  canceled: ['canceled'],
}

const contacts = [
  { name: 'Hala Samir', phone_number: '+201001234501', address: '14 Baghdad Street, Korba' },
  { name: 'نادر فؤاد', phone_number: '+201001234502', address: '7 شارع الثورة، مصر الجديدة' },
]

export const sample = async ({ db, as, grant, memberId, daysAgo }: Seeding) => {
  await grant('sara', { pos: ['pos_access_operator', 'pos_view_orders'] })
  await grant('tarek', { pos: ['pos_access_kds', 'pos_access_dms'] })
  await grant('mona', { pos: ['pos_view_orders', 'pos_update_orders', 'pos_view_reports'] })
  for (const [key, value] of Object.entries({ vat_rate: '14', creates_wsm_transactions: true }))
    await as('omar').post('modules/settings', { group: 'pos', key, value })

  const places = new Map((await db.select().from(warehouses)).map(place => [place.code, place]))
  const shop = places.get('SHP')!
  const catalog = new Map((await db.select().from(items)).map(item => [item.code!, item]))
  await as('tarek', { on: daysAgo(94) }).post(transactionsPath, {
    type: 'transfer_note',
    warehouse_id: places.get('CAI')!.id,
    target_id: shop.id,
    items: Object.entries(shelf).map(([code, [quantity]]) => ({ item_id: catalog.get(code)!.id, quantity })),
  })
  const device = await as('omar', { on: daysAgo(93) }).post(`${base}/devices`, {
    name: 'Heliopolis Counter',
    branch_id: shop.branch_id,
    warehouse_id: shop.id,
  })

  const random = fixedRandom(27)
  const upTo = (most: number) => Math.floor(random() * (most + 1))
  const [sara, tarek] = [await memberId('sara'), await memberId('tarek')]
  const regulars = await db.select().from(customers).where(eq(customers.member_id, sara)).orderBy(asc(customers.id))
  const products = () => {
    // `upTo(2)` is 0 in about a third of the draws, which leaves the item out; otherwise
    // `upTo(most)` decides and may be 0 too.
    const basket = Object.entries(shelf).map(([code, [, most]]) => ({
      item: catalog.get(code)!,
      quantity: upTo(2) && upTo(most),
    }))
    const filled = basket.filter(({ quantity }) => quantity)
    // An order without products is refused, so an empty basket becomes one TEA-10.
    const lines = filled.length ? filled : [{ ...basket[0], quantity: 1 }]
    return lines.map(({ item: { id, price }, quantity }) => ({
      item_id: id,
      price,
      quantity,
      ...(quantity > 2 && { discount_type: 'percentage', discount_value: 5 }),
    }))
  }
  const sell = async (on: Date, delivery_type: PosOrderType, status: PosOrderStatus) => {
    const basket = products()
    // The payment must cover the total: 30 is the delivery cost and 1.14 adds the 14% tax. Goods
    // for 100 give 144, so 150 is paid.
    const order = await as('sara', { on }).post<PosOrder>(ordersPath, {
      products: basket,
      delivery_type,
      // Paid with notes of 50.
      paid_amount: 50 * Math.ceil((30 + 1.14 * basket.reduce((sum, line) => sum + line.price * line.quantity, 0)) / 50),
      customer_id: upTo(2) ? null : regulars[upTo(regulars.length - 1)]?.id,
      ...(delivery_type === 'delivery' && {
        delivery_cost: 30,
        delivery_member_id: tarek,
        ...contacts[upTo(contacts.length - 1)],
      }),
    })
    // Steps are 8 minutes apart, but each takes at most a tenth of the time since the sale, so
    // that a past sale gets no step in the future. For a sale an hour ago they come after 6 and 12
    // minutes.
    const minutes = (step: number) => Math.min(8 * step * 60_000, ((Date.now() - on.getTime()) * step) / 10)
    for (const [index, step] of wayTo[status].entries()) {
      const later = new Date(on.getTime() + minutes(index + 1))
      await as('sara', { on: later }).put(`${ordersPath}/${order.id}`, { status: step })
    }
  }

  await as('sara', { on: daysAgo(92, 7) }).post(`${base}/sessions/start`, { device_id: device.id })
  for (let sale = 0; sale < past; sale++) {
    const isDelivery = sale % 4 === 3
    // Runs from 91 days ago for sale 0 to 91 - 87 = 4 for sale 33.
    const on = daysAgo(91 - Math.floor((sale * 90) / past), 9 + upTo(8))
    await sell(
      on,
      isDelivery ? 'delivery' : (['in_house', 'takeaway'] as const)[sale % 2],
      isDelivery ? 'delivered' : 'finished',
    )
  }
  for (const [index, [type, status]] of todays.entries()) await sell(daysAgo(0, 9 + index), type, status)
  await as('sara').post(`${base}/sessions/end`)
}
