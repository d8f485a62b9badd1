/*
 * Checks stored order tracks against two rules and supplies random requests that try to break
 * them. Each invariant selects the rows that contradict it, so an empty result means that the rule
 * holds. The trade creates, changes, sells and deletes tracks through the same paths that clients
 * use.
 */
import { orderTrackSteps, shownSteps } from '@contract/order-tracks'
import { sql } from 'drizzle-orm'
import { defineProof, none } from '../../testing/proof'
import { tracksPath } from './tracks'

/**
 * These are the stamp columns in step order, so a column's ordinality can be compared with the
 * place of the track's step.
 */
const stamps = sql.join(
  orderTrackSteps.map(step => sql.identifier(step)),
  sql`, `,
)

/**
 * A track whose step has place 3 must have stamps 1 and 2 and none from 3 on. At 'completed_at'
 * the last column must be filled too, hence the extra condition.
 */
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
  paths: { tracks: tracksPath },
  trade: async ({ owner, send, on, pick, money, soldLine, customers }) => {
    const companies = 'modules/common/resources/shipping-companies'
    const { id: shipping_company_id } = (await owner.post(companies, { name: 'Swift' })).body.data
    const starts = new Date(Date.now() - 864e5)
    /** All stamps up to a step, or sometimes one of them missing. */
    const stamps = () => {
      // With last 3 and missing 1, places 0, 2 and 3 are stamped and place 1 is null. The -1
      // matches no place, so three of the four choices leave no gap.
      const last = pick(shownSteps.map((_, place) => place))
      const missing = pick([-1, -1, -1, 1])
      return Object.fromEntries(
        shownSteps.map((step, place) => [step, place <= last && place !== missing ? starts : null]),
      )
    }
    const sent = () => ({ shipping_company_id, shipping_starts_at: starts, shipping_ends_at: new Date() })
    return [
      () =>
        send('post', 'tracks', [], {
          customer_id: pick(customers).id,
          ...pick<object>([{}, { ...stamps(), ...sent() }]),
        }),
      on('tracks', ({ id }) =>
        send(
          'put',
          'tracks',
          [id],
          pick<object>([
            { ...stamps(), ...sent() },
            { canceled_at: new Date(), cancelation_reason: 'refused' },
            { customer_id: pick(customers).id },
          ]),
        ),
      ),
      on('tracks', ({ id, customer_id, model_name }) =>
        send('post', 'orders', [], {
          ...money(),
          customer_id,
          saleable_type: model_name,
          saleable_id: id,
          items: [soldLine()],
        }),
      ),
      on('tracks', ({ id }) => send('delete', 'tracks', [id])),
    ]
  },
})
