/*
 * Tests through the endpoints that sessions stay within their plan, also when they are saved at
 * the same moment, that access follows the plan's customer, and that a plan has one sales order at
 * a time. Each test sets up its own data with `clinic`, whose `rows` and `hold` shorten the
 * requests for sessions.
 */
import { modelClass } from '@contract/models'
import { expect, test } from 'vitest'
import { salesTeam } from '../../testing/crm'

const path = 'modules/crm/sessions'

/** Karim's customer has a plan with 0.1 and 0.2 hours and 30 visits. */
const clinic = async () => {
  const team = await salesTeam(['common_update_customers'])
  const { owner, karim } = team
  const item = async (name: string) =>
    (await owner.post('modules/common/resources/items', { name, code: name, price: 10, is_service: true })).body.data.id
  const [hour, visit, other] = [await item('Hour'), await item('Visit'), await item('Other')]
  const consumable_id = (await karim.post(`${path}/consumables`, { name: 'Lamp', init_consumption: 5 })).body.data.id
  const rows = (...given: number[][]) =>
    given.map(([item_id, consumption]) => ({ item_id, consumption, consumable_id }))
  const customer_id = await team.customer('Delta', karim)
  // Two lines name the same item, so the hours allowed are their sum. As floating point numbers,
  // 0.1 + 0.2 is not exactly 0.3, which makes the limit worth testing.
  const plan = (await karim.post(`${path}/plans`, { customer_id, items: rows([hour, 0.1], [hour, 0.2], [visit, 30]) }))
    .body.data
  const hold = (items: object[], by = karim) => by.post(path, { plan_id: plan.id, starts_at: new Date(), items })
  return { ...team, hour, visit, other, consumable_id, plan, rows, hold }
}

test('sessions use up a plan to the last fraction, and no further', async () => {
  const { karim, hour, visit, other, consumable_id, plan, rows, hold } = await clinic()
  // Each case lists the fields that must be refused. In the fourth, 0.2 + 0.2 hours are too much
  // only together, so both lines are marked and the visit between them is not. The last uses
  // nothing of an unplanned item and is refused all the same.
  for (const [items, wrong] of [
    [[], ['items']],
    [rows([hour, 0.31]), ['items.0.consumption']],
    [rows([hour, -1]), ['items.0.consumption']],
    [rows([hour, 0.2], [visit, 1], [hour, 0.2]), ['items.0.consumption', 'items.2.consumption']],
    [rows([other, 0]), ['items.0.item_id']],
  ])
    expect(Object.keys((await hold(items as object[])).body.errors)).toEqual(wrong)

  const { id } = (await hold(rows([hour, 0.3]))).body.data
  expect((await hold(rows([hour, 0.01]))).status).toBe(422)
  // A changed session does not count against itself: its own 0.3 hours fit again, but 0.4 do not.
  const change = async (items: object[]) => (await karim.put(`${path}/${id}`, { items })).status
  expect([await change(rows([hour, 0.3], [visit, 2.5])), await change(rows([hour, 0.4]))]).toEqual([200, 422])

  const consumable = (await karim.put(`${path}/consumables/${consumable_id}`, { active: false })).body.data
  // The refused change left nothing behind, so the total is 0.3 + 2.5.
  expect(consumable.sessions_consumption).toBe(2.8)
  // A new session cannot take the inactive consumable, while the session that already has it can
  // still be changed.
  expect(Object.keys((await hold(rows([visit, 1]))).body.errors)).toEqual(['items.0.consumable_id'])
  expect(await change(rows([visit, 1]))).toBe(200)
  // A session line still refers to the consumable. The plan below can go, because its sessions are
  // deleted with it.
  expect((await karim.delete(`${path}/consumables/${consumable_id}`)).status).toBe(409)
  expect((await karim.delete(`${path}/plans/${plan.id}`)).status).toBe(200)
})

test('all sessions of a plan count and are listed, also when they are held at once', async () => {
  const { karim, visit, plan, rows, hold } = await clinic()
  // Of the 30 visits, 21 × 1.4 = 29.4 fit and 22 × 1.4 = 30.8 do not, so exactly one request must
  // fail. If the sessions did not wait for each other, several could count the same earlier use
  // and all pass.
  const answers = await Promise.all(Array.from({ length: 22 }, () => hold(rows([visit, 1.4]))))
  expect(answers.filter(({ status }) => status === 422)).toHaveLength(1)
  // All 21 come in one answer, because the list for a single plan has no pages.
  expect((await karim.get(`${path}?plan_id=${plan.id}`)).body.data).toHaveLength(21)
})

test("a plan and its sessions are closed to those who cannot open the plan's customer", async () => {
  const { mona, sara, visit, plan, rows, hold } = await clinic()
  const { id } = (await hold(rows([visit, 1]), mona)).body.data
  // To Sara the plan and its session look as if they did not exist, hence 404 and, below, an empty
  // list.
  expect((await hold(rows([visit, 1]), sara)).status).toBe(404)
  expect((await sara.delete(`${path}/${id}`)).status).toBe(404)
  expect((await sara.get(`${path}/plans`)).body.data).toEqual([])
  // Here the customer is a value in the request, so the answer is a fault of the input.
  expect((await sara.post(`${path}/plans`, { customer_id: plan.customer_id })).status).toBe(422)
})

test('a plan has one sales order, of its own customer, until that is deleted', async () => {
  const { owner, visit, plan, customer } = await clinic()
  const [orders, address] = ['modules/common/resources/sales-orders', `${path}/plans/${plan.id}`]
  const order = (customer_id: number) =>
    owner.post(orders, {
      customer_id,
      saleable_type: plan.model_name,
      saleable_id: plan.id,
      items: [{ itemizable_type: modelClass.item, itemizable_id: visit, quantity: 30, currency_price: 10 }],
    })
  const stranger = await customer('Other')

  expect((await order(stranger)).status).toBe(409)
  const { id } = (await order(plan.customer_id)).body.data
  expect((await owner.get(address)).body.data.sales_order.id).toBe(id)
  // The customer is right this time, but the plan already has its order.
  expect((await order(plan.customer_id)).status).toBe(409)
  // While the order exists, the plan cannot move to another customer, or the two would differ.
  expect((await owner.put(address, { customer_id: stranger })).status).toBe(422)
  await owner.delete(`${orders}/${id}`)
  expect((await owner.get(address)).body.data.sales_order_id).toBeNull()
})
