import { and, eq, gte, inArray, isNotNull, isNull, lt, or, sql, type SQL } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { today } from '../../core/dates'
import { onCustomerGiven } from '../customers'
import { handsOver } from '../team/handover'
import { actionPlans, actionPlanSlots as slots } from './tables'

/** Gives the plans of this month and of later ones to a colleague. Days that have passed or were visited stay as they are. */
const givePlans = async (context: Context, to: number, which?: SQL) => {
  const { db } = context
  const day = today(context)
  const given = and(gte(actionPlans.period_date, `${day.slice(0, 7)}-01`), which)
  await db
    .update(slots)
    .set({ member_id: sql`(select member_id from ${actionPlans} where ${actionPlans.id} = plan_id)` })
    .where(
      and(
        isNull(slots.member_id),
        or(lt(slots.planned_on, day), isNotNull(slots.call_id)),
        inArray(slots.plan_id, db.select({ id: actionPlans.id }).from(actionPlans).where(given)),
      ),
    )
  await db.update(actionPlans).set({ member_id: to }).where(given)
}

/** A customer has one plan a month. So one that was made while nobody looked after him goes along, whoever made it. */
onCustomerGiven((context, customer_id, from, to) =>
  givePlans(
    context,
    to,
    and(eq(actionPlans.customer_id, customer_id), from ? eq(actionPlans.member_id, from) : undefined),
  ),
)

handsOver(actionPlans.member_id, (context, from, to) => givePlans(context, to, eq(actionPlans.member_id, from)))
