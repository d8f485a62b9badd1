import { orderTrackSteps } from '@contract/order-tracks'
import { sql } from 'drizzle-orm'
import { defineProof, none } from '../../testing/proof'

const stamps = sql.join(
  orderTrackSteps.map(step => sql.identifier(step)),
  sql`, `,
)

export default defineProof({
  invariants: {
    'an order track has all stamps before its step, and none from there on': none(sql`
      select id from order_tracks, lateral (select array_position(array[${sql.join(
        orderTrackSteps.map(step => sql`${step}::text`),
        sql`, `,
      )}], step) as place) pending
      where exists (select from unnest(array[${stamps}]) with ordinality stamp (at, number)
        where (at is not null) <> (number < place or step = 'completed_at'))`),
    "an order track has its customer's order": none(sql`
      select order_tracks.id from order_tracks join sales_orders on sales_orders.id = sales_order_id
      where sales_orders.customer_id <> order_tracks.customer_id or saleable_id <> order_tracks.id`),
  },
})
