import { progressOf } from '@contract/crm'
import { asc, eq, sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { onRecordEvent } from '../../core/events'
import { customers } from '../customers/tables'
import { salesOrders } from '../sales/tables'
import { calls } from './tables'

/**
 * Renews what follows from a customer's actions and orders: the first and last of them, his progress, and which
 * follow-up is still open. That is nobody's edit, so no record counts as changed by it.
 */
export const renewCustomer = async ({ db }: Context, id: number) => {
  // Two actions that are recorded at once would each miss the other.
  await db.select({ id: customers.id }).from(customers).where(eq(customers.id, id)).for('no key update')
  const actions = await db
    .select({ id: calls.id, result: calls.result })
    .from(calls)
    .where(eq(calls.customer_id, id))
    .orderBy(asc(calls.created_at), asc(calls.id))
  const last = actions.at(-1)?.id ?? null
  await db
    .update(customers)
    .set({
      ...progressOf(actions.map(({ result }) => result)),
      first_call_id: actions[0]?.id ?? null,
      last_call_id: last,
      first_order_id: sql`(select id from ${salesOrders} where customer_id = ${id} order by created_at, id limit 1)`,
      updated_at: customers.updated_at,
    })
    .where(eq(customers.id, id))
  const open = sql`case when id = ${last} then follow_up_at end`
  await db.execute(sql`
    update ${calls} set open_follow_up_at = ${open} where customer_id = ${id} and open_follow_up_at is distinct from ${open}`)
}

onRecordEvent(async (context, { name, table, record, changes }) => {
  if (table !== salesOrders || !(name === 'created' || name === 'deleted' || changes.customer_id)) return
  await renewCustomer(context, record.customer_id)
  if (changes.customer_id) await renewCustomer(context, changes.customer_id[0] as number)
})
