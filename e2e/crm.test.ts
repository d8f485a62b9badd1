/*
 * Tells one long story in which each step uses what the one before left: an imported lead becomes
 * a customer, is phoned, becomes an overdue follow-up, is visited and finally orders. The target
 * figures are read at the start and again at the end, and their growth must match what was done
 * between. The story has a suite of its own, so no other test can move those figures, and prepare
 * steps in where the screen is not the subject.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import writeExcelFile from 'write-excel-file/node'
import { choose, load, openPage, owner, ownSuite, prepare } from './browser'

const button = (within: Pick<Page, 'getByRole'>, name: string) => within.getByRole('button', { name, exact: true })
/**
 * A closed menu may still be in the page, so just visible entries count.
 */
const menu = (page: Page, entry: string) => page.locator('.n-dropdown-option:visible', { hasText: entry }).click()

test('a representative’s day on a phone: from a lead over a call and a visit to an order', async () => {
  const at = await ownSuite()
  const read = async (path: string) => (await prepare(path, undefined, at)).data
  await prepare('modules/settings', { group: 'crm', key: 'visit_location_strict', value: true }, at)
  const page = await openPage({ as: { ...owner(), email: 'karim@demo.example' }, width: 390, at, expected: /422/ })
  await page.context().grantPermissions(['geolocation'])
  // The longitude is that of the customer's location set below, so the distance depends on the
  // latitude alone.
  const standAt = (latitude: number) => page.context().setGeolocation({ latitude, longitude: 31.2 })
  const dialog = page.getByRole('dialog').last()
  const card = page.locator('article', { hasText: 'Zenith Bakery' })
  const call = page.locator('.ts-calls-form')
  const result = (name: string) => choose(page, call.getByRole('group', { name: 'Result' }), name, { typed: false })

  const achieved = async () => {
    await button(page, 'Target Achievement').click()
    const texts = await dialog.getByText(/^[\d,.]+ \/ /).allInnerTexts()
    await page.keyboard.press('Escape')
    // The commas go first, as parseFloat would read 1,250 as 1. It then stops at the space, so
    // 1,250 / 5,000 gives 1250, the achieved part. allInnerTexts does not wait, which is why both
    // callers first wait for the small ring.
    return texts.map(text => parseFloat(text.replaceAll(',', '')))
  }

  await load(page, '/crm/leads')
  await page.locator('.small-ring').waitFor()
  const [actions, sales] = await achieved()
  await page.locator('.buttons').getByRole('button', { name: 'Actions' }).click()
  await menu(page, 'Import from File')
  const buffer = await writeExcelFile([
    ['company', 'contact_phone'],
    ['Zenith Bakery', '01115550001'],
  ]).toBuffer()
  await dialog.locator('input[type=file]').setInputFiles({ name: 'leads.xlsx', mimeType: '', buffer })
  await button(dialog, 'Import').click()
  await button(card, 'Actions').click()
  await menu(page, 'Convert to Customer')
  await expect.poll(() => dialog.getByLabel('Customer Name').inputValue()).toBe('Zenith Bakery')
  const [{ id }] = await read('modules/common/resources/customers?search=zenith')
  // Without a location there would be nothing to measure the visit's distance from.
  await prepare(`modules/common/resources/customers/${id}`, { location: '30.05,31.2' }, at, 'PUT')

  await load(page, '/crm/dial?phone=111555000')
  // The address brings all but the last digit: 111555000 and 1 make the lead's number 01115550001
  // without its leading 0.
  await button(page, '1').click()
  await button(page, 'Dial').click()
  await page.getByText('A call is in progress').waitFor()
  await page.getByText('A call is in progress').waitFor({ state: 'hidden' })
  await load(page, '/crm/call-logs')
  await button(card, 'Record the result of this call').click()
  await result('Call Back')
  await call.getByLabel(/^Date/).click()
  await page.locator('.dp--today').click()
  await page.keyboard.press('Escape')
  await button(call, 'Save and Close').click()
  await button(card, 'View Action').waitFor()

  const followUp = page.getByRole('row', { name: /Zenith Bakery/ })
  await load(page, '/crm/calls/scheduled')
  await followUp.waitFor()
  const [phoned] = await read(`modules/crm/calls?customer=${id}`)
  // Nobody typed a duration into the form, so it must come from the dialled call.
  expect(phoned.duration).toBe(3)
  // Two days back in milliseconds. The follow-up was planned for today; with this date it has to
  // appear among the delayed ones.
  const date = new Date(Date.now() - 2 * 86_400_000)
  await prepare(`modules/crm/calls/${phoned.id}`, { result_data: { date } }, at, 'PUT')
  await load(page, '/crm/calls/delayed')
  await followUp.waitFor()

  await load(page, '/crm/action-plans/customers')
  // The space after 20 keeps out names that begin with a year, and there is a 20th in each month.
  const day = card.getByRole('button', { name: /^20 / })
  await day.click()
  await menu(page, 'Select')
  await button(card, 'Save').click()
  await card.locator('.planned').click()
  await menu(page, 'Action Details')
  // 0.01 degrees north of the customer is about 1,112 m, so the strict setting refuses the visit.
  // The 30.0501 further down is about 11 m away and passes.
  await standAt(30.06)
  await button(dialog, 'Start timer').click()
  await button(dialog, 'Stop timer').waitFor()
  // The server counts whole seconds.
  await page.waitForTimeout(1000)
  await button(dialog, 'Stop timer').click()
  await button(dialog, 'Create Action').click()
  await result('Resale')
  await button(call, 'Save').click()
  await page.getByText('You are 1112 m from the customer').waitFor()
  await page.mouse.move(0, 0)
  await standAt(30.0501)
  await button(call, 'Save').click()
  await card.locator('.visited').waitFor()

  await call.getByRole('button', { name: 'Create Sales Order' }).click()
  await choose(page, dialog.locator('.linked'), 'Business Laptop 14')
  await button(dialog, 'Save and Close').click()
  await call.getByRole('button', { name: 'Edit Sales Order' }).waitFor()
  // The customer now has two calls. The first in the answer must be the visit, as that one carries
  // the order.
  const [{ sales_order }] = await read(`modules/crm/calls?customer=${id}`)
  await load(page, '/crm/quick-start')
  await page.locator('.small-ring').waitFor()
  // The phone call and the visit make two actions. The sales are sums of decimals, hence closeTo,
  // and the keys 0 and 1 leave any further figures unchecked.
  expect(await achieved()).toMatchObject({ 0: actions + 2, 1: expect.closeTo(sales + sales_order.sales) })
})
