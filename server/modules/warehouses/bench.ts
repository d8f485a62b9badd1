/*
 * Measures the warehouse endpoints on a large stock history. SQL fills the tables first, because
 * posting so many notes one by one would take far too long; then notes are posted through the
 * endpoint and timed, and at last pages, a search and reports are read. The steps build on each
 * other: the back-dated receipt needs the deliveries posted before it. Reports are held against
 * plain SQL queries for similar figures, the other steps against fixed limits.
 */
import { sql, type SQL } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'

const notes = 'modules/wsm/transactions'
/**
 * The series starts at 0, so there is one item more than this: I0 to I2000. The lines of the
 * filled notes begin at the second item, and note n takes the ten from n % 200 * 10 + 1 on. Note
 * 203, for example, takes I31 to I40.
 */
const itemCount = 2000

export default defineBench(async ({ owner, fill, figure }) => {
  const warehouses: number[] = []
  for (const name of ['North', 'South'])
    warehouses.push((await owner.post('modules/wsm/warehouses', { name })).body.data.id)
  // The notes filled in below go in blocks of 200, and each block touches I1 to I2000 once. Notes
  // 0 to 199 bring 10 of each item to north, 200 to 399 to south; 400 to 599 take 4 of each from
  // north, 600 to 799 from south, and so on. In the end an item has 63 receipts and 62 deliveries
  // in each warehouse, which leaves 63 * 10 - 62 * 4 = 382, enough for the deliveries measured
  // later.
  const [north, south] = warehouses

  // 50,000 notes with 10 lines each, over 1,000 days. In each warehouse every item first comes in, and then a part of
  // it leaves.
  await fill(
    sql`insert into items (name, code, cost, avg_cost, minimum_alert, minimum_amount)
      select 'Item ' || n, 'I' || n, 10, 10, n % 10 = 0, 2000 from generate_series(0, ${itemCount}) n`,
    sql`insert into stock_transactions (branch_id, display_id, type, state, date, day, warehouse_id)
      select (select min(id) from branches), 1000000 + n,
        case when n / 400 % 2 = 0 then 'receiving_note' else 'delivery_note' end, 'completed',
        now() - (1001 - n / 50) * interval '1 day', current_date - (1001 - n / 50),
        case when n / 200 % 2 = 0 then ${north}::int else ${south}::int end
      from generate_series(0, 49999) n`,
    sql`insert into stock_transaction_items (transaction_id, item_id, quantity, price, cost, value)
      select id, (select min(id) from items) + 1 + display_id % 200 * 10 + line, quantity, 20, 10, quantity * 10
      from stock_transactions, generate_series(0, 9) line,
        lateral (select case when type = 'receiving_note' then 10 else 4 end as quantity) moved order by id, line`,
    sql`insert into stock_movements (transaction_id, item_id, warehouse_id, day, quantity, value)
      select note.id, item_id, warehouse_id, day, sign * quantity, sign * value
      from stock_transaction_items line join stock_transactions note on note.id = transaction_id,
        lateral (select case when type = 'receiving_note' then 1 else -1 end as sign) way order by line.id`,
    sql`insert into warehouse_items (warehouse_id, item_id) select distinct warehouse_id, item_id from stock_movements`,
  )
  // I0 is in none of the filled notes, so its whole history comes from the notes posted below.
  const [{ id: busy }] = (await owner.get('modules/common/resources/items/bulk?codes[]=I0')).body.data
  const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000)
  const note = (type: string, items: object[], date?: Date) =>
    owner.post(notes, { type, warehouse_id: north, items, date })

  // The lines are 7 items apart and never name the same item twice: 20 lines take I1, I8 and so on
  // up to I134.
  for (const length of [1, 20]) {
    const lines = Array.from({ length }, (_, line) => ({ id: busy + 1 + line * 7, quantity: 1 }))
    await figure(`A delivery note of ${length} lines, at 500,000 movements`, () => note('delivery_note', lines), {
      atMost: 60,
    })
  }

  // The 5,000 pieces lie before the deliveries and cover all 1,000 of them. These carry no date of
  // their own.
  await note('receiving_note', [{ id: busy, quantity: 5000, custom_cost: 10 }], daysAgo(3))
  for (let count = 0; count < 1000; count++) await note('delivery_note', [{ id: busy, quantity: 1 }])
  // Dated two days ago, each receipt falls between the large one and the deliveries, so all of
  // these come after it in the item's history. The cost grows by 10 with each run, so that no run
  // brings the same value as the one before.
  await figure(
    'A back-dated receipt before 1,000 deliveries of its item',
    run => note('receiving_note', [{ id: busy, quantity: 1000, custom_cost: 20 + run * 10 }], daysAgo(2)),
    { atMost: 2000 },
  )

  await figure('A page of 50,000 notes', () => owner.get(notes))
  await figure('A search among the items of a warehouse', () =>
    owner.get(`modules/wsm/warehouses/${north}/items?search=Item 12&has_stock=true`),
  )

  // `moved` and `note` are the names under which the conditions below refer to the two tables.
  const withNotes = sql`stock_movements moved join stock_transactions note on note.id = transaction_id`
  const firstItems = sql`item_id in (select id from items order by name limit 15)`
  // A page of 15 notes and the totals over all notes. The window count is taken before the limit
  // applies, so it gives the number of all notes and not 15.
  const ofNotes = (type: string) => [
    sql`select note.id, sum(quantity), sum(value), count(*) over () from ${withNotes} where type = ${type}
      group by note.id, date order by date limit 15`,
    sql`select sum(quantity), sum(value) from ${withNotes} where type = ${type}`,
  ]
  // Grouping goes by position: 1 is the column given as `by`, 2 the type of the note.
  const byType = (where: SQL, by: SQL) =>
    sql`select ${by}, type, sum(quantity), sum(value) from ${withNotes} where ${where} group by 1, 2`
  const shelf = sql`item_id = ${busy} and moved.warehouse_id = ${north}`
  // Each key is the path of a report with its query, and its value the one or more queries that it
  // is compared with. A report that needs both a page and totals has a query for each.
  const reports: Record<string, SQL | SQL[]> = {
    'item-stock-map': [
      sql`select id, name, count(*) over () from items order by name limit 15`,
      sql`select warehouse_id, item_id, sum(quantity) from stock_movements where ${firstItems} group by 1, 2`,
    ],
    'item-avg-costs': sql`select warehouse_id, item_id, sum(quantity), sum(value) from stock_movements
      group by 1, 2 order by 4 desc limit 15`,
    'warehouse-avg-costs': sql`select warehouse_id, sum(value) from stock_movements group by 1`,
    'item-minimum-alert': sql`select id from items where minimum_alert
      and minimum_amount >= (select sum(quantity) from stock_movements where item_id = items.id)`,
    'slow-item-movement?days=2': sql`select item_id, max(day) from stock_movements group by 1 having sum(quantity) > 0`,
    [`item-history?warehouse_id=${north}&item_id=${busy}`]: [
      sql`select type, sum(quantity) over (order by moved.id), sum(value) over (order by moved.id), count(*) over ()
        from ${withNotes} where ${shelf} limit 15`,
      byType(shelf, sql`item_id`),
    ],
    [`warehouse-items-history?warehouse_id=${north}`]: byType(
      sql`${firstItems} and moved.warehouse_id = ${north}`,
      sql`item_id`,
    ),
    'warehouse-transactions-history': byType(sql`true`, sql`moved.warehouse_id`),
    'item-movement': sql`select moved.id, count(*) over () from ${withNotes} order by date desc limit 15`,
    'serial-history?serial_number=A1': sql`select id from stock_movements where serial_numbers @> '"A1"'`,
    'delivery-transaction-details': ofNotes('delivery_note'),
    'receiving-transaction-details': ofNotes('receiving_note'),
  }
  // The name of a figure leaves out the query, so that ids which may differ between runs stay out
  // of it.
  for (const [path, baseline] of Object.entries(reports))
    await figure(`Report ${path.split('?')[0]}`, () => owner.get(`modules/wsm/reports/${path}`), {
      baseline,
      atMostTimes: 1.5,
    })
})
