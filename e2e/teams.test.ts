/*
 * Tests the chart of teams: what a member with few rights can do there, how dragging changes the
 * tree, and what happens to a name that is only half entered. `hire` creates the member for the
 * first test, and `create` sends requests with that member's own login. For the second test,
 * `drag` moves the cards with the mouse and `shape` turns the drawn tree into one line of text, so
 * that a move can be checked by comparing strings.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { choose, load, openPage, owner, prepare } from './browser'

/**
 * `hire` creates the user with these values and the first test logs in with them, so both must use
 * the same object.
 */
const account = { email: 'salma@staff.example', password: 'Felucca-2026' }

/** A member who has only the rights of the given set. */
const hire = async (permission_set_id: number) => {
  const person = { first_name: 'Salma', last_name: 'Aziz', phone_number: '+201000003000', ...account }
  const { data: user } = await prepare('modules/common/resources/users', person)
  await prepare('modules/team/members', { user_id: user.id, permission_set_id, skip_invite: true })
}

/**
 * `hasText` also finds parts of a text and ignores case. A name has to occur in one card only, or
 * the actions on that card fail.
 */
const card = (page: Page, name: string) => page.locator('article', { hasText: name })
/** The teams of the chart as text, for example "Company(Sales Stock)". */
const shape = (page: Page) =>
  page.evaluate(`(function row(list) {
    return [...list.children].map(({ firstElementChild: team, lastElementChild: below }) =>
      team.querySelector('h2')?.textContent + (below.children.length ? '(' + row(below) + ')' : '')).join(' ')
  })(document.querySelector('.teams'))`)

/** Drags a team to a point near the upper left corner of a card. `right` and `down` are the distances. */
const drag = async (page: Page, name: string, near: string, right: number, down: number) => {
  await card(page, name).locator('.drag-handle').hover()
  await page.mouse.down()
  // Near an edge the chart moves while the pointer stands still. This waits until it has stopped.
  const drift = async () => {
    // The position is read anew on each try, because the target may have moved since the last one.
    const { x, y } = (await card(page, near).boundingBox())!
    await page.mouse.move(x + right, y + down, { steps: 5 })
    // The first callback still runs before its frame is painted, so the second one makes sure that
    // a frame has passed.
    await page.evaluate('new Promise(drawn => requestAnimationFrame(() => requestAnimationFrame(drawn)))')
    const now = (await card(page, near).boundingBox())!
    // The distance that the card has moved meanwhile. From (300, 200) to (303, 204) it is 5, so
    // the poll tries again, and only 0 lets the team be dropped.
    return Math.hypot(now.x - x, now.y - y)
  }
  await expect.poll(drift).toBe(0)
  await page.mouse.up()
}

/** What the server answers when the user creates something, even if the page does not offer that to him. */
const create = (page: Page, path: string, name: string) =>
  page.evaluate(
    async ([address, body]) => {
      // The key and the token come from the storage of the page, so the server judges the request
      // by the rights of whoever is logged in there. The token is stored as JSON and has to be
      // parsed first.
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
    await form.getByRole('switch', { name: right }).first().click()
  // Takes the first answer to a POST from here on, which must be that of the new set, since its id
  // is passed to `hire`.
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
  // `count()` does not wait, so this check comes after the new card is drawn. Before that, zero
  // would prove nothing.
  expect(await member.getByRole('button', { name: 'Edit Team Structure' }).count()).toBe(0)
  expect(
    await member
      .locator('article')
      .getByTitle(/Edit|Delete/)
      .count(),
  ).toBe(0)
  // The set contains "Create teams" but no right to add members, so the same kind of request
  // succeeds once and is refused once.
  expect([await create(member, 'teams', 'Riders'), await create(member, 'members', 'Ali')]).toEqual([200, 403])
  await load(member, '/team/data-filters')
  await member.getByRole('heading', { name: 'Access denied' }).waitFor()
})

test('the owner adds a team and moves teams about, and a card that is saved meanwhile leaves the moves alone', async () => {
  const page = await openPage({ as: owner() })
  const chart = (part: string) => expect.poll(() => shape(page)).toContain(part)
  await load(page, '/team/teams')
  // 300 pixels down is far below the top of the card, and the team lands under Warehouse. The next
  // drag stays near the left edge of Sales, and Finance lands beside it, just before it.
  await drag(page, 'Support', 'Warehouse', 100, 300)
  await chart('Human Resources Warehouse(Support))')
  await drag(page, 'Finance', 'Sales', 10, 40)
  await chart('Nile Trading(Finance Sales(Representatives) Human')

  await card(page, 'Sales').getByTitle('Add a sub-team').click()
  await page.getByPlaceholder('Name').fill('Export')
  await page.keyboard.press('Enter')
  await chart('Finance Sales(Representatives Export) Human Resources Warehouse(Support))')
  // Drops the team in the free space of the top row.
  const [frame, root] = [await page.locator('.chart').boundingBox(), await card(page, 'Nile Trading').boundingBox()]
  // `drag` counts from the card, so the distance is worked out from the chart's edge. With the
  // chart at 250 and the card at 700 it is -390, which puts the pointer at 310, 60 pixels inside
  // the chart.
  await drag(page, 'Warehouse', 'Nile Trading', frame!.x + 60 - root!.x, 40)
  const moved = 'Warehouse(Support) Nile Trading(Finance Sales(Representatives Export) Human Resources)'
  await chart(moved)

  await page.getByRole('button', { name: 'Edit Team Structure' }).click()
  // The page is loaded again only after this notice has gone, or it could still show the old
  // order.
  await page.getByText('The moves are not saved yet').waitFor({ state: 'detached' })
  await load(page, '/team/teams')
  await card(page, 'Export').waitFor()
  await chart(moved)
})

test('a name that is typed waits while another view is shown, and nobody leaves it without being asked', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/team/teams')
  await card(page, 'Finance').getByTitle('Edit').click()
  await page.getByPlaceholder('Name').fill('Treasury')
  const view = page.getByRole('combobox', { name: 'View' })
  await choose(page, view, 'HR', { typed: false })
  await page.getByPlaceholder('Name').waitFor({ state: 'detached' })
  // The field is not on the page at this moment, yet leaving must still bring up the question,
  // because the typed name is not saved.
  await page.getByRole('link', { name: 'Members' }).first().click()
  await page.getByRole('button', { name: 'Keep Editing' }).click()
  await choose(page, view, 'Default', { typed: false })
  expect(await page.getByPlaceholder('Name').inputValue()).toBe('Treasury')
})
