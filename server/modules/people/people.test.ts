/*
 * Exercises the human resources endpoints through whole requests: pay and loan installments,
 * employee records and their import, approvals, departments, shifts and contracts. Each test calls
 * office() for a company of its own setup, lets the owner and colleagues with chosen permissions
 * send requests, and compares the statuses and bodies that come back. Steps inside a test build on
 * one another, since a salary that is saved, changed or deleted alters what the next request
 * proposes or refuses. Where pay depends on attendance, tellAttendance supplies fixed figures, so
 * the expected amounts can be worked out by hand.
 */
import type { PermissionKey } from '@contract/apps'
import { overtimePay } from '@contract/salaries'
import { eq } from 'drizzle-orm'
import { expect, onTestFinished, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { download, upload } from '../../testing/spreadsheets'
import { company } from '../../testing/suite'
import { fillOlderSalaries } from './older-salaries'
import { tellAttendance } from './months'
import { employeeSalaries, type Settled } from './tables'

const at = 'modules/human-resources'
const apps = ['human-resources']

/**
 * Wraps the company with short helpers that all write through the API as the owner, so that setup
 * passes the same checks as any other request. Only what a test sends as a colleague depends on
 * that colleague's permissions.
 */
const office = async () => {
  const here = await company()
  const { owner } = here
  // Called without keys, it gives a member who has the app but no permission in it. Several tests
  // use such a member as a superior, or as somebody who must be refused.
  const colleague = (...keys: PermissionKey[]) => here.member({ apps, keys })
  // Posting to the settings address without an id creates the employee, and the new id comes back.
  // The given values are spread last, so a name among them replaces the default one.
  const hire = async (values: object = {}) =>
    (await owner.post(`${at}/employees/settings`, { name: 'Karim', ...values })).body.data.id as number
  const setting = (key: string, value: unknown) =>
    owner.post('modules/settings', { group: 'human-resources', key, value })
  // A team hangs under parent_team_id, and the members of the team above are the superiors of
  // those below. Without a parent the key is undefined and drops out of the JSON, which makes a
  // top team.
  const team = async (name: string, members: { id: number }[], parent_team_id?: number) =>
    (
      await owner.post('modules/team/teams', {
        name,
        view: 'hr',
        parent_team_id,
        member_ids: members.map(({ id }) => id),
      })
    ).body.data.id as number
  return { ...here, colleague, hire, setting, team }
}

/**
 * The installments must come to the loan exactly: 333.33 + 333.33 + 333.34 = 1000. The odd cent
 * sits in the last one, which tells it apart from the others in the sums expected later.
 */
const loan = {
  loan_amount: 1000,
  starts_at: '2026-02-20T08:00:00.000Z',
  ends_at: '2026-06-20T08:00:00.000Z',
  scheduled_payments: [
    { amount: 333.33, pay_at: '2026-03-20' },
    { amount: 333.33, pay_at: '2026-04-20' },
    { amount: 333.34, pay_at: '2026-05-20' },
  ],
}

test('a month’s pay is worked out to the cent, and takes the installment of a loan', async () => {
  const { owner, hire, setting } = await office()
  await setting('employee_insurance_share', 11)
  const pay = { transportation_allowance_amount: 600, call_allowance_amount: 200 }
  const employee_id = await hire({ basic_salary_amount: 9000, overtime_rate: 1.5, ...pay })
  // The bands are yearly and the tax of a month is a twelfth. For 89372.56, the first 40000 are
  // free, then 15000 at 10% give 1500, 15000 at 15% give 2250, and the remaining 19372.56 at 20%
  // give 3874.51. That is 7624.51 a year, or 635.38 a month.
  const slices = [
    { start_amount: 1, end_amount: 40_000, percentage: 0 },
    { start_amount: 40_001, end_amount: 55_000, percentage: 10 },
    { start_amount: 55_001, end_amount: 70_000, percentage: 15 },
    { start_amount: 70_001, end_amount: 200_000, percentage: 20 },
  ]
  // The third band is sent twice, so two bands cover the same amounts and the whole group is
  // refused. The valid group is posted only afterwards.
  expect((await owner.post(`${at}/salary-tax-groups`, { amount: 0, slices: [...slices, slices[2]] })).status).toBe(422)
  await owner.post(`${at}/salary-tax-groups`, { amount: 0, slices })

  const { id: loan_id } = (await owner.post(`${at}/loan-orders`, { ...loan, employee_id })).body.data
  // Asks what the form would fill in for March. The loan passes through three states here: not
  // approved, it counts nowhere; approved by a superior, its installment is waiting; with
  // apply_status approved as well, it is taken off the pay.
  const proposed = async () =>
    (await owner.get(`${at}/employees/${employee_id}/settings?month_date=2026-03-15`)).body.data
  expect(await proposed()).toMatchObject({ loan_amount: 0, waiting_loan_amount: 0 })
  await owner.post(`${at}/loan-orders/${loan_id}/approve`, { approved: true })
  expect(await proposed()).toMatchObject({ loan_amount: 0, waiting_loan_amount: 333.33 })
  await owner.put(`${at}/loan-orders/${loan_id}`, { apply_status: 'approved' })
  expect(await proposed()).toMatchObject({ loan_amount: 333.33, waiting_loan_amount: 0 })
  const collected = async () => (await owner.get(`${at}/loan-orders/${loan_id}`)).body.data.collection

  const recorded = { overtime_minutes: 90, penalty_amount: 225, absent: { '2026-03-02': 1 }, holiday_seconds: 0 }
  // One record is returned for each month asked about, in the same order. What tellAttendance
  // returns goes to onTestFinished, which runs it when the test ends, also after a failure.
  onTestFinished(tellAttendance(async (_, months) => months.map(() => recorded)))
  // In Cairo this moment is already midnight of 15 March, because the winter offset is two hours.
  // The one absent day costs 9000 / 30 = 300 and appears as penalty_total_amount, apart from the
  // 225 for delays.
  const figures = (await owner.get(`${at}/employees/${employee_id}/settings?month_date=2026-03-14T22:00:00.000Z`)).body
    .data
  expect(figures).toMatchObject({
    basic_salary_amount: 9000,
    overtime_minutes_total: 90,
    delay_penalty_amount: 225,
    penalty_total_amount: 300,
    loan_amount: 333.33,
  })

  const { data: tax_amount } = (await owner.get(`${at}/employee-salaries/calc-tax?tax_base=89372.56`)).body
  expect(tax_amount).toBe(635.38)
  // The final_salary sent along is deliberately absurd: the server must work out the sum itself
  // and ignore the one in the request.
  const salary = {
    employee_id,
    month: '2026-03-15',
    basic_salary_amount: 9000,
    ...pay,
    overtime_amount: overtimePay(90, 9000, 1.5),
    social_insurance_amount: 770,
    tax_amount,
    delay_penalty_amount: 225,
    penalty_total_amount: 300,
    loan_amount: 333.33,
    final_salary: 1_000_000,
  }
  const { id, final_salary } = (await owner.post(`${at}/employee-salaries`, salary)).body.data
  // Earned are 9000 + 600 + 200 + 84.38 for overtime, together 9884.38. Taken off are 770 + 635.38
  // + 225 + 300 + 333.33 = 2263.71, which leaves 7620.67. Saving the salary also marks the March
  // installment as collected.
  expect([final_salary, await collected()]).toEqual([7620.67, 333.33])
  const address = `${at}/employee-salaries/${id}`

  // If a salary pays only a part of what is due, the rest is due in the next salary.
  const due = async (month: string) =>
    (await owner.get(`${at}/employees/${employee_id}/settings?month_date=${month}-15`)).body.data.loan_amount
  const plan = async () =>
    (await owner.get(`${at}/loan-orders/${loan_id}`)).body.data.scheduled_payments.map(
      ({ amount, status }: { amount: number; status: string }) => `${amount} ${status}`,
    )
  await owner.put(address, { loan_amount: 300 })
  // The salary now pays 300 of 333.33. March still proposes the full 333.33, since its own salary
  // may take that much, while April proposes its installment and the missing 33.33, so 366.66.
  expect([await collected(), await due('2026-03'), await due('2026-04')]).toEqual([300, 333.33, 366.66])
  // After the 300 collected in March, 700 of the loan is left. One cent more is refused with an
  // error on the field itself, and nothing is saved, so the same month can be posted again with
  // 366.66.
  const next = { employee_id, month: '2026-04-15', loan_amount: 700.01 }
  expect((await owner.post(`${at}/employee-salaries`, next)).body.errors).toHaveProperty('loan_amount')
  const { id: second } = (await owner.post(`${at}/employee-salaries`, { ...next, loan_amount: 366.66 })).body.data
  expect([await collected(), await due('2026-05')]).toEqual([666.66, 333.34])
  // The April salary has already taken 366.66, so 700 for March would make 1066.66 of a loan of
  // 1000. Once the April salary is deleted, its share is free again and the same request passes.
  expect((await owner.put(address, { loan_amount: 700 })).status).toBe(422)
  await owner.delete(`${at}/employee-salaries/${second}`)
  await owner.put(address, { loan_amount: 700 })
  // A payment of 700 runs through the plan in order: 333.33, 333.33 and then 33.34 of the last
  // installment. That one is split into a paid and a pending part, 33.34 + 300 = 333.34, so the
  // plan still comes to 1000.
  expect(await plan()).toEqual(['333.33 completed', '333.33 completed', '33.34 completed', '300 pending'])
  // While a salary holds installments of the loan, the loan can be neither deleted nor declined,
  // even by the owner. Deleting the salary releases them and joins the split installment again, so
  // the plan ends as it began.
  expect((await owner.delete(`${at}/loan-orders/${loan_id}`)).status).toBe(409)
  expect((await owner.put(`${at}/loan-orders/${loan_id}`, { apply_status: 'declined' })).status).toBe(409)
  await owner.delete(address)
  expect(await plan()).toEqual(['333.33 pending', '333.33 pending', '333.34 pending'])
})

test('salaries of a former version learn which days they have settled, and by which pay', async () => {
  const { owner, hire, ...here } = await office()
  const employee_id = await hire({ basic_salary_amount: 3000 })
  const attendance = { overtime_minutes: 0, penalty_amount: 0, holiday_seconds: 0 }
  // Two whole days of absence in January, and a day with the value 0 that must not count. At a pay
  // of 3000 a day is worth 100, so January owes 200 in all.
  const absent: Record<string, number> = { '2026-01-05': 1, '2026-01-06': 1, '2026-01-07': 0 }
  onTestFinished(
    tellAttendance(async (_, months) =>
      months.map(({ month }) => ({ ...attendance, absent: month.startsWith('2026-01') ? absent : {} })),
    ),
  )
  for (const month of ['2026-01-15', '2026-02-15'])
    await owner.create(`${at}/employee-salaries`, { employee_id, month, basic_salary_amount: 3000 })
  // The raise comes after both salaries. A day still open from January must be charged at the old
  // pay, 3000 / 30 = 100, and not at 6000 / 30 = 200, which is how the cases below tell the two
  // apart.
  await owner.post(`${at}/employees/${employee_id}/settings`, { basic_salary_amount: 6000 })
  const proposed = async () =>
    (await owner.get(`${at}/employees/${employee_id}/settings?month_date=2026-03-15`)).body.data.penalty_total_amount
  // Writes the settled column of both salaries straight into the database, because no request sets
  // it, and then runs the given step on them. Each call overwrites both rows, so the cases don't
  // depend on one another.
  const upgrade = (january: object, february: object, needs = fillOlderSalaries) =>
    asOwner(here, async context => {
      for (const [month, settled] of Object.entries({ '2026-01-15': january, '2026-02-15': february }))
        await context.db
          .update(employeeSalaries)
          .set({ settled: settled as Settled })
          .where(eq(employeeSalaries.month, month))
      await needs(context)
    })
  // The key is January in every case, also when the record is stored on the February salary. So
  // February can settle days left over from January, or give some back.
  const days = (unpermitted_days: number) => ({ '2026-01': { ...attendance, fines: 0, unpermitted_days } })
  // January has two days to settle. An empty record is filled so that nothing stays open; one
  // settled day leaves 100 open; three are one too many, so 100 is given back. Across both
  // salaries 1 + 1 and 3 - 1 each make two, which leaves nothing.
  const cases: [january: object, february: object, open: number][] = [
    [{}, {}, 0],
    [days(1), {}, 100],
    [days(3), {}, -100],
    [days(1), days(1), 0],
    [days(3), days(-1), 0],
  ]
  for (const [january, february, open] of cases) {
    await upgrade(january, february)
    // The two records are part of the comparison only so that a failure shows which case it
    // belongs to.
    expect([january, february, await proposed()]).toEqual([january, february, open])
  }

  // The upgrade after a return to the former version finds its needs met.
  await upgrade({}, {}, async () => {})
  expect(await proposed()).toBe(0)
  const { id } = (await owner.get(`${at}/employee-salaries`)).body.data.find(({ month }: { month: string }) =>
    month.startsWith('2026-02'),
  )
  // The February salary moves to a month before January, so the order of the two salaries is
  // reversed. What March proposes must not change by that.
  await owner.put(`${at}/employee-salaries/${id}`, { month: '2025-12-15' })
  expect(await proposed()).toBe(0)
})

test('an employee has one salary a month, also when two people save it at once', async () => {
  const { owner, colleague, hire } = await office()
  const clerk = await colleague('hr_view_employee_salaries', 'hr_update_employee_salaries')
  const employee_id = await hire()
  const save = (by: typeof clerk, month: string) => by.post(`${at}/employee-salaries`, { employee_id, month })
  // Two of the three requests name different days of the same March and race each other. The month
  // counts and not the day, so exactly one of them gets through, while April is free. The statuses
  // are sorted because either of the two may win.
  const answers = await Promise.all([save(owner, '2026-03-15'), save(clerk, '2026-03-01'), save(clerk, '2026-04-15')])
  expect(answers.map(({ status }) => status).sort()).toEqual([200, 200, 422])
  expect((await owner.get(`${at}/employee-salaries?date_range[]=2026-03-01&date_range[]=2026-03-31`)).body.total).toBe(
    1,
  )
})

test('whoever may not see pay saves an employee without touching it', async () => {
  const { owner, colleague, hire } = await office()
  // The three see different halves: personnel the person without the pay, although it holds the
  // key to update salaries; the clerk the pay without the person; the last one neither.
  const [personnel, clerk, anybody] = [
    await colleague('hr_view_employees', 'hr_update_employee_salaries'),
    await colleague('hr_view_employee_salaries'),
    await colleague(),
  ]
  const item = (await owner.post(`${at}/salary-items`, { name: 'Meals', slug: 'meals', group: 'sum' })).body.data
  // The amount arrives as text and must be stored as the number 150.5. No salary item 99 has been
  // created, so that entry must not turn into an item of the employee.
  const pay = { basic_salary_amount: 9000, bank_iban: 'EG12', salary_items_values: { [item.id]: '150.50', 99: 1 } }
  const id = await hire({ ...pay, national_id: '29001011234567' })
  const address = `${at}/employees/${id}/settings`
  const read = async (by = owner) => (await by.get(address)).body.data

  const seen = await read(personnel)
  expect(seen).toMatchObject({ national_id: '29001011234567', salary_items: [] })
  for (const name of Object.keys(pay)) expect(seen).not.toHaveProperty(name)
  // Imitates a form that was loaded without the pay and is sent back whole with blank pay fields.
  // The request succeeds and the new name is saved, but the blanks must not overwrite the stored
  // pay.
  const sent = { ...seen, name: 'Karim Fathy', basic_salary_amount: 0, bank_iban: null, salary_items_values: {} }
  expect((await personnel.post(address, sent)).body.data).toMatchObject({ id, name: 'Karim Fathy' })
  // toMatchObject ignores extra keys in an object but compares the length of an array. So it is
  // the single entry in salary_items that shows the unknown item 99 was dropped.
  expect(await read()).toMatchObject({
    basic_salary_amount: 9000,
    bank_iban: 'EG12',
    salary_items_values: { [item.id]: 150.5 },
    salary_items: [{ pivot: { item_id: item.id, amount: 150.5 } }],
  })

  // With this login somebody sees his own pay in reports, and his superior approves requests. So linking it needs more
  // rights.
  const link = async (by: typeof clerk, member: { id: number }, employee = id) =>
    (await by.post(`${at}/employees/${employee}/settings`, { member_id: member.id })).status
  const manager = await colleague('hr_view_employees', 'hr_view_employee_salaries')
  const own = await hire({ member_id: manager.id })
  expect([await link(personnel, personnel), await link(personnel, anybody)]).toEqual([403, 403])
  // The order matters, as each call sees what the one before has stored. The manager may link the
  // login because he sees both halves. After that, personnel sends the same link that was refused
  // above, and passes because nothing changes. The manager's last call concerns his own record and
  // is refused.
  expect([await link(manager, anybody), await link(personnel, anybody), await link(manager, clerk, own)]).toEqual([
    200, 200, 403,
  ])
  expect(await link(owner, clerk, own)).toBe(200)

  const paid = await read(clerk)
  expect([paid.basic_salary_amount, paid.national_id]).toEqual([9000, undefined])
  expect([(await anybody.get(address)).status, (await clerk.post(address, {})).status]).toEqual([403, 403])
  // The search is open to a member without permissions, so that he can pick an employee. Its
  // entries must therefore carry no national ID, bank details or pay.
  const [picked] = (await anybody.get(`${at}/employees?search=karim`)).body.data
  expect(JSON.stringify(picked)).not.toMatch(/2900|EG12|9000/)
  // The creation of the employee with his pay may leave a trace in the audit log, but the amounts
  // and the bank details must not be readable there.
  const audits = JSON.stringify((await owner.get('modules/common/core/audits')).body.data)
  expect(audits).not.toMatch(/EG12|9000/)
})

test('employees come out of a spreadsheet with their pay, and salaries go into one under the words of the screen', async () => {
  const { owner, colleague } = await office()
  await owner.post(`${at}/departments`, { name: 'Sales' })
  // The headings mix Arabic and English on purpose, and both must be recognised. The department is
  // written in lower case by default, yet must be matched to Sales.
  const file = (code: string, department = 'sales') =>
    upload([
      ['الاسم', 'Code', 'Department', 'Hire Date', 'Basic Salary', 'رقم جواز السفر', 'IBAN', 'Bank Account'],
      ['Karim', code, department, '2024-05-11', 7500.5, 'A12', 'EG38', '1002'],
    ])
  const path = `${at}/employees/import`
  const clerk = await colleague('hr_view_employees', 'team_create_members')
  // An unknown department refuses the import, so the code E1 is still free for the next call. The
  // third call repeats E1 and fails. The fourth differs only in its code, and that is enough to
  // make it another employee.
  expect((await clerk.post(path, await file('E1', 'Nowhere'))).status).toBe(422)
  expect((await clerk.post(path, await file('E1'))).status).toBe(200)
  expect((await owner.post(path, await file('E1'))).status).toBe(422)
  expect((await owner.post(path, await file('E2'))).status).toBe(200)
  const { data } = (await owner.get(`${at}/employees`)).body
  const read = async ({ id }: { id: number }) => (await owner.get(`${at}/employees/${id}/settings`)).body.data
  // The list begins with the newest employee, so data[0] is the owner's import and data[1] the
  // clerk's. The checks below rely on this order.
  expect(data).toMatchObject([
    { employee_settings: { code: 'E2', hire_date: '2024-05-11', department: { name: 'Sales' } } },
    { employee_settings: { code: 'E1' } },
  ])
  // Somebody who may not change pay cannot import it.
  const paid = { basic_salary_amount: 7500.5, bank_iban: 'EG38', bank_account: '1002' }
  expect(await read(data[0])).toMatchObject({ ...paid, passport_number: 'A12' })
  // The clerk's import succeeds, but the pay and bank columns are left out and the employee starts
  // with 0 and null. The passport number is no pay, so it is kept.
  expect(await read(data[1])).toMatchObject({ basic_salary_amount: 0, bank_iban: null, passport_number: 'A12' })

  const salary = { employee_id: data[0].id, month: '2026-03-15', basic_salary_amount: 7500.5, tax_base: 90_006 }
  await owner.post(`${at}/employee-salaries`, salary)
  const columns = ['employee', 'pay_period', 'salary_tax_base', 'total_earnings', 'final_salary']
  // The columns are asked for by key, and the sheet must show them in the same order under their
  // readable titles. Nothing is taken off this salary, so earnings and net pay are both 7500.5.
  const asked = columns.map(name => `&columns[]=${name}`).join('')
  expect(await download(owner, `${at}/employee-salaries/export?from=0&to=1${asked}`)).toEqual([
    ['Employee', 'Pay Period', 'Tax Base', 'Total Earnings', 'Net Salary'],
    ['Karim', '2026-03', 90_006, 7500.5, 7500.5],
  ])
})

test('employees who are imported twice are not doubled, and namesakes need something that tells them apart', async () => {
  const { owner } = await office()
  const send = async (...people: string[][]) =>
    (await owner.post(`${at}/employees/import`, await upload([['Name', 'Hire Date', 'National ID'], ...people]))).status
  const [ahmed, sara] = [
    ['أحمد علي', '2024-05-11', ''],
    ['Sara', '', '29001011234567'],
  ]
  expect(await send(ahmed, sara)).toBe(200)
  // Three ways to meet somebody twice: the same Arabic name with other forms of its letters,
  // another spelling of the name with the same national ID, and one name twice in a single sheet
  // without anything to tell the two apart. All are refused, so they can run side by side.
  expect(
    await Promise.all([send(['احمد على', '', '']), send(['Sarah', '', sara[2]]), send(['Omar'], ['Omar'])]),
  ).toEqual([422, 422, 422])
  // The same name with a different hire date is taken for another person.
  expect(await send(['أحمد علي', '2025-01-01', ''])).toBe(200)
})

test('whoever replaces a chief approves what is open, and the former chief no longer does', async () => {
  const { owner, colleague, hire, team } = await office()
  const [former, chief, karim] = [await colleague(), await colleague(), await colleague('hr_view_loan_orders')]
  const top = await team('Board', [former])
  await team('Sales', [karim], top)
  const employee_id = await hire({ member_id: karim.id })
  const { id, approvers } = await karim.create(`${at}/loan-orders`, { ...loan, employee_id })
  expect(approvers).toMatchObject([{ id: former.id }])

  // Replacing the members of the upper team is all that happens. The order was made before, so its
  // approver must be exchanged along with the members.
  expect((await owner.put(`modules/team/teams/${top}`, { member_ids: [chief.id] })).status).toBe(200)
  const approve = (by: typeof karim) => by.post(`${at}/loan-orders/${id}/approve`, { approved: true })
  // Only a refusal is required here, not a particular status.
  expect((await approve(former)).status).toBeGreaterThan(400)
  expect((await approve(chief)).body.data.is_approved).toBe(true)
})

test('what a superior has declined stays declined, whoever takes his place, until its terms change', async () => {
  const { owner, colleague, hire, setting, team } = await office()
  const [boss, lead, next, karim] = [
    await colleague(),
    await colleague(),
    await colleague(),
    await colleague('hr_view_loan_orders'),
  ]
  // Three levels: the asking employee is in the lowest team, his direct superior is the lead, and
  // the boss stands above. With the approval method supervisor the lead decides, with root the
  // boss.
  const top = await team('Board', [boss])
  const middle = await team('Sales', [lead], top)
  await team('Representatives', [karim], middle)
  await hire({ member_id: karim.id })
  // No employee_id is sent, so the order goes to the employee who is linked to the login.
  const ask = async () => (await karim.post(`${at}/loan-orders`, loan)).body.data.id as number
  const [declined, open] = [await ask(), await ask()]
  const stored = async (id: number) => (await owner.get(`${at}/loan-orders/${id}`)).body.data
  const approvers = async (id: number) =>
    (await stored(id)).approvers.map((found: { id: number; status: string }) => [found.id, found.status])
  await lead.post(`${at}/loan-orders/${declined}/approve`, { approved: false })

  // Suspending the lead, letting him back, replacing him and switching the method twice are all
  // occasions to choose approvers anew. The open order must end with the successor, while the
  // decision on the declined one must survive every step.
  const suspend = (activated: boolean) => owner.put(`modules/team/members/${lead.id}`, { activated })
  expect((await suspend(false)).status).toBe(200)
  await suspend(true)
  const teams = 'modules/team/teams'
  expect((await owner.put(`${teams}/${middle}`, { name: 'Sales', view: 'hr', member_ids: [next.id] })).status).toBe(200)
  await setting('approval_method', 'root')
  await setting('approval_method', 'supervisor')
  expect([await approvers(declined), await approvers(open)]).toEqual([[[lead.id, 'declined']], [[next.id, 'pending']]])
  expect((await next.post(`${at}/loan-orders/${declined}/approve`, { approved: true })).status).toBeGreaterThan(400)

  // Even a change of the notes counts as a change by the asker. The old decision falls away, and
  // the order waits for the present superior.
  expect((await karim.put(`${at}/loan-orders/${declined}`, { notes: 'For the dentist' })).status).toBe(200)
  expect(await approvers(declined)).toEqual([[next.id, 'pending']])
})

test('superiors in HR’s own structure approve, and only HR executes', async () => {
  const { owner, colleague, hire, setting, team } = await office()
  const key = 'hr_view_loan_orders'
  const [boss, lead, karim, hr] = [
    await colleague(),
    await colleague(),
    await colleague(key),
    await colleague(key, 'hr_execute_absences'),
  ]
  const top = await team('Board', [boss])
  const middle = await team('Sales', [lead], top)
  await team('Representatives', [karim], middle)
  const employee_id = await hire({ member_id: karim.id })
  const other = await hire({ name: 'Sara' })
  expect((await karim.get('auth/user')).body.member.hr_employee).toMatchObject({ id: employee_id, name: 'Karim' })
  // This colleague has no employee linked to his login, and the request names none, so there is
  // nobody to lend to.
  expect((await hr.post(`${at}/loan-orders`, loan)).status).toBe(422)
  const more = await karim.post(`${at}/loan-orders`, { ...loan, loan_amount: 1200 })
  expect(more.body.errors.scheduled_payments).toEqual(['The installments come to 1000, but the loan is 1200'])

  const ask = async (method: string) => {
    await setting('approval_method', method)
    // The request tries to ask for somebody else and to come in approved. Both are ignored: the
    // order belongs to the sender's own employee and starts as pending.
    const { data } = (await karim.post(`${at}/loan-orders`, { ...loan, employee_id: other, apply_status: 'approved' }))
      .body
    expect(data).toMatchObject({ employee: { id: employee_id }, apply_status: 'pending', is_approved: false })
    return data
  }
  expect((await ask('root')).approvers).toMatchObject([{ id: boss.id, status: 'pending' }])
  const { id, approvers, scheduled_payments } = await ask('supervisor')
  expect(approvers).toMatchObject([{ id: lead.id }])

  const address = `${at}/loan-orders/${id}`
  const decide = (by: typeof karim, approved: boolean) => by.post(`${address}/approve`, { approved })
  // The asker can't decide on his own order. The boss isn't its approver under the method
  // supervisor, so for him it isn't found. The lead may still turn his refusal into an approval,
  // as nothing has been executed yet.
  expect([(await decide(karim, true)).status, (await decide(boss, true)).status]).toEqual([403, 404])
  expect((await decide(lead, false)).body.data.approvers[0].status).toBe('declined')
  expect((await decide(lead, true)).body.data.is_approved).toBe(true)

  // After the approval, the employee can neither raise his loan nor mark it as paid back or executed.
  const paid = scheduled_payments.map((payment: object) => ({ ...payment, status: 'completed' }))
  const raised = { loan_amount: 9000, apply_status: 'approved', scheduled_payments: paid }
  expect((await karim.put(address, raised)).status).toBe(403)
  expect((await lead.put(address, raised)).status).toBe(403)
  // HR sends only the first installment and a raised amount. The amount is ignored, that
  // installment is marked as paid, and the two that were not sent stay in the plan. With an
  // installment collected, even the owner can't replace the plan or lower the loan.
  const executed = (await hr.put(address, { ...raised, scheduled_payments: [paid[0]] })).body.data
  expect(executed).toMatchObject({ loan_amount: 1000, apply_status: 'approved', collection: 333.33 })
  expect(executed.scheduled_payments).toHaveLength(3)
  const anew = executed.scheduled_payments.map(({ id: _, ...payment }: { id: number }) => payment)
  expect((await owner.put(address, { scheduled_payments: anew })).status).toBe(409)
  expect((await owner.put(address, { loan_amount: 900 })).status).toBe(409)

  // Somebody else still has the form open from before HR marked the first installment.
  const { version, scheduled_payments: seen } = executed
  // The parameter hides the outer constant at, which is harmless because address is already built.
  // Both calls send the version from before either of them: the first succeeds and brings 666.66,
  // which makes that version stale, so the second gets 409 instead of overwriting it.
  const mark = (at: number) =>
    hr.put(address, {
      version,
      scheduled_payments: seen.map((payment: object, index: number) => ({ ...payment, ...(index === at && paid[at]) })),
    })
  expect([(await mark(1)).body.data.collection, (await mark(2)).status]).toEqual([666.66, 409])

  // The owner approves the orders of somebody without superiors, and must approve them again when the terms change.
  const order = {
    employee_id: other,
    type: 'delay',
    reason: 'Dentist',
    starts_at: loan.starts_at,
    ends_at: loan.ends_at,
  }
  const { data: delay } = (await owner.post(`${at}/attendance-orders`, order)).body
  expect(delay.approvers).toMatchObject([{ id: owner.id }])
  const change = (values: object) => owner.put(`${at}/attendance-orders/${delay.id}`, values)
  await owner.post(`${at}/attendance-orders/${delay.id}/approve`, { approved: true })
  // Returning the order to pending clears the notes of the refusal. Sending the same reason again
  // changes nothing, so the approval holds, but another type revokes it. The last request sends
  // only an end, which is checked against the stored start in February.
  const declined = await change({ apply_status: 'declined', apply_notes: 'Nobody stands in' })
  expect(declined.body.data.apply_notes).toBe('Nobody stands in')
  expect((await change({ apply_status: 'pending' })).body.data.apply_notes).toBeNull()
  expect((await change({ reason: 'Dentist' })).body.data.is_approved).toBe(true)
  expect((await change({ type: 'absence' })).body.data.is_approved).toBe(false)
  expect((await change({ ends_at: '2026-01-01T08:00:00.000Z' })).status).toBe(422)
})

test('nobody but the owner settles what he has asked for himself', async () => {
  const { owner, colleague, hire } = await office()
  const hr = await colleague(
    'hr_view_loan_orders',
    'hr_create_loan_orders_all',
    'hr_delete_loan_orders',
    'hr_execute_absences',
  )
  const [own, other] = [await hire({ member_id: hr.id }), await hire({ name: 'Sara' })]
  const paid = loan.scheduled_payments.map(payment => ({ ...payment, status: 'completed' }))
  // The same request is sent twice, with every installment marked as paid. For his own loan the
  // marks are ignored and 0 is collected; for somebody else's they count and 1000 is collected.
  const lend = async (employee_id: number) =>
    (await hr.post(`${at}/loan-orders`, { ...loan, employee_id, scheduled_payments: paid })).body.data
  const [mine, hers] = [await lend(own), await lend(other)]
  expect([mine.collection, hers.collection]).toEqual([0, 1000])

  const address = (order: { id: number }) => `${at}/loan-orders/${order.id}`
  // Otherwise a loan already marked as paid for another employee could be moved to himself.
  expect((await hr.put(address(hers), { employee_id: own })).status).toBe(409)
  await owner.post(`${address(mine)}/approve`, { approved: true })
  const settled = mine.scheduled_payments.map((payment: object) => ({ ...payment, status: 'completed' }))
  const settle = async (by: typeof hr) =>
    (await by.put(address(mine), { apply_status: 'approved', scheduled_payments: settled })).status
  // The owner comes last, because his request is the one that changes the loan.
  expect([await settle(hr), (await hr.delete(address(mine))).status, await settle(owner)]).toEqual([403, 403, 200])
})

test('nobody sets what he earns himself, and somebody else or the owner does', async () => {
  const { owner, colleague, hire } = await office()
  const clerk = await colleague(
    'hr_view_employees',
    'hr_view_employee_salaries',
    'hr_update_employee_salaries',
    'hr_view_salary_penalties',
    'hr_view_employee_custodies',
    'hr_checkin_employee_attendance',
  )
  const [own, other] = [await hire({ member_id: clerk.id, basic_salary_amount: 5000 }), await hire()]
  const { id: shift } = await owner.create(`${at}/attendance-shifts`, {
    name: 'Late',
    type: 'in',
    start: '2026-03-02T10:00:00Z',
    end: '2026-03-02T18:00:00Z',
  })
  const { id: property_id } = await owner.create(`${at}/custody-properties`, { name: 'Laptop' })
  const { id: penalty_type_id } = await owner.create(`${at}/penalty-types`, { name: 'Late' })
  const records = {
    'employee-salaries': { month: '2026-03-15', bonus_amount: 9000 },
    'employee-penalties': { penalty_type_id, amount: 100, date: '2026-03-02' },
    'employee-custodies': { property_id, receive_date: '2026-03-02' },
  }
  for (const [path, values] of Object.entries(records)) {
    const { id } = await owner.create(`${at}/${path}`, { ...values, employee_id: own })
    const { id: his } = await clerk.create(`${at}/${path}`, { ...values, employee_id: other })
    // Four ways to reach his own record: delete it, pass it on to somebody else, move another's
    // record to himself, or create one. The months May and April are still free for him, so a
    // salary is refused for whose it is and not because the month is taken.
    const tried = [
      await clerk.delete(`${at}/${path}/${id}`),
      await clerk.put(`${at}/${path}/${id}`, { employee_id: other }),
      await clerk.put(`${at}/${path}/${his}`, { employee_id: own, month: '2026-05-15' }),
      await clerk.post(`${at}/${path}`, { ...values, month: '2026-04-15', employee_id: own }),
    ]
    expect([path, ...tried.map(({ status }) => status)]).toEqual([path, 403, 403, 403, 403])
    expect((await clerk.get(`${at}/${path}/${id}`)).body.data.is_of_others).toBe(true)
    expect((await clerk.delete(`${at}/${path}/${his}`)).status).toBe(200)
  }
  const change = async (id: number, values: object) =>
    (await clerk.post(`${at}/employees/${id}/settings`, values)).status
  // Each row is sent for the clerk himself and then for another employee, who must always be
  // accepted. Vacation days and shifts count as earnings too. The last row passes for himself
  // because its pay and shifts equal what is stored: a change is refused, not the mere presence of
  // a field.
  for (const [values, status] of [
    [{ basic_salary_amount: 50_000 }, 403],
    [{ bank_iban: 'EG38' }, 403],
    [{ yearly_remaining_vacations: 30 }, 403],
    [{ attendance_shifts_ids: [shift] }, 403],
    [{ home_address: 'Dokki', basic_salary_amount: 5000, attendance_shifts_ids: [] }, 200],
  ] as const)
    expect([values, await change(own, values), await change(other, values)]).toEqual([values, status, 200])
  // He holds the permission for check-ins, but may not name the time of his own arrival.
  const early = { attendance_at: '2026-03-02T08:00:00Z' }
  expect((await clerk.post(`${at}/attendances/check-in`, early)).status).toBe(403)
})

test('departments form a tree without circles, and stay as long as somebody needs them', async () => {
  const { owner, hire } = await office()
  // The weekend days are sent mixed and doubled, as text and number. They must be stored once
  // each, sorted and as text: ['5', '6'].
  const add = async (name: string, parent_department_id?: number) =>
    (await owner.post(`${at}/departments`, { name, parent_department_id, weekend_days: ['6', 5, '5'] })).body.data.id
  const sales = await add('Sales')
  const shops = await add('Shops', sales)
  const change = (id: number, values: object) => owner.put(`${at}/departments/${id}`, values)
  expect((await change(sales, { parent_department_id: shops })).status).toBe(422)
  expect((await change(sales, { weekend_days: ['7'] })).status).toBe(422)
  const [north, south] = [await add('North'), await add('South')]
  // Each change is valid alone, but together they would make a circle. So one must see the result
  // of the other and fail, and the statuses are sorted as either may win.
  const together = await Promise.all([
    change(north, { parent_department_id: south }),
    change(south, { parent_department_id: north }),
  ])
  expect(together.map(({ status }) => status).sort()).toEqual([200, 422])
  // A department with another one below it can't be deleted, and it isn't known which of the two
  // ended on top. If it is North, the first attempt fails, South goes, and the third attempt
  // removes North.
  for (const id of [north, south, north]) await owner.delete(`${at}/departments/${id}`)
  expect((await owner.get(`${at}/departments/tree`)).body).toMatchObject([
    { id: sales, weekend_days: ['5', '6'], children: [{ id: shops }] },
  ])
  const site = { name: 'Cairo', code: 'CAI', location: '30.04,31.23' }
  const { id: branch_id } = (await owner.post(`${at}/branches`, site)).body.data
  await hire({ department_id: shops, branch_id })
  const remove = async (id: number) => (await owner.delete(`${at}/departments/${id}`)).status
  // Sales is kept by the department below it, and Shops by the employee who works there. The same
  // employee keeps the branch.
  expect([await remove(sales), await remove(shops)]).toEqual([409, 409])
  expect((await owner.delete(`${at}/branches/${branch_id}`)).status).toBe(409)
  // The branch in the header is not the place where somebody works, so it must not limit the list.
  const elsewhere = { 'client-branch-id': String(branch_id + 1) }
  expect((await owner.get(`${at}/employees?department_ids[]=${shops}`, elsewhere)).body.data).toMatchObject([
    { employee_settings: { department: { name: 'Shops' } }, hr_employee_settings_instance: { department_id: shops } },
  ])
})

test('a shift keeps its hours on the company’s clock', async () => {
  const { owner } = await office()
  // The two moments lie on either side of summer time: 06:00 UTC in January is 08:00 in Cairo, and
  // 13:30 UTC in July is 16:30. Only the times are compared, so the dates of the stored moments
  // don't matter.
  const shift = { name: 'Day', start: '2026-01-12T06:00:00.000Z', end: '2026-07-13T13:30:00.000Z' }
  const { start, end } = (await owner.post(`${at}/attendance-shifts`, shift)).body.data
  const time = (moment: string) => new Date(moment).toLocaleTimeString('en-GB', { timeZone: 'Africa/Cairo' })
  expect([time(start), time(end)]).toEqual(['08:00:00', '16:30:00'])
  expect((await owner.post(`${at}/attendance-shifts`, { name: 'Night' })).body.errors).toHaveProperty('start')
})

test('a contract has the fields of its type, and tells the salary to those who may see it', async () => {
  const { owner, colleague, hire } = await office()
  const clerk = await colleague('hr_view_contracts')
  // Returns the key under which the value is sent in custom and under which a missing value is
  // reported.
  const define = async (en: string, contract_type?: string) =>
    `field_${(await owner.post(`${at}/contracts/fields`, { name: { en, ar: en }, is_required: true, contract_type })).body.data.id}`
  const [term, school] = [await define('Term'), await define('School', 'training')]
  const employee_id = await hire({ basic_salary_amount: 9000, job_title: 'Driver' })
  const add = (values: object) => clerk.post(`${at}/contracts`, { employee_id, type: 'permanent', ...values })
  // The field without a type is asked for in a permanent contract but not in a training contract,
  // which asks only for its own. A value for the wrong field doesn't make up for the missing one.
  expect(Object.keys((await add({})).body.errors)).toEqual([term])
  expect(Object.keys((await add({ type: 'training', custom: { [term]: '1' } })).body.errors)).toEqual([school])
  const { id, employee } = (await add({ custom: { [term]: 'One year' } })).body.data
  // The clerk may read contracts but not pay, so the employee comes with his job title and without
  // the salary. The owner gets both from the same contract.
  expect([employee.job_title, employee.basic_salary_amount]).toEqual(['Driver', undefined])
  expect((await owner.get(`${at}/contracts/${id}`)).body.data.employee.basic_salary_amount).toBe(9000)
  expect([
    (await clerk.delete(`${at}/contracts/${id}`)).status,
    (await clerk.get(`${at}/contracts/templates`)).status,
    (await clerk.post(`${at}/contracts/templates`, { name: 'A', content: 'B' })).status,
  ]).toEqual([403, 200, 403])
})
