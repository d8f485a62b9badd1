/*
 * Tests the till through its endpoints, from a sale to its effect on the books, the stock and the
 * boards. `shop` builds a company with one counter, ten boxes of tea and a cashier in session, and
 * returns helpers; its standard sale comes to 339.35, on which many expected numbers rest. The
 * tests then change statuses as owner, cashier, cook or driver and compare balances or answers.
 * When a test finishes, the books of its company are checked as well.
 */
import { modelClass } from '@contract/models'
import { eq } from 'drizzle-orm'
import { expect, onTestFinished, test } from 'vitest'
import { workingBranch } from '../../core/branch-numbers'
import { asOwner } from '../../core/callers'
import { expectSoundBooks, trialBalance } from '../../testing/books'
import type { Caller } from '../../testing/company'
import { company } from '../../testing/suite'
import { cancelRevenue } from '../payments'
import { revenues } from '../payments/tables'
import { moveStock } from '../stock'
import { warehouses } from '../stock/tables'
import { posOrders } from './tables'

const path = 'modules/pos'
const orders = `${path}/orders`
/**
 * The opening stock is dated a day back so that it lies before the sales; the kitchen test also
 * uses this to make an order look old.
 */
const aDayAgo = new Date(Date.now() - 86_400_000)

/** A counter with ten boxes of tea at 72 each, and a cashier with an open session. */
const shop = async () => {
  const here = await company()
  // Registered before anything is booked, so it also checks the books of a test that breaks off.
  onTestFinished(() => expectSoundBooks(here))
  const { owner, member } = here
  const resources = 'modules/common/resources'
  const tea = (await owner.post(`${resources}/items`, { name: 'Tea', code: 'TEA', price: 99.75, cost: 72 })).body.data
  const warehouse = await asOwner(here, async context => {
    const place = { name: 'Shop', branch_id: (await workingBranch(context))!, display_id: 99 }
    const [made] = await context.db.insert(warehouses).values(place).returning()
    const lines = [{ item_id: tea.id, quantity: 10, cost: 72 }]
    await moveStock(context, { type: 'opening_stock', warehouse_id: made.id, date: aDayAgo, lines })
    return made
  })
  for (const [key, value] of Object.entries({ services_rate: '12', vat_rate: 14, creates_wsm_transactions: true }))
    await owner.post('modules/settings', { group: 'pos', key, value })
  const { branch_id, id: warehouse_id } = warehouse
  const device = (await owner.post(`${path}/devices`, { name: 'Counter', branch_id, warehouse_id })).body.data
  const cashier = await member({ apps: ['pos'], keys: ['pos_access_operator'] })
  const start = (who: Caller, device_id = device.id) => who.post(`${path}/sessions/start`, { device_id })
  expect((await start(cashier)).status).toBe(200)

  // Three at 99.75 make 299.25, less 10% 269.325. Service of 12% adds 32.319 and tax of 14% on the
  // goods 37.7055, together 339.3495, so the total is 339.35 and the default payment of 350 leaves
  // 10.65 change.
  const line = { item_id: tea.id, price: 99.75, quantity: 3, discount_type: 'percentage', discount_value: 10 }
  return {
    ...here,
    here,
    tea,
    device,
    cashier,
    start,
    line,
    sell: (values = {}, seller: Caller = cashier) =>
      seller.post(orders, { products: [line], delivery_type: 'in_house', paid_amount: 350, ...values }),
    balances: () => trialBalance(here),
  }
}

test('a sale is booked, paid and taken out of stock to the cent; declined it leaves nothing, taken up again it is back', async () => {
  const { sell, balances, owner } = await shop()
  const before = await balances()
  const sold = (await sell({ total: 1, status: 'delivered', products: undefined })).body
  expect(sold.errors).toHaveProperty('products')

  // The cashier's screen still shows the total at a former rate.
  expect((await sell({ total: 335 })).body.message).toContain('339.35')

  // The client cannot set the status, and this sale is no delivery, so the order starts as pending
  // with a delivery cost of 0. The total may come as text.
  const { data: order } = (await sell({ total: '339.35', status: 'delivered', delivery_cost: 9 })).body
  expect(order).toMatchObject({
    status: 'pending',
    subtotal: 299.25,
    discount_amount: 29.925,
    services_amount: 32.32,
    tax_amount: 37.71,
    delivery_cost: 0,
    total: 339.35,
    change_amount: 10.65,
    products: [{ name: 'Tea', sku: 'TEA', amount: 299.25, net_amount: 269.32 }],
  })
  const after = await balances()
  const changed = Object.fromEntries(
    Object.keys(after).flatMap(name => {
      // Rounding removes the tiny remainders of binary fractions, and accounts that did not change
      // drop out, so that the rest can be compared exactly.
      const change = Number(((after[name] ?? 0) - (before[name] ?? 0)).toFixed(2))
      return change ? [[name, change]] : []
    }),
  )
  // Credits are negative. Sales are 339.35 - 37.71 = 301.64, and three boxes at a cost of 72 leave
  // the stock: 216. What remains must be a single account, the one that took the cash, whatever
  // its name.
  const { sales, vatOut, inventory, costOfGoods, ...treasury } = changed
  expect({ sales, vatOut, inventory, costOfGoods }).toEqual({
    sales: -301.64,
    vatOut: -37.71,
    inventory: -216,
    costOfGoods: 216,
  })
  expect(Object.values(treasury)).toEqual([339.35])

  const set = (id: number, status: string) => owner.put(`${orders}/${id}`, { id, status })
  expect((await set(order.id, 'canceled')).body.data.canceled_at).not.toBeNull()
  // Canceling takes back the sale, the payment and the goods, so that each account is where it was
  // before.
  expect(await balances()).toEqual(before)
  const revived = (await set(order.id, 'preparing')).body.data
  // Taken up again, the order loses the time of its cancellation and gets that of the new status;
  // `finished_at` stays empty, as that step was not reached.
  expect([revived.canceled_at, revived.finished_at, revived.preparing_at]).toEqual([null, null, expect.any(String)])
  expect(await balances()).toEqual(after)
  await set(order.id, 'canceled')

  const delivery = {
    delivery_type: 'delivery',
    delivery_cost: 25,
    name: 'Hala',
    phone_number: '0100',
    address: 'Dokki',
  }
  // A delivery bears no service charge: 269.325 + 37.7055 + 25 = 332.0305. The 25 are booked as
  // shipping, apart from sales.
  const { data: sent } = (await sell(delivery)).body
  expect(sent).toMatchObject({ total: 332.03, services_amount: 0, addresses: [{ name: 'Hala', address: 'Dokki' }] })
  expect(await balances()).toMatchObject({ sales: -269.32, vatOut: -37.71, shipping: -25 })
  await set(sent.id, 'declined')
  expect(await balances()).toEqual(before)
  expect((await owner.delete(`${orders}/${sent.id}`)).status).toBe(200)
})

test('the cash of a counter lies in its branch, also that of a sale that is taken up again', async () => {
  const { sell, balances, owner } = await shop()
  const cairo = await owner.create('modules/common/resources/branches', { name: 'Cairo' })
  const there = { 'client-branch-id': String(cairo.id) }
  const treasury = (name: string) => owner.create('modules/common/resources/treasuries', { name, currency: 'EGP' })
  await treasury('Drawer')
  const order = (await sell()).body.data
  expect(await balances()).toMatchObject({ Drawer: order.total })

  const revenues = 'modules/general-finances/revenues'
  const [{ id }] = (await owner.get(revenues)).body.data
  // The payment is first moved by hand to another treasury. Canceling and reopening from Cairo
  // must still bring the cash to the drawer: neither the last treasury nor the caller's branch
  // decides.
  await owner.put(`${revenues}/${id}`, { treasury_id: (await treasury('Safe')).id })
  for (const status of ['canceled', 'pending']) await owner.put(`${orders}/${order.id}`, { status }, there)
  expect(await balances()).toMatchObject({ Drawer: order.total })
  expect(await balances()).not.toHaveProperty('Safe')
})

test('an order whose goods the storekeeper has taken back already can be called off, and they are back once', async () => {
  const { sell, balances, owner, tea, device } = await shop()
  const notes = 'modules/wsm/transactions'
  const move = async (type: string, quantity: number, related_id?: number) => {
    const items = [{ id: tea.id, quantity }]
    const note = { type, warehouse_id: device.warehouse_id, date: new Date(), related_id, items }
    expect((await owner.post(notes, note)).status).toBe(200)
  }
  const order = (await sell()).body.data
  const [delivery] = (await owner.get(`${notes}?all_warehouses=1&type=delivery_note`)).body.data
  // The two notes return 2 + 1 = 3 boxes, the whole sale. The warehouse then holds 10 again, and
  // the next note takes them all out.
  await move('refund_note', 2, delivery.id)
  await move('refund_note', 1, delivery.id)
  await move('delivery_note', 10)
  expect((await owner.put(`${orders}/${order.id}`, { status: 'declined' })).status).toBe(200)
  // Ten boxes at 72 have left the stock, 720. If declining the order had returned its goods a
  // second time, 216 would stand in `inventory`.
  expect(await balances()).toEqual({ opening: -720, costOfGoods: 720 })
  expect((await owner.delete(`${orders}/${order.id}`)).status).toBe(200)
})

test('a sale counts once by its key, and only what can be right is sold', async () => {
  const { sell, line, owner, cashier, tea, balances } = await shop()
  const left = async () => (await cashier.get(`${path}/sessions/current/stock?item_ids[]=${tea.id}`)).body.data
  // The same key with the same cart is taken as a repeat and answered with the first order, so a
  // cashier may send again after a lost answer.
  const [first, second] = [await sell({ key: 'a' }), await sell({ key: 'a' })]
  expect(second.body.data.id).toBe(first.body.data.id)
  // The same key with other contents is no repeat: it is refused with the number of the order that
  // was sold.
  const changed = await sell({ key: 'a', paid_amount: 400 })
  expect([changed.status, changed.body.message]).toEqual([
    409,
    expect.stringContaining(`#${first.body.data.display_id},`),
  ])
  expect((await owner.get(`${orders}?branch_id=all`)).body.total).toBe(1)

  // Once that order is called off, the same cart can be sold again, also with a correction.
  for (const values of [{}, { paid_amount: 400 }]) {
    // The list must begin with the latest order: in the second round that is the one still in
    // force, and as long as it is, a corrected cart with this key gets 409.
    const { id } = (await owner.get(`${orders}?branch_id=all`)).body.data[0]
    await owner.put(`${orders}/${id}`, { status: 'canceled' })
    const again = await sell({ key: 'a', ...values })
    expect([again.status, again.body.data.status, again.body.data.id === id]).toEqual([200, 'pending', false])
    expect((await sell({ key: 'a', ...values })).body.data.id).toBe(again.body.data.id)
  }

  // Each sale must be refused for exactly one field; for lines the name holds their index, counted
  // from 0. 339.34 is one cent short, and the cashier lacks the right of a driver.
  for (const [values, field] of [
    [{ products: [] }, 'products'],
    [{ products: [{ ...line, item_id: 999_999 }] }, 'products.0.item_id'],
    [{ products: [line, { ...line, quantity: -1 }] }, 'products.1.quantity'],
    [{ products: [{ ...line, price: -1 }] }, 'products.0.price'],
    [{ paid_amount: 339.34 }, 'paid_amount'],
    [{ delivery_type: 'delivery', delivery_cost: -1 }, 'delivery_cost'],
    [{ delivery_type: 'delivery', delivery_member_id: cashier.id, paid_amount: 999 }, 'delivery_member_id'],
    [{ customer_id: 999_999 }, 'customer_id'],
  ] as const)
    expect(Object.keys((await sell(values)).body.errors ?? {}), JSON.stringify(values)).toEqual([field])
  expect((await sell({ paid_amount: 339.35 })).status).toBe(200)

  // Two sales of 3 are in force, so 10 - 6 = 4 boxes are left and 5 are too many.
  const beyond = await sell({ products: [{ ...line, quantity: 5 }], paid_amount: 9999 })
  expect(beyond.status).toBeGreaterThanOrEqual(400)
  expect(JSON.stringify(beyond.body)).toMatch(/Tea.* 4 in stock/)
  const sale = [0, 3].map(quantity => ({ ...line, quantity }))
  expect(await left()).toEqual([{ item_id: tea.id, stock: 4 }])
  expect([(await sell({ products: sale })).status, (await balances()).inventory]).toEqual([200, 72])
  expect(await left()).toEqual([{ item_id: tea.id, stock: 1 }])
  // Items that are not kept in stock are sold without a note.
  await owner.post('modules/settings', { group: 'pos', key: 'creates_wsm_transactions', value: false })
  // Five are sold although one is left, since without stock notes nothing limits the quantity. The
  // stock list is then empty rather than zero.
  expect((await sell({ products: [{ item_id: tea.id, price: 1, quantity: 5 }], paid_amount: 99 })).status).toBe(200)
  expect(await left()).toEqual([])
})

test('a device and a member have one session, until it ends, the device is switched off or the member leaves', async () => {
  const { start, member, sell, owner, device, cashier } = await shop()
  const keys = ['pos_access_operator' as const]
  const other = await member({ apps: ['pos'], keys })
  const { name } = (await cashier.get(`${path}/sessions/current`)).body.data.member
  expect((await start(other)).body.message).toContain(name)
  // Whoever has a session gets it back before the device is looked up, so even an unknown id
  // succeeds.
  expect((await start(cashier, 999_999)).status).toBe(200)
  expect((await sell({}, other)).status).toBe(409)

  await cashier.post(`${path}/sessions/end`)
  expect((await cashier.get(`${path}/sessions/current`)).body.data).toBeNull()
  // Both ask at once for the free device. Either may win, hence the sorting; the other must get
  // 409.
  const answers = await Promise.all([start(other), start(cashier)])
  expect(answers.map(({ status }) => status).sort()).toEqual([200, 409])

  // Ends the winner's session, whoever that was. Once the device is on again, `other` can
  // therefore start in either case.
  await owner.put(`${path}/devices/${device.id}`, { active: false })
  expect((await start(other)).status).toBe(409)
  await owner.put(`${path}/devices/${device.id}`, { active: true })
  expect((await start(other)).status).toBe(200)
  expect((await sell({}, other)).status).toBe(200)
  await owner.delete(`modules/team/members/${other.id}`)
  expect((await start(cashier)).status).toBe(200)
  // Refused because orders refer to the device.
  expect((await owner.delete(`${path}/devices/${device.id}`)).status).toBe(409)
})

test('a cashier calls off his own sales while his session runs, and others with their right', async () => {
  const { start, sell, member, owner, cashier } = await shop()
  const colleague = await member({ apps: ['pos'], keys: ['pos_access_operator', 'pos_delete_orders'] })
  const manager = await member({ apps: ['pos'], keys: ['pos_view_orders', 'pos_update_orders'] })
  const [own, old] = [(await sell()).body.data.id, (await sell()).body.data.id]
  const cancel = async (who: Caller, id: number) => (await who.put(`${orders}/${id}`, { status: 'canceled' })).status
  // A colleague can neither cancel nor delete this sale, although he holds `pos_delete_orders`.
  expect([await cancel(colleague, own), (await colleague.delete(`${orders}/${own}`)).status]).toEqual([403, 403])
  expect(await cancel(cashier, own)).toBe(200)

  await cashier.post(`${path}/sessions/end`)
  // The new session belongs to the same cashier, but `old` was sold in the former one. That makes
  // it final for him: he may finish it, yet no longer cancel it.
  await start(cashier)
  expect((await cashier.get(`${orders}/${old}`)).body.data.is_final).toBe(true)
  expect(await cancel(cashier, old)).toBe(403)
  expect((await cashier.put(`${orders}/${old}`, { status: 'finished' })).status).toBe(200)
  expect(await cancel(manager, old)).toBe(200)
  expect((await owner.get(`${orders}/${old}`)).body.data.status).toBe('canceled')
})

test('kitchen and drivers take an order only one step on, and see what is theirs', async () => {
  const { sell, member, owner, database, tenant } = await shop()
  const cook = await member({ apps: ['pos'], keys: ['pos_access_kds'] })
  const driver = await member({ apps: ['pos'], keys: ['pos_access_dms'] })
  const former = (await sell()).body.data
  const products = former.products.map(({ item_id }: any) => ({ item_id, price: 10, quantity: 1 }))
  const { id } = (await sell({ products, delivery_type: 'delivery', delivery_member_id: driver.id })).body.data
  const move = (who: Caller, status: string) => who.put(`${orders}/${id}/status`, { id: `${id}/status`, status })
  const shown = async (who: Caller, board: string, tab: string) =>
    (await who.get(`${orders}?loading_mode=${board}&${board}_status=${tab}`)).body.data.map(({ id }: any) => id)

  expect((await cook.post(orders, { products, paid_amount: 99 })).status).toBe(403)
  expect((await cook.delete(`${orders}/${id}`)).status).toBe(403)
  expect((await cook.put(`${orders}/${id}`, { status: 'finished' })).status).toBe(403)
  // From pending, finished would skip preparing, and preparing is not a step for drivers.
  expect((await move(cook, 'finished')).status).toBe(409)
  expect((await move(driver, 'preparing')).status).toBe(409)
  expect(await shown(cook, 'kds', 'unfinished')).toEqual([former.id, id])
  const date = (created_at: Date) =>
    database.tenant(tenant.id, db => db.update(posOrders).set({ created_at }).where(eq(posOrders.id, former.id)))
  // Yesterday's order leaves the `all` tab of the kitchen and shows up as delayed.
  await date(aDayAgo)
  expect([await shown(cook, 'kds', 'all'), await shown(cook, 'kds', 'delayed')]).toEqual([[id], [former.id]])
  await date(new Date(former.created_at))
  // Setting the status that the order already has is accepted, as when a button is pressed twice.
  for (const status of ['preparing', 'preparing', 'finished']) expect((await move(cook, status)).status).toBe(200)
  expect(await shown(cook, 'kds', 'finished')).toEqual([id])
  expect(await shown(driver, 'dms', 'picked_up')).toEqual([])

  await owner.put(`${orders}/${id}`, { status: 'handed' })
  expect(await shown(driver, 'dms', 'picked_up')).toEqual([id])
  // The last check lies an hour ahead, as on a device whose clock is fast. The change must be
  // reported all the same.
  const ahead = new Date(Date.now() + 3_600_000).toISOString()
  const changes = (tab: string) =>
    driver.get(`${orders}/changes?loading_mode=dms&dms_status=${tab}&last_check=${ahead}`)
  expect((await changes('picked_up')).body).toMatchObject([{ id, status: 'handed', products: [{}] }])
  expect((await changes('declined')).body).toEqual([])

  await owner.put(`${orders}/${id}`, { status: 'canceled' })
  expect((await move(driver, 'delivered')).status).toBe(409)
  expect((await move(cook, 'preparing')).status).toBe(409)

  // If an order is linked to another member's data filter, this driver cannot reach it in any way.
  const resources = 'modules/common/resources'
  const filter = async (name: string) => (await owner.post(`${resources}/filters`, { name })).body.data.id
  await owner.put(`modules/team/members/${driver.id}`, { filter_ids: [await filter('North')] })
  const tied = { filterable_type: modelClass.posOrder, filterable_id: id, filter_ids: [await filter('South')] }
  const seen = async () => [
    await shown(driver, 'dms', 'canceled'),
    (await changes('canceled')).body.map((order: any) => order.id),
  ]
  // The member's filter alone hides nothing here; the order disappears once it is tied to a
  // different filter, both from the list and from the changes.
  expect(await seen()).toEqual([[id], [id]])
  expect((await owner.post(`${resources}/filters/filterable`, tied)).status).toBe(200)
  expect(await seen()).toEqual([[], []])
})

test('a payment that finance has taken back stays so, and one that it has confirmed holds the sale', async () => {
  const { here, sell, owner, cashier } = await shop()
  const set = (id: number, status: string) => owner.put(`${orders}/${id}`, { status })
  const installments = `modules/common/sales/scheduled-payments`
  const paidOn = async (id: number) =>
    (await owner.get(`${installments}?payable_type=${encodeURIComponent(modelClass.posOrder)}&payable_id=${id}`)).body
      .data
  const first = (await sell()).body.data
  await asOwner(here, async context => {
    const [revenue] = await context.db.select().from(revenues)
    await cancelRevenue(context, revenue.id)
  })
  await set(first.id, 'preparing')
  await set(first.id, 'canceled')
  await set(first.id, 'pending')
  // After all the changes of status the sale counts, but its whole amount is due: 339.35 was not
  // paid a second time by itself.
  expect((await owner.get('modules/ga/reports/overview')).body).toMatchObject({ sales: 339.35, salesDue: 339.35 })

  const second = (await sell()).body.data
  const [payment] = await paidOn(second.id)
  const keep = { payable_type: modelClass.posOrder, payable_id: second.id, amount: 1, status: 'completed' }
  const tried = [
    await cashier.put(`${installments}/${payment.id}`, { amount: 1 }),
    await cashier.put(`${installments}/${payment.id}`, { discount: 300 }),
    await cashier.delete(`${installments}/${payment.id}`),
    await cashier.post(installments, keep),
  ]
  expect(tried.map(({ status }) => status)).toEqual([403, 403, 403, 403])
  expect(await paidOn(second.id)).toMatchObject([{ amount: 339.35, discount: 0 }])
  await owner.put(`${installments}/${payment.id}`, { confirmed_at: new Date() })
  // A confirmed payment blocks whatever would take the sale back; going on to finished leaves the
  // money alone and works.
  expect((await set(second.id, 'declined')).status).toBe(409)
  expect((await owner.delete(`${orders}/${second.id}`)).status).toBe(409)
  expect((await set(second.id, 'finished')).status).toBe(200)
})

test('the report counts by the clock of whoever asks, and finds what was sold', async () => {
  const { sell, owner, cashier } = await shop()
  await sell()
  const { id, display_id } = (await sell()).body.data
  await owner.put(`${orders}/${id}`, { status: 'canceled' })
  // The header counts minutes as JavaScript does, UTC minus local time, so -120 means two hours
  // ahead; hence the 7,200,000 milliseconds below.
  const report = (await owner.get(`${path}/reports/overview?branch_id=all`, { 'client-timezone-offest': '-120' })).body
  const hour = new Date(Date.now() + 7_200_000).getUTCHours()
  // The kept and the canceled sale are counted in separate rows, and the products sold are 3, not
  // 6.
  expect(report.orderStats).toHaveLength(2)
  expect(report.orderStats[0]).toMatchObject({ created_hour: hour, total: 1, total_sales: 339.35 })
  expect(report.productsStats).toEqual([{ total: 3 }])
  expect((await cashier.get(`${path}/reports/overview`)).status).toBe(403)
  // `%23` is an encoded #, as people write an order number. Empty filters must not narrow the
  // result.
  expect((await owner.get(`${orders}?search=%23${display_id}&status=&delivery_type=`)).body.data).toMatchObject([
    { id },
  ])
})
