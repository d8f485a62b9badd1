import type { Page } from 'playwright-core'
import { expect, inject, test } from 'vitest'
import { choose, fromMenu, load, openPage, prepare } from './browser'

const member = (name: string) => ({ email: `${name}@demo.example`, password: inject('ownerPassword') })
const button = (within: Pick<Page, 'getByRole'>, name: string) =>
  within.getByRole('button', { name: new RegExp(`^\\W*${name}$`) })
const card = (page: Page, code: string) => page.locator('.row-cards article', { hasText: code })

/** Chooses an entry in the menu of a unit's card. */
const onCard = async (page: Page, code: string, entry: string) => {
  await card(page, code).getByRole('button', { name: 'Actions' }).click()
  await page.locator('.n-dropdown-option-body:visible', { hasText: entry }).last().dispatchEvent('click')
}

test('a unit is entered, found on the map, sent, booked, talked about, sold and invoiced', async () => {
  const { data: buyer } = await prepare('modules/common/resources/customers', {
    company_name: 'Horus Holding',
    referral: 'Website',
    country_code: 'EG',
    contacts: [{ name: 'Hala', contact_phone: '+201177009911' }],
  })

  const mona = await openPage({ as: member('mona') })
  const dialog = mona.getByRole('dialog')
  const field = (name: string) => dialog.getByRole('textbox', { name, exact: true })
  await load(mona, '/real-estates/projects')
  await button(mona, 'Add New').click()
  for (const [label, text] of Object.entries({
    Name: 'Lake Towers',
    'Owner Name': 'Ragab Selim',
    Company: 'Lake Development',
    'Area Name': 'Fayoum',
    Facilities: 'Marina',
  }))
    await field(label).fill(text)
  await button(dialog, 'Create').click()
  await mona.getByRole('row', { name: /Lake Towers.*Fayoum/ }).waitFor()

  await load(mona, '/real-estates/items')
  await button(mona, 'Add New').click()
  await field('Code').fill('LT-77')
  await choose(mona, dialog.getByRole('combobox', { name: 'Project' }), 'Lake Towers')
  await expect.poll(() => field('Owner Name').inputValue()).toBe('Ragab Selim')
  await dialog.getByLabel(/^Price/).fill('900000')
  await field('Location').fill('29.4500,30.5800')
  await button(dialog, 'Create').click()
  await card(mona, 'LT-77').getByText('Fayoum').waitFor()

  await button(mona, 'Map').click()
  await mona.getByRole('listitem').filter({ hasText: 'LT-77' }).locator('button.place').click()
  await mona.waitForTimeout(500)
  const canvas = await mona.locator('.map-canvas').boundingBox()
  await mona.mouse.click(canvas!.x + canvas!.width / 2, canvas!.y + canvas!.height / 2)
  await mona.locator('.popup-box', { hasText: 'Lake Towers' }).getByRole('button', { name: 'Edit' }).waitFor()

  await button(mona, 'Cards').click()
  await onCard(mona, 'LT-77', 'Send Unit to Customers')
  await expect.poll(() => field('Message').inputValue()).toMatch(/Code: LT-77\n.*Lake Towers\n.*For Sale/s)
  expect(await field('Message').inputValue()).not.toContain('Ragab')
  await dialog
    .getByRole('row', { name: /Horus Holding/ })
    .getByText('Send')
    .waitFor()
  await mona.keyboard.press('Escape')

  await onCard(mona, 'LT-77', 'Down Payment')
  await choose(mona, dialog.getByLabel('Customer *'), 'Horus Holding')
  await dialog.getByLabel('Start Date').click()
  await mona.locator('.dp--today').click()
  await button(dialog, 'Create').click()
  await card(mona, 'LT-77').getByText('Booked').waitFor()

  // Karim is a seller, but has no right for real estate.
  const karim = await openPage({ as: member('karim') })
  await prepare(`modules/common/resources/customers/${buyer.id}`, { ...buyer, member_id: null }, undefined, 'PUT')
  await load(karim, '/crm/calls')
  await button(karim, 'Add New').click()
  const call = karim.locator('.ts-calls-form')
  await choose(karim, call.getByLabel('Customer'), 'Horus Holding')
  await choose(karim, call.getByRole('combobox', { name: 'Result' }), 'Interested', { typed: false })
  await choose(karim, call.getByRole('combobox', { name: 'Items', exact: true }), 'PAP-A4')
  await choose(karim, call.getByRole('combobox', { name: 'Real Estate Units' }), 'LT-77')
  await button(call, 'Save').click()
  await call.getByRole('button', { name: 'Create Sales Order' }).click()

  const order = karim.getByRole('dialog', { name: /Sales Order/ })
  await order.getByTitle('Linked record').first().click()
  await karim.locator('.n-dropdown-option-body:visible', { hasText: 'Real Estate Unit' }).dispatchEvent('click')
  await choose(karim, order.locator('.rows-editor .n-base-selection').first(), 'LT-77')
  await button(order, 'Save').click()
  await order.getByText('Edit Sales Order').waitFor()

  await load(mona, '/real-estates/items')
  await button(card(mona, 'LT-77'), 'Sold').click()
  await dialog.getByText('Horus Holding').waitFor()
  await dialog.getByText('LT-77').waitFor()
  await mona.keyboard.press('Escape')

  await load(mona, '/resources/sales/orders')
  await fromMenu(mona, /Horus Holding/, 'Create Invoice')
  await mona.locator('.rows-editor').getByText('LT-77').waitFor()
})
