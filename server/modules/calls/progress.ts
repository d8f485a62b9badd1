import { progressOf } from '@contract/crm'
import { momentOn, onClock } from '@contract/time-zones'
import { and, asc, eq, gt, isNull, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { onEventOf } from '../../core/events'
import { companyTimeZone } from '../../core/dates'
import { customers } from '../customers/tables'
import { salesOrders } from '../sales/tables'
import { followUpMember } from './access'
import { calls } from './tables'

interface Action {
  id: number
  created_at: Date
  follow_up_at: Date | null
  /** The member who must do its follow-up. */
  member: number
}

/**
 * Finds the actions with a customer that still need a follow-up; the oldest action comes first. A later action
 * completes all follow-ups that were planned for its day or earlier. A follow-up after that day stays open until its
 * member plans another one.
 */
export const openFollowUps = (actions: Action[], timeZone: string) => {
  const last = actions.at(-1)
  const dayAfter = last && momentOn(onClock(last.created_at, timeZone).day, 24 * 60, timeZone)
  const planning = new Set<number>()
  return actions
    .toReversed()
    .filter(action => {
      if (!action.follow_up_at || planning.has(action.member)) return false
      planning.add(action.member)
      return action === last || action.follow_up_at >= dayAfter!
    })
    .map(({ id }) => id)
}

/**
 * Updates what depends on a customer's actions and orders: his first and last action, his progress, and which
 * follow-ups are open. It does not count as a change of these records, because nobody has edited them. Returns the actions
 * whose follow-up has got another date, or none.
 */
export const renewCustomer = async (context: Context, id: number) => {
  const { db } = context
  // Otherwise two actions recorded at the same time would not see each other.
  await db.select({ id: customers.id }).from(customers).where(eq(customers.id, id)).for('no key update')
  const actions = await db
    .select({
      id: calls.id,
      result: calls.result,
      created_at: calls.created_at,
      follow_up_at: calls.follow_up_at,
      member: sql<number>`${followUpMember}`,
    })
    .from(calls)
    .where(eq(calls.customer_id, id))
    .orderBy(asc(calls.created_at), asc(calls.id))
  await db
    .update(customers)
    .set({
      ...progressOf(actions.map(({ result }) => result)),
      first_call_id: actions[0]?.id ?? null,
      last_call_id: actions.at(-1)?.id ?? null,
      first_order_id: sql`(select id from ${salesOrders} where customer_id = ${id} order by created_at, id limit 1)`,
      updated_at: customers.updated_at,
    })
    .where(eq(customers.id, id))
  const isOpen = among(calls.id, openFollowUps(actions, await companyTimeZone()(context)))
  const open = sql`case when ${isOpen} then follow_up_at end`
  return db
    .update(calls)
    .set({ open_follow_up_at: open, updated_at: calls.updated_at })
    .where(and(eq(calls.customer_id, id), sql`open_follow_up_at is distinct from ${open}`))
    .returning()
}

/** Only for data from before 2026-12-30: works out which planned follow-ups are still open. */
export const planAgain = async (context: Context) => {
  const lost = await context.db
    .selectDistinct({ id: customers.id })
    .from(customers)
    .innerJoin(calls, eq(calls.customer_id, customers.id))
    .where(
      and(
        isNull(calls.open_follow_up_at),
        gt(calls.follow_up_at, sql`(select created_at from ${calls} last where last.id = ${customers.last_call_id})`),
      ),
    )
  for (const { id } of lost) await renewCustomer(context, id)
}

onEventOf(salesOrders, async (context, { name, record, changes }) => {
  if (!(name === 'created' || name === 'deleted' || changes.customer_id)) return
  await renewCustomer(context, record.customer_id)
  if (changes.customer_id) await renewCustomer(context, changes.customer_id[0] as number)
})
