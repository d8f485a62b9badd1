/*
 * Covers the ways into the program and out of it: password, second factor, missing rights and a
 * newly added company. The first two tests run on the common suite. The other two start one of
 * their own, because they change a setting or add a company there, and close their browser context
 * at the end.
 */
import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { lastMailTo, load, logIn, openPage, owner, ownSuite, prepare } from './browser'

test('a person names the company, logs in, works in Arabic, stays logged in and logs out', async () => {
  const page = await openPage({ known: false, expected: /422/ })
  await load(page, '/')
  await page.getByRole('textbox').fill('demo')
  await page.keyboard.press('Enter')

  await logIn(page, { ...owner(), password: 'wrong' })
  await page.getByText('password is incorrect').waitFor()
  await logIn(page, owner())
  await page.waitForURL('**/home')

  await page.getByRole('button', { name: 'Language' }).click()
  await page.getByRole('button', { name: 'العربية' }).click()
  await page.locator('html[lang=ar]').waitFor()
  // Loading the page afresh shows that both the login and the chosen language outlive it.
  await load(page, '/home')
  expect(await page.locator('html').getAttribute('dir')).toBe('rtl')
  await page.getByText('Omar').first().waitFor()

  await load(page, '/auth/logout')
  await page.waitForURL('**/auth/login')
  // getItem gives null for a key that is absent, so the stored login must be removed and not just
  // emptied.
  expect(await page.evaluate(() => localStorage.getItem('qv_tenant_auth'))).toBeNull()
})

test('a member without the right is refused a page', async () => {
  // The address stands after the spread and replaces the owner's; the password stays the same.
  const page = await openPage({ as: { ...owner(), email: 'mona@demo.example' } })
  await load(page, '/team/data-filters')
  await page.waitForURL('**/unauthorized')
  await page.getByRole('link', { name: 'Go to Home' }).click()
  await page.getByText('Mona').first().waitFor()
})

test('with the second factor on, the code from the mail finishes the login', async () => {
  const suite = await ownSuite()
  // The setting is a negative one: "0" for disabled turns the second factor on.
  await prepare('modules/settings', { group: 'security', key: 'two_fa_disabled', value: '0' }, suite)
  const page = await openPage({ at: suite })
  await load(page, '/auth/login')
  await logIn(page, owner())
  await page.getByText('Two-Factor').first().waitFor()
  const code = /\b\d{6}\b/.exec(await lastMailTo(owner().email, suite))![0]
  // No field is chosen first, so the page itself must have put the focus where the code goes.
  await page.keyboard.type(code)
  await page.waitForURL('**/home')
  await page.context().close()
})

test('a company that is added beside a running server is ready at once, and its owner logs in', async () => {
  const suite = await ownSuite()
  // With -s npm leaves out its own lines, and what follows "--" is handed to the script.
  const command = ['run', '-s', 'add-company', '--', 'acme', 'dina@acme.example', '--name', 'Acme Ltd']
  // The command works on the data folder of the running suite. The inherited variables are kept
  // because npm itself is found through PATH.
  const env = { ...process.env, DATA_DIR: suite.DATA_DIR, PUBLIC_URL: suite.address }
  const printed = execFileSync('npm', command, { env, encoding: 'utf8' })
  // Takes the first unbroken word after each label; if either line is not printed, the test stops
  // here with a TypeError.
  const [address, password] = [/Address +(\S+)/, /Password +(\S+)/].map(line => line.exec(printed)![1])

  const page = await openPage({ at: suite, known: false })
  const { pathname, search } = new URL(address)
  await load(page, pathname + search)
  await logIn(page, { email: 'dina@acme.example', password })
  await page.waitForURL('**/home')
  await page.getByText('Main Branch').first().waitFor()
  await page.context().close()
})
