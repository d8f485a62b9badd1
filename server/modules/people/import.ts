/*
 * Imports employees from a spreadsheet and hands the rows to `employeeResource`, so the rules for
 * saving an employee apply here as well. The reader loads departments, branches and existing
 * employees once, then returns a function that turns the cells of a row into values and notes
 * faults in `wrong`. That function remembers the people of earlier rows, so it has to run once for
 * each row.
 */
import type { payFields } from '@contract/employees'
import { plainLetters } from '@contract/letters'
import { westernDigits } from '@contract/values'
import { asDay } from '../../core/dates'
import { finderOf, named, repeats, spreadsheetImport } from '../../core/import'
import { employeeResource } from './employees'
import { hrPath } from './organization'
import { departments, employees, hrBranches } from './tables'
import { texts } from './texts'

/**
 * `name` must stay first, because the optional columns are made by cutting off the first entry.
 */
const personal = [
  'name',
  'code',
  'job_title',
  'hire_date',
  'birthday',
  'nationality',
  'national_id',
  'passport_number',
  'phone_number',
  'home_address',
] as const
/**
 * `satisfies` lets only names from `payFields` in here, which are the ones that `employeeResource`
 * drops for those who may not change pay.
 */
const paid = [
  'basic_salary_amount',
  'bank_name',
  'bank_account',
  'bank_iban',
] as const satisfies readonly (typeof payFields)[number][]

/** What tells people of the same name apart. */
const telling = ['code', 'national_id', 'passport_number', 'phone_number', 'birthday', 'hire_date'] as const
type Person = Pick<typeof employees.$inferInsert, 'name' | (typeof telling)[number]>

/**
 * Finds people who are already there, or in an earlier row: by their national ID, or by their name, unless something that
 * is known of both differs.
 */
const knownAmong = (people: Person[]) => {
  const [ids, namesakes] = [new Set<string>(), new Map<string, Person[]>()]
  const learn = (person: Person) => {
    if (person.national_id) ids.add(person.national_id)
    const name = plainLetters(person.name)
    namesakes.set(name, [...(namesakes.get(name) ?? []), person])
  }
  people.forEach(learn)
  return (person: Person) => {
    // Something missing on either side does not tell two people apart. Two namesakes with
    // different phone numbers are different people; if one has no number and nothing else differs,
    // they count as the same.
    const alike = (other: Person) =>
      telling.every(name => !person[name] || !other[name] || person[name] === other[name])
    // A missing national ID becomes an empty text, which `learn` never adds, so it matches nobody.
    const isKnown = ids.has(person.national_id ?? '') || (namesakes.get(plainLetters(person.name)) ?? []).some(alike)
    // Only after the test, or each person would be found as his own double.
    learn(person)
    return isKnown
  }
}

/** Departments and branches are found by name. As in the form, only somebody with the right can change pay. */
export default spreadsheetImport(`${hrPath}/employees/import`, {
  can: 'team_create_members',
  required: ['name'],
  optional: [...personal.slice(1), 'department', 'branch', ...paid],
  async reader(context) {
    const { db } = context
    const departmentNamed = finderOf(await db.select().from(departments))
    const branchNamed = finderOf(await db.select().from(hrBranches), ({ name, code }) => [name, code])
    const people = await db.select().from(employees)
    const isTaken = repeats(people.map(({ code }) => code))
    const isKnown = knownAmong(people)
    return (cells, wrong) => {
      // Rows without a code are not compared, so several may leave it empty.
      if (cells.code && isTaken(cells.code)) wrong.code = 'taken'
      // These converted values serve only the search for known people; the cells are passed on as
      // they were read.
      const [birthday, hire_date] = [cells.birthday, cells.hire_date].map(day => asDay(day, context))
      const [national_id, phone_number] = [cells.national_id, cells.phone_number].map(westernDigits)
      if (isKnown({ ...cells, birthday, hire_date, national_id, phone_number })) wrong.name = texts.known_employee
      return {
        ...cells,
        department_id: named(cells, 'department', departmentNamed, wrong)?.id,
        branch_id: named(cells, 'branch', branchNamed, wrong)?.id,
      }
    }
  },
  into: employeeResource,
})
