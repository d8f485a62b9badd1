/*
 * Measures how production behaves with much data. It first builds a small workshop through the
 * endpoints and finishes 50 orders, so that their costs are real, and times a later change of the
 * material's cost. Then it fills the tables directly with 100,000 orders and times the lists and
 * reports. Most reports are compared with plain queries that gather similar sums.
 */
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'
import { items } from '../items/tables'
import { path } from './resources'

const reports = `${path}/reports`
/**
 * The reports share two limits, one relative to their baseline and one absolute.
 */
const byReport = { atMostTimes: 1.5, atMost: 1000 }

export default defineBench(async ({ owner, fill, figure }) => {
  const store = async (at: string, body: object) => (await owner.post(at, body)).body.data
  const warehouse = await store('modules/wsm/warehouses', { name: 'Workshop' })
  const line = await store(`${path}/lines`, { name: 'Line', warehouse_id: warehouse.id })
  const [leg, desk] = [
    await store('modules/common/resources/items', { name: 'Leg' }),
    await store('modules/common/resources/items', { name: 'Desk' }),
  ]
  const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000)
  // The stock must be older than the orders that use it. Its 1000 legs are enough, as 50 orders of
  // 3 desks with 4 legs each take 600.
  const opening = { type: 'opening_stock', warehouse_id: warehouse.id, transaction_date: daysAgo(30) }
  const stocked = (custom_cost: number) => ({ ...opening, items: [{ id: leg.id, quantity: 1000, custom_cost }] })
  const note = await store('modules/wsm/transactions', stocked(100))
  await store(`${path}/boms`, { name: 'Desk', good_id: desk.id, items: [{ item_id: leg.id, quantity: 4 }] })
  // With this setting, finishing an order also completes its receipt, so the loop below needs no
  // further request.
  await owner.post('modules/settings', { group: 'prod', key: 'order_complete_method', value: 'auto' })
  const plan = {
    title: 'Desks',
    line_id: line.id,
    warehouse_id: warehouse.id,
    is_draft: false,
    starts_at: daysAgo(1),
    ends_at: daysAgo(0),
    items: [{ item_id: desk.id, quantity: 3 }],
  }
  // The plan is no draft and began yesterday, so each order is created as pending and can run at
  // once.
  for (let order = 0; order < 50; order++) {
    const { id } = await store(`${path}/orders`, plan)
    await owner.post(`${path}/orders/${id}/run`)
    const { body } = await owner.post(`${path}/orders/${id}/receipt`)
    // A run that lacks materials answers without an error, so a failed setup would show only here.
    // The status is that of the receipt.
    if (body.data?.status !== 'completed') throw new Error(`An order was not finished: ${JSON.stringify(body)}`)
  }
  // Adding `run` sends a different cost each time, so a repetition is again a real change.
  await figure(
    'A new cost of a material that 50 later orders have used',
    run => owner.put(`modules/wsm/transactions/${note.id}`, stocked(101 + run)),
    { atMost: 2000 },
  )

  // The statements build on each other's rows, so their order matters. Of the orders, `1 + n % 4`
  // makes a quarter pending, a quarter running and half completed: for n = 4 it picks the first
  // state, for n = 5 the second. They start five minutes apart, and `id % 500` spreads them over
  // the 500 newest items. Completed ones get a receipt that is still pending.
  await fill(
    sql`insert into items (name, code, cost) select 'Good ' || n, 'G' || n, 10 from generate_series(1, 500) n`,
    sql`insert into prod_boms (name, good_id) select name, id from items where code like 'G%'`,
    sql`insert into prod_bom_items (bom_id, position, item_id, quantity)
      select id, place, ${leg.id}::int, 1 from prod_boms, generate_series(1, 3) place`,
    sql`insert into prod_orders (title, line_id, warehouse_id, is_draft, status, starts_at, ends_at, created_at, run_at, finished_at, member_id)
      select 'Order ' || n, ${line.id}::int, ${warehouse.id}::int, false, status, at, at, at,
        case when status <> 'pending' then at end, case when status = 'completed' then at end, ${owner.id}::int
      from generate_series(1, 100000) n, lateral (
        select now() - n * interval '5 minutes' as at, (array['pending', 'running', 'completed', 'completed'])[1 + n % 4] as status
      ) made`,
    sql`insert into prod_order_items (order_id, position, item_id, quantity)
      select id, 0, (select max(id) from items) - id % 500, 2 from prod_orders where title like 'Order %'`,
    sql`insert into prod_receipts (order_id, status, created_at)
      select id, 'pending', finished_at from prod_orders where title like 'Order %' and status = 'completed'`,
  )
  await figure('20 of 100,000 production orders', () => owner.get(`${path}/orders?per_page=20`), {
    baseline: sql`select * from prod_orders order by id desc limit 20`,
    atMost: 50,
  })
  await figure('20 that are running', () => owner.get(`${path}/orders?per_page=20&stage=running`), { atMost: 50 })

  // The first 15 items by name that have a bill of materials or were in an order with a receipt,
  // like one page of a report.
  const goods = sql`select id, code, name from ${items} where id in (select good_id from prod_boms) or exists (
    select from prod_order_items line join prod_receipts on prod_receipts.order_id = line.order_id
    where item_id = items.id) order by name limit 15`
  // Limits the sums to those 15 goods, so the baseline does not add up all the others.
  const made = sql`from prod_receipts join prod_orders on prod_orders.id = order_id
    join prod_order_items line on line.order_id = prod_orders.id where item_id in (select id from (${goods}) goods)`
  const produced = sql`select item_id, sum(quantity) ${made} group by 1`
  const inState = (status: string) => sql`select item_id, sum(quantity) from prod_orders
    join prod_order_items line on order_id = prod_orders.id where status = ${status} group by 1`
  await figure('Goods under production', () => owner.get(`${reports}/under-production-items`), {
    baseline: inState('running'),
    ...byReport,
  })
  // These reports are measured against both queries, finding the goods and adding up what was
  // produced.
  for (const name of ['divergence-comparison', 'items-profit', 'items-prod-sales'])
    await figure(`The report ${name}`, () => owner.get(`${reports}/${name}`), {
      baseline: [goods, produced],
      ...byReport,
    })
  await figure('Forecast of materials', () => owner.get(`${reports}/raw-mats-forecast`), {
    baseline: inState('pending'),
    ...byReport,
  })
})
