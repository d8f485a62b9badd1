/*
 * Takes one area through its whole life in the table: refused while fields are empty, created,
 * renamed, found by a search and deleted. A last search for another area shows that the list still
 * works after the deletion.
 */
import { expect, test } from 'vitest'
import { load, openPage, owner } from './browser'

test('an area is added, changed, found and deleted', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/resources/areas')
  // Reads the third column again and again until it matches, because the rows change some time
  // after a search is typed.
  const names = () => expect.poll(() => page.locator('tbody tr td:nth-child(3)').allInnerTexts())
  // The keyboard types into whatever has the focus, so the click on the field has to come first.
  const choose = async (label: string, text: string) => {
    await page.getByLabel(label).click()
    await page.keyboard.type(text)
    await page.locator('.n-base-select-option', { hasText: text }).click()
  }

  await page.getByRole('button', { name: 'Add New' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Name (English)').fill('Old Harbour')
  // The Arabic name and both lists are still empty, so this attempt must be refused and leave the
  // dialog open.
  await dialog.getByRole('button', { name: 'Add' }).click()
  await dialog.getByText('This field is required.').first().waitFor()
  await dialog.getByLabel('Name (Arabic)').fill('الميناء القديم')
  await choose('Country', 'Egypt')
  await choose('Governorate', 'Alexandria')
  await dialog.getByRole('button', { name: 'Add' }).click()
  await dialog.waitFor({ state: 'hidden' })

  const chooseFor = async (name: string, entry: string) => {
    await page.getByRole('row', { name }).getByRole('button', { name: 'Actions' }).click()
    // A normal click waits until the menu has stopped growing, and scrolls the row away meanwhile.
    await page.getByText(entry, { exact: true }).click({ force: true })
  }
  await chooseFor('Old Harbour', 'Edit')
  await dialog.getByText('Alexandria').waitFor()
  await dialog.getByLabel('Name (English)').fill('New Harbour')
  await dialog.getByRole('button', { name: 'Update' }).click()
  await dialog.waitFor({ state: 'hidden' })

  await page.getByPlaceholder('Name').fill('harbour')
  await names().toEqual(['New Harbour'])
  await chooseFor('New Harbour', 'Delete')
  await page.getByRole('button', { name: 'OK' }).click()
  await page.getByText('No data found').waitFor()
  await page.getByPlaceholder('Name').fill('maadi')
  await names().toEqual(['Maadi'])
})
