/*
 * Tests the hotel desk through its endpoints, from rooms, rates and stays to packages, their
 * orders and the reports. Every test starts with open(), which gives it a company with two
 * customers and one hotel, and helpers that are bound to them. The test then books stays, puts
 * them into packages or sells these, and compares the answers. Most helpers unwrap the answer and
 * throw if it failed, while book hands over the raw one, so that refusals can be checked. Steps
 * build on the ones before them, so their order within a test counts.
 */
import { modelClass } from '@contract/models'
import { eq, ne } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { expectSoundBooks } from '../../testing/books'
import type { Answer } from '../../testing/company'
import { upload } from '../../testing/spreadsheets'
import { company } from '../../testing/suite'
import { countries, states } from '../central/tables'
import { customerContacts, customers } from '../customers/tables'
import { stays } from './tables'

const path = 'modules/hms'
const orders = 'modules/common/resources/sales-orders'

const described = (city_id: number) => ({
  name: 'Coral Bay',
  address: 'Beach road 1',
  country_code: 'EG',
  city_id,
  mp_half_board_price: 40,
  contacts: [{ name: 'Hany', contact_phone: { value: '+201001112233', country: 'EG' } }],
})

const open = async () => {
  const here = await company()
  const { owner } = here
  const [lotus] = await asOwner(here, ({ db }) =>
    db
      .insert(customers)
      .values([
        { company_name: 'Lotus', country_code: 'EG', referral: 'Google', marketing_provider: 'Sunrise' },
        { company_name: 'Palm', country_code: 'EG', referral: 'Google' },
      ])
      .returning(),
  )
  // One place in Egypt and one outside it. The hotel lies in the first; the second serves to show
  // that a city has to belong to the country of its hotel.
  const [cairo, elsewhere] = await asOwner(here, ({ db }) =>
    Promise.all(
      [eq(countries.code, 'EG'), ne(countries.code, 'EG')].map(async ofCountry => {
        const all = db.select({ id: states.id }).from(states).innerJoin(countries, eq(countries.id, states.country_id))
        return (await all.where(ofCountry).limit(1))[0].id
      }),
    ),
  )
  // A setup step that fails stops the test here with the server's answer, instead of showing up
  // later as a missing id. Only status 200 counts as success.
  const made = async (answer: Promise<Answer>) => {
    const { status, body } = await answer
    if (status !== 200) throw new Error(JSON.stringify(body))
    return body.data
  }
  const at = await made(owner.post(`${path}/hotels`, described(cairo)))
  const below = `${path}/hotels/${at.id}`
  // Unless values give it a stock, such a room can be held once per night, and a second stay on
  // the same night is refused. Tests that need overlapping stays have to raise the stock.
  const newRoom = (values: object = {}) =>
    made(
      owner.post(`${below}/rooms`, {
        name: 'Garden',
        category: 'deluxe',
        type: ['single', 'double'],
        adults_number: 2,
        base_price: 50,
        ...values,
      }),
    )
  const clerk = (keys: Parameters<typeof here.member>[0] = {}) => here.member({ apps: ['hms'], ...keys })
  // The numbers are days of January 2026, written month first. The last is the day of departure,
  // so 10 and 12 make two nights. What is in more is spread last and can replace a date or the
  // room.
  const stay = (room: { id: number }, first: number, last: number, more: object = {}) => ({
    room_id: room.id,
    starts_at: `01/${first}/2026`,
    ends_at: `01/${last}/2026`,
    room_type: 'double',
    ...more,
  })
  const book = (room: { id: number }, first: number, last: number, more: object = {}, by = owner) =>
    by.post(`${below}/room-reservations`, stay(room, first, last, more))
  const pack = (values: object = {}, by = owner) =>
    made(by.post(`${path}/reservations`, { customer_id: lotus.id, is_hotel_reservation: true, ...values }))
  /** The order of a package, which will be paid later. */
  const sell = (sold: { id: number; model_name: string }, currency_price: number) =>
    made(
      owner.post(orders, {
        customer_id: lotus.id,
        saleable_type: sold.model_name,
        saleable_id: sold.id,
        payment_type: 'installment',
        items: [{ name: 'Hotel', quantity: 1, currency_price }],
      }),
    )
  return { here, owner, lotus, elsewhere, hotel: at, below, newRoom, clerk, book, pack, sell, made }
}

test('a stay costs what the teams of its maker pay, also when a colleague moves it', async () => {
  const { here, owner, below, newRoom, clerk, book, made } = await open()
  const room = await newRoom({ group_price: 250, days_rule_value: 7, days_rule_date: '2026-01-03' })
  // Mona gets into Desk, whose parent team Travel has a price for the first rate, so she pays 100
  // where Karim, who is in no team, pays the wholesale price of 90. The price of 70 on the second
  // rate names no team and reaches neither of them.
  const [mona, karim] = [await clerk(), await clerk()]
  const team = async (name: string, member_ids: number[], parent_team_id?: number) =>
    (await made(owner.post('modules/team/teams', { name, member_ids, parent_team_id }))).id
  const travel = await team('Travel', [])
  await team('Desk', [mona.id], travel)

  const rate = (starts_at: string, ends_at: string, wholesale_price: number, group_price: number) =>
    made(
      owner.post(`${below}/room-rates`, {
        room_id: room.id,
        room_type: 'double',
        starts_at,
        ends_at,
        retail_price: 0,
        wholesale_price,
        group_price,
      }),
    )
  const [first, second] = [
    await rate('01/01/2026', '01/11/2026', 90, 300),
    await rate('2026-01-12', '2026-01-20', 80, 0),
  ]
  expect(first).toMatchObject({ starts_at: '2026-01-01', ends_at: '2026-01-11' })
  await made(owner.post(`${below}/room-rates/${first.id}/prices`, { amount: 100, team_ids: [travel] }))
  await made(owner.post(`${below}/room-rates/${second.id}/prices`, { amount: 70, team_ids: [] }))

  // The stay is deleted at once, because the room has place for one and the next price asks for
  // some of the same nights.
  const price = async (from: number, to: number, more: object, by: typeof owner) => {
    const saved = await made(book(room, from, to, more, by))
    await owner.delete(`${below}/room-reservations/${saved.id}`)
    return saved.price
  }
  // The sums fit if a night goes by the rate that holds on the morning after it. From 10 to 13
  // Mona pays 100 + 80 + 80 = 260 and Karim 90 + 80 + 80 = 250. From 19 to 22 the second rate
  // covers one night and the base price the others: 80 + 50 + 50 = 180. No rate is for a single,
  // so that costs 3 times 50. The group stays 14 nights, twice the rule of 7 days: 300 from the
  // first rate, then 250 from the room, as the second rate has 0.
  expect([
    await price(10, 13, {}, mona),
    await price(10, 13, {}, karim),
    await price(19, 22, {}, mona),
    await price(10, 13, { room_type: 'single' }, mona),
    await price(10, 24, { booking_type: 'group' }, karim),
  ]).toEqual([260, 250, 180, 150, 550])

  const { id } = await made(book(room, 10, 13, {}, mona))
  // Karim makes the changes, but the price remains that of Mona's teams: nights 9, 10 and 11 cost
  // 100 + 100 + 80 = 280.
  const changed = async (values: object) => (await made(karim.put(`${below}/room-reservations/${id}`, values))).price
  expect(await changed({ starts_at: '01/09/2026', ends_at: '01/12/2026' })).toBe(280)
  await owner.put(`${below}/room-rates/${first.id}`, { wholesale_price: 10 })
  await made(owner.post(`${below}/room-rates/${first.id}/prices`, { amount: 60, team_ids: [travel] }))
  // The first rate is now 60 for Travel, but nights that were agreed before keep their price: all
  // three still cost 280, and the first two of them 200.
  expect([await changed({ adults_number: 2 }), await changed({ ends_at: '01/11/2026' })]).toEqual([280, 200])
  // Who leaves early or changes rooms, and then does not, pays what was agreed. A night more is sold at today's price.
  expect([await changed({ ends_at: '01/12/2026' }), await changed({ room_type: 'single' })]).toEqual([280, 150])
  // Night 8 is new and costs today's 60. Nights 9 and 10 keep their 100 each, although the stay
  // was a single in between.
  expect(await changed({ room_type: 'double', starts_at: '01/08/2026', ends_at: '01/11/2026' })).toBe(260)
  // Older stays have stored one price for all nights.
  await asOwner(here, ({ db }) => db.update(stays).set({ price: 300, night_prices: null }).where(eq(stays.id, id)))
  expect(await changed({ ends_at: '01/10/2026' })).toBe(200)

  const search = `${path}/rooms/availability?checkin_range[]=2026-02-01&checkin_range[]=2026-02-03`
  const [found] = (await mona.get(search)).body.data
  expect(found.rates.map((one: any) => one.price)).toEqual([{ amount: 60 }, null])
})

test('a room is free as long as on no night more stays hold it than there are', async () => {
  const { owner, hotel, below, newRoom, book } = await open()
  const room = await newRoom({ stock: 2 })
  const free = async (from: number, to: number) =>
    (await owner.get(`${path}/rooms/availability?checkin_range[]=2026-01-${from}&checkin_range[]=2026-01-${to}`)).body
      .total
  await book(room, 10, 12)
  await book(room, 12, 14)
  // One stay leaves on the 12th and the next arrives that day, so each night is held once and one
  // of the two rooms is left for the whole span.
  expect(await free(10, 14)).toBe(1)
  const third = (await book(room, 11, 13)).body.data
  // The third stay holds nights 11 and 12 and fills both rooms there. Nights 10 and 13 still have
  // one stay each.
  expect([await free(10, 11), await free(11, 12), await free(12, 13), await free(13, 14)]).toEqual([1, 0, 0, 1])
  const refused = await book(room, 10, 14)
  expect([refused.status, refused.body.message]).toEqual([409, expect.stringContaining('2026/01/11')])

  // Arriving on the 13th, its day of departure, would leave the stay without a night. That is a
  // fault in the input and gives 422, not the 409 of a full room.
  expect((await owner.put(`${below}/room-reservations/${third.id}`, { starts_at: '2026-01-13' })).status).toBe(422)
  // A declined stay holds no room, so the fourth fits in. Taking the refusal back is checked like
  // a new booking: on night 11 it would be the third stay for two rooms.
  await owner.put(`${below}/room-reservations/${third.id}`, { declined_at: new Date() })
  const fourth = (await book(room, 10, 14)).body.data
  expect((await owner.put(`${below}/room-reservations/${third.id}`, { declined_at: null })).status).toBe(409)
  // A smaller stock is only held against stays that end after today, so a room can have more past
  // stays than places. A change that moves neither the nights nor the room must still go through
  // then.
  await owner.put(`${below}/rooms/${room.id}`, { stock: 1 })
  expect((await owner.put(`${below}/room-reservations/${fourth.id}`, { adults_number: 2 })).status).toBe(200)

  const wrong = async (more: object) => Object.keys((await book(room, 20, 22, more)).body.errors ?? {})
  expect([
    await wrong({ room_type: 'family' }),
    await wrong({ adults_number: 3, children_number: 1 }),
    await wrong({ ends_at: '01/20/2026' }),
    await wrong({ room_id: 999_999 }),
  ]).toEqual([['room_type'], ['adults_number', 'children_number'], ['ends_at'], ['room_id']])
  for (const used of [`${below}/rooms/${room.id}`, `${path}/hotels/${hotel.id}`])
    expect((await owner.delete(used)).status).toBe(409)
})

test('of two who book the last room at once one is refused; and who may not approve approves nothing', async () => {
  const { below, newRoom, clerk, book } = await open()
  const room = await newRoom()
  const [mona, omar] = [await clerk(), await clerk({ keys: ['hms_approves_room_reservations'] })]
  const approval = { approved_at: '2026-01-01T10:00:00Z', payment_due_at: '2026-01-05T10:00:00Z' }
  // Both need night 11 in the only room. takeTurns makes one wait for the other, and the later one
  // then counts two stays for one room. Which of them wins is open, so the statuses are sorted
  // before they are compared.
  const both = await Promise.all([book(room, 10, 12, approval, mona), book(room, 11, 13, approval, mona)])
  expect(both.map(({ status }) => status).sort()).toEqual([200, 409])

  const { id, ...made } = both.find(({ status }) => status === 200)!.body.data
  expect(made).toMatchObject({ approved_at: null, payment_due_at: null, is_24_hour_approve: true, is_retail: false })
  const put = async (by: typeof mona, values: object) =>
    (await by.put(`${below}/room-reservations/${id}`, values)).body.data
  // With a date for the payment, the approval still waits for the money. Without one, as in Omar's
  // next approval below, it is complete at once.
  expect(await put(omar, approval)).toMatchObject({ is_due_payment_approve: true, is_fully_approved: false })
  const moved = { starts_at: '01/20/2026', ends_at: '01/22/2026', approved_at: null, declined_at: new Date() }
  // The move takes Omar's approval away. Mona can decline as little as she can approve: the
  // declined_at that she sends is ignored without an error.
  expect(await put(mona, moved)).toMatchObject({ approved_at: null, declined_at: null, starts_at: '2026-01-20' })
  expect(await put(omar, { ...approval, payment_due_at: null })).toMatchObject({ is_fully_approved: true })
  expect(await put(omar, { declined_at: new Date() })).toMatchObject({ is_canceled: true, approved_at: null })
})

test.each([
  ['that is canceled', { hotel_reservation_status: 'cancelled' }, { hotel_reservation_status: 'confirmed' }],
  ['without its hotel', { is_hotel_reservation: false }, { is_hotel_reservation: true }],
])('a package %s frees its room, and takes it back only while that is free', async (_, off, on) => {
  const { owner, newRoom, book, pack } = await open()
  const room = await newRoom()
  const { id } = (await book(room, 10, 12)).body.data
  const { id: sold } = await pack({ is_hotel_reservation: false })
  // The package was made without a hotel. Attaching a stay turns it into one with a hotel;
  // otherwise the stay would hold no room, and the booking that follows would not be refused.
  const attached = await owner.post(`${path}/reservations/${sold}/attach-room-reservation`, { room_reservation_id: id })
  const figures = attached.body.data
  expect(figures).toMatchObject({ rooms_no: 1, room_type: '1 double', nights_no: 2, hotel: { name: 'Coral Bay' } })
  expect((await book(room, 11, 12)).status).toBe(409)
  const become = async (values: object) => (await owner.put(`${path}/reservations/${sold}`, values)).status
  expect(await become(off)).toBe(200)
  const other = (await book(room, 11, 12)).body.data
  expect(await become(on)).toBe(409)
  // Detaching is refused too: without its package the stay would hold its room by itself again,
  // and night 11 has gone to the other stay.
  const detached = await owner.post(`${path}/reservations/${sold}/detach-room-reservation`, { room_reservation_id: id })
  expect(detached.status).toBe(409)
  await owner.delete(`${path}/hotels/${other.hotel.id}/room-reservations/${other.id}`)
  expect(await become(on)).toBe(200)
})

test('a form that was opened before a colleague attached a stay drops none, and a stay is of one package', async () => {
  const { owner, below, newRoom, book, pack } = await open()
  const room = await newRoom({ stock: 9 })
  const stays = [await book(room, 10, 12), await book(room, 9, 13), await book(room, 9, 20)].map(
    ({ body }) => body.data.id,
  )
  const opened = await pack({ room_reservation_ids: [stays[0]], price: 0 })
  const act = (action: string, id: number) =>
    owner.post(`${path}/reservations/${opened.id}/${action}-room-reservation`, { room_reservation_id: id })
  // The package spans from the first arrival on the 9th to the last departure on the 13th. That
  // makes 4 nights, not the sum of the nights of its stays.
  expect((await act('attach', stays[1])).body.data).toMatchObject({ rooms_no: 2, nights_no: 4 })

  // The form still lists the first stay alone. Leaving out the second does not detach it; that
  // takes the detach action.
  const saved = (await owner.put(`${path}/reservations/${opened.id}`, { ...opened, notes: 'Sea view' })).body.data
  expect(saved).toMatchObject({ notes: 'Sea view', rooms_no: 2, room_reservation_ids: stays.slice(0, 2), nights_no: 4 })
  expect(
    (
      await pack({ room_reservation_ids: [] }).then(({ id }) =>
        owner.put(`${path}/reservations/${id}`, { room_reservation_ids: [stays[1]] }),
      )
    ).status,
  ).toBe(409)

  // The second stay now runs from 11 to 13 and the first still arrives on the 10th, so the package
  // spans 3 nights. It follows its stays without being saved itself.
  await owner.put(`${below}/room-reservations/${stays[1]}`, { starts_at: '2026-01-11', ends_at: '2026-01-13' })
  expect((await owner.get(`${path}/reservations/${opened.id}`)).body.data).toMatchObject({
    // Noon in Cairo.
    arrives_at: '2026-01-10T10:00:00.000Z',
    nights_no: 3,
  })
  await owner.delete(`${below}/room-reservations/${stays[1]}`)
  expect((await act('detach', stays[1])).body.data).toMatchObject({ rooms_no: 1, nights_no: 3 })
})

test('a package that was opened before a colleague added a trip drops none', async () => {
  const { owner, pack } = await open()
  const opened = await pack({ is_internal_trips_reservation: true, trips: [{ name: 'Reef', price: 40 }] })
  const save = (body: object) => owner.put(`${path}/reservations/${opened.id}`, body)
  // This save gives the package a new version, while opened still carries the old one, so the save
  // after it is refused. An outdated list of trips is not merged, unlike an outdated list of
  // stays.
  const { version, trips } = (await save({ ...opened, trips: [...opened.trips, { name: 'Desert' }] })).body.data
  expect((await save({ ...opened, notes: 'Sea view' })).status).toBe(409)
  expect((await save({ version, trips, notes: 'Sea view' })).body.data.trips).toHaveLength(2)
})

test('a package has one order, which reports tell as its money: with the tax that profit does not count', async () => {
  const { here, owner, newRoom, book, pack, clerk, lotus, made } = await open()
  const room = await newRoom({ base_price: 130 })
  const { id } = (await book(room, 10, 12)).body.data
  // The order below charges what this package comes to: two nights at 130 and half board at 40 for
  // the whole stay make 300, beside 120 for transport and 75 for the trip.
  const sold = await pack({
    room_reservation_ids: [id],
    meal_plan: 'half_board',
    is_transportation_reservation: true,
    transportation_price: 120,
    is_internal_trips_reservation: true,
    trips: [{ id: 'new-1', name: 'Giftun island', price: 75, starts_at: '2026-01-11T08:00:00Z' }],
  })
  const [trip] = sold.trips
  expect(trip.model_name).toBe(modelClass.hmsReservationTrip)
  // The prices add up to 495, and 14 percent tax on them is 69.30, so the order comes to 564.30.
  // With 300 paid, 264.30 are due. The costs are 380, which leaves a profit of 115 once the tax is
  // taken off. The reports below are checked against these numbers.
  const order = {
    customer_id: lotus.id,
    saleable_type: sold.model_name,
    saleable_id: sold.id,
    tax_type: 'percentage',
    items: [
      { name: 'Hotel', quantity: 1, currency_price: 300, currency_cost: 250, tax_value: 14 },
      { name: 'Transport', quantity: 1, currency_price: 120, currency_cost: 90, tax_value: 14 },
      {
        itemizable_type: trip.model_name,
        itemizable_id: trip.id,
        name: `(${sold.id}) #${trip.id}`,
        quantity: 1,
        currency_price: 75,
        currency_cost: 40,
        tax_value: 14,
      },
    ],
    payment_type: 'installment',
  }
  // Both are sent at the same time, when the package has no order yet; still only one may become
  // its order.
  const both = await Promise.all([owner.post(orders, order), owner.post(orders, order)])
  expect(both.map(({ status }) => status).sort()).toEqual([200, 409])
  const { id: order_id } = both.find(({ status }) => status === 200)!.body.data
  expect((await owner.delete(`${path}/reservations/${sold.id}`)).status).toBe(409)
  const toAnother = await owner.put(`${orders}/${order_id}`, { customer_id: lotus.id + 1 })
  expect(toAnother.body.errors).toHaveProperty('customer_id')
  await made(
    owner.post('modules/common/sales/scheduled-payments/bulk', {
      payable_type: modelClass.salesOrder,
      payable_id: order_id,
      payments: [{ amount: 300, status: 'completed', pay_at: new Date() }],
    }),
  )

  // Access goes in steps: the app alone opens no report, the key opens the overview and the
  // payments, and the profit stays closed even to those who have the key.
  const [seller, reader] = [await clerk(), await clerk({ keys: ['hms_view_reports'] })]
  expect((await seller.get(`${path}/reports/overview`)).status).toBe(403)
  const report = async (name: string, by = owner) => (await by.get(`${path}/reports/${name}`)).body
  expect((await report('reservations', reader)).data).toMatchObject([
    { client_name: 'Lotus', payment_total: 564.3, paid_amount: 300, due_amount: 264.3, hotel_name: 'Coral Bay' },
  ])
  const { sales_order } = (await report('reservations-profit')).data[0]
  expect(sales_order.sales - sales_order.tax - sales_order.costs).toBeCloseTo(115)
  expect((await reader.get(`${path}/reports/reservations-profit`)).status).toBe(403)
  const overview = await report('overview', reader)
  expect(overview).toMatchObject({
    hotels: 1,
    hotelRooms: 1,
    hotelRoomsReservations: 1,
    reservationTrips: [{ status: 'not_confirmed', total: 1 }],
    totalSales: { total_sales: 564.3, total_due: 264.3, total_costs: 380, total_extra_costs: 0 },
    totalCollection: { amount: 300 },
  })
  expect(Object.keys((await report('marketing-agency-sales')).sales)).toEqual(['Sunrise'])
  expect(await report('monthly-room-reservations?month=2026-01-15T00:00:00Z')).toEqual({
    Lotus: [{ company: 'Lotus', starts_at: '2026-01-10', total_nights: 2, total_reservations: 1 }],
  })
  const due = await report('client-due-payments?payment_status=completed')
  expect(due).toMatchObject({ customers: [{ company_name: 'Lotus' }], records: { total: 1, data: [{ amount: 300 }] } })

  expect((await owner.get(`${path}/reservations/${sold.id}`)).body.data.sales_order_id).toBe(order_id)
  await expectSoundBooks(here)
})

test('copies take rates and team prices along, and a rate for many rooms reaches all or none', async () => {
  const { owner, elsewhere, below, newRoom, made } = await open()
  const room = await newRoom({ name: 'Sea' })
  const values = { room_type: 'double', starts_at: '2026-04-03', ends_at: '2026-04-30' }
  const prices = { retail_price: 0, wholesale_price: 70, group_price: 0 }
  const rate = await made(owner.post(`${below}/room-rates`, { ...values, ...prices, room_id: room.id }))
  const { id: team } = await made(owner.post('modules/team/teams', { name: 'Travel' }))
  await made(owner.post(`${below}/room-rates/${rate.id}/prices`, { amount: 60, team_ids: [team] }))
  const copies = await made(owner.post(`${below}/rooms/${room.id}/duplicate`, { range: [5, 6] }))
  expect(copies.map(({ name }: any) => name)).toEqual(['Sea 5', 'Sea 6'])
  const ratesOf = async (id: number) => (await owner.get(`${below}/room-rates?room_id=${id}`)).body.data
  const [copied] = await ratesOf(copies[1].id)
  expect((await owner.get(`${below}/room-rates/${copied.id}/prices`)).body.data).toMatchObject([
    { amount: 60, teams: [{ id: team }] },
  ])
  const copy = (body: object) => owner.post(`${below}/rooms/${room.id}/duplicate`, body)
  // Two statuses of 422 add up to 844: 51 copies at once are refused, and so is an empty name.
  expect((await copy({ range: [1, 51] })).status + (await copy({ names_array: [''] })).status).toBe(844)

  const single = await newRoom({ type: ['single'] })
  const bulk = (type: string, ...room_ids: number[]) =>
    owner.post(`${below}/room-rates/bulk`, { ...values, ...prices, type, room_ids })
  const ids = [room, ...copies].map(({ id }) => id)
  expect((await bulk('range', room.id, single.id)).body.errors).toHaveProperty('room_type')
  expect((await bulk('bulk', ...ids, 999_999)).body.errors).toHaveProperty('room_ids')
  // Only the first rate is there. Both refused calls named this room, which was fit for the rate,
  // and neither left one behind.
  expect((await ratesOf(room.id)).length).toBe(1)
  // A range names its first and last room and takes in what lies between, so two ids give three
  // rates. The single room was made after the copies and lies outside.
  expect((await bulk('range', ids[0], ids[2])).body.data.length).toBe(3)

  expect((await owner.post(`${path}/hotels`, described(elsewhere))).body.errors).toHaveProperty('city_id')
})

test('hotels and rooms come from spreadsheets, whole or not at all', async () => {
  const { owner, below } = await open()
  const send = async (to: string, rows: Parameters<typeof upload>[0]) => owner.post(to, await upload(rows))
  const head = ['Name', 'Address', 'Country', 'City', 'Contact Name', 'Contact Phone', 'Wi-Fi']
  const sphinx = ['Sphinx Inn', 'Pyramids road', 'EG', 'Giza', 'Aya', '01001112244', 'Yes']
  // One unknown city refuses the whole sheet. Sphinx Inn is not kept from it either: it can be
  // imported right after, and the list further below shows it just once.
  expect(
    (await send(`${path}/hotels/import`, [head, sphinx, ['No place', 'x', 'EG', 'Atlantis', 'A', '010']])).status,
  ).toBe(422)
  // Macao has no provinces. Egypt has, so a hotel there names one.
  const lisboa = ['Lisboa', 'Avenida', 'MO', '', 'Rui', '+853 2888 3888', 'No']
  expect(await send(`${path}/hotels/import`, [head, sphinx, lisboa])).toMatchObject({ status: 200 })
  // The Lisboa row that passed a moment ago is refused now that the hotel exists. The head counts
  // as row 1, so the only row of data is row_2.
  for (const wrong of [lisboa, ['Nowhere', 'x', 'EG', '', 'A', '01001112244', 'No']])
    expect((await send(`${path}/hotels/import`, [head, wrong])).body.errors).toEqual({ row_2: [expect.any(String)] })
  const listed = (await owner.get(`${path}/hotels?name=sphinx&contact_name=aya`)).body.data
  expect(listed).toMatchObject([{ wifi: 'free', primary_contact: { name: 'Aya' }, city: { name: 'Giza' } }])

  const columns = ['name', 'category', 'room_type', 'base_price', 'adults_number', 'children_number', 'big_beds']
  expect(
    await send(`${below}/rooms/import`, [columns, ['Family', 'Deluxe', 'Family, double', 90, 4, 2, 2]]),
  ).toMatchObject({ status: 200 })
  expect((await owner.get(`${below}/rooms?search=Family`)).body.data).toMatchObject([
    { type: ['double', 'family'], bed_num: 2, base_price: 90, category: 'deluxe' },
  ])
})

test('a package that was sold tells what its rooms cost more since, until its order charges it', async () => {
  const { owner, below, newRoom, book, pack, sell, made } = await open()
  const room = await newRoom({ base_price: 1000, stock: 2 })
  const stays = [await made(book(room, 10, 12)), await made(book(room, 10, 12))]
  const sold = await pack({ room_reservation_ids: stays.map(({ id }) => id) })
  const change = (values: object, { id } = stays[0]) => made(owner.put(`${below}/room-reservations/${id}`, values))
  await change({ declined_at: new Date() }, stays[1])
  const stored = async () => (await owner.get(`${path}/reservations/${sold.id}`)).body.data
  expect(await stored()).toMatchObject({ rooms_no: 1, room_type: '1 double' })

  const order = await sell(sold, 2000)
  await made(
    owner.post('modules/common/sales/scheduled-payments/bulk', {
      payable_type: modelClass.salesOrder,
      payable_id: order.id,
      payments: [{ amount: 2000, status: 'completed', pay_at: new Date() }],
    }),
  )
  const approval = { approved_at: new Date(), payment_due_at: new Date() }
  // The declined stay costs nothing, so the order of 2,000 charges all that the package comes to.
  // It is paid in full, and the payment date no longer holds the approval back.
  expect(await change(approval)).toMatchObject({ is_fully_approved: true })

  // Two more nights make 4,000, while the order charges 2,000. The approval waits for a payment
  // again, and beyond_order tells the 2,000 between the two.
  expect(await change({ ends_at: '01/14/2026', ...approval })).toMatchObject({
    is_due_payment_approve: true,
    price: 4000,
  })
  expect(await stored()).toMatchObject({ beyond_order: 2000 })
  await made(owner.put(`${orders}/${order.id}`, { items: [{ name: 'Hotel', quantity: 1, currency_price: 4000 }] }))
  expect(await stored()).toMatchObject({ beyond_order: 0 })
  expect(await change({ adults_number: 2, ...approval })).toMatchObject({ is_due_payment_approve: true })
})

test('a package compares all that it charges with its order, and tells when that outlives it', async () => {
  const { owner, hotel, below, newRoom, book, pack, sell, made } = await open()
  const stay = await made(book(await newRoom({ base_price: 1000 }), 10, 12))
  const trips = [{ name: 'Luxor', price: 500, status: 'confirmed' }]
  const sold = await pack({
    room_reservation_ids: [stay.id],
    hotel_id: hotel.id,
    meal_plan: 'half_board',
    is_internal_trips_reservation: true,
    trips,
  })
  // 2,540 are sold for 2,500, which stays agreed.
  const order = await sell(sold, 2500)
  const beyond = async () => (await owner.get(`${path}/reservations/${sold.id}`)).body.data.beyond_order
  const change = (values: object) => made(owner.put(`${path}/reservations/${sold.id}`, values))
  const charge = (currency_price: number, discount_value = 0) =>
    made(
      owner.put(`${orders}/${order.id}`, {
        discount_type: 'flat_rate',
        items: [{ name: 'All', quantity: 1, currency_price, discount_value }],
      }),
    )
  const seen = [await beyond()]
  // Runs one change and then notes beyond_order. The steps are awaited one after the other,
  // because each number builds on the state that the step before it left.
  const record = async (step: Promise<unknown>) => void (await step, seen.push(await beyond()))
  await record(made(owner.put(`${below}/room-reservations/${stay.id}`, { ends_at: '01/14/2026' })))
  await record(change({ trips: [...sold.trips, { name: 'Aswan', price: 300 }] }))
  await record(charge(2800))
  await record(charge(4800, 2000))
  await record(made(owner.put(below, { mp_half_board_price: 90 })))
  await record(change({ trips: [{ ...sold.trips[0], price: 900 }] }))
  await record(made(owner.put(`${below}/room-reservations/${stay.id}`, { ends_at: '01/11/2026' })))
  // Each number is what the package comes to, less what is charged, less what was agreed, which is
  // 40 at first. Two more nights give 4,540 - 2,500 - 40 = 2,000. Aswan adds 300, and the order
  // then charges 300 more. The 4,800 count without their discount and settle the rest. Dearer
  // meals raise the agreed part to 90 as well. With Luxor at 900 and Aswan gone it is 4,990 -
  // 4,800 - 90 = 100, and with one night left 1,990 - 4,800 - 90 = -2,900.
  expect(seen).toEqual([0, 2000, 2300, 2000, 0, 0, 100, -2900])

  // The confirmed trip still needs the order. Once that is canceled too, the order outlives all
  // that it was made for, until it is deleted itself.
  expect(await change({ hotel_reservation_status: 'cancelled' })).toMatchObject({ order_stands: false })
  expect(await change({ trips: [{ ...sold.trips[0], status: 'cancelled' }] })).toMatchObject({ order_stands: true })
  await owner.delete(`${orders}/${order.id}`)
  expect((await owner.get(`${path}/reservations/${sold.id}`)).body.data).toMatchObject({
    order_stands: false,
    beyond_order: 0,
  })
})

test('a stay that was settled by a credit note awaits no payment, but one that was sold back does; and a package follows its guests', async () => {
  const { here, owner, hotel, below, newRoom, book, pack, sell, lotus, made } = await open()
  const stay = await made(book(await newRoom({ base_price: 100 }), 10, 12))
  const sold = await pack({ room_reservation_ids: [stay.id] })
  const order = await sell(sold, 200)
  const invoice = {
    invoiceable_id: lotus.id,
    is_draft: false,
    invoice_date: new Date(),
    payment_type: 'installment',
    items: [{ name: 'Hotel', quantity: 1, currency_price: 200 }],
  }
  const sales = await made(
    owner.post('modules/invoices/invoices', { ...invoice, type: 'invoices', sales_order_id: order.id }),
  )
  const approval = { approved_at: new Date(), payment_due_at: new Date() }
  const approved = () => made(owner.put(`${below}/room-reservations/${stay.id}`, approval))
  expect(await approved()).toMatchObject({ is_due_payment_approve: true })
  const giveBack = (type: string) =>
    made(owner.post('modules/invoices/invoices', { ...invoice, type, reference_id: sales.id }))
  // Both kinds give back the same 200, but only the credit note settles the payment that the stay
  // waits for. The first is deleted before, so that the second result comes from the credit note
  // alone.
  const back = await giveBack('bounce_invoice')
  expect(await approved()).toMatchObject({ is_due_payment_approve: true })
  await made(owner.delete(`modules/invoices/invoices/${back.id}`))
  await giveBack('credit_note_invoice')
  expect(await approved()).toMatchObject({ is_fully_approved: true })

  // The order stays as it is now, so the invoice charges what the stay costs more.
  const beyond = async () => (await owner.get(`${path}/reservations/${sold.id}`)).body.data.beyond_order
  await made(owner.put(`${below}/room-reservations/${stay.id}`, { ends_at: '01/13/2026' }))
  // Three nights come to 300 and the invoice charges 200. The 200 of the credit note do not count
  // here, as beyondOrder sets returns only against an order that charges too much.
  expect(await beyond()).toBe(100)
  await made(
    owner.post(`modules/invoices/invoices/${sales.id}`, {
      items: [{ name: 'Hotel', quantity: 1, currency_price: 300 }],
    }),
  )
  expect(await beyond()).toBe(0)
  expect(await approved()).toMatchObject({ is_due_payment_approve: true })

  const other = await made(owner.post(`${path}/hotels`, described(hotel.city_id)))
  const room = await made(
    owner.post(`${path}/hotels/${other.id}/rooms`, { name: 'Sea', category: 'deluxe', adults_number: 2 }),
  )
  // The stay is moved under the path of its new hotel, and the package takes that hotel over
  // without being saved itself.
  await made(
    owner.put(`${path}/hotels/${other.id}/room-reservations/${stay.id}`, { room_id: room.id, room_type: 'single' }),
  )
  expect((await owner.get(`${path}/reservations/${sold.id}`)).body.data.hotel.id).toBe(other.id)
  await expectSoundBooks(here)
})

test('rooms that are booked for the same coming night cannot become fewer', async () => {
  const { owner, below, newRoom, made } = await open()
  const room = await newRoom({ stock: 2 })
  // The days are counted from now, because refuseTooFew looks only at stays that end after today.
  // With fixed dates in the past, the smaller stock would be accepted.
  const day = (days: number) => new Date(Date.now() + days * 864e5).toISOString().slice(0, 10)
  const nights = { room_id: room.id, room_type: 'double', starts_at: day(10), ends_at: day(12) }
  const stays = [1, 2].map(() => owner.post(`${below}/room-reservations`, nights))
  const [{ id }] = await Promise.all(stays.map(made))
  const lower = () => owner.put(`${below}/rooms/${room.id}`, { stock: 1 })
  expect(await lower()).toMatchObject({ status: 409, body: { message: expect.stringContaining('are booked for') } })
  await owner.delete(`${below}/room-reservations/${id}`)
  expect((await lower()).status).toBe(200)
})

test('whoever may not open a customer learns from a package his name, but not how to reach him', async () => {
  const { here, owner, pack, clerk, lotus } = await open()
  await asOwner(here, async ({ db }) => {
    await db.update(customers).set({ member_id: owner.id }).where(eq(customers.id, lotus.id))
    await db.insert(customerContacts).values({
      customer_id: lotus.id,
      is_primary: true,
      name: 'Hany',
      contact_phone: { value: '+201001112233', country: 'EG' },
      number: '201001112233',
    })
  })
  const { id } = await pack()
  // The seller also has the crm app, and the customer belongs to the owner, so the contacts are
  // withheld. The clerk who has hms alone does see them.
  const seller = await clerk({ apps: ['hms', 'crm'] })
  // The list and the single package have to show the same customer, so that neither gives away
  // what the other withholds.
  const shown = async (by: typeof owner) => {
    const [listed] = (await by.get(`${path}/reservations`)).body.data
    const { customer } = (await by.get(`${path}/reservations/${id}`)).body.data
    expect(listed.customer).toEqual(customer)
    return [customer.company_name, customer.contacts.length, customer.primary_contact?.name]
  }
  const clerkOfHotels = await clerk()
  expect([await shown(clerkOfHotels), await shown(seller)]).toEqual([
    ['Lotus', 1, 'Hany'],
    ['Lotus', 0, undefined],
  ])
  // Nor can he guess the number from what the filter finds.
  const found = async (by: typeof owner) => (await by.get(`${path}/reservations?contact_phone=20100`)).body.total
  expect([await found(clerkOfHotels), await found(seller)]).toEqual([1, 0])
})
