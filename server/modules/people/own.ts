import { and, eq, inArray } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import type { Context } from '../../core/context'
import { employees } from './tables'

// Nobody sets what he earns himself. Somebody else does, or the owner.

export const ownEmployees = ({ db, member }: Context) =>
  db
    .select({ id: employees.id })
    .from(employees)
    .where(eq(employees.member_id, member?.id ?? 0))

/** For the `earnings` of a resource: its records are about an employee. */
export const aboutCaller = (employee_id: PgColumn) => (context: Context) => inArray(employee_id, ownEmployees(context))

/** Whether the caller is this employee, and not the owner. */
export const isHimself = async (context: Context, employee_id: number) =>
  !context.member?.is_owner &&
  (await context.db.$count(
    employees,
    and(eq(employees.id, employee_id), eq(employees.member_id, context.member?.id ?? 0)),
  )) > 0
