/*
 * Builds sample production data by sending requests as named members on chosen days; the database
 * is used directly only to read what already exists. Ids flow from one step to the next: materials
 * and overheads go into the bill, the bill and the line come before the orders, and orders pass
 * through run, receipt and quality review. The steps therefore have to stay in this order. The
 * orders are left in different stages, and two requests close the sequence.
 */
import { modelClass } from '@contract/models'
import { and, desc, eq, sql } from 'drizzle-orm'
import { firstDay, type Seeding } from '../../core/seeding'
import { itemsPath } from '../items'
import { items } from '../items/tables'
import { salesOrderItems, salesOrders } from '../sales/tables'
import { warehouses } from '../stock/tables'
import { transactionsPath } from '../warehouses'
import type { ProdOrder, ProdOrderReceipt, ProdOverhead } from './record'
import { path } from './resources'

/** The materials for a desk, and the stock with which the workshop began. */
const materials: [code: string, name: string, cost: number, ofDesk: number, stage: string, stock: number][] = [
  ['DSK-TP', 'لوح خشب زان 140 × 70 سم', 2750, 1, 'القص والتشطيب', 40],
  ['DSK-LG', 'Steel Desk Leg', 345, 4, 'Assembly', 160],
  ['DSK-FT', 'Fittings and Cable Tray', 195, 1, 'Assembly', 60],
]
/** The cost of one hour. The real expenses are close to it. */
const overheads: [name: string, cost: number, ofDesk: number, spent: number][] = [
  ['Workshop Wages', 150, 2, 940],
  ['كهرباء وصيانة الورشة', 90, 2, 560],
]

export const sample = async ({ db, as, grant, daysAgo, memberId, branches }: Seeding) => {
  await grant('tarek', {
    prod: [
      'prod_view_boms',
      'prod_create_boms',
      'prod_update_boms',
      'prod_view_lines',
      'prod_create_lines',
      'prod_update_lines',
      'prod_view_orders',
      'prod_create_orders',
      'prod_update_orders',
      'prod_delete_orders',
      'prod_view_receipts',
      'prod_complete_receipts',
      'prod_view_requests',
      'prod_create_requests',
      'prod_update_requests',
      'prod_view_reports',
    ],
  })
  await grant('youssef', { prod: ['prod_view_reports'] })
  // Layla posts the quality reviews near the end, so this has to come before them.
  await grant('layla', { quality: [] })

  // Omar acts on one fixed day, while tarek is a function of the day: tarek(60) and tarek(5) are
  // the same member at different times.
  const [omar, tarek] = [as('omar', { on: daysAgo(firstDay) }), (days: number) => as('tarek', { on: daysAgo(days, 8) })]
  // The desk and the warehouse must exist already. Their ids are used throughout, and a missing
  // desk would fail at its category_id.
  const [desk] = await db.select().from(items).where(eq(items.code, 'DSK-14'))
  const [store] = await db.select().from(warehouses).where(eq(warehouses.code, 'CAI'))

  const bill = []
  const opening = []
  for (const [code, name, cost, quantity, stage, stock] of materials) {
    // The sales price is the cost plus 30 percent in whole units, so 2750 becomes 3575.
    const material = { code, name, cost, unit: 'Piece', price: Math.round(cost * 1.3), category_id: desk.category_id }
    const { id } = await omar.post(itemsPath, material)
    // This quantity is for one desk, whereas the opening stock is for the whole workshop: 160 legs
    // at 4 each are enough for 40 desks.
    bill.push({ item_id: id, quantity, stage })
    opening.push({ id, quantity: stock, custom_cost: cost })
  }
  // Stock is entered 120 days back, well before the first order at 24 days.
  await tarek(120).post(transactionsPath, { type: 'opening_stock', warehouse_id: store.id, items: opening })

  const charged = []
  for (const [name, unit_cost, quantity, amount] of overheads) {
    const made = await omar.post<ProdOverhead>(`${path}/overheads`, { name, unit: 'Hour', unit_cost })
    charged.push({ overhead_id: made.id, quantity })
    // The expense is booked on the account that came back with the new overhead, so the overhead
    // must be made first. For three desks, wages come to 3 × 2 × 150 = 900, near the 940 spent.
    await as('youssef', { on: daysAgo(9), branch: branches[0] }).post('modules/general-finances/expenses', {
      ga_account_code: made.ga_actual_cost_account!.code,
      amount,
      notes: name,
    })
  }
  // One desk costs 2750 + 4 × 345 + 195 = 4325 in materials and 2 × 150 + 2 × 90 = 480 in
  // overheads, 4805 together.
  await tarek(60).post(`${path}/boms`, {
    name: 'Wooden Desk 140 cm',
    good_id: desk.id,
    items: bill,
    overheads: charged,
  })
  // The line draws on the same warehouse that got the opening stock.
  const line = await tarek(60).post(`${path}/lines`, { name: 'ورشة القاهرة', warehouse_id: store.id })
  const today = daysAgo(0)
  await tarek(5).post(`${path}/lines/${line.id}/targets`, {
    start_date: today,
    end_date: today,
    items: [{ item_id: desk.id, quantity: 10 }],
  })

  // An order ends three days after it starts, so one from yesterday ends two days from now. The
  // values in `more` are spread last and replace the defaults, such as the dates or is_draft.
  const plan = (days: number, title: string, quantity: number, more: object = {}) =>
    tarek(days).post<ProdOrder>(`${path}/orders`, {
      title,
      line_id: line.id,
      warehouse_id: store.id,
      is_draft: false,
      starts_at: daysAgo(days, 7),
      ends_at: daysAgo(days - 3, 15),
      items: [{ item_id: desk.id, quantity }],
      ...more,
    })
  const act = (days: number, { id }: ProdOrder, action: string) => tarek(days).post(`${path}/orders/${id}/${action}`)
  /** Started on one day and finished on another. */
  const finish = async (from: number, to: number, title: string, quantity: number, isAccepted = true) => {
    // `from` must be the larger number, since both count days back: 24 and 20 mean run 24 days ago
    // and received four days later.
    const order = await plan(from, title, quantity, { complete_percent: 100 })
    await act(from, order, 'run')
    const receipt = (await act(to, order, 'receipt')) as ProdOrderReceipt
    // Without this call the receipt exists but is left unaccepted.
    if (isAccepted) await tarek(to).put(`${path}/receipts/${receipt.id}`)
    return order
  }
  const review = (days: number, { id }: ProdOrder, step: 'submit' | 'approve') =>
    as('layla', { on: daysAgo(days) }).post(`${path}/orders/${id}/quality/${step}`)

  const approved = await finish(24, 20, 'مكاتب لفرع الإسكندرية', 2)
  // A review can start only once the order is finished, so its days follow the receipt's: 20, then
  // 19 and 18.
  await review(19, approved, 'submit')
  await review(18, approved, 'approve')
  // Submitted but not approved, which leaves one review open.
  await review(8, await finish(12, 9, 'Desks for the showroom', 1), 'submit')
  await finish(4, 1, 'Desks for the new season', 2, false)
  await act(1, await plan(1, 'مكاتب مخزون الشهر', 3, { complete_percent: 40 }), 'run')
  // Sixty desks need 60 tops and 240 legs, more than the opening stock of 40 and 160.
  await act(0, await plan(0, 'Desks for a whole school', 60), 'run')
  await plan(0, 'Two spare desks', 2)
  // Negative days lie ahead: this order starts in ten days and ends in fourteen.
  await plan(0, 'Desks for next month', 4, { starts_at: daysAgo(-10), ends_at: daysAgo(-14) })

  // Takes Karim's latest sales order that contains the desk, by highest id. One must exist,
  // because the request below refers to it.
  const [sale] = await db
    .select({ id: salesOrders.id })
    .from(salesOrders)
    .innerJoin(salesOrderItems, and(eq(salesOrderItems.order_id, salesOrders.id), eq(salesOrderItems.item_id, desk.id)))
    .where(sql`${salesOrders.member_id} = ${await memberId('karim')}`)
    .orderBy(desc(salesOrders.id))
    .limit(1)
  const ask = { type: 'product', items: [{ item_id: desk.id, quantity: 2 }] }
  const asked = await as('karim', { on: daysAgo(2) }).post(`${path}/requests`, {
    ...ask,
    notes: 'يفضل العميل اللون الفاتح',
    reference_type: modelClass.salesOrder,
    reference_id: sale.id,
  })
  // A request can have one order at most, so the second request below stays without one.
  await plan(1, 'Desks for a customer', 2, { request_id: asked.id, is_draft: true })
  await tarek(0).post(`${path}/requests`, { ...ask, notes: 'The showroom is running low' })
}
