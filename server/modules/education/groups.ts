/*
 * Gives staff the endpoints for groups and for the students in them. Groups are a resource of
 * their own, and two further resources list the rows that join students to groups, within one
 * group or across them. Students are added and removed by separate handlers. Both fetch the group
 * for 'update', read its student ids before they write, and then raise an 'updated' event of the
 * group with the ids before and after. So a change of students is told as a change of the group.
 */
import { desc, eq, sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { del, post } from '../../core/endpoint'
import { raise } from '../../core/events'
import { asId, asIds } from '../../core/query'
import { one, record, shownOnlyWithout, type RecordFrom } from '../../core/record'
import { invalid, notFound } from '../../core/refusal'
import { byTextOf, during, resource } from '../../core/resource'
import { pickableCustomers } from '../customers'
import { customers } from '../customers/tables'
import { staffPath } from './access'
import { groupRecord, shortGroup, shortGroupNames, shortStudent } from './record'
import { groups, groupStudents, sessions, type GroupRow } from './tables'

const path = `${staffPath}/groups`
const changing = { own: 'lms_modify_groups', all: 'lms_modify_groups_all' } as const
const keys = Object.values(changing)

export const groupResource = resource(path, groupRecord, {
  fields: ['name', 'starts_at', 'ends_at', 'course_item_id', 'visibility'],
  rights: { view: 'lms_view_groups', create: keys, update: changing, delete: changing },
  alsoForPickers: { names: shortGroupNames, params: ['customer_id'] },
  search: ['name'],
  where: {
    date_range: (range, context) => during(groups.ends_at, range, context),
    // The subquery keeps one row for each group: if customers 4 and 9 are both in group 2, it is
    // still listed once. Without usable ids there is no condition.
    customer_id: given =>
      asIds(given).length
        ? sql`${groups.id} in (select group_id from ${groupStudents} where ${among(groupStudents.customer_id, asIds(given))})`
        : undefined,
  },
  // Set on creation only, so an update by somebody else leaves the group with the member who
  // created it.
  complete({ member }, values, before) {
    if (!before) values.member_id = member!.id
  },
})

// A student in a group.

type StudentRow = typeof groupStudents.$inferSelect

/** The row's own id is hidden: within a group, students are identified by their customer id. */
const groupStudentRecord = record(groupStudents, {
  id: (_context, rows: StudentRow[]) => rows.map(({ customer_id }) => customer_id),
  name: async (context, rows: StudentRow[]) =>
    (await one('customer_id', () => shortStudent)(context, rows)).map(student => student?.name ?? ''),
  is_of_others: shownOnlyWithout(...keys),
})

/** One row for each student in each group. */
const studentRecord = record(groupStudents, {
  customer: one('customer_id', () => shortStudent),
  group: one('group_id', () => shortGroup),
})

export type GroupStudent = RecordFrom<typeof groupStudentRecord>
export type ListedStudent = RecordFrom<typeof studentRecord>

const listing = { methods: ['list'], fields: [], rights: { view: 'lms_view_groups' } } as const
/**
 * Students added in one request share the same joined_at, so the id settles their order.
 */
const newest = [desc(groupStudents.joined_at), desc(groupStudents.id)]

const ofGroup = resource(`${path}/{group_id}/students`, groupStudentRecord, {
  ...listing,
  order: newest,
  // The page also asks for students before it knows a group; it then gets none.
  scope: ({ params }) => eq(groupStudents.group_id, asId(params.group_id) ?? 0),
})

const everywhere = resource(`${staffPath}/students`, studentRecord, {
  ...listing,
  order: newest,
  where: {
    student_name: byTextOf(groupStudents.customer_id, [customers.company_name]),
    group_name: byTextOf(groupStudents.group_id, [groups.name]),
  },
})

/**
 * The caller must read `before` ahead of its write. Adding 12 to a group of 4 and 9 gives
 * customer_ids [[4, 9], [4, 9, 12]].
 */
const tellOfStudents = async (context: Context, group: GroupRow, before: number[], after: number[]) => {
  const [saved] = await groupRecord.complete(context, [group])
  await raise(context, { name: 'updated', table: groups, record: saved, changes: { customer_ids: [before, after] } })
}

const studentIds = async ({ db }: Context, group: GroupRow) =>
  (await db.select().from(groupStudents).where(eq(groupStudents.group_id, group.id))).map(row => row.customer_id)

/** Adds all of these students or none. Students who are already in the group stay. */
const add = post(
  `${path}/{group_id}/students`,
  async context => {
    const { db, params, body } = context
    const group = await groupResource.row(context, params.group_id, 'update')
    // Duplicates must go, because the ids are counted against the rows found: [7, 7] would find
    // one customer for two ids and be refused.
    const ids = [...new Set(asIds(body.customer_id))]
    if (!ids.length) throw invalid({ customer_id: 'required' })
    const known = await db
      .select({ id: customers.id })
      .from(customers)
      .where(sql`${among(customers.id, ids)} and ${pickableCustomers(context) ?? sql`true`}`)
    // One unknown or unpickable customer refuses the whole request before anything is inserted.
    if (known.length < ids.length) throw invalid({ customer_id: 'missing_record' })

    const before = await studentIds(context, group)
    const joined_at = now(context)
    // Only rows really inserted are returned. With 4 in the group and 4 and 9 requested, `added`
    // holds just 9, and 4 keeps his old joined_at.
    const added = await db
      .insert(groupStudents)
      .values(ids.map(customer_id => ({ group_id: group.id, customer_id, joined_at })))
      .onConflictDoNothing()
      .returning()
    // If everybody was in the group already, nothing has changed and no event is raised.
    if (added.length) await tellOfStudents(context, group, before, [...before, ...added.map(row => row.customer_id)])
    return done(context, 'created')
  },
  { can: keys },
)

/** His future sessions in a private group then have no student. */
const remove = del(
  `${path}/{group_id}/students/{customer_id}`,
  async context => {
    const { db, params } = context
    const group = await groupResource.row(context, params.group_id, 'update')
    const before = await studentIds(context, group)
    const customer = asId(params.customer_id) ?? 0
    // Checked before the writes, so a customer outside the group causes neither a change of
    // sessions nor an event. An unusable id becomes 0 and ends here too.
    if (!before.includes(customer)) throw notFound()
    await db
      .delete(groupStudents)
      .where(sql`${groupStudents.group_id} = ${group.id} and ${groupStudents.customer_id} = ${customer}`)
    // Only this group's sessions that start later than now lose the student. Those already begun
    // keep him as a record of who took part.
    await db
      .update(sessions)
      .set({ student_id: null })
      .where(
        sql`${sessions.group_id} = ${group.id} and ${sessions.student_id} = ${customer}
          and ${sessions.starts_at} > ${now(context).toISOString()}::timestamptz`,
      )
    await tellOfStudents(
      context,
      group,
      before,
      before.filter(id => id !== customer),
    )
    return done(context, 'updated')
  },
  { can: keys },
)

export default [...groupResource, ...ofGroup, ...everywhere, add, remove]
