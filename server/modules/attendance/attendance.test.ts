/*
 * Exercises attendance, delay penalties, leave, salaries and reports by sending requests to the
 * module's routes and comparing statuses and figures. Each test calls office() for a company with
 * Friday off and three shifts, then hires employees and posts check-ins through the helpers it
 * returns. Times are written as weekday and hour on Cairo clocks, and clockIn turns them into
 * moments. Most requests run at the real present, while those made through actor carry a chosen
 * time, so a test can place a change before or after a shift begins. Order matters within a test,
 * as later expectations build on earlier records.
 */
import type { PermissionKey } from '@contract/apps'
import { dayBeside, daysBetween } from '@contract/attendance'
import { netSalary, overtimePay } from '@contract/salaries'
import { momentOn } from '@contract/time-zones'
import { describe, expect, test } from 'vitest'
import { actor } from '../../companies/actor'
import { asOwner } from '../../core/callers'
import { company } from '../../testing/suite'
import delaySlices from './delay-slices'

/**
 * Path prefix for the module's routes. Settings, teams and activities live under other modules, so
 * those requests write their path in full.
 */
const at = 'modules/human-resources'
/**
 * Monday comes first because the position in this list is used as the number of days after a given
 * Monday.
 */
const weekDays = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']

/**
 * Awaited setup for a single test. The weekend is set before anybody is hired or checked in, so
 * Friday is a day off from the start.
 */
const office = async () => {
  const here = await company()
  const { owner } = here
  // Creates a record that the test relies on and returns its id. The body is passed as the message
  // of the expectation, so a failed setup shows the server's answer instead of a bare status.
  // Requests that are meant to be refused go through owner.post directly.
  const made = async (path: string, values: object): Promise<number> => {
    const { status, body } = await owner.post(`${at}/${path}`, values)
    expect(status, JSON.stringify(body)).toBe(200)
    return body.data.id
  }
  // The answer is handed back without a look at its status, unlike in made.
  const setting = (key: string, value: unknown) =>
    owner.post('modules/settings', { group: 'human-resources', key, value })
  await setting('vacation_week_days', ['5'])
  // The date is just a carrier for the hours, which then hold on Cairo clocks on other days too.
  // 07:00 UTC in January is 09:00 in Cairo, so Day runs 09:00 to 17:00, Night 22:00 to 06:00 and
  // Guard 08:00 to 08:00 the next day. An end that is not after the start falls on the following
  // day.
  const shift = (name: string, start: string, end: string, type = 'in') =>
    made('attendance-shifts', { name, type, start: `2026-01-12T${start}:00Z`, end: `2026-01-12T${end}:00Z` })
  // Cairo is two hours ahead of UTC in winter.
  const shifts = {
    day: await shift('Day', '07:00', '15:00'),
    night: await shift('Night', '20:00', '04:00'),
    guard: await shift('Guard', '06:00', '06:00'),
  }
  // Values given by the test override the default name, and may also replace the list of shifts.
  const hire = (values: object = {}, shift_ids: number[] = [shifts.day]) =>
    made('employees/settings', { name: 'Karim', attendance_shifts_ids: shift_ids, ...values })
  // A member with access to the app and just the listed rights. It is not yet an employee: a test
  // links the two by passing member_id to hire.
  const colleague = (...keys: PermissionKey[]) => here.member({ apps: ['human-resources'], keys })
  // Returns the whole answer, so that a test can look at a refusal. The day shift is sent unless
  // more names another one, also on the way out. Without a moment, attendance_at is undefined.
  const check = (way: 'in' | 'out', employee_id: number, moment?: Date | string, more: object = {}) =>
    owner.post(`${at}/attendances/check-${way}`, { employee_id, attendance_at: moment, shift_id: shifts.day, ...more })
  return { ...here, made, setting, shift, shifts, hire, colleague, check }
}

/** A time such as "Tue 09:20" in a week, on the clocks of Cairo. */
const clockIn = (monday: string) => (written: string) => {
  // For "Tue 09:20", the day is one after Monday and the time is 9 * 60 + 20 = 560 minutes. The
  // moment is worked out from the date, the minutes and the zone, so 09:20 stays 09:20 on the
  // clock on either side of the change to summer time.
  const [day, time] = written.split(' ')
  const [hours, minutes] = time.split(':').map(Number)
  return momentOn(dayBeside(monday, weekDays.indexOf(day)), hours * 60 + minutes, 'Africa/Cairo')
}

/** A week in March, and the week in which summer time begins in the night to Friday. */
describe.each(['2026-03-02', '2026-04-20'])('in the week of %s', monday => {
  const moment = clockIn(monday)

  test('minutes are counted against the shift to which a time belongs', async () => {
    const { made, shifts, hire, check } = await office()
    // The holiday lasts one hour, yet it clears the lateness of somebody who comes at 10:00 that
    // day: a holiday counts by its dates, not its hours.
    await made('holidays', { title: 'Feast', starts_at: moment('Wed 12:00'), ends_at: moment('Wed 13:00') })
    const people = {
      day: await hire(),
      night: await hire({}, [shifts.night]),
      other: await hire({}, [shifts.night]),
      guard: await hire({}, [shifts.guard]),
    }
    // The four figures are minutes late in, early in, early out and late out. On Tuesday the day
    // employee comes at 09:20 and leaves at 13:00, so 20 late and 240 early. His return at 14:00
    // is not late again, and a third visit from 18:00 to 19:30 lies wholly after the shift and
    // gives 90. For the night shift, 00:30 is measured from 22:00 the evening before, which makes
    // 150. Friday has no lateness, but the hour after 17:00 still counts.
    const cases: [who: keyof typeof people, from: string, to: string, figures: number[]][] = [
      ['day', 'Mon 08:50', 'Mon 17:30', [0, 10, 0, 30]],
      ['day', 'Tue 09:20', 'Tue 13:00', [20, 0, 240, 0]],
      ['day', 'Tue 14:00', 'Tue 17:00', [0, 0, 0, 0]],
      ['day', 'Tue 18:00', 'Tue 19:30', [0, 0, 0, 90]],
      ['night', 'Mon 22:20', 'Tue 06:00', [20, 0, 0, 0]],
      ['other', 'Tue 00:30', 'Tue 05:00', [150, 0, 60, 0]],
      ['day', 'Fri 10:00', 'Fri 18:00', [0, 0, 0, 60]],
      ['day', 'Wed 10:00', 'Wed 18:00', [0, 0, 0, 0]],
      // Somebody who comes and leaves before the shift is not punctual.
      ['day', 'Thu 06:30', 'Thu 06:31', [0, 150, 629, 0]],
      ['day', 'Thu 12:00', 'Thu 17:00', [180, 0, 0, 0]],
      ['night', 'Thu 21:50', 'Fri 06:30', [0, 10, 0, 30]],
      ['day', 'Sat 09:00', 'Sun 01:30', [0, 0, 0, 510]],
      ['guard', 'Mon 07:55', 'Tue 08:10', [0, 5, 0, 10]],
      ['guard', 'Tue 08:20', 'Wed 08:00', [20, 0, 0, 0]],
    ]
    // The rows run one after another, because a row can depend on what the same employee did
    // before it. Thursday at 12:00 is 180 minutes late although he had already been in at 06:30
    // for a minute.
    for (const [who, from, to, figures] of cases) {
      // The person called other works the night shift but has no shift of that name, hence the
      // exception. The check-out below sends the day shift for everybody, and the figures still
      // follow the shift of the check-in.
      const shift_id = who === 'other' ? shifts.night : shifts[who]
      await check('in', people[who], moment(from), { shift_id })
      const { body } = await check('out', people[who], moment(to))
      const { checkin_delay_minutes, checkin_early_minutes, checkout_early_minutes, checkout_delay_minutes } = body.data
      expect(
        [checkin_delay_minutes, checkin_early_minutes, checkout_early_minutes, checkout_delay_minutes],
        `${who} ${from}`,
      ).toEqual(figures)
    }
  })

  test('an attendance runs until some hours after its shift, and none overlaps another', async () => {
    const { hire, check } = await office()
    const employee = await hire()
    const ids = async (...moments: string[]) => {
      const answers = await Promise.all(moments.map(written => check('in', employee, moment(written))))
      return answers.map(({ body }) => body.data.id)
    }
    // Both requests are sent at once, as with a double tap, and must end in one attendance.
    const [first, again] = await ids('Mon 09:00', 'Mon 09:00')
    expect(again).toBe(first)
    // Monday's attendance is still open here, but it has run out by Tuesday morning, so a new one
    // begins instead of the old one being returned.
    const [tuesday] = await ids('Tue 09:05')
    expect(tuesday).not.toBe(first)
    // HR closes the forgotten attendance, and cannot check the employee in at a time when he was already at work.
    expect(await ids('Mon 16:00')).toEqual([first])
    // A check-out finds the attendance by its time: Monday 17:00 closes Monday's, although
    // Tuesday's is open as well. From 09:00 to 17:00 is 8 * 3600 = 28,800 seconds.
    expect((await check('out', employee, moment('Mon 17:00'))).body.data).toMatchObject({
      id: first,
      in_seconds: 28_800,
    })
    // Monday 11:00 now lies inside a closed attendance, so it conflicts. On Wednesday morning
    // there is nothing left to close, since Tuesday's attendance has run out.
    expect((await check('in', employee, moment('Mon 11:00'))).status).toBe(409)
    expect((await check('out', employee, moment('Wed 09:30'))).status).toBe(409)
    // A minute ahead of the present is already refused, so the weeks used with check must lie in
    // the past. A time in the far past and an unknown shift are refused with the same status.
    expect((await check('in', employee, new Date(Date.now() + 60_000))).status).toBe(422)
    expect((await check('in', employee, '0500-01-01T08:00:00Z')).status).toBe(422)
    expect((await check('in', employee, moment('Wed 09:30'), { shift_id: 0 })).status).toBe(422)
  })
})

/**
 * The tests below share this fixed week in March, from Monday the 2nd to Sunday the 8th, which is
 * wholly in winter time.
 */
const moment = clockIn('2026-03-02')

test('a month’s pay follows from its check-ins, to the cent', async () => {
  const { owner, made, setting, hire, check } = await office()
  await setting('employee_insurance_share', 11)
  const pay = { transportation_allowance_amount: 600, call_allowance_amount: 200 }
  const employee_id = await hire({ basic_salary_amount: 9000, overtime_rate: 1.5, ...pay })
  // The amounts are fractions of a day's pay. With 9000 a month a day is worth 300, so the first
  // lateness costs 75 and the second 150, together 225.
  const entries = [
    { id: 'new-1', repeats: 1, amount: 0.25 },
    { id: 'new-2', repeats: 2, amount: 0.5 },
  ]
  await made('delay-slices', { name: 'Short', minutes_from: 5, minutes_to: 30, entries })
  for (const [from, to] of [
    ['Mon 09:20', 'Mon 18:30'],
    ['Tue 09:10', 'Tue 17:00'],
  ]) {
    await check('in', employee_id, moment(from))
    await check('out', employee_id, moment(to))
  }
  // Thursday and Friday. Friday is a day off, so the absence costs one day's pay, 300.
  const days = { absent_starts_at: '2026-03-05', absent_ends_at: '2026-03-06' }
  const absence = await made('absences', { employee_id, type: 'unpermissioned_absence', ...days })
  await owner.post(`${at}/absences/${absence}/approve`, { approved: true })
  // The date in the middle of the month selects the whole of March.
  const month = async () => (await owner.get(`${at}/employees/${employee_id}/settings?month_date=2026-03-15`)).body.data
  // Approving the absence does not yet cost anything. The penalty appears once apply_status is set
  // to approved as well.
  expect((await month()).penalty_total_amount).toBe(0)
  await owner.put(`${at}/absences/${absence}`, { apply_status: 'approved' })
  const { overtime_minutes_total, delay_penalty_amount, penalty_total_amount } = await month()
  // Monday's 18:30 is 90 minutes after the end of the shift, and Tuesday's 17:00 adds nothing.
  expect([overtime_minutes_total, delay_penalty_amount, penalty_total_amount]).toEqual([90, 225, 300])

  // Overtime is 1.5 hours at 1.5 times the hourly 37.50, about 84.38. Pay and allowances then make
  // 9884.38, the deductions 2263.71, and 7620.67 remains. The server has to arrive at the same sum
  // as the shared netSalary.
  const salary = {
    basic_salary_amount: 9000,
    ...pay,
    overtime_amount: overtimePay(overtime_minutes_total, 9000, 1.5),
    social_insurance_amount: 770,
    tax_amount: 635.38,
    loan_amount: 333.33,
    delay_penalty_amount,
    penalty_total_amount,
  }
  expect(netSalary(salary)).toBeCloseTo(7620.67)
  const { data } = (await owner.post(`${at}/employee-salaries`, { employee_id, month: '2026-03-15', ...salary })).body
  expect(data).toMatchObject({ final_salary: 7620.67, attendance_penalties_sum_penalty_amount: 225 })
})

test('a lateness that is added, excused or falls on a new holiday grades the month anew', async () => {
  const { owner, made, hire, check } = await office()
  const employee_id = await hire({ basic_salary_amount: 3000 })
  // The entry with the highest repeats that has been reached applies: the first and second
  // lateness cost half a day, the third and later ones a whole day. With 3000 a month a day is
  // worth 100.
  const entries = [
    { repeats: 1, amount: 0.5 },
    { repeats: 3, amount: 1 },
  ]
  await made('delay-slices', { name: 'Any', minutes_from: 1, minutes_to: 60, entries })
  // This slice overlaps the first from 30 minutes on and has no entry for a first occurrence.
  // Thursday's 40 minutes fall under it, which is why that day is missing from the penalties
  // below.
  await made('delay-slices', { name: 'Long', minutes_from: 30, minutes_to: 60, entries: [{ repeats: 2, amount: 2 }] })
  const backwards = { name: 'Wrong', minutes_from: 30, minutes_to: 10, entries }
  expect((await owner.post(`${at}/delay-slices`, backwards)).status).toBe(422)

  // Reduces each penalty to its day of the month and its amount, newest first.
  const penalties = async () =>
    (await owner.get(`${at}/attendances/penalties`)).body.data.map((row: any) => [row.day.slice(8), row.penalty_amount])
  for (const late of ['Tue 09:10', 'Wed 09:10', 'Thu 09:40']) await check('in', employee_id, moment(late))
  expect(await penalties()).toEqual([
    ['04', 50],
    ['03', 50],
  ])
  // An earlier lateness entered afterwards moves the others along: Wednesday becomes the third and
  // rises from 50 to 100.
  await check('in', employee_id, moment('Mon 09:05'))
  expect(await penalties()).toEqual([
    ['04', 100],
    ['03', 50],
    ['02', 50],
  ])
  const excuse = { employee_id, type: 'delay', reason: 'Doctor' }
  const order = await made('attendance-orders', {
    ...excuse,
    starts_at: moment('Tue 08:00'),
    ends_at: moment('Tue 09:10'),
  })
  // Approval alone leaves the three penalties in place. Only when the order is applied does
  // Tuesday drop out, and Wednesday goes back to being the second at 50.
  await owner.post(`${at}/attendance-orders/${order}/approve`, { approved: true })
  expect(await penalties()).toHaveLength(3)
  await owner.put(`${at}/attendance-orders/${order}`, { apply_status: 'approved' })
  expect(await penalties()).toEqual([
    ['04', 50],
    ['02', 50],
  ])
  // A penalty that has been worked out keeps its amount after a raise.
  expect((await owner.post(`${at}/employees/${employee_id}/settings`, { basic_salary_amount: 6000 })).status).toBe(200)
  // Wednesday becomes a holiday and loses its penalty. Monday is looked at again after the raise
  // and still costs 50, not the 100 that half a day would now be worth.
  await made('holidays', { title: 'Feast', starts_at: moment('Wed 00:00'), ends_at: moment('Wed 23:00') })
  expect(await penalties()).toEqual([['02', 50]])
})

test('a day is judged by the rules of that day, and a month that was paid stays as it is', async () => {
  const { owner, made, setting, hire, check, ...here } = await office()
  const people = [await hire({ basic_salary_amount: 3000 }), await hire({ name: 'Sara', basic_salary_amount: 3000 })]
  const [karim, sara] = people
  // This lateness comes before the slice exists. It fits the limits of the slice but must never be
  // charged.
  for (const employee of people) await check('in', employee, moment('Tue 09:10'))
  const slice = { name: 'Any', minutes_from: 1, minutes_to: 60, entries: [{ repeats: 1, amount: 1 }] }
  // Calls the module directly instead of its route, because the slice has to count as created on
  // Wednesday at noon of that week rather than now.
  const { id } = await asOwner(here, context =>
    delaySlices.create({ ...context, backdated: moment('Wed 12:00') }, slice),
  )
  const penalties = async () =>
    (await owner.get(`${at}/attendances/penalties`)).body.data.map((row: any) => `${row.employee.name} ${row.day}`)

  await check('in', karim, moment('Wed 09:00'))
  for (const employee of people) await check('in', employee, moment('Thu 09:10'))
  for (const employee of people) await check('in', employee, moment('Sat 09:10'))
  const charged = ['Sara 2026-03-07', 'Karim 2026-03-07', 'Sara 2026-03-05', 'Karim 2026-03-05']
  expect(await penalties()).toEqual(charged)
  // Both changes are made in the present. Saturday the 7th stays charged although Saturdays are
  // now free, and the penalties outlive the slice that caused them.
  await setting('vacation_week_days', ['5', '6'])
  await owner.delete(`${at}/delay-slices/${id}`)
  for (const employee of people) await check('in', employee, moment('Sun 09:00'))
  expect(await penalties()).toEqual(charged)

  // The month is counted from zero, so 2 is March. The days off are just the Fridays, as Saturday
  // was still a working day then.
  const { employees } = (await owner.get(`${at}/reports/employee-attendances?month[month]=2&month[year]=2026`)).body
  expect(employees.data[0].days_off).toEqual(['2026-03-06', '2026-03-13', '2026-03-20', '2026-03-27'])

  // With a salary for March, Karim's month counts as paid. The holiday on Thursday therefore
  // removes Sara's penalty for that day but leaves his.
  await made('employee-salaries', { employee_id: karim, month: '2026-03-15' })
  await made('holidays', { title: 'Feast', starts_at: moment('Thu 12:00'), ends_at: moment('Thu 12:00') })
  expect(await penalties()).toEqual(charged.filter(text => text !== 'Sara 2026-03-05'))
  // 07:10 UTC is 09:10 in Cairo. The slice has since been deleted but was in force on that Monday,
  // so the new check-in is charged even in a paid month.
  await check('in', karim, '2026-03-09T07:10:00Z')
  expect((await penalties())[0]).toBe('Karim 2026-03-09')
  expect((await check('in', sara, '2026-03-09T07:00:00Z')).body.data.checkin_delay_minutes).toBe(0)
})

test('leave over New Year takes days of both years', async () => {
  const { hire, made, owner } = await office()
  const employee_id = await hire()
  const leave = async (absent_starts_at: string, absent_ends_at: string) => {
    const terms = { employee_id, type: 'paid_vacation', vacation_type: 'casual' }
    const id = await made('absences', { ...terms, absent_starts_at, absent_ends_at })
    const { data } = (await owner.get(`${at}/absences/${id}`)).body
    // The figures are the days taken earlier in the year, the days of this leave, and those of
    // them that fall in the year in which it begins.
    return [data.total_previous_vacation_days, data.total_days, data.total_days_of_year]
  }
  expect(await leave('2025-12-01', '2025-12-01')).toEqual([0, 1, 1])
  // Seven dates less Friday, 2 January, make 6 days, of which 30 and 31 December belong to 2025.
  // The other 4 count as already taken when the leave in February is asked for.
  expect(await leave('2025-12-30', '2026-01-05')).toEqual([1, 6, 2])
  expect(await leave('2026-02-02', '2026-02-03')).toEqual([4, 2, 2])
})

test('employees check themselves in, now and where they work', async () => {
  const { owner, setting, shift, hire, colleague, made } = await office()
  const [karim, nobody, hr] = [await colleague(), await colleague(), await colleague('hr_checkin_employee_attendance')]
  const branch_id = await made('branches', { name: 'Cairo', code: 'CAI', location: '30.04,31.23' })
  // Gives the hour and minute in UTC, the form that shift expects. Field thus begins many hours
  // from now at whatever time the test runs, so its check-in is refused as out of reach.
  const later = (hours: number) => new Date(Date.now() + hours * 3600_000).toISOString().slice(11, 16)
  const field = await shift('Field', later(11), later(12), 'out')
  // Equal start and end make a shift of a full day, so the test does not depend on the hour at
  // which it runs.
  const office_shift = await shift('Always', '00:00', '00:00')
  const employee_id = await hire({ member_id: karim.id, branch_id }, [office_shift, field])
  const send = (by: typeof karim, way: string, body: object = {}) => by.post(`${at}/attendances/check-${way}`, body)

  expect((await nobody.get(`${at}/attendances/info`)).body.data).toEqual([])
  expect((await karim.get(`${at}/attendances/info`)).body.data).toMatchObject([{ name: 'Always' }, { name: 'Field' }])
  // In order: a member who is no employee, checking in somebody else without the right, choosing
  // one's own time, a shift that is not near, naming no shift while having two, and leaving
  // without having come.
  const refused = [
    await send(nobody, 'in'),
    await send(nobody, 'in', { employee_id }),
    await send(karim, 'in', { shift_id: office_shift, attendance_at: '2026-03-02T08:00:00Z' }),
    await send(karim, 'in', { shift_id: field }),
    await send(karim, 'in'),
    await send(karim, 'out'),
  ]
  expect(refused.map(({ status }) => status)).toEqual([422, 403, 403, 422, 422, 409])

  // Strict location is switched on only now, so that none of the refusals above can be due to a
  // missing place.
  await setting('location_strict', '1')
  const place = (latitude: number) => ({
    shift_id: office_shift,
    checkin_geo_latitude: latitude,
    checkin_geo_longitude: 31.23,
  })
  expect((await send(karim, 'in', { shift_id: office_shift })).status).toBe(422)
  // One hundredth of a degree of latitude is about 1.1 km and too far from the branch. The 30.041
  // below is about 110 m away and accepted.
  expect((await send(karim, 'in', place(30.05))).status).toBe(422)
  const answers = await Promise.all([send(karim, 'in', place(30.041)), send(karim, 'in', place(30.041))])
  expect(answers.map(({ status }) => status)).toEqual([200, 200])
  const [{ body }, other] = answers
  expect(other.body.data.id).toBe(body.data.id)
  expect(body.data).not.toHaveProperty('checkin_place.lat')
  // While an attendance is open, info returns that attendance instead of the list of shifts.
  expect((await karim.get(`${at}/attendances/info`)).body.data.id).toBe(body.data.id)
  const ahead = new Date(Date.now() + 3600_000).toISOString()
  // Latitude 0 is far from the branch, but the next request succeeds with it, so this refusal is
  // due to the time ahead. Someone with the right to check others out is not bound to the place.
  expect((await send(hr, 'out', { employee_id, attendance_at: ahead, ...place(0) })).status).toBe(422)
  const out = await send(hr, 'out', { employee_id, attendance_at: body.data.checkin_at, ...place(0) })
  // If a chosen time is left over from the check-in, it means now.
  expect(Date.parse(out.body.data.checkout_at)).toBeGreaterThan(Date.parse(body.data.checkin_at))
  expect((await owner.post(`${at}/attendances/${body.data.id}/force-checkout`)).status).toBe(409)
})

test('a forgotten attendance is closed at the end of its shift, and not paid until today', async () => {
  const { owner, hire, colleague, check } = await office()
  const employee = await hire()
  const { id } = (await check('in', employee, moment('Mon 09:00'))).body.data
  const close = (by: typeof owner) => by.post(`${at}/attendances/${id}/force-checkout`)
  // The right to check others in and out does not extend to closing a forgotten attendance.
  expect((await close(await colleague('hr_checkin_employee_attendance'))).status).toBe(403)
  expect((await close(owner)).body.data).toMatchObject({
    checkout_at: moment('Mon 17:00').toISOString(),
    checkout_delay_minutes: 0,
    in_seconds: 28_800,
    force_checkout_member: { id: owner.id },
  })
})

test('whoever was at work on a day or forgot to check out leaves that to the owner', async () => {
  const { owner, made, hire, colleague, check } = await office()
  const clerk = await colleague('hr_view_attendance_shifts', 'hr_update_employee_salaries')
  // The clerk is himself the employee whose Monday is at stake, which is what the refusals below
  // turn on.
  const employee = await hire({ member_id: clerk.id })
  const { id } = (await check('in', employee, moment('Mon 09:30'))).body.data
  const holiday = (from: string, to = from) => ({
    title: 'Feast',
    starts_at: moment(`${from} 12:00`),
    ends_at: moment(`${to} 12:00`),
  })
  const past = await made('holidays', holiday('Mon'))
  // Each attempt touches Monday, when the clerk was at work: closing his own attendance, adding a
  // holiday over it, moving the holiday away from it and deleting that holiday. The delete stands
  // last because the update before it needs the record.
  const tried = async (by: typeof owner) => [
    (await by.post(`${at}/attendances/${id}/force-checkout`)).status,
    (await by.post(`${at}/holidays`, holiday('Mon', 'Thu'))).status,
    (await by.put(`${at}/holidays/${past}`, holiday('Tue'))).status,
    (await by.delete(`${at}/holidays/${past}`)).status,
  ]
  // Renaming the holiday or extending it to Tuesday leaves Monday as free as it was, so the clerk
  // may do both.
  expect((await clerk.put(`${at}/holidays/${past}`, { title: 'Spring' })).status).toBe(200)
  expect((await clerk.put(`${at}/holidays/${past}`, holiday('Mon', 'Tue'))).status).toBe(200)
  expect(await tried(clerk)).toEqual([403, 403, 403, 403])
  expect((await clerk.post(`${at}/holidays`, holiday('Tue'))).status).toBe(200)
  expect(await tried(owner)).toEqual([200, 200, 200, 200])
})

test('new hours hold from the next time that the shift begins, and change no attendance', async () => {
  const { owner, hire, colleague, ...here } = await office()
  const clerk = await colleague('hr_view_attendance_shifts')
  // Makes requests as the given member at the given time of the week. Here the calls return the
  // record itself, not an answer with status and body.
  const by = (who: typeof clerk, time: string) => actor(here, async () => who.user_id, { on: moment(time) })
  const hours = (start: string, end: string) => ({ start: moment(`Mon ${start}`), end: moment(`Mon ${end}`) })
  const evening = { name: 'A', ...hours('21:00', '05:00') }
  const { id: shift_id } = await by(owner, 'Mon 08:00').post(`${at}/attendance-shifts`, evening)
  const late: Record<string, number> = {}
  // Each row has the time of the change, the new hours, and check-ins with the lateness expected.
  // On Tuesday at 07:30 a start of 07:00 has already passed, so that day keeps 08:00 and 08:20 is
  // 20 late. At 07:40 a start of 10:00 is still to come and replaces it at once. At 10:30 the
  // shift has begun, so 10:40 is 40 late despite the new 11:00. On Thursday at 02:00 the night
  // from 22:00 is running, which makes 03:00 late by 300.
  const changes: [time: string, start: string, end: string, lateThen: Record<string, number>][] = [
    // Nobody has come for it yet.
    ['Mon 10:00', '09:00', '17:00', { 'Mon 09:20': 20 }],
    ['Mon 17:30', '08:00', '16:00', { 'Mon 09:10': 10, 'Tue 08:10': 10 }],
    ['Tue 07:30', '07:00', '15:00', { 'Tue 08:20': 20 }],
    ['Tue 07:40', '10:00', '18:00', { 'Mon 09:05': 5, 'Tue 09:55': 0, 'Tue 10:20': 20 }],
    ['Tue 10:30', '11:00', '19:00', { 'Tue 10:40': 40, 'Wed 11:10': 10 }],
    ['Wed 19:30', '22:00', '06:00', { 'Tue 10:15': 15, 'Wed 22:10': 10 }],
    ['Thu 02:00', '21:00', '05:00', { 'Thu 03:00': 300, 'Thu 21:10': 10 }],
  ]
  for (const [time, start, end, lateThen] of changes) {
    await by(clerk, time).put(`${at}/attendance-shifts/${shift_id}`, hours(start, end))
    for (const came of Object.keys(lateThen)) {
      // A new employee for each check-in keeps the attendances from meeting one another. They are
      // entered as of Sunday, when the times used have all passed.
      const entered = { employee_id: await hire({}, [shift_id]), shift_id, attendance_at: moment(came) }
      await by(owner, 'Sun 12:00').post(`${at}/attendances/check-in`, entered)
    }
    // The expectations pile up, so each round also proves that earlier attendances kept their
    // figures. They are keyed by moment, which makes the order of the rows irrelevant but requires
    // that no two check-ins share a time.
    Object.assign(late, lateThen)
    const { attendances } = (await owner.get(`${at}/reports/employee-attendances?month[month]=2&month[year]=2026`)).body
    const found = attendances.map((row: any) => [+new Date(row.checkin_at), row.checkin_delay_minutes])
    const expected = Object.entries(late).map(([came, minutes]) => [+moment(came), minutes])
    expect(Object.fromEntries(found), time).toEqual(Object.fromEntries(expected))
  }
})

test('a changed weekend or department holds from its day on, and leaves nothing behind if it is changed back', async () => {
  const { owner, hire, shifts, ...here } = await office()
  // The changes below are made on Wednesday at 08:00, an hour before the shift, so Wednesday is
  // the first day that they can affect.
  const on = (time: string) => actor(here, async () => owner.user_id, { on: moment(time) })
  const { post, put } = on('Wed 08:00')
  const { id: lab } = await post(`${at}/departments`, { name: 'Lab' })
  // The weekend of Store is Monday to Wednesday, but moving there frees just Wednesday, as the two
  // days before it have passed.
  const { id: store } = await post(`${at}/departments`, { name: 'Store', weekend_days: ['1', '2', '3'] })
  const employee_id = await hire()
  for (const day of ['Mon', 'Tue', 'Wed'])
    await on(`${day} 09:20`).post(`${at}/attendances/check-in`, { employee_id, shift_id: shifts.day })
  const away = { employee_id: await hire(), absent_starts_at: '2026-03-02', absent_ends_at: '2026-03-04' }
  const absence = await post(`${at}/absences`, { ...away, type: 'unpermissioned_absence' })
  // Returns a function, so that building the table changes nothing and the steps run in the order
  // of the rows. rest works likewise, and relies on both employees being in Lab by then.
  const move = (department_id: number | null) => async () => {
    for (const id of [employee_id, away.employee_id]) await put(`${at}/employees/${id}`, { department_id })
  }
  const rest = (weekend_days: string[]) => () => put(`${at}/departments/${lab}`, { weekend_days })
  // Wednesday's lateness, and the days that the other one was away. Monday and Tuesday stay as they were.
  const changes: [change: () => Promise<unknown>, delay: number, daysAway: number][] = [
    [move(store), 0, 2],
    [move(lab), 20, 3],
    [rest(['1', '3']), 0, 2],
    [rest([]), 20, 3],
    [move(null), 20, 3],
  ]
  for (const [index, [change, delay, daysAway]] of changes.entries()) {
    await change()
    const { attendances } = (await owner.get(`${at}/reports/employee-attendances?month[month]=2&month[year]=2026`)).body
    const delays = attendances.map((row: any) => `${row.checkin_at.slice(8, 10)}: ${row.checkin_delay_minutes}`).sort()
    expect(delays, `change ${index}`).toEqual(['02: 20', '03: 20', `04: ${delay}`])
    expect((await owner.get(`${at}/absences/${absence.id}`)).body.data.total_days, `change ${index}`).toBe(daysAway)
  }
})

test('whoever forgot to check out is paid no overtime, though his shift ended only an hour ago', async () => {
  const { owner, setting, made, hire, check } = await office()
  // Cut to whole minutes, so that the shift and the check-in carry no stray seconds.
  const ago = (minutes: number) => new Date((Math.floor(Date.now() / 60_000) - minutes) * 60_000)
  const shift_id = await made('attendance-shifts', { name: 'Over', type: 'in', start: ago(540), end: ago(60) })
  // The setting is the number of minutes after a shift during which its attendance still runs.
  // With 90 the attendance is open an hour after the end and closes now, with at least 60 minutes
  // of overtime. With 30 it has run out and closes at the end of the shift with none.
  const overtimeWithin = async (limit: string) => {
    await setting('shift_checkin_limit', limit)
    const { id } = (await check('in', await hire({}, [shift_id]), ago(480), { shift_id })).body.data
    return (await owner.post(`${at}/attendances/${id}/force-checkout`)).body.data.checkout_delay_minutes
  }
  expect(await overtimeWithin('90')).toBeGreaterThanOrEqual(60)
  expect(await overtimeWithin('30')).toBe(0)
})

test('leave counts working days, falls once and is the employee’s until it is approved', async () => {
  // Both ends are counted, and the last day of the year 9999 must not break the step to a
  // following day.
  expect(daysBetween('9999-12-30', '9999-12-31')).toHaveLength(2)
  const { owner, hire, colleague, made } = await office()
  const [karim, hr] = [await colleague('hr_view_absences'), await colleague('hr_view_absences', 'hr_execute_absences')]
  const employee_id = await hire({ member_id: karim.id })
  await made('holidays', { title: 'Feast', starts_at: '2026-03-04T08:00:00Z', ends_at: '2026-03-04T08:00:00Z' })
  const leave = (first: string, last: string, more: object = {}) => ({
    type: 'paid_vacation',
    vacation_type: 'casual',
    absent_starts_at: `2026-03-${first}`,
    absent_ends_at: `2026-03-${last}`,
    ...more,
  })
  const ask = (by: typeof karim, body: object) => by.post(`${at}/absences`, body)
  const { data: first } = (await ask(karim, leave('02', '07'))).body
  // Monday to Saturday is six dates. The holiday on Wednesday and the free Friday leave 4.
  expect(first).toMatchObject({ total_days: 4, total_previous_vacation_days: 0, is_approved: false })
  // In order: a Friday, which holds no working day; a range whose first day is already in the
  // earlier leave; an end before the start; and a vacation without its type.
  const refused = [
    await ask(karim, leave('06', '06')),
    await ask(karim, leave('07', '08')),
    await ask(karim, leave('10', '09')),
    await ask(karim, leave('10', '11', { vacation_type: null })),
  ]
  expect(refused.map(({ status }) => status)).toEqual([422, 422, 422, 422])
  const { data: second } = (await ask(karim, leave('10', '11'))).body
  expect(second).toMatchObject({ total_days: 2, total_previous_vacation_days: 4 })

  // After a leave is declined, another one can take its days. The declined leave can then no longer have them.
  await owner.post(`${at}/absences/${first.id}/approve`, { approved: false })
  // A declined leave no longer counts as taken, so the later one now has 0 days before it instead
  // of 4.
  expect((await owner.get(`${at}/absences/${second.id}`)).body.data.total_previous_vacation_days).toBe(0)
  const recorded = (await ask(hr, { ...leave('05', '05'), employee_id })).body.data
  // The 5th lies within the first leave and has been given to the one recorded by HR, so approving
  // the first after all would book that day twice.
  expect((await owner.post(`${at}/absences/${first.id}/approve`, { approved: true })).status).toBe(409)
  expect((await karim.put(`${at}/absences/${recorded.id}`, { reason: 'Other' })).status).toBe(403)
  await owner.post(`${at}/absences/${second.id}/approve`, { approved: true })
  expect((await karim.delete(`${at}/absences/${second.id}`)).status).toBe(403)
  expect((await karim.delete(`${at}/absences/${first.id}`)).status).toBe(200)
  const executed = await hr.put(`${at}/absences/${second.id}`, { apply_status: 'approved' })
  expect(executed.body.data.apply_status).toBe('approved')
})

test('reports of attendance show whom one leads, those of pay only oneself', async () => {
  const { owner, hire, colleague, check, made } = await office()
  const right = 'hr_view_reports'
  const [boss, karim, hr] = [
    await colleague(right),
    await colleague(right),
    await colleague(right, 'hr_view_others_reports'),
  ]
  const team = (member_ids: number[], parent_team_id?: number) =>
    owner.post('modules/team/teams', { name: 'Team', view: 'hr', member_ids, parent_team_id })
  // The inner call runs first and creates the boss's team, whose id makes it the parent of
  // Karim's. That relation lets the boss see Karim's attendance.
  await team([karim.id], (await team([boss.id])).body.data.id)
  await made('delay-slices', { name: 'Any', minutes_from: 1, minutes_to: 60, entries: [{ repeats: 1, amount: 1 }] })
  const ids: number[] = []
  for (const [name, member_id] of [
    ['Boss', boss.id],
    ['Karim', karim.id],
    ['Sara', undefined],
  ] as const) {
    const employee_id = await hire({ name, member_id, basic_salary_amount: 3000 })
    ids.push(employee_id)
    await check('in', employee_id, moment('Mon 09:10'))
    await check('out', employee_id, moment('Mon 17:30'))
    // 3000 less the penalty of 100 gives the 2900 that the reports add up below.
    await made('employee-salaries', {
      employee_id,
      month: '2026-03-15',
      basic_salary_amount: 3000,
      penalty_total_amount: 100,
    })
  }
  for (const { post } of [boss, karim]) await post('modules/common/activities/tracks', { status: 'missed' })

  const period = 'date_range[]=2026-03-01&date_range[]=2026-03-31'
  // %2B is an encoded plus sign. A bare plus in a query would be read as a space and spoil the
  // offset.
  const month = 'month[month]=2&month[year]=2026&date_range[]=Sun Mar 01 2026 00:00:00 GMT%2B0200'
  const read = async (by: typeof owner, report: string, query = period) => {
    const { status, body } = await by.get(`${at}/reports/${report}?${query}`)
    expect(status, JSON.stringify(body)).toBe(200)
    return body
  }
  // The first three figures concern attendance and activity, the last four pay. The boss gets 2
  // for himself and Karim in the former, but one person and 2900 in the latter. HR sees three
  // people and 3 * 2900 = 8700, yet two activity tracks, since just the boss and Karim recorded
  // one.
  const figuresFor = async (by: typeof owner) => [
    (await read(by, 'activity-tracks', '')).tracks.total,
    (await read(by, 'attendance-penalties')).penalties.length,
    (await read(by, 'employee-attendances', month)).attendances.length,
    (await read(by, 'employee-overtime', month)).total,
    Object.keys((await read(by, 'employees-performance')).totalFinalSalary).length,
    (await read(by, 'overview')).totalSalaries.total_final_salaries,
    (await read(by, 'salary-monthly-stats')).totals.total_final_salary,
  ]
  expect(await figuresFor(boss)).toEqual([2, 2, 2, 1, 1, 2900, 2900])
  expect(await figuresFor(karim)).toEqual([1, 1, 1, 1, 1, 2900, 2900])
  expect(await figuresFor(hr)).toEqual([2, 3, 3, 3, 3, 8700, 8700])

  const own = { totalFinalSalary: 2900, salaryPenalties: 100, totalAttendanceDelayMinutes: 10 }
  expect(await read(boss, 'employee-performance')).toMatchObject({ employee: { name: 'Boss' }, ...own })
  // Asking for Karim by id does not widen the boss's view of pay. The answer is an empty employee,
  // not an error.
  expect(await read(boss, 'employee-performance', `${period}&employee_id=${ids[1]}`)).toEqual({ employee: null })
  expect(await read(hr, 'employee-performance', `${period}&employee_id=${ids[2]}`)).toMatchObject({
    employee: { name: 'Sara' },
  })
  expect((await read(hr, 'salary-monthly-stats', `${period}&job_title=driver`)).records.total).toBe(0)
  expect((await (await colleague()).get(`${at}/reports/overview`)).status).toBe(403)
})

test('names are sorted as they are found, however their letters are typed', async () => {
  const { owner, hire } = await office()
  for (const name of ['Zaki', 'أحمد علي', 'إيمان', 'ابراهيم', 'احمد زكي', 'amr', 'مؤسسة']) await hire({ name })
  const period = 'date_range[]=2026-03-01&date_range[]=2026-03-31'
  const { employees } = (await owner.get(`${at}/reports/attendance-penalties?${period}`)).body
  // Latin names come first and regardless of case, so amr precedes Zaki. Forms of alef with and
  // without hamza sort as one letter. By plain character codes, the names beginning with a hamza
  // form would come before the others.
  expect(employees.map(({ name }: { name: string }) => name)).toEqual([
    'amr',
    'Zaki',
    'ابراهيم',
    'احمد زكي',
    'أحمد علي',
    'إيمان',
    'مؤسسة',
  ])
  // The search is typed without the hamza that the stored name carries, and must still find it.
  expect((await owner.get(`${at}/employees?search=موسسة`)).body.total).toBe(1)
})
