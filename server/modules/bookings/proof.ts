import { sql } from 'drizzle-orm'
import { defineProof, none } from '../../testing/proof'

export default defineProof({
  invariants: {
    'no two reservations hold a place at once': none(sql`
      select one.id from pbs_reservations one join pbs_reservations other using (entity_id)
      where one.id < other.id and one.status in ('pending', 'busy') and other.status in ('pending', 'busy')
        and (one.starts_at = other.starts_at or (one.starts_at < coalesce(other.ends_at, other.starts_at)
          and other.starts_at < coalesce(one.ends_at, one.starts_at)))`),
    'a place is where its reservation is, on a floor that its property has': none(sql`
      select reservations.id from pbs_reservations reservations join pbs_entities places on places.id = entity_id
      join pbs_properties properties on properties.id = places.property_id
      where reservations.property_id <> places.property_id or floor <> floor_number
        or (places.deleted_at is null and floor_number > floors)`),
  },
})
