import type { Locator } from 'playwright-core'
import { expect, inject, test } from 'vitest'
import { choose, fromMenu, load, openPage, ownSuite, prepare } from './browser'

test('a printer under contract is read and gets its toner, and the invoice charges its pages once', async () => {
  const at = await ownSuite()
  const visit = async (name: string, path: string) => {
    const page = await openPage({ at, as: { email: `${name}@demo.example`, password: inject('ownerPassword') } })
    await load(page, path)
    return page
  }
  const page = await visit('owner', '/afs/contracts')
  const dialog = page.getByRole('dialog')
  const press = (name: string | RegExp, within: Locator = dialog.last()) =>
    within.getByRole('button', { name, exact: true }).first().click()
  const cell = (title: string, within: Locator = dialog) => within.locator(`td[data-title^="${title}"]`).first()
  const openContract = async () => {
    await load(page, '/afs/contracts')
    await fromMenu(page, /Nile Print House/, 'Edit')
    await dialog.getByText('Contract Invoices').waitFor()
  }

  await press(/Add New/, page.locator('.record-list'))
  await choose(page, dialog.getByLabel('Customer').first(), 'Nile Print House')
  await choose(page, dialog.getByLabel('Invoicing Period'), 'Quarterly', { typed: false })
  await press(/Add New/)
  await choose(page, cell('Item').locator('.n-base-selection'), 'Laser Printer')
  await choose(page, cell('Serial Numbers').locator('.n-base-selection'), 'PRNLS-1020')
  await cell('Cost').locator('input').fill('300')
  await press(/Extra Costs/)
  await press(/Counter Name/)
  await choose(page, cell('Counter Name').locator('.n-base-selection'), 'Black Pages')
  await cell('Counter Value').locator('input').fill('1000')
  await cell('Extra Consumption Cost').locator('input').fill('0.5')
  await press('Add')
  await dialog.waitFor({ state: 'hidden' })

  // The customer does not pay for what the machine had printed before the contract.
  const [contract] = (await prepare('modules/afs/service-contracts', undefined, at)).data
  const [{ id: contract_device_id, item_id, consumption_costs }] = contract.devices
  const unit_code = 'PRNLS-1020'
  const counters = consumption_costs.map(({ id: consumption_id }: { id: number }) => ({
    unit_code,
    consumption_id,
    contract_device_id,
    amount: 0,
  }))
  await prepare(
    'modules/afs/after-sale-services',
    {
      serviceable_id: contract.contractable_id,
      contract_id: contract.id,
      type: 'installation',
      devices: [{ item_id, device_unit_codes: [unit_code], consumption_costs: counters }],
    },
    at,
  )

  // The contract is found by a serial number, and fills in the customer and the devices.
  await load(page, '/afs/services')
  await press(/Add New/, page.locator('.record-list'))
  await choose(page, dialog.locator('.contract .n-base-selection').last(), 'PRNLS-1020')
  await press(/Extra Costs/)
  await cell('Current Consumption Amount').locator('input').fill('5000')
  await press('Save')
  const repair = dialog.locator('.repair')
  await press(/Spare Part/, repair)
  await choose(page, cell('Spare Part', repair).locator('.n-base-selection'), 'Toner Cartridge')
  await cell('Quantity', repair).locator('input:enabled').fill('2')
  await press('Confirmed as Charged', repair)
  await press('Save', repair)
  await press('Request to execute delivery note', repair)
  await repair.getByText('Ordered', { exact: true }).waitFor()

  const storekeeper = await visit('tarek', '/wsm/transactions')
  const note = storekeeper.getByRole('row', { name: /Nile Print House/ }).first()
  await choose(storekeeper, note.locator('.n-base-selection'), 'Completed', { typed: false })
  await note.getByText('Completed').waitFor()

  const lines = () => page.locator('.rows-editor tbody tr:has(> .cell)')
  await openContract()
  await press(/Create Invoice/)
  await page.waitForURL('**/sales/create')
  await expect.poll(() => lines().count()).toBe(2)
  await choose(page, page.getByLabel('Payment Type'), 'Cash', { typed: false })
  await press('Publish', page.locator('body'))
  await page.waitForURL('**/edit')
  const [invoice] = (await prepare('modules/invoices/invoices', undefined, at)).data
  expect(invoice).toMatchObject({ target_type: 'maintenance', subtotal: 1900, status: 'paid' })

  await openContract()
  await press(/Create Invoice/)
  await page.waitForURL('**/sales/create')
  await expect.poll(() => lines().count()).toBe(1)

  await load(page, '/afs/reports/client-sales')
  await page.getByRole('row', { name: /Nile Print House.*1,900/ }).waitFor()
  await load(page, '/afs/dashboard')
  await page.locator('.figure-card', { hasText: 'Service Contracts' }).getByText('4').waitFor()
})
