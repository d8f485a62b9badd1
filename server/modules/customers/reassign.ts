/*
 * Gives customers to another member, either on request or when `handsOver` passes on all that one
 * member has. Both ways refuse to start while the task is running, note who looks after each
 * customer at that moment, and leave the change to `handOver`. It works in steps and compares that
 * note with the stored rows. Other apps can follow each change of member through
 * `onCustomerGiven`.
 */
import { mostReassigned } from '@contract/customers'
import { and, between, eq, inArray } from 'drizzle-orm'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { onEventOf } from '../../core/events'
import { asIds } from '../../core/query'
import { idsOf } from '../../core/record'
import { invalid, notFound, Refusal } from '../../core/refusal'
import { updateAll } from '../../core/rows'
import { changeInSteps, refuseWhileRunning } from '../../core/tasks'
import { filled } from '../../core/texts'
import { handsOver, receivingMember } from '../team/handover'
import { ownCustomers } from './access'
import { customerRecord } from './record'
import { methodAfterHandover } from './rules'
import { tellGiven } from './notices'
import { customers } from './tables'
import { texts } from './texts'

/**
 * This is 2147483647, the largest signed 32-bit integer. Ids are clamped to it, so a range from 5
 * to 9999999999 ends here.
 */
const highestId = 2 ** 31 - 1

/** The caller's customers between two ids, or all that he has selected. */
const chosenCustomers = async (context: Context) => {
  const { type, customer_ids } = context.body
  const ids = asIds(customer_ids).map(id => Math.min(Math.max(id, 0), highestId))
  if (type !== 'range' && type !== 'bulk') throw invalid({ type: 'wrong' })
  // A range needs exactly two ids in ascending order, and equal ones select a single customer. A
  // selection needs at least one id and at most `mostReassigned`.
  const sound = type === 'range' ? ids.length === 2 && ids[0] <= ids[1] : ids.length && ids.length <= mostReassigned
  if (!sound) throw invalid({ customer_id: 'wrong' })

  const chosen = type === 'range' ? between(customers.id, ids[0], ids[1]) : inArray(customers.id, ids)
  const rows = await context.db
    .select({ id: customers.id, member_id: customers.member_id, company_name: customers.company_name })
    .from(customers)
    .where(and(chosen, ownCustomers(context)))
    .orderBy(customers.id)
  // Duplicates count once: 7, 7 and 9 need two rows. A selected id that is missing or not the
  // caller's refuses the whole request, while a range may have gaps.
  if (type === 'bulk' && rows.length < new Set(ids).size) throw notFound()
  if (!rows.length) throw new Refusal(422, texts.no_customers)
  return rows
}

/** For apps: what is still to be done with a customer follows him when he is given to another member. */
export const onCustomerGiven = (
  follow: (context: Context, customer_id: number, from: number | null, to: number) => unknown,
) =>
  onEventOf(customers, (context, { name, record, changes }) => {
    // Without a change of member the pair is empty, and a customer who merely loses his member has
    // no `to`; neither calls `follow`.
    const [from, to] = (changes.member_id ?? []) as [number | null, number | null]
    if (name === 'updated' && to) return follow(context, record.id, from, to)
  })

/**
 * The steps and both checks for a running task must use this same name, or the checks would not
 * notice the work.
 */
const task = 'reassign_customers'

/** A customer whom a colleague has given to somebody else in the meantime stays with that member. */
const handOver = changeInSteps<{ ids: number[]; former: Record<number, number | null>; member_id: number }>(
  task,
  async (context, { ids, former, member_id }) => {
    // The rows are locked before their member is compared with `former`. If customer 12 was noted
    // with member 3 but now belongs to 5, he is left out.
    const rows = await context.db.select().from(customers).where(among(customers.id, ids)).for('update')
    const moving = rows.filter(row => row.member_id !== member_id && row.member_id === former[row.id])
    // `updateAll` writes the same values to all rows it gets, so customers are grouped by the
    // creation method they receive.
    for (const creation_method of ['assigned', 'reassigned'] as const) {
      const alike = moving.filter(row => methodAfterHandover(row) === creation_method)
      await updateAll(context, customerRecord, alike, { member_id, creation_method })
    }
  },
)

handsOver(customers.member_id, async (context, from, to) => {
  await refuseWhileRunning(context, task)
  const rows = await context.db.select({ id: customers.id }).from(customers).where(eq(customers.member_id, from))
  const ids = idsOf(rows) as number[]
  await handOver(context, { ids, former: Object.fromEntries(ids.map(id => [id, from])), member_id: to })
})

export const reassignCustomers = async (context: Context) => {
  const member_id = await receivingMember(context)
  await refuseWhileRunning(context, task)
  // Customers who already belong to the receiver are dropped here, so they are neither counted nor
  // announced.
  const moving = (await chosenCustomers(context)).filter(row => row.member_id !== member_id)
  const goesOn = await handOver(context, {
    ids: moving.map(({ id }) => id),
    former: Object.fromEntries(moving.map(row => [row.id, row.member_id])),
    member_id,
  })
  tellGiven(
    context,
    member_id,
    moving.map(({ company_name }) => company_name),
  )
  return done(context, filled(goesOn ? texts.being_reassigned : texts.reassigned, { count: moving.length }))
}
