/*
 * Runs the calls module through its endpoints, from who sees a call to what it does to customers,
 * rooms, orders, reports and comments. Most tests start from office(), which builds a fresh
 * company with a small team and hands back helpers that create customers and calls. Later steps in
 * a test rely on the calls made before them, so their order matters. Reports are read straight
 * from the fact queries as the owner, and the rule for open follow-ups is also tested alone,
 * without a database.
 */
import type { PermissionKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { sql, type SQL } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { reportScope, type ReportScope } from '../../core/report-scope'
import type { Caller } from '../../testing/company'
import { company } from '../../testing/suite'
import { notifications } from '../common/tables'
import { payments, sales } from '../sales'
import { actions, clients, followUps } from './facts'
import { openFollowUps } from './progress'

const at = 'modules/crm/calls'
const customersAt = 'modules/common/resources/customers'
const ordersAt = 'modules/common/resources/sales-orders'
const selling: PermissionKey[] = ['common_sales_orders_view', 'common_sales_orders_create']

/**
 * Takes fractions and negative days too: 2.01 is about 14 minutes after 2, and -2 lies two days in
 * the past.
 */
const inDays = (days: number) => new Date(Date.now() + days * 24 * 3600_000).toISOString()
const idsAt = async (caller: Caller, path: string) =>
  (await caller.get(path)).body.data.map(({ id }: { id: number }) => id)

/** Mona leads Karim; Sara is in nobody's team. */
const office = async () => {
  const here = await company()
  const { owner } = here
  // Every member has the crm app; keys add single rights to it. Mona gets none, so what she sees
  // of Karim's work comes from leading him.
  const member = (keys: PermissionKey[] = []) => here.member({ apps: ['crm'], keys })
  const [mona, karim, sara] = [await member(), await member(selling), await member(selling)]
  const team = (await owner.post('modules/team/teams', { name: 'Sales', member_ids: [mona.id] })).body.data
  const cairo = (await owner.post('modules/team/teams', { name: 'Cairo', member_ids: [karim.id] })).body.data
  // Placing Cairo below Sales is what makes Mona, a member of Sales, the leader of Karim.
  await owner.put('modules/team/teams/rebuild', { tree: [{ id: team.id, children: [{ id: cairo.id }] }] })

  // Counts customers to give them different names and phone numbers. The second customer of a test
  // gets the number ending in 0002, which the filter test searches for.
  let count = 0
  // Fields in more come last and replace the defaults. A customer with a company name of his own
  // still uses up a number.
  const customer = async (member_id: number, more: object = {}) => {
    const contacts = [{ name: 'Amal', contact_phone: `0111555000${++count}` }]
    const body = { company_name: `Shop ${count}`, referral: 'Google', country_code: 'EG', member_id, contacts, ...more }
    return (await owner.post(customersAt, body)).body.data.id as number
  }
  // Expects success and shows the answer's body when there is none, so a failed preparation is
  // noticed here. Steps that should be refused use caller.post directly.
  const call = async (caller: Caller, customer_id: number, more: object = {}) => {
    const { status, body } = await caller.post(at, { customer_id, result: 'interested', ...more })
    expect(status, JSON.stringify(body)).toBe(200)
    return body.data
  }
  return { here, owner, mona, karim, sara, member, customer, call }
}

test("a leader sees his team's calls and nobody else's; a call is also its assigned member's", async () => {
  const { owner, mona, karim, sara, member, customer, call } = await office()
  const [his, hers] = [await customer(karim.id), await customer(sara.id)]
  const own = await call(karim, his)
  const foreign = await call(sara, hers)
  // Karim has no tie to Sara's customer yet. The same request succeeds further down, once she has
  // handed him a follow-up there.
  expect((await karim.post(at, { customer_id: hers, result: 'busy' })).body.errors).toHaveProperty('customer_id')
  // A call outside the caller's scope answers 404, as if it did not exist, for reading and for
  // changing alike.
  for (const answer of [await mona.get(`${at}/${foreign.id}`), await mona.put(`${at}/${foreign.id}`, { notes: 'x' })])
    expect(answer.status).toBe(404)
  // Asking for a member whom she does not lead gives an empty list and no error.
  expect(await idsAt(mona, `${at}?records_access_type=specific_member&member_ids[]=${sara.id}`)).toEqual([])

  const herCustomer = `${customersAt}/${hers}`
  expect((await karim.get(herCustomer)).status).toBe(404)
  // Assigning the follow-up to Karim makes the call his as well, so it also reaches his leader,
  // and it opens the customer to him.
  const handed = await call(sara, hers, { assigned_member_id: karim.id, delivery_at: inDays(2) })
  expect(await idsAt(mona, at)).toEqual([handed.id, own.id])
  // Keeps only the notifications about calls, as other events may have left some too.
  const told = async (caller: Caller) => {
    const { data } = (await caller.get('modules/common/resources/notifications')).body
    return data.filter(({ action }: { action: string }) => action.includes('CrmCall'))
  }
  // Sara made the assignment herself, so only Karim is told.
  expect(await told(sara)).toEqual([])
  const [{ action }] = await told(karim)
  expect(JSON.parse(action)).toMatchObject({ modal: 'CrmCallNotificationForm', context: handed.id })
  // Mona took part in no call; what she sees above belongs to her team.
  expect(await idsAt(mona, `${at}?records_access_type=my_records`)).toEqual([])
  // The follow-up is listed for its assigned member and no longer for the representative who
  // planned it.
  expect(await idsAt(karim, 'modules/crm/scheduled-actions')).toEqual([handed.id])
  expect(await idsAt(sara, 'modules/crm/scheduled-actions')).toEqual([])
  // Sees the calls of everybody through a key, without leading anyone.
  const reader = await member(['crm_calls_view_all'])
  const followUp = async (caller: Caller) => (await caller.get('modules/crm/scheduled-actions')).body.data[0].dateable
  expect([await followUp(reader), await followUp(karim)]).toMatchObject([
    { is_of_others: true },
    { is_of_others: false },
  ])
  // Succeeds now, because the follow-up assigned to Karim lets him work with this customer.
  await call(karim, hers)
  const isOfOthers = async (caller: Caller) => (await caller.get(herCustomer)).body.data.is_of_others
  // The customer still belongs to Sara: Karim and Mona can open him but find him marked as
  // somebody else's, and he stays out of Karim's own list.
  expect(await Promise.all([karim, mona, sara, owner].map(isOfOthers))).toEqual([true, true, false, false])
  expect(await idsAt(karim, customersAt)).toEqual([his])

  const onlyRead = async (caller: Caller) => (await caller.get(at)).body.data.map((call: any) => call.is_of_others)
  // The reader sees all four calls so far. Karim sees three: his two and the one handed to him,
  // but not the call that Sara made before.
  expect([await onlyRead(reader), await onlyRead(karim)]).toEqual([Array(4).fill(true), Array(3).fill(false)])
  // The key to view all calls does not widen what may be changed, so the call that she can read is
  // not found for an update.
  expect((await reader.put(`${at}/${own.id}`, { notes: 'x' })).status).toBe(404)

  // 403 and not 404: Karim sees his own call but has no key to delete it.
  expect((await karim.delete(`${at}/${own.id}`)).status).toBe(403)
  // Can see calls of others, but her delete key covers only those she made herself. That is why
  // the first attempt fails and the one on her own call succeeds.
  const tidy = await member(['crm_crm_calls_delete', 'crm_view_others_reports'])
  expect((await tidy.delete(`${at}/${own.id}`)).status).toBe(403)
  // Another action would complete the follow-up that Karim has planned with him.
  expect((await tidy.post(at, { customer_id: his, result: 'busy' })).body.errors).toHaveProperty('customer_id')
  expect((await tidy.delete(`${at}/${(await call(tidy, await customer(tidy.id))).id}`)).status).toBe(200)
  // Makes a new member for each set of keys, so that rights from one attempt do not leak into the
  // next.
  const remove = async (...keys: PermissionKey[]) => (await (await member(keys)).delete(`${at}/${own.id}`)).status
  // The key to delete all calls does not help with a call that its holder cannot see; only both
  // keys together reach it.
  expect(await remove('crm_calls_delete_all')).toBe(404)
  expect(await remove('crm_calls_delete_all', 'crm_calls_view_all')).toBe(200)
  // Five calls were made; the one of tidy and Karim's first are gone.
  expect((await owner.get(at)).body.total).toBe(3)
})

// Covers how values are converted on saving, what a partial update leaves alone, and which calls a
// query finds.
test('a call is kept as its form sends it, and found by each filter', async () => {
  const { owner, karim, mona, customer, call } = await office()
  const item = (await owner.post('modules/common/resources/items', { name: 'Chair', price: 10 })).body.data
  const field = (await owner.post(`${at}/fields`, { name: 'Rival', is_searchable: true })).body.data
  // Values of own fields are stored and searched under this key.
  const key = `field_${field.id}`
  const [lotus, cedar] = [await customer(karim.id, { company_name: 'Lotus' }), await customer(karim.id)]
  // Cedar gets two calls and Lotus one, so that first, last and only calls can be told apart by
  // the filters below.
  const first = await call(karim, cedar)
  const last = await call(karim, cedar, { custom: '{}' })
  const full = await call(karim, lotus, {
    is_visit: true,
    duration: '89.6',
    possibility: 70,
    wait_listed: true,
    tags: ['Hot'],
    items: [item.id],
    result: 'not_interested',
    result_data: { reason: 'high_price', date: inDays(1) },
    participants_ids: [mona.id],
    custom: JSON.stringify({ [key]: 'Office Point' }),
    sale_items: JSON.stringify([{ item_id: item.id, price: 10.1, quantity: 3 }]),
  })
  // What is stored differs from what was sent: is_visit becomes an action type, 89.6 seconds are
  // rounded to 90, and the reason moves out of result_data. The date sent along plans nothing with
  // this result. The sales amount is 3 × 10.1 = 30.3.
  expect(full).toMatchObject({
    action_type: 'visit',
    duration: 90,
    reason: 'high_price',
    follow_up_at: null,
    sales_amount: 30.3,
  })
  // Sending one field leaves the others as they were, including participants, items and own
  // fields; only updated_at may differ.
  const changed = (await karim.put(`${at}/${full.id}`, { notes: 'Later' })).body.data
  expect(changed).toEqual({ ...full, notes: 'Later', updated_at: changed.updated_at })
  // Leading the representative shows Mona the call but not its sales amount, which takes a key of
  // its own.
  expect((await mona.get(`${at}/${full.id}`)).body.data).toMatchObject({ is_supervised: true, sales_amount: null })

  // Maps a query to the calls it must find, newest first. A switch sent as false narrows nothing:
  // full is wait listed and is still found. Possibility 0 lets all through, while 71 drops the
  // call with 70. As Lotus has a single call, full counts both as his first and as his last
  // action.
  const found: Record<string, { id: number }[]> = {
    'customer_name=lot': [full],
    'phone_number=%2B201115550002': [last, first],
    [`custom[${key}]=office&tags[]=Hot&item_id=${item.id}&is_visit=1&wait_listed=true`]: [full],
    [`custom[${key}]=other`]: [],
    'wait_listed=false&with_unanswered_comment=false&possibility=0': [full, last, first],
    'possibility=71': [],
    'master_call_only=1': [full, first],
    'master_call_only=0': [last],
    'master_call_only=last_action': [full, last],
    'country_code=none': [],
  }
  for (const [query, calls] of Object.entries(found))
    expect(await idsAt(karim, `${at}?${query}`), query).toEqual(calls.map(({ id }) => id))

  // Each body has one wrong field, and the error must come back under exactly that name, also when
  // the fault lies inside result_data.
  for (const wrong of [
    { possibility: 101 },
    { items: [999999] },
    { result_data: { reason: 'rain' } },
    { duration: -1 },
  ])
    expect(Object.keys((await karim.put(`${at}/${full.id}`, wrong)).body.errors)).toEqual(Object.keys(wrong))
})

// Planning, putting off and deleting all change when the room is taken, so each of them has to be
// checked for a clash.
test('a room takes one meeting at a time, and is free again when the meeting is put off', async () => {
  const { owner, karim, sara, customer, call } = await office()
  const room = await owner.create('modules/crm/meetings/rooms', { name: 'Nile' })
  const meeting = (days: number) => ({ action_type: 'meeting', meeting_room_id: room.id, delivery_at: inDays(days) })
  const [his, hers] = [await customer(karim.id), await customer(sara.id)]
  // Both requests are sent at once for the same room and time. Either may win, but not both.
  const answers = await Promise.all([
    karim.post(at, { customer_id: his, result: 'interested', ...meeting(2) }),
    sara.post(at, { customer_id: hers, result: 'interested', ...meeting(2) }),
  ])
  expect(answers.map(({ status }) => status).sort()).toEqual([200, 422])
  // Names the two members by who got the room, so the rest of the test holds whichever request
  // came first.
  const [[first, firstOf], [second, secondOf]] =
    answers[0].status === 200
      ? ([
          [karim, his],
          [sara, hers],
        ] as const)
      : ([
          [sara, hers],
          [karim, his],
        ] as const)
  // The new meeting starts about 14 minutes after his first one in the same room. It does not
  // clash with it, because planning again with the same customer completes the earlier follow-up.
  await call(first, firstOf, meeting(2.01))
  // The room is still refused at the old time, as the meeting shortly after it is too close.
  expect(
    (await second.post(at, { customer_id: secondOf, result: 'interested', ...meeting(2) })).body.errors,
  ).toHaveProperty('meeting_room_id')
  // Putting the meeting off to day 4 frees the room around day 2, which the second member then
  // takes.
  const later = await call(first, firstOf, meeting(4))
  await call(second, secondOf, meeting(2))

  // Without the later action, both would meet there at the same time.
  expect((await owner.delete(`${at}/${later.id}`)).status).toBe(409)
  // Clearing the date has the same effect as deleting: his meeting at 2.01 would be open again
  // beside the other one at 2.
  expect((await first.put(`${at}/${later.id}`, { delivery_at: null })).status).toBe(409)
  // Once the second member has moved to day 6, the reopened meeting meets nobody and the delete
  // goes through.
  await call(second, secondOf, meeting(6))
  expect((await owner.delete(`${at}/${later.id}`)).status).toBe(200)
})

// Follows one customer through new, moved and deleted calls. Open follow-ups, first and last call
// and progress must fit the calls that remain after each step.
test("a customer's actions settle what was due, and his progress is the highest that he has reached", async () => {
  const { owner, karim, customer, call } = await office()
  const [id, other] = [await customer(karim.id), await customer(karim.id)]
  // Gives the delayed actions first and the scheduled ones second, as lists of ids.
  const lists = () => Promise.all(['delayed', 'scheduled'].map(list => idsAt(karim, `modules/crm/${list}-actions`)))
  const stored = async (of = id) => (await owner.get(`${customersAt}/${of}`)).body.data

  // Due two days ago, so it counts as delayed from the moment it is saved.
  const missed = await call(karim, id, { result: 'request_quotation', delivery_at: inDays(-2) })
  expect(await lists()).toEqual([[missed.id], []])
  // The date inside result_data becomes the follow-up for this result. Planning anew settles the
  // delayed one.
  const next = await call(karim, id, { result: 'call_back', result_data: { date: inDays(3) } })
  expect(await lists()).toEqual([[], [next.id]])
  // Calling back is a lower step than asking for a quotation, so the progress stays where the
  // earlier call had brought it.
  expect(await stored()).toMatchObject({
    first_call_id: missed.id,
    last_call_id: next.id,
    crm_progress: 'request_quotation',
  })
  // Settling a follow-up changes the earlier call's row, but must not look like an edit by a user.
  expect((await karim.get(`${at}/${missed.id}`)).body.data.updated_at).toBe(missed.created_at)

  const range = (from: number, to: number) =>
    `modules/crm/dated-actions?date_range[]=${inDays(from)}&date_range[]=${inDays(to)}`
  // The follow-up in three days lies within the range from 2 to 4, but it is not delayed, so
  // adding that state finds nothing.
  expect([await idsAt(karim, range(2, 4)), await idsAt(karim, `${range(2, 4)}&state=delayed`)]).toEqual([[next.id], []])

  // A call that plans nothing leaves open what is due on a later day.
  const unanswered = await call(karim, id, { result: 'no_answer' })
  expect(await lists()).toEqual([[], [next.id]])
  await owner.delete(`${at}/${unanswered.id}`)

  // Moving the call recounts both customers: the old one has his delayed follow-up open again, and
  // the new one takes over the planned action and its progress.
  await karim.put(`${at}/${next.id}`, { customer_id: other })
  expect(await lists()).toEqual([[missed.id], [next.id]])
  expect((await stored(other)).crm_progress).toBe('negotiating')
  // This was the last call left with the customer, so everything derived from his calls goes back
  // to null and he counts as not called.
  await owner.delete(`${at}/${missed.id}`)
  expect(await stored()).toMatchObject({ first_call_id: null, last_call_id: null, crm_progress: null })
  expect(await idsAt(owner, `${customersAt}?calls_count=not_called`)).toEqual([id])
})

// A row gives the actions in order of time and then the positions of those whose follow-up stays
// open, latest first. The moments are in UTC, while the day is counted in Cairo, two hours ahead
// in winter. An action at 21:30 is at 23:30 there and leaves a follow-up of 22:30 open, since that
// falls on the next day. One at 22:30 is already at 00:30 and completes what is due that same day
// at 08:00.
test.each<[string, [created: string, due?: string, member?: number][], number[]]>([
  [
    'stays when somebody else plans too',
    [
      ['12-20 09:00', '01-03 10:00'],
      ['12-21 09:00', '01-05 10:00', 2],
    ],
    [1, 0],
  ],
  [
    'gives way to what its member plans next',
    [
      ['12-20 09:00', '01-03 10:00'],
      ['12-21 09:00', '01-02 10:00'],
    ],
    [1],
  ],
  ['is done on its day, also before its hour', [['12-20 09:00', '12-21 18:00'], ['12-21 09:00']], []],
  // In Cairo the day ends at 22:00.
  ['stays on the evening before', [['12-20 09:00', '12-21 22:30'], ['12-21 21:30']], [0]],
  ['is done after midnight in Cairo', [['12-20 09:00', '12-22 08:00'], ['12-21 22:30']], []],
])('what is planned with a customer %s', (_, actions, open) => {
  // Short dates in January belong to 2027 and the others to 2026, so the cases can plan across the
  // turn of the year.
  const at = (text: string) => new Date(`${text.startsWith('01') ? 2027 : 2026}-${text.replace(' ', 'T')}Z`)
  // The position in the list serves as id, and an action belongs to member 1 unless the case names
  // another.
  const known = actions.map(([created, due, member = 1], id) => ({
    id,
    created_at: at(created),
    follow_up_at: due ? at(due) : null,
    member,
  }))
  expect(openFollowUps(known, 'Africa/Cairo')).toEqual(open)
})

test('where visits are checked, one is refused far away with both places, and accepted at the door', async () => {
  const { owner, karim, customer, call } = await office()
  const customer_id = await customer(karim.id, { location: '30.05,31.25' })
  const visit = (location?: object) =>
    karim.post(at, { customer_id, result: 'interested', action_type: 'visit', location })
  // Made from far away while nothing is checked yet, to see later that the setting does not spoil
  // older visits.
  const unchecked = (await visit({ lat: 31, lng: 30 })).body.data
  await owner.post('modules/settings', { group: 'crm', key: 'visit_location_strict', value: true })

  // 0.01 degrees of latitude are about 1.112 kilometres. The answer holds the place sent with the
  // visit, the customer's own place under the checkin_geo names, and the distance.
  expect(await visit({ lat: 30.06, lng: 31.25 })).toMatchObject({
    status: 422,
    body: {
      data: {
        latitude: 30.06,
        longitude: 31.25,
        checkin_geo_latitude: 30.05,
        checkin_geo_longitude: 31.25,
        distance: 1.112,
      },
    },
  })
  // With the check on, leaving out the location is refused too; otherwise it would be a way round
  // the rule.
  expect((await visit()).status).toBe(422)
  // 0.001 degrees are about 111 metres, which is near enough.
  expect((await visit({ lat: 30.051, lng: 31.25 })).status).toBe(200)
  // Changing only the notes does not check the old visit again, and its distant location is kept.
  expect((await karim.put(`${at}/${unchecked.id}`, { notes: 'From the office' })).body.data.location).toEqual({
    lat: 31,
    lng: 30,
  })
  // A phone call that is turned into a visit later is checked like a new visit.
  const phoned = await call(karim, customer_id)
  expect((await karim.put(`${at}/${phoned.id}`, { is_visit: true, location: { lat: 31, lng: 30 } })).status).toBe(422)
})

test('a call has one order, and both keep their customer', async () => {
  const { owner, customer, call } = await office()
  const [customer_id, other] = [await customer(owner.id), await customer(owner.id)]
  const { id: saleable_id } = await call(owner, customer_id)
  const order = (customer_id: number) =>
    owner.post(ordersAt, {
      customer_id,
      saleable_type: modelClass.crmCall,
      saleable_id,
      items: [{ name: 'Fitting', quantity: 1, currency_price: 1000 }],
    })
  // The three run one after another: the first names a customer who is not the call's, the second
  // fits, and the third finds that the call already has its order.
  const answers = [await order(other), await order(customer_id), await order(customer_id)]
  expect(answers.map(({ status }) => status)).toEqual([409, 200, 409])
  const { id } = answers[1].body.data
  // A second call may name the same order. Its customer is then fixed until the last of the two
  // calls has let it go.
  const later = await call(owner, customer_id, { sales_order_id: id })
  // Only one of the two links is gone, so changing the order's customer is still refused.
  await owner.put(`${at}/${saleable_id}/sync-sales-order`, { sales_order_id: null })
  expect((await owner.put(`${ordersAt}/${id}`, { customer_id: other })).status).toBe(422)
  await owner.put(`${at}/${later.id}/sync-sales-order`, { sales_order_id: null })
  expect((await owner.put(`${ordersAt}/${id}`, { customer_id: other })).status).toBe(200)
})

test('naming the order of somebody else takes the right to change it', async () => {
  const { owner, member, customer, call } = await office()
  // Sees calls and reports of others and can sell, but has no key to change orders that are not
  // her own.
  const reader = await member([...selling, 'crm_view_others_reports', 'crm_calls_view_all'])
  const customer_id = await customer(reader.id)
  const items = [{ name: 'Fitting', quantity: 1, currency_price: 1000 }]
  const sell = (by: Caller, more = {}) => by.create(ordersAt, { customer_id, items, ...more })
  // Both orders belong to the owner. On the second the reader is an approver, which must not be
  // enough to name it.
  const [his, asked] = [await sell(owner), await sell(owner, { approvers: [reader.id] })]
  const { id } = await call(reader, customer_id)
  // The picker offers only what can be named.
  const offered = async () => (await reader.get(`${ordersAt}?customer_id=${customer_id}&for_call_of=${reader.id}`)).body
  expect((await offered()).total).toBe(0)
  const name = async (order: { id: number }) =>
    (await reader.put(`${at}/${id}/sync-sales-order`, { sales_order_id: order.id })).status
  expect([await name(his), await name(asked), await name(await sell(reader))]).toEqual([422, 422, 200])
  // The refused attempt has not passed the order to the reader.
  expect((await owner.get(`${ordersAt}/${asked.id}`)).body.data.member_id).toBe(owner.id)
  // Only the order she made herself is offered, which matches the one that was accepted above.
  expect((await offered()).total).toBe(1)
})

// Two calls share one order of 1,000 and collect 300 and 200 of it. Lists may show the whole sale
// beside both, but reports must count it once.
test('an order is the sale of its first call, each call collects its own part, and nothing counts twice', async () => {
  const { here, owner, mona, karim, sara, customer, call } = await office()
  const customer_id = await customer(karim.id)
  const first = await call(karim, customer_id, { tags: ['Fair'] })
  // Names the call to which a payment is credited.
  const from = ({ id }: { id: number }) => ({ completable_type: modelClass.crmCall, completable_id: id })
  const { data: order } = (
    await karim.post(ordersAt, {
      customer_id,
      saleable_type: modelClass.crmCall,
      saleable_id: first.id,
      payment_type: 'installment',
      items: [{ name: 'Fitting', quantity: 1, currency_price: 1000 }],
    })
  ).body
  // Made by the owner, assigned to Sara and with Karim's customer, so that reports have to tell
  // these three members apart. Its follow-up is three days late.
  const second = await call(owner, customer_id, {
    result: 'delivered',
    delivery_at: inDays(-3),
    assigned_member_id: sara.id,
  })
  await owner.put(`${at}/${second.id}/sync-sales-order`, { sales_order_id: order.id })
  const plan = { payable_type: modelClass.salesOrder, payable_id: order.id, status: 'completed', pay_at: inDays(0) }
  await karim.post('modules/common/sales/scheduled-payments', { ...plan, amount: 300, ...from(first) })
  await owner.post('modules/common/sales/scheduled-payments', { ...plan, amount: 200, ...from(second) })

  // Reduces a row to what its own call collected and the full sales of the order.
  const sums = async (caller: Caller, query = '') =>
    (await caller.get(at + query)).body.data.map((row: any) => [
      row.completed_scheduled_payments_sum_amount,
      row.sales_order?.sales,
    ])
  expect(await sums(owner)).toEqual([
    [200, 1000],
    [300, 1000],
  ])
  // Mona sees both calls but none of the amounts. Filtering by minimum sales finds her nothing
  // either, as a match would tell her what the columns hide.
  expect(await sums(mona)).toEqual([
    [null, undefined],
    [null, undefined],
  ])
  expect([await sums(karim, '?minimum_sales=1000'), await sums(mona, '?minimum_sales=1000')]).toEqual([
    [[300, 1000]],
    [],
  ])
  // This call is with another customer, so the order does not fit it.
  const stranger = await call(karim, await customer(karim.id))
  expect((await karim.put(`${at}/${stranger.id}/sync-sales-order`, { sales_order_id: order.id })).status).toBe(422)

  // Runs one measure over a fact query, grouped by the member to whom the fact credits it. The
  // query holds the filters as a report would receive them.
  const byMember = (of: (scope: ReportScope) => SQL & Record<'member_id', SQL>, measure: string, query = {}) =>
    asOwner(here, context => {
      const scope = reportScope({ ...context, query }, [])
      return scope.map(sql`select member_id as key, ${sql.raw(measure)} as value from ${of(scope)} group by 1`)
    })
  // The sale belongs to the first call and its representative. The second call names the same
  // order but brings no sale, so asking for its result gives nothing.
  expect(await byMember(sales, 'sum(sales)', { tags: ['Fair'], master_call_only: 1 })).toEqual({ [karim.id]: 1000 })
  expect(await byMember(sales, 'sum(sales)', { result: 'delivered' })).toEqual({})
  // Payments go to whoever made the call that collected them, also when the sale is another
  // member's.
  expect(await byMember(payments, 'sum(collection)')).toEqual({ [karim.id]: 300, [owner.id]: 200 })
  // Karim made the first call with both of his customers; the owner's call was a second one and is
  // left out.
  expect(await byMember(scope => actions(scope, { first: true }), 'count(*)')).toEqual({ [karim.id]: 2 })
  expect(await byMember(actions, 'count(*)', { tags: ['Fair'] })).toEqual({ [karim.id]: 1 })
  // A delayed follow-up counts for its assigned member Sara and not for the owner who planned it.
  expect(await byMember(followUps, 'count(*) filter (where is_delayed)')).toEqual({ [sara.id]: 1 })
  expect(await byMember(clients, 'sum(step)')).toEqual({ [karim.id]: 4 })
  // The tag is on one call and the result on the other. The customer is still counted, because
  // both filters are met by his calls taken together.
  expect(await byMember(clients, 'count(*) filter (where has_sales)', { tags: ['Fair'], result: 'delivered' })).toEqual(
    { [karim.id]: 1 },
  )

  // With its first call gone, the order passes to the call that still names it, but the sale stays
  // with Karim.
  await owner.delete(`${at}/${first.id}`)
  expect((await owner.get(`${ordersAt}/${order.id}`)).body.data).toMatchObject({
    call_id: second.id,
    member_id: karim.id,
  })
})

test('a comment tells those whom the call concerns, and waits until everybody has answered', async () => {
  const { here, mona, karim, sara, customer, call } = await office()
  const { id } = await call(karim, await customer(karim.id))
  // The thread's address is the id and the model class in base64. That can contain +, / and =, so
  // it is encoded for the path.
  const thread = `modules/team/comments/${encodeURIComponent(btoa(`${id}~~${modelClass.crmCall}`))}`
  const waiting = (caller: Caller) => idsAt(caller, 'modules/crm/unanswered-calls')
  // Reads the notifications and empties the table, so a later call returns only what was sent
  // since. The first use merely clears what the preparation left.
  const told = () => asOwner(here, ({ db }) => db.delete(notifications).returning())

  await told()
  // Sara has nothing to do with the call until she is tagged in the next comment.
  expect((await sara.post(thread, { body: 'Hello' })).status).toBe(404)
  await mona.post(thread, { body: 'Any news?', tagged_member_ids: [karim.id, sara.id] })
  const notes = await told()
  // Both sides are sorted because the order in which people are told does not matter.
  expect(notes.map(({ user_id }) => user_id).sort()).toEqual([karim.user_id, sara.user_id].sort())
  expect(JSON.parse(notes[0].action!)).toEqual({
    type: 'click',
    component: 'CrmCallMemberCommentNotification',
    context: id,
  })
  // Being tagged puts the call among Sara's unanswered ones, but not into her ordinary list, and
  // she still may not change it.
  expect([await waiting(karim), await waiting(sara), await idsAt(sara, at)]).toEqual([[id], [id], []])
  expect((await sara.put(`${at}/${id}`, { notes: 'x' })).status).toBe(404)

  // Karim's answer tags nobody. It is reported to Mona alone, and the call leaves her unanswered
  // list although Sara has not written.
  await karim.post(thread, { body: 'Tomorrow' })
  expect((await told()).map(({ user_id }) => user_id)).toEqual([mona.user_id])
  expect(await waiting(mona)).toEqual([])
  // Sara can still open the call after the wait is over, and finds the comments of Mona and Karim
  // counted.
  expect((await sara.get(`${at}/${id}`)).body.data.member_comments_count).toBe(2)

  // He asks a colleague who has not written there yet. Once she has, thanks to her ask nothing more.
  await karim.post(thread, { body: 'Do you know?', tagged_member_ids: [sara.id] })
  expect(await waiting(mona)).toEqual([id])
  await sara.post(thread, { body: 'Yes' })
  // Sara's answer alone does not end the wait; the call leaves the list only when Karim has
  // written again.
  expect(await waiting(mona)).toEqual([id])
  await karim.post(thread, { body: 'Thanks', tagged_member_ids: [sara.id] })
  expect(await waiting(mona)).toEqual([])
})
