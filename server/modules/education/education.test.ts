/*
 * Tests the education module through its HTTP paths, as the owner, as members with chosen rights
 * and as students with a login. One function sets up a company with a course, a group and two
 * students, and hands out small builders for further records. A few tests go to the database
 * directly, to move a session to the present or to read a fee that the answers may hide. When a
 * test has finished, the books of its company are checked as well.
 */
import type { PermissionKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { momentOn, onClock } from '@contract/time-zones'
import { eq, sql } from 'drizzle-orm'
import { expect, onTestFinished, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { expectSoundBooks, trialBalance } from '../../testing/books'
import type { Caller } from '../../testing/company'
import { customerWithLogin } from '../../testing/portal'
import { company } from '../../testing/suite'
import { notifications } from '../common/tables'
import { attendances, sessions } from './tables'

const staff = 'modules/lms/members'
const portal = 'modules/lms/customers'
const general = 'modules/general-finances/payments'
const installments = 'modules/common/sales/scheduled-payments'

const statusesOf = (answers: { status: number }[]) => answers.map(({ status }) => status)

/** Forms send a time of day as a moment of today. */
const at = (hour: number, minutes = 0) =>
  momentOn(onClock(new Date(), 'Africa/Cairo').day, hour * 60 + minutes, 'Africa/Cairo').toISOString()

/** A course with a group. Nour is in it and has a login. Adam has a login too, but is not in the group. */
const centre = async () => {
  const here = await company()
  // Registered before anything is booked, so the books are also checked when a test fails halfway.
  onTestFinished(() => expectSoundBooks(here))
  const { owner } = here
  // For records that a test needs but does not examine: a refusal fails at once and shows the
  // path. Requests that should be refused go through the caller directly.
  const made = async (path: string, body: object, by: Caller = owner) => {
    const answer = await by.post(path, body)
    expect(answer, path).toMatchObject({ status: 200 })
    return answer.body.data
  }
  const item = { name: 'English', code: 'EN', price: 3000, is_service: true }
  const { id: course_item_id } = await made('modules/common/resources/items', item)
  // The long period keeps the group active on whatever day the tests run, which the dashboard
  // figures rely on.
  const period = { starts_at: '2026-01-01T08:00:00Z', ends_at: '2099-06-30T18:00:00Z' }
  const group = (values = {}): Promise<{ id: number }> =>
    made(`${staff}/groups`, { name: 'Evening', course_item_id, ...period, ...values })
  const [nour, adam] = [await customerWithLogin(here, 'Nour'), await customerWithLogin(here, 'Adam')]
  const evening = await group()
  // The ids go out as a list even for one student.
  const join = ({ id }: { id: number }, ...customer_id: number[]) =>
    owner.post(`${staff}/groups/${id}/students`, { customer_id })
  await join(evening, nour.id)
  // Without other values this is a Sunday, from 16:00 to 17:45 in Cairo. These 1.75 hours at the
  // default 150 an hour make the fee of 262.5 that several tests expect.
  const session = (values = {}, by: Caller = owner) =>
    made(
      `${staff}/sessions`,
      {
        name: 'Grammar',
        group_id: evening.id,
        date: '2026-05-03',
        starts_time_at: at(16),
        ends_time_at: at(17, 45),
        ...values,
      },
      by,
    )
  // The cost is sent as text here and as a number in a test below, and both must be understood.
  const lecturer = (values = {}): Promise<{ id: number }> =>
    made(`${staff}/lecturers`, { name: 'Karim', cost_type: 'hours', cost_amount: '150', ...values })
  // The company is handed out whole as well as spread, because the helpers for books and database
  // access take it as one argument.
  return { ...here, here, made, group, evening, join, session, lecturer, nour, adam }
}

// Two weeks with a slot on Sundays and one on Wednesdays make five sessions, and the clock changes
// between the second and the third.
test('a schedule keeps its hours when summer time begins, and makes all of its sessions or none', async () => {
  const { owner, evening, session, nour } = await centre()
  const slot = (day: number, more = {}) => ({ day, starts_time_at: at(16), ends_time_at: at(17, 45), ...more })
  const schedule = (body = {}) =>
    owner.post(`${staff}/sessions-groups`, {
      group_id: evening.id,
      student_count: 1,
      starts_at: '2026-04-19',
      ends_at: '2026-05-03',
      sessions: [slot(0), slot(3)],
      ...body,
    })
  expect((await schedule()).status).toBe(200)
  // Past sessions come latest first, so the reversed list is in the order of time.
  const found = async () => (await owner.get(`${staff}/sessions?per_page=100`)).body.data.reverse()
  const listed = await found()
  // 16:00 in Cairo is 14:00 UTC up to 22 April and 13:00 UTC from 26 April on. A fixed distance
  // from UTC would move the later lessons by an hour.
  expect(listed.map(({ starts_at }: { starts_at: string }) => starts_at)).toEqual([
    '2026-04-19T14:00:00.000Z',
    '2026-04-22T14:00:00.000Z',
    '2026-04-26T13:00:00.000Z',
    '2026-04-29T13:00:00.000Z',
    '2026-05-03T13:00:00.000Z',
  ])
  // The schedule gives no name, so the sessions bear the group's. Without a lecturer there is no
  // fee, and so no payment status either.
  expect(listed[4]).toMatchObject({
    name: 'Evening',
    day: 0,
    date: '2026-05-03',
    ends_time_at: '2026-05-03T14:45:00.000Z',
    payment_status: null,
    group: { visibility: 'public' },
  })

  // In order: no slots at all, a Monday in a range of Thursday and Friday, a Monday in a range of
  // one Sunday, a range of 36 years, a slot that ends when it starts beside a good one, and a
  // weekday outside 0 to 6.
  const refused: [object, number][] = [
    [{ sessions: [], ends_at: '9999-12-31' }, 422],
    [{ sessions: [slot(1)], starts_at: '9999-12-30', ends_at: '9999-12-31' }, 422],
    [{ sessions: [slot(1)], ends_at: '2026-04-19' }, 422],
    [{ ends_at: '2062-05-03' }, 422],
    [{ sessions: [slot(0), slot(3, { ends_time_at: at(16) })] }, 422],
    [{ sessions: [slot(7)] }, 422],
  ]
  // The body stands on both sides of the comparison so that a failure shows which case it was.
  for (const [body, status] of refused) expect([body, (await schedule(body)).status]).toEqual([body, status])
  // Still five: the good Sunday slot that came with the wrong one has not been saved alone.
  expect(await found()).toHaveLength(5)
  const onOneDay = `${staff}/sessions?date_range[]=2026-05-03&date_range[]=2026-05-03`
  // At 13:00 UTC on 3 May it is already 4 May in Auckland. The session is found because the days
  // of the range do not follow the caller's time zone.
  expect((await owner.get(onOneDay, { 'client-timezone': 'Pacific/Auckland' })).body.total).toBe(1)

  // A session that is moved to a day in winter keeps its hour.
  const { data } = (await owner.put(`${staff}/sessions/${listed[4].id}`, { date: '2026-01-04' })).body
  // The same 16:00 in Cairo, which was 13:00 UTC in May.
  expect(data.starts_at).toBe('2026-01-04T14:00:00.000Z')
  // Only the end is sent, so it has to be compared with the stored start at 16:00.
  expect((await owner.put(`${staff}/sessions/${data.id}`, { ends_time_at: at(15) })).body.errors).toHaveProperty(
    'ends_time_at',
  )

  // Of the schedule, 22, 26 and 29 April lie in this range.
  const calendar = await owner.get(`${staff}/sessions-calendar?date_range[]=2026-04-20&date_range[]=2026-04-30`)
  expect(calendar.body.map(({ group }: { group: object }) => group)).toEqual(Array(3).fill({ name: 'Evening' }))
  const seen = (await nour.get(`${portal}/groups/${evening.id}/sessions`)).body
  expect(seen.total).toBe(5)
  // The later date is made first, so the order below cannot come from the order of the ids.
  for (const date of ['2098-01-12', '2098-01-05']) await session({ date })
  const next = (await nour.get(`${portal}/groups/${evening.id}/sessions`)).body.data
  // Coming sessions stand first, the nearest at the top, and then the past ones, latest first. The
  // session of 3 May was moved to January, so 29 April leads the past.
  expect(next.slice(0, 3).map(({ date }: { date: string }) => date)).toEqual(['2098-01-05', '2098-01-12', '2026-04-29'])
  const ofStaff = (await owner.get(`${staff}/sessions`)).body.data
  // Staff and students get the same order.
  expect(ofStaff.map(({ id }: { id: number }) => id)).toEqual(next.map(({ id }: { id: number }) => id))
  for (const hidden of ['fee', 'student_count', 'student_attendances_count', 'payment_status'])
    expect(seen.data[0]).not.toHaveProperty(hidden)
})

// Adam has paid four parts of 1000 in cash. Lowering his debt to 1500 works only together with a
// list of parts that comes to 1500, so the two cannot drift apart.
test('a student who leaves early gets his money back in the same save that lowers what he owes', async () => {
  const { here, owner, made, join, evening, adam } = await centre()
  await owner.post('modules/common/resources/treasuries', { name: 'Box', currency: 'EGP' })
  await join(evening, adam.id)
  const path = `${staff}/student-payments`
  const part = { amount: 1000, status: 'completed', pay_at: '2026-01-04T10:00:00Z', method: 'cash' }
  const owing = { customer_id: adam.id, group_id: evening.id, type: 'installment', amount: 4000 }
  const { id } = await made(path, { ...owing, scheduled_payments: [part, part, part, part] })
  // The parts are split off so that the plan can be sent without them. An undefined list does not
  // appear in the JSON at all.
  const { scheduled_payments: paid, ...plan } = (await owner.get(`${path}/${id}`)).body.data
  const lower = (amount: number, scheduled_payments?: object[]) =>
    owner.put(`${path}/${id}`, { ...plan, amount, scheduled_payments })
  // The amount alone is refused, since 4000 has been paid.
  expect((await lower(1500)).status).toBe(422)
  // One part stays, one is halved and two are left out, which gives back 500 and 2000.
  expect((await lower(1500, [paid[0], { ...paid[1], amount: 500 }])).status).toBe(200)
  // The box held 4000 before, and both sides of the books have fallen by 2500.
  expect(await trialBalance(here)).toEqual({ Box: 1500, sales: -1500 })
})

// Follows the money from a student's debt to the lecturer's pay. The balances build on each other,
// so a new booking in the middle changes the figures after it.
test('students owe, pay in cash and in installments, and a lecturer is paid once, to the cent', async () => {
  const { here, owner, made, join, evening, session, lecturer, nour, adam } = await centre()
  await owner.post('modules/common/resources/treasuries', { name: 'Box', currency: 'EGP' })
  await join(evening, adam.id)
  const path = `${staff}/student-payments`
  const part = (amount: number, status = 'pending') => ({ amount, status, pay_at: '2099-01-05', method: 'cash' })
  const owing = { customer_id: nour.id, group_id: evening.id, type: 'installment', amount: 3000 }
  // Two parts of 1000 do not cover 3000. The balance below shows that the refused plan has booked
  // nothing, not even its completed part.
  const short = await owner.post(path, { ...owing, scheduled_payments: [part(1000), part(1000, 'completed')] })
  expect(short.body.errors.scheduled_payments).toEqual(['The installments come to 2000, but the student owes 3000'])
  // The form claims that the plan is completed, but its parts are pending. The plan is read back
  // as pending further down.
  const { id } = await made(path, {
    ...owing,
    status: 'completed',
    scheduled_payments: [1, 2, 3].map(() => part(1000)),
  })
  // The debt is booked when the plan is made, before any money comes.
  expect(await trialBalance(here)).toEqual({ Nour: 3000, sales: -3000 })
  expect(statusesOf(await Promise.all([owner.post(path, owing), owner.post(path, owing)]))).toEqual([422, 422])

  const plan = (await owner.get(`${path}/${id}`)).body.data
  expect(plan).toMatchObject({ status: 'pending', customer: { name: 'Nour', company_name: 'Nour' } })
  const [first, ...others] = plan.scheduled_payments
  // Completing one part moves 1000 from what Nour owes into the box.
  const scheduled_payments = [{ ...first, status: 'completed' }, ...others]
  expect((await owner.put(`${path}/${id}`, { ...plan, scheduled_payments })).status).toBe(200)

  // A cash payment is sent without parts and gets a single completed one for the whole amount.
  const cash = await made(path, { ...owing, customer_id: adam.id, type: 'cash', amount: 1200, status: 'completed' })
  expect(cash).toMatchObject({ status: 'completed', scheduled_payments: [{ amount: 1200, status: 'completed' }] })
  const taught = await session({ lecturer_id: (await lecturer()).id })
  expect(taught).toMatchObject({ fee: 262.5, payment_status: 'unpaid' })
  // The box holds 1000 from Nour and 1200 from Adam. The lecturer's fee of 262.5 is not in the
  // books until it is paid.
  expect(await trialBalance(here)).toEqual({ Nour: 2000, Box: 2200, sales: -4200 })

  // For a list of sessions the amount stays 0 and the server works out what is still open.
  const pay = (payable_id: number | number[], amount = 0) =>
    owner.post(general, { type: 'lms_sessions', payable_id, amount, multi_payment: Array.isArray(payable_id) })
  expect((await pay(taught.id, 100)).status).toBe(200)
  const status = async () => (await owner.get(`${staff}/sessions/${taught.id}`)).body.data.payment_status
  expect(await status()).toBe('partially_paid')
  // A session without a lecturer and one that is paid in full go into the list below, where they
  // must add nothing to the sum.
  const alone = await session({ name: 'Self-study' })
  const settled = await session({ lecturer_id: (await lecturer({ cost_type: 'sessions', cost_amount: 10 })).id })
  await pay(settled.id, 10)
  const all = [settled.id, alone.id, taught.id]
  // Both requests want to pay the same three sessions at the same time. One pays the 162.5 left of
  // 262.5 after the first 100, and the other finds nothing open. Either may win, hence the
  // sorting.
  const both = await Promise.all([pay(all), pay(all)])
  expect(statusesOf(both).sort()).toEqual([200, 422])
  expect(both.find(answer => answer.status === 200)!.body.data).toMatchObject({
    amount: 162.5,
    payable: { name: 'Grammar', lecturer: { name: 'Karim' } },
  })
  expect(await status()).toBe('paid')
  // The lecturers have received 262.5 and 10, which the box has lost: 2200 less 272.5 is 1927.5.
  expect(await trialBalance(here)).toEqual({ Nour: 2000, Box: 1927.5, general: 272.5, sales: -4200 })

  // A session for which something has been paid keeps its lecturer and its hours, and cannot be deleted.
  const other = await lecturer({ name: 'Mona' })
  const change = (body: object) => owner.put(`${staff}/sessions/${taught.id}`, body)
  expect((await change({ lecturer_id: other.id })).body.errors).toHaveProperty('lecturer_id')
  // Taking the lecturer away is refused like replacing him, as money has already gone to him.
  expect((await change({ lecturer_id: null })).status).toBe(422)
  expect((await change({ ends_time_at: at(17) })).status).toBe(422)
  expect((await owner.delete(`${staff}/sessions/${taught.id}`)).status).toBe(409)
  // The group cannot go either while it has such a session.
  expect((await owner.delete(`${staff}/groups/${evening.id}`)).status).toBe(409)

  const figures = (await owner.get(`${staff}/reports/dashboard`)).body
  // The total is what students were charged, 3000 and 1200, whether paid or not. The split shows
  // what has come in: all of the cash and one of three installments.
  expect(figures).toMatchObject({
    activeGroups: 1,
    activeStudents: 2,
    studentTotalPayments: 4200,
    studentCashPayments: { completed: { amount: 1200 }, pending: { amount: 0 } },
    studentCompletedInstallmentPayments: { completed: { amount: 1000 }, pending: { amount: 2000 } },
    studentStages: [{ stage: 'pending', total: 2 }],
  })
  // The range lies before the group begins and before any payment, so both figures must be zero.
  const overview = (await owner.get(`${staff}/reports/dashboard?date_range[]=2020-01-01&date_range[]=2020-02-01`)).body
  expect([overview.activeGroups, overview.studentTotalPayments]).toEqual([0, 0])
  expect((await owner.get('modules/ga/reports/tax-details')).body.data.salesRecords).toEqual([
    { tax_value: 0, total_price: 4200, total_tax: 0 },
  ])

  // If the payment is set back to pending, the cash is canceled, unless it has been confirmed.
  const set = (status: string) => owner.put(`${path}/${cash.id}`, { status })
  expect((await set('pending')).body.data).toMatchObject({ status: 'pending', scheduled_payments: [] })
  // The cash has left the box again, so Adam owes his 1200 once more.
  expect((await trialBalance(here)).Adam).toBe(1200)
  // Completing it again makes a new part, whose id is needed to confirm it.
  const [paid] = (await set('completed')).body.data.scheduled_payments
  expect((await owner.put(`${installments}/${paid.id}`, { confirmed_at: new Date().toISOString() })).status).toBe(200)
  // After the confirmation neither setting back nor deleting is possible.
  expect([(await set('pending')).status, (await owner.delete(`${path}/${cash.id}`)).status]).toEqual([409, 409])
  // 999 is less than the 1000 that Nour has paid, and also differs from the sum of the parts.
  expect((await owner.put(`${path}/${id}`, { amount: 999 })).status).toBe(422)
  // Adam has paid in full, and an account with no balance is left out of the trial balance.
  expect((await trialBalance(here)).Adam).toBeUndefined()
})

// The first part is paid by check, and canceling the revenue that came from it stands for the
// bounce. The plan must then be accepted just as the form reads it.
test("a student's plan can be saved after the check for a part of it has bounced", async () => {
  const { owner, made, evening, nour } = await centre()
  const path = `${staff}/student-payments`
  const owing = { customer_id: nour.id, group_id: evening.id, type: 'installment', amount: 1000 }
  const paid = { amount: 400, status: 'completed', method: 'check', pay_at: '2026-01-04' }
  const open = { amount: 600, pay_at: '2099-01-04' }
  const { id } = await made(path, { ...owing, scheduled_payments: [paid, open] })
  // The check is the only money that has come in, so it is the first revenue in the list.
  const [check] = (await owner.get('modules/general-finances/revenues')).body.data
  expect((await owner.post(`modules/general-finances/revenues/cancel/${check.id}`, {})).status).toBe(200)
  const plan = (await owner.get(`${path}/${id}`)).body.data
  // The canceled check opens its part again instead of removing it, so the parts still come to
  // 1000.
  expect(plan.scheduled_payments).toMatchObject([{ amount: 400, status: 'pending' }, { amount: 600 }])
  expect((await owner.put(`${path}/${id}`, plan)).status).toBe(200)
})

// The answer to the first save plays the form that was left open. It still says that the
// installment is unpaid.
test('a form that was opened before money came does not take it back', async () => {
  const { owner, made, evening, nour } = await centre()
  const path = `${staff}/student-payments`
  const payment = await made(path, {
    customer_id: nour.id,
    group_id: evening.id,
    type: 'installment',
    amount: 500,
    scheduled_payments: [{ amount: 500, pay_at: '2099-01-05' }],
  })
  const [{ id }] = payment.scheduled_payments
  // The money comes in by another path, so the open form learns nothing of it.
  await owner.put(`${installments}/${id}`, { status: 'completed' })
  // Saving the old copy would set the installment back to pending. It is refused as stale, so that
  // the form can tell this apart from other conflicts.
  expect(await owner.put(`${path}/${payment.id}`, payment)).toMatchObject({ status: 409, body: { stale: true } })
  const current = (await owner.get(`${path}/${payment.id}`)).body.data
  expect(current.status).toBe('completed')
  // The same save passes with a fresh copy and keeps the payment completed.
  expect((await owner.put(`${path}/${payment.id}`, current)).body.data.status).toBe('completed')
})

test('only who may change a student payment or confirm money collects it, and what is paid and past the owner alone takes back', async () => {
  const { owner, made, member, evening, nour } = await centre()
  const path = `${staff}/student-payments`
  // Both parts are dated in the past. With the money received, this is what later bars the clerk
  // from taking it back.
  const part = { amount: 250, pay_at: '2026-01-05' }
  const { id, scheduled_payments } = await made(path, {
    customer_id: nour.id,
    group_id: evening.id,
    type: 'installment',
    amount: 500,
    scheduled_payments: [part, part],
  })
  // Makes a new member for each try, so that no right is left over from the one before.
  const may = async (...keys: PermissionKey[]) => {
    const clerk = await member({ apps: ['lms'], keys: ['lms_view_student_payments', ...keys] })
    return (await clerk.put(`${installments}/${scheduled_payments[0].id}`, { status: 'completed' })).status
  }
  // The right to change one's own payments does not help, because the owner made this one. The
  // answer is 404 and not 403.
  expect([await may(), await may('lms_modify_student_payments')]).toEqual([404, 404])
  // The tries run one after the other on the same installment, so the second one completes what is
  // completed already and is still accepted.
  expect([await may('common_sop_confirmation'), await may('lms_modify_student_payments_all')]).toEqual([200, 200])

  await owner.put(`${installments}/${scheduled_payments[1].id}`, { status: 'completed' })
  const clerk = await member({ apps: ['lms'], keys: ['lms_view_student_payments', 'lms_modify_student_payments_all'] })
  const inCash = { type: 'cash', status: 'pending' }
  // Turning the plan into unpaid cash would undo 500 that has been received, which the right to
  // change all payments does not cover.
  expect((await clerk.put(`${path}/${id}`, inCash)).status).toBe(403)
  // The refused change has left both the type and the status as they were.
  expect((await owner.get(`${path}/${id}`)).body.data).toMatchObject({ type: 'installment', status: 'completed' })
  // The owner may do it, and the parts disappear with the money.
  expect((await owner.put(`${path}/${id}`, inCash)).body.data).toMatchObject({
    status: 'pending',
    scheduled_payments: [],
  })
})

// The flag in the list depends on who asks: the same student is of others for the reader, but not
// for the manager, who may change all groups.
test('only who runs a group may take its students out', async () => {
  const { member, evening, nour } = await centre()
  const manager = await member({
    apps: ['lms'],
    keys: ['lms_view_groups', 'lms_modify_groups_all', 'lms_view_others_reports'],
  })
  const reader = await member({ apps: ['lms'], keys: ['lms_view_groups'] })
  const students = `${staff}/groups/${evening.id}/students`
  const listed = async (by: Caller) => (await by.get(students)).body.data
  expect(await listed(reader)).toMatchObject([{ id: nour.id, is_of_others: true }])
  expect(await listed(manager)).toMatchObject([{ id: nour.id, is_of_others: false }])
  expect((await manager.delete(`${students}/${nour.id}`)).status).toBe(200)
  expect(await listed(manager)).toEqual([])
})

// Uses two lecturers who are members too. Karim may change only his own sessions, while the clerk
// further down may change all, yet not in a way that raises his own pay.
test("a lecturer's new cost holds for coming sessions, and whoever teaches does not pay himself", async () => {
  const { here, owner, session, lecturer, member, evening } = await centre()
  const karim = await member({ apps: ['lms'], keys: ['lms_view_sessions', 'lms_modify_sessions'] })
  const { id } = await lecturer({ member_id: karim.id })
  // The sessions are made one after the other, so their ids rise in this order. The list of fees
  // below is sorted by id and relies on it.
  const [past, coming, advanced, foreign] = [
    await session({ lecturer_id: id, date: '2026-01-04' }),
    await session({ lecturer_id: id, date: '2099-01-04' }),
    await session({ lecturer_id: id, date: '2099-01-05' }),
    await session(),
  ]
  const pay = (by: Caller) => by.post(general, { type: 'lms_sessions', payable_id: advanced.id, amount: 1 })
  // The owner's payment of 1 is what sets this session apart from the other coming one.
  expect([(await pay(karim)).status, (await pay(owner)).status]).toEqual([403, 200])
  // The new cost is typed in Arabic digits and must be read as 200.
  await owner.put(`${staff}/lecturers/${id}`, { cost_amount: '٢٠٠' })
  const fees = async () =>
    (await asOwner(here, ({ db }) => db.select().from(sessions).orderBy(sessions.id))).map(({ fee }) => fee)
  // Only the coming session without a payment takes the new cost: 1.75 hours at 200 are 350. The
  // past one and the one with an advance keep 262.5, and the one without a lecturer stays at 0.
  expect(await fees()).toEqual([262.5, 350, 262.5, 0])
  await owner.put(`${staff}/sessions/${past.id}`, { name: 'Again' })
  // This session has not begun, but its fee is fixed by the advance.
  await owner.put(`${staff}/sessions/${advanced.id}`, { name: 'Again' })
  // A correction of a session that has begun does not renew its fee.
  expect(await fees()).toEqual([262.5, 350, 262.5, 0])
  // The owner made both sessions. Karim may change the one he teaches, but not the one without a
  // lecturer.
  const mine = await karim.put(`${staff}/sessions/${coming.id}`, { name: 'Mine' })
  expect([mine.status, (await karim.put(`${staff}/sessions/${foreign.id}`, { name: 'Mine' })).status]).toEqual([
    200, 403,
  ])
  // He may edit the session without being shown what it costs.
  expect(mine.body.data).not.toHaveProperty('fee')
  expect((await owner.post(`${staff}/lecturers`, { name: 'X', cost_amount: 'much' })).body.errors).toHaveProperty(
    'cost_amount',
  )

  // What he has earned is set by somebody else, and paid by somebody else, whatever rights he has.
  const clerk = await member({ apps: ['lms'], keys: ['lms_view_sessions', 'lms_modify_sessions_all'] })
  const taught = await lecturer({ name: 'Huda', member_id: clerk.id })
  const his = await session({ lecturer_id: taught.id, date: '2026-01-04' })
  const next = await session({ lecturer_id: taught.id, date: '2099-02-04' })
  const { group_id, student_count } = his
  // Twelve hours instead of 1.75, so any of these that passed would clearly raise his pay.
  const entered = { group_id, student_count, lecturer_id: taught.id, starts_time_at: at(8), ends_time_at: at(20) }
  const slots = [{ day: 0, starts_time_at: at(8), ends_time_at: at(20) }]
  const [path, many] = [`${staff}/sessions`, `${staff}/sessions-groups`]
  // In order: more hours for a past session of his own, himself as the lecturer of another's past
  // session, his coming session moved into the past, a new past session, a past schedule, and a
  // payment to himself.
  const refused = [
    await clerk.put(`${path}/${his.id}`, { starts_time_at: at(1) }),
    await clerk.put(`${path}/${past.id}`, { lecturer_id: taught.id }),
    await clerk.put(`${path}/${next.id}`, { date: '2026-01-05' }),
    await clerk.post(path, { ...entered, name: 'Extra', date: '2026-01-05' }),
    await clerk.post(many, { ...entered, starts_at: '2026-01-01', ends_at: '2026-01-31', sessions: slots }),
    await clerk.post(general, { type: 'lms_sessions', payable_id: his.id, amount: 1 }),
  ]
  expect(statusesOf(refused)).toEqual(refused.map(() => 403))
  // The counterparts that must stay possible: a link that changes no pay, the hours of a coming
  // session, the name of another's session, a schedule still to come, and a payment to another
  // lecturer.
  const open = [
    await clerk.put(`${path}/${his.id}`, { meeting_link: 'https://meet.example/1' }),
    await clerk.put(`${path}/${next.id}`, { starts_time_at: at(8) }),
    await clerk.put(`${path}/${past.id}`, { name: 'Again' }),
    await clerk.post(many, { ...entered, starts_at: '2099-01-01', ends_at: '2099-01-31', sessions: slots }),
    await clerk.post(general, { type: 'lms_sessions', payable_id: past.id, amount: 1 }),
  ]
  expect(statusesOf(open)).toEqual(open.map(() => 200))

  // Pickers show the names of records that his lists do not contain.
  const [named] = (await karim.get(`${staff}/lecturers?search=kar`)).body.data
  // The exact comparison matters: the cost must not slip into what a picker gets.
  expect(named).toEqual({ id, name: 'Karim', member_id: karim.id })
  // Names for a picker do not open the students of the group.
  expect((await karim.get(`${staff}/groups/${evening.id}/students`)).status).toBe(403)
})

// Leaves traces of the student in as many places as possible, then looks for them in the answers
// that staff can get. A second inquiry under his name shows that the search would find them.
test('an anonymous inquiry names nobody, not even to the owner', async () => {
  const { owner, nour, adam, member } = await centre()
  const path = `${portal}/inquiries`
  const letter = { title: 'Noise', description: 'The room is loud', type: 'complaint' }
  const { id, ...own } = (await nour.post(path, { ...letter, anonymous: true })).body.data
  // The student himself still sees his name on his letter.
  expect(own.customer.name).toBe('Nour')
  const named = (await nour.post(path, letter)).body.data
  // A letter that was sent with a name cannot become anonymous later.
  expect((await nour.put(`${path}/${named.id}`, { anonymous: true })).body.errors).toHaveProperty('anonymous')
  // The change and the comment are made to see whether they name him in the audits or the thread.
  await nour.put(`${path}/${id}`, { title: 'Loud' })
  await nour.post(`${path}/${id}/comments`, { body: 'Since Monday' })

  const clerk = await member({
    apps: ['lms'],
    keys: ['lms_view_inquiries', 'lms_modify_inquiries', 'lms_modify_inquiries_comments'],
  })
  const thread = `${staff}/inquiries/${id}/comments`
  expect((await clerk.post(thread, { body: 'We look into it' })).status).toBe(200)
  // Once staff have answered, the student can neither change nor delete his letter.
  expect(statusesOf([await nour.put(`${path}/${id}`, letter), await nour.delete(`${path}/${id}`)])).toEqual([409, 409])
  const closed = await clerk.put(`${staff}/inquiries/${id}/close`)
  expect(closed.body.data.closed_at).toBeTruthy()
  // A closed inquiry takes no more comments.
  expect((await nour.post(`${path}/${id}/comments`, { body: 'Thanks' })).status).toBe(409)

  const audits = (await owner.get('modules/common/core/audits?per_page=500')).body.data
  // Takes every entry on comments, of whatever inquiry, because the thread could give the student
  // away too.
  const about = audits.filter(
    (entry: Record<string, unknown>) =>
      (entry.auditable_type === modelClass.lmsInquiry && entry.auditable_id === id) ||
      entry.auditable_type === 'lms_inquiry_comments',
  )
  const answers = [
    (await owner.get(`${staff}/inquiries/${id}`)).body,
    (await owner.get(thread)).body,
    (await owner.get(`${staff}/inquiries`)).body.data.filter((row: { id: number }) => row.id === id),
    closed.body,
    about,
  ]
  // The letter was written, changed, commented on twice and closed, but just two entries are about
  // it.
  expect(about).toHaveLength(2)
  // As one text the answers can be searched at any depth, also in fields that nobody thought of.
  const said = JSON.stringify(answers)
  // Shows first that the thread is really in the text. Without this, empty answers would pass the
  // checks below.
  expect(said).toContain('Since Monday')
  for (const trace of ['Nour', `"customer_id":${nour.id}`, `"user_id":${nour.user_id}`])
    expect(said).not.toContain(trace)
  const ids = async (query: string) =>
    (await owner.get(`${staff}/inquiries?${query}`)).body.data.map((row: { id: number }) => row.id)
  // If the filter by Nour kept the anonymous letter and the filter by Adam dropped it, the author
  // would be known. So each query must give the same two letters in the same order.
  for (const query of [
    `customer_id=${nour.id}`,
    `customer_id=${adam.id}`,
    'sort_by=customer_id&sort_desc=asc',
    'search=Nour',
  ])
    expect(await ids(query)).toEqual([named.id, id])
  expect((await owner.get(`${staff}/inquiries/${named.id}`)).body.data.customer.user.name).toBe('Mona Adel')

  // The newest comment comes first, so the clerk's stands before the student's. The type still
  // tells that a student wrote the second, but not which one.
  const [comment, his] = (await owner.get(thread)).body.data
  expect([comment.author_type, his.author_type, his.author]).toEqual([
    modelClass.member,
    modelClass.customer,
    undefined,
  ])
  const remove = (who: Caller, which: { id: number }) => who.delete(`${thread}/${which.id}`)
  // The clerk cannot delete even his own comment, the student's is not found for the owner, and
  // the owner may delete the one from staff.
  expect(statusesOf([await remove(clerk, comment), await remove(owner, his), await remove(owner, comment)])).toEqual([
    403, 404, 200,
  ])
})

// Nour is in both groups and Adam in the private one alone, which separates the two rules: being
// in the group, and being the student for whom a private session is held.
test('a student finds what is his, and nothing of others', async () => {
  const { owner, made, group, join, evening, session, nour, adam } = await centre()
  const alone = await group({ name: 'Alone', visibility: 'private' })
  await join(alone, nour.id, adam.id)
  // The first session is in the public group, where the given student is dropped. The second is
  // for Nour and the third for Adam, both in the private group.
  const [shared, hers, his] = [
    await session({ student_id: adam.id }),
    await session({ group_id: alone.id, student_id: nour.id }),
    await session({ group_id: alone.id, student_id: adam.id }),
  ]
  expect(shared.student_id).toBeNull()
  // In a private group the student counts, so an unknown one is refused.
  const stranger = await owner.put(`${staff}/sessions/${shared.id}`, { group_id: alone.id, student_id: 999_999 })
  expect(stranger.body.errors).toHaveProperty('student_id')
  const material = (session_id: number, published = true) =>
    made(`${staff}/session-articles`, {
      session_id,
      title: 'Verbs',
      starts_at: '2026-05-01',
      published,
      content: '<p>go</p>',
    })
  // Two articles for the same session that differ only in being published.
  const [open, draft] = [await material(shared.id), await material(shared.id, false)]
  const survey = await made(`${staff}/surveys`, {
    group_id: evening.id,
    title: 'How was it?',
    questions: ['Room', ' '],
  })
  const inquiry = (await nour.post(`${portal}/inquiries`, { title: 'Key', description: 'Lost' })).body.data

  const paths = [
    `groups/${evening.id}`,
    `groups/${evening.id}/sessions`,
    `sessions/${shared.id}`,
    `sessions/${hers.id}`,
    `sessions/${shared.id}/articles`,
    `sessions/articles/${open.id}`,
    `inquiries/${inquiry.id}`,
    `inquiries/${inquiry.id}/comments`,
    `surveys/${survey.id}`,
  ]
  // What is not his answers 404 like something that does not exist. The path is part of the
  // comparison to name the one that fails.
  for (const path of paths)
    expect([path, ...statusesOf([await nour.get(`${portal}/${path}`), await adam.get(`${portal}/${path}`)])]).toEqual([
      path,
      200,
      404,
    ])
  expect((await nour.get(`${portal}/sessions/articles/${draft.id}`)).status).toBe(404)
  // Nour is in this private group, but the session is for Adam.
  expect((await nour.get(`${portal}/sessions/${his.id}`)).status).toBe(404)
  const rating = { answers: [{ question_id: survey.questions[0].id, value: 3.5 }] }
  // Writing is closed to Adam like reading. The staff paths are refused to students with 403.
  expect(
    statusesOf([await adam.put(`${portal}/surveys/${survey.id}`, rating), await nour.get(`${staff}/groups`)]),
  ).toEqual([404, 403])
  // The owner is no student: the pages open for him but hold nothing.
  for (const path of ['groups', 'inquiries', 'attendance', 'surveys'])
    expect([path, (await owner.get(`${portal}/${path}`)).body.data]).toEqual([path, []])
})

// Sessions are placed around the present moment. The later the start, the sooner a session counts
// as the running one, so each new one takes over from those before it.
test('a student checks in to the session that runs, once, and is free again when he has forgotten to leave', async () => {
  const { here, owner, session, evening, nour } = await centre()
  const path = `${portal}/attendance`
  expect((await nour.post(path)).status).toBe(409)
  // The form takes a date and hours, which would be awkward around midnight. So the session is
  // made normally and then moved in the database, by minutes from now.
  const run = async (from: number, to: number) => {
    const { id } = await session()
    const moment = (minutes: number) => new Date(Date.now() + minutes * 60_000)
    await asOwner(here, ({ db }) =>
      db
        .update(sessions)
        .set({ starts_at: moment(from), ends_at: moment(to) })
        .where(eq(sessions.id, id)),
    )
    return id as number
  }
  await run(-50, 30)
  // Both sessions run, and this one began last. The extra half minute keeps the delay at 20 whole
  // minutes although some seconds pass before the check-in.
  const first = await run(-20.5, 30)
  const current = async () => (await nour.get(path)).body.data[0]
  const { data } = (await nour.post(path)).body
  expect(data).toMatchObject({ session_id: first, checkout_at: null })
  expect(await current()).toMatchObject({ id: data.id })
  // The session still runs, but a second check-in to it is refused.
  expect((await nour.post(path)).status).toBe(409)
  expect((await nour.put(path)).body.data.checkout_at).toBeTruthy()
  // The latest attendance is closed now, so there is nothing to check out from.
  expect((await nour.put(path)).status).toBe(409)

  const report = `${staff}/reports/students-attendance`
  // The session ends 30 minutes after it was set up. Some seconds have passed by the checkout,
  // which leaves 29 whole minutes.
  expect((await owner.get(`${report}?group_id=${evening.id}&customer_id=${nour.id}`)).body).toMatchObject({
    total: 1,
    data: [
      {
        customer: { user: { name: 'Mona Adel' }, company_name: 'Nour' },
        session: { name: 'Grammar' },
        checkin_delay_minutes: 20,
        checkout_early_minutes: 29,
        checkout_delay_minutes: 0,
      },
    ],
  })

  // From here on a check-in or checkout without a position is refused.
  await owner.post('modules/settings', { group: 'lms', key: 'location_strict', value: true })
  const second = await run(-10, 30)
  expect((await nour.post(path)).status).toBe(422)
  const place = { checkin_geo_latitude: 30.04, checkin_geo_longitude: 31.23 }
  expect((await nour.post(path, place)).body.data.session_id).toBe(second)
  await run(-5, 30)
  // The student has not left the second session, but a newer one runs. His open attendance drops
  // out of the list, and the closed first one is on top again.
  expect((await current()).session_id).toBe(first)
  // The day on which summer time ends has 25 hours.
  await asOwner(here, ({ db }) => db.update(attendances).set({ checkin_at: sql`checkin_at - interval '25 hours'` }))
  // The position is sent, so the refusal comes from the day: no attendance has begun since
  // midnight.
  expect((await nour.put(path, place)).status).toBe(409)
  const [open] = (await owner.get(report)).body.data
  // Staff still see the attendance that was not closed, with a duration of 0 instead of one that
  // keeps growing.
  expect([open.checkout_at, open.in_seconds]).toEqual([null, 0])
})

// The survey starts out closed, is opened, rated and then edited twice. The edits show how a
// question is recognized: by its id, or without one by its label in the same place.
test('ratings survive the editing of a survey, whose students are told once it is open', async () => {
  const { here, owner, made, evening, nour, member } = await centre()
  const told = async () => (await asOwner(here, ({ db }) => db.select().from(notifications))).length
  // A closing time of this very moment means that the survey is closed as soon as it exists.
  const closed = { close_at: new Date().toISOString(), group_id: evening.id, title: 'Your teacher' }
  const { id, questions } = await made(`${staff}/surveys`, { ...closed, questions: ['Clear?', 'Kind?', 'On time?'] })
  // Questions are given by their place in the first list. A place that does not exist gives no id,
  // which the last wrong rating uses.
  const rate = (answers: [question: number, value: number][]) =>
    nour.put(`${portal}/surveys/${id}`, {
      answers: answers.map(([index, value]) => ({ question_id: questions[index]?.id, value })),
    })
  // While it is closed, nobody is told and no rating is taken.
  expect([await told(), (await rate([[0, 4]])).status]).toEqual([0, 409])
  await owner.put(`${staff}/surveys/${id}`, { close_at: null })
  await owner.put(`${staff}/surveys/${id}`, { title: 'Your instructor' })
  // Opening it tells Nour, the one student of the group, and the change of the title does not tell
  // again.
  expect(await told()).toBe(1)

  await rate([[0, 4]])
  // The second rating replaces the 4, so the averages below are 3.5 and not 3.75.
  const { data } = (await rate([[0, 3.5], [2, 10]])).body // prettier-ignore
  expect(data).toMatchObject({ is_active: 'Yes', answers: [{ value: 3.5 }, { value: 10 }] })
  // 0 lies below the scale and 10.5 above it, and 3.3 is not a half step like 3.5.
  for (const wrong of [0, 10.5, 3.3]) expect((await rate([[0, wrong]])).status).toBe(422)
  expect((await rate([[7, 5]])).status).toBe(422)

  // A new question goes first, one comes back as it was, one gets a new label under its old id,
  // and the second of the old ones is left out.
  const edited = [{ label: 'Punctual?' }, questions[0], { id: questions[2].id, label: 'Helpful?' }]
  await owner.put(`${staff}/surveys/${id}`, { questions: edited })
  const clerk = await member({ apps: ['lms'], keys: ['lms_view_student_surveys'] })
  const rated = (await clerk.get(`${staff}/surveys-questions`)).body.data
  // The ratings have followed the ids to new places and labels. A question that nobody has rated
  // shows 0.
  expect(rated.map((row: Record<string, unknown>) => [row.label, row.answers_avg_value])).toEqual([
    ['Punctual?', 0],
    ['Clear?', 3.5],
    ['Helpful?', 10],
  ])
  const ratings = (await clerk.get(`${staff}/surveys-questions/${rated[1].id}/answers`)).body.data
  expect(ratings).toMatchObject([{ value: 3.5, customer: { user: { name: 'Mona Adel' } } }])

  // Without ids, a question in the place of another one is a new one.
  const { data: reduced } = (await owner.put(`${staff}/surveys/${id}`, { questions: ['Clear?', 'Fair?'] })).body
  // The first label is unchanged in its place and keeps its 3.5, while the second is new and
  // starts at 0.
  expect(reduced.questions).toMatchObject([{ answers_avg_value: 3.5 }, { label: 'Fair?', answers_avg_value: 0 }])
})

// The owner made both groups, so Karim sees one solely because he teaches a session in it.
test('reports hold the groups that a member has made or teaches in, unless he may read those of others', async () => {
  const { owner, group, join, lecturer, session, member, adam } = await centre()
  const keys: PermissionKey[] = ['lms_view_reports', 'crm_view_reports']
  const karim = await member({ apps: ['lms'], keys })
  const all = await member({ apps: ['lms'], keys: [...keys, 'lms_view_others_reports'] })
  const morning = await group({ name: 'Morning' })
  await join(morning, adam.id)
  const { id } = await lecturer({ member_id: karim.id })
  await session({ group_id: morning.id, lecturer_id: id, date: '2026-01-04' })
  await session({ lecturer_id: (await lecturer({ name: 'Mona' })).id, date: '2026-01-04' })

  // The morning group is the one he teaches, and the evening group comes on top for the member who
  // may see those of others.
  const [his, everybodys] = [await karim.get(`${staff}/reports/dashboard`), await all.get(`${staff}/reports/dashboard`)]
  expect([his.body.activeGroups, everybodys.body.activeGroups]).toEqual([1, 2])
  // For the owner the filter by member must give exactly what that member sees himself.
  expect((await owner.get(`${staff}/reports/dashboard?member_id=${karim.id}`)).body).toEqual(his.body)
  const names = async (who: Caller) =>
    (await who.get(`${staff}/reports/students`)).body.data.map((row: { company_name: string }) => row.company_name)
  // Nour is in the evening group alone and so is missing from Karim's report.
  expect([await names(karim), (await names(all)).sort()]).toEqual([['Adam'], ['Adam', 'Nour']])
  const statistics = async (who: Caller) => (await who.get(`${staff}/reports/lecturer-statistics`)).body
  expect(await statistics(karim)).toMatchObject({
    lecturers: { total: 1 },
    statistics: { [id]: [{ group_name: 'Morning', sessions_total: 1, total_hours: 1.75, paid_hours: 0 }] },
    totals: { sessions_total: 1, total_payment_amount: 262.5 },
  })
  // The two sessions of 262.5 each, one by each lecturer.
  expect((await statistics(all)).totals.total_payment_amount).toBe(525)
})

test('a session that has begun keeps the fee of its day, and forms are told which sessions are at the same time', async () => {
  const { here, owner, made, evening, session, lecturer } = await centre()
  const karim = await lecturer({ cost_type: 'sessions', cost_amount: '100' })
  const hall = await made(`${staff}/session-rooms`, { name: 'Hall' })
  const past = await session({ lecturer_id: karim.id, room_id: hall.id })
  await owner.put(`${staff}/lecturers/${karim.id}`, { cost_amount: '180' })
  // Saves through the API, but reads the fee from the table.
  const feeOf = async ({ id }: { id: number }, values: object) => {
    expect((await owner.put(`${staff}/sessions/${id}`, values)).status).toBe(200)
    return asOwner(here, async ({ db }) => (await db.select().from(sessions).where(eq(sessions.id, id)))[0].fee)
  }
  // The cost is 180 by now, but a new name does not touch the 100 of that day.
  expect(await feeOf(past, { name: 'Grammar 1' })).toBe(100)
  // Another lecturer does change it, to his own cost.
  expect(await feeOf(past, { lecturer_id: (await lecturer({ cost_type: 'sessions', cost_amount: '90' })).id })).toBe(90)
  // Karim has to be the lecturer again, since the clashes below look for him.
  await feeOf(past, { lecturer_id: karim.id })

  const clashes = async (body: object) =>
    (await owner.post(`${staff}/sessions-clashes`, { date: '2026-05-03', ...body })).body.data.map(
      ({ name }: any) => name,
    )
  const times = { starts_time_at: at(17), ends_time_at: at(18) }
  // The session runs from 16:00 to 17:45. In order: lecturer and room are both taken, the session
  // does not clash with itself, one that starts at 17:45 just follows it, a form without times
  // gets no warning, and a schedule meets it on Sunday, 3 May.
  expect([
    await clashes({ ...times, lecturer_id: karim.id, room_id: hall.id }),
    await clashes({ ...times, lecturer_id: karim.id, id: past.id }),
    await clashes({ starts_time_at: at(17, 45), ends_time_at: at(18), room_id: hall.id }),
    await clashes({ lecturer_id: karim.id }),
    await clashes({
      group_id: evening.id,
      starts_at: '2026-05-01',
      ends_at: '2026-05-08',
      sessions: [{ ...times, day: 0 }],
      room_id: hall.id,
    }),
  ]).toEqual([['Karim', 'Hall'], [], [], [], ['Hall']])
})
