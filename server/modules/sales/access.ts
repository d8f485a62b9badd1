import { modelClass } from '@contract/models'
import { and, inArray, isNotNull, notInArray, or, sql } from 'drizzle-orm'
import { keysToSeeAll, type Purpose } from '../../core/access'
import type { Caller, Context } from '../../core/context'
import { equals } from '../../core/resource'
import { visibleRecord } from '../../core/visible-record'
import { recordsToApprove } from '../approvals/record'
import { historyOf } from '../customers'
import { customers } from '../customers/tables'
import { activeMembers, byChosenMembers, byLedMembers } from '../team/access'
import { members } from '../team/tables'
import { salesOrders, type OrderRow } from './tables'

/** The orders of members whose records the caller may see. Those that he has to approve he can only read. */
const handledOrders = (caller: Caller, purpose: Purpose) => {
  const keys = [...keysToSeeAll('common', purpose), 'common_sales_orders_create_all']
  const led = byLedMembers(caller, salesOrders.member_id, keys)
  const asked = recordsToApprove(caller, modelClass.salesOrder)
  return purpose === 'view' ? led && or(led, inArray(salesOrders.id, asked)) : led
}

/** Whoever looks after a customer can read all his orders, too. */
export const visibleOrders = (caller: Caller, purpose: Purpose = 'view') => {
  const handled = handledOrders(caller, purpose)
  return purpose === 'view' ? handled && or(handled, historyOf(caller, salesOrders)) : handled
}

/** What a list of orders shows of a team or of chosen members. */
export const ordersOfTeam = (context: Context) =>
  and(handledOrders(context, 'view'), byChosenMembers(context, salesOrders.member_id))

/** What somebody has sold who has left since is collected by whoever looks after the customer. */
export const leftToCollect = (context: Context) => {
  const { db } = context
  const led = byLedMembers(context, customers.member_id, keysToSeeAll('common', 'update'))
  const present = db.select({ id: members.id }).from(members).where(activeMembers)
  return and(
    notInArray(salesOrders.member_id, present),
    inArray(salesOrders.customer_id, db.select({ id: customers.id }).from(customers).where(led)),
  )
}

/**
 * The orders that a call of this member can name. An order that no call names yet becomes his, with its commission. For that
 * it is not enough to see it, or to be asked to approve it.
 */
export const ordersForCallOf = (context: Context, member: unknown) => {
  const changeable = context.can('common_sales_orders_update')
    ? (visibleOrders(context, 'update') ?? sql`true`)
    : undefined
  return or(isNotNull(salesOrders.call_id), equals(salesOrders.member_id, member), changeable)
}

export const visibleOrder = async (context: Context, id: unknown, options?: { hold?: boolean; toChange?: boolean }) =>
  (await visibleRecord(context, modelClass.salesOrder, id, options)) as OrderRow
