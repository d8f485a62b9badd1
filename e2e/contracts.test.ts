/*
 * Follows two kinds of agreement from their making to the paper or order that results. The first
 * test builds a chain in which each link needs the one before: a field, a template that mentions
 * it, a contract that fills it in, and the print. The second sets up customer, item, consumable
 * and plan directly through prepare, then uses the plan up in the browser. Both get their customer
 * from newCustomer, under different names and phone numbers.
 */
import { expect, test } from 'vitest'
import { choose, fromMenu, load, openedBy, openPage, owner, prepare } from './browser'

const newCustomer = (company_name: string, contact_phone: string) =>
  prepare('modules/common/resources/customers', {
    company_name,
    referral: 'Website',
    country_code: 'EG',
    contacts: [{ name: 'Nadia Samir', contact_phone }],
  })

test('a contract is made from a template with a custom field, and printed', async () => {
  await newCustomer('Lotus Towers', '+201177001122')
  const page = await openPage({ as: owner(), pdfViewer: true })
  const dialog = page.getByRole('dialog')
  // Dialogs open over the page and over each other, so the last match is taken as the button of
  // the topmost one. The name is matched as a part: Save would also find Save and Close.
  const button = (name: string) => page.getByRole('button', { name }).last()

  await load(page, '/crm/contracts/fields')
  await button('Add New').click()
  await dialog.getByLabel('Arabic Name').fill('موقع الحملة')
  await dialog.getByLabel('English Name').fill('Campaign Site')
  await choose(page, dialog.getByLabel('Contract Type'), 'Marketing')
  await dialog.getByRole('switch', { name: 'Required' }).click()
  await button('Save').click()
  await page.getByRole('dialog', { name: 'Edit Contract Field' }).getByRole('button', { name: 'Close' }).first().click()
  await page.getByRole('row', { name: /Campaign Site/ }).waitFor()

  await load(page, '/crm/contracts/templates')
  await button('Add New').click()
  await page.getByLabel('Name').fill('Campaign Agreement')
  await page.locator('.n-tabs-tab', { hasText: 'Template' }).click()
  await page.locator('.jodit-wysiwyg').click()
  // Each typed text ends in @ and a part of a label, in the middle of it (Company) or in another
  // case and with a space (campaign site). Enter takes the highlighted entry, so the test first
  // waits until the right one is highlighted; otherwise a wrong placeholder could go into the
  // template.
  for (const [typed, label] of [
    ['For @Company', 'Customer Company Name'],
    ['at @campaign site', 'Campaign Site'],
    ['from @Start', 'Start Date'],
  ]) {
    await page.keyboard.type(typed)
    await page.locator('li.chosen', { hasText: label }).waitFor()
    await page.keyboard.press('Enter')
  }
  await button('Save and Return').click()
  await page.getByRole('cell', { name: 'Campaign Agreement' }).waitFor()

  await load(page, '/crm/contracts/marketing')
  await button('Add New').click()
  await choose(page, dialog.getByLabel('Customer'), 'Lotus Towers')
  await choose(page, dialog.getByLabel('Contract Template'), 'Campaign Agreement')
  await dialog.getByLabel('Start Date').click()
  await page.locator('.dp--today').click()
  await button('Create').click()
  // Campaign Site was made a required field above and is still empty, so the contract is refused
  // and the dialog stays open for the next steps.
  await dialog.getByText('required').waitFor()

  // The user can define a new field in the form itself, and drag it before the other fields.
  await button('Edit').click()
  await button('Add New').click()
  await dialog.getByLabel('Arabic Name').fill('اللون')
  await dialog.getByLabel('English Name').fill('Colour')
  // Without exact, Type would also match a label such as Contract Type.
  await choose(page, dialog.last().getByLabel('Type', { exact: true }), 'List')
  await dialog.getByText('Options').click()
  await button('Add New').click()
  await dialog.getByPlaceholder('Display name').fill('Red')
  await dialog.getByPlaceholder('Value').fill('r')
  await dialog.last().getByText('Info', { exact: true }).click()
  await button('Save and Close').click()
  const handles = dialog.locator('.drag-handle')
  // The drag is split into eight mouse moves, because a sortable list follows the pointer's moves
  // and could miss a single jump.
  await dialog.locator('.head', { hasText: 'Colour' }).locator('.drag-handle').dragTo(handles.first(), { steps: 8 })
  await button('Save Order').click()
  const firstField = async () => (await prepare('modules/crm/contracts/fields')).data[0]
  // The new order is read from the server and not from the form, and it is polled because the
  // click on Save Order does not wait for the request to end.
  await expect
    .poll(firstField)
    .toMatchObject({ name: { en: 'Colour' }, options: { selectable: [{ key: 'Red', value: 'r' }] } })
  await button('Done').click()

  // The value looks like a tag on purpose. The printed text below has to show it literally, which
  // fails if it is put into the page as markup.
  await dialog.getByLabel('Campaign Site').fill('<Gate 4>')
  await button('Create').click()

  await fromMenu(page, /Lotus Towers/, 'Print')
  await page.getByText(/^For\sLotus Towers\sat\s<Gate 4>\sfrom\s\d{4}\/\d\d\/\d\d\s*$/).waitFor()
  const pdf = await openedBy(page, () => dialog.getByRole('button', { name: 'Print' }).click())
  // Latin1 turns each byte into one character, so the binary file can be searched as text. The \b
  // keeps /Type /Pages, the node above the pages, out of the count, so exactly one page is
  // required.
  expect(pdf.toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(1)
})

test('a session beyond its plan is refused, and the plan begins an order', async () => {
  const { data: customer } = await newCustomer('Acacia Clinic', '+201177001133')
  const { data: item } = await prepare('modules/common/resources/items', {
    name: 'Calibration',
    code: 'SRV-CA',
    price: 200,
    is_service: true,
  })
  const { data: consumable } = await prepare('modules/crm/sessions/consumables', { name: 'Probe' })
  const items = (consumption: number) => [{ item_id: item.id, consumable_id: consumable.id, consumption }]
  const { data: plan } = await prepare('modules/crm/sessions/plans', { customer_id: customer.id, items: items(5) })

  const page = await openPage({ as: owner(), expected: /422/ })
  await load(page, '/crm/sessions/plans')
  await fromMenu(page, /Acacia Clinic/, 'Edit')
  await page.getByRole('button', { name: 'Create Session' }).click()
  const session = page.getByRole('dialog', { name: 'Create Session' })
  const [amount, save] = [session.getByLabel('Consumption'), session.getByRole('button', { name: 'Save' })]
  await choose(page, session.locator('.smart-select').first(), 'Probe')
  await choose(page, session.locator('.smart-select').last(), 'Calibration')
  // The plan allows 5, so 5.01 is just too much, and the form itself must notice it before
  // anything is sent.
  await amount.fill('5.01')
  await session.getByText('This is more than the plan still allows.').waitFor()
  expect(await save.isDisabled()).toBe(true)

  // A colleague uses a part of the plan meanwhile.
  await amount.fill('5')
  // This goes past the open form, which still believes that 5 are left. The form therefore accepts
  // 5, and the server has to refuse it: 5 - 2 leaves 3.
  await prepare('modules/crm/sessions', { plan_id: plan.id, starts_at: new Date(), items: items(2) })
  await save.click()
  await session.getByText('The plan allows only 3 more of this item').waitFor()
  await amount.fill('3')
  await save.click()
  await page.getByText('Consumption: 5 / 5').waitFor()
  // count does not wait, so this relies on the line above: once 2 + 3 = 5 of 5 are shown, the plan
  // is used up and must offer no further session.
  expect(await page.getByRole('button', { name: 'Create Session', exact: true }).count()).toBe(0)

  await page.getByRole('button', { name: 'Create Sales Order' }).click()
  const order = page.getByRole('dialog', { name: 'Create Sales Order' })
  // The order takes over the plan's items: 5 at a price of 200 make 1,000.
  await order.getByText('1,000 EGP').first().waitFor()
})
