/*
 * Checks two planning pages as the owner: the participants of a meeting, and the yearly plan of an
 * item, where one month's purchases carry over into the next month's stock. Both tests wait for
 * the server's answer or a visible change after each step that saves.
 */
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { choose, load, openPage, owner } from './browser'

test('a meeting takes two participants, and one of them is marked as there', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/opsi/meetings')
  await page.getByRole('button', { name: 'Add New' }).click()
  await page.getByLabel('Title').fill('Opening of the showroom')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByText('Participants', { exact: true }).click()
  const dialog = page.getByRole('dialog')
  // Until the meeting is saved, the form has no other select than the status.
  await dialog.getByRole('button', { name: 'Add', exact: true }).waitFor()
  for (const name of ['Mona Adel', 'Tarek Zaki']) {
    // The last select is the one for participants, as the status comes before it.
    await choose(page, dialog.locator('.n-select').last(), name)
    await dialog.getByRole('button', { name: 'Add', exact: true }).click()
    // The row shows that the first participant is saved before the next is chosen.
    await dialog.getByRole('row', { name: new RegExp(name) }).waitFor()
  }
  const mona = dialog.getByRole('row', { name: /Mona Adel/ })
  await mona.getByRole('button', { name: 'Mark as Attended' }).click()
  await expect.poll(() => mona.innerText()).not.toContain('Mark as Attended')
})

test("a planned item's January fills February's inventory", async () => {
  // Opens a new page at each call, so the second call below reads what was saved and not what the
  // first page still shows.
  const planned = async () => {
    const page = await openPage({ as: owner() })
    await load(page, '/opsi/items')
    return { page, item: page.locator('.planned-item').first() }
  }
  // Counted from zero, so 1 is February.
  const february = (item: Locator) => item.locator('.month').nth(1).innerText()
  const { page, item } = await planned()
  await item.getByLabel('Jan: Purchases, Planned').fill('5000')
  // Leaving the field with Tab triggers the save, so the wait has to start before.
  const saved = page.waitForResponse(/amounts$/)
  await page.keyboard.press('Tab')
  await saved
  // Accepts 4000 to 5999, so that part of the 5000 may already be used up.
  await expect.poll(() => february(item)).toMatch(/\b[45]\d\d\d\b/)
  await expect.poll(async () => february((await planned()).item)).toMatch(/\b[45]\d\d\d\b/)
})
