import { expect, test } from 'vitest'
import { load, openPage, owner } from './browser'

test('a customer keeps his own contacts and details up to date, and finds nothing of the staff', async () => {
  const page = await openPage({ as: { ...owner(), email: 'portal@demo.example' } })
  await load(page, '/home')
  await page.getByRole('button', { name: 'Nadia' }).click()
  await page.getByText('Account Settings').click()

  // The page scrolls to a missing field, even if it is far from the button.
  await page.setViewportSize({ width: 390, height: 700 })
  await page.getByLabel('Customer Name').fill(' ')
  await page.getByRole('button', { name: 'Update' }).click()
  await expect.poll(async () => (await page.getByLabel('Customer Name').boundingBox())!.y).toBeGreaterThan(56)
  await page.getByLabel('Customer Name').fill('Lotus Furniture')

  await page.getByLabel('Contact Phone').last().fill('+20 100 765 4321')
  await page.getByText('More Details').click()
  expect(await page.getByLabel('Tax Office').isDisabled()).toBe(true)
  await page.getByText('Morning').or(page.getByText('Evening')).click()
  const chosen = page.locator('.n-base-select-option:not(.n-base-select-option--selected)')
  const wanted = (await chosen.innerText()).trim()
  await chosen.click()
  await page.getByRole('button', { name: 'Update' }).click()
  await page.getByText('Saved successfully').waitFor()

  await load(page, '/my/settings')
  expect(await page.getByLabel('Contact Phone').last().inputValue()).toBe('+201007654321')
  await page.getByText('More Details').click()
  await page.getByText(wanted).waitFor()

  await load(page, '/team/members')
  await page.waitForURL('**/unauthorized')
})
