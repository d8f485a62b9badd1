import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { load, openPage, owner, prepare } from './browser'

const account = { email: 'salma@staff.example', password: 'Felucca-2026' }

/** A member who has only what the permission set gives. */
const hire = async (permission_set_id: number) => {
  const person = { first_name: 'Salma', last_name: 'Aziz', phone_number: '+201000003000', ...account }
  const { data: user } = await prepare('modules/common/resources/users', person)
  await prepare('modules/team/members', { user_id: user.id, permission_set_id, skip_invite: true })
}

const card = (page: Page, name: string) => page.locator('article', { hasText: name })
const below = (page: Page, name: string) =>
  page
    .locator('li', { has: card(page, name) })
    .last()
    .locator('ul')
    .first()

/** Follows the target, which gives way to what comes near it, as a hand does. */
const drag = async (page: Page, from: Locator, to: Locator) => {
  await from.hover()
  await page.mouse.down()
  for (let look = 0; look < 4; look++) {
    const { x, y, width, height } = (await to.boundingBox())!
    await page.mouse.move(x + width / 2 + look, y + height / 2, { steps: 10 })
    await page.waitForTimeout(250)
  }
  await page.mouse.up()
}

/** What the server says when the page's user creates something, whatever the page offers him. */
const create = (page: Page, path: string, name: string) =>
  page.evaluate(
    async ([address, body]) => {
      const headers = {
        'content-type': 'application/json',
        'tenant-key': localStorage.qv_tenant_key,
        authorization: `Bearer ${JSON.parse(localStorage.qv_tenant_auth)}`,
      }
      return (await fetch(`/tenancy/modules/team/${address}`, { method: 'POST', headers, body })).status
    },
    [path, JSON.stringify({ name })],
  )

test('a member with a permission set does what it allows, and is refused the rest by the server too', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/team/permission-sets')
  await page.getByRole('button', { name: 'Add New' }).click()
  const form = page.getByRole('dialog')
  await form.getByLabel('Name').fill('Dispatch')
  await form.getByText('Apps And Permissions').click()
  const rights = ['View other members', 'Edit other members', 'View teams', 'Create teams']
  for (const right of ['Order Tracks', 'Shared Resources', ...rights])
    await form.getByRole('switch', { name: right }).click()
  const answer = page.waitForResponse(response => response.request().method() === 'POST')
  await form.getByRole('button', { name: 'Add' }).click()
  await page.getByRole('row', { name: /Dispatch.*Order Tracks.*Shared Resources/ }).waitFor()
  await hire((await (await answer).json()).data.id)

  const member = await openPage({ as: account, expected: /403/ })
  await load(member, '/team/teams')
  await member.getByRole('button', { name: 'Create team' }).click()
  await member.getByPlaceholder('Name').fill('Drivers')
  await member.getByTitle('Save').click()
  await card(member, 'Drivers').getByRole('heading').waitFor()
  expect(await member.getByRole('button', { name: 'Edit Team Structure' }).count()).toBe(0)
  expect(
    await member
      .locator('article')
      .getByTitle(/Edit|Delete/)
      .count(),
  ).toBe(0)
  expect([await create(member, 'teams', 'Riders'), await create(member, 'members', 'Ali')]).toEqual([200, 403])
  await load(member, '/team/data-filters')
  await member.getByRole('heading', { name: 'Access denied' }).waitFor()
})

test('teams are moved about, and a card that is saved meanwhile leaves the moves alone', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/team/teams')
  await drag(page, card(page, 'Support').locator('.drag-handle'), below(page, 'Warehouse'))
  await below(page, 'Warehouse').getByText('Support').waitFor()

  await card(page, 'Finance').getByTitle('Edit').click()
  await page.getByPlaceholder('Name').fill('Accounts')
  await page.keyboard.press('Enter')
  await card(page, 'Accounts').getByRole('heading').waitFor()
  await below(page, 'Warehouse').getByText('Support').waitFor()
  await page.getByRole('button', { name: 'Edit Team Structure' }).click()
  await page.getByText('Saved successfully').last().waitFor()

  await load(page, '/team/teams')
  await below(page, 'Warehouse').getByText('Support').waitFor()
  await card(page, 'Accounts').waitFor()
})
