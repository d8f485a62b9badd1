/*
 * The frame around the pages is checked here: the width of the sidebar, the chosen branch, the
 * direction of the text, the entries of the menu and its closing on a small screen. The tests
 * share three small helpers that find the sidebar, its button and its width, and each test opens a
 * page of its own.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { load, openPage, owner } from './browser'

const sidebar = (page: Page) => page.getByRole('navigation', { name: 'Main Menu' })
const toggler = (page: Page) => page.getByRole('button', { name: 'Main Menu' }).first()
/**
 * Returns an expectation that measures again until it holds, so a sidebar still sliding does not
 * fail it. It checks nothing unless a matcher is called on it and awaited.
 */
const widthOf = (page: Page) => expect.poll(async () => (await page.locator('aside').boundingBox())?.width)

test('the sidebar stays as it was left, the branch goes with every request, and the frame turns with the language', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/home')
  await widthOf(page).toBe(64)
  await toggler(page).click()
  await widthOf(page).toBe(240)
  // Loading the page again shows that the width was remembered, not merely kept in the running
  // page.
  await load(page, '/home')
  await widthOf(page).toBe(240)
  await toggler(page).click()
  await load(page, '/home')
  await widthOf(page).toBe(64)

  await page.getByRole('button', { name: 'Branch: Cairo' }).click()
  await page.getByText('Alexandria').click()
  await page.getByRole('button', { name: 'Change Branch' }).click()
  await page.getByRole('button', { name: 'Branch: Alexandria' }).waitFor()
  // The wait is set up before the clicks, or a quick request could be gone before anyone listens.
  const areas = page.waitForRequest(/resources\/areas/)
  await page.getByRole('link', { name: 'Shared Resources' }).click()
  await page.locator('aside').hover()
  await sidebar(page).getByRole('link', { name: 'Areas' }).click()
  expect((await areas).headers()['client-branch-id']).toBe('2')

  await page.getByRole('button', { name: 'Omar' }).click()
  await page.getByText('Language', { exact: true }).click()
  await page.getByRole('dialog').getByText('العربية').click()
  await page.getByText('لغة النظام').waitFor()
  expect(await page.locator('html').getAttribute('dir')).toBe('rtl')
  // Read from right to left, menu and logo must begin beyond 1000 pixels and the user's button
  // before 300, so the three have changed sides.
  const places = ['aside', '.logo', '.avatar-dropdown'].map(async part => (await page.locator(part).boundingBox())!.x)
  const [menu, logo, user] = await Promise.all(places)
  expect([menu > 1000, logo > 1000, user < 300]).toEqual([true, true, true])
})

test('a member finds only the menus of the apps and rights he was given', async () => {
  const menuOf = async (email: string) => {
    const page = await openPage({ as: { ...owner(), email } })
    await load(page, '/resources/areas')
    await page.locator('aside').hover()
    return sidebar(page).getByRole('link').allInnerTexts()
  }
  expect(await menuOf(owner().email)).toContain('Shipping Companies')
  const offered = await menuOf('layla@demo.example')
  expect(offered).toContain('Areas')
  expect(offered).not.toContain('Shipping Companies')
})

test('on a small screen the menu closes by its own button, and when the page that is open is chosen', async () => {
  const page = await openPage({ as: owner(), width: 390 })
  await load(page, '/resources/areas')
  const areas = sidebar(page).getByRole('link', { name: 'Areas' })
  // Enter on the link of the page already shown leads nowhere new, so the menu can't rely on a
  // change of address to close.
  for (const close of [() => toggler(page).click(), () => areas.press('Enter')]) {
    await toggler(page).click()
    await areas.focus()
    await close()
    await page.locator('.cover').waitFor({ state: 'detached' })
  }
})
