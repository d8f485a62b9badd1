/*
 * Runs the stock functions against companies in a database and compares levels, lots, movement
 * history and ledger balances with amounts worked out by hand. Each test begins with its own
 * company from `store`, enters notes through `moveStock` or `moveWhatIsOpen`, and then reads the
 * results back with SQL or `trialBalance`. The order in which notes are entered often differs from
 * their dates on purpose, because a note with an earlier date has to change the value of later
 * ones. Sources registered with `defineStockSource` stay in one map per process, so the tests give
 * their documents different type names.
 */
import { eq, sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import {
  cancelStock,
  defineStockSource,
  movedForEach,
  moveStock,
  moveWhatIsOpen,
  onRevalued,
  setReceiptCosts,
  revalue,
  stockLevels,
  stockLots,
  type StockLine,
  type StockMove,
  type StockSource,
} from '.'
import { workingBranch } from '../../core/branch-numbers'
import { asOwner } from '../../core/callers'
import type { Context } from '../../core/context'
import type { Refusal } from '../../core/refusal'
import { fixedRandom } from '../../core/seeding'
import { expectSoundBooks, rowsOf, trialBalance } from '../../testing/books'
import { company } from '../../testing/suite'
import { items } from '../items/tables'
import { warehouses } from './tables'

/**
 * Months count from zero here, so `march(10)` is 2026-03-10. Ten o'clock UTC is still the same
 * calendar day from UTC-10 to UTC+13, which matters because refusals are compared by their printed
 * day.
 */
const march = (day: number) => new Date(Date.UTC(2026, 2, day, 10))

/** A company with one item and two warehouses. */
const store = async () => {
  const here = await company()
  const run = <T>(work: (context: Context) => Promise<T>) => asOwner(here, work)
  const { item_id, main, shop } = await run(async context => {
    const branch_id = await workingBranch(context)
    // The cost of 9 is what opening stock is worth when a test gives no cost: 10 units appear as
    // 90 in the levels below.
    const [item] = await context.db.insert(items).values({ name: 'Lamp', cost: 9 }).returning()
    // Only index 0 gets `is_primary`, so Main is the primary warehouse and Shop is not. One of the
    // refusals below depends on that.
    const made = await context.db
      .insert(warehouses)
      .values(['Main', 'Shop'].map((name, index) => ({ name, branch_id, display_id: index + 1, is_primary: !index })))
      .returning()
    return { item_id: item.id, main: made[0].id, shop: made[1].id }
  })
  // `more` is spread last and can replace any default, including `lines` and `warehouse_id`. A
  // test with several rows therefore passes its own `lines`, and whatever it gave as `line` is
  // dropped.
  const note = (
    type: StockMove['type'],
    day: number,
    line: Omit<StockLine, 'item_id'>,
    more: Partial<StockMove> = {},
  ) =>
    run(context =>
      moveStock(context, { type, warehouse_id: main, date: march(day), lines: [{ item_id, ...line }], ...more }),
    )
  const rows = (query: ReturnType<typeof sql>) => run(context => rowsOf(context, query))
  // Each row becomes a bare array in the order of the selected columns: stock, value, held stock.
  // Reordering the select would break the expectations, and a warehouse that has a row adds one
  // more array.
  const levels = async () =>
    (await rows(sql`select stock, value, holding_stock from ${stockLevels()} levels order by warehouse_id`)).map(
      Object.values,
    )
  return { here, run, item_id, main, shop, note, rows, levels }
}

/**
 * Turns a refusal into text that `toContain` can search. Work that succeeds yields 'accepted', so
 * an expected refusal that does not happen fails the comparison. `JSON.stringify` escapes quotes,
 * which is why an expected text below has a backslash before its quote.
 */
const refused = (work: Promise<unknown>) =>
  work.then(
    () => 'accepted',
    (refusal: Refusal) => JSON.stringify(refusal.errors ?? refusal.text),
  )

test('a back-dated, recosted or canceled receipt revalues what has left since, and what came back of it', async () => {
  const { here, run, note, item_id, levels, rows } = await store()
  await note('opening_stock', 1, { quantity: 10, cost: 100 })
  const delivery = await note('delivery_note', 10, { quantity: 6 })
  await note('receiving_note', 11, { quantity: 1, cost: 500 })
  await note('refund_note', 12, { quantity: 2 }, { related_id: delivery.id })
  // Six units leave at 100 and two of them come back at 100: 1000 - 600 + 500 + 200 = 1100 in
  // stock, and 600 - 200 = 400 as cost. The receipt at 500 is dated after the delivery and must
  // not touch its value.
  expect(await trialBalance(here)).toMatchObject({ inventory: 1100, costOfGoods: 400 })

  // Entered last but dated before the delivery, this makes the average (1000 + 2300) / 30 = 110.
  // The delivery becomes 660 and its return 220, so the cost is 440 and the stock 3300 - 660 + 500
  // + 220 = 3360.
  const late = await note('receiving_note', 5, { quantity: 20, cost: 115 })
  expect(await trialBalance(here)).toMatchObject({ inventory: 3360, costOfGoods: 440, purchases: -2800 })
  // At 130 the average is 3600 / 30 = 120, and the cost of the four units that stayed away becomes
  // 480.
  await run(context => setReceiptCosts(context, late.id, new Map([[item_id, 130]])))
  expect(await trialBalance(here)).toMatchObject({ inventory: 3620, costOfGoods: 480 })
  // Without a map of costs the receipt falls back to its own 115, so the value is 3360 again.
  await run(context => setReceiptCosts(context, late.id))
  expect(await levels()).toEqual([[27, 3360, 0]])

  await run(context => cancelStock(context, late.id))
  expect(await trialBalance(here)).toEqual({ inventory: 1100, costOfGoods: 400, purchases: -500, opening: -1000 })
  // Seven units worth 1100 are left, and 1100 / 7 is stored with four decimals.
  expect(await rows(sql`select avg_cost from items`)).toEqual([{ avg_cost: 157.1429 }])
})

test('what has left once stays what has left, also when an older receipt is entered later', async () => {
  const { note, rows } = await store()
  const lots = async () =>
    (await rows(sql`select expires_at::text, stock from ${stockLots()} lots order by 1`)).map(Object.values)
  await note('receiving_note', 5, { quantity: 5, expires_at: '2026-12-31' })
  const dated = await note('delivery_note', 10, { quantity: 3 })
  await note('refund_note', 12, { quantity: 3 }, { related_id: dated.id })
  // This lot expires first and is dated before the delivery, yet the delivery must keep the
  // December units it took. Choosing again would take three from June while the return still
  // brings back December, leaving 2 and 8 instead of 5 and 5.
  await note('receiving_note', 1, { quantity: 5, expires_at: '2026-06-30' })
  expect(await lots()).toEqual([
    ['2026-06-30', 5],
    ['2026-12-31', 5],
  ])

  // An earlier sale is canceled. A later one on two rows has taken both dates, and keeps them.
  const sold = await store()
  for (const month of ['06', '07'])
    await sold.note('receiving_note', 1, { quantity: 10, expires_at: `2026-${month}-30` })
  const earlier = await sold.note('delivery_note', 2, { quantity: 5 })
  const lines = [5, 5].map(quantity => ({ item_id: sold.item_id, quantity }))
  // The quantity of 0 is never used, because `lines` replaces the default row. With five of June
  // already gone, the two rows take the other five of June and five of July.
  await sold.note('delivery_note', 3, { quantity: 0 }, { lines })
  // Canceling frees five of June. If the later sale were picked anew, it would take all ten of
  // June and leave ten of July.
  await sold.run(context => cancelStock(context, earlier.id))
  expect(
    (await sold.rows(sql`select expires_at::text, stock from ${stockLots()} lots order by 1`)).map(Object.values),
  ).toEqual([
    ['2026-06-30', 5],
    ['2026-07-30', 5],
  ])

  const other = await store()
  await other.note('receiving_note', 5, { quantity: 1, serial_numbers: ['B'] })
  const numbered = await other.note('delivery_note', 10, { quantity: 1 })
  await other.note('refund_note', 12, { quantity: 1 }, { related_id: numbered.id })
  // If the delivery now switched to A, its return would bring back B, a piece that had never left.
  await other.note('receiving_note', 1, { quantity: 1, serial_numbers: ['A'] })
  expect((await other.levels())[0][0]).toBe(2)
})

test('the last unit takes what is left of the value, and the average outlives the stock', async () => {
  const { note, rows, levels } = await store()
  await note('opening_stock', 1, { quantity: 3, cost: 3.3333 })
  for (const day of [2, 3, 4]) await note('delivery_note', day, { quantity: 1 })
  await note('refund_note', 5, { quantity: 1 })
  const values = await rows(sql`select value from stock_movements order by id`)
  // Three units at 3.3333 are worth 10 after rounding. The first takes 10 / 3 = 3.33, the second
  // half of the remaining 6.67, rounded to 3.34, and the last takes the 3.33 that is left, so no
  // cent stays behind on an empty stock. The return names no delivery and still finds an average
  // of 3.33.
  expect(values.map(({ value }) => value)).toEqual([10, -3.33, -3.34, -3.33, 3.33])
  expect(await levels()).toEqual([[1, 3.33, 0]])
})

test('what would leave too little on any day, or take what is held, is refused and changes nothing', async () => {
  const { run, note, shop, main, levels } = await store()
  const opening = await note('opening_stock', 1, { quantity: 10 })
  const delivery = await note('delivery_note', 10, { quantity: 8 })
  await note('receiving_note', 20, { quantity: 5 })
  await note('refund_note', 21, { quantity: 3 }, { related_id: delivery.id })
  // The stock runs 10, 2, 7 and 10 over the days. This pending note removes nothing but holds nine
  // of the last ten, so one unit remains free for the cases that follow.
  await note('delivery_note', 22, { quantity: 9 }, { state: 'pending' })

  // The first three cases look harmless on their own day and fail on a later one or on the tenth:
  // three units on day 5 leave 7 where 8 are needed. The returns fail because 3 of the 8 delivered
  // are back already, so neither 6 more can return nor can the delivery shrink to 2.
  const cases: [() => Promise<unknown>, string][] = [
    [() => note('delivery_note', 5, { quantity: 3 }), 'Lamp\\" in Main on 2026/03/10: 7 in stock, 8 needed'],
    [() => run(context => cancelStock(context, opening.id)), 'on 2026/03/10'],
    [() => note('opening_stock', 11, { quantity: 10 }, { id: opening.id }), 'on 2026/03/10'],
    [() => note('delivery_note', 23, { quantity: 2 }), 'would hold 9'],
    [() => note('transfer_note', 23, { quantity: 2 }, { target_id: shop, state: 'pending' }), 'would hold 11'],
    [() => note('transfer_note', 23, { quantity: 1 }, { target_id: main }), 'another warehouse'],
    [() => note('refund_note', 23, { quantity: 6 }, { related_id: delivery.id }), 'would come back'],
    [() => note('delivery_note', 10, { quantity: 2 }, { id: delivery.id }), 'would come back'],
    [() => run(context => cancelStock(context, delivery.id)), 'have come back by note'],
    [() => note('receiving_note', 23, { quantity: 1 }, { warehouse_id: shop }), 'primary warehouse'],
    [() => note('receiving_note', 23, { quantity: 0.0001 }), 'items.0.quantity'],
  ]
  for (const [work, reason] of cases) expect(await refused(work())).toContain(reason)
  // Unchanged from before the cases: ten units at 9, nine of them held.
  expect(await levels()).toEqual([[10, 90, 9]])
})

test('the earliest date leaves first, unnumbered units before numbered ones, and a transfer keeps both', async () => {
  const { note, shop, rows } = await store()
  await note('receiving_note', 1, { quantity: 2, expires_at: '2027-06-01' })
  await note('receiving_note', 1, { quantity: 3, expires_at: '2027-01-01', serial_numbers: ['C', 'A', 'B'] })
  await note('receiving_note', 2, { quantity: 1, expires_at: '2027-01-01' })
  // Three units leave the four dated January: first the one without a number, then two numbered
  // ones, A among them. Main keeps one of January, so the pending delivery of two holds that one
  // and one of June.
  await note('transfer_note', 3, { quantity: 3 }, { target_id: shop })
  await note('delivery_note', 4, { quantity: 2 }, { state: 'pending' })
  expect(
    (
      await rows(sql`select expires_at::text, stock, holding_stock from ${stockLots()} lots order by warehouse_id, 1`)
    ).map(Object.values),
  ).toEqual([
    ['2027-01-01', 1, 1],
    ['2027-06-01', 2, 1],
    ['2027-01-01', 3, 0],
  ])

  expect(await refused(note('delivery_note', 5, { quantity: 1, serial_numbers: ['A'] }))).toContain('is not in Main')
  // A has only moved to the shop. A number may be in stock once across warehouses, so it can be
  // received again only after the shop has delivered it.
  expect(await refused(note('receiving_note', 5, { quantity: 1, serial_numbers: ['A'] }))).toContain('already in stock')
  expect(await refused(note('receiving_note', 5, { quantity: 2, serial_numbers: ['D'] }))).toContain(
    'items.0.serial_numbers',
  )
  await note('delivery_note', 5, { quantity: 1, serial_numbers: ['A'] }, { warehouse_id: shop })
  await note('receiving_note', 6, { quantity: 1, serial_numbers: ['A'] })
})

test('notes move no more than their document has, and its automatic one moves the rest', async () => {
  const { run, note, item_id, main, levels } = await store()
  const [order, invoice] = [1, 2].map(id => ({ type: 'Test\\Sale', id }))
  // The loader hands out this same object each time, so changing `sale.lines` later acts like
  // editing the document. `along` makes notes of the order count for the invoice too.
  const sale: StockSource = {
    moves: 'delivery_note',
    party_id: null,
    lines: [{ item_id, quantity: 5 }],
    along: [order],
  }
  defineStockSource(order.type, async () => sale)
  const deliver = () => run(context => moveWhatIsOpen(context, invoice, { warehouse_id: main, date: march(3) }))
  await note('opening_stock', 1, { quantity: 10 })
  await note('delivery_note', 2, { quantity: 2 }, { reference: order })
  // Five sold less two delivered for the order leaves three for the invoice.
  expect(await refused(note('delivery_note', 2, { quantity: 4 }, { reference: invoice }))).toContain('Only 3')
  expect(await refused(note('receiving_note', 2, { quantity: 1 }, { reference: invoice }))).toContain('reference_id')

  const first = await deliver()
  expect(await levels()).toEqual([[5, 45, 0]])
  // The first group counts the notes of both documents, 3 + 2 = 5, the second only those of the
  // order, and an empty group gets an empty map.
  const moved = await run(context => movedForEach(context, [[invoice, order], [order], []]))
  expect(moved.map(items => items.get(item_id))).toEqual([5, 2, undefined])
  // The automatic note is adjusted rather than joined by a second one: it grows from 3 to 4. At a
  // quantity of 2 the order's own note covers everything, and the automatic one gives its goods
  // back.
  sale.lines[0].quantity = 6
  expect((await deliver())?.id).toBe(first?.id)
  expect(await levels()).toEqual([[4, 36, 0]])
  sale.lines[0].quantity = 2
  await deliver()
  expect(await levels()).toEqual([[8, 72, 0]])
})

test('a pending automatic note holds the goods until it is completed, and lets them go again', async () => {
  const { run, note, item_id, main, levels } = await store()
  await note('opening_stock', 1, { quantity: 3 })
  const lines = [{ item_id, quantity: 3 }]
  const order = { type: 'Test\\Cart', id: 1 }
  let isCanceled = false
  defineStockSource(order.type, async () =>
    isCanceled ? undefined : { moves: 'delivery_note', party_id: null, lines },
  )
  const take = (state: StockMove['state'], id = 1) =>
    run(context => moveWhatIsOpen(context, { ...order, id }, { warehouse_id: main, date: march(3), state }))

  await take('pending')
  // Another document of the same type asks for the same three units, and 3 + 3 exceeds the stock.
  expect(await refused(take('pending', 2))).toContain('would hold 6')
  expect(await levels()).toEqual([[3, 27, 3]])
  await take('completed')
  expect(await levels()).toEqual([[0, 0, 0]])
  // From here the loader returns undefined, which means that the document allows no notes. Calling
  // again then undoes the completed note although a state is passed.
  isCanceled = true
  await take('pending')
  expect(await levels()).toEqual([[3, 27, 0]])
})

test('goods are worth what they were made of, to the cent, also when a material turns out to have cost more', async () => {
  const { here, run, main } = await store()
  const [top, leg, desk] = await run(async ({ db }) =>
    (
      await db
        .insert(items)
        .values(['Top', 'Leg', 'Desk'].map(name => ({ name })))
        .returning()
    ).map(({ id }) => id),
  )
  const [materials, goods] = ['Materials', 'Goods'].map(name => ({ type: `Test\\${name}`, id: 1 }))
  const overheads = 140.63
  const worthOf = async (context: Context, note: number) => {
    const [{ value }] = await rowsOf(
      context,
      sql`select sum(value) as value from stock_transaction_items where transaction_id = ${note}`,
    )
    return Number(value) + overheads
  }
  // The source of the goods reads this variable whenever it is loaded, so it has to be set from
  // the materials before the desks are received.
  let worth = 0
  const used = [
    { item_id: top, quantity: 3 },
    { item_id: leg, quantity: 12 },
  ]
  defineStockSource(materials.type, async () => ({ moves: 'delivery_note', party_id: null, lines: used }))
  defineStockSource(goods.type, async () => ({
    moves: 'receiving_note',
    party_id: null,
    lines: [{ item_id: desk, quantity: 3, worth }],
  }))
  const add = (type: StockMove['type'], day: number, lines: StockLine[]) =>
    run(context => moveStock(context, { type, warehouse_id: main, date: march(day), lines }))
  const process = (document: typeof goods, day: number) =>
    run(context => moveWhatIsOpen(context, document, { warehouse_id: main, date: march(day), against: 'accrued' }))

  await add('opening_stock', 1, [{ item_id: top, quantity: 10, cost: 400 }])
  const legs = await add('opening_stock', 1, [{ item_id: leg, quantity: 30, worth: 1001 }])
  const run1 = await process(materials, 2)
  // Three tops cost 1200 and twelve of the thirty legs 1001 * 12 / 30 = 400.40. Rounding the legs
  // to a unit cost first would lose cents.
  expect(await trialBalance(here)).toMatchObject({ accrued: 1600.4, inventory: 3400.6 })
  worth = await run(context => worthOf(context, run1!.id))
  const made = await process(goods, 3)
  await add('delivery_note', 4, [{ item_id: desk, quantity: 1 }])
  // The desks are worth 1600.40 + 140.63 = 1741.03, so the overheads are all that stays on the
  // accrued account. One desk of three costs 580.34.
  expect(await trialBalance(here)).toMatchObject({ accrued: -overheads, costOfGoods: 580.34 })

  // Carries a new value of the materials on to the desks made of them. It must be registered
  // before the costs change, and it skips notes of other documents.
  onRevalued(async (context, notes) => {
    for (const { id, reference_type } of notes)
      if (reference_type === materials.type)
        await revalue(context, [{ note: made!.id, item_id: desk, worth: await worthOf(context, id) }])
  })
  // Costs are given per unit, so 1031 / 30 makes the legs worth 1031. Twelve of them now cost
  // 412.40, the desks 1753.03 and the one sold 584.34.
  await run(context => setReceiptCosts(context, legs.id, new Map([[leg, 1031 / 30]])))
  expect(await trialBalance(here)).toMatchObject({ accrued: -overheads, costOfGoods: 584.34 })
  await expectSoundBooks(here)
})

test('after entries in any order, working all of it out anew changes nothing', async () => {
  const { here, run, note, main, shop, rows } = await store()
  // A fixed seed repeats the same sequence on every run, so a failure can be reproduced.
  const random = fixedRandom(7)
  const upTo = (most: number) => 1 + Math.floor(random() * most)
  const first = await note('opening_stock', 1, { quantity: 5, cost: 7.77 })
  const made = [first]
  for (let turn = 0; turn < 80; turn++) {
    const old = made[upTo(made.length) - 1]
    const line = { quantity: upTo(4000) / 1000, cost: upTo(9999) / 100 }
    const choices = [
      () => note('receiving_note', upTo(27) + 1, line),
      () => note('delivery_note', upTo(27) + 1, line, { warehouse_id: random() < 0.5 ? main : shop }),
      () => note('transfer_note', upTo(27) + 1, line, { target_id: shop }),
      () => note('refund_note', 28, { quantity: 0.3 }, { related_id: old.type === 'delivery_note' ? old.id : null }),
      () => note(old.type, upTo(27) + 1, line, { id: old.id }),
      () => run(context => cancelStock(context, old.id)),
    ]
    // The opening note gets only the first four choices and is never edited or canceled in the
    // loop. It stays the one note on day 1, since the others fall on days 2 to 28, and can later
    // trigger a recalculation from the start.
    const choice = upTo(old === first ? 4 : 6) - 1
    // Many random entries are rightly refused, for example for lack of stock. Only a status below
    // 500 passes, so a crash still fails the test. Edits are not added to `made`, because their
    // note is in it already.
    await choices[choice]().then(
      done => choice < 4 && made.push(done),
      (refusal: Refusal) => expect(refusal.status).toBeLessThan(500),
    )
  }
  const history = () => rows(sql`select transaction_id, warehouse_id, quantity, value from stock_movements order by id`)
  const [before, balances] = [await history(), await trialBalance(here)]
  // Guards against a run in which nearly everything was refused and the comparison would prove
  // little.
  expect(before.length).toBeGreaterThan(30)
  await expectSoundBooks(here)
  // Saving the first note unchanged makes everything after it be valued again. The cost is left
  // out, and the equal history shows that the earlier 7.77 is kept.
  await note('opening_stock', 1, { quantity: 5 }, { id: first.id })
  expect([await history(), await trialBalance(here)]).toEqual([before, balances])
})

test('goods come back as they left: by their deliveries, at their value, with their dates and numbers', async () => {
  const { run, note, item_id, levels, rows } = await store()
  const [sale, bounce] = ['Sold', 'Bounced'].map(name => ({ type: `Test\\${name}`, id: 1 }))
  const lines = [{ item_id, quantity: 12 }]
  defineStockSource(sale.type, async () => ({ moves: 'delivery_note', party_id: null, lines }))
  defineStockSource(bounce.type, async () => ({
    moves: 'refund_note',
    party_id: null,
    lines,
    undoes: { lines, by: [sale] },
  }))
  // Passing `by` replaces the default reference altogether, so a return by `related_id` belongs to
  // a delivery and to no document.
  const giveBack = (quantity: number, more: Partial<StockLine> = {}, by: Partial<StockMove> = { reference: bounce }) =>
    note('refund_note', 9, { quantity, ...more }, by)
  const lotsBack = (id: number) =>
    rows(sql`select expires_at::text as day, quantity, serial_numbers as serials, value from stock_movements
      where transaction_id = ${id} order by id`)

  await note('receiving_note', 1, { quantity: 5, cost: 10, expires_at: '2027-01-05' })
  await note('receiving_note', 1, { quantity: 2, cost: 10, expires_at: '2027-12-31', serial_numbers: ['A', 'B'] })
  expect(await refused(giveBack(1))).toContain('than the customer has received')
  const first = await note('delivery_note', 2, { quantity: 7 }, { reference: sale })
  await note('receiving_note', 3, { quantity: 5, cost: 20 })
  await note('delivery_note', 4, { quantity: 5 }, { reference: sale })

  const named = await giveBack(1, { serial_numbers: ['B'] }, { related_id: first.id })
  expect(await lotsBack(named.id)).toEqual([{ day: '2027-12-31', quantity: 1, serials: ['B'], value: 10 }])
  // Six units of this delivery are still out, five without a number and A. Taking 5.5 would split
  // A, which is refused even though the total would suffice.
  expect(await refused(giveBack(5.5, {}, { related_id: first.id }))).toContain('than the customer has received')
  const rest = await giveBack(11)
  // The latest delivery comes back first, at 20 a piece, and then the older one at 10. The
  // numbered piece gets a row of its own.
  expect(await lotsBack(rest.id)).toEqual([
    { day: null, quantity: 5, serials: [], value: 100 },
    { day: '2027-01-05', quantity: 5, serials: [], value: 50 },
    { day: '2027-12-31', quantity: 1, serials: ['A'], value: 10 },
  ])
  expect(await levels()).toEqual([[12, 170, 0]])

  // Neither the note nor the document can bring the same goods back twice, and no delivery shrinks below its returns.
  expect(await refused(giveBack(1))).toContain('than the customer has received')
  expect(await refused(giveBack(1, {}, { related_id: first.id }))).toContain('than the customer has received')
  expect(await refused(run(context => cancelStock(context, first.id)))).toContain('have come back by note')
  expect(await refused(note('delivery_note', 2, { quantity: 6 }, { id: first.id }))).toContain('would come back')
  await run(context => cancelStock(context, rest.id))
  // The document still has 12 open, as the note for B does not name it, but only 11 are with the
  // customer. The automatic note settles for those 11 instead of being refused.
  const automatic = await run(context => moveWhatIsOpen(context, bounce, { warehouse_id: first.warehouse_id }))
  expect((await lotsBack(automatic!.id)).map(({ quantity }) => quantity)).toEqual([5, 5, 1])
})

test('a note of a warehouse that was closed since can be saved, but moves no more than before', async () => {
  const { run, note, main } = await store()
  const opening = await note('opening_stock', 1, { quantity: 5 })
  await run(({ db }) => db.update(warehouses).set({ active: false }).where(eq(warehouses.id, main)))
  // The quantity stays at 5, so a new cost and a remark are accepted although the warehouse is
  // closed. One unit more is not.
  await note('opening_stock', 1, { quantity: 5, cost: 11 }, { id: opening.id, notes: 'Corrected' })
  expect(await refused(note('opening_stock', 1, { quantity: 6 }, { id: opening.id }))).toContain('is not active')
})
