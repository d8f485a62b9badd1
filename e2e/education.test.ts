/*
 * Drives study groups and their sessions through a real browser, first from the side of staff,
 * then from that of a student. The first test goes through the forms alone, and later steps pick
 * by name what earlier ones saved, so their order matters. The second creates a running session
 * with an article through `prepare`, lets the student act, and then opens another page as a
 * different user to check what arrived. Both build on records that must exist beforehand, such as
 * the course 'Business English'.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { momentOn, onClock } from '../contract/time-zones'
import { choose, fromMenu, load, openPage, owner, prepare } from './browser'

const staff = 'modules/lms/members'
/**
 * The pattern allows signs before the name but nothing after it: 'Add' finds '+ Add', not 'Add
 * New'. `last()` takes the latest match in the document, and `name` goes into the pattern
 * unescaped.
 */
const press = (within: Pick<Page, 'getByRole'>, name: string) =>
  within
    .getByRole('button', { name: new RegExp(`^\\W*${name}$`) })
    .last()
    .click()

const picker = (within: Pick<Page, 'getByRole'>, name: string) => within.getByRole('combobox', { name })

/** Picks a time some hours from now. The picker must stay on the same day and on the same side of noon. */
const pickTime = async (page: Page, field: Locator, hours: [morning: number, afternoon: number]) => {
  const isLate = new Date().getHours() >= 12
  await field.click()
  const step = page
    .locator('.dp--menu')
    .last()
    .getByRole('button', { name: isLate ? 'hours -1' : 'hours +1' })
  for (let hour = 0; hour < hours[isLate ? 1 : 0]; hour++) await step.click()
  await page.keyboard.press('Escape')
}

test('staff fill a group, make its sessions, take the money of its students and pay its lecturer', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/lms/members/groups')
  await press(page, 'Add New')
  const group = page.getByRole('dialog')
  await group.getByLabel('Name').fill('Saturday English')
  await choose(page, picker(group, 'Course'), 'Business English')
  await press(group, 'Add')
  // `getByRole('dialog')` matches whatever dialog is on the page, so this one must be gone before
  // the next is opened.
  await group.waitFor({ state: 'hidden' })
  await fromMenu(page, /Saturday English/, 'Students')
  const students = page.getByRole('dialog')
  for (const name of ['Marina Samir', 'Hossam Zaki']) await choose(page, picker(students, 'Add Student'), name)
  await press(students, 'Add')
  await students.getByRole('row', { name: /Hossam Zaki/ }).waitFor()
  await students.getByRole('row', { name: /Marina Samir/ }).waitFor()

  await load(page, '/lms/members/sessions')
  await press(page, 'Create Session Schedule')
  const schedule = page.getByRole('dialog')
  await choose(page, picker(schedule, 'Study Group'), 'Saturday English')
  await choose(page, picker(schedule, 'Instructor'), 'Karim')
  // 'Ends At' occurs twice: within the table row it is a time, while the first one in the whole
  // dialog is the end of the schedule.
  const row = schedule.locator('tbody')
  await choose(page, picker(row, 'Day'), 'Saturday', { typed: false })
  // If both fields begin at the present hour, 9 o'clock gives 10 to 11 and 15 o'clock gives 13 to
  // 14, so the end stays one hour after the start.
  await pickTime(page, row.getByLabel('Starts At'), [1, 2])
  await pickTime(page, row.getByLabel('Ends At'), [2, 1])
  // The group ends today, so its schedule is extended to next month.
  await schedule.getByLabel('Ends At').first().click()
  await page
    .locator('.dp--menu')
    .getByRole('button', { name: /next month/i })
    .click()
  // A month has its 15th just once in the grid, unlike days near the edges, which neighbouring
  // months can repeat. Even from the 31st it leaves 15 days, enough for two Saturdays.
  await page.locator('.dp--menu').getByText('15', { exact: true }).first().click()
  await press(schedule, 'Create')
  await schedule.waitFor({ state: 'hidden' })
  const session = page.getByRole('row', { name: /Saturday English/ }).first()
  await session.getByRole('button', { name: 'Unpaid' }).click()
  const payment = page.getByRole('dialog')
  await payment.getByLabel('Paid Amount').fill('200')
  await press(payment, 'Pay')
  await payment.waitFor({ state: 'hidden' })
  // The pattern heeds case, so a row that still says 'Unpaid' does not match 'Paid'.
  await page
    .getByRole('row', { name: /Saturday English.*Paid/ })
    .first()
    .waitFor()

  await load(page, '/lms/members/students/payments')
  // Books 900 for a student. 'Cash' leaves the type as the form sets it and completes the whole
  // sum; another type is split into 300 completed and 600 pending, which add up to 900.
  const owe = async (student: string, type: string) => {
    await press(page, 'Add New')
    const form = page.getByRole('dialog').first()
    await choose(page, picker(form, 'Student'), student)
    await choose(page, picker(form, 'Study Group'), 'Saturday English')
    await form.getByLabel('Amount').fill('900')
    if (type === 'Cash') await choose(page, picker(form, 'Status'), 'Completed', { typed: false })
    else {
      await choose(page, picker(form, 'Type'), type, { typed: false })
      for (const [amount, status] of [
        ['300', 'Completed'],
        ['600', 'Pending'],
      ]) {
        await form.locator('.payment-tiles .add').click()
        // The part opens over the payment form, so `last()` finds the part while `first()` keeps
        // pointing at the form.
        const part = page.getByRole('dialog').last()
        await part.getByLabel('Amount').fill(amount)
        await choose(page, picker(part, 'Status'), status, { typed: false })
        await press(part, 'Create')
      }
    }
    await press(form, 'Add')
    await form.waitFor({ state: 'hidden' })
  }
  await owe('Marina Samir', 'Cash')
  await page.getByRole('row', { name: /Marina Samir.*Saturday English.*Completed/ }).waitFor()
  await owe('Hossam Zaki', 'Installment')
  await page.getByRole('row', { name: /Hossam Zaki.*Saturday English.*Installments/ }).waitFor()
})

test('a student checks in and out, reads, complains without a name and rates from his bell', async () => {
  const { day, minutes } = onClock(new Date(), 'Africa/Cairo')
  const at = (moment: number) => momentOn(day, moment, 'Africa/Cairo').toISOString()
  const [group] = (await prepare(`${staff}/groups?search=Business`)).data
  // Runs from 20 minutes ago to an hour ahead, kept within the Cairo day: at minute 10 it starts
  // at 0, not -10, and at minute 1410 it ends at 1439, not 1470.
  const running = await prepare(`${staff}/sessions`, {
    name: 'Open evening',
    group_id: group.id,
    date: day,
    starts_time_at: at(Math.max(0, minutes - 20)),
    ends_time_at: at(Math.min(1439, minutes + 60)),
  })
  await prepare(`${staff}/session-articles`, {
    session_id: running.data.id,
    title: 'Small talk',
    starts_at: new Date(),
    published: true,
    content: '<p>Lovely weather today.</p>',
  })

  const portal = await openPage({ as: { ...owner(), email: 'portal@demo.example' }, width: 390 })
  await load(portal, '/lms/customers/attendance')
  await press(portal, 'Check In')
  await press(portal, 'Check Out')
  await portal.getByRole('button', { name: 'Check In' }).waitFor()

  await load(portal, `/lms/customers/sessions/${running.data.id}`)
  await portal.getByText('Small talk').click()
  await portal.getByText('Lovely weather today.').waitFor()

  await load(portal, '/lms/customers/inquiries')
  await press(portal, 'Add New')
  const form = portal.getByRole('dialog')
  await form.getByLabel('Subject').fill('Loud neighbors')
  await form.getByLabel('Description').fill('We hear every word of the next room.')
  await form.getByRole('switch').click()
  await press(form, 'Add')
  await form.waitFor({ state: 'hidden' })

  await portal.getByRole('button', { name: /^Notifications/ }).click()
  await portal.getByText('Please rate: Halfway through Business English').click()
  const survey = portal.getByRole('dialog')
  const pace = survey.getByRole('slider', { name: 'The pace' })
  await pace.focus()
  // Fifteen steps of a half make 7.5, the figure that the row of this question must show to staff.
  for (let half = 0; half < 15; half++) await portal.keyboard.press('ArrowUp')
  await press(survey, 'Submit')
  await survey.waitFor({ state: 'hidden' })

  const page = await openPage({ as: { ...owner(), email: 'huda@demo.example' } })
  await load(page, '/lms/members/surveys/questions')
  await page.getByRole('row', { name: /The pace 7.5/ }).waitFor()
  await load(page, '/lms/members/students/inquiries')
  await page.getByRole('row', { name: /Loud neighbors Anonymous/ }).click()
  const inquiry = page.getByRole('dialog')
  await inquiry.getByLabel('New Comment').click()
  await inquiry.getByRole('textbox').last().fill('They move next week.')
  await press(inquiry, 'Comment')
  await inquiry.getByText('They move next week.').waitFor()
  // The text is read once, without retrying, so the wait for the new comment comes first: a dialog
  // still empty would pass too.
  expect(await inquiry.innerText()).not.toMatch(/Nadia|Lotus/)

  // This page is for students, so it shows a member nothing.
  await load(page, '/lms/customers/inquiries')
  await page.getByText('No data found').waitFor()
})
