import { and, eq, gt, isNull, sql, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { onRecordEvent } from '../../core/events'
import { asIds } from '../../core/query'
import { linked, record, tie, type RecordFrom } from '../../core/record'
import { resource, running } from '../../core/resource'
import { employees } from '../people/tables'
import { handsOver } from '../team/handover'
import { shortMember } from '../team/members'
import { members } from '../team/tables'
import { faultsOfLength, ratingsPath } from './resources'
import {
  employeeGoals,
  employeeKras,
  employeeSkills,
  orderReviewers,
  ratingOrders,
  ratings,
  type OrderRow,
} from './tables'
import { texts } from './texts'

const orderRecord = record(ratingOrders, {
  reviewers: linked(orderReviewers, 'order_id', 'member_id', () => shortMember),
})

export type HrRatingOrder = RecordFrom<typeof orderRecord>

/** Orders whose period overlaps the requested one. */
export const inPeriod = (range: unknown, context: Context) =>
  running(ratingOrders.starts_at, ratingOrders.ends_at, range, context)

const rated = [
  [ratingOrders.rate_kra, employeeKras],
  [ratingOrders.rate_goals, employeeGoals],
  [ratingOrders.rate_skills, employeeSkills],
] as const

/**
 * Employees who can log in and have something that the order rates. If the order rates nothing of this kind, all
 * employees who can log in.
 */
const takesPart = sql`(not (${sql.join(
  rated.map(([flag]) => flag),
  sql` or `,
)}) or ${sql.join(
  rated.map(
    ([flag, table]) =>
      sql`(${flag} and exists (select 1 from ${table} where ${table.employee_id} = ${employees.member_id}))`,
  ),
  sql` or `,
)})`

/**
 * Updates the ratings of these orders: missing ratings are added, and ratings that nobody has given yet are deleted if
 * they are no longer needed. `ofMembers` limits this to some employees.
 */
const renewRatings = async ({ db }: Context, orders: SQL, ofMembers?: number[]) => {
  const people = ofMembers && among(employees.member_id, ofMembers)
  const participants = sql`
    from ${ratingOrders}
    join ${employees} on ${and(takesPart, people)}
    join ${members} on ${and(eq(members.id, employees.member_id), isNull(members.deleted_at))}`
  const wanted = sql`
    select ${ratingOrders.id} as order_id, 'self' as type, ${employees.id} as employee_id, ${employees.member_id} as reviewer_id
    ${participants} where ${and(orders, ratingOrders.self_rating)}
    union all
    select ${ratingOrders.id}, 'review', ${employees.id}, ${orderReviewers.member_id}
    ${participants}
    join ${orderReviewers} on ${orderReviewers.order_id} = ${ratingOrders.id} and ${orderReviewers.member_id} <> ${employees.member_id}
    where ${orders}`
  // As an array, so that the database finds the few people by the index of their ratings, even if there are many
  // orders.
  const ofPeople =
    people && sql`${ratings.employee_id} = any(array(select ${employees.id} from ${employees} where ${people}))`
  await db.execute(sql`
    delete from ${ratings} using ${ratingOrders}
    where ${ratings.status} = 'pending' and ${and(eq(ratings.order_id, ratingOrders.id), orders, ofPeople)}
    and (${ratings.order_id}, ${ratings.type}, ${ratings.employee_id}, ${ratings.reviewer_id}) not in (${wanted})`)
  await db.execute(sql`
    insert into ${ratings} (order_id, type, employee_id, reviewer_id) ${wanted}
    on conflict do nothing`)
}

const stillRated = (context: Context) =>
  sql`order_id in (select id from ${ratingOrders} where ${gt(ratingOrders.ends_at, now(context))})`

handsOver(orderReviewers.member_id, async (context, from, to) => {
  const open = sql`member_id = ${from} and ${stillRated(context)}`
  await context.db.execute(sql`
    insert into ${orderReviewers} (order_id, member_id) select order_id, ${to}::int from ${orderReviewers} where ${open}
    on conflict do nothing`)
  await context.db.execute(sql`delete from ${orderReviewers} where ${open}`)
})

/** The colleague gives the ratings that are still to be given, but nobody reviews himself. */
handsOver(ratings.reviewer_id, async (context, from, to) => {
  const open = sql`reviewer_id = ${from} and type = 'review' and status = 'pending' and ${stillRated(context)}`
  await context.db.execute(sql`
    insert into ${ratings} (order_id, type, employee_id, reviewer_id)
    select order_id, type, employee_id, ${to}::int from ${ratings}
    where ${open} and employee_id not in (select id from ${employees} where member_id = ${to})
    on conflict do nothing`)
  await context.db.execute(sql`delete from ${ratings} where ${open}`)
  // He does not review himself any more either, so the colleague rates him too.
  await renewRatings(context, gt(ratingOrders.ends_at, now(context)), [from])
})

// Ratings change with this data only as long as they can still be given.
const watched = new Map<unknown, string>([
  [employeeKras, 'employee_id'],
  [employeeSkills, 'employee_id'],
  [employeeGoals, 'employee_id'],
  [employees, 'member_id'],
])
onRecordEvent(async (context, { name, table, record: changed, changes }) => {
  const column = watched.get(table)
  if (!column || (name === 'updated' && !(column in changes))) return
  const touched = [changed[column], ...(changes[column] ?? [])].filter(id => typeof id === 'number')
  if (touched.length) await renewRatings(context, gt(ratingOrders.ends_at, now(context)), touched)
})

/** If the order does not allow several raters, only the first one stays. */
const saveReviewers = async (context: Context, { id, multi_rater }: OrderRow, given: unknown) => {
  const { db } = context
  const former = await db
    .select()
    .from(orderReviewers)
    .where(eq(orderReviewers.order_id, id))
    .orderBy(orderReviewers.id)
  const wanted = given === undefined ? former.map(({ member_id }) => member_id) : asIds(given)
  const known = await db.select({ id: members.id }).from(members).where(among(members.id, wanted))
  const reviewers = wanted.filter(member_id => known.some(member => member.id === member_id))
  return tie(context, orderReviewers, { order_id: id }, 'member_id', multi_rater ? reviewers : reviewers.slice(0, 1))
}

const right = 'hr_modify_rating_orders'

export default resource(`${ratingsPath}/orders`, orderRecord, {
  fields: [
    'name',
    'description',
    'starts_at',
    'ends_at',
    'self_rating',
    'multi_rater',
    'review_self_rating',
    'rate_kra',
    'rate_goals',
    'rate_skills',
  ],
  where: { date_range: inPeriod },
  rights: { view: right, create: right, update: right, delete: right },
  check(_context, values, before) {
    const { starts_at, ends_at } = { ...before, ...values }
    return {
      ...faultsOfLength(values, { name: 56, description: 2000 }),
      ...(starts_at && ends_at && ends_at <= starts_at && { ends_at: texts.ends_before }),
    }
  },
  async saved(context, order, body) {
    const changes = await saveReviewers(context, order, body.reviewers_ids)
    await renewRatings(context, eq(ratingOrders.id, order.id))
    return changes
  },
})
