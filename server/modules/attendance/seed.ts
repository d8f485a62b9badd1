/*
 * Fills a company with attendance to look at: shifts, holidays, lateness tiers, leave, check-ins
 * from the start of last month until yesterday, one check-in of today, and last month's salaries.
 * Nearly everything is posted through the API under the member who would do it, often at a moment
 * in the past. Only the past attendances are written straight to the table, and `renewMonths` runs
 * over them afterwards. The order matters: shifts come before the employees' settings, leave
 * before the check-ins that must skip it, and attendances before the salaries that are figured
 * from them.
 */
import type { PermissionKey } from '@contract/apps'
import { dayBeside, daysBetween, isWeekendDay, isWithin, type DaySpan } from '@contract/attendance'
import { overtimePay, salaryAmountFields } from '@contract/salaries'
import { momentOn, onClock } from '@contract/time-zones'
import { eq } from 'drizzle-orm'
import { now } from '../../core/dates'
import { fixedRandom, type SampleMember, type Seeding } from '../../core/seeding'
import { hrPath } from '../people'
import { employees } from '../people/tables'
import { clockOf } from './calendar'
import { renewMonths } from './renewal'
import { attendances } from './tables'

const personnel: PermissionKey[] = [
  'hr_checkin_employee_attendance',
  'hr_view_employees_attendance_penalties',
  'hr_view_delay_slices',
  'hr_view_reports',
  'hr_view_others_reports',
]

const feasts: [title: string, day: string][] = [
  ['New Year', '01-01'],
  ['Revolution Day of January 25', '01-25'],
  ['Sinai Liberation Day', '04-25'],
  ['Labour Day', '05-01'],
  ['Revolution Day of July 23', '07-23'],
  ['Armed Forces Day', '10-06'],
]

/**
 * Both ends of a range belong to it, so the tiers meet without overlapping: 15 minutes falls in
 * the first, 16 in the second. Lateness under 5 minutes is in no tier.
 */
const tiers: [name: string, from: number, to: number, steps: [repeats: number, days: number][]][] = [
  [
    'Up to 15 minutes',
    5,
    15,
    [
      [3, 0.25],
      [5, 0.5],
    ],
  ],
  [
    '16 to 60 minutes',
    16,
    60,
    [
      [1, 0.25],
      [3, 0.5],
    ],
  ],
  ['More than an hour', 61, 480, [[1, 1]]],
]

/** How often each of them comes late, and how often he stays longer. */
const habits: Partial<Record<SampleMember, [late: number, longer: number]>> = {
  mona: [0.05, 0.3],
  karim: [0.25, 0.1],
  youssef: [0, 0.2],
  huda: [0.05, 0.05],
  tarek: [0.1, 0.4],
  layla: [0.35, 0],
}

/** Minutes since midnight. */
const [opens, closes] = [9 * 60, 17 * 60]

export const sample = async ({ as, grant, context, memberId }: Seeding) => {
  const people = Object.keys(habits) as SampleMember[]
  for (const name of [...people, 'sara' as const])
    await grant(name, { 'human-resources': ['hr_view_absences', ...(name === 'huda' ? personnel : [])] })
  await grant('mona', { 'human-resources': ['hr_view_reports'] })

  const timeZone = await clockOf(context)
  const { day: today } = onClock(now(context), timeZone)
  const moment = (day: string, minutes: number) => momentOn(day, minutes, timeZone)
  // Steps back one day from the first of this month, then takes the first of the month it lands
  // in. For 2026-03-10 that goes from 2026-03-01 to 2026-02-28 to 2026-02-01.
  const lastMonth = `${dayBeside(`${today.slice(0, 7)}-01`, -1).slice(0, 7)}-01`
  // Twenty days before last month, so that the holidays, tiers and settings are entered earlier
  // than any request for leave, which is made three days before the leave begins.
  const beginning = moment(dayBeside(lastMonth, -20), opens)
  const huda = as('huda', { on: beginning })

  const shift = async (name: string, type: string, starts: number, ends: number): Promise<number> =>
    (
      await huda.post(`${hrPath}/attendance-shifts`, {
        name,
        type,
        start: moment(today, starts),
        end: moment(today, ends),
      })
    ).id
  const atOffice = await shift('Day', 'in', opens, closes)
  const outside = await shift('Field Visits', 'out', opens + 60, closes + 60)
  // The holidays are kept here as well as posted, because `isWorkday` below needs them to leave
  // those days without check-ins.
  const free: DaySpan[] = []
  for (const [title, date] of feasts) {
    const day = `${today.slice(0, 4)}-${date}`
    free.push({ first: day, last: day })
    await huda.post(`${hrPath}/holidays`, { title, starts_at: moment(day, 0), ends_at: moment(day, 1439) })
  }
  for (const [name, minutes_from, minutes_to, steps] of tiers)
    await huda.post(`${hrPath}/delay-slices`, {
      name,
      minutes_from,
      minutes_to,
      entries: steps.map(([repeats, amount]) => ({ repeats, amount })),
    })

  const employee_ids = new Map<SampleMember, number>()
  for (const name of people) {
    const [{ id }] = await context.db
      .select({ id: employees.id })
      .from(employees)
      .where(eq(employees.member_id, await memberId(name)))
    employee_ids.set(name, id)
    const attendance_shifts_ids = name === 'karim' ? [atOffice, outside] : [atOffice]
    // Huda sets everybody's shifts but her own, which omar sets. Her salary is divided in the same
    // way at the end.
    const by = name === 'huda' ? as('omar', { on: beginning }) : huda
    await by.post(`${hrPath}/employees/${id}/settings`, { attendance_shifts_ids })
  }

  const isWorkday = (day: string) => !isWeekendDay(['5', '6'], day) && !isWithin(free, day)
  // Stops at yesterday. Today is left for the real check-in that layla makes further down.
  const workdays = daysBetween(lastMonth, dayBeside(today, -1)).filter(isWorkday)

  /** The days on which somebody was away, with the leave that he has asked for. */
  const away = new Map<SampleMember, DaySpan>()
  // Takes a leave through all its steps, at 11:00 three days before it begins: the employee asks,
  // omar approves, and huda applies it. The span is also kept in `away`, so that no check-in is
  // made up for those days.
  const leave = async (name: SampleMember, first: string, last: string, terms: object) => {
    away.set(name, { first, last })
    const on = moment(dayBeside(first, -3), 11 * 60)
    const absence = { ...terms, absent_starts_at: first, absent_ends_at: last }
    const { id } = await as(name, { on }).post(`${hrPath}/absences`, absence)
    await as('omar', { on }).post(`${hrPath}/absences/${id}/approve`, { approved: true })
    await as('huda', { on }).put(`${hrPath}/absences/${id}`, { apply_status: 'approved' })
  }
  const paid = (vacation_type: string, reason: string) => ({ type: 'paid_vacation', vacation_type, reason })
  // The numbers count workdays from the start of last month, so no leave begins or ends on a
  // weekend or holiday. The highest is 12, so at least 13 workdays must have passed, which a whole
  // month provides.
  await leave('mona', workdays[4], workdays[6], paid('ordinary', 'Family visit'))
  await leave('youssef', workdays[2], workdays[2], paid('casual', 'Moving house'))
  await leave('tarek', workdays[9], workdays[10], paid('sickness', 'Flu'))
  await leave('layla', workdays[12], workdays[12], { type: 'unpermissioned_absence', reason: 'Did not come' })
  // A request for the first three workdays from a week ahead. Nobody approves it here, unlike the
  // leaves above.
  const next = daysBetween(dayBeside(today, 7), dayBeside(today, 30)).filter(isWorkday)
  await as('sara').post(`${hrPath}/absences`, {
    ...paid('ordinary', 'Trip to Aswan'),
    absent_starts_at: next[0],
    absent_ends_at: next[2],
  })

  // Stores two months of check-ins at once, as a time clock would deliver them.
  const random = fixedRandom(31)
  const past = people.flatMap(name => {
    const [late, longer] = habits[name]!
    return workdays.flatMap((day): (typeof attendances.$inferInsert)[] => {
      // Late means 4 to 48 minutes after opening, otherwise 0 to 11 minutes before it. Either way
      // two numbers are drawn, and two more for the overtime, so each person uses four a day.
      const delay = random() < late ? 4 + Math.floor(random() * 45) : -Math.floor(random() * 12)
      const overtime = random() < longer ? 20 + Math.floor(random() * 70) : Math.floor(random() * 8)
      // Checked only after the draws. If it came first, moving one leave would shift the random
      // numbers of every day and person after it.
      if (isWithin([away.get(name) ?? { first: '', last: '' }], day)) return []
      const checkin_at = moment(day, opens + delay)
      return [
        {
          employee_id: employee_ids.get(name)!,
          shift_id: atOffice,
          day,
          shift_starts_at: moment(day, opens),
          shift_ends_at: moment(day, closes),
          checkin_at,
          checkout_at: moment(day, closes + overtime),
          created_at: checkin_at,
        },
      ]
    })
  })
  // The rows leave their minute columns at the default of 0, so the months are renewed once the
  // rows are in.
  await huda.run(async context => {
    await context.db.insert(attendances).values(past)
    await renewMonths(context, { first: lastMonth, last: today })
  })
  await as('layla').post(`${hrPath}/attendances/check-in`, { shift_id: atOffice })

  // Each person gets one track at noon on a different day, counting back from yesterday's end of
  // the list: mona on the last workday, karim on the one before. Indexes 0 and 3, mona and huda,
  // are missed, the others confirmed.
  for (const [index, name] of people.entries())
    await as(name, { on: moment(workdays.at(-1 - index)!, 12 * 60) }).post('modules/common/activities/tracks', {
      status: index % 3 ? 'confirmed' : 'missed',
    })

  // Last month's salaries: copied from the month before, with what has been recorded since.
  const clerk = as('huda')
  // Read once before anything is posted, so the new salaries cannot turn up in the loop. The first
  // entry gives the month to copy, so at least one salary must exist already.
  const former = await clerk.get(`${hrPath}/employee-salaries?per_page=500`)
  const latest = former[0].month
  for (const salary of former.filter(({ month }: { month: string }) => month === latest)) {
    const { employee_id } = salary
    const month = `${lastMonth.slice(0, 8)}15`
    const figures = await clerk.get(`${hrPath}/employees/${employee_id}/settings?month_date=${month}`)
    const { basic_salary_amount, overtime_rate, overtime_minutes_total } = figures
    const { delay_penalty_amount, penalty_total_amount, loan_amount } = figures
    // The copied amounts come first, so that the four figures named after them replace the old
    // ones. Basic pay and the like stay as they were.
    await (employee_id === employee_ids.get('huda') ? as('omar') : clerk).post(`${hrPath}/employee-salaries`, {
      ...Object.fromEntries(salaryAmountFields.map(field => [field, salary[field]])),
      employee_id,
      month,
      overtime_amount: overtimePay(overtime_minutes_total, basic_salary_amount, overtime_rate),
      delay_penalty_amount,
      penalty_total_amount,
      loan_amount,
    })
  }
}
