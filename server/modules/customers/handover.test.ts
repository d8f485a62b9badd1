/*
 * Plays through what happens to a member's work when a customer changes hands: by a bulk
 * reassignment, by a plain edit of the customer, and by a hand-over after the member has left.
 * `office` sets up Karim with the customer Lotus and returns helpers that log calls and read lists
 * and notifications as a given member. The tests then make the change through the API and compare
 * what the old and the new member can see and do. They build on state from step to step, so the
 * order of the requests is part of each test.
 */
import { expect, test } from 'vitest'
import { salesTeam } from '../../testing/crm'

const [customersAt, calls, leads] = ['modules/common/resources/customers', 'modules/crm/calls', 'modules/crm/leads']
const [orders, plans] = ['modules/common/resources/sales-orders', 'modules/crm/action-plans']
const complaints = 'modules/crm/complaints'

/**
 * Counted from the current time, so that planned calls and payments lie ahead on whatever day the
 * tests run.
 */
const inDays = (days: number) => new Date(Date.now() + days * 24 * 3600_000).toISOString()

/** Karim works with Lotus. Mona leads him, and Sara works alone. */
const office = async () => {
  const team = await salesTeam(['common_sales_orders_view', 'common_sales_orders_create', 'common_update_customers'])
  const { karim, here } = team
  const customer_id = await team.customer('Lotus', karim)
  // Keeps the order of the response, so comparing with `toEqual` also checks how the list is
  // sorted.
  const ids = async (by: typeof karim, path: string) =>
    (await by.get(path)).body.data.map(({ id }: { id: number }) => id)
  // `more` is spread last and can therefore replace the defaults. Without `delivery_at` the call
  // is mere history; with it, it is also a scheduled action.
  const call = async (more: object = {}) =>
    (await karim.create(calls, { customer_id, result: 'interested', ...more })).id
  const told = async (by: typeof karim) =>
    (await by.get('modules/common/resources/notifications')).body.data.map(({ body }: { body: string }) => body)
  return { ...team, here, customer_id, ids, call, told }
}

test('what is still to be done goes with the customer, and his history can be read; what was sold stays', async () => {
  const { owner, mona, karim, sara, customer_id, ids, call, told } = await office()
  const item = await owner.create('modules/common/resources/items', { name: 'Chair', price: 10 })
  const line = { itemizable_type: item.model_name, itemizable_id: item.id, quantity: 1, currency_price: 10 }
  const order = await karim.create(orders, { customer_id, items: [line] })
  const first = await call()
  // Logged after `first`, so it must come before it in the lists below, which show the newest call
  // on top.
  const planned = await call({ delivery_at: inDays(3) })
  const lead = await karim.create(leads, {
    company: 'Lotus',
    referral: 'Google',
    contacts: [{ name: 'A', contact_phone: '01012345678' }],
  })
  await owner.put(`${leads}/${lead.id}`, {})
  // No month has more than 31 days, so 40 days from now is always in a later month. Both day 5 and
  // day 9 of that month are still to come.
  const month = inDays(40)
  const { plan_id } = await karim.create(`${plans}/slots`, { customer_id, period_date: month, day: [5] })

  // Shows that Sara starts with nothing, so whatever she sees afterwards has come with the
  // customer.
  expect(await ids(sara, calls)).toEqual([])
  await mona.create(`${customersAt}/reassign-member`, { type: 'bulk', customer_ids: [customer_id], member_id: sara.id })
  expect(await told(sara)).toEqual(['Mona Adel has given you the customer Lotus'])
  expect(await ids(sara, calls)).toEqual([planned, first])
  // Among the team's records only the planned call counts as hers. Once the query names the
  // customer, as in the next request, his whole history is listed again.
  expect(await ids(sara, `${calls}?records_access_type=team_records`)).toEqual([planned])
  expect(await ids(sara, `${calls}?records_access_type=team_records&customer=${customer_id}`)).toEqual([planned, first])
  expect(await ids(sara, orders)).toEqual([order.id])
  expect((await sara.get(`${orders}/${order.id}`)).body.data).toMatchObject({
    member: { id: karim.id },
    is_of_others: true,
  })
  // Being able to read the history does not let her change it: the finished call is still Karim's,
  // and for her the change ends in 404.
  expect((await sara.put(`${calls}/${first}`, { notes: 'x' })).status).toBe(404)
  // He still corrects what he has noted, but how it goes on is up to her.
  const changes = [{ notes: 'x' }, { delivery_at: null }, { delivery_at: inDays(9) }, { result: 'busy' }]
  // These run at the same time. Only the change of the notes is accepted, so it does not matter in
  // which order they arrive.
  const corrected = await Promise.all(changes.map(values => karim.put(`${calls}/${planned}`, values)))
  expect(corrected.map(({ status }) => status)).toEqual([200, 422, 422, 422])
  expect([await ids(sara, 'modules/crm/scheduled-actions'), await ids(karim, 'modules/crm/scheduled-actions')]).toEqual(
    [[planned], []],
  )
  const { id } = await sara.create(`${plans}/slots`, { customer_id, period_date: month, day: [9] })
  // The plan is the one that Karim's slot opened. Her slot for day 9 is found in it, behind his
  // for day 5, so she continues his plan for that month.
  expect((await sara.get(`${plans}/${plan_id}`)).body.data.slots.at(-1).id).toBe(id)

  await owner.put(`${customersAt}/${customer_id}`, { member_id: karim.id })
  // One notice came when `office` gave him Lotus, the second comes with its return.
  expect(await told(karim)).toHaveLength(2)
  // An ordinary edit of `member_id` moves the planned call just as the bulk reassignment did.
  expect(await ids(karim, 'modules/crm/scheduled-actions')).toEqual([planned])
})

test('a customer whom nobody looked after takes along what was begun with him, and who loses him works with him no more', async () => {
  const { owner, karim, sara, customer, ids, told } = await office()
  // Created without a member, so Karim can log a call and plan a visit although the customer is
  // not his.
  const customer_id = await customer('Cedar')
  const followUp = await karim.create(calls, { customer_id, result: 'interested', delivery_at: inDays(3) })
  const month = inDays(40)
  await karim.create(`${plans}/slots`, { customer_id, period_date: month, day: [5] })
  await owner.put(`${customersAt}/${customer_id}`, { member_id: sara.id })
  const scheduled = 'modules/crm/scheduled-actions'
  expect([await ids(sara, scheduled), await ids(karim, scheduled)]).toEqual([[followUp.id], []])
  expect((await sara.post(`${plans}/slots`, { customer_id, period_date: month, day: [9] })).status).toBe(200)
  // Once Sara has the customer, Karim no longer finds him (404), and a new call that names him is
  // refused as invalid input (422).
  expect((await karim.get(`${customersAt}/${customer_id}`)).status).toBe(404)
  expect((await karim.post(calls, { customer_id, result: 'interested' })).status).toBe(422)
  expect(await ids(sara, scheduled)).toEqual([followUp.id])

  await customer('Oak', sara)
  // Cedar was given to her by an edit and Oak when he was created; both ways send a notice.
  expect(await told(sara)).toHaveLength(2)
})

test('who leaves hands over all that is open, and a lead becomes nobody’s customer who has gone', async () => {
  const { owner, here, karim, sara, customer_id, ids, call, told } = await office()
  const followUp = await call({ delivery_at: inDays(2) })
  const item = await owner.create('modules/common/resources/items', { name: 'Chair', price: 10 })
  const newLead = (company: string, number: string) =>
    karim.create(leads, { company, referral: 'Google', contacts: [{ name: 'A', contact_phone: number }] })
  // Cedar stays an open lead and must pass to Sara. Oak is linked only after Karim has left, to
  // see who gets the new customer.
  const [open, left] = [await newLead('Cedar', '01012345678'), await newLead('Oak', '01012345679')]
  const order = await karim.create(orders, {
    customer_id,
    payment_type: 'installment',
    items: [{ itemizable_type: item.model_name, itemizable_id: item.id, quantity: 1, currency_price: 10 }],
  })
  const { id: area_id } = await owner.create('modules/common/resources/areas', { name: 'Maadi', country_code: 'EG' })
  const complaint = async (status: string) =>
    (
      await karim.create(complaints, {
        customer_id,
        area_id,
        status,
        contacts: [{ name: 'A', contact_phone: '01012345670' }],
      })
    ).id
  // Only the pending one may move. The closed one shows that finished work keeps its member.
  const filed = [await complaint('pending'), await complaint('closed')]
  const members = 'modules/team/members'
  // Karim is deleted before the hand-over, so his id must still work as the source, although it is
  // refused as the receiver.
  expect((await owner.delete(`${members}/${karim.id}`)).status).toBe(200)
  await owner.create(`${leads}/link`, { ids: [left.id] })
  const [oak] = (await owner.get(`${customersAt}?search=Oak`)).body.data
  // The lead was Karim's, but he is gone by the time it is linked, so the customer falls to the
  // owner, who linked it.
  expect(oak.member_id).toBe(owner.id)

  const give = (by: typeof owner, from: number, member_id: number) =>
    by.post(`${members}/${from}/hand-over`, { member_id })
  // The refusals come first, while everything is still Karim's: Sara may not hand over at all
  // (403), and someone who has left cannot receive (422).
  expect((await give(sara, karim.id, sara.id)).status).toBe(403)
  expect((await give(owner, sara.id, karim.id)).status).toBe(422)
  expect((await give(owner, karim.id, sara.id)).status).toBe(200)
  // A single notice, although a customer, a lead, a call and a complaint have reached her.
  expect(await told(sara)).toHaveLength(1)
  expect(await ids(sara, customersAt)).toEqual([customer_id])
  expect(await ids(sara, leads)).toEqual([open.id])
  expect(await ids(sara, 'modules/crm/scheduled-actions?records_access_type=my_records')).toEqual([followUp])
  const holder = async (id: number) => (await owner.get(`${complaints}/${id}`)).body.data.member_id
  expect([await holder(filed[0]), await holder(filed[1])]).toEqual([sara.id, karim.id])

  // What he has sold stays his, but she collects what is due.
  const payment = { payable_type: order.model_name, payable_id: order.id, amount: 10, pay_at: inDays(1) }
  const installments = 'modules/common/sales/scheduled-payments'
  // Has the keys to view and create orders but not the customer. His 404 shows that these keys
  // alone do not open Karim's order for payments.
  const stranger = await here.member({
    apps: ['crm'],
    keys: ['common_sales_orders_view', 'common_sales_orders_create'],
  })
  expect((await stranger.post(installments, payment)).status).toBe(404)
  expect((await sara.post(installments, payment)).status).toBe(200)
})
