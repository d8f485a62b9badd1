import { onClock } from '@contract/time-zones'
import { expect, test } from 'vitest'
import { choose, fromMenu, load, openPage, owner, prepare } from './browser'

const at = 'modules/human-resources'
/** Where the company is. Its day can be another one than that of the machine. */
const timeZone = 'Africa/Cairo'

test('somebody comes late, which HR sees and his salary bears, and takes leave', async () => {
  const person = { first_name: 'Ramy', last_name: 'Lotfy', email: 'ramy@demo.example', password: 'Ramy-pass-1' }
  const { data: user } = await prepare('modules/common/resources/users', { ...person, gender: 'male' })
  const rights = { apps: ['human-resources'], permissions: { 'human-resources': ['hr_view_absences'] } }
  const { data: member } = await prepare('modules/team/members', { user_id: user.id, skip_invite: true, ...rights })
  const { data: teams } = await prepare('modules/team/teams')
  const top = teams.find(({ view }: { view: string }) => view === 'hr')
  await prepare('modules/team/teams', { name: 'Clerks', parent_team_id: top.id, member_ids: [member.id] })
  // The shift began half an hour ago, whenever this test runs. Today is not one of his days off.
  const start = new Date(Date.now() - 30 * 60_000)
  const { data: shift } = await prepare(`${at}/attendance-shifts`, {
    name: 'Today',
    start,
    end: new Date(start.getTime() + 8 * 3_600_000),
  })
  const weekend_days = [String((new Date().getUTCDay() + 3) % 7)]
  const { data: department } = await prepare(`${at}/departments`, { name: 'Archive', weekend_days })
  await prepare(`${at}/employees/settings`, {
    name: 'Ramy Lotfy',
    member_id: member.id,
    department_id: department.id,
    basic_salary_amount: 9000,
    attendance_shifts_ids: [shift.id],
  })

  // Nobody is late on a public holiday.
  const { data: holidays } = await prepare(`${at}/holidays`)
  const past = { starts_at: '2020-01-01T12:00:00Z', ends_at: '2020-01-01T13:00:00Z' }
  for (const { id, ends_at } of holidays)
    if (Math.abs(Date.parse(ends_at) - start.getTime()) < 48 * 3_600_000)
      await prepare(`${at}/holidays/${id}`, past, undefined, 'PUT')

  const ramy = await openPage({ as: person, timeZone })
  await load(ramy, '/hr/attendance')
  await ramy.getByText('Today', { exact: true }).waitFor()
  await ramy.getByRole('button', { name: 'Check-In' }).click()
  await ramy.getByText(/^0:3\d H$/).waitFor()
  await ramy.getByRole('button', { name: 'Check Out' }).click()
  await ramy.getByText('Are you ready to start your day?').waitFor()

  const hr = await openPage({ as: { ...owner(), email: 'huda@demo.example' }, timeZone })
  const dialog = hr.getByRole('dialog')
  await load(hr, '/hr/reports/employee-attendance')
  await hr
    .getByRole('row', { name: /Ramy Lotfy/ })
    .getByRole('img', { name: /\[Checked Out Early\].*Today/ })
    .waitFor()
  await load(hr, '/hr/salaries')
  await hr.getByRole('button', { name: 'Add New' }).click()
  await choose(hr, dialog.getByLabel('Employee'), 'Ramy')
  // Soon after midnight, the shift still belongs to the day before, and so perhaps to the month before.
  await dialog.getByLabel('Month').fill(onClock(start, timeZone).day.slice(0, 7).replace('-', '/'))
  // A quarter of a day's pay for the first lateness of this length.
  await expect.poll(() => dialog.getByLabel('Delay Penalty').inputValue()).toBe('75')

  await load(ramy, '/hr/absences')
  await ramy.getByRole('button', { name: 'Add New' }).click()
  const absence = ramy.getByRole('dialog')
  const day = async (field: string, date: string) => {
    await absence.getByLabel(field).click()
    if (field === 'First Day') await ramy.getByRole('button', { name: 'Next month' }).click()
    await ramy.locator('.dp--menu').getByText(date, { exact: true }).click()
  }
  await day('First Day', '14')
  await day('Last Day', '17')
  await absence.getByRole('button', { name: 'Add' }).click()
  const row = /Ramy Lotfy/
  await ramy.getByRole('row', { name: /Ramy Lotfy.*Annual.*Not Approved/ }).waitFor()
  const [total, remaining] = await Promise.all(
    [2, 3].map(async place => Number(await ramy.getByRole('row', { name: row }).locator('td').nth(place).innerText())),
  )
  expect(total).toBeGreaterThan(2)
  expect(remaining).toBe(21 - total)

  const omar = await openPage({ as: owner() })
  await load(omar, '/hr/absences')
  await fromMenu(omar, row, 'Edit')
  await omar.getByRole('dialog').getByText('Approval', { exact: true }).click()
  await omar.getByRole('button', { name: 'Approve' }).click()
  await omar.getByRole('row', { name: /Ramy Lotfy.*Execution Pending/ }).waitFor()
  await load(hr, '/hr/absences')
  await fromMenu(hr, row, 'Edit')
  await expect.poll(() => dialog.getByLabel('Remaining Leave Days').inputValue()).toBe(String(remaining))
  await dialog.getByText('Approval', { exact: true }).click()
  await choose(hr, dialog.getByRole('combobox', { name: 'Execution Status' }), 'Execution Approved', { typed: false })
  await dialog.getByRole('button', { name: 'Update' }).click()
  await hr.getByRole('row', { name: /Ramy Lotfy.*Execution Approved/ }).waitFor()
})
