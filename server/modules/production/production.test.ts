/*
 * Runs the production module through its HTTP routes against a freshly set up company and checks
 * statuses, stock and ledger balances. Each test starts from `joinery`, which creates the items,
 * warehouses, overhead, bill and production line, and hands back helpers bound to them. Opening
 * stock is not booked by the setup, so a test that runs orders calls `stock` first, unless it is
 * about the shortage. An order then goes through run, receipt and completion, moving worth from
 * inventory to production and back as desks. The expected amounts all follow from the prices in
 * the setup, so changing one there shifts figures in several tests.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { workingBranch } from '../../core/branch-numbers'
import { asOwner } from '../../core/callers'
import { expectSoundBooks, rowsOf, trialBalance } from '../../testing/books'
import { company } from '../../testing/suite'
import { credit, debit, postJournal } from '../books'
import { customers } from '../customers/tables'
import { items } from '../items/tables'
import { cancelStock, moveStock, setReceiptCosts, type StockLine, type StockMove } from '../stock'
import { warehouses } from '../stock/tables'
import { renewWaiting } from './orders'

const path = 'modules/prod'

/** A workshop: a desk needs a top, four legs and three quarters of an hour. */
const joinery = async () => {
  const here = await company()
  const { owner } = here
  // Materials lie in Main, which the production line points to, while finished desks go to Shop,
  // which the order names. Keeping them apart lets a test sell desks without touching the
  // materials.
  const { top, leg, desk, main, shop } = await asOwner(here, async context => {
    const branch_id = await workingBranch(context)
    const [main, shop] = await context.db
      .insert(warehouses)
      .values(['Main', 'Shop'].map((name, index) => ({ name, branch_id, display_id: index + 1, is_primary: !index })))
      .returning()
    const [top, leg, desk] = await context.db
      .insert(items)
      .values(['Top', 'Leg', 'Desk'].map(name => ({ name })))
      .returning()
    return { top: top.id, leg: leg.id, desk: desk.id, main: main.id, shop: shop.id }
  })
  // Returns just the data of the answer. Where a refusal is expected, the tests call the route
  // directly, because the status is lost here.
  const made = async (name: string, body: object, by = owner) => (await by.post(`${path}/${name}`, body)).body.data
  // Movements are dated a day back by default, before the orders, which start an hour ago. Fields
  // in `more` override the defaults, such as the warehouse or the date.
  const move = (type: StockMove['type'], lines: StockLine[], more: Partial<StockMove> = {}) =>
    asOwner(here, context =>
      moveStock(context, { type, warehouse_id: main, date: new Date(Date.now() - 86_400_000), lines, ...more }),
    )
  // Ten tops at 400 are worth 4000, and thirty legs are worth 1001 together, so the opening is
  // 5001. One leg costs 33.3667, which does not divide evenly into cents and so puts the rounding
  // to the test.
  const stock = () => move('opening_stock', [{ item_id: top, quantity: 10, cost: 400 }, { item_id: leg, quantity: 30, worth: 1001 }]) // prettier-ignore

  const assembly = await made('overheads', { name: 'Assembly', unit: 'Hour', unit_cost: 62.5 })
  // The legs are split over two stages on purpose: 3 and 1 must add up to 4. The row without an
  // item stands for a blank line in a form. One desk costs 400 + 133.4667 for materials and 0.75 *
  // 62.5 = 46.875 for assembly, 580.34 in all.
  const bill = {
    name: 'Desk',
    good_id: desk,
    items: [
      { item_id: top, quantity: 1, stage: 'Cut' },
      { item_id: leg, quantity: 3, stage: 'Cut' },
      { item_id: leg, quantity: 1, stage: 'Join' },
      { item_id: null, quantity: 0, stage: 'Join' },
    ],
    overheads: [{ overhead_id: assembly.id, quantity: 0.75 }],
  }
  const bom = await made('boms', bill)
  const line = await made('lines', { name: 'Joinery', warehouse_id: main })
  // The start lies an hour back, so that an order can be run at once. `more` comes last and can
  // replace any field, also `items`.
  const plan = (quantity: number, more: object = {}) => ({
    title: 'Desks',
    line_id: line.id,
    warehouse_id: shop,
    is_draft: false,
    starts_at: new Date(Date.now() - 3600_000),
    ends_at: new Date(Date.now() + 3600_000),
    items: [{ item_id: desk, quantity }],
    ...more,
  })
  const order = (quantity: number, more?: object) => made('orders', plan(quantity, more))
  // Hands back the whole answer, unlike `made`, so that refusals can be checked by their status.
  const act = (id: number, action: string, by = owner, body = {}) => by.post(`${path}/orders/${id}/${action}`, body)
  const statusOf = async (id: number) => (await owner.get(`${path}/orders/${id}`)).body.data.status
  // Takes an order all the way: run, receipt, then the update that completes the receipt. It needs
  // enough materials in stock beforehand, as it checks no status on the way.
  const finished = async (quantity: number) => {
    const { id } = await order(quantity)
    await act(id, 'run')
    const receipt = (await act(id, 'receipt')).body.data
    await owner.put(`${path}/receipts/${receipt.id}`, { id: receipt.id })
    return { id, receipt }
  }
  return { here, owner, top, leg, desk, main, shop, made, move, stock, assembly, bill, bom, line, plan, order, act, statusOf, finished } // prettier-ignore
}

test('desks are worth their materials and overheads to the cent, also when the legs turn out to have cost more', async () => {
  const { here, owner, leg, desk, shop, order, act, stock, move, assembly } = await joinery()
  const opening = await stock()
  const { id } = await order(3)
  // Both presses are sent at the same time. One must win and the other get 409, or the materials
  // would be taken twice.
  const presses = await Promise.all([act(id, 'run'), act(id, 'run')])
  expect(presses.map(({ status }) => status).sort()).toEqual([200, 409])
  // Three desks take 3 * 400 + 12 * 33.3667 = 1600.40 out of the 5001, leaving 3400.60.
  expect(await trialBalance(here)).toMatchObject({ production: 1600.4, inventory: 3400.6 })

  const finishes = await Promise.all([act(id, 'receipt'), act(id, 'receipt')])
  expect(finishes.map(({ status }) => status).sort()).toEqual([200, 409])
  const receipt = finishes.find(({ status }) => status === 200)!.body.data
  expect(receipt).toMatchObject({ status: 'pending', order_id: id })
  // A pending receipt books nothing yet: the worth stays in production until the receipt is
  // completed.
  expect(await trialBalance(here)).toMatchObject({ production: 1600.4 })

  const complete = () => owner.put(`${path}/receipts/${receipt.id}`, { id: receipt.id })
  // Array elements are awaited from left to right, so the second call meets a receipt that is
  // already completed.
  expect([(await complete()).status, (await complete()).status]).toEqual([200, 409])
  await move('delivery_note', [{ item_id: desk, quantity: 1 }], { warehouse_id: shop, date: new Date() })
  const books = await trialBalance(here)
  // The desks come in at 1600.40 + 3 * 46.875 = 1741.03 after rounding, and one third of that,
  // 580.34, leaves with the desk delivered. The overhead share is credited to the standard cost
  // account as 140.63.
  expect(books).toMatchObject({
    inventory: 3400.6 + 1741.03 - 580.34,
    costOfGoods: 580.34,
    'Assembly, standard cost': -140.63,
  })
  // Everything booked to production has moved into the desks, so the account must be gone from the
  // balance, not off by a cent.
  expect(books).not.toHaveProperty('production')

  // The legs now cost 1031 in total instead of 1001. The twelve used carry 412.40, so the
  // materials become 1612.40, the desks 1753.03, and the one already sold 584.34. The correction
  // has to pass through production and leave nothing there.
  await asOwner(here, context => setReceiptCosts(context, opening.id, new Map([[leg, 1031 / 30]])))
  const after = await trialBalance(here)
  expect(after).toMatchObject({ costOfGoods: 584.34, inventory: 5031 - 1612.4 + 1753.03 - 584.34 })
  expect(after).not.toHaveProperty('production')
  await expectSoundBooks(here)

  const accounts = (await owner.get(`${path}/overheads/${assembly.id}`)).body.data
  expect(accounts.ga_standard_cost_account.name).toBe('Assembly, standard cost')
  expect(accounts.ga_actual_cost_account.name).toBe('Assembly, actual cost')
  // An overhead that a bill uses and that has bookings cannot be deleted.
  expect((await owner.delete(`${path}/overheads/${assembly.id}`)).status).toBe(409)
})

test('legs that were left over and come back are not in the desk, whether it is finished already or not', async () => {
  const { here, owner, leg, main, finished, stock, order, act } = await joinery()
  await stock()
  // Looks up the stock transactions of the order and returns legs against the first one. The order
  // must have been run before, as the refund note needs that transaction's id in `related_id`.
  const bringBack = async (id: number, quantity: number) => {
    const ofOrder = `reference_type=${encodeURIComponent(modelClass.prodOrder)}&reference_id=${id}&all_warehouses=1`
    const [taken] = (await owner.get(`modules/wsm/transactions?${ofOrder}`)).body.data
    const items = [{ id: leg, quantity }]
    const note = { type: 'refund_note', warehouse_id: main, date: new Date(), related_id: taken.id, items }
    return (await owner.post('modules/wsm/transactions', note)).body.data
  }
  const { id } = await order(1)
  await act(id, 'run')
  await bringBack(id, 2)
  // One desk took 533.47 of materials, and two legs worth 66.73 come back, so production keeps
  // 466.73.
  expect(await trialBalance(here)).toEqual({ inventory: 4534.27, production: 466.73, opening: -5001 })
  const receipt = (await act(id, 'receipt')).body.data
  await owner.put(`${path}/receipts/${receipt.id}`, {})
  // The desk is now worth 466.73 + 46.88, and no worth has left the company: inventory is the
  // opening 5001 plus the assembly of 46.88.
  const worth = { 'Assembly, standard cost': -46.88, opening: -5001, inventory: 5047.88 }
  expect(await trialBalance(here)).toEqual(worth)
  await expectSoundBooks(here)

  // This leg comes back after its desk is finished, so the desk must lose the leg's worth
  // afterwards. Both lie in inventory, which is why the total grows just by the second assembly,
  // to 5094.76.
  const late = await bringBack((await finished(1)).id, 1)
  const both = { 'Assembly, standard cost': -93.76, opening: -5001, inventory: 5094.76 }
  expect(await trialBalance(here)).toEqual(both)
  await expectSoundBooks(here)
  // Deleting the note puts the leg's worth back into the desk. The totals are the same as before,
  // so the check of the books matters here as well.
  expect((await owner.delete(`modules/wsm/transactions/${late.id}`)).status).toBe(200)
  expect(await trialBalance(here)).toEqual(both)
  await expectSoundBooks(here)
  expect((await owner.delete(`${path}/orders/${id}`)).status).toBe(200)
  // Deleting the first order takes back its own assembly of 46.88, and the other order's stays.
  expect(await trialBalance(here)).toMatchObject({ 'Assembly, standard cost': -46.88, inventory: 5047.88 })
})

test('an order waits for its start and for its materials, and is never run without either', async () => {
  const { here, owner, leg, desk, made, line, plan, order, act, statusOf, stock, move } = await joinery()
  const renew = () => asOwner(here, renewWaiting)
  const { id } = await order(8)
  const short = (await act(id, 'run')).body
  // Running without materials answers with an info and parks the order. Eight desks need 8 tops
  // and 8 * 4 = 32 legs, each on a line of its own.
  expect(short).toMatchObject({ status: 'info', data: { status: 'no_mat_stock' }, message: 'Top: 8 more needed\nLeg: 32 more needed' }) // prettier-ignore
  expect((await act(id, 'run')).status).toBe(409)
  await stock()
  // Of 30 + 3 legs, the pending note reserves 5, so 28 are free and 32 are needed. The order must
  // go on waiting although 33 legs are there.
  const held = await move('delivery_note', [{ item_id: leg, quantity: 5 }], { state: 'pending' })
  await move('receiving_note', [{ item_id: leg, quantity: 3 }])
  await renew()
  expect(await statusOf(id)).toBe('no_mat_stock')
  // With the reservation gone, 33 legs are free, and renewing lets the order proceed.
  await asOwner(here, context => cancelStock(context, held.id))
  await renew()
  expect(await statusOf(id)).toBe('pending')

  // A start less than a minute ahead is still taken as now, so a client clock that runs slightly
  // fast does not delay an order. Ten minutes ahead makes it scheduled.
  const ofClockAhead = await order(1, { starts_at: new Date(Date.now() + 50_000) })
  expect(ofClockAhead.status).toBe('pending')
  const later = await order(1, { starts_at: new Date(Date.now() + 600_000) })
  expect([later.status, (await act(later.id, 'run')).status]).toEqual(['scheduled', 409])
  const draft = await order(1, { is_draft: true })
  expect([draft.status, (await act(draft.id, 'run')).status]).toEqual(['pending', 409])
  // Saving it with a start in the past releases the scheduled order.
  expect((await owner.put(`${path}/orders/${later.id}`, plan(1))).body.data.status).toBe('pending')

  // The `&&` yields `leg`, so this order asks for a good that has no bill.
  const lamp = (await made('lines', { name: 'x', warehouse_id: line.warehouse_id })) && leg
  const unplanned = await order(1, { items: [{ item_id: lamp, quantity: 1 }] })
  expect((await act(unplanned.id, 'run')).body.message).toBe('Missing goods (bom): Leg')
  const empty = await order(0, { items: [{ item_id: null, quantity: 0 }] })
  expect((await act(empty.id, 'run')).status).toBe(422)

  // Each body breaks one rule and must be reported under that field alone. In the last one the
  // blank first row still counts, so the bad quantity is at index 1.
  const wrong: [object, string][] = [
    [{ ends_at: new Date(0) }, 'ends_at'],
    [{ complete_percent: 101 }, 'complete_percent'],
    [{ title: 'x'.repeat(57) }, 'title'],
    [{ items: [{ item_id: null }, { item_id: desk, quantity: -1 }] }, 'items.1.quantity'],
  ]
  for (const [body, field] of wrong)
    expect(Object.keys((await owner.post(`${path}/orders`, plan(1, body))).body.errors)).toEqual([field])
  await expectSoundBooks(here)
})

test('what has been run stands, and is taken back only while its desks are there and not reviewed', async () => {
  const { here, owner, top, desk, shop, main, plan, order, act, statusOf, stock, finished, move } = await joinery()
  await stock()
  const first = await finished(2)
  // Gives the saved title on success and the names of the refused fields otherwise, so both
  // outcomes compare in one line.
  const save = async (body: object) => {
    const answer = await owner.put(`${path}/orders/${first.id}`, body)
    return answer.body.data?.title ?? Object.keys(answer.body.errors)
  }
  expect(await save(plan(2, { title: 'Two desks' }))).toBe('Two desks')
  // Once the desks are made, the title may still change, but the warehouse, the draft flag and the
  // quantities may not.
  expect(await save(plan(3, { warehouse_id: main, is_draft: true }))).toEqual(['warehouse_id', 'is_draft', 'items'])

  const sold = await move('delivery_note', [{ item_id: desk, quantity: 1 }], { warehouse_id: shop, date: new Date() })
  // One of the two desks is sold, so neither the receipt nor the order can be undone, and the
  // message must name the item that is short.
  for (const gone of [`receipts/${first.receipt.id}`, `orders/${first.id}`]) {
    const refused = await owner.delete(`${path}/${gone}`)
    expect([refused.status, refused.body.message]).toEqual([422, expect.stringContaining('"Desk"')])
  }
  await asOwner(here, context => cancelStock(context, sold.id))
  expect((await owner.delete(`${path}/receipts/${first.receipt.id}`)).status).toBe(200)
  // Without its receipt the order falls back to running, and the standard cost it had credited is
  // gone too.
  expect(await statusOf(first.id)).toBe('running')
  expect(await trialBalance(here)).not.toHaveProperty('Assembly, standard cost')

  const again = (await act(first.id, 'receipt')).body.data
  // From here the order is under review, which blocks both a second submission and the deletion of
  // its receipt.
  await act(first.id, 'quality/submit')
  expect((await act(first.id, 'quality/submit')).status).toBe(409)
  expect((await owner.delete(`${path}/receipts/${again.id}`)).status).toBe(409)
  await act(first.id, 'quality/approve')
  expect(await statusOf(first.id)).toBe('approved')
  // The review and the receipt go separate ways: an approved order can still have its pending
  // receipt completed.
  expect((await owner.put(`${path}/receipts/${again.id}`, {})).body.data.status).toBe('completed')
  await expectSoundBooks(here)

  expect((await owner.delete(`${path}/orders/${first.id}`)).status).toBe(409)
  // Taken after the approved order is complete, so that the deletion of the second order can be
  // compared with it exactly.
  const before = await trialBalance(here)
  const second = await finished(1)
  // The right to delete orders is not enough for an order that has been finished.
  const planner = await here.member({ apps: ['prod'], keys: ['prod_delete_orders'] })
  expect((await planner.delete(`${path}/orders/${second.id}`)).status).toBe(403)
  expect((await owner.delete(`${path}/orders/${second.id}`)).status).toBe(200)
  expect(await trialBalance(here)).toEqual(before)
  const [{ stock: tops }] = await asOwner(here, context =>
    rowsOf(context, sql`select sum(quantity) as stock from stock_movements where item_id = ${top}`),
  )
  // Ten tops less the two in the approved order; the top of the deleted order is back.
  expect(Number(tops)).toBe(8)

  // With this setting the receipt is completed as it is created, without the update that
  // `finished` sends.
  await owner.post('modules/settings', { group: 'prod', key: 'order_complete_method', value: 'auto' })
  const { id } = await order(1)
  await act(id, 'run')
  expect((await act(id, 'receipt')).body.data.status).toBe('completed')
  await expectSoundBooks(here)
})

test('a locked bill stands for whoever may not change it, and its costs are those of today', async () => {
  const { here, owner, top, leg, bill, bom, stock } = await joinery()
  await stock()
  const clerk = await here.member({ apps: ['prod'], keys: ['prod_view_boms', 'prod_update_boms', 'prod_delete_boms'] })
  const at = `${path}/boms/${bom.id}`
  const put = async (body: object, by = clerk) => (await by.put(at, { ...bill, ...body })).status
  expect(await put({ locked_at: new Date() })).toBe(200)
  // The calls run in this order, and each depends on the one before: the clerk is locked out, the
  // owner unlocks, and then the clerk may save again.
  expect([
    await put({}),
    (await clerk.delete(at)).status,
    await put({ locked_at: null }, owner),
    await put({}),
  ]).toEqual([403, 403, 200, 200])
  // The bill contains a top, so it cannot be the bill of the top. The next check comes from the
  // other side and adds the desk to its own materials.
  expect(await put({ good_id: top })).toBe(422)
  const ofItself = await owner.put(at, { ...bill, items: [...bill.items, { item_id: bill.good_id, quantity: 1 }] })
  expect([ofItself.status, Object.keys(ofItself.body.errors)]).toEqual([422, ['good_id']])

  const { items: lines, overheads, locked_at } = (await clerk.get(at)).body.data
  expect(locked_at).toBeNull()
  // The blank row is gone, and the two stages stay separate here, though planning adds them up.
  // The cost comes from current stock: 1001 / 30 = 33.3667.
  expect(lines.map(({ stage, item_id, cost }: any) => [stage, item_id, cost])).toEqual([
    ['Cut', top, 400],
    ['Cut', leg, 33.3667],
    ['Join', leg, 33.3667],
  ])
  expect(overheads[0].total_cost).toBe(46.875)
})

test('a request takes one order and is free again without it; whoever opens the sales order may ask', async () => {
  const { here, owner, desk, made, order, plan } = await joinery()
  const seller = await here.member({ apps: ['crm'], keys: ['common_sales_orders_create', 'common_sales_orders_view'] })
  const [customer] = await asOwner(here, ({ db }) =>
    db
      .insert(customers)
      .values({ company_name: 'Lotus', country_code: 'EG', referral: 'Other', member_id: seller.id })
      .returning(),
  )
  const items = [{ item_id: desk, quantity: 2 }]
  // A request without a sales order behind it needs more than the seller's sales rights.
  expect((await seller.post(`${path}/requests`, { type: 'product', items })).status).toBe(403)
  const request = await made('requests', { type: 'product', items })
  const statusOf = async () => (await owner.get(`${path}/requests/${request.id}`)).body.data.status
  expect(request.status).toBe('pending')
  // Both orders claim the request at the same moment, and just one may get it, or the desks would
  // be planned twice.
  const both = await Promise.all([1, 2].map(() => owner.post(`${path}/orders`, plan(2, { request_id: request.id }))))
  expect(both.map(({ status }) => status).sort()).toEqual([200, 422])
  expect(await statusOf()).toBe('completed')
  const taken = both.find(({ status }) => status === 200)!.body.data
  await owner.delete(`${path}/orders/${taken.id}`)
  // Deleting the order frees the request, so it can be planned again.
  expect(await statusOf()).toBe('pending')

  const sale = (
    await seller.post('modules/common/resources/sales-orders', {
      customer_id: customer.id,
      items: [{ itemizable_type: modelClass.item, itemizable_id: desk, quantity: 2, currency_price: 900 }],
    })
  ).body.data
  const asked = { type: 'product', reference_type: sale.model_name, reference_id: sale.id, items }
  // May view sales orders but not create them, and that does not suffice for asking.
  const stranger = await here.member({ apps: ['crm'], keys: ['common_sales_orders_view'] })
  expect((await stranger.post(`${path}/requests`, asked)).status).toBe(403)
  const ofSale = (await seller.post(`${path}/requests`, asked)).body.data
  const planned = await order(2, { request_id: ofSale.id })
  const links = async () =>
    (await owner.get('modules/common/core/transaction-chains')).body.data[0].links.map((link: any) => [
      link.reference_type,
      link.customer.company_name,
      link.reference.status,
    ])
  const first = [sale.model_name, 'Lotus', undefined]
  // The order joins the chain of the sale through the request and shows the same customer. It has
  // to leave the chain when it is deleted.
  expect(await links()).toEqual([first, [planned.model_name, 'Lotus', 'pending']])
  await owner.delete(`${path}/orders/${planned.id}`)
  expect(await links()).toEqual([first])
})

test('reports hold what was made against its targets, and what it cost against its standard', async () => {
  const { here, owner, top, desk, line, stock, finished, order, act, assembly } = await joinery()
  // The orders below differ in quantity, so a report that counts the wrong stage shows a wrong
  // number: 2 finished, 3 running, 1 awaiting its receipt, 4 not yet run, 7 in a draft and 1
  // scheduled.
  await stock()
  await finished(2)
  await act((await order(3)).id, 'run')
  // These goods have not come in yet.
  const { id: waiting } = await order(1)
  await act(waiting, 'run')
  await act(waiting, 'receipt')
  await order(4)
  await order(7, { is_draft: true })
  await order(1, { starts_at: new Date(Date.now() + 600_000) })
  const now = new Date()
  // The 15th exists in every month, and `Date.UTC` carries a month of -1 or 12 over into the
  // neighbouring year.
  const month = (shift: number) =>
    new Date(Date.UTC(now.getUTCFullYear(), now.getUTCMonth() + shift, 15)).toISOString().slice(0, 10)
  await owner.post(`${path}/lines/${line.id}/targets`, {
    start_date: month(-1),
    end_date: month(1),
    items: [{ item_id: desk, quantity: 9 }],
  })
  await asOwner(here, async context => {
    // Books real assembly costs of 100 by hand, to be set against the standard.
    const actual = { type: modelClass.prodOverhead, id: assembly.id, purpose: 'actual' }
    const lines = [debit(actual, 100), credit('capital', 100)]
    await postJournal(context, { type: 'Test', id: 1 }, 'gf_expense', { date: now, lines })
  })
  const today = now.toISOString().slice(0, 10)
  const read = async (name: string, query = `date_range[]=${today}&date_range[]=${today}`) =>
    (await owner.get(`${path}/reports/${name}?${query}`)).body

  // Just the running order counts; the desk that awaits its receipt is no longer under production.
  expect((await read('under-production-items')).data).toMatchObject([
    { item_id: desk, item_name: 'Desk', total: 3, line_name: 'Joinery' },
  ])
  const compared = await read('divergence-comparison')
  expect(compared.items.data.map(({ name }: any) => name)).toEqual(['Desk'])
  // The target of 9 spans three months, so a range within the current one gets 3. Without a range,
  // the next check sees all 9.
  expect([compared.targets, compared.produced]).toEqual([{ [desk]: 3 }, { [desk]: 2 }])
  expect((await read('divergence-comparison', '')).targets).toEqual({ [desk]: 9 })
  // The two desks received carry 2 * 46.875 = 93.75.
  expect((await read('expense-divergence')).overheads.data).toMatchObject([
    { ga_standard_cost_account: { total_amount: 93.75 }, ga_actual_cost_account: { total_amount: 100 } },
  ])
  expect((await read('items-prod-sales')).produced).toEqual([
    { item_id: desk, line_id: line.id, line_name: 'Joinery', total_qty: 2 },
  ])
  // Each row holds the material, its quantity per desk and the number of desks ordered. By default
  // these are the 4 not yet run and the 1 scheduled, without the draft; with the running stage
  // they are the 3.
  const forecast = async (query: string) =>
    (await read('raw-mats-forecast', query)).data.map((row: any) => [row.item.name, row.quantity, row.ordered_goods_sum_quantity]) // prettier-ignore
  expect(await forecast('')).toEqual([['Leg', 4, 5], ['Top', 1, 5]]) // prettier-ignore
  expect(await forecast('stage=running')).toEqual([['Leg', 4, 3], ['Top', 1, 3]]) // prettier-ignore
  expect(await forecast(`goods_id=${top}`)).toEqual([])
})

test('each right opens what it names, and reviewing takes the quality app alone', async () => {
  const { here, owner, order, act, stock, plan, line, assembly } = await joinery()
  await stock()
  const worker = await here.member({ apps: ['prod'] })
  const reviewer = await here.member({ apps: ['quality'] })
  const { id } = await order(1)
  // The calls are already under way when they are passed in, so they must not depend on each
  // other's effects.
  const statuses = (calls: Promise<{ status: number }>[]) =>
    Promise.all(calls).then(all => all.map(({ status }) => status))
  // Lines, overheads and, for the reviewer, orders are open to anyone who has the app, even
  // without a single key.
  expect(await statuses([worker.get(`${path}/lines`), worker.get(`${path}/overheads`), reviewer.get(`${path}/orders`)])).toEqual([200, 200, 200]) // prettier-ignore
  expect(
    await statuses([
      worker.get(`${path}/orders`),
      worker.get(`${path}/boms`),
      worker.get(`${path}/receipts`),
      worker.get(`${path}/requests`),
      worker.get(`${path}/lines/${line.id}/targets`),
      worker.put(`${path}/overheads/${assembly.id}`, { unit_cost: 1 }),
      act(id, 'run', worker),
      act(id, 'run', reviewer),
      reviewer.post(`${path}/orders`, plan(1)),
      reviewer.delete(`${path}/orders/${id}`),
    ]),
  ).toEqual(Array(10).fill(403))
  // Comes after the refused attempts, so the order is still unrun when they are checked.
  await act(id, 'run')
  await act(id, 'receipt')
  expect((await act(id, 'quality/submit', worker)).status).toBe(403)
  // The production app does not let the worker submit for review, while the quality app is enough
  // for it without any key.
  expect((await act(id, 'quality/submit', reviewer, { files_ids: [] } as object)).body.data.status).toBe('in_quality')
  expect((await act(id, 'quality/approve', reviewer)).body.data.status).toBe('approved')
  expect((await owner.get(`${path}/orders?stage=approved`)).body.total).toBe(1)
})

test('targets are of whole months, wherever they were picked', async () => {
  const { owner, desk, line, made } = await joinery()
  const at = `${path}/lines/${line.id}/targets`
  const eastern = { 'client-timezone': 'Africa/Cairo' }
  // Both moments are midnight in Cairo, at UTC+2 in March and UTC+3 in May. Read as UTC, they
  // would be the 14th.
  const target = { start_date: '2024-03-14T22:00:00.000Z', end_date: '2024-05-14T21:00:00.000Z', items: [{ item_id: desk, quantity: 9 }] } // prettier-ignore
  const stored = (await owner.post(at, target, eastern)).body.data
  expect(stored).toMatchObject({ start_date: '2024-03-15', end_date: '2024-05-15', line: { id: line.id } })
  // The browser-style date strings contain spaces and plus signs, so they must be encoded, or a
  // plus would arrive as a space.
  const found = async (first: string, last: string) =>
    (await owner.get(`${at}?date_range[]=${encodeURIComponent(first)}&date_range[]=${encodeURIComponent(last)}`, { 'client-timezone-offest': '300' })).body.total // prettier-ignore
  expect([
    await found('Fri Mar 01 2024 00:00:00 GMT+0000', 'Sun Mar 31 2024 23:59:59 GMT+0000'),
    await found('Thu Feb 01 2024 00:00:00 GMT+0000', 'Thu Feb 29 2024 23:59:59 GMT+0000'),
  ]).toEqual([1, 0])
  // The end now lies before the start.
  expect((await owner.post(at, { ...target, end_date: '2024-02-15' })).status).toBe(422)
  const other = await made('lines', { name: 'Other', warehouse_id: line.warehouse_id })
  // The line in the path decides: saving the target under another line moves it there.
  const moved = await owner.put(`${path}/lines/${other.id}/targets/${stored.id}`, { id: stored.id })
  expect(moved.body.data.line_id).toBe(other.id)
})
