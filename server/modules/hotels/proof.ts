/*
 * States, as queries for offending rows, what must hold between hotels, rooms, stays and packages,
 * and supplies the random requests under which it has to hold. The trade first creates two hotels
 * and their rooms one after another, because the later requests need their ids, and then returns a
 * list of functions that send requests. These share the path and the two room ids of the first
 * hotel, and draw their dates from one short window.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { defineProof, none } from '../../testing/proof'
import { holding } from './free'
import { hotelsPath } from './hotels'
import { packagesPath } from './packages'
import { rooms, stays } from './tables'

/** Only a few nights of next month, so that reservations soon compete for the same rooms. */
const dayOf = (days: number) => new Date(Date.now() + (30 + days) * 864e5).toISOString().slice(0, 10)

/**
 * Each query selects the rows that break its rule. Nights run from starts_at to the day before
 * ends_at: a stay from the 10th to the 12th takes the nights of the 10th and 11th. A room with
 * stock 2 is listed only once some night counts a third stay.
 */
export default defineProof({
  invariants: {
    "a package has its customer's order": none(sql`
      select packages.id from hms_reservations packages join sales_orders on sales_orders.id = sales_order_id
      where sales_orders.customer_id <> packages.customer_id or saleable_id <> packages.id`),
    'a stay has a night, in a room of its hotel': none(sql`
      select stays.id from hms_room_reservations stays join hms_rooms rooms on rooms.id = room_id
      where ends_at <= starts_at or rooms.hotel_id <> stays.hotel_id`),
    'no room is sold twice': none(sql`
      select ${rooms.id}, night from ${stays} join ${rooms} on ${rooms.id} = ${stays.room_id},
        generate_series(${stays.starts_at}, ${stays.ends_at} - 1, interval '1 day') night
      where ${holding} group by ${rooms.id}, ${rooms.stock}, night having count(*) > ${rooms.stock}`),
  },
  paths: { stays: hotelsPath, packages: packagesPath, hotelRooms: hotelsPath },
  trade: async ({ owner, send, on, pick, money, soldLine, made, customers }) => {
    const [city] = (await owner.get('central/resources/geo/children/EG')).body.data
    const add = async (path: string, body: object) => (await owner.post(path, body)).body.data.id as number
    const described = {
      name: 'Inn',
      address: 'Corniche',
      country_code: 'EG',
      city_id: city.id,
      contacts: [{ name: 'Hany', contact_phone: { value: '+201001112233', country: 'EG' } }],
    }
    const hotel = await add(hotelsPath, described)
    const inn: number[] = []
    // Stock 1 is exceeded by a second stay on the same night, stock 2 only by a third.
    for (const stock of [1, 2])
      inn.push(
        await add(`${hotelsPath}/${hotel}/rooms`, { name: `Room ${stock}`, category: 'deluxe', stock, base_price: 90 }),
      )
    const below = [hotel, 'room-reservations']
    const other = await add(hotelsPath, { ...described, name: 'Resort' })
    const villa = await add(`${hotelsPath}/${other}/rooms`, { name: 'Villa', category: 'deluxe', base_price: 300 })
    // A length of 0 makes ends_at equal to starts_at, which the second invariant rules out. Start
    // 4 with length 2 takes the nights of days 4 and 5, so it competes with a stay starting on day
    // 5 but not with one starting on day 6.
    const days = () => {
      const first = pick([0, 1, 2, 4, 6, 9])
      return { starts_at: dayOf(first), ends_at: dayOf(first + pick([0, 1, 1, 2, 3])) }
    }
    const status = () => ({ hotel_reservation_status: pick(['not_confirmed', 'confirmed', 'cancelled']) })
    // The picks happen inside the functions, so each call chooses anew. A new package names either
    // no stay or the last key of made.stays, which is again an empty list while no stay is
    // recorded.
    return [
      () => send('post', 'stays', below, { room_id: pick(inn), ...days() }),
      on('stays', ({ id }) =>
        send(
          'put',
          'stays',
          [...below, id],
          pick<object>([days(), { room_id: pick(inn) }, { declined_at: pick([null, new Date()]) }]),
        ),
      ),
      () =>
        send('post', 'packages', [], {
          customer_id: pick(customers).id,
          is_hotel_reservation: true,
          room_reservation_ids: pick([[], [...made.stays.keys()].slice(-1)]),
        }),
      on('packages', ({ id }) => send('put', 'packages', [id], pick([status(), { customer_id: pick(customers).id }]))),
      on('packages', ({ id, customer_id }) =>
        send('post', 'orders', [], {
          ...money(),
          customer_id,
          saleable_type: modelClass.hmsReservation,
          saleable_id: id,
          items: [soldLine()],
        }),
      ),
      on('stays', ({ id }) => send('put', 'stays', [other, 'room-reservations', id], { room_id: villa, ...days() })),
      () => send('put', 'hotelRooms', [hotel, 'rooms', pick(inn)], { stock: pick([1, 2]) }),
      on('stays', ({ id }) => send('delete', 'stays', [...below, id])),
      on('packages', ({ id }) => send('delete', 'packages', [id])),
    ]
  },
})
