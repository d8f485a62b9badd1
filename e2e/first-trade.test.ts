/*
 * A newcomer's whole first trade is played in a browser against a suite of its own, from ordering
 * the company to its balance sheet and income statement. Small helpers carry the steps: goTo walks
 * the menus, press and fromMenu set off actions, choose fills the lists, and waiting for a table
 * row shows that a step has been stored before the next begins. The steps can't be reordered
 * freely, because later ones pick earlier records by name. The closing reports are compared with
 * fixed sums, so a changed price, quantity or payment must be carried through to them.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { askRunningServer } from '../server/core/folder'
import { choose, fromMenu, load, logIn, openPage, ownSuite, type Account } from './browser'

/** Opens an app from the home page, and then entries of its menu one after the other. */
const goTo = async (page: Page, app: string, ...entries: string[]) => {
  await page.getByRole('link', { name: 'Home' }).first().click()
  await page.getByRole('main').getByText(app, { exact: true }).click()
  const menu = page.getByRole('navigation', { name: 'Main Menu' })
  for (const entry of entries) {
    // The menu shows its texts only while the pointer is over it.
    await menu.hover({ position: { x: 20, y: 500 } })
    // The last visible match is taken so that a name can be given twice, as in 'Items', 'Items':
    // the first click opens the group, the second finds the entry that appeared below it.
    await menu.getByText(entry, { exact: true }).filter({ visible: true }).last().click()
  }
  // Until then, the buttons of the former page are still there.
  if (entries.length)
    await menu
      .locator('a[aria-current="page"]', { hasText: entries.at(-1) })
      .first()
      .waitFor()
}

/**
 * Characters other than ASCII letters, digits and underscores may precede the name, such as the
 * glyph of an icon, but nothing may follow it: 'Add' does not match 'Add New'. The last match
 * wins, which favours a dialog drawn over the page. The name enters the pattern unescaped, so it
 * must hold no special characters of regular expressions.
 */
const press = (within: Pick<Locator, 'getByRole'>, name: string) =>
  within
    .getByRole('button', { name: new RegExp(`^\\W*${name}$`) })
    .last()
    .click()

test('a newcomer sets up his company, buys, sells, takes a return and reads his profit', async () => {
  const suite = await ownSuite()
  const order = { subdomain: 'acme', email: 'ada@acme.example', name: 'Acme Ltd', currency: 'USD' }
  // The server answers the order with the login and the address of the new company; both are
  // needed below, since the page starts out logged in to nothing.
  const ada = (await askRunningServer(suite.DATA_DIR, order)) as Account & { address: string }
  const page = await openPage({ known: false, at: suite })
  const main = page.getByRole('main')
  // A locator is looked up anew at each use, so this means whichever dialog is last at that
  // moment. Where two are open together, as for supplier and area, they are told apart by name
  // instead.
  const dialog = page.getByRole('dialog').last()
  const row = (name: RegExp) => page.getByRole('row', { name })
  // Matches the beginning of the column title and takes the first input found, so with several
  // lines it is the one of the first line.
  const cell = (title: string, within = main) =>
    within.locator(`tbody td[data-title^="${title}"]`).locator('input').first()
  const item = (within: Locator) => choose(page, within.locator('.rows-editor .n-base-selection').first(), 'Oak Desk')
  // Reads the rows again until all the given lines are among them, in any order and beside any
  // others. White space is squeezed first, because the cells of a row come separated by tabs or
  // line breaks.
  const figures = (...lines: string[]) =>
    expect
      .poll(async () => (await main.getByRole('row').allInnerTexts()).map(text => text.replace(/\s+/g, ' ').trim()))
      .toEqual(expect.arrayContaining(lines))
  /** Completes a warehouse note that was made from a document. */
  const moveGoods = async () => {
    await choose(page, main.getByLabel('Warehouse *'), 'Central Store', { typed: false })
    await press(page, 'Save')
    // The note counts as saved once this text is gone; leaving the page earlier could cut the
    // request off.
    await main.getByText('Made From').waitFor({ state: 'hidden' })
  }

  await load(page, ada.address)
  await logIn(page, ada)

  await goTo(page, 'Treasury & Banks', 'Treasuries')
  await fromMenu(page, /Main Treasury/, 'Edit')
  await dialog.getByLabel('Name').fill('Main Till')
  // This is the 10,000 from which the till's closing balance of 10,100 is reckoned.
  await dialog.getByLabel('Opening Balance').fill('10000')
  await press(dialog, 'Update')
  await row(/Main Till 10,000 USD/).waitFor()
  await goTo(page, 'Warehouses', 'Warehouses')
  await press(page, 'Create New')
  await dialog.getByLabel('Warehouse Name').fill('Central Store')
  await press(dialog, 'Create')
  await row(/Central Store/).waitFor()

  await goTo(page, 'Shared Resources', 'Items', 'Items')
  await press(page, 'Add New')
  await dialog.getByLabel('Name').first().fill('Oak Desk')
  await dialog.getByLabel('Price').fill('199.99')
  await dialog.getByLabel('Cost').first().fill('120.5')
  await press(dialog, 'Add')
  await row(/Oak Desk/).waitFor()

  await goTo(page, 'Shared Resources', 'Suppliers')
  await press(page, 'Add New')
  const supplier = page.getByRole('dialog', { name: 'Create Supplier' })
  await supplier.getByLabel('Name').first().fill('Timber Works')
  // The area does not exist yet, so it is created from within the list, in a second dialog over
  // the supplier's. That one must be hidden again before the supplier's contact can be filled in.
  await choose(page, supplier.getByLabel('Area'), 'Add New', { typed: false })
  const area = page.getByRole('dialog', { name: 'Create Area' })
  await area.getByLabel('Name (Arabic)').fill('بوسطن')
  await area.getByLabel('Name (English)').fill('Boston')
  await choose(page, area.getByLabel('Country'), 'United States')
  await choose(page, area.getByLabel('Governorate'), 'Massachusetts')
  await press(area, 'Add')
  await area.waitFor({ state: 'hidden' })
  await supplier.getByPlaceholder('Contact Name').fill('Tim')
  await supplier.getByPlaceholder('Contact Phone').fill('6175550141')
  await press(supplier, 'Add')
  await row(/Timber Works/).waitFor()

  await goTo(page, 'Shared Resources', 'Customers', 'Customers')
  await press(page, 'Add New')
  await dialog.getByLabel('Customer Name').fill('Harbor Hotel')
  await choose(page, dialog.getByLabel('Status *', { exact: true }), 'Prospect', { typed: false })
  await choose(page, dialog.getByLabel('Customer Sub-Status'), 'New', { typed: false })
  await dialog.getByPlaceholder('Contact Name').fill('Hanna')
  await dialog.getByPlaceholder('Contact Phone').fill('6175550142')
  await choose(page, dialog.getByLabel('Country *'), 'United States')
  await choose(page, dialog.getByLabel('Referral Source'), 'Google', { typed: false })
  await press(dialog, 'Add')
  await row(/Harbor Hotel/).waitFor()

  // 7 x 120.50, and 14 % tax.
  await goTo(page, 'Purchases', 'Invoices')
  await press(page, 'Add New')
  await choose(page, main.getByLabel('Supplier'), 'Timber Works')
  await choose(page, main.getByLabel('Payment Type'), 'Cash', { typed: false })
  await item(main)
  await cell('Quantity').fill('7')
  // The kind of tax is switched before the number is typed, so that 14 is read as a percentage: 7
  // x 120.50 = 843.50, and 118.09 of tax make 961.59.
  await main.locator('tbody td[data-title^=Tax]').getByRole('button').click()
  await page.getByRole('menuitem', { name: 'Percentage' }).click()
  await cell('Tax').fill('14')
  await press(page, 'Publish')
  await row(/Timber Works.* 961.59 USD.*Unpaid/).waitFor()
  // The seven desks enter the stock only through this note, and the later delivery of five draws
  // on them.
  await fromMenu(page, /Timber Works/, 'Create receiving Note')
  await moveGoods()
  await goTo(page, 'Purchases', 'Invoices')
  await press(row(/Timber Works/), 'Unpaid')
  await dialog.getByLabel('Paid Amount').fill('500')
  await press(dialog, 'Pay')
  // The row shows the paid amount before the total; 461.59 stay owed to the supplier and come back
  // in the balance sheet.
  await row(/Timber Works.* 500 USD 961.59 USD.*Partly Paid/).waitFor()

  await goTo(page, 'CRM')
  await main.getByText('Sales Pipeline').click()
  await press(page, 'Add New')
  await choose(page, dialog.getByLabel('Customer'), 'Harbor Hotel')
  await choose(page, dialog.getByLabel('Result'), 'Quotation Requested', { typed: false })
  await press(dialog, 'Save and Close')
  await main.getByText('Quotation Requested').waitFor()

  // 5 x 199.99, and 14 % tax.
  await goTo(page, 'Quotations')
  await press(page, 'Create Quotation')
  await choose(page, dialog.getByLabel('Customer *'), 'Harbor Hotel')
  await dialog.getByLabel('Expiry Date').click()
  await page.locator('.dp--today').click()
  await choose(page, dialog.getByRole('combobox', { name: 'Type', exact: true }), 'Item Table', { typed: false })
  await choose(page, dialog.getByRole('combobox', { name: 'Tax Type' }), 'Percentage', { typed: false })
  await item(dialog)
  // 5 x 199.99 = 999.95, and the tax of 139.993 is rounded to 139.99, which gives the 1,139.94 of
  // the row. The same figure identifies the sales order later on.
  await cell('Quantity', dialog).fill('5')
  await cell('Tax', dialog).fill('14')
  await press(dialog, 'Save and Close')
  await row(/Harbor Hotel 1,139.94 USD/).waitFor()
  await fromMenu(page, /Harbor Hotel/, 'Create Sales Order')
  await choose(page, dialog.getByLabel('Payment Type'), 'Installment', { typed: false })
  await press(dialog, 'Save and Close')
  await dialog.waitFor({ state: 'hidden' })

  await goTo(page, 'Shared Resources', 'Sales', 'Sales Orders')
  await fromMenu(page, /Harbor Hotel 1,139.94 USD/, 'Create Invoice')
  await press(page, 'Publish')
  // The address changes to that of a stored invoice once publishing has succeeded. Without this
  // wait, the next step could leave before the invoice exists.
  await page.waitForURL('**/edit')
  await goTo(page, 'Invoices', 'Sales Invoices')
  await fromMenu(page, /Harbor Hotel/, 'Delivery Note')
  await moveGoods()
  await goTo(page, 'Invoices', 'Sales Invoices')
  // The menu is opened by hand, not with fromMenu, because its entries are to be read before one
  // is chosen.
  await row(/Harbor Hotel/)
    .locator('button.opener')
    .click()
  const offered = page.locator('.n-dropdown-option-body:visible')
  const pay = offered.getByText('Pay', { exact: true })
  // Reading all texts does not wait for anything. If the menu were not open yet, the list would be
  // empty and the check for the missing 'Delivery Note' would pass without proving that goods
  // can't be delivered twice.
  await pay.waitFor()
  expect(await offered.allInnerTexts()).not.toContain('Delivery Note')
  await pay.dispatchEvent('click')
  await dialog.getByLabel('Payment Amount').fill('600')
  await press(dialog, 'Pay')
  // The second amount is what is still due: 1,139.94 - 600 = 539.94.
  await row(/Harbor Hotel.* 1,139.94 USD 539.94 USD .*Partly Paid/).waitFor()

  // 2 of the desks come back.
  await fromMenu(page, /Harbor Hotel/, 'Create Return')
  // 2 x 199.99 = 399.98, and 56 of tax make the 455.98 by which the return is found.
  await cell('Qty').fill('2')
  await press(page, 'Publish')
  await page.waitForURL('**/edit')
  await goTo(page, 'Invoices', 'Return Invoices')
  // Puts the two desks back on the shelf, so 7 - 5 + 2 = 4 remain in the inventory.
  await fromMenu(page, /Harbor Hotel.* 455.98 USD/, 'Customer Return Note')
  await moveGoods()

  await goTo(page, 'General Accounts', 'Reports', 'Balance Sheet')
  await figures(
    '1210001 - Main Till 10,100', // 10,000 - 500 + 600
    '1230001 - Harbor Hotel 83.96', // 1,139.94 - 600 - 455.98
    '124 - Inventory 482', // 4 x 120.50
    '126 - VAT on Purchases 118.09',
    '21110001 - Timber Works 461.59', // 961.59 - 500
    '212 - VAT on Sales 83.99', // 139.99 - 56
  )
  // Three desks stay sold, so revenue is 3 x 199.99 = 599.97 and expenses are 3 x 120.50 = 361.50;
  // tax belongs to neither.
  await goTo(page, 'General Accounts', 'Reports', 'Income Statement')
  await figures('Total Revenue 599.97', 'Total Expenses 361.5', 'Net Income 238.47') // 3 x (199.99 - 120.50)
})
