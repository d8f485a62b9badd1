import { sql } from 'drizzle-orm'
import { defineProof, none } from '../../testing/proof'

export default defineProof({
  invariants: {
    "a package has its customer's order": none(sql`
      select packages.id from hms_reservations packages join sales_orders on sales_orders.id = sales_order_id
      where sales_orders.customer_id <> packages.customer_id or saleable_id <> packages.id`),
    'a stay has a night, in a room of its hotel': none(sql`
      select stays.id from hms_room_reservations stays join hms_rooms rooms on rooms.id = room_id
      where ends_at <= starts_at or rooms.hotel_id <> stays.hotel_id`),
  },
})
