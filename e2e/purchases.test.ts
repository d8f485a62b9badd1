import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { choose, fromMenu, load, openedBy, openPage, owner, ownSuite, pick, prepare, type } from './browser'

const [item, supplier] = ['Journey Lamp', 'Lamp Works']
const resources = 'modules/common/resources'

/** The name may begin with an icon. */
const press = (page: Page, name: string) =>
  page
    .getByRole('button', { name: new RegExp(`^(. )?${name}$`) })
    .last()
    .click()
const firstRow = (page: Page) => page.locator('tbody tr').first()

test('a request becomes an order; half is received, billed and paid; some moves on and some goes back', async () => {
  const at = await ownSuite()
  const api = (path: string, body?: object) => prepare(path, body, at)
  const [area] = (await api(`${resources}/areas`)).data
  const contacts = [{ name: 'Adel', contact_phone: { value: '+201001234500', country: 'EG' } }]
  await api(`${resources}/suppliers`, { name: supplier, currency: 'EGP', area_id: area.id, contacts })
  await api(`${resources}/items`, { name: item, code: 'JL-1', unit: 'Piece', cost: 100, price: 150 })

  const tarek = await openPage({ as: { ...owner(), email: 'tarek@demo.example' }, at })
  await load(tarek, '/purchases/requests')
  await press(tarek, 'Add New')
  await press(tarek, 'Add')
  await pick(tarek, item, item)
  await tarek.keyboard.type('20')
  await tarek.getByText('Approval', { exact: true }).last().click()
  await choose(tarek, tarek.locator('.approvable .n-base-selection'), 'Omar')
  await tarek.keyboard.press('Tab')
  await press(tarek, 'Create')
  await tarek.getByRole('dialog').waitFor({ state: 'hidden' })

  const page = await openPage({ as: owner(), at, pdfViewer: true })
  const dialog = page.getByRole('dialog')
  await load(page, '/purchases/requests')
  await fromMenu(page, /Pending Product/, 'Edit')
  await dialog.getByText('Approval', { exact: true }).click()
  await press(page, 'Approve')
  await dialog.getByText('Approved', { exact: true }).waitFor()
  await press(page, 'Close')
  await expect.poll(() => firstRow(page).innerText()).toContain('Approved')

  // 20 lamps at 100 with tax. With the shipping each costs 105.
  await fromMenu(page, /Pending Product/, 'Create purchase order')
  await choose(page, page.getByLabel('Supplier *'), supplier)
  await page.getByRole('textbox', { name: 'Tax', exact: true }).fill('280')
  await page.getByLabel('Shipping Cost').fill('100')
  await page.locator('.totals').getByText('2,380 EGP').waitFor()
  await press(page, 'Publish')

  await fromMenu(page, /Lamp Works.*0 \/ 20/, 'Create receiving Note')
  await choose(page, page.getByLabel(/Warehouse \*/).first(), 'Cairo Main')
  await page.getByRole('textbox', { name: 'Quantity' }).fill('10')
  await press(page, 'Save')
  await expect
    .poll(async () => (await api('modules/pms/purchase-orders')).data[0].items_sum_processed_quantity)
    .toBe(10)

  await load(page, '/wsm/transactions')
  await fromMenu(page, /Lamp Works/, 'Details')
  await press(page, 'Create Purchase Invoice')
  await page
    .getByText(/Receiving Note #\d+/)
    .last()
    .waitFor()
  await choose(page, page.getByLabel('Payment Type'), 'Cash', { typed: false })
  // Half of the lamps take half of the shipping cost.
  await page.locator('.totals').getByText('1,190 EGP').waitFor()
  await press(page, 'Publish')

  const invoice = page.getByRole('row', { name: /Lamp Works/ })
  await invoice.getByRole('button', { name: 'Unpaid' }).click()
  await dialog.getByLabel('Paid Amount').fill('1190')
  await press(page, 'Pay')
  await invoice.getByRole('button', { name: 'Payments Paid' }).waitFor()

  const note = async (kind: string, target: RegExp, name: string, quantity: string) => {
    await load(page, `/wsm/transactions/create/${kind}`)
    await choose(page, page.getByLabel(/Warehouse \*/).first(), 'Cairo Main')
    await choose(page, page.getByLabel(target), name)
    await choose(page, page.locator('.rows-editor .n-base-selection').first(), item)
    await page.getByRole('textbox', { name: 'Quantity' }).fill(quantity)
    const stored = page.waitForResponse(
      answer => answer.request().method() === 'POST' && answer.url().endsWith('/transactions'),
    )
    await press(page, 'Save')
    await stored
  }
  await note('transfer_note', /To Warehouse/, 'Heliopolis Shop', '3')
  await note('return_note', /^Supplier/, supplier, '2')

  await load(page, '/purchases/bounce-invoices/create')
  await choose(page, page.getByLabel('Supplier *'), supplier)
  await page.locator('.rows-editor .n-base-selection').first().click()
  await pick(page, item, item)
  for (const text of ['2', '105']) await type(page, text)
  await press(page, 'Publish')
  await page.getByRole('row', { name: /Lamp Works.*210/ }).waitFor()

  // Eight lamps at 105 are left, and the supplier owes the value of the other two.
  await load(page, '/purchases/reports/supplier-balance')
  expect(await page.getByRole('row', { name: /Lamp Works/ }).innerText()).toMatch(/1,190 EGP\s+1,400 EGP\s+-210 EGP/)
  const stock = (await api('modules/wsm/reports/item-avg-costs?branch_id=all&per_page=100')).data
  expect(stock.filter((row: any) => row.item_name === item)).toMatchObject([
    { warehouse_name: 'Cairo Main Warehouse', total_stock: 5, avg_cost: 525 },
    { warehouse_name: 'Heliopolis Shop', total_stock: 3, avg_cost: 315 },
  ])
  const balanceOf = async (search: string) => {
    const { id, parent_id } = (await api(`modules/ga/accounts/search?search=${search}`)).data[0]
    const trial = await api(`modules/ga/reports/accounts-trial-balance?branch_id=all&account_id=${parent_id}`)
    const { total_debit, total_credit } = trial.data.balances[id].finalBalance
    return total_debit - total_credit
  }
  expect(await balanceOf(supplier)).toBe(210)
  expect(await balanceOf('Inventory')).toBeCloseTo(stock.reduce((sum: number, row: any) => sum + row.avg_cost, 0))
  expect((await api('modules/pms/requests')).data[0].status).toBe('completed')
})

test.each([
  ['en', 'Preview PDF', 'Details', 'Print'],
  ['ar', 'PDF', 'تفاصيل', 'طباعة'],
] as const)('an invoice and a note are printed in %s', async (locale, preview, view, print) => {
  const page = await openPage({ as: owner(), locale, pdfViewer: true })
  await load(page, '/purchases/invoices')
  const invoice = await openedBy(page, () => fromMenu(page, /Eastgate/, preview))
  await load(page, '/wsm/transactions')
  await fromMenu(page, /20\d\d/, view)
  const note = await openedBy(page, () => press(page, print))
  for (const pdf of [invoice, note]) expect(pdf.toString('latin1')).toMatch(/^%PDF-[^]+%%EOF\s*$/)
})
