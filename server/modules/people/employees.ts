/*
 * Serves employees in two shapes from one table. The list gives a short record with a card of
 * settings inside; the form gives the settings with pay, shifts, files and salary items, and
 * carries the first shape inside in turn. Creating and changing go through `employeeResource`,
 * which settles what the caller may change before the row is saved, and attaches files and ties
 * shifts afterwards. The handlers of the form's own paths call it and then read the row again for
 * their answer.
 */
import { payFields } from '@contract/employees'
import { eq, getTableColumns, inArray } from 'drizzle-orm'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { get, post } from '../../core/endpoint'
import { asIds } from '../../core/query'
import { idsOf, linked, one, only, record, tie, withheld, type Field, type RecordFrom } from '../../core/record'
import { Refusal, type FieldErrors } from '../../core/refusal'
import { differ, equals, matches, resource } from '../../core/resource'
import { attachedFiles, attachFiles } from '../files/record'
import { shortMember } from '../team/members'
import { withOneApp } from '../team/staff'
import { fullBranch, hrPath, shortDepartment } from './organization'
import { isHimself } from './own'
import { monthlyFigures } from './proposal'
import { itemsWithAmounts, readItemsValues } from './salary-items'
import { shiftRecord } from './shifts'
import { toldTo } from '../../core/told'
import { attendanceShifts, employees, employeeShifts, type EmployeeRow } from './tables'
import { texts } from './texts'

const path = `${hrPath}/employees`

const member = one('member_id', () => shortMember)
const department = one('department_id', () => shortDepartment)
const title: Field<string | null> = (_context, rows: EmployeeRow[]) => rows.map(row => row.job_title)

/** An employee inside other records, without pay and personal data. */
export const shortEmployee = only(record(employees, { title, member, department }), [
  'id',
  'name',
  'title',
  'member',
  'department',
])

export type ShortEmployee = RecordFrom<typeof shortEmployee>

const maySeePay = 'hr_view_employee_salaries'
export const mayChangePay = 'hr_update_employee_salaries'
const maySeeAll = 'hr_view_employees'

type Column = keyof EmployeeRow & string

/** Fields of an employee that everybody may see. */
const openColumns = ['id', 'tenant_id', 'created_at', 'updated_at', 'name', 'member_id', 'job_title', 'department_id']
/**
 * Worked out by exclusion: a column that is neither open, nor pay, nor the hire date is personal.
 * So a newly added column starts out as personal until somebody lists it elsewhere.
 */
const personalFields = (Object.keys(getTableColumns(employees)) as Column[]).filter(
  name => !openColumns.includes(name) && ![...payFields, 'hire_date'].includes(name),
) as Exclude<Column, (typeof payFields)[number] | 'hire_date' | 'name' | 'member_id' | 'job_title' | 'department_id'>[]

/** Whoever prepares salaries needs to know the hire date. */
const settings = {
  ...toldTo(employees, personalFields, maySeeAll),
  ...toldTo(employees, ['hire_date'], maySeeAll, maySeePay),
  department,
}

/** An employee's settings in lists. Contains only what the caller may see. */
const cardRecord = record(employees, settings)
type Card = RecordFrom<typeof cardRecord>

/**
 * Completes the same rows a second time with the rights of the card, which gives one card for each
 * row.
 */
const card = (context: Context, rows: EmployeeRow[]) => cardRecord.complete(context, rows)

/**
 * Keeps these columns from appearing beside the card, where they are told according to the
 * caller's rights. The job title and the department are open to everybody, but they too have their
 * place in the card; `title` and `department` remain outside.
 */
const hidden = Object.fromEntries(
  [...personalFields, 'hire_date' as const, 'job_title' as const, 'department_id' as const].map(name => [
    name,
    withheld,
  ]),
) as Record<(typeof personalFields)[number] | 'hire_date' | 'job_title' | 'department_id', Field<undefined>>

const employeeRecord = record(employees, {
  ...hidden,
  title,
  member,
  department,
  employee_settings: card,
  // Reports use this name for the same field.
  hr_employee_settings_instance: (_context, _rows, records) =>
    records.map(({ employee_settings }): Card => employee_settings),
})

export type HrEmployee = RecordFrom<typeof employeeRecord>

const branch = one('branch_id', () => fullBranch)
/**
 * Wraps a field so that it is worked out only for those who may see all employees. For others its
 * queries are not even made, and each row gets undefined.
 */
const ofPersonnel =
  <V>(field: Field<V>): Field<V | undefined> =>
  async (context, rows, records) =>
    context.can(maySeeAll) ? field(context, rows, records) : rows.map(() => undefined)

/** Everything that an employee's form shows. */
const settingsRecord = record(employees, {
  ...settings,
  ...toldTo(employees, payFields, maySeePay),
  branch: ofPersonnel(branch),
  attendance_shifts: ofPersonnel(linked(employeeShifts, 'employee_id', 'shift_id', () => shiftRecord)),
  files: ofPersonnel(attachedFiles(employees)),
  salary_items: itemsWithAmounts(maySeePay),
  // The nesting ends here: `employeeRecord` carries a card, and the card has no `employee` of its
  // own.
  employee: (context, rows) => employeeRecord.complete(context, rows),
})

type StoredSettings = RecordFrom<typeof settingsRecord>
/**
 * The figures of the month are partial because `read` adds them only if a month is asked for and
 * the caller may see pay.
 */
export type HrEmployeeSettings = StoredSettings & Partial<Awaited<ReturnType<typeof monthlyFigures>>>

/**
 * Contains the pay columns too, so `complete` has to take them out again for those who may not
 * change them.
 */
const writable = (Object.keys(getTableColumns(employees)) as Column[]).filter(
  name => !['id', 'tenant_id', 'created_at', 'updated_at'].includes(name),
)

const checkAmounts = (values: Partial<EmployeeRow>): FieldErrors => {
  // Zero passes, and so does whatever is not a number, such as null or a field that was not sent.
  const isBelowZero = (amount: unknown) => typeof amount === 'number' && amount < 0
  const wrong = (['children_number', ...payFields] as const).filter(name => isBelowZero(values[name]))
  return Object.fromEntries(wrong.map(name => [name, 'wrong' as const]))
}

/** An employee can read his own pay and ratings. So linking an employee to a member decides who can read them. */
const checkLink = ({ can, member }: Context, member_id: number | null, before?: EmployeeRow) => {
  // A form that sends the link back unchanged passes. A new employee without a member passes too,
  // since a missing `before` counts as null.
  if (member_id === (before?.member_id ?? null) || member!.is_owner) return
  // Looks at the old and the new member, so nobody can link himself to an employee or remove his
  // own link.
  if ([before?.member_id, member_id].includes(member!.id)) throw new Refusal(403, texts.own_link)
  // Concerns only employees that exist already, whose pay would become readable to the new member.
  // Removing a link, or linking while creating, needs no right to see pay.
  if (member_id && before && !can(maySeePay)) throw new Refusal(403, texts.link_kept)
}

/** What decides how much an employee earns, besides his shifts. */
const earning = [...payFields, 'yearly_remaining_vacations'] as const

/**
 * Only reading and changing become endpoints here. The `create` handler below still calls the
 * resource directly, and who may do so is stated at its endpoint.
 */
export const employeeResource = resource(path, settingsRecord, {
  methods: ['get', 'update'],
  fields: writable,
  rights: { view: maySeeAll, update: maySeeAll },
  // Pay stays unchanged if the sender may not change it, or cannot see the value that he would replace.
  async complete(context, values, before) {
    const { can } = context
    if (values.member_id !== undefined) checkLink(context, values.member_id, before)
    // Must come before the comparison with `earning` below. Otherwise somebody without these
    // rights who saves his own form could be refused over pay that would not have been changed
    // anyway.
    if (!can(maySeePay) || !can(mayChangePay)) for (const name of payFields) delete values[name]
    if (values.salary_items_values)
      values.salary_items_values = await readItemsValues(context, values.salary_items_values)
    // Nobody changes what decides his own earnings, whatever his rights. A new employee has no
    // stored row to compare with, so this holds only for updates.
    if (before && differ(values, before, ...earning) && (await isHimself(context, before.id)))
      throw new Refusal(403, 'own_earnings')
  },
  check: (_context, values) => checkAmounts(values),
  async saved(context, { id }, body) {
    await attachFiles(context, { type: employees, id }, body.file_ids)
    // A body without the list leaves the shifts as they are, while an empty list goes on and ties
    // none.
    if (body.attendance_shifts_ids === undefined) return
    const wanted = asIds(body.attendance_shifts_ids)
    // Ids without a shift are dropped in silence: of 3 and 99, where only 3 exists, only 3 is
    // tied.
    const known = await context.db
      .select({ id: attendanceShifts.id })
      .from(attendanceShifts)
      .where(among(attendanceShifts.id, wanted))
    const changes = await tie(context, employeeShifts, { employee_id: id }, 'shift_id', idsOf(known) as number[])
    // Asked only after `tie`, because its result tells whether the shifts differ at all. Sending
    // one's own shifts back unchanged is therefore no offence.
    if (Object.keys(changes).length && (await isHimself(context, id))) throw new Refusal(403, 'own_earnings')
    return changes
  },
})

/**
 * Takes only the id from the update and reads the employee anew, so the answer has the shape of
 * the list and includes what was just saved.
 */
const change = async (context: Context) => {
  const { id } = await employeeResource.update(context, context.params.id, context.body)
  return done(context, 'updated', await employeeRecord.find(context, id))
}

const create = async (context: Context) => {
  const { id } = await employeeResource.create(context, context.body)
  return done(context, 'created', await employeeRecord.find(context, id))
}

/** If the query names a month, the answer includes that month's figures for the salary. */
const read = async (context: Context) => {
  const row = await employeeResource.row(context, context.params.id)
  const [found] = await settingsRecord.complete(context, [row])
  const { month_date } = context.query
  // The figures are worked out from the stored row, because `found` holds only what the caller may
  // see. Without the right to pay the month is ignored and the settings are still answered.
  return { data: month_date && context.can(maySeePay) ? { ...found, ...(await monthlyFigures(context, row)) } : found }
}

/**
 * Gives null for a member who is not an employee.
 */
export const ownEmployee = async (context: Context, member_id: number) =>
  (await shortEmployee.select(context, eq(employees.member_id, member_id))).at(0) ?? null

/**
 * The list comes from `employeeRecord`, while reading and changing one employee at the same path
 * come from `employeeResource` with its settings.
 */
export default [
  ...resource(path, employeeRecord, {
    methods: ['list'],
    fields: [],
    everyBranch: true,
    search: ['name'],
    filters: ['department_id', 'branch_id'],
    where: {
      employee_id: id => equals(employees.id, id),
      name: text => matches([employees.name], text),
      job_title: text => matches([employees.job_title], text),
      department_ids: ids => equals(employees.department_id, ids),
      branch_ids: ids => equals(employees.branch_id, ids),
      // Employees without a member never match, since their `member_id` is null. If `withOneApp`
      // gives no condition, that empty result is passed on instead of a subquery.
      app_keys: (keys, { db }) => {
        const working = withOneApp(keys)
        return (
          working &&
          inArray(employees.member_id, db.select({ id: shortMember.table.id }).from(shortMember.table).where(working))
        )
      },
    },
  }),
  ...employeeResource,
  get(`${path}/{id}/settings`, read, { can: [maySeeAll, maySeePay] }),
  post(`${path}/{id}/settings`, change, { can: maySeeAll }),
  post(`${path}/settings`, create, { can: 'team_create_members' }),
]
