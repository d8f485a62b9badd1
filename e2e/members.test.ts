/*
 * Takes a new member from the invitation to his first login, using three pages: the owner's, the
 * visitor's who opens the mailed link, and the newcomer's. Each stage needs the former one, since
 * the mail goes out for the account just made and the login uses the password just set. The end
 * checks both what was granted and what was not.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { lastMailTo, load, openPage, owner } from './browser'

/**
 * The account form opens while the member form is still there, so of the dialogs with this text
 * the last is taken.
 */
const dialog = (page: Page, title: string) => page.getByRole('dialog').filter({ hasText: title }).last()

test('a member is invited, chooses a password, logs in and finds just the apps he was given', async () => {
  const email = 'nour@demo.example'
  const password = 'Felucca-2026'

  const page = await openPage({ as: owner() })
  await load(page, '/team/members')
  await page.getByRole('button', { name: 'Add New' }).click()
  const member = dialog(page, 'Member Details')
  await member.getByLabel('Account').click()
  await page.locator('.smart-select-add').click()

  const account = dialog(page, 'User Info')
  const answers = { 'First Name': 'Nour', 'Last Name': 'Samir', Email: email, 'Phone Number': '+201000002000' }
  for (const [label, answer] of Object.entries(answers)) await account.getByLabel(label).fill(answer)
  await account.getByRole('button', { name: 'Add' }).click()
  // The new account has to appear as chosen in the member form before that form is continued.
  await member.getByText('Nour Samir').waitFor()

  await member.getByText('Apps And Permissions').click()
  await member.getByRole('switch', { name: 'Order Tracks' }).click()
  await member.getByRole('switch', { name: 'Shared Resources' }).click()
  await member.getByRole('switch', { name: 'View other members' }).click()
  await member.getByRole('button', { name: 'Add' }).click()
  await page.getByRole('row', { name: /Nour Samir.*Waiting.*Order Tracks/ }).waitFor()

  // The first group holds the address between the quotes; without such a link in the mail the test
  // stops here.
  const link = /href="([^"]+password-reset[^"]+)"/.exec(await lastMailTo(email))![1]
  const visitor = await openPage({ known: false })
  // Cuts off as many characters as the origin has, which leaves the path with its query.
  await load(visitor, link.slice(new URL(link).origin.length))
  await visitor.getByPlaceholder('Password', { exact: true }).fill(password)
  await visitor.getByPlaceholder('Confirm Password').fill(password)
  await visitor.getByRole('checkbox').click()
  await visitor.getByRole('checkbox', { checked: true }).waitFor()
  await visitor.getByRole('button', { name: 'Reset Password' }).click()
  await visitor.getByRole('status').waitFor()

  const newcomer = await openPage({ as: { email, password } })
  await load(newcomer, '/team/members')
  // The same row said "Waiting" before the password was set.
  await newcomer.getByRole('row', { name: /Nour Samir.*Yes/ }).waitFor()
  // Seeing other members does not include adding them. A count does not wait, so the row above
  // must have shown first; an unfinished page would give 0 as well.
  expect(await newcomer.getByRole('button', { name: 'Add New' }).count()).toBe(0)
  // One address within the granted apps and one outside them, which must end in a refusal.
  const opened: [address: string, heading: string][] = [
    ['/resources/shipping-companies', 'Shipping Companies'],
    ['/team/data-filters', 'Access denied'],
  ]
  for (const [address, heading] of opened) {
    await load(newcomer, address)
    await newcomer.getByRole('heading', { name: heading }).waitFor()
  }
})
