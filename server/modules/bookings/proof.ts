/*
 * Defines a trial of the bookings endpoints under random use. `trade` sets up a house with one
 * floor and two tables, then returns actions that create, change, move and delete reservations.
 * With so few tables and start times, clashes are frequent, which puts the two SQL invariants to
 * the test: each selects the rows that would break its rule.
 */
import { sql } from 'drizzle-orm'
import { defineProof, none } from '../../testing/proof'
import { path } from './catalog'
import { reservationsPath } from './reservations'

/**
 * Reservations that merely touch do not clash: one over at 20:00 leaves the place free for one
 * starting at 20:00. Equal starts are compared separately, because a reservation that ends when it
 * starts would overlap nothing.
 */
export default defineProof({
  invariants: {
    'no two reservations hold a place at once': none(sql`
      select one.id from pbs_reservations one join pbs_reservations other using (entity_id)
      where one.id < other.id and one.status in ('pending', 'busy') and other.status in ('pending', 'busy')
        and (one.starts_at = other.starts_at or (one.starts_at < other.over_at and other.starts_at < one.over_at))`),
    'a place is where its reservation is, on a floor that its property has': none(sql`
      select reservations.id from pbs_reservations reservations join pbs_entities places on places.id = entity_id
      join pbs_properties properties on properties.id = places.property_id
      where reservations.property_id <> places.property_id or floor <> floor_number
        or (places.deleted_at is null and floor_number > floors)`),
  },
  paths: { reservations: reservationsPath },
  trade: async ({ owner, send, on, pick, chance }) => {
    const add = async (path: string, body: object) => (await owner.post(path, body)).body.data.id as number
    const property_id = await add(`${path}/properties`, { name: 'House', type: 'building', floors: 1 })
    const tables = [
      await add(`${path}/entities`, { property_id, name: 'Table 1', floor_number: 1 }),
      await add(`${path}/entities`, { property_id, name: 'Table 2', floor_number: 1 }),
    ]
    /** One evening, with and without an end. */
    const times = () => {
      // 864e5 is a day and 36e5 an hour in milliseconds. The offsets 11 and 13 lie on either side
      // of the 12 hours assumed for a stay without an end: one starting at offset 0 blocks a start
      // at 11, but not one at 13. A length of 0 gives an end equal to the start.
      const starts = Date.now() + 864e5 + pick([0, 0.5, 1, 2, 4, 11, 13]) * 36e5
      return { starts_at: new Date(starts), ends_at: chance(0.4) ? null : new Date(starts + pick([0, 1, 2, 3]) * 36e5) }
    }
    return [
      () =>
        send('post', 'reservations', [], {
          name: 'Guest',
          contact_phone: { value: '+201001112233', country: 'EG' },
          entity_id: pick([...tables, null]),
          ...times(),
        }),
      on('reservations', ({ id }) =>
        send(
          'put',
          'reservations',
          [id],
          pick<object>([times(), { status: pick(['pending', 'busy', 'fulfilled', 'canceled']) }]),
        ),
      ),
      on('reservations', ({ id }) => send('put', 'reservations', [id, 'entity'], { entity_id: pick(tables) })),
      on('reservations', ({ id }) => send('delete', 'reservations', [id])),
    ]
  },
})
