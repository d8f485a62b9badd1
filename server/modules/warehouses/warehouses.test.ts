/*
 * Tests stock notes, requests, spreadsheets and reports by sending requests as different callers
 * and checking the answers, the stock and the books. Tests start from `store`, which sets up a
 * company and returns helpers bound to it, except the one about billed notes, which starts from
 * `purchasing`. Setup requests go through `made`, which fails at once when one is refused, while
 * expected refusals are read from the status or the errors. The steps of a test build on one
 * another, so adding or moving a note changes the numbers expected further down.
 */
import type { PermissionKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { expectSoundBooks, trialBalance } from '../../testing/books'
import type { Caller } from '../../testing/company'
import { purchasing } from '../../testing/purchases'
import { download, upload } from '../../testing/spreadsheets'
import { company } from '../../testing/suite'
import { moveStock } from '../stock'

const wsm = 'modules/wsm'
const notes = `${wsm}/transactions`
/**
 * Months count from 0 in `Date.UTC`, so 2 is March. Ten o'clock UTC lies far enough from midnight
 * that common time zones agree on the day.
 */
const march = (day: number) => new Date(Date.UTC(2026, 2, day, 10))

/**
 * Takes the unanswered request, so that setup reads as one expression, and checks the status in
 * the body before handing out `data`. A refused setup step thus fails here and not in a later,
 * misleading assertion.
 */
const made = async (answering: ReturnType<Caller['post']>) => {
  const { body } = await answering
  expect(body).toMatchObject({ status: 'success' })
  return body.data
}

/** A company with lamps, a main warehouse and a shop. */
const store = async () => {
  const here = await company()
  const { owner } = here
  const lamp = await made(
    owner.post('modules/common/resources/items', { name: 'Lamp', code: 'L1', cost: 9, price: 20 }),
  )
  const main = await made(owner.post(`${wsm}/warehouses`, { name: 'Main', is_primary: true, active: true }))
  const shop = await made(owner.post(`${wsm}/warehouses`, { name: 'Shop', is_primary: false, active: true }))
  // `more` is spread last and can therefore replace what stands above it. Some notes below use
  // this to name another `warehouse_id` or to send several `items`.
  const body = (type: string, day: number, line: object, more = {}) => ({
    type,
    warehouse_id: main.id,
    date: march(day),
    items: [{ id: lamp.id, ...line }],
    ...more,
  })
  const note = (...given: Parameters<typeof body>) => made(owner.post(notes, body(...given)))
  const keeper = (...keys: PermissionKey[]) => here.member({ apps: ['wsm'], keys })
  // Adds the member first, because the permissions are set on the membership that this creates. It
  // returns the path of the membership, so that a test can try to delete it. Call it once for each
  // pair of warehouse and member: adding someone again answers no new membership to read an id
  // from.
  const join = async (warehouse: { id: number }, { id }: { id: number }, permissions: string[] = [], by = owner) => {
    const members = `${wsm}/warehouses/${warehouse.id}/members`
    const [membership] = await made(by.post(members, { member_ids: [id] }))
    await made(by.post(`${members}/${membership.id}/permissions`, { permissions }))
    return `${members}/${membership.id}`
  }
  const report = async (path: string, caller: Caller = owner) => (await caller.get(`${wsm}/reports/${path}`)).body
  // The tests read the result as main warehouse first, shop second.
  const stocks = async () =>
    (await owner.get(`${wsm}/warehouses/item-stocks/${lamp.id}`)).body.map((row: any) => row.item_stock)
  return { here, owner, lamp, main, shop, body, note, keeper, join, report, stocks }
}

test('a note needs the right of its type and membership of its own warehouse, not of its target', async () => {
  const { here, owner, main, shop, body, note, keeper, join } = await store()
  const opening = await note('opening_stock', 1, { quantity: 10 })
  const [inside, outside] = [
    await keeper('wsm_modify_transfer_note_transactions'),
    await keeper('wsm_modify_transfer_note_transactions'),
  ]
  // Leads from the main warehouse to the shop. The same body serves for allowed and refused
  // attempts, so only the caller makes the difference.
  const transfer = body('transfer_note', 2, { quantity: 1 }, { target_id: shop.id })
  // Must come before anyone joins the main warehouse. Until then the right to the type is enough,
  // and `outside` can post; afterwards the same request is refused.
  const open = await made(outside.post(notes, transfer))

  await join(main, inside)
  const seller = await keeper()
  // The shop's member is added by a `superAdmin` who is not the owner, which shows that this key
  // is enough to manage members.
  const membership = await join(shop, seller, [], await keeper('superAdmin'))
  const sent = await made(inside.post(notes, transfer))
  // The first three fail because `outside` is no member of the main warehouse. The next three show
  // that `inside` can neither move its note to a warehouse where it does not work, nor post a type
  // without the right to it, nor turn an opening note into a transfer. Then follow members, which
  // need `superAdmin`, the reports, and a warehouse where `seller` does not work.
  const refused = [
    outside.post(notes, transfer),
    outside.put(`${notes}/${open.id}/state`, { value: 'pending' }),
    outside.delete(`${notes}/${open.id}`),
    inside.put(`${notes}/${sent.id}`, { warehouse_id: shop.id, target_id: main.id }),
    inside.post(notes, body('delivery_note', 2, { quantity: 1 })),
    inside.put(`${notes}/${opening.id}`, transfer),
    inside.post(`${wsm}/warehouses/${shop.id}/members`, { member_ids: [inside.id] }),
    inside.get(`${wsm}/warehouses/${shop.id}/members`),
    inside.delete(membership),
    inside.get(`${wsm}/reports/item-movement`),
    seller.get(`${wsm}/warehouses/${main.id}/items`),
  ]
  expect((await Promise.all(refused)).map(({ status }) => status)).toEqual(refused.map(() => 403))
  // Orders name a warehouse to whoever opens them. What lies there is told only to those who work with stock.
  const shipper = await here.member({ apps: ['ot'] })
  // The list with `all` is open to a member of another app, while the items in the warehouses are
  // not.
  const told = [await shipper.get(`${wsm}/warehouses?all=1`), await shipper.get(`${wsm}/warehouses/items`)]
  expect(told.map(({ status }) => status)).toEqual([200, 403])

  const seen = async (caller: Caller, path = notes) => (await caller.get(path)).body.data.map(({ id }: any) => id)
  // Newest comes first. `inside` sees the notes of its warehouse, and `seller` those that were
  // sent to the shop. `outside` still sees the note it made itself, although it may no longer
  // change it.
  expect([await seen(inside), await seen(seller), await seen(outside)]).toEqual([
    [sent.id, open.id, opening.id],
    [sent.id, open.id],
    [open.id],
  ])
  // `all=false` still asks for a picker's list, but keeps to the warehouses where the caller
  // works. Leaving `all` out would be a different question.
  expect(await seen(inside, `${wsm}/warehouses?all=false`)).toEqual([main.id])
  expect(await seen(inside, `${wsm}/warehouses?all=true`)).toEqual([main.id, shop.id])
  expect(await seen(owner, `${notes}?records_access_type=specific_member&member_ids[]=${inside.id}`)).toEqual([sent.id])
  expect(JSON.stringify((await seller.get('modules/common/resources/notifications')).body)).toContain(
    'Main has transferred',
  )
})

test('who may not see costs gets none, and erases neither them nor the place of the goods', async () => {
  const { here, owner, main, lamp, note, keeper, report } = await store()
  const section = await made(owner.post(`${wsm}/warehouses/${main.id}/sections`, { name: 'North' }))
  const { id } = await note('opening_stock', 1, {
    quantity: 4,
    custom_cost: 77.31,
    section_id: section.id,
    level: 'A,2',
  })
  const clerk = await keeper('wsm_modify_opening_stock_transactions', 'wsm_view_reports')

  const shown = (await clerk.get(`${notes}/${id}`)).body.data
  const history = await report(`item-history?warehouse_id=${main.id}&item_id=${lamp.id}`, clerk)
  // Neither the cost of one lamp nor that of the four may show: 4 × 77.31 = 309.24.
  expect(JSON.stringify([shown, history.reports, history.startBalance])).not.toMatch(/77\.31|309\.24/)
  expect(history.totals).toMatchObject([{ total_cost: 309.24 }])

  const line = { ...shown.items[0].transaction, id: lamp.id, quantity: 5 }
  // The clerk sends the line back as a form would, once without a cost and once with an invented
  // one. Neither may replace the stored cost, so the five lamps are worth 5 × 77.31 = 386.55.
  for (const custom_cost of [null, 1]) await made(clerk.put(`${notes}/${id}`, { items: [{ ...line, custom_cost }] }))
  expect(await trialBalance(here)).toMatchObject({ inventory: 386.55 })
  // The changed note did not name the place as the owner entered it, yet section and level must
  // still be there.
  expect((await owner.get(`${wsm}/warehouses/${main.id}/items`)).body.data).toMatchObject([
    { stock: 5, section: { name: 'North' }, level: 'A,2' },
  ])

  // The levels of one section mean nothing in another.
  const south = await made(owner.post(`${wsm}/warehouses/${main.id}/sections`, { name: 'South' }))
  const place = (body: object) => made(owner.put(`${wsm}/warehouses/${main.id}/items/${lamp.id}`, body))
  // Naming the section where the lamp already lies keeps its level; only a different section
  // clears it.
  expect(await place({ section_id: section.id })).toMatchObject({ level: 'A,2' })
  expect(await place({ section_id: south.id })).toMatchObject({ level: null })
})

test('a note is held, changed and deleted with its effect, and tells what has come back of it', async () => {
  const { here, owner, lamp, main, note, stocks } = await store()
  await note('opening_stock', 1, { quantity: 10, custom_cost: 5 })
  const delivery = await note('delivery_note', 2, { quantity: 4 })
  const path = `${notes}/${delivery.id}`

  // A pending delivery gives its 4 lamps back to the stock, which returns from 6 to 10, but marks
  // them as held.
  await made(owner.put(`${path}/state`, { value: 'pending' }))
  expect((await owner.get(`${wsm}/warehouses/${main.id}/items`)).body.data).toMatchObject([
    { stock: 10, holding_stock: 4 },
  ])
  // From pending, this delivery can be completed but not canceled.
  expect((await owner.put(`${path}/state`, { value: 'canceled' })).status).toBe(422)
  await made(owner.put(`${path}/state`, { value: 'completed' }))
  await made(owner.put(`${path}/items/${lamp.id}/qty`, { qty: 6 }))
  const refund = await note('refund_note', 3, { quantity: 2 }, { related_id: delivery.id })
  // After the change to 6 lamps, 2 have come back, at the average cost of 5 from the opening
  // stock. That leaves 10 − 6 + 2 = 6 in the main warehouse.
  expect((await owner.get(path)).body.data.items[0].transaction).toMatchObject({ bounced_quantity: 2, oct_avg_cost: 5 })
  expect(await stocks()).toEqual([6, 0])

  expect((await owner.delete(path)).status).toBe(422)
  // The order matters: the delivery cannot be deleted while the refund refers to it, as the 422
  // above shows. Without both, the 10 lamps at 5 are back, worth 50.
  for (const { id } of [refund, delivery]) await made(owner.delete(`${notes}/${id}`))
  expect([await stocks(), await trialBalance(here)]).toEqual([[10, 0], { inventory: 50, opening: -50 }])
  // The latest entry comes first, so this is the deletion of the delivery. It keeps the quantity
  // as last changed, 6, and not the 4 it was made with.
  expect((await owner.get('modules/common/core/audits')).body.data[0]).toMatchObject({
    event: 'deleted',
    old_values: { type: 'delivery_note', day: delivery.day, 'items.0': { name: 'Lamp', quantity: 6 } },
  })
  await expectSoundBooks(here)
})

test('a note counts on the day that its maker has picked, also in the last hour of a month', async () => {
  const { owner, body } = await store()
  const date = '2026-03-31T23:00:00.000+02:00'
  // The offset counts minutes with the sign of `getTimezoneOffset`, so −120 is two hours ahead of
  // UTC, the same as the `+02:00` in the date.
  const inCairo = { 'client-timezone-offest': '-120' }
  const note = await made(owner.post(notes, { ...body('opening_stock', 1, { quantity: 1 }), date }, inCairo))
  expect(note.day).toBe('2026-03-31')
  // Sends the date back in the form in which the server answered it. Saving a note unchanged must
  // not shift it to another day.
  expect((await made(owner.put(`${notes}/${note.id}`, { date: note.date }, inCairo))).day).toBe('2026-03-31')
})

test('a note that its document has made, or that is billed, cannot be changed by hand', async () => {
  const { here, owner, send, document, line, receive } = await purchasing()
  const billed = await receive(6, undefined, 10)
  // Ties the invoice to the received note, which is what makes that note count as billed.
  const ofNote = { reference_type: modelClass.wsmTransaction, reference_id: billed.id }
  await send('modules/pms/invoices', { ...document([line(6, 10)]), ...ofNote })
  const { warehouse_id } = billed
  const { id: item_id } = (await owner.get(`${notes}/${billed.id}`)).body.data.items[0]
  // Calls `moveStock` directly, as a document does, because the note has to be marked `automatic`.
  const automatic = await asOwner(here, context =>
    moveStock(context, { type: 'delivery_note', warehouse_id, automatic: true, lines: [{ item_id, quantity: 1 }] }),
  )
  // Taken before the attempts, so that the comparison at the end shows that the refused changes
  // left no trace in the books.
  const books = await trialBalance(here)

  for (const path of [billed, automatic].map(({ id }) => `${notes}/${id}`)) {
    // Covers the four ways to change a note: its content, its state, a single quantity and its
    // deletion. Each has to refuse on its own.
    const refused = await Promise.all([
      owner.put(path, { items: [{ id: item_id, quantity: 2 }] }),
      owner.put(`${path}/state`, { value: 'pending' }),
      owner.put(`${path}/items/${item_id}/qty`, { qty: 2 }),
      owner.delete(path),
    ])
    expect(refused.map(({ status }) => status)).toEqual([409, 409, 409, 409])
  }
  expect(await trialBalance(here)).toEqual(books)
})

test('a number finds the note of the branch whose warehouse is named', async () => {
  const { owner, main, note } = await store()
  const branch = await made(owner.post('modules/common/resources/branches', { name: 'Giza' }))
  const far = await made(owner.post(`${wsm}/warehouses`, { name: 'Far', branch_id: branch.id }))
  // Both are the first receiving note of their branch, so both have number 1.
  const both = [
    await note('receiving_note', 1, { quantity: 1 }),
    await note('receiving_note', 1, { quantity: 1 }, { warehouse_id: far.id }),
  ]
  // With `branched_id=true` the 1 in the path is the number within a branch and not the id of the
  // row. The warehouse tells which branch is meant.
  const found = async ({ id }: { id: number }) =>
    (await owner.get(`${notes}/1?branched_id=true&warehouse_id=${id}`)).body.data.id
  expect([await found(main), await found(far)]).toEqual(both.map(({ id }) => id))
})

test('a request needs the permission of its source, and is completed once, by a transfer', async () => {
  const { main, shop, lamp, note, keeper, join, stocks } = await store()
  await note('opening_stock', 1, { quantity: 5 })
  const [asking, serving] = [await keeper(), await keeper('wsm_modify_transfer_note_transactions')]
  const request = (quantity: number) => ({
    from_warehouse_id: main.id,
    to_warehouse_id: shop.id,
    items: [{ item_id: lamp.id, quantity }],
  })
  // `serving` joins without `request_items`, so its own request is refused, although it may make
  // transfers.
  await join(main, serving)
  expect((await serving.post(`${wsm}/requests`, request(1))).status).toBe(403)
  await join(main, asking, ['request_items'])
  // The path is given as an array because the key itself contains dots; as a plain string it would
  // be read as nested properties.
  expect((await asking.post(`${wsm}/requests`, request(0))).body.errors).toHaveProperty(['items.0.quantity'])

  // Asks for 8 lamps while only 5 are there. That is allowed for a request, and only completing it
  // fails.
  const path = `${wsm}/requests/${(await made(asking.post(`${wsm}/requests`, request(8)))).id}`
  const awaiting = await keeper()
  // `awaiting` works in neither warehouse, so to it the request is both made and served by others.
  const { is_of_others, is_served_by_others } = (await awaiting.get(path)).body.data
  expect([is_of_others, is_served_by_others, (await awaiting.put(path, request(1))).status]).toEqual([true, true, 403])
  expect((await serving.get(path)).body.data).toMatchObject({ is_of_others: false, is_served_by_others: false })
  // `asking` lacks the right to make transfers. `serving` has it, but 8 lamps cannot leave a stock
  // of 5.
  expect([(await asking.put(`${path}/complete`)).status, (await serving.put(`${path}/complete`)).status]).toEqual([
    403, 422,
  ])
  await made(asking.put(path, request(2)))
  // Both are sent at once, and either may win, so the statuses are sorted before comparing. One
  // transfer of 2 leaves 3 and 2; a second one would leave 1 and 4.
  const twice = await Promise.all([serving.put(`${path}/complete`), serving.put(`${path}/complete`)])
  expect(twice.map(({ status }) => status).sort()).toEqual([200, 409])
  expect([await stocks(), (await asking.put(path, request(1))).status]).toEqual([[3, 2], 409])
  // Without its transfer it is open again.
  const { transaction_id } = (await serving.get(path)).body.data
  await made(serving.delete(`${notes}/${transaction_id}`))
  expect((await serving.get(path)).body.data).toMatchObject({ status: 'pending', transaction_id: null })
  await made(serving.put(`${path}/complete`))
})

test('opening stock comes from a spreadsheet whole or not at all, and is found by its serial numbers', async () => {
  const { owner, main, lamp, stocks, report } = await store()
  // The headings fill row 1, so the first row given here is row 2 of the sheet. Errors are named
  // by that count.
  const send = async (...rows: (string | number | null)[][]) =>
    owner.post(`${notes}/import`, await upload([['Item', 'Quantity', 'Cost', 'Serial Numbers'], ...rows]))
  // Row 2 is correct and still adds no stock, because the rows after it fail: an unknown item, one
  // serial number for two lamps, and a quantity that is no number beside a negative cost.
  const wrong = await send(['L1', 1, 1, null], ['Nothing', 1, 1, null], ['Lamp', 2, 1, 'A'], ['L1', 'x', -1, null])
  expect([Object.keys(wrong.body.errors), await stocks()]).toEqual([
    ['row_3', 'row_4', 'row_5'],
    [0, 0],
  ])

  await made(send(['L1', 2, 12.5, 'SN-1, SN-2']))
  // The column names are those of the page in Arabic.
  const { name } = await made(owner.post(`${wsm}/warehouses/${main.id}/sections`, { name: 'Cellar' }))
  // Finds the lamp by its name in lower case, reads an Arabic-Indic digit as 3, and has no column
  // for the cost.
  const inArabic = await upload([
    ['الصنف', 'الكمية', 'قسم المخزن'],
    ['lamp', '٣', name],
  ])
  await made(owner.post(`${notes}/import`, inArabic))
  const [line] = (await owner.get(`${notes}?type=opening_stock`)).body.data[0].items
  expect(line.transaction).toMatchObject({ quantity: 3, section: { name } })
  const items = `${wsm}/warehouses/${main.id}/items`
  // The value of the whole stock: 2 × 12.5 from the first sheet, and 3 × 9 from the second, which
  // falls back on the cost of the item. 25 + 27 = 52.
  expect((await report('warehouse-avg-costs')).data).toMatchObject([{ avg_cost: 52 }])
  expect((await owner.get(`${items}/serials?item_id=${lamp.id}`)).body.data).toEqual(['SN-1', 'SN-2'])
  // Part of a serial number is enough, in either case. The stock is the full 5, but only the
  // matching serial number is listed.
  expect((await owner.get(`${items}?search_by=serial_number&search=n-2`)).body.data).toMatchObject([
    { stock: 5, serial_numbers: [{ serial_number: 'SN-2', warehouse: { name: 'Main' } }] },
  ])
  expect((await report('serial-history?serial_number=SN-2')).reports.data).toMatchObject([{ item_code: 'L1' }])
  expect(await download(owner, `${items}/export?from=0&to=1&columns[]=code&columns[]=stock`)).toEqual([
    ['Code', 'Stock'],
    ['L1', 5],
  ])
})

test('the reports tell one story, and the books tell the same', async () => {
  const { here, owner, main, shop, lamp, note, report } = await store()
  await note('opening_stock', 1, { quantity: 10, custom_cost: 100 })
  const twoLines = [4, 2].map(quantity => ({ id: lamp.id, quantity }))
  // One note with two lines for the same lamp. The history shows them as separate movements, the
  // totals as 6 together.
  await note('delivery_note', 10, {}, { items: twoLines })
  // Posted after the delivery but dated before it, so the costs have to be worked out again. 10 ×
  // 100 + 20 × 115 = 3300 for 30 lamps makes 110 each, and the 6 delivered ones then cost 660.
  await note('receiving_note', 5, { quantity: 20, custom_cost: 115 })
  await note('transfer_note', 12, { quantity: 5 }, { target_id: shop.id })
  await note('transfer_note', 13, { quantity: 1 }, { warehouse_id: shop.id, target_id: main.id })
  await note('return_note', 25, { quantity: 3 })

  const shelf = `warehouse_id=${main.id}&item_id=${lamp.id}`
  const period = 'date_range[]=2026-03-04&date_range[]=2026-03-20'
  const history = await report(`item-history?${shelf}&${period}`)
  expect(history.reports.data.map((row: any) => [row.stock_after, row.avg_cost, row.cost_after])).toEqual([
    [30, 110, 3300],
    [26, 110, 2860],
    [24, 110, 2640],
    [19, 110, 2090],
    [20, 110, 2200],
  ])
  // What was there before the period starts on 4 March: only the opening stock of 1 March.
  expect(history.openingBalance).toEqual({ stock_after: 10, total_cost: 1000, cost: 100 })
  const byType = (totals: any[]) =>
    Object.fromEntries(totals.map(row => [row.transaction_type, [row.quantity, row.total_cost]]))
  // Transfers count as the balance of both directions: 5 lamps left and 1 came back, so 4 at 110
  // make 440. The shop reports the same 4 from its side.
  const moved = { receiving_note: [20, 2300], delivery_note: [6, 660], transfer_note: [4, 440] }
  expect(byType(history.totals)).toEqual(moved)
  expect(byType((await report(`warehouse-items-history?${shelf}&${period}`)).transactions)).toEqual(moved)
  expect(byType((await report(`warehouse-transactions-history?warehouse_id=${shop.id}`)).transactions)).toEqual({
    transfer_note: [4, 440],
  })
  // Without a period, the first page holds the opening stock and the receipt, so the second starts
  // from 10 + 20 = 30 lamps.
  expect((await report(`item-history?${shelf}&per_page=2&page=2`)).startBalance).toEqual({
    quantity: 30,
    total_cost: 3300,
  })
  // One row of headings and seven movements, the two lines of the delivery counted apart.
  expect(await download(owner, `${wsm}/reports/item-history?${shelf}&should_export=true`)).toHaveLength(8)

  const mapped = async (query = '') =>
    (await report(`item-stock-map?${query}`)).warehouses.map((one: any) => one.items[0].stock)
  // Today the main warehouse has 17 lamps. At the end of the period it had 20, because the 3
  // returned on 25 March were still there.
  expect([await mapped(), await mapped(period)]).toEqual([
    [17, 4],
    [20, 4],
  ])
  // `avg_cost` is the value of the stock, 4 × 110 = 440 and 17 × 110 = 1870, while `total_price`
  // uses the selling price, 4 × 20 = 80. Sorted upwards, the shop comes first.
  expect((await report('item-avg-costs?sort_by=total_price&sort_desc=asc')).data).toMatchObject([
    { warehouse_name: 'Shop', total_stock: 4, item_avg_cost: 110, avg_cost: 440, total_price: 80 },
    { warehouse_name: 'Main', avg_cost: 1870 },
  ])
  expect(await trialBalance(here)).toMatchObject({ inventory: 440 + 1870, costOfGoods: 660 })
  expect(await report('delivery-transaction-details')).toMatchObject({
    reports: { data: [{ quantity: 6, total_cost: 660 }] },
    totals: { quantity: 6, total_cost: 660 },
  })
  // Newest first. Each transfer appears twice, as it leaves one warehouse and as it enters the
  // other.
  expect((await report('item-movement?transaction_type=transfer_note')).data.map((row: any) => row.quantity)).toEqual([
    -1, 1, -5, 5,
  ])

  const counted = async (path: string) => (await report(path)).total
  // Whole days since the last movement, the return of 25 March. The limits below keep clear of the
  // exact day, so the hour of the run does not matter. The shop's last movement is older still, so
  // the 0 shows that the lamp is judged as a whole and not by warehouse.
  const idle = Math.floor((Date.now() - march(25).getTime()) / 86_400_000)
  expect([
    await counted(`slow-item-movement?days=${idle - 1}`),
    await counted(`slow-item-movement?days=${idle + 2}`),
  ]).toEqual([1, 0])
  // Both warehouses together hold 17 + 4 = 21 lamps. Reaching the minimum already raises the
  // alert; staying one above it does not.
  for (const [minimum_amount, alerts] of [
    [20, 0],
    [21, 1],
  ]) {
    await made(owner.put(`modules/common/resources/items/${lamp.id}`, { minimum_alert: true, minimum_amount }))
    expect(await counted('item-minimum-alert')).toBe(alerts)
  }
})
