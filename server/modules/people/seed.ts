/*
 * Fills the app with sample data for human resources by sending requests in the names of sample
 * members, each dated some days back. The order matters, since later requests need ids from
 * earlier ones: teams, branches and departments come before employees, and employees before loans,
 * penalties, salaries and contracts. The map of employee ids is shared by these later steps. The
 * loan has to be approved and carried out before the salaries are posted, or they would pay none
 * of its installments.
 */
import { insuranceShare, monthlyTax, yearlyTaxBase } from '@contract/salaries'
import type { PermissionKey } from '@contract/apps'
import type { SampleMember, Seeding } from '../../core/seeding'
import { keyOf } from '../common/own-fields'
import { tag } from '../printing/tags'
import { hrPath } from './organization'

/**
 * Every sample member with a login in the staff list gets these two, except huda, who gets the
 * longer list below that includes them.
 */
const asking: PermissionKey[] = ['hr_view_attendance_orders', 'hr_view_loan_orders']

/** All rights of this app except those of an administrator. */
const personnel: PermissionKey[] = [
  ...asking,
  'hr_view_employees',
  'hr_view_departments',
  'hr_view_employee_custodies',
  'hr_view_attendance_shifts',
  'hr_view_penalty_types',
  'hr_view_salary_penalties',
  'hr_create_attendance_orders_all',
  'hr_delete_attendance_orders',
  'hr_execute_absences',
  'hr_create_loan_orders_all',
  'hr_delete_loan_orders',
  'hr_modify_job_titles',
  'hr_view_employee_salaries',
  'hr_update_employee_salaries',
  'hr_view_salary_tax_groups',
  'hr_view_contracts',
  'hr_delete_contracts',
  'hr_modify_contract_fields',
  'hr_view_contract_templates',
  'hr_delete_templates',
]

/**
 * The position matters: a person's branch is an index into this list, and people without one
 * belong to the first.
 */
const branches = [
  { name: 'Cairo Office', code: 'CAI', location: '30.0444,31.2357' },
  { name: 'Alexandria Showroom', code: 'ALX', location: '31.2001,29.9187' },
]

/**
 * The type of a person's office comes from this list, so a misspelt department fails to compile.
 * Each name here becomes a department.
 */
const offices = ['Sales', 'Administration', 'Warehouse', 'Service'] as const

/**
 * Fields that sample doesn't pick out by name go into the employee request unchanged, such as
 * job_title and marital_status. They need the names that the request expects.
 */
interface Person {
  name: string
  /** Set for people who can log in. */
  member?: SampleMember
  office: (typeof offices)[number]
  job_title: string
  job_level: string
  /**
   * The basic salary for one month, from which payOf works out the insured wage and the tax.
   */
  basic: number
  /** How many years ago he was hired. */
  since: number
  /**
   * Written as year, month and day with dashes, because the sample national ID is cut from this
   * text.
   */
  born: string
  branch?: number
  marital_status?: string
  educational_qualification?: string
}

/**
 * The position of a person decides his code, phone number and the exact day of hire. The first one
 * gets E-101, the second E-102, so inserting somebody in the middle shifts everyone after him.
 */
const staff: Person[] = [
  {
    name: 'Mona Adel',
    member: 'mona',
    office: 'Sales',
    job_title: 'Sales Manager',
    job_level: 'manager',
    basic: 11_300,
    since: 6,
    born: '1986-04-12',
  },
  {
    name: 'Karim Fathy',
    member: 'karim',
    office: 'Sales',
    job_title: 'Sales Representative',
    job_level: 'experienced',
    basic: 6400,
    since: 3,
    born: '1993-09-02',
    branch: 1,
  },
  {
    name: 'Sara Mostafa',
    member: 'sara',
    office: 'Sales',
    job_title: 'Sales Representative',
    job_level: 'experienced',
    basic: 6400,
    since: 2,
    born: '1995-01-23',
    marital_status: 'single',
  },
  {
    name: 'Youssef Nabil',
    member: 'youssef',
    office: 'Administration',
    job_title: 'Accountant',
    job_level: 'senior',
    basic: 8600,
    since: 5,
    born: '1988-11-30',
  },
  {
    name: 'Huda Salem',
    member: 'huda',
    office: 'Administration',
    job_title: 'HR Specialist',
    job_level: 'experienced',
    basic: 7600,
    since: 4,
    born: '1991-06-17',
  },
  {
    name: 'Tarek Zaki',
    member: 'tarek',
    office: 'Warehouse',
    job_title: 'Storekeeper',
    job_level: 'experienced',
    basic: 5800,
    since: 7,
    born: '1984-02-08',
    educational_qualification: 'diploma',
  },
  {
    name: 'Layla Ibrahim',
    member: 'layla',
    office: 'Service',
    job_title: 'Support Agent',
    job_level: 'entry',
    basic: 6000,
    since: 1,
    born: '1998-08-19',
    marital_status: 'single',
  },
  {
    name: 'Hassan Gaber',
    office: 'Warehouse',
    job_title: 'Assembler',
    job_level: 'experienced',
    basic: 5500,
    since: 3,
    born: '1990-12-05',
    educational_qualification: 'secondary',
  },
  {
    name: 'سامي فوزي',
    office: 'Service',
    job_title: 'فني صيانة',
    job_level: 'experienced',
    basic: 5700,
    since: 2,
    born: '1992-03-14',
    educational_qualification: 'diploma',
  },
  {
    name: 'Adel Ramadan',
    office: 'Warehouse',
    job_title: 'Driver',
    job_level: 'entry',
    basic: 5200,
    since: 1,
    born: '1987-07-27',
    educational_qualification: 'preparatory',
  },
]

/**
 * The two shares are percentages of the insured wage. The exemption is an amount that goes into
 * the yearly tax base.
 */
const shares = { company: 18.75, employee: 11, exemption: 20_000 }
/**
 * Each row holds start, end and percentage. A slice starts one above the end of the previous one,
 * as in 40000 and 40001, because the tax group's check refuses slices that overlap.
 */
const slices = [
  [1, 40_000, 0],
  [40_001, 55_000, 10],
  [55_001, 70_000, 15],
  [70_001, 200_000, 20],
  [200_001, 400_000, 22.5],
].map(([start_amount, end_amount, percentage]) => ({ start_amount, end_amount, percentage }))

/** His monthly pay, and the contributions and tax that are worked out from it. */
const payOf = ({ basic }: Person) => {
  // The insured wage is 70 percent of the basic salary, in whole units: 6400 gives 4480.
  const insurance_wage = Math.round(basic * 0.7)
  const pay = {
    basic_salary_amount: basic,
    transportation_allowance_amount: 400,
    social_insurance_amount: insuranceShare(insurance_wage, shares.employee),
  }
  // The base is worked out from the pay including the insurance amount, so that amount has to be
  // known first. The tax then follows from the base.
  const tax_base = yearlyTaxBase(pay, shares.exemption)
  return { ...pay, tax_amount: monthlyTax(tax_base, slices), insurance_wage, tax_base }
}

/**
 * The tags mark the places for the employee's data. The term is the key of a custom field, known
 * only once that field has been created, so the text can't be a constant.
 */
const contract = (term: string) =>
  '<h2 dir="ltr" style="text-align: center">Employment Contract</h2>' +
  `<p dir="ltr">Between <strong>Nile Trading</strong> and <strong>${tag('Employee Name', 'employee.name')}</strong>, ` +
  `national ID ${tag('National ID', 'employee.national_id')}, of ${tag('Home Address', 'employee.home_address')}.</p><p><br></p>` +
  `<p dir="ltr">1. The employee works as ${tag('Job Title', 'employee.job_title')} in the department ` +
  `${tag('Department', 'employee.department.name')} since ${tag('Hire Date', 'employee.hire_date', 'date')}.</p>` +
  `<p dir="ltr">2. The basic salary is ${tag('Basic Salary', 'employee.basic_salary_amount')} a month.</p>` +
  `<p dir="ltr">3. Notice period: ${tag('Notice Period', term)}.</p><p><br></p>` +
  '<p dir="ltr">For Nile Trading: ____________________ &nbsp; The employee: ____________________</p>'

export const sample = async ({ as, grant, memberId, daysAgo, monthly, random }: Seeding) => {
  // An empty array adds nothing in flatMap, so people without a login drop out.
  const everybody = staff.flatMap(({ member }) => member ?? [])
  for (const name of everybody) await grant(name, { 'human-resources': name === 'huda' ? personnel : asking })
  // Most of the setup is dated about a year back. Omar starts two days before Huda, and his
  // settings and teams are sent ahead of her first request.
  const omar = as('omar', { on: daysAgo(360) })
  const huda = as('huda', { on: daysAgo(358) })

  const own = { insurance_company_share_percent: shares.company, employee_insurance_share: shares.employee }
  const vacations = {
    yearly_casual_vacation_days: 7,
    yearly_ordinary_vacation_days: 21,
    yearly_sickness_vacation_days: 14,
  }
  const settings = { ...own, ...vacations, salary_personal_exemption: shares.exemption, vacation_week_days: ['5', '6'] }
  // Each setting is a request of its own, sent one after the other.
  for (const [key, value] of Object.entries(settings))
    await omar.post('modules/settings', { group: 'human-resources', key, value })

  /** HR's structure for approvals: the manager of each department, and Omar above all of them. */
  const team = async (name: string, members: SampleMember[], parent_team_id?: number): Promise<number> => {
    const member_ids = []
    // The ids are fetched in turn, which keeps them in the order of the members.
    for (const member of members) member_ids.push(await memberId(member))
    return (await omar.post('modules/team/teams', { name, view: 'hr', member_ids, parent_team_id })).id
  }
  const top = await team('Nile Trading', ['omar'])
  // The inner call is an argument, so Sales is created before the team below it. This gives a
  // chain from Omar over Mona to the two representatives, and Mona can later approve Karim's loan.
  await team('Representatives', ['karim', 'sara'], await team('Sales', ['mona'], top))
  await team('Administration', ['youssef', 'huda'], top)
  await team('Warehouse and Service', ['tarek', 'layla'], top)

  const sites: number[] = []
  // The ids are collected in the order of the branches, which lets a person's branch number pick
  // the right one.
  for (const site of branches) sites.push((await huda.post(`${hrPath}/branches`, site)).id)
  const departments = new Map<string, number>()
  for (const name of offices) departments.set(name, (await huda.post(`${hrPath}/departments`, { name })).id)
  // Two people share the title Sales Representative; the set makes sure that it is posted only
  // once.
  for (const name of new Set(staff.map(({ job_title }) => job_title))) await huda.post(`${hrPath}/job-titles`, { name })

  const employees = new Map<string, number>()
  // The index spreads the days of hire. The most recent one is 365 + 40 + 6 * 9 = 459 days ago,
  // well before the sample salaries, which are refused for months in which somebody wasn't
  // employed.
  for (const [index, person] of staff.entries()) {
    const { name, member, office, since, born, basic, branch = 0, ...words } = person
    // Nobody sets his own pay, not even Huda.
    const { id } = await (member === 'huda' ? omar : huda).post(`${hrPath}/employees/settings`, {
      national_id_type: 'national_id',
      marital_status: 'married',
      educational_qualification: 'bachelor',
      nationality: 'Egyptian',
      ...words,
      name,
      code: `E-${101 + index}`,
      member_id: member && (await memberId(member)),
      department_id: departments.get(office),
      branch_id: sites[branch],
      birthday: born,
      hire_date: daysAgo(since * 365 + 40 + index * 9),
      national_id: `2${born.slice(2).replaceAll('-', '')}01${10_000 + Math.floor(random() * 80_000)}`,
      phone_number: `+20100000${1100 + index}`,
      home_address: branch ? 'Alexandria' : 'Cairo',
      basic_salary_amount: basic,
      transportation_allowance_amount: 400,
      yearly_remaining_vacations: 21,
    })
    // People with a login are filed under their member name, the others under their full name. The
    // steps below have to look them up by the same key.
    employees.set(member ?? name, id)
  }
  // A group that starts at 0 covers every base that isn't negative, so taxOn finds it for all of
  // the sample staff.
  await omar.post(`${hrPath}/salary-tax-groups`, { amount: 0, slices })
  await omar.post(`${hrPath}/salary-items`, { name: 'Meals', slug: 'meals', group: 'sum' })

  /** Months that are completely over, the oldest first. Each is given as the number of days since its 25th. */
  const months = monthly(25)
    .filter(days => daysAgo(days).toISOString().slice(0, 7) < daysAgo(0).toISOString().slice(0, 7))
    .slice(-4, -1)
  // Keeps the year, the month and the dash after it, then appends the day. The day needs two
  // digits: 15 turns 2024-03- into 2024-03-15, while 5 would give an incomplete date.
  const dayOf = (days: number, day: number) => `${daysAgo(days).toISOString().slice(0, 8)}${day}`

  // A loan in six installments. The salaries below pay three of them.
  const begun = months[0] + 24
  // months[0] counts from the 25th, so 24 days more is the 1st of that month. The six installments
  // of 1000 add up to the loan of 6000. The first is due on the 20th and the others follow about
  // 30.4 days apart.
  const loan = await as('karim', { on: daysAgo(begun) }).post(`${hrPath}/loan-orders`, {
    loan_amount: 6000,
    starts_at: daysAgo(begun),
    ends_at: daysAgo(begun - 170),
    notes: 'Car repair',
    scheduled_payments: Array.from({ length: 6 }, (_, index) => ({
      amount: 1000,
      pay_at: daysAgo(months[0] - index * 30.4 + 5)
        .toISOString()
        .slice(0, 10),
    })),
  })
  // Approved one day after the request, by the manager of the team above Karim's.
  await as('mona', { on: daysAgo(begun - 1) }).post(`${hrPath}/loan-orders/${loan.id}/approve`, { approved: true })
  // Records that the loan was carried out. Salaries pay only installments of loans in this state;
  // without it the deductions of 1000 would be accepted but would settle nothing.
  await as('huda', { on: daysAgo(begun - 2) }).put(`${hrPath}/loan-orders/${loan.id}`, { apply_status: 'approved' })

  const late = await huda.post(`${hrPath}/penalty-types`, { name: 'Damaged goods' })
  // The penalty is for the 12th of the latest sample month and is entered on the 15th, ten days
  // before the salaries. Its 150 is repeated by hand in that month's salary below, so the two have
  // to be changed together.
  await as('huda', { on: daysAgo(months[2] + 10) }).post(`${hrPath}/employee-penalties`, {
    employee_id: employees.get('Adel Ramadan'),
    penalty_type_id: late.id,
    date: dayOf(months[2], 12),
    amount: 150,
  })

  // Months are the outer loop, so salaries are created from the oldest to the newest. Since
  // payBack takes the oldest open installment, each of Karim's three salaries settles the next
  // 1000, and 3000 of the loan stays open.
  for (const days of months)
    for (const person of staff) {
      const key = person.member ?? person.name
      // Sent on the 25th. The 15th is only a day within the month, as saving replaces it with the
      // day from salaryDay. Huda's own salary again comes from Omar.
      await as(key === 'huda' ? 'omar' : 'huda', { on: daysAgo(days) }).post(`${hrPath}/employee-salaries`, {
        employee_id: employees.get(key),
        month: dayOf(days, 15),
        ...payOf(person),
        insurance_company_share: insuranceShare(payOf(person).insurance_wage, shares.company),
        loan_amount: key === 'karim' ? 1000 : 0,
        penalty_total_amount: person.name === 'Adel Ramadan' && days === months[2] ? 150 : 0,
      })
    }

  // Has to come before the template and the contracts, which both refer to this field by its key.
  const term = await huda.post(`${hrPath}/contracts/fields`, {
    name: { en: 'Notice Period', ar: 'مدة الإخطار' },
    is_required: true,
  })
  const template = await huda.post(`${hrPath}/contracts/templates`, {
    name: 'Employment Contract',
    content: contract(`custom.${keyOf(term)}`),
  })
  // The notice period is a required field, so both contracts send it: two months for the permanent
  // one, one month for the fixed term.
  for (const [name, type] of [
    ['layla', 'fixed_term'],
    ['mona', 'permanent'],
  ])
    await huda.post(`${hrPath}/contracts`, {
      employee_id: employees.get(name),
      type,
      template_id: template.id,
      custom: { [keyOf(term)]: type === 'permanent' ? 'Two months' : 'One month' },
    })

  for (const [name, laptop] of Object.entries({ mona: 'Laptop LAP14-1001', youssef: 'Laptop LAP14-1002' })) {
    // The laptop has to exist as a property first, because handing it over needs its id.
    const { id: property_id } = await omar.post(`${hrPath}/custody-properties`, { name: laptop })
    await huda.post(`${hrPath}/employee-custodies`, {
      employee_id: employees.get(name),
      property_id,
      receive_date: daysAgo(350),
    })
  }

  // A negative number of days lies ahead: the request is sent today for a delay tomorrow between 7
  // and 10. Nothing here approves it, so it is left waiting.
  await as('mona', { on: daysAgo(0, 8) }).post(`${hrPath}/attendance-orders`, {
    type: 'delay',
    reason: 'Appointment at the bank',
    starts_at: daysAgo(-1, 7),
    ends_at: daysAgo(-1, 10),
  })
}
