import { isLiveOrder } from '@contract/till'
import { modelClass } from '@contract/models'
import { and, eq, isNull } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { idsOf } from '../../core/record'
import { takesBackBy } from '../payments'
import { posOrders, posSessions, type PosOrderRow } from './tables'

/** While a session runs, its cashier can call his sales off, and so can the kitchen and the drivers on their boards. */
const stillOpen = async ({ db, member, can }: Context, ids: number[]) => {
  const running = and(among(posOrders.id, ids), isNull(posSessions.ended_at))
  const own = can('pos_access_kds', 'pos_access_dms') ? undefined : eq(posSessions.member_id, member?.id ?? 0)
  const found = await db
    .select({ id: posOrders.id })
    .from(posOrders)
    .innerJoin(posSessions, eq(posSessions.id, posOrders.session_id))
    .where(and(running, own))
  return new Set(idsOf(found) as number[])
}

const right = 'pos_update_orders'
takesBackBy(modelClass.posOrder, { right, stillOpen })

/** Whether the caller may not call these sales off, so that no page offers it to him. */
export const areFinal = async (context: Context, orders: PosOrderRow[]) => {
  const live = orders.filter(({ status }) => isLiveOrder(status))
  if (!live.length || context.can(right, 'common_sop_confirmation')) return orders.map(() => false)
  const open = await stillOpen(context, idsOf(live) as number[])
  return orders.map(order => live.includes(order) && !open.has(order.id))
}
