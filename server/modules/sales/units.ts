import { modelClass } from '@contract/models'
import { sql, type SQLWrapper } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { today } from '../../core/dates'
import { ordersOfUnits } from '../real-estates'
import { salesOrderItems, salesOrders, salesSubscriptions } from './tables'

/** An order with a subscription rents its unit until the subscription's last day has ended. */
const isStanding = (context: Context) => sql`(term.ends_at is null or term.ends_at >= ${today(context)})`

/** The orders that sell or rent units, with their lines. Renewals are left out, because they take no further unit. */
const ofUnits = sql`${salesOrderItems} line
  join ${salesOrders} deal on deal.id = line.order_id
  left join ${salesSubscriptions} term on term.id = deal.subscription_id
  where line.itemizable_type = ${modelClass.realEstateItem} and not deal.is_renewal`
const ofUnit = (unit: SQLWrapper) => sql`${ofUnits} and line.itemizable_id = ${unit}`

ordersOfUnits.provide({
  quantity: (context, unit) =>
    sql`(select coalesce(sum(line.quantity), 0) from ${ofUnit(unit)} and ${isStanding(context)})`,
  totals: context => sql`
    select line.itemizable_id as unit_id, sum(line.quantity) as quantity from ${ofUnits} and ${isStanding(context)} group by 1`,
  latest: (context, unit) => sql`(select max(deal.id) from ${ofUnit(unit)} and ${isStanding(context)})`,
})

/**
 * Whether a customer has a unit now, or has had it since a given moment. A unit has few orders, so these are searched
 * first.
 */
export const hasTakenUnit = (context: Context, customer: SQLWrapper, unit: SQLWrapper, since: SQLWrapper) =>
  sql`exists (select 1 from (
      select deal.customer_id, deal.created_at, ${isStanding(context)} as is_standing from ${ofUnit(unit)} offset 0
    ) taken where taken.customer_id = ${customer} and (taken.created_at >= ${since} or taken.is_standing))`
