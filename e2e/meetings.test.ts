/*
 * Plays both sides of a meeting: visitors booking through a member's link, and a customer handling
 * his meetings in the portal. In the first test both visitors fill in their forms before either
 * submits, which is what brings about the conflict over one time. Dates are counted from today, so
 * the calendars are paged forward month by month to reach them.
 */
import dayjs from 'dayjs'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { fromMenu, lastMailTo, load, openPage, owner } from './browser'

/** A Tuesday on which the sample company has no booking. */
const day = dayjs().add(4, 'week').day(2)

/**
 * A calendar may show the date again as a filler beside the neighbouring month; leaving out those
 * offset cells keeps the match to one.
 */
const dayCell = (page: Page) =>
  page.locator(`[data-test-id^="dp-${day.format('YYYY-MM-DD')}"]:not(:has(.dp--cell-offset))`)

const pickDay = async (page: Page) => {
  await page.getByLabel('Next month').waitFor()
  // Clicks once for each month between today and the day, which lies 24 to 30 days ahead. That is
  // no click or one, and at the end of January possibly two: from the 31st, adding a month gives
  // the last of February, so no month is skipped.
  for (let month = dayjs(); !month.isSame(day, 'month'); month = month.add(1, 'month'))
    await page.getByLabel('Next month').click()
  await dayCell(page).click()
}

test('a member makes booking links; of two visitors who want one time, the second takes another', async () => {
  const member = await openPage({ as: owner() })
  await load(member, '/resources/customers')
  const openLink = async (customer: string) => {
    await member.getByRole('textbox', { name: 'Search', exact: true }).fill(customer)
    // The menu is opened once the table is down to the one row; before that, the search could
    // still replace the rows under it.
    await expect.poll(() => member.locator('tbody tr').allInnerTexts()).toEqual([expect.stringContaining(customer)])
    await fromMenu(member, new RegExp(customer), 'Create Meeting Link')
  }
  const visit = async (customer: string, name: string, email: string) => {
    await openLink(customer)
    const link = member.getByRole('textbox', { name: 'Meeting Link' })
    // The field may still be empty when the dialog opens, so its value is polled before it is
    // used.
    await expect.poll(() => link.inputValue()).toContain('/schedule-meeting/view/')
    const page = await openPage({ known: false, width: 390, expected: /409/ })
    await load(page, await link.inputValue())
    // The dialog has to go, or the next customer could not be searched for in the table behind it.
    await member.getByRole('dialog').getByRole('button', { name: 'Close', exact: true }).click()

    await page.getByRole('heading', { name: /I am Omar/ }).waitFor()
    await pickDay(page)
    // Whoever goes back may choose the same day again.
    await page.getByTitle('Back').filter({ visible: true }).click()
    await dayCell(page).click()
    await page.locator('.slots button:enabled').first().click()
    await page.getByLabel('Name').fill(name)
    await page.getByLabel('Phone Number').fill('+20 100 555 0100')
    await page.locator('.n-select').click()
    await page.keyboard.type(email)
    return page
  }
  const first = await visit('Delta Medical', 'Rania Kamal', 'rania.meets@delta.example')
  // Nothing has been submitted yet, so the first free time is the same for both visitors.
  const second = await visit('مكتبة الفجر', 'Samir Abdallah', 'samir.meets@alfagr.example')

  await first.getByRole('button', { name: 'Submit' }).click()
  await first.getByText('Meeting invitation sent to your mail').waitFor()
  // The recipient is given as it stands in the mail's JSON header, which is narrower than the bare
  // address.
  expect(await lastMailTo('"to":"rania.meets@delta.example"')).toContain('with Omar')

  await second.getByRole('button', { name: 'Submit' }).click()
  await second.getByText('This time is already taken').waitFor()
  await second.getByTitle('Back').filter({ visible: true }).click()
  // The refusal must also refresh the list: the time both had chosen is now disabled, and the next
  // enabled one is taken.
  expect(await second.locator('.slots button').first().isDisabled()).toBe(true)
  await second.locator('.slots button:enabled').first().click()
  // Submits without filling anything in again, so name, phone and mail must survive the step back.
  await second.getByRole('button', { name: 'Submit' }).click()
  await second.getByText('Request confirmed!').waitFor()

  await openLink('Delta Medical')
  await member.getByText('rania.meets@delta.example').waitFor()
})

test('a hosting customer accepts and moves his meeting in the portal; a guest only looks', async () => {
  const page = await openPage({ as: { ...owner(), email: 'portal@demo.example' } })
  await load(page, '/ciu/meetings')
  const hosted = page.getByRole('row', { name: /Spring catalog planning/ })
  await hosted.getByRole('button', { name: 'Accept' }).click()
  await hosted.getByText('Accepted').waitFor()
  // The single button in this row shows that a guest is offered no answer to the meeting.
  expect(
    await page
      .getByRole('row', { name: /Office fit-out review/ })
      .getByRole('button')
      .count(),
  ).toBe(1)

  await hosted.getByRole('button', { name: 'View' }).click()
  await page.getByRole('button', { name: 'Reschedule' }).click()
  const [starts, ends] = [page.getByLabel('Starts At'), page.getByLabel('Ends At')]
  await starts.click()
  await page.getByLabel('Next month').click()
  // The 15th of the month after the present start, one click on "Next month" away. A start on
  // 2030/03/28 would move to 2030/04/15. The 15th and 16th are never fillers of a neighbouring
  // month, so the cells need no filter here.
  const moved = dayjs(await starts.inputValue())
    .add(1, 'month')
    .date(15)
  const cell = (date: dayjs.Dayjs) => page.locator(`[data-test-id^="dp-${date.format('YYYY-MM-DD')}"]`)
  await cell(moved).click()
  await page.keyboard.press('Escape')
  // A new start clears the end, which must then be chosen again before submitting.
  expect(await ends.inputValue()).toBe('')
  await ends.click()
  await cell(moved.add(1, 'day')).click()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Submit' }).click()

  await page.getByRole('button', { name: 'Reschedule' }).waitFor()
  await page.getByRole('dialog').getByRole('button', { name: 'Close', exact: true }).click()
  await hosted.getByText('Rescheduled').waitFor()
  expect(await hosted.innerText()).toContain(moved.format('YYYY/MM/DD'))
})
