/*
 * Drives a browser through two pages that depend on each other: the account created in the chart
 * is then used in a journal. The journal's lines are filled by keyboard, and the saved table row
 * is checked at the end.
 */
import { expect, test } from 'vitest'
import { load, openPage, owner, pick, type } from './browser'

test('an account is added to the chart, and a journal is typed on it without the mouse', async () => {
  const page = await openPage({ as: owner() })
  const dialog = page.getByRole('dialog')
  const line = (name: string) => page.locator('.record-tree li', { hasText: name })

  await load(page, '/general-accounting/accounts')
  await line('Expenses').getByRole('button', { name: 'Add' }).click()
  await dialog.getByLabel('Name').fill('Postage')
  await dialog.getByLabel('Branch').click()
  await page.locator('.n-base-select-option:visible', { hasText: 'Cairo' }).click()
  await dialog.getByRole('button', { name: 'Save' }).click()
  // The account must be in the chart before the journal page is opened, which looks it up by name.
  await line('Postage').waitFor()

  await load(page, '/general-accounting/journals')
  await page.getByRole('button', { name: 'Add New' }).click()
  await dialog.getByLabel('Code').fill('Stamps-1')
  for (const key of ['Tab', 'Tab']) await page.keyboard.press(key)
  await pick(page, 'Postage', 'Postage')
  await type(page, 'Stamps')
  await pick(page, 'Sales', 'Sales')
  for (const amount of ['1,250.75', '']) await type(page, amount)
  await pick(page, '21131', 'Accrued Costs')
  for (const text of ['', '', '']) await type(page, text)
  // The amount is typed in two parts to see the difference in between: 1,250.75 - 1250 leaves
  // 0.75.
  await page.keyboard.type('1250')
  await dialog.getByRole('status').getByText('0.75 EGP').waitFor()
  // Continues the same number, so focus must not have moved.
  await page.keyboard.type('.75')
  await dialog.getByRole('button', { name: 'Save and Close' }).click()
  const saved = await page.locator('tr', { hasText: 'Stamps-1' }).innerText()
  expect(saved).toMatch(/Postage\s+Accrued Costs\s+1,250\.75/)
})
