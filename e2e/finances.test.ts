/*
 * Enters money through the forms of treasuries, revenues, expenses, journals and assets, and
 * checks that the reports agree with it. In the first test these entries touch one new treasury,
 * so it must be created first, and its balance sums up the later steps. Two smaller tests look at
 * the first request of a new browser and at the printed voucher. `begin` and `finish` frame the
 * entries, and `dialog` is looked up anew at each use, so it follows whichever dialog is last.
 */
import { expect, test } from 'vitest'
import { choose, fromMenu, load, openedBy, openPage, owner, prepare } from './browser'

test('money comes, goes and is booked by hand; the balance sheet balances and the ledger leads back', async () => {
  const page = await openPage({ as: owner() })
  const dialog = page.getByRole('dialog').last()
  const begin = async (address: string) => {
    await load(page, address)
    await page.getByRole('button', { name: 'Add New' }).click()
  }
  const finish = async (button: string) => {
    await dialog.getByRole('button', { name: button, exact: true }).last().click()
    // No dialog may be left, or the next step would work beneath it.
    await page.getByRole('dialog').waitFor({ state: 'hidden' })
  }
  const select = (label: string, text: string) =>
    choose(page, dialog.getByRole('combobox', { name: label }), text, { typed: false })

  await begin('/general-finances/treasuries')
  await dialog.getByLabel('Name').fill('Harbour Safe')
  await dialog.getByLabel('Opening Balance', { exact: true }).fill('10000')
  await finish('Add')

  await begin('/general-finances/revenues')
  await dialog.getByLabel(/^Amount \*/).fill('3210.5')
  await select('Collection Method', 'Check')
  await select('Check Status', 'Under Collect')
  await dialog.getByLabel('Check No.').fill('990011')
  await dialog.getByLabel('Received From').fill('Harbour Authority')
  // Saved without a treasury first: the form has to refuse and stay open, which is why `finish`
  // comes only after the choice.
  await dialog.getByRole('button', { name: 'Save' }).click()
  await dialog.getByText('This field is required.').waitFor()
  await choose(page, dialog.getByLabel('Treasury'), 'Harbour Safe')
  await finish('Save')
  await fromMenu(page, /3,210.5.*Pending/, 'Edit')
  await dialog.getByRole('button', { name: 'Mark as collected' }).click()
  await dialog.getByText('Published').waitFor()
  await finish('Update')

  await begin('/general-finances/expenses')
  await dialog.getByLabel(/^Amount \*/).fill('900')
  await choose(page, dialog.getByLabel('Treasury'), 'Harbour Safe')
  await choose(page, dialog.getByLabel('Expense Type'), 'Rent')
  // 600 and 300 make up the whole expense of 900. The index finds the row just added, counting
  // only rows that have a picker.
  for (const [index, [center, amount]] of [
    ['Cairo Office', '600'],
    ['Alexandria Office', '300'],
  ].entries()) {
    await dialog.getByRole('button', { name: 'Add Cost Center' }).click()
    const row = dialog.locator('tbody tr:has(.n-base-selection)').nth(index)
    await choose(page, row.locator('.n-base-selection'), center)
    await row.getByLabel('Amount').fill(amount)
  }
  await finish('Save')
  await fromMenu(page, /\b900 EGP Rent/, 'Edit')
  // The fields can be filled after the dialog appears, so the value is polled; 600 in the first
  // row shows that the order was kept.
  await expect.poll(() => dialog.locator('tbody tr').first().getByLabel('Amount').inputValue()).toBe('600')

  await begin('/general-accounting/journals')
  await dialog.getByLabel('Code').fill('HARBOUR-1')
  // Debit and credit are both 5000, so the entry balances, and the debit adds to the treasury.
  for (const [index, [account, side]] of [
    ['Harbour Safe', 'Debit'],
    ['Capital', 'Credit'],
  ].entries()) {
    const row = dialog.locator('tbody tr:has(.n-base-selection)').nth(index)
    await choose(page, row.locator('.n-base-selection').first(), account)
    await row.getByLabel(side).fill('5000')
  }
  await finish('Save and Close')

  await begin('/ams/assets')
  await dialog.getByLabel(/^Name/).fill('Harbour Crane')
  await dialog.getByLabel('Purchase Value').fill('4000')
  await choose(page, dialog.getByLabel('Cash Account'), 'Harbour Safe')
  await finish('Add')
  await fromMenu(page, /Harbour Crane/, 'Edit')
  await dialog.locator('.n-tabs-tab', { hasText: 'Depreciations' }).click()
  await dialog.getByRole('button', { name: 'Add New' }).click()
  await dialog.getByLabel('Amount').fill('250')
  await dialog.getByRole('button', { name: 'Submit' }).click()
  await page.getByRole('dialog').getByRole('cell', { name: '250' }).waitFor()

  await load(page, '/general-finances/treasuries')
  // 10,000 at the opening + 3,210.5 collected - 900 spent + 5,000 booked by hand - 4,000 for the
  // crane = 13,310.5. The depreciation of 250 moves no cash.
  await page.getByRole('row', { name: /Harbour Safe 13,310.5/ }).waitFor()

  await load(page, '/general-accounting/reports/balance-sheet')
  const total = (name: string) => page.getByRole('row', { name }).getByRole('cell').last().innerText()
  const assets = await total('Total Assets')
  // Without this, two empty or zero totals would count as equal below.
  expect(assets).toMatch(/\d,\d{3}/)
  expect(await total("Total Owner's Equity & Liabilities")).toBe(assets)

  await load(page, '/general-accounting/reports/ledger')
  const filter = (label: RegExp) => page.locator('.smart-filter .cell', { hasText: label }).locator('.n-base-selection')
  await choose(page, filter(/^Accounts to Choose/), 'Sub-Account', { typed: false })
  // `(?!s)` keeps 'Accounts to Choose' from matching as well.
  await choose(page, filter(/^Account(?!s)/), 'Harbour Safe')
  await page.getByRole('button', { name: 'Filter', exact: true }).click()
  const [revenues] = await Promise.all([
    page.context().waitForEvent('page'),
    page
      .getByRole('row', { name: /Check Collection.*3,210.5/ })
      .getByRole('link')
      .click(),
  ])
  await load(revenues, revenues.url())
  // The check number proves that the ledger's link leads to the very revenue entered at the start.
  await expect.poll(() => revenues.getByRole('dialog').getByLabel('Check No.').inputValue()).toBe('990011')
})

test('the first page in a new browser asks only for the records of the working branch', async () => {
  const page = await openPage({ as: owner() })
  // The branches arrive a second late, so a page that does not wait for them would ask for the
  // revenues too early.
  await page.route('**/resources/branches*', route => void setTimeout(() => route.continue(), 1000))
  const asked = page.waitForRequest('**/modules/general-finances/revenues*')
  await load(page, '/general-finances/revenues')
  // Just the presence of the header is checked, not its value.
  expect((await asked).headers()).toHaveProperty('client-branch-id')
})

test.each([
  ['en', 'Preview PDF', 'Print'],
  ['ar', 'PDF', 'طباعة'],
] as const)('the voucher of a revenue prints (%s)', async (locale, entry, print) => {
  await prepare('modules/general-finances/revenues', { amount: 7654, name: 'El Amal Recycling' })
  const page = await openPage({ as: { ...owner(), email: 'youssef@demo.example' }, locale, pdfViewer: true })
  await load(page, '/general-finances/revenues')
  await fromMenu(page, /7,654/, entry)
  const dialog = page.getByRole('dialog')
  await dialog.getByText('El Amal Recycling').waitFor()
  const pdf = await openedBy(page, () => dialog.getByRole('button', { name: print }).click())
  // `latin1` turns each byte into one character, so the binary can be searched. `\b` leaves out
  // '/Type /Pages', the node above the pages, and one match means that the voucher fits on a
  // single page.
  expect(pdf.toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(1)
})
