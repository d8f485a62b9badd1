/*
 * Serves the areas, skills and goals on which employees are rated, as three resources under one
 * path. They share the same rights, filter and read scope through `kept`, and the same check of
 * percentages through `faultsOfShares`. A member without the HR right can read only the entries
 * about himself, and the assigning member is filled in by `enteredBy` and isn't among the accepted
 * fields.
 */
import { eq } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import type { Context } from '../../core/context'
import { one, only, record, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { enteredBy, resource } from '../../core/resource'
import { shortMember } from '../team/members'
import { faultsOfLength, kraRecord, ratingsPath, skillRecord } from './resources'
import { employeeGoals, employeeKras, employeeSkills } from './tables'
import { texts } from './texts'

const people = {
  employee: one('employee_id', () => shortMember),
  assigned_by: one('assigned_by_id', () => shortMember),
}
const kraOfEmployee = record(employeeKras, { ...people, kra: one('kra_id', () => kraRecord) })
/**
 * Only the id and name of the skill are read out with an entry, while an area comes with its whole
 * record.
 */
const skillOfEmployee = record(employeeSkills, {
  ...people,
  skill: one('skill_id', () => only(skillRecord, ['id', 'name'])),
})
const goalOfEmployee = record(employeeGoals, people)

export type HrEmployeeKra = RecordFrom<typeof kraOfEmployee>
export type HrEmployeeSkill = RecordFrom<typeof skillOfEmployee>
export type HrEmployeeGoal = RecordFrom<typeof goalOfEmployee>

const right = 'hr_modify_employee_performance'

/** Everybody can read on what he is rated. HR can read and change all entries. */
const kept = (column: PgColumn) => ({
  filters: ['employee_id'] as const,
  rights: { create: right, update: right, delete: right } as const,
  // Undefined adds no condition, so HR sees all entries. Anybody else is held to rows with his own
  // member id, so a context without the right must have a member.
  scope: ({ can, member }: Context) => (can(right) ? undefined : eq(column, member!.id)),
  complete: enteredBy('assigned_by_id'),
})

/**
 * Names the fields that lie outside 0 to 100, both ends allowed: 100 passes and 101 is refused. A
 * missing value counts as 0 and passes, so a request may leave it out.
 */
const faultsOfShares = (values: { progress?: number; level?: number }): FieldErrors =>
  Object.fromEntries(
    (['progress', 'level'] as const)
      .filter(name => (values[name] ?? 0) < 0 || (values[name] ?? 0) > 100)
      .map(name => [name, texts.out_of_hundred]),
  )

export default [
  ...resource(`${ratingsPath}/employees/kras`, kraOfEmployee, {
    fields: ['kra_id', 'employee_id', 'progress'],
    ...kept(employeeKras.employee_id),
    check: (_context, values) => faultsOfShares(values),
  }),
  ...resource(`${ratingsPath}/employees/skills`, skillOfEmployee, {
    fields: ['skill_id', 'employee_id', 'progress', 'level'],
    ...kept(employeeSkills.employee_id),
    check: (_context, values) => faultsOfShares(values),
  }),
  ...resource(`${ratingsPath}/employees/goals`, goalOfEmployee, {
    fields: ['employee_id', 'name', 'description', 'progress'],
    ...kept(employeeGoals.employee_id),
    // The two checks report on different fields, so merging them loses no fault.
    check: (_context, values) => ({ ...faultsOfShares(values), ...faultsOfLength(values, { name: 190 }) }),
  }),
]
