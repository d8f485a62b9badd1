/*
 * Covers the records around customers: import, entry by hand, export, the map, prices by category,
 * and the fields of the form. Expected values follow from what each test puts in, such as a phone
 * number that belongs to another member's customer or a price and a rate. Two of the tests open
 * the program as two users, to show that what one does reaches the other. The last one changes the
 * form for everybody and therefore has a suite of its own.
 */
import type { Page, Route } from 'playwright-core'
import { readSheet } from 'read-excel-file/node'
import { expect, test } from 'vitest'
import writeExcelFile from 'write-excel-file/node'
import { choose, dismissNotices, load, openPage, owner, ownSuite, prepare } from './browser'

/**
 * The workbook is built in memory, in the shape that setInputFiles takes, so no file has to lie on
 * the disk.
 */
const spreadsheet = async (rows: string[][]) => ({
  name: 'customers.xlsx',
  mimeType: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  buffer: await writeExcelFile(rows).toBuffer(),
})

const search = (page: Page, text: string) => page.getByRole('textbox', { name: 'Search' }).fill(text)
/**
 * Returns a polling assertion and not the names, so a caller has to go on with toEqual and await
 * that; the list is then read again until it fits or time runs out.
 */
const names = (page: Page) => expect.poll(() => page.locator('tbody tr td:nth-child(3) bdi').allInnerTexts())

test('customers are imported, added by a representative, and exported', async () => {
  const page = await openPage({ as: owner(), expected: /422/ })
  await load(page, '/resources')
  const dialog = page.getByRole('dialog')

  await page.getByRole('button', { name: 'Import', exact: true }).click()
  const send = async (category: string) => {
    // A member can be given by name or by email; the export below shows both as names.
    const rows = [
      ['company_name', 'contact_phone', 'Customer Category', 'Member'],
      ['Zenith Bakery', '01115550001', 'Retail', 'Sara Mostafa'],
      ['Zenith Garage', '01115550002', category, 'karim@demo.example'],
    ]
    await dialog.locator('input[type=file]').setInputFiles(await spreadsheet(rows))
    await dialog.getByRole('button', { name: 'Import', exact: true }).click()
  }
  await send('Holesale')
  // The heads are row 1, so Zenith Garage with its misspelt category is row 3. The dialog stays
  // open, and the second send puts the corrected file into it.
  await dialog.getByText('Row 3: Customer Category').waitFor()
  await send('Wholesale')
  await dialog.waitFor({ state: 'hidden' })
  await search(page, 'zenith')
  // Exactly two names also show that the refused file left nothing behind: its good row would
  // otherwise appear as a second Zenith Bakery.
  await names(page).toEqual(['Zenith Garage', 'Zenith Bakery'])

  const karim = await openPage({ as: { ...owner(), email: 'karim@demo.example' }, expected: /422/ })
  await load(karim, '/resources/customers')
  await karim.getByRole('button', { name: 'Add New' }).click()
  const form = karim.getByRole('dialog')
  await form.getByLabel('Customer Name').fill('Zenith Clinic')
  await choose(karim, form.getByLabel(/^Status/), 'Prospect')
  await choose(karim, form.getByLabel('Customer Sub-Status'), 'Contacted')
  await form.getByRole('button', { name: 'Add Contact' }).click()
  const phones = form.locator('input[type=tel]')
  for (const [index, name] of ['Salma Anwar', 'Hazem Anwar'].entries()) {
    await form.getByPlaceholder('Contact Name').nth(index).fill(name)
    // The second number is that of Zenith Bakery, which belongs to Sara, so Karim's entry is
    // refused. The next try, 0002, is that of Zenith Garage, his own customer: there the form
    // names the customer and lets him decline. 0004 is free, and the customer is added.
    await phones.nth(index).fill(['0111 555 0003', '0111 555 0001'][index])
  }
  await choose(karim, form.getByLabel(/^Country/).last(), 'Egypt')
  await choose(karim, form.getByLabel('Referral Source'), 'Hotline')
  const add = form.getByRole('button', { name: 'Add', exact: true })
  await add.click()
  await karim.getByText('in use for a customer of another member').first().waitFor()
  await phones.nth(1).fill('0111 555 0002')
  await add.click()
  await form.getByRole('alert').getByText('Zenith Garage').waitFor()
  await form.getByRole('button', { name: /No,? Thanks/i }).click()
  await phones.nth(1).fill('0111 555 0004')
  await add.click()
  await form.waitFor({ state: 'hidden' })
  await search(karim, 'zenith')
  // Zenith Bakery is missing here, as a representative does not find the customers of another
  // member.
  await names(karim).toEqual(['Zenith Clinic', 'Zenith Garage'])
  // Hazem is a contact and no customer, so the search must look into the contacts as well.
  await search(karim, 'hazem')
  await names(karim).toEqual(['Zenith Clinic'])

  await page.getByRole('button', { name: 'Export' }).click()
  await dialog.getByRole('button', { name: 'Select Columns' }).click()
  // Clicks away all columns but three. The event is sent straight to the element, so a checkbox
  // needs no scrolling into view.
  for (const column of await dialog.getByRole('group').last().getByRole('checkbox').all())
    if (!['Customer Name', 'Contact Phone', 'Member'].includes((await column.innerText()).trim()))
      await column.dispatchEvent('click')
  // Not awaited yet: the wait has to begin before the click that starts the download.
  const download = page.waitForEvent('download')
  await dialog.getByRole('button', { name: 'Export', exact: true }).click()
  // The owner's list is still filtered by zenith from the search above, and the export keeps to
  // that. It also holds the customer that Karim added since, with both phone numbers in one cell.
  expect(await readSheet(await (await download).path())).toEqual([
    ['Customer Name', 'Contact Phone', 'Member'],
    ['Zenith Clinic', '+201115550003, +201115550004', 'Karim Fathy'],
    ['Zenith Garage', '+201115550002', 'Karim Fathy'],
    ['Zenith Bakery', '+201115550001', 'Sara Mostafa'],
  ])
})

test('a customer far away is on the map with the user in its middle, whose place a field can take', async () => {
  const { data: customer } = await prepare('modules/common/resources/customers', {
    company_name: 'Far Lighthouse',
    country_code: 'EG',
    referral: 'other',
    location: '31.2,31.25',
    contacts: [{ name: 'Maged', contact_phone: '+201115550077' }],
  })
  const page = await openPage({ as: owner() })
  await page.context().grantPermissions(['geolocation'])
  // The longitude is the customer's own, and the latitude is 1.1 degrees less, about 122 km. The
  // customer therefore lies straight above the user, and both are found on the vertical middle
  // line of the map.
  await page.context().setGeolocation({ latitude: 30.1, longitude: 31.25 })
  await load(page, `/crm/customer-map/${customer.id}`)

  const map = page.locator('.map-canvas')
  const { width, height } = (await map.boundingBox())!
  const boxAt = async (y: number) => {
    // The map takes time to draw its points, so each poll moves the mouse there again and reads
    // the box anew.
    await map.hover({ position: { x: width / 2, y } })
    return page.locator('.popup-box').innerText()
  }
  await expect.poll(() => boxAt(height / 2)).toContain('Your Location')
  await expect.poll(() => boxAt(40)).toContain('Far Lighthouse')

  await load(page, '/resources/suppliers')
  await page.getByRole('button', { name: 'Add New' }).click()
  await page.getByRole('button', { name: 'Use My Location' }).click()
  // Latitude first and no space, the same form in which the location was sent above.
  await expect.poll(() => page.locator('.geo-location-input input').inputValue()).toBe('30.1,31.25')
})

test('the prices of a new category are set by the bulk rule', async () => {
  await prepare('modules/common/customers/categories', {
    translations: { en: { name: 'Schools' }, ar: { name: 'مدارس' } },
  })
  await prepare('modules/common/resources/items', { name: 'Zenith Chalk', price: 80 })
  const page = await openPage({ as: owner() })
  await load(page, '/resources/item-pricing')
  await page.getByRole('button', { name: 'Bulk Price Update: Schools' }).click()
  const dialog = page.getByRole('dialog')
  for (const [field, option] of [
    ['Calculate From', 'Base Price'],
    ['Type', 'Multiply'],
  ]) {
    await dialog.getByRole('combobox', { name: field }).click()
    await page.locator('.n-base-select-option:visible', { hasText: option }).click()
  }
  await dialog.getByLabel('Rate').fill('0.85')
  // Leaves the field, so that the typed rate is taken over before Apply is clicked.
  await dialog.getByLabel('Rate').blur()
  await dialog.getByRole('button', { name: 'Apply' }).click()
  const price = page.getByRole('row', { name: 'Zenith Chalk' }).getByRole('textbox', { name: 'Schools' })
  // The base price times the rate: 80 x 0.85 = 68.
  await expect.poll(() => price.inputValue()).toBe('68')
})

test('a field that the owner hides is gone for everybody once that is saved, however often it fails', async () => {
  const at = await ownSuite()
  const openForm = async (email = owner().email) => {
    const page = await openPage({ as: { ...owner(), email }, at, expected: /500/ })
    await load(page, '/resources/customers')
    await page.getByRole('button', { name: 'Add New' }).click()
    const form = page.getByRole('dialog')
    // The form has to be there before the fields are counted, since count does not wait and would
    // find 0 in an empty dialog too.
    await form.getByLabel('Customer Name').waitFor()
    const editor = form.getByRole('button', { name: 'Interface Editor' })
    return { page, form, editor, category: form.getByText('Customer Category', { exact: true }) }
  }
  const { page, form, editor, category } = await openForm()
  await category.waitFor()
  // Only a POST fails; reading the settings goes on as usual. The route is set after the form has
  // opened.
  const fail = (route: Route) =>
    route.request().method() === 'POST' ? route.fulfill({ status: 500, json: {} }) : route.continue()
  await page.route('**/modules/settings', fail)
  await editor.click()
  const block = form.locator('.bg-body-secondary', { hasText: 'Customer Category' })
  await block.getByRole('button', { name: 'Show or hide this content' }).click()
  // The first click on the editor begins the editing, and this one ends it and saves. The save
  // fails, yet the field must vanish from the owner's form.
  await editor.click()
  await category.waitFor({ state: 'detached' })
  await page.unroute('**/modules/settings', fail)
  await dismissNotices(page)
  await editor.click()
  const saved = page.waitForResponse(response => response.request().method() === 'POST')
  // Nothing was changed since the failure, but closing the editor again must still send the
  // settings. Had the form forgotten the unsaved change, no POST would come and the wait would
  // time out.
  await editor.click()
  await saved

  const seller = await openForm('karim@demo.example')
  // The field is gone for a colleague who opens the form afresh, so the change did reach the
  // server. He is not offered the editor either.
  expect(await seller.category.count()).toBe(0)
  expect(await seller.editor.count()).toBe(0)
})
