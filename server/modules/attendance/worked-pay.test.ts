/*
 * Checks what a month is worth before and after it is paid, by working through the API as the
 * owner and reading the figures that the salary form would show. `office` sets up a company with
 * one weekly day off and a shift from 9 to 17, and returns helpers to hire, record work, absences
 * and fines, and pay. A correction to a paid month must turn up in the next unpaid one, at the
 * worth it had in its own month. The steps of a test build on each other, so each expected figure
 * includes what was left open before it.
 */
import { momentOn } from '@contract/time-zones'
import { netSalary, salaryAmountFields } from '@contract/salaries'
import { expect, test } from 'vitest'
import { inRequest } from '../../testing/request'
import { company } from '../../testing/suite'
import { attendanceShifts } from '../people/tables'

// Three months of pay, with a raise in the middle of one, and with what is corrected once a month was paid. Karim earns 300 a day, and 56.25 for an hour longer.

const at = 'modules/human-resources'
/**
 * Takes a month and day of 2026 and an hour on Cairo's clock: '01-12' and 9 become minute 540 of
 * 12 January.
 */
const moment = (day: string, hour: number) => momentOn(`2026-${day}`, hour * 60, 'Africa/Cairo')

const office = async () => {
  const here = await company()
  const { owner } = here
  await owner.post('modules/settings', { group: 'human-resources', key: 'vacation_week_days', value: ['5'] })
  const { id: shift_id } = await owner.create(`${at}/attendance-shifts`, {
    name: 'Day',
    type: 'in',
    start: moment('01-12', 9),
    end: moment('01-12', 17),
  })
  // Set back in the database to the start of the year, so that the shift is older than the January
  // days worked on it.
  await inRequest(here, ({ db }) => db.update(attendanceShifts).set({ created_at: moment('01-01', 9) }))
  const { id: penalty_type_id } = await owner.create(`${at}/penalty-types`, { name: 'Damage' })
  // Later values win over the default pay, so a test can hire somebody with other terms. The day
  // of 300 is 9000 / 30, and an hour of overtime is 300 / 8 * 1.5 = 56.25.
  const hire = async (name: string, values: object = {}) => {
    const pay = { basic_salary_amount: 9000, overtime_rate: 1.5, attendance_shifts_ids: [shift_id] }
    return (await owner.post(`${at}/employees/settings`, { name, ...pay, ...values })).body.data.id as number
  }
  const settings = (id: number, values: object) => owner.post(`${at}/employees/${id}/settings`, values)
  const work = async (employee_id: number, day: string, from: number, to: number) => {
    for (const [way, hour] of [['in', from] as const, ['out', to] as const]) {
      const { status, body } = await owner.post(`${at}/attendances/check-${way}`, {
        employee_id,
        shift_id,
        attendance_at: moment(day, hour),
      })
      // The body is given as the message, so a refused check-in shows its reason when the test
      // fails.
      expect(status, JSON.stringify(body)).toBe(200)
    }
  }
  // Entered, approved and then applied, as three separate requests. The id is returned so that a
  // test can take the absence back.
  const absence = async (employee_id: number, first: string, last: string) => {
    const days = { absent_starts_at: `2026-${first}`, absent_ends_at: `2026-${last}` }
    const { id } = await owner.create(`${at}/absences`, { employee_id, type: 'unpermissioned_absence', ...days })
    await owner.post(`${at}/absences/${id}/approve`, { approved: true })
    await owner.put(`${at}/absences/${id}`, { apply_status: 'approved' })
    return id
  }
  const fine = (employee_id: number, day: string, amount: number) =>
    owner.create(`${at}/employee-penalties`, { employee_id, penalty_type_id, date: `2026-${day}`, amount })
  /** What the form fills in for a month, as it would send it. */
  const form = async (employee_id: number, month: string) => {
    // The 15th stands for the whole month. `settles` and `arrears` are passed on untouched, since
    // they tell the salary which corrections this form has shown.
    const { data } = (await owner.get(`${at}/employees/${employee_id}/settings?month_date=2026-${month}-15`)).body
    const amounts = Object.fromEntries(salaryAmountFields.map(name => [name, data[name] ?? 0]))
    return { employee_id, month: `2026-${month}-15`, ...amounts, settles: data.settles, arrears: data.arrears }
  }
  /** Overtime, what lateness costs, and other penalties. */
  const figures = async (employee_id: number, month: string) => {
    const found: any = await form(employee_id, month)
    return [found.overtime_amount, found.delay_penalty_amount, found.penalty_total_amount]
  }
  const pay = async (employee_id: number, month: string) =>
    owner.create(`${at}/employee-salaries`, await form(employee_id, month))
  return { owner, shift_id, hire, settings, work, absence, fine, form, figures, pay }
}

test('a month that was paid keeps its worth through a raise, moved holidays and new hours', async () => {
  const { owner, shift_id, hire, settings, work, absence, fine, form, figures, pay } = await office()
  await owner.create(`${at}/delay-slices`, {
    name: 'Any',
    minutes_from: 1,
    minutes_to: 120,
    entries: [{ repeats: 1, amount: 0.5 }],
  })
  const feast = await owner.create(`${at}/holidays`, {
    title: 'Feast',
    starts_at: moment('01-07', 12),
    ends_at: moment('01-07', 12),
  })
  const karim = await hire('Karim')
  const away = await absence(karim, '01-05', '01-07')
  await fine(karim, '01-20', 100)
  await work(karim, '01-12', 9, 18)
  // The 7th is a holiday, so the absence costs two days: 2 * 300 + 100 = 700. The pay is then 9000
  // + 56.25 - 700 = 8356.25.
  expect(await figures(karim, '01')).toEqual([56.25, 0, 700])
  expect((await pay(karim, '01')).final_salary).toBe(8356.25)

  // Nothing of this changes what January has paid.
  const nextYear = { starts_at: '2027-01-07T10:00:00Z', ends_at: '2027-01-07T10:00:00Z' }
  expect((await owner.put(`${at}/holidays/${feast.id}`, nextYear)).status).toBe(200)
  await settings(karim, { basic_salary_amount: 12_000 })
  await owner.put(`${at}/attendance-shifts/${shift_id}`, { start: moment('01-12', 10), end: moment('01-12', 15) })
  // By the new hours, leaving at 17:00 would be two hours of overtime. By January's hours it is
  // none, so nothing is owed.
  await work(karim, '01-13', 9, 17)
  expect(await figures(karim, '02')).toEqual([0, 0, 0])

  // What is found late is worth what it was worth in January.
  await work(karim, '01-14', 10, 18)
  const late = await fine(karim, '01-31', 70)
  // An hour late costs half a day of January's pay, 150, not the 200 it would be after the raise
  // to 12,000. Leaving at 18:00 adds an hour of overtime.
  expect(await figures(karim, '02')).toEqual([56.25, 150, 70])
  const thursday = await absence(karim, '01-08', '01-08')
  expect(await figures(karim, '02')).toEqual([56.25, 150, 370])
  // January now holds fines of 100 + 70 but was paid with 700 taken off, so 170 - 700 = -530 is
  // given back.
  for (const id of [away, thursday]) await owner.delete(`${at}/absences/${id}`)
  const shown = await form(karim, '02')
  expect(shown.arrears).toEqual([
    {
      month: '2026-01-15',
      overtime_minutes: 60,
      overtime_amount: 56.25,
      delay_penalty_amount: 150,
      penalty_total_amount: -530,
    },
  ])

  // Somebody enters a fine while the form is open. It is left for March.
  await fine(karim, '01-30', 30)
  const february = await owner.create(`${at}/employee-salaries`, shown)
  // 12,000 + 56.25 - 150 + 530 = 12,436.25.
  expect([february.final_salary, february.arrears]).toEqual([12_436.25, shown.arrears])
  expect(await figures(karim, '03')).toEqual([0, 0, 30])
  await owner.delete(`${at}/employee-penalties/${late.id}`)
  // The 70 was settled in February and its fine is gone, so 30 - 70 = -40. The absence entered
  // next adds two January days: -40 + 600 = 560.
  expect(await figures(karim, '03')).toEqual([0, 0, -40])
  const again = await absence(karim, '01-05', '01-06')
  expect(await figures(karim, '03')).toEqual([0, 0, 560])
  await owner.delete(`${at}/absences/${again}`)

  // A raise in the middle of March counts for all of it. April gives back a day of March at the pay of March.
  const tuesday = await absence(karim, '03-03', '03-03')
  // A day of March costs 12,000 / 30 = 400 so far, and 400 - 40 = 360. After the raise to 15,000
  // the same day costs 500.
  expect(await figures(karim, '03')).toEqual([0, 0, 360])
  await settings(karim, { basic_salary_amount: 15_000 })
  const march = await pay(karim, '03')
  expect(march.final_salary).toBe(15_000 - 500 + 40)
  await settings(karim, { basic_salary_amount: 18_000 })
  await owner.delete(`${at}/absences/${tuesday}`)
  // The day given back is worth March's 500, not the 600 of April's pay.
  expect(await figures(karim, '04')).toEqual([0, 0, -500])
  await owner.delete(`${at}/employee-salaries/${march.id}`)
  await owner.delete(`${at}/employee-salaries/${february.id}`)
  // Without the later salaries, everything that changed since January was paid is open again: 100
  // + 30 - 700 = -570.
  expect(await figures(karim, '02')).toEqual([56.25, 150, -570])
})

test('who comes or leaves in a month is paid his days, and misses none outside them', async () => {
  const { owner, hire, settings, absence, form, pay } = await office()
  const sara = await hire('Sara', { hire_date: '2026-01-11', leave_date: '2026-03-31' })
  const net = async (id: number, month: string) => netSalary(await form(id, month))
  // Ten days before the hiring are taken off: 9000 - 10 * 300 = 6000.
  expect(await net(sara, '01')).toBe(6000)
  const salary = (month: string) => owner.post(`${at}/employee-salaries`, { employee_id: sara, month })
  expect((await salary('2025-12-15')).body.errors).toHaveProperty('month')
  const { id } = await pay(sara, '03')
  // April lies after the day on which Sara leaves, so her salary cannot be moved there.
  expect((await owner.put(`${at}/employee-salaries/${id}`, { month: '2026-04-15' })).status).toBe(422)

  const omar = await hire('Omar')
  await absence(omar, '03-06', '03-28')
  // From the 6th to the 28th are 23 days, four of them Fridays off, which leaves 19 to pay for.
  expect(await net(omar, '03')).toBe(9000 - 19 * 300)
  await settings(omar, { leave_date: '2026-03-05' })
  // Five days at 300. The absence now lies wholly after his leaving and costs nothing more.
  expect(await net(omar, '03')).toBe(1500)
})

test('a salary whose month is corrected settles only what its form has shown', async () => {
  const { owner, hire, fine, figures, pay } = await office()
  const [karim, sara] = [await hire('Karim'), await hire('Sara')]
  await fine(karim, '01-10', 100)
  await fine(karim, '02-10', 500)
  await fine(sara, '02-10', 40)
  const { id } = await pay(karim, '01')
  const correct = (values: object) => owner.put(`${at}/employee-salaries/${id}`, values)
  expect((await correct({ month: '2026-02-15' })).status).toBe(200)
  // The salary still settles January's 100, which its form showed, though it now counts for
  // February. February's 500 was never shown, so it waits for March.
  expect([await figures(karim, '01'), await figures(karim, '03')]).toEqual([
    [0, 0, 0],
    [0, 0, 500],
  ])
  await correct({ month: '2026-01-15' })
  expect(await figures(karim, '02')).toEqual([0, 0, 500])
  await correct({ employee_id: sara, month: '2026-02-15' })
  // Karim has no salary left, so his 100 is due again. Sara's 40 was not on the form either and
  // passes to March.
  expect([await figures(karim, '01'), await figures(sara, '03')]).toEqual([
    [0, 0, 100],
    [0, 0, 40],
  ])
})
