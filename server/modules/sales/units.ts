import { modelClass } from '@contract/models'
import { sql, type SQLWrapper } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { today } from '../../core/dates'
import { ordersOfUnits } from '../real-estates'
import { salesOrderItems, salesOrders, salesSubscriptions } from './tables'

/** An order with a subscription lets its unit, until the subscription's last day has ended. */
const isStanding = (context: Context) => sql`(term.ends_at is null or term.ends_at >= ${today(context)})`

/** The orders that sell or let a unit, each with its line. What is renewed takes nothing more. */
const ofUnit = (unit: SQLWrapper) => sql`${salesOrderItems} line
  join ${salesOrders} deal on deal.id = line.order_id
  left join ${salesSubscriptions} term on term.id = deal.subscription_id
  where line.itemizable_type = ${modelClass.realEstateItem} and line.itemizable_id = ${unit} and not deal.is_renewal`

ordersOfUnits.provide({
  quantity: (context, unit) =>
    sql`(select coalesce(sum(line.quantity), 0) from ${ofUnit(unit)} and ${isStanding(context)})`,
  latest: (context, unit) => sql`(select max(deal.id) from ${ofUnit(unit)} and ${isStanding(context)})`,
})

/** Whether a customer has a unit by now, or has had it since a moment. */
export const hasTakenUnit = (context: Context, customer: SQLWrapper, unit: SQLWrapper, since: SQLWrapper) =>
  sql`exists (select 1 from ${ofUnit(unit)} and deal.customer_id = ${customer}
    and (deal.created_at >= ${since} or ${isStanding(context)}))`
