/*
 * Drives the target endpoints, the target reports and the commission schemas through HTTP calls
 * and checks the figures they answer with. Each test starts from `office`, which builds a company
 * with one seller, one customer and one chair priced at 100. Its `work` then makes calls and paid
 * orders at chosen times, and `aim` sets targets over chosen months. Orders are made through the
 * endpoint and moved in time directly in the tables, so a test must call `work` before it reads
 * any figures.
 */
import type { PermissionKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { download } from '../../testing/spreadsheets'
import { company } from '../../testing/suite'
import { calls } from '../calls/tables'
import { customers } from '../customers/tables'
import { scheduledPayments } from '../payments/tables'
import { salesOrders } from '../sales/tables'

const [targets, schemas] = ['modules/crm/targets', 'modules/crm/target-commission-schemas']
const reports = 'modules/crm/reports'
/**
 * An instant in the middle of the month, with a time of day. '2024-01' gives 2024-01-14T22:00Z,
 * which lies in January in any time zone, so the server has to widen it to the month itself.
 */
const middleOf = (month: string) => `${month}-14T22:00:00.000Z`

/**
 * The price of 100 and the commission rate of 2 are the base of the amounts expected below: three
 * chairs are sales of 300 and an item commission of 6.
 */
const office = async () => {
  const here = await company()
  const { owner } = here
  // Sellers can create orders from the start. A test adds just the further rights that it is
  // about.
  const seller = (...keys: PermissionKey[]) =>
    here.member({ apps: ['crm'], keys: ['common_sales_orders_create', ...keys] })
  const karim = await seller('crm_view_reports')
  const [customer] = await asOwner(here, ({ db }) =>
    db.insert(customers).values({ company_name: 'Lotus', country_code: 'EG', referral: 'Google' }).returning(),
  )
  const item = (await owner.post('modules/common/resources/items', { name: 'Chair', price: 100, commission_rate: 2 }))
    .body.data

  /** A call, and an order for this number of chairs, paid in cash. */
  const work = async (quantity: number, at = new Date().toISOString(), by = karim) => {
    const line = { itemizable_type: modelClass.item, itemizable_id: item.id, quantity, currency_price: 100 }
    // The order is sent by the seller himself, so that it counts as his sale. That is why `by` has
    // to be a caller and not an id.
    const { id } = (await by.post('modules/common/resources/sales-orders', { customer_id: customer.id, items: [line] }))
      .body.data
    // One instant is used for the order, its payments and the call. Sales, collection and calls
    // then fall into the same month, and a test can expect equal totals for sales and collection.
    const created_at = new Date(at)
    await asOwner(here, async ({ db }) => {
      await db
        .update(salesOrders)
        .set({ created_at })
        .where(sql`id = ${id}`)
      await db
        .update(scheduledPayments)
        .set({ completed_at: created_at })
        .where(sql`order_id = ${id}`)
      await db.insert(calls).values({ customer_id: customer.id, representative_id: by.id, result: 'busy', created_at })
    })
  }
  // Returns the whole answer and not its data, because several tests expect a refusal and read the
  // status or the errors. `values` comes last and so can replace any default, even the member.
  const aim = (first: string, last = first, values = {}, by = owner) =>
    by.post(targets, {
      representative_id: karim.id,
      start_date: middleOf(first),
      end_date: middleOf(last),
      call_goal: 30,
      call_sales_goal: 900,
      ...values,
    })
  return { ...here, seller, karim, item, work, aim }
}

// Karim's target from January to March covers the orders of 1 and 2 chairs, which makes 300. The
// order of April lies outside it, and the 8 chairs belong to another seller.
test('targets carry what was done in their months, and the totals count each sale once', async () => {
  const { owner, seller, work, aim, ...here } = await office()
  await work(1, '2024-01-31T12:00:00Z')
  await work(2, '2024-02-10T12:00:00Z')
  await work(4, '2024-04-01T12:00:00Z')
  await work(8, '2024-02-10T12:00:00Z', await seller())
  const schema = (await owner.post(schemas, { name: 'Usual' })).body.data
  const saveRule = async (rule: object) => (await owner.post(`${schemas}/${schema.id}/commissions`, rule)).body.data
  // The first call creates the rule under a provisional id and gets the real one back. The second
  // sends that id and so changes the amount from 1 to 5 percent, and the list below still holds
  // one rule.
  const { id } = await saveRule({ id: 'new-1', type: 'sales_percent', amount: 1 })
  await saveRule({ id, amount: 5 })
  await aim('2024-01', '2024-03', { schema_id: schema.id })
  // Kept from before members had only one target a month.
  const older = (await aim('2024-04')).body.data
  // The dates are written directly to the table because the endpoint refuses a second target for
  // February. The target is first made for April, which is free, and then moved.
  await asOwner(here, ({ db }) =>
    db.execute(sql`update targets set start_date = '2024-02-01', end_date = '2024-02-29' where id = ${older.id}`),
  )

  const { data, extra } = (await owner.get(`${targets}?per_page=2`)).body
  // The later start comes first. February alone has one call and sales of 200. The longer target
  // has both calls, 300 in sales, and 2 percent of that, 6, as item commission.
  expect(data).toMatchObject([
    { call_count: 1, call_sales_amounts: { total_sales: 200, total_collection: 200 }, end_date: '2024-02-29' },
    { call_count: 2, call_sales_amounts: { total_sales: 300 }, item_commission: 6, schema: { commissions: [{ id }] } },
  ])
  // The goals of both targets are added up, 30 + 30 and 900 + 900. The sale of February lies in
  // both targets but counts once, so the total is 300 and not 500.
  expect(extra).toEqual({
    target_totals: { total_call_goal: 60, total_sales_goal: 1800 },
    sales_totals: { total_sales: 300, total_collection: 300 },
  })
  // March is covered by the longer target alone, so the sheet has one row below its headings. Its
  // last cell is 5 percent of 300, which is 15.
  const [, row] = await download(owner, `${targets}/export?filters[date_month]=${middleOf('2024-03')}`)
  expect(row).toEqual(['Mona Adel', '2024/01 - 2024/03', 30, 900, 300, 300, 15])
})

// The first and last days of the range lie inside their months, but the sales of 1 February and 29
// March, outside the range itself, still count. The order of April and the owner's own order do
// not.
test('the reports set whole months against an even part of the goals', async () => {
  const { owner, karim, item, work, aim } = await office()
  await work(1, '2024-02-01T12:00:00Z')
  await work(2, '2024-03-29T12:00:00Z')
  await work(4, '2024-04-02T12:00:00Z')
  await work(8, '2024-02-10T12:00:00Z', owner)
  const { id } = (await aim('2024-01', '2024-03')).body.data
  await owner.post(`${targets}/${id}/items`, { item_id: item.id, goal_quantity: 9 })

  // The plus sign of the time zone is written as %2B, since a bare plus in a query is read as a
  // space.
  const range = 'date_range[]=2024-02-10T00:00:00%2B02:00&date_range[]=2024-03-20T00:00:00%2B02:00'
  // February and March are two of the target's three months, so 30 calls become 20 and 900 becomes
  // 600.
  expect((await karim.get(`${reports}/target-progress?${range}`)).body.data).toMatchObject([
    {
      name: 'Mona Adel',
      total_calls: 2,
      target_calls: 20,
      sales_amount: 300,
      target_sales: 600,
      collection_amount: 300,
    },
  ])
  const ofItems = async (query = '') => {
    // The local `targets` hides the path of the same name, so the address here is built from
    // `reports`.
    const { targets, items } = (await owner.get(`${reports}/target-item-progress?${query}`)).body
    return [targets.data[0].total_goal_quantity, items]
  }
  const sold = (total_quantity: number) => [{ representative_id: karim.id, item_id: item.id, total_quantity }]
  // Months are counted from 0 in this query, so 1 is February. Its share of the goal is 9 / 3 = 3,
  // and one chair was sold in it.
  expect(await ofItems('month[month]=1&month[year]=2024')).toEqual([3, sold(1)])
  // Without a month, the whole goal of 9 is set against the 1 + 2 chairs sold within the target.
  expect(await ofItems()).toEqual([9, sold(3)])
})

test('a member has one target a month, and months to come count only where they are asked for', async () => {
  const { owner, karim, seller, work, aim } = await office()
  const year = new Date().getFullYear()
  // Both requests run at the same time and share February and March. Exactly one may succeed, and
  // since either can be first, the statuses are sorted before they are compared.
  const answers = await Promise.all([aim('2024-01', '2024-03'), aim('2024-02', '2024-04')])
  expect(answers.map(({ status }) => status).sort()).toEqual([200, 422])
  // February is taken whichever of the two requests won, so the message names it in both cases.
  expect((await aim('2024-02')).body.errors.start_date[0]).toContain('2024/02')
  const other = (await aim('2024-02', '2024-02', { representative_id: (await seller()).id })).body.data
  // Another member may have a target for February, but it can't be handed to Karim, who already
  // has one for that month.
  expect((await owner.put(`${targets}/${other.id}`, { representative_id: karim.id })).status).toBe(422)

  await work(1)
  await aim(`${year + 1}-01`, `${year + 1}-12`)
  const goals = async (query = '') =>
    (await karim.get(`${reports}/target-progress?${query}`)).body.data.map((row: any) => row.target_sales)
  // Next year's target is left out when no range is given, so the goal stays at 900 and does not
  // become 1800.
  expect(await goals()).toEqual([900])
  // Two of the twelve months are asked for, and 900 * 2 / 12 is 150.
  expect(await goals(`date_range[]=${year + 1}-01-01&date_range[]=${year + 1}-02-28`)).toEqual([150])
})

test('a goal that follows item prices is theirs, and a period stays as it was saved', async () => {
  const { owner, item, aim } = await office()
  expect((await aim('2024-02', '2024-01')).status).toBe(422)
  const { id } = (await aim('2024-01', '2024-01', { item_price_based: true })).body.data
  const change = async (values = {}) => (await owner.put(`${targets}/${id}`, values)).body.data
  // 2.5 chairs at 100 each make the sales goal 250, in place of the 900 that `aim` sent.
  const goal = (await owner.post(`${targets}/${id}/items`, { item_id: item.id, goal_quantity: 2.5 })).body.data
  expect((await owner.get(`${targets}/${id}`)).body.data.call_sales_goal).toBe(250)
  // The sent goal of 1 gives way to the worth of the items, and the new end date is ignored in
  // favour of the saved one.
  expect(await change({ call_sales_goal: 1, end_date: '2024-06-15' })).toMatchObject({
    call_sales_goal: 250,
    end_date: '2024-01-31',
  })
  await owner.delete(`${targets}/${id}/items/${goal.id}`)
  expect((await owner.get(`${targets}/${id}`)).body.data.call_sales_goal).toBe(0)
})

test('a leader sets targets for his team alone, and a member follows his own', async () => {
  const { owner, karim, seller, work } = await office()
  // Both have the right to manage targets. They differ in the teams set up below: the leader's
  // team stands above Karim's, while the stranger leads nobody.
  const [leader, stranger] = [await seller('crm_manage_targets'), await seller('crm_manage_targets')]
  const top = (await owner.post('modules/team/teams', { name: 'Top', member_ids: [leader.id] })).body.data
  await owner.post('modules/team/teams', { name: 'Below', parent_team_id: top.id, member_ids: [karim.id] })
  const run = { representative_id: karim.id, start_date: new Date(), months: 12, call_goal: 5 }
  const statusOf = async (by: typeof owner, values = {}) =>
    (await by.post(`${targets}/bulk`, { ...run, ...values })).status
  // Karim lacks the right itself, the stranger doesn't lead Karim, and 13 months are more than one
  // request may create. None of the three saves anything, or the count of 12 below would fail.
  expect([await statusOf(karim), await statusOf(stranger), await statusOf(leader, { months: 13 })]).toEqual([
    403, 422, 422,
  ])
  await statusOf(leader)

  const { data } = (await karim.get(targets)).body
  expect(new Set(data.map(({ start_date }: any) => start_date)).size).toBe(12)
  // One taken month refuses them all, and the id of a target does not change that one.
  const goals = async () => (await karim.get(targets)).body.extra.target_totals.total_call_goal
  // Twelve months from 90 days ago begin with free months and run into taken ones. The total
  // staying at 12 * 5 = 60 shows that the free months were not saved either.
  const soon = { start_date: new Date(Date.now() - 90 * 86_400_000) }
  expect([await statusOf(leader, soon), await goals()]).toEqual([422, 60])
  // Two more months with a goal of 5 raise the total from 60 to 70. Had the id been used, an
  // existing target would have been changed.
  const later = { start_date: '2040-01-01', months: 2, id: data[0].id }
  expect([await statusOf(leader, later), await goals()]).toEqual([200, 70])
  expect((await stranger.get(`${targets}/${data[0].id}/items`)).status).toBe(404)
  await work(3)
  // The list begins with the latest month, so its last entry is the target of the current month.
  expect((await karim.get(`${targets}/member`)).body.data).toMatchObject({
    target: { id: data.at(-1).id, call_count: 1 },
    todayCalls: 1,
    todaySales: { total_sales: 300, total_collection: 300 },
  })
  expect((await leader.get(`${targets}/member`)).body.data).toMatchObject({ target: null, todayCalls: 0 })
})

test('a leader sets neither her own target nor the commission that it pays', async () => {
  const { owner, karim, seller } = await office()
  const leader = await seller('crm_manage_targets')
  const schemas = 'modules/crm/target-commission-schemas'
  const rule = { id: 'new', rule: 'more_than', type: 'sales_percent', amount: 1.5 }
  // She may write rules for both schemas as long as neither pays her. The rule is therefore added
  // before the owner gives her a target with the first schema.
  const [hers, theirs] = [
    await leader.create(schemas, { name: 'Hers' }),
    await leader.create(schemas, { name: 'Team' }),
  ]
  const { id } = await leader.create(`${schemas}/${hers.id}/commissions`, rule)
  const month = { start_date: '2026-03-01', end_date: '2026-03-31' }
  expect((await leader.post(targets, { ...month, representative_id: leader.id })).status).toBe(403)
  const own = await owner.create(targets, { ...month, representative_id: leader.id, schema_id: hers.id })
  await owner.create(targets, { ...month, representative_id: karim.id, schema_id: theirs.id })
  // The first four would each change what she earns: another schema for her own target, then a
  // changed, a new and a deleted rule in the schema that pays her. The last touches a schema that
  // pays just Karim, and is accepted.
  const tried = [
    await leader.put(`${targets}/${own.id}`, { schema_id: theirs.id }),
    await leader.post(`${schemas}/${hers.id}/commissions`, { ...rule, id, amount: 50 }),
    await leader.post(`${schemas}/${hers.id}/commissions`, rule),
    await leader.delete(`${schemas}/${hers.id}/commissions/${id}`),
    await leader.post(`${schemas}/${theirs.id}/commissions`, rule),
  ]
  expect(tried.map(({ status }) => status)).toEqual([403, 403, 403, 403, 200])

  const items = 'modules/common/resources/items'
  const { id: chair } = await owner.create(items, { name: 'Stool', price: 100, commission_rate: 2 })
  const changed = async (by: typeof leader, values: object) => (await by.put(`${items}/${chair}`, values)).status
  // The calls run in this order. The first is refused, so the rate is still 2 when the second
  // sends it unchanged with a new price. The third comes from a seller who has no target.
  expect([
    await changed(leader, { commission_rate: 50 }),
    await changed(leader, { commission_rate: 2, price: 90 }),
    await changed(await seller('crm_manage_targets'), { commission_rate: 3 }),
  ]).toEqual([422, 200, 200])
})
