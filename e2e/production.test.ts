import { expect, inject, test, vi } from 'vitest'
import { choose, load, openPage, ownSuite } from './browser'

test('a sales order becomes a request, an order and a run; its desks are accepted into stock and reviewed', async () => {
  const at = await ownSuite()
  const visit = async (name: string, path: string) => {
    const page = await openPage({ at, as: { email: `${name}@demo.example`, password: inject('ownerPassword') } })
    await load(page, path)
    const dialog = page.getByRole('dialog')
    return {
      page,
      dialog,
      press: (name: string | RegExp) => dialog.last().getByRole('button', { name, exact: true }).click(),
      async act(row: string, entry: string) {
        const menu = page.locator('tbody tr', { hasText: row }).first().getByRole('button').last()
        // Once, on a busy machine, the menu was not there after the click.
        const open = async () => {
          await menu.click()
          await page.getByRole('menuitem', { name: entry }).click({ timeout: 5000 })
        }
        await vi.waitFor(open, { timeout: 60_000 })
      },
    }
  }

  const seller = await visit('karim', '/resources/sales/orders')
  await seller.page.locator('tbody tr').first().getByRole('button').last().click()
  await seller.page.getByRole('menuitem', { name: 'Create Request' }).click()
  await seller.dialog.getByLabel('Notes').fill('As light as possible')
  await seller.press('Create')
  await seller.dialog.waitFor({ state: 'hidden' })

  const workshop = await visit('tarek', '/prod/requests')
  await workshop.act('Pending', 'Create Production Order')
  const { page, dialog } = workshop
  await dialog.getByLabel('Title').fill('Desks of the journey')
  await choose(page, dialog.getByLabel('Production Line'), 'ورشة القاهرة', { typed: false })
  await choose(page, dialog.getByLabel('Warehouse'), 'Cairo Main Warehouse', { typed: false })
  await dialog.getByLabel('Ends At').click()
  await page.locator('.dp--today').click()
  // The form may begin with several items; the test makes only desks.
  while ((await dialog.locator('.rows-editor .n-base-selection').count()) > 1)
    await dialog.locator('.rows-editor').getByRole('button', { name: 'Remove' }).last().click()
  await choose(page, dialog.locator('.rows-editor .n-base-selection').first(), 'DSK-14')
  await dialog.locator('.rows-editor input').last().fill('2')
  await workshop.press('Save as Draft')
  await dialog.waitFor({ state: 'hidden' })
  await workshop.act('Desks of the journey', 'Edit')
  await workshop.press('Edit')
  await dialog.waitFor({ state: 'hidden' })

  const row = page.locator('tbody tr', { hasText: 'Desks of the journey' })
  await workshop.act('Desks of the journey', 'Run')
  await row.getByText('The production order is running').waitFor()
  await workshop.act('Desks of the journey', 'Finish & Create F.G Receipt')
  await row.getByText('Completed').waitFor()

  await load(page, '/prod/orders-receipts')
  await workshop.act('Desks of the journey', 'View')
  await workshop.press('Mark as Completed')
  await dialog.waitFor({ state: 'hidden' })
  await row.getByText('Completed').waitFor()

  await load(page, '/prod/orders')
  await workshop.act('Desks of the journey', 'Edit')
  await workshop.press('Start Quality Review')
  // Only reviewers can approve it.
  await dialog.getByText('Quality Review', { exact: true }).nth(1).waitFor()
  expect(await dialog.getByText('Approve the review').count()).toBe(0)

  const reviewer = await visit('layla', '/quality/prod-orders')
  await reviewer.act('Desks of the journey', 'View')
  await reviewer.press('Approve the review')
  await reviewer.dialog.getByText('Approved').waitFor()

  await load(page, '/prod/reports/items-prod-sales')
  const produced = page.locator('tbody tr', { hasText: 'DSK-14' })
  expect(await produced.innerText()).toContain('ورشة القاهرة')
  expect(await produced.locator('.line').nth(1).innerText()).toBe('5')
})
