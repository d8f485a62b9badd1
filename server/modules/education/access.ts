import type { PermissionKey } from '@contract/apps'
import { and, eq, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { Purpose } from '../../core/access'
import type { Context } from '../../core/context'
import { rowsOf } from '../../core/database'
import { groups, groupStudents, lecturers, sessions } from './tables'

export const staffPath = 'modules/lms/members'
export const portalPath = 'modules/lms/customers'

/** Whether this member is the lecturer. */
export const taughtBy = (lecturer: SQLWrapper, member: number) =>
  sql`${lecturer} in (select id from ${lecturers} where member_id = ${member})`

/** With this right the caller can change all records; without it, only his own. */
export const ownUnless =
  (key: PermissionKey, own: (member: number) => SQL) =>
  ({ can, member }: Context, purpose: Purpose = 'update') =>
    purpose === 'view' || can(key) ? undefined : own(member?.id ?? 0)

/**
 * The students who should come to a session: the whole group, or for a private group only the student for whom the
 * session is.
 */
const isFor = (customer: SQLWrapper) => sql`(visibility = 'public' or ${sessions.student_id} = ${customer})`

/** Students see only what belongs to them. Members may open the portal's pages, but find them empty. */
const ofStudent =
  (own: (customer: number) => SQL | undefined) =>
  ({ customer }: Context) =>
    customer ? own(customer.id) : sql`false`

const groupsOf = (customer: number) => sql`select group_id from ${groupStudents} where customer_id = ${customer}`

export const ownGroups = ofStudent(customer => sql`${groups.id} in (${groupsOf(customer)})`)

export const ownSessions = ofStudent(
  customer => sql`${sessions.group_id} in (
    select id from ${groups} where id in (${groupsOf(customer)}) and ${isFor(sql`${customer}::int`)})`,
)

/** The users of the students who should come to these sessions, each with his first session. */
export const studentsToTell = ({ db }: Context, ids: number[]) => {
  return rowsOf(
    db,
    sql<{ user_id: number; session_id: number }>`
    select distinct on (user_id) user_id, ${sessions.id} as session_id
    from ${sessions} join ${groups} on ${groups.id} = ${sessions.group_id}
    join ${groupStudents} on ${groupStudents.group_id} = ${groups.id}
    join customers on customers.id = customer_id and user_id is not null
    where ${sessions.id} = any(${sql.param(ids)}) and ${isFor(sql`customer_id`)}
    order by user_id, ${sessions.starts_at}`,
  )
}

export const isStudentOf = async ({ db }: Context, customer_id: number, group_id: number) =>
  (await db.$count(
    groupStudents,
    and(eq(groupStudents.customer_id, customer_id), eq(groupStudents.group_id, group_id)),
  )) > 0
