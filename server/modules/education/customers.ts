/*
 * Adds the education groups to customers, as a field that shows them with their courses and as a
 * filter by group. Both are registered with the customers module when this module is loaded, so
 * that module need not import the tables of groups.
 */
import { and, eq, inArray, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { asIds } from '../../core/query'
import { dealt, idsOf } from '../../core/record'
import { extendCustomers } from '../customers'
import { customers } from '../customers/tables'
import { items } from '../items/tables'
import { groups, groupStudents } from './tables'

/** The groups of each customer, with their courses. */
export const groupsOfStudents = async ({ db, tenant }: Context, rows: { id: number }[], where?: SQL) => {
  // Without the app there is still one empty list per row, and no query is made.
  if (!tenant.apps.includes('lms')) return rows.map(() => [])
  const found = await db
    .select({ student: groupStudents.customer_id, id: groups.id, name: groups.name, course: items.name })
    .from(groupStudents)
    .innerJoin(groups, eq(groups.id, groupStudents.group_id))
    .innerJoin(items, eq(items.id, groups.course_item_id))
    .where(and(among(groupStudents.customer_id, idsOf(rows)), where))
    .orderBy(groups.starts_at, groups.id)
  return dealt(
    rows,
    found.map(({ student, id, name, course }) => [student, { id, name, course: { name: course } }]),
  )
}

extendCustomers({
  where: {
    lms_group_id: (given, { db }) => {
      // Without a usable id there is no condition. The subquery keeps a customer who is in two of
      // the groups from appearing twice.
      const ids = asIds(given)
      return ids.length
        ? inArray(
            customers.id,
            db.select({ id: groupStudents.customer_id }).from(groupStudents).where(among(groupStudents.group_id, ids)),
          )
        : undefined
    },
  },
  fields: { lms_groups: (context, rows) => groupsOfStudents(context, rows) },
})
