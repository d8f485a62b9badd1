/*
 * Takes one shipment across the order track board: it is created with a new customer, gets a sales
 * order, moves on together with two sample tracks, goes to the courier and is canceled. Each stage
 * needs what the one before it saved, so this is a single long test. The small helpers find things
 * by their visible text, and `press` aims at the last open dialog unless it is told otherwise.
 */
import { expect, test } from 'vitest'
import { choose, load, openPage, owner } from './browser'

test('a shipment for a new customer goes from its order to the courier with two others, and one is canceled', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/ot/order-tracks')
  const dialog = page.getByRole('dialog')
  // The dialog is looked up anew at each click. `exact` has no effect on a pattern, so patterns
  // serve for buttons whose name holds more than the given words.
  const press = (name: string | RegExp, within = dialog.last()) =>
    within.getByRole('button', { name, exact: true }).click()
  const tab = (name: string) => page.locator('.n-tabs-tab', { hasText: name }).click()
  const card = (customer: string | RegExp) => page.locator('article', { hasText: customer })
  const fromCard = async (customer: string, entry: string) => {
    await card(customer).first().getByRole('button').click()
    // The entry is searched in the whole page, not in the card. A dispatched event skips the
    // checks that a real click makes first, such as that the element holds still.
    await page.locator('.n-dropdown-option-body:visible', { hasText: entry }).last().dispatchEvent('click')
  }

  await page.getByRole('button', { name: 'Add New' }).click()
  await dialog.getByLabel('Customer').click()
  await page.keyboard.type('Sphinx Bakery')
  await page.locator('.smart-select-add:visible').click()
  const customer = page.getByRole('dialog', { name: 'Customer Info' })
  await choose(page, customer.getByLabel('Lead Source'), 'Facebook')
  await choose(page, customer.getByLabel('Country').first(), 'Egypt')
  await customer.getByPlaceholder('Contact Name').fill('Hala')
  await customer.getByPlaceholder('Contact Phone').fill('01012345678')
  await press('Add', customer)
  // While the customer dialog is open it may be the last one, and the next `press` would aim at
  // it.
  await customer.waitFor({ state: 'hidden' })
  await press(/Mark as Confirmed/)
  await press(/Mark as Preparing/)
  await press('Save')
  await dialog.getByText('Edit Order Track').waitFor()

  await dialog.getByText('Sales Order', { exact: true }).click()
  await choose(page, dialog.locator('.rows-editor .n-base-selection').first(), 'Lever Arch File')
  await press('Save')
  await dialog.getByRole('button', { name: 'Update', exact: true }).waitFor()
  await dialog.getByText('Order Track', { exact: true }).click()
  await press('Close')

  // The sample company already has two tracks in this step.
  await tab('Preparing')
  await card('Sphinx Bakery').waitFor()
  // `all()` does not wait but takes the boxes that are there, so the new card has to be visible
  // before.
  for (const box of await page.locator('article input').all()) await box.check()
  await press(/Confirm/, page.locator('.chosen'))
  await choose(page, dialog.getByLabel('Shipping Company'), 'Delta Express')
  await press('Confirm')
  await dialog.waitFor({ state: 'hidden' })

  await tab('Shipping Requested')
  await card('Sphinx Bakery').getByRole('checkbox').check()
  await press(/Confirm/, page.locator('.chosen'))
  for (const name of ['Shipping Starts At', 'Shipping Ends At']) {
    await dialog.getByLabel(name).click()
    await page.locator('.dp--today').click()
    await press('Select', page.locator('.dp--menu'))
  }
  await press('Confirm')
  await dialog.waitFor({ state: 'hidden' })

  await tab('On the Way')
  await fromCard('Sphinx Bakery', 'Send Details')
  const link = await dialog.getByRole('link', { name: 'Send' }).getAttribute('href')
  // `decodeURIComponent` leaves a plus as it is, so these become spaces first. The phone
  // 01012345678 is expected as 201012345678, with the country code in place of the leading zero,
  // and `[^]*` also spans line breaks.
  expect(decodeURIComponent(link!.replaceAll('+', ' '))).toMatch(
    /201012345678[^]*Dear Sphinx Bakery,[^]*Lever Arch File/,
  )
  await page.keyboard.press('Escape')

  await fromCard('Sphinx Bakery', 'Edit')
  await choose(page, dialog.getByLabel('Cancellation Reason'), 'Wrong Address', { typed: false })
  await press('Cancel Order')
  await press('Update and Close')
  await dialog.waitFor({ state: 'hidden' })
  await card('Sphinx Bakery').locator('.canceled').waitFor()

  // The sample company already has three of them.
  await load(page, '/ot/reports/canceled-shipping-statistics')
  // Three and the one canceled above make 4; the space after it keeps 40 from matching.
  await page.getByRole('row', { name: /^Total 4 / }).waitFor()
})
