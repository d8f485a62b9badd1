import { asc } from 'drizzle-orm'
import { many, one, only, record, type RecordFrom } from '../../core/record'
import { stateField } from '../central/places'
import { areaRecord } from '../common/areas'
import { shippingCompanies } from '../common/tables'
import { shortCustomer } from '../customers'
import { customers } from '../customers/tables'
import { standingOrders } from '../sales'
import { salesOrderItems, salesOrders } from '../sales/tables'
import { shortMember } from '../team/members'
import { orderTracks, type OrderTrackRow } from './tables'

const customer = record(customers, { ...shortCustomer.fields, state: stateField() })

const orderLine = only(record(salesOrderItems), ['id', 'item_id', 'name', 'quantity'])
const order = record(salesOrders, {
  items: many(
    () => orderLine,
    'order_id',
    ({ position }) => [asc(position)],
  ),
})

export const orderTrackRecord = record(orderTracks, {
  /**
   * Changes with the step and when the track is canceled. So an older form cannot move the track back or undo the
   * canceling.
   */
  version: (_, rows: OrderTrackRow[]) => rows.map(({ step, canceled_at }) => (canceled_at ? `${step} canceled` : step)),
  /** Whether a canceled shipment has an order that still counts as sold. */
  order_stands: async (context, rows: OrderTrackRow[]) => {
    const canceled = rows.filter(({ canceled_at }) => canceled_at)
    const standing = await standingOrders(context, canceled)
    return rows.map(({ sales_order_id }) => standing.has(sales_order_id!))
  },
  member: one('member_id', () => shortMember),
  customer: one('customer_id', () => customer),
  area: one('area_id', () => areaRecord),
  shipping_company: one('shipping_company_id', () => only(record(shippingCompanies), ['id', 'name'])),
  sales_order: one('sales_order_id', () => only(order, ['id', 'code', 'model_name', 'sales', 'items'])),
})

export type OrderTrack = RecordFrom<typeof orderTrackRecord>
