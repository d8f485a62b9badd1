/*
 * Fills a workspace with sample bookings by posting them through the module's own routes as one
 * member. The house, categories, extras and places come first, because reservations need the ids
 * these posts return. Then come a timed event around today, about three months of past
 * reservations and five for today. Places are addressed by their position in the list, and a
 * shared counter varies guests, phones and extras, so posts run one after another.
 */
import { leastBox, type EntityLayout, type ReservationStatus } from '@contract/bookings'
import { now } from '../../core/dates'
import type { Seeding } from '../../core/seeding'
import { path, type EntityCategory, type ReservationCategory, type TimedEvent } from './catalog'
import type { BookableEntity } from './entities'
import type { Property } from './properties'

const [minute, hour, day] = [60_000, 36e5, 864e5]
/** Guests reserve for a quarter of an hour, never for a time like 11:22. */
const onTheQuarter = (time: number) => Math.floor(time / (15 * minute)) * 15 * minute

/** Tables for guests on the first floor, meeting rooms on the second. */
const places = [
  ['Garden 1', 4, 0],
  ['Garden 2', 4, 0],
  ['Garden 3', 4, 0],
  ['Window 1', 2, 0],
  ['Window 2', 2, 0],
  ['Long Table', 12, 0],
  ['Nile Room', 10, 250],
  ['Delta Room', 8, 200],
  ['Workshop', 20, 400],
  ['Quiet Room', 3, 120],
] as const
/**
 * Index of the first place upstairs: 0 to 5 are tables without a price, 6 to 9 are rooms with one.
 * It must follow when a table is added or removed.
 */
const onFirstFloor = 6

const extras = [
  ['Coffee and tea', 2.8],
  ['Lunch', 12.6],
  ['Flip chart', 1.4],
  ['Projector', 7],
] as const

const guests = [
  'Dina Samir',
  'Hossam Fathy',
  'Cairo Book Club',
  'Rania Adel',
  'Lotus Architects',
  'Sherif Nabil',
  'Maadi Rotary',
  'Yara Hassan',
  'Blue Nile Film',
  'Tamer Ashour',
  'نادي القراءة بالزمالك',
  'Mariam Zaki',
  'Sakkara Studio',
]

/** Three boxes in each row. */
const boxAt = (index: number, seats: number): EntityLayout => ({
  x: 40 + (index % 3) * 310,
  y: 40 + Math.floor(index / 3) * 200,
  width: seats > 8 ? 280 : leastBox.width + 50,
  height: leastBox.height + 40,
})

/**
 * Each post is awaited before the next, which keeps the order of ids, of random draws and of the
 * guest counter the same.
 */
export const sample = async ({ context, as, grant, daysAgo, pick, random }: Seeding) => {
  await grant('layla', {
    pbs: [
      'pbs_properties_create',
      'pbs_properties_update',
      'pbs_properties_delete',
      'pbs_entities_view',
      'pbs_entities_create',
      'pbs_entities_update',
      'pbs_entities_delete',
      'pbs_reservations_view',
      'pbs_reservations_create',
      'pbs_reservations_update',
      'pbs_reservations_delete',
      'pbs_export_reservations',
      'pbs_timed_events_create',
      'pbs_timed_events_update',
      'pbs_timed_events_delete',
      'pbs_view_reports',
    ],
  })
  // The 95 days lie before the oldest reservation, which is 90 days back, so the house and its
  // places are older than their bookings.
  const opening = as('layla', { on: daysAgo(95) })
  const house = await opening.post<Property>(`${path}/properties`, {
    name: 'Nile House',
    type: 'building',
    floors: 2,
    floor_names: ['Garden Café', 'Meeting Rooms'],
  })
  // Posts in turn, so the results stand in the order of the names. Later code relies on this and
  // picks categories by position 0 or 1.
  const named = async <Made>(list: string, names: string[]) => {
    const made: Made[] = []
    for (const name of names) made.push(await opening.post<Made>(`${path}/${list}/categories`, { name }))
    return made
  }
  const ofPlaces = await named<EntityCategory>('entities', ['Tables', 'Meeting Rooms'])
  const ofGuests = await named<ReservationCategory>('reservations', ['Business', 'Private'])
  for (const [name, base_tax] of extras) await opening.post(`${path}/resources`, { name, base_tax })

  // Keeps the order of the places, so position 8 here is the Workshop.
  const made: BookableEntity[] = []
  for (const [index, [name, seats, base_price]] of places.entries()) {
    const upstairs = index >= onFirstFloor
    made.push(
      await opening.post(`${path}/entities`, {
        property_id: house.id,
        floor_number: upstairs ? 2 : 1,
        name,
        seats,
        base_price,
        type: upstairs ? 'room' : 'object',
        category_id: ofPlaces[upstairs ? 1 : 0].id,
      }),
    )
  }
  // The remainder starts the boxes of the second floor at the top left again: the Delta Room,
  // index 7, gets box 1 at x 350, y 40.
  await opening.put(`${path}/entities/editor`, {
    entities: made.map(({ id, seats }, index) => ({
      id,
      editor_data: boxAt(index % onFirstFloor, seats),
    })),
  })

  const present = now(context).getTime()
  // Midnight in UTC, since whole days are counted from the epoch.
  const midnight = Math.floor(present / day) * day
  // From 8:00 two days ago to 20:00 in three days, in UTC. All of today's reservations below start
  // within it.
  const [opens, closes] = [midnight - 2 * day + 8 * hour, midnight + 3 * day + 20 * hour]
  const event = await as('layla', { on: daysAgo(10) }).post<TimedEvent>(`${path}/timed-events`, {
    name: 'Design Week',
    starts_at: new Date(opens),
    ends_at: new Date(closes),
  })

  let taken = 0
  const reserve = (place: number, starts: number, minutes: number, status: ReservationStatus, on: Date) => {
    // The name uses the counter before it is raised, everything below uses it afterwards. Both
    // repeat after 13 guests, so a returning guest keeps the same phone number: the first always
    // gets the ending 1037.
    const name = guests[taken++ % guests.length]
    const { id, seats, base_price } = made[place]
    const persons = 1 + Math.floor(random() * seats)
    // From none to all of the persons, so that the women, who are the rest, never fall below zero.
    const men = Math.floor(random() * (persons + 1))
    const [extra, tax_amount] = pick(extras)
    return as('layla', { on }).post(`${path}/reservations`, {
      name,
      contact_phone: { value: `+20122555${String(1000 + (taken % guests.length) * 37)}`, country: 'EG' },
      entity_id: id,
      category_id: ofGuests[base_price ? 0 : 1].id,
      status,
      seats: persons,
      adults_count: men,
      adults_female_count: persons - men,
      children_count: taken % 6 ? 0 : 2,
      starts_at: new Date(starts),
      ends_at: new Date(starts + minutes * minute),
      timed_event_id: starts >= opens && starts < closes ? event.id : null,
      order_amount: base_price ? null : 180 * persons,
      booked_by: taken % 4 ? 'Phone' : 'Website',
      resources: taken % 3 ? [] : [{ name: extra, tax_amount, quantity: persons }],
    })
  }

  // Past reservations are entered at the moment when the guests left.
  for (let days = 90; days > 0; days--) {
    if (days % 7 === 3) continue
    const starts = onTheQuarter(daysAgo(days, 10 + (days % 5)).getTime())
    const minutes = 60 + (days % 4) * 30
    // Ten places taken in turn keep bookings of the same place at least ten days apart. Day 90
    // gives place 0 for 120 minutes, canceled because 90 divides by 9.
    await reserve(
      days % made.length,
      starts,
      minutes,
      days % 9 ? 'fulfilled' : 'canceled',
      new Date(starts + minutes * minute),
    )
  }
  const quarter = onTheQuarter(present)
  // Place, start in minutes from the current quarter, length in minutes, status. At 11:22 the
  // quarter is 11:15, so the busy one runs from 10:30 to 12:30.
  const today = [
    [0, -210, 90, 'fulfilled'],
    [3, -120, 60, 'canceled'],
    [2, -45, 120, 'busy'],
    [0, 45, 90, 'pending'],
    [8, 90, 150, 'pending'],
  ] as const
  // Entered when it ended, or now if it ends later, so nothing is dated in the future.
  for (const [place, from, minutes, status] of today)
    await reserve(
      place,
      quarter + from * minute,
      minutes,
      status,
      new Date(Math.min(present, quarter + (from + minutes) * minute)),
    )
}
