import { modelClass } from '@contract/models'
import { orderTrackCancelationReasons, orderTrackSteps, shippingTypes } from '@contract/order-tracks'
import { integer, text } from 'drizzle-orm/pg-core'
import { flag, moment, money, ref, table } from '../../core/columns'
import { areas, shippingCompanies } from '../common/tables'
import { customers } from '../customers/tables'
import { salesOrders } from '../sales/tables'
import { members } from '../team/tables'

/** A shipment to a customer. It is not booked; its money and goods belong to its sales order. */
export const orderTracks = table(
  'order_tracks',
  {
    member_id: ref(() => members, 'set null'),
    customer_id: ref(() => customers).notNull(),
    /** The destination, which can differ from the customer's own area. */
    area_id: ref(() => areas),
    sales_order_id: ref(() => salesOrders, 'set null'),
    source: text(),
    notes: text(),

    /** The next step. It is worked out from the timestamps. */
    step: text({ enum: orderTrackSteps }).notNull().default('booked_at'),
    booked_at: moment(),
    preparing_started_at: moment(),
    requested_shipping_at: moment(),
    shipping_started_at: moment(),
    client_received_at: moment(),
    shipper_paid_at: moment(),
    completed_at: moment(),
    canceled_at: moment(),
    cancelation_reason: text({ enum: orderTrackCancelationReasons }),

    shipping_type: text({ enum: shippingTypes }).notNull().default('free'),
    shipping_cost: money().notNull().default(0),
    shipping_company_id: ref(() => shippingCompanies),
    shipping_starts_at: moment(),
    shipping_ends_at: moment(),

    /** Stored only for programs that send them. */
    orderable_type: text(),
    orderable_id: integer(),
    items_in_orderable: flag(),
  },
  { model: modelClass.orderTrack, indexes: [['step'], ['created_at'], ['customer_id'], ['sales_order_id']] },
)

export type OrderTrackRow = typeof orderTracks.$inferSelect
