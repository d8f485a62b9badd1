/*
 * Plays the handling of calls in a browser and checks the outcome on the server through prepare.
 * The first test changes data, so it takes a suite of its own and hands `at` to openPage, load's
 * page and its prepare calls alike; its later parts build on the call that the earlier ones saved.
 * The second test saves nothing and compares the list before and after a dialog was opened over
 * it.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { choose, dismissNotices, load, openPage, owner, ownSuite, prepare } from './browser'

const member = (name: string) => ({ ...owner(), email: `${name}@demo.example` })
const button = (within: Pick<Page, 'getByRole'>, name: string) => within.getByRole('button', { name, exact: true })

test('a representative makes good a missed follow-up by a visit, and answers his leader', async () => {
  const at = await ownSuite()
  await prepare('modules/settings', { group: 'crm', key: 'visit_location_strict', value: true }, at)
  const page = await openPage({ as: member('karim'), width: 390, at, expected: /422/ })
  await page.context().grantPermissions(['geolocation'])
  // A hundredth of a degree of latitude is about 1,112 m, the distance in the heading below, which
  // puts the customer near latitude 30.0609. The later position, 30.061, is then about 11 m away,
  // and the same form can be saved.
  await page.context().setGeolocation({ latitude: 30.0709, longitude: 31.2197 })
  await load(page, '/crm/calls/delayed')

  await page
    .getByRole('row', { name: /Cedar Software/ })
    .getByRole('button')
    .nth(2)
    .click()
  const form = page.locator('.ts-calls-form')
  await form.getByText('Cedar Software').waitFor()
  await form.locator('.n-radio-button', { hasText: 'Visit' }).click()
  await choose(page, form.getByRole('combobox', { name: 'Result' }), 'Not Interested', { typed: false })
  await form.getByLabel('Notes').fill('Met George at the door')
  await button(form, 'Save').click()

  await page.locator('.n-notification').getByText('Compare Locations').click()
  const maps = page.getByRole('dialog', { name: 'Compare Locations' })
  await maps.getByRole('heading', { name: /1,112/ }).waitFor()
  await page.keyboard.press('Escape')
  await maps.waitFor({ state: 'hidden' })

  await page.context().setGeolocation({ latitude: 30.061, longitude: 31.2197 })
  await button(form, 'Save').click()
  await form.getByRole('button', { name: 'Create Sales Order' }).waitFor()
  await form.getByLabel('Notes').fill('Met George at his desk')
  // The changed note is not saved yet, so the form asks for a save first, and the click on the
  // invoice button leads to a question. Keep Editing must leave the form open with the new note in
  // it.
  await form.getByRole('button', { name: 'Save First' }).waitFor()
  await form.getByRole('button', { name: 'Create Invoice' }).click()
  await button(page, 'Keep Editing').click()
  await button(form, 'Update and Close').click()
  await form.waitFor({ state: 'hidden' })
  const { data: calls } = await prepare('modules/crm/calls?customer_name=Cedar&result=not_interested', undefined, at)
  // An array in toMatchObject must have the same length, so there is exactly one such call: the
  // refused save left none behind, and the update changed the saved call instead of adding
  // another.
  expect(calls).toMatchObject([{ is_visit: true, notes: 'Met George at his desk', location: { lat: 30.061 } }])
  expect((await prepare('modules/crm/delayed-actions?title=Cedar', undefined, at)).total).toBe(0)

  await page.getByRole('button', { name: /^Notifications/ }).click()
  await page.getByText('Can we promise delivery').click()
  const drawer = page.locator('.n-drawer')
  await dismissNotices(page)
  await drawer.getByRole('button', { name: /Reply to Mona/i }).click()
  await drawer.locator('[contenteditable=true]').fill('Yes, Tarek has them in stock.')
  await button(drawer, 'Publish').click()
  await drawer.locator('article', { hasText: 'Tarek has them in stock' }).getByText('Mona Adel').waitFor()
  expect((await prepare('modules/crm/unanswered-calls?customer_name=Lotus', undefined, at)).total).toBe(0)

  const [{ id, model_name }] = calls
  // The thread's key is the base64 of id and model name. Base64 may hold +, / and =, so it is
  // encoded for the path: 7~~Call becomes N35+Q2FsbA== and then N35%2BQ2FsbA%3D%3D.
  const thread = `modules/team/comments/${encodeURIComponent(btoa(`${id}~~${model_name}`))}`
  for (let count = 1; count <= 17; count++) await prepare(thread, { body: `Question ${count}.` }, at)
  await load(page, '/crm/calls/unanswered')
  await page
    .getByRole('row', { name: /Cedar Software/ })
    .first()
    .getByRole('button', { name: /Comments/ })
    .click()
  await drawer.getByText('Question 3.').scrollIntoViewIfNeeded()
  await drawer.getByText('Question 1.').waitFor()
})

test("one customer's calls open over the leader's list and leave it as it was", async () => {
  const page = await openPage({ as: member('mona') })
  await load(page, '/crm/calls')
  const cards = page.locator('.app-page article')
  await cards.first().waitFor()
  const before = await cards.locator('.company').allInnerTexts()
  // If the list showed a single customer, the dialog's check below would pass even without a
  // filter.
  expect(new Set(before).size).toBeGreaterThan(3)

  await cards.first().locator('dd').getByRole('button').click()
  const names = page.getByRole('dialog', { name: before[0] }).locator('.company')
  await names.first().waitFor()
  expect(new Set(await names.allInnerTexts())).toEqual(new Set([before[0]]))
  expect(await cards.locator('.company').allInnerTexts()).toEqual(before)
})
