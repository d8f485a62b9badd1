/*
 * Tests the bookings API from outside, by requests to a company that each test opens for itself.
 * `open` sets up one property and returns helpers that add places, book guests and move them. The
 * tests cover overlaps, overdue guests, prices, simultaneous requests, rights, the floor plan and
 * the order of lists. Most times lie on tomorrow's date; where the present moment matters, they
 * are counted in hours from now.
 */
import { expect, test } from 'vitest'
import type { Answer } from '../../testing/company'
import { company } from '../../testing/suite'

const path = 'modules/pbs'
const at = `${path}/reservations`

/**
 * For steps that must succeed: it unwraps the data, or throws with the server's answer, so that a
 * failed preparation shows its reason.
 */
const made = async (answer: Promise<Answer>) => {
  const { status, body } = await answer
  if (status !== 200) throw new Error(JSON.stringify(body))
  return body.data
}

/** A time tomorrow, so that the present time does not matter. */
const tomorrow = new Date(Date.now() + 864e5).toISOString().slice(0, 10)
/**
 * Times are in UTC. The first test expects 14:00 to be reported as 02:00 PM, so it relies on the
 * company showing the same hours.
 */
const clock = (time: string) => `${tomorrow}T${time}:00.000Z`

const open = async () => {
  const here = await company()
  const { owner } = here
  const property = await made(owner.post(`${path}/properties`, { name: 'Nile Plaza', type: 'building', floors: 2 }))
  const place = (name: string, values: object = {}) =>
    made(owner.post(`${path}/entities`, { property_id: property.id, name, floor_number: 1, ...values }))
  // `more` is spread last and can replace the times, which is how tests pass moments relative to
  // now. An omitted end stays undefined and is left out of the JSON.
  const booking = (name: string, starts_at: string, ends_at?: string, more: object = {}) => ({
    name,
    contact_phone: { value: '+20 100 111 2233', country: 'EG' },
    starts_at: clock(starts_at),
    ends_at: ends_at && clock(ends_at),
    ...more,
  })
  // Returns the raw answer, because many tests expect a refusal; wrap it in `made` where the
  // booking has to succeed.
  const book = (...given: Parameters<typeof booking>) => owner.post(at, booking(...given))
  // `replaces` is the reservation that has to give up the place. Without it, the drop succeeds
  // only on a place that is free at that time.
  const move = (id: number, entity_id: number, replaces?: number, by = owner) =>
    by.put(`${at}/${id}/entity`, { id: `${id}/entity`, entity_id, replaces })
  return { here, owner, property, place, booking, book, move }
}

test('a place is held from start to end, without an end as long as the plan shows it; whoever is shown gives way to a drop', async () => {
  const { owner, property, place, book, move } = await open()
  const [table, other] = [await place('Table 1'), await place('Table 2')]
  const at1 = { entity_id: table.id }
  const a = await made(book('Amal', '13:00', '14:00', at1))
  expect(a).toMatchObject({ property_id: property.id, floor: 1, contact_phone: { value: '+201001112233' } })
  // Starts at the very minute at which the one before ends, which is no overlap. The next one
  // starts at 15:30, inside 14:00 to 16:00, and is refused with the name and times of the guest in
  // its way.
  const b = await made(book('Basma', '14:00', '16:00', at1))
  const c = await book('Carim', '15:30', undefined, at1)
  expect([c.status, c.body.errors.entity_id[0]]).toEqual([422, expect.stringMatching(/Basma.* 02:00 PM.* 04:00 PM/)])
  await made(book('Dina', '16:00', '17:00', at1))

  const shown = async (time: string) => {
    const floor = `property_id=${property.id}&floor_number=1`
    const { data } = (await owner.get(`${path}/entities?${floor}&reservation_date=${clock(time)}`)).body
    const { current_reservation, upcoming_reservation } = data.find(({ id }: any) => id === table.id)
    return [current_reservation?.name, upcoming_reservation?.name]
  }
  // The end does not belong to a reservation: at 17:00 the one from 16:00 to 17:00 is no longer
  // current, and nothing follows it.
  expect([await shown('13:30'), await shown('14:30'), await shown('17:00')]).toEqual([
    ['Amal', 'Basma'],
    ['Basma', 'Dina'],
    [undefined, undefined],
  ])

  const evening = { entity_id: (await place('Table 3')).id }
  await made(book('Gamal', '10:00', undefined, evening))
  const later = await book('Hana', '10:10', undefined, evening)
  expect([later.status, later.body.errors.entity_id[0]]).toEqual([422, expect.stringContaining('without an end')])
  // Without an end, a booking at 09:00 reaches past 10:00 and meets the one there. With its end at
  // 10:00, the same booking fits.
  expect((await book('Hana', '09:00', undefined, evening)).status).toBe(422)
  expect((await book('Hana', '09:00', '10:00', evening)).status).toBe(200)

  const e = await made(book('Emad', '14:00', '15:00', { entity_id: other.id }))
  // Names the 13:00 reservation as the one to replace, but the moved guest comes from 14:00 to
  // 15:00 and meets the 14:00 one. Only naming that one lets the drop through; it then loses its
  // place and keeps its floor.
  const refused = await move(e.id, table.id, a.id)
  expect([refused.status, refused.body.message]).toEqual([409, expect.stringContaining('Basma')])
  expect(await made(move(e.id, table.id, b.id))).toMatchObject({ entity: { name: 'Table 1' } })
  expect((await owner.get(`${at}/${b.id}`)).body.data).toMatchObject({ entity_id: null, floor: 1 })
  // So two guests can swap places by two drops.
  expect((await move(b.id, other.id)).status).toBe(200)

  // The server checks for an overlap only if place, time or status change.
  await owner.put(`${at}/${e.id}`, { status: 'canceled' })
  // Fits only because the canceled reservation no longer holds the table from 14:00 to 15:00. That
  // one can still get a note, but it cannot become busy again until this one is fulfilled.
  const f = await made(book('Farah', '14:00', '15:00', at1))
  expect((await owner.put(`${at}/${e.id}`, { notes: 'Called' })).status).toBe(200)
  expect((await owner.put(`${at}/${e.id}`, { status: 'busy' })).status).toBe(422)
  await owner.put(`${at}/${f.id}`, { status: 'fulfilled' })
  expect((await owner.put(`${at}/${e.id}`, { status: 'busy' })).status).toBe(200)
})

test('guests who stay longer than planned keep their table until they are checked out', async () => {
  const { owner, place, book } = await open()
  const { id: entity_id } = await place('Table 1')
  // Counted from now, since being overdue depends on the present time; 36e5 is the number of
  // milliseconds in an hour.
  const hours = (away: number) => new Date(Date.now() + away * 36e5).toISOString()
  const at1 = (from: number, to: number) => ({ entity_id, starts_at: hours(from), ends_at: hours(to) })
  // Planned to end an hour ago but still busy, so the plan goes on showing it and a guest who
  // walks in now is refused. The hold is not endless: the booking that starts in three hours is
  // accepted.
  const amal = await made(book('Amal', '00:00', undefined, { ...at1(-3, -1), status: 'busy' }))
  const shown = async () => (await owner.get(`${path}/entities`)).body.data[0].current_reservation?.name
  // A function, because the same request is made twice: refused while the table is taken, accepted
  // after the check-out.
  const walkIn = () => book('Basma', '00:00', undefined, at1(0, 2))
  expect([await shown(), (await walkIn()).status]).toEqual(['Amal', 422])
  expect((await book('Carim', '00:00', undefined, at1(3, 4))).status).toBe(200)
  expect((await owner.get(at)).body.data[0].name).toBe('Amal')
  await made(owner.put(`${at}/${amal.id}`, { status: 'fulfilled' }))
  expect([await shown(), (await walkIn()).status]).toEqual([undefined, 200])
})

test('a reservation comes to the price of its time or to the amount that was entered, and to the tax of its extras', async () => {
  const { owner, place, book } = await open()
  const room = await place('Room', { type: 'room', base_price: 150 })
  const more = {
    entity_id: room.id,
    resources: [
      { id: 'new-1', name: 'Lunch', tax_amount: 1.125, quantity: 5 },
      { id: 'new-2', name: 'Flip chart', tax_amount: 0.333, quantity: 3 },
    ],
  }
  const { id, ...first } = await made(book('Training', '10:00', '11:40', more))
  // 100 minutes at 150 an hour make 250. The tax is 1.125 × 5 + 0.333 × 3 = 6.624, rounded once to
  // 6.62; rounding each line first would give 5.63 + 1.00 = 6.63.
  expect(first).toMatchObject({ amount: 250, resources_tax: 6.62, total_amount: 256.62 })
  // The new price must not reach the existing reservation. When the entered amount is cleared
  // below, it returns to 250, whereas 900 an hour would make 1,500.
  await owner.put(`${path}/entities/${room.id}`, { base_price: 900 })
  const put = async (values: object) => {
    const { amount, resources_tax, total_amount } = await made(owner.put(`${at}/${id}`, values))
    return [amount, resources_tax, total_amount]
  }
  expect(await put({ order_amount: 400 })).toEqual([400, 6.62, 406.62])
  expect(await put({ order_amount: null })).toEqual([250, 6.62, 256.62])
  // Without an end there is no duration to charge, so only the tax of the extras is left.
  expect(await put({ ends_at: null })).toEqual([0, 6.62, 6.62])
  await put({ status: 'busy', order_amount: 90, adults_count: 2 })

  // The same day as start and end of the range covers that whole day. The total is 90 + 6.62 =
  // 96.62, while the report below counts the 90 without the tax.
  const { data, extra } = (await owner.get(`${at}?start_range[]=${tomorrow}&start_range[]=${tomorrow}`)).body
  expect([data[0].resources.length, extra.totals]).toEqual([2, expect.objectContaining({ total_amount: 96.62 })])
  expect((await owner.get(`${path}/reports/overview`)).body).toMatchObject({
    reservationStatistics: { busy: { total: 1, total_amount: 90, total_adults_male_count: 2 } },
  })
})

test('of two who reserve a room or drop a guest on a free table at once, one is refused', async () => {
  const { here, owner, place, booking, book, move } = await open()
  const keys = ['pbs_reservations_create', 'pbs_reservations_update'] as const
  const [mona, karim] = [
    await here.member({ apps: ['pbs'], keys: [...keys] }),
    await here.member({ apps: ['pbs'], keys: [...keys] }),
  ]
  const [room, table] = [await place('Room'), await place('Table')]
  // The two bookings run from 10:00 and from 11:00, both to 15:00, so only one fits. Either
  // request may win, which is why the statuses are sorted before they are compared.
  const both = await Promise.all(
    [mona, karim].map((by, index) =>
      by.post(at, booking(`Guest ${index}`, `1${index}:00`, '15:00', { entity_id: room.id })),
    ),
  )
  expect(both.map(({ status }) => status).sort()).toEqual([200, 422])
  // Booked without a place, so the two do not conflict until both are dropped on the same table. A
  // refused drop answers 409, a refused booking 422.
  const guests = [await made(book('One', '19:00')), await made(book('Two', '19:00'))]
  const drops = await Promise.all([mona, karim].map((by, index) => move(guests[index].id, table.id, undefined, by)))
  expect(drops.map(({ status }) => status).sort()).toEqual([200, 409])
  expect((await owner.get(`${at}?entity_id=${table.id}`)).body.total).toBe(1)
})

test('rights part who sees places, who reads, moves and exports reservations, and who lays the floor out', async () => {
  const { here, place, book, move } = await open()
  const table = await place('Table')
  const { id } = await made(book('Amal', '13:00', '15:00', { entity_id: table.id }))
  const clerk = (...keys: NonNullable<Parameters<typeof here.member>[0]>['keys'] & object) =>
    here.member({ apps: ['pbs'], keys })
  // The statuses come in a fixed order: properties, places, reservations, move, export, floor
  // editor. The move goes to the table that the guest already has and the editor gets an empty
  // list, so one member's attempt does not affect the next.
  const tried = async (by: typeof here.owner) => [
    (await by.get(`${path}/properties`)).status,
    (await by.get(`${path}/entities`)).status,
    (await by.get(at)).status,
    (await move(id, table.id, undefined, by)).status,
    (await by.get(`${at}/export?from=0&to=10&columns[]=name`)).status,
    (await by.put(`${path}/entities/editor`, { entities: [] })).status,
  ]
  expect(await tried(await clerk())).toEqual([200, 403, 403, 403, 403, 403])
  expect(await tried(await clerk('pbs_entities_view', 'pbs_entities_update'))).toEqual([200, 200, 403, 403, 403, 200])
  // The right to view reservations opens the list of places as well, but not the export or the
  // editor.
  const host = await clerk('pbs_reservations_view', 'pbs_reservations_update')
  expect(await tried(host)).toEqual([200, 200, 200, 200, 403, 403])
  expect(await tried(await clerk('pbs_reservations_view', 'pbs_export_reservations'))).toEqual([
    200, 200, 200, 403, 200, 403,
  ])

  const seen = async (by: typeof host) =>
    (await by.get(`${path}/entities?reservation_date=${clock('14:00')}`)).body.data[0].current_reservation?.name
  // Whoever may see only places gets the table without learning who sits there.
  expect([await seen(host), await seen(await clerk('pbs_entities_view'))]).toEqual(['Amal', undefined])
})

test('boxes stay on the plan, floors and properties stay while places stand there, and places while they are reserved', async () => {
  const { owner, property, place, book } = await open()
  const [table, gone] = [await place('Table', { floor_number: 2 }), await place('Gone')]
  expect((await owner.delete(`${path}/entities/${gone.id}`)).status).toBe(200)
  // Sends the deleted place along with the existing one, and the layout is still accepted.
  const layout = (editor_data: object) =>
    owner.put(`${path}/entities/editor`, {
      id: 'editor',
      entities: [gone, table].map(({ id }) => ({ id, editor_data: JSON.stringify(editor_data) })),
    })
  expect((await layout({ x: 3800.5, y: -20, width: 300, height: 10, colour: 'red' })).status).toBe(200)
  const { data } = (await owner.get(`${path}/entities/${table.id}`)).body
  // The box is pushed back onto the plan: x falls from 3800.5 to 3540, so that its right edge lies
  // at 3540 + 300 = 3840, y rises to 0 and the height to 80. The unknown `colour` is dropped. A
  // value that is no number is refused instead of corrected.
  expect(data.editor_data).toEqual({ x: 3540, y: 0, width: 300, height: 80 })
  expect((await layout({ x: 'url(evil)' })).status).toBe(422)

  const { id } = await made(book('Amal', '13:00', '14:00', { entity_id: table.id }))
  const [here, there] = [`${path}/properties/${property.id}`, `${path}/entities/${table.id}`]
  // The answers are awaited in this order. One floor is too few because the table stands on the
  // second, three are fine, and neither property nor place can go while the reservation is open.
  expect([
    (await owner.put(here, { floors: 1 })).status,
    (await owner.put(here, { floors: 3, floor_names: ['', 'Roof', ''] })).body.data.floor_names,
    (await owner.delete(here)).status,
    (await owner.delete(there)).status,
  ]).toEqual([422, ['', 'Roof', ''], 409, 409])
  await owner.put(`${at}/${id}`, { status: 'fulfilled' })
  // The place has to go first, because it would keep the property from being deleted. The old
  // reservation still shows the names of both.
  expect([(await owner.delete(there)).status, (await owner.delete(here)).status]).toEqual([200, 200])
  expect((await owner.get(`${at}/${id}`)).body.data).toMatchObject({
    entity: { name: 'Table' },
    property: { name: 'Nile Plaza' },
  })
  expect((await book('Late', '15:00', undefined, { entity_id: table.id })).status).toBe(422)
  // A change of status checks the place again, so a finished reservation cannot be reopened at a
  // deleted one.
  expect((await owner.put(`${at}/${id}`, { status: 'busy' })).body.errors).toHaveProperty('entity_id')
})

test('lists begin with what is on and comes next; the switches of the side list add up; an event is found by a moment in it', async () => {
  const { owner, book } = await open()
  const hours = (from: number) => new Date(Date.now() + from * 36e5).toISOString()
  // Created out of order, so that the expected lists can come only from sorting.
  for (const [name, from, to, status] of [
    ['Yesterday', -30, -28, 'pending'],
    ['Later', 5, 6, 'canceled'],
    ['Now', -1, 1, 'busy'],
    ['Earlier', -5, -4, 'fulfilled'],
    ['Soon', 2, 3, 'pending'],
  ] as const)
    await made(book(name, '10:00', undefined, { starts_at: hours(from), ends_at: hours(to), status }))
  const names = async (query: string) => (await owner.get(`${at}?${query}`)).body.data.map(({ name }: any) => name)
  // What is not over comes first, the earliest start on top; then what is over, the latest on top.
  // The pages below cut through the border between the two groups, so the order has to hold across
  // pages.
  expect(await names('')).toEqual(['Now', 'Soon', 'Later', 'Earlier', 'Yesterday'])
  expect([await names('per_page=2&page=2'), await names('per_page=2&page=3')]).toEqual([
    ['Later', 'Earlier'],
    ['Yesterday'],
  ])
  expect(await names('sortTimeDesc=true')).toEqual(['Later', 'Soon', 'Now', 'Earlier', 'Yesterday'])
  // Each switch adds its own group: `busy` brings the current guest, `upcoming` the two later
  // ones. The canceled one is among them, as it goes by time here.
  expect(await names('busy=true&upcoming=true&reserved=false')).toEqual(['Now', 'Soon', 'Later'])
  // Part of a number in its local form finds the five guests, although the number was entered with
  // the country code.
  expect(await names('phone_number=0100111')).toHaveLength(5)
  expect((await book('Backwards', '12:00', '11:00')).body.errors).toHaveProperty('ends_at')

  const event = (name: string, starts_at: string, ends_at?: string) =>
    made(owner.post(`${path}/timed-events`, { name, starts_at: clock(starts_at), ends_at: ends_at && clock(ends_at) }))
  await event('Season', '08:00')
  await event('Brunch', '10:00', '13:00')
  const on = async (time: string) =>
    (await owner.get(`${path}/timed-events?starts_at=${clock(time)}`)).body.data.map(({ name }: any) => name)
  // An event without an end goes on after its start, so it is found at 12:00 and 13:00. The other
  // ends at 13:00 and is no longer found at that moment; at 07:00 neither has begun.
  expect([await on('12:00'), await on('13:00'), await on('07:00')]).toEqual([['Brunch', 'Season'], ['Season'], []])
})
