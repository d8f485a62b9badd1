import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { Page } from 'playwright-core'
import { load, openPage, owner, prepare, type Account } from './browser'
import { openPhone, startPhoneApp } from './phone'

/**
 * Set in `beforeAll`, so the helpers below can read its address only while a test runs.
 */
let app: Awaited<ReturnType<typeof startPhoneApp>>
beforeAll(async () => {
  app = await startPhoneApp()
})
afterAll(() => app.stop())

const chooseCompany = async (page: Page) => {
  await load(page, app.address)
  await page.getByRole('textbox').fill('demo')
  await page.keyboard.press('Enter')
}

const logIn = async (page: Page, { email, password }: Account) => {
  await page.getByPlaceholder('Email Address').fill(email)
  await page.getByPlaceholder('Password').fill(password)
  // The wait starts before the click, so a quick request cannot be missed. It ends when the
  // request is sent, not when it is answered, so callers still have to wait for what the page
  // shows next.
  const sent = page.waitForRequest(request => request.url().includes('auth/login') && request.method() === 'POST')
  await page.getByRole('button', { name: 'Log In' }).click()
  return sent
}

test('a phone logs in with its push token and uploads a photo from its path', async () => {
  // The wrong password below is answered with this status, which the page would otherwise report
  // as an unexpected error.
  const page = await openPhone({ expected: /422/ })
  await chooseCompany(page)
  await logIn(page, { ...owner(), password: 'wrong' })
  await page.getByText('password is incorrect').waitFor()
  // The message must show once, not for example under the field and in a toast as well.
  expect(await page.getByText('password is incorrect').count()).toBe(1)
  const login = await logIn(page, owner())
  // The token is the one that the shell reports in its `registration` event, so it must have
  // reached the app before the login is sent.
  expect(login.postDataJSON()).toMatchObject({ device_token: 'phone-token', maf_void: 'true' })
  // 241 is the version 2.4.1 of the shell without its dots.
  expect(login.headers()).toMatchObject({ 'mobile-session': 'true', 'mobile-version': '241', 'mobile-os': 'android' })
  await page.waitForURL('**/home')

  await load(page, `${app.address}/resources/files`)
  await page.getByRole('button', { name: 'Upload File' }).click()
  await page.getByRole('button', { name: 'Take a Photo' }).click()
  // The camera gives a percent-encoded path, and the file has to carry the decoded name.
  await page.getByRole('button', { name: 'Actions: صورة.png' }).click()
  await page.getByText('View Details').click()
  // The picture comes from the server, not from the phone.
  const picture = page.locator('.entry-preview img')
  // The width is 0 while a picture is loading or if it is broken; the photo is one pixel wide.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1)
})

const loggedInPhone = async (options: Parameters<typeof openPhone>[0] = {}, account = owner()) => {
  const page = await openPhone(options)
  await chooseCompany(page)
  await logIn(page, account)
  await page.waitForURL('**/home')
  return page
}

test('a phone comes back from a lost network to where it was, also when it was started without one', async () => {
  // Without a network the request for the company fails, and the browser logs this.
  const page = await loggedInPhone({ expected: /^Object$/ })
  const connect = (connected: boolean) => page.evaluate(state => window.phone.connect(state), connected)
  const back = page.getByRole('button', { name: 'Go Back' })
  await load(page, `${app.address}/resources/files`)
  await connect(false)
  await page.getByText('You are offline').waitFor()
  // Going back is locked while there is no network, and opens once the shell reports the
  // connection.
  expect(await back.isDisabled()).toBe(true)
  await connect(true)
  await back.click()
  await page.waitForURL('**/resources/files')

  // Now the app itself starts offline. The shell keeps the state of the network across page loads,
  // so the app learns it from its first query and gets no event about a loss.
  await connect(false)
  await load(page, app.address)
  await page.getByText('You are offline').waitFor()
  await connect(true)
  await back.click()
  // `attached` asks for the button in the document, not that it can be seen.
  await page.getByRole('button', { name: 'Main Menu' }).waitFor({ state: 'attached' })
})

test('the back button closes the menu before it leaves the app', async () => {
  const page = await loggedInPhone()
  await load(page, `${app.address}/resources/files`)
  const leavesApp = () =>
    page.evaluate(async () => {
      window.phone.happens('App', 'backButton', {})
      // Gives the app a turn to react before the calls are read. They pile up and are not cleared,
      // so the check that expects false has to come first.
      await new Promise(resolve => setTimeout(resolve))
      return window.phone.calls.includes('App.exitApp')
    })
  await page.getByRole('button', { name: 'Main Menu' }).click()
  await page.getByText('Log Out').waitFor()
  expect(await leavesApp()).toBe(false)
  // The closing menu must be gone from the document, so that the second press cannot still be
  // meant for it.
  await page.locator('.n-drawer-mask').waitFor({ state: 'detached' })
  expect(await leavesApp()).toBe(true)
})

test('a member walks with the phone, seen by the owner at once and remembered', async () => {
  const setting = (key: string, value: unknown) => prepare('modules/settings', { group: 'shared', key, value })
  await setting('enable_location_tracking', true)
  // Other tests use the same settings, so tracking is turned off again even if this test fails.
  onTestFinished(() => setting('enable_location_tracking', false))
  // From 0 to 23, so that the test does not depend on the hour at which it runs.
  await setting('location_tracking_hours', [{ hours: 0 }, { hours: 23 }])
  const map = await openPage({ as: owner() })
  await load(map, '/crm/location-tracking')

  // When the clock jumps, the phone closes its connection, perhaps while it is joining a channel or sending a position.
  const expected = /^404 .*broadcasting\/auth|status of 404|already in CLOSING/
  const phone = await loggedInPhone({ expected }, { ...owner(), email: 'mona@demo.example' })
  // The shell refuses a position until permission was requested, so the app has to ask first.
  await phone.getByRole('button', { name: 'Allow' }).click()
  await phone.clock.runFor(5000)
  await map.getByRole('button', { name: 'Mona' }).waitFor()

  const coords = { latitude: 30.1, longitude: 31.2 }
  // A watch has no event name, so the shell files it under the name of its method. The place
  // differs from the 30 and 31 of `getCurrentPosition`, which shows that the record below comes
  // from the watch.
  await phone.evaluate(place => window.phone.happens('Geolocation', 'watchPosition', place), { coords })
  // `runFor` fires repeating timers each time they are due on the way, whereas `fastForward` would
  // fire them at most once.
  await phone.clock.runFor(300_000)
  const last = async () => (await prepare('modules/crm/member-location-records')).data[0].coords
  await expect.poll(last).toEqual({ lat: 30.1, lon: 31.2 })

  await map.getByRole('button', { name: 'Member Movement History' }).click()
  await map.locator('.smart-filter .n-select').click()
  await map.locator('.n-base-select-option', { hasText: 'Mona' }).click()
  await map.getByPlaceholder('Select Date').click()
  await map.getByText('Today', { exact: true }).click()
  await map.getByRole('button', { name: 'Select', exact: true }).click()
  await map.getByRole('button', { name: 'Filter', exact: true }).click()
  // Accepts one result or more, but not "(0 Results)".
  await map.getByText(/\([1-9]\d* Results?\)/).waitFor()
})

test('a receipt reaches a Bluetooth printer as a picture, once the radio is on and the printer answers', async () => {
  const page = await openPhone({})
  const alerts: string[] = []
  // An open alert blocks the page, and with a listener in place Playwright leaves closing it to
  // the listener.
  page.on('dialog', dialog => (alerts.push(dialog.message()), dialog.dismiss()))
  await chooseCompany(page)
  await logIn(page, owner())
  await page.waitForURL('**/home')
  await load(page, `${app.address}/invoices/sales`)
  await page.locator('button.opener').first().click()
  await page.getByText('Print Receipt').click()
  // Tied to the start of the name, so that "Print" does not also find "Counter Printer".
  const button = (name: string) => page.getByRole('dialog').getByRole('button', { name: new RegExp(`^${name}`) })
  // `Object.assign` returns the printer itself, so `printer({})` reads its state without a change.
  const printer = (state: object) => page.evaluate(state => Object.assign(window.phone.printer, state), state)

  await button('Print').click()
  await button('Search').click()
  // Print complains that no device is chosen, and Search that the radio is off.
  await expect.poll(() => alerts).toEqual(['Please select printing device first.', 'Please enable bluetooth first.'])
  await printer({ radioOn: true, answers: false })
  for (const name of ['Search', 'Counter Printer', 'Confirm', 'Print']) await button(name).click()
  // The first two alerts are those from above. The printer can be found and chosen although it
  // does not answer; the failure shows at the print.
  await expect.poll(() => alerts.slice(2)).toEqual(['CONNECTION FAILED\nUnable to connect'])

  await printer({ answers: true })
  await button('Print').click()
  // Waits for a good part of the picture, since the bytes may arrive in several writes.
  await expect.poll(async () => (await printer({})).printed.length, { timeout: 15_000 }).toBeGreaterThan(10_000)
  const { printed } = await printer({})
  // The commands to the printer: initialise, two line feeds, and a picture that is 72 bytes wide.
  expect(printed.slice(0, 10)).toEqual([0x1b, 0x40, 10, 10, 0x1d, 0x76, 0x30, 0, 72, 0])
  // An empty picture would consist almost wholly of zeros.
  expect(printed.filter(Boolean).length).toBeGreaterThan(1000)
  expect(await button('Print').isDisabled()).toBe(true)
  // After a print the button stays locked, and a minute on the page's clock is enough to free it.
  await page.clock.fastForward(60_000)
  await expect.poll(() => button('Print').isDisabled()).toBe(false)
})

test('a call to a stranger is logged when the phone hangs up, also after its page was left, and offers to add him', async () => {
  const page = await loggedInPhone()
  await load(page, `${app.address}/crm/call-logs`)
  const toPad = () => page.locator('.floating', { hasText: 'Dial' }).click()
  const line = (callState: string) =>
    page.evaluate(callState => window.phone.happens('CallDetector', 'callStateChange', { callState }), callState)

  await toPad()
  await page.getByRole('textbox', { name: 'Phone Number' }).fill('1005550199')
  await page.keyboard.press('Enter')
  // The shell notes the dialed number among its calls. It was typed without a country code, so the
  // app has to add +20.
  await expect.poll(() => page.evaluate(() => window.phone.calls)).toContain('+201005550199')
  await line('ON_HOLD')
  await page.goBack()
  // Once the pad is gone from the document, the running call must be remembered outside of it.
  await page.locator('.dial').waitFor({ state: 'detached' })
  await toPad()
  await page.getByText('A call is in progress').waitFor()
  // Makes the call last at least the 60 seconds that its log must show.
  await page.clock.fastForward(60_000)
  await line('CALL_STATE_IDLE')

  await expect.poll(() => page.getByRole('dialog').locator('input[type=tel]').inputValue()).toBe('+201005550199')
  await page.getByRole('dialog').getByText('EG +20').waitFor()
  const [log] = (await prepare('modules/crm/call-logs?search=1005550199')).data
  expect(log.duration).toBeGreaterThanOrEqual(60)
})

test("a customer's actions fill a page of their own", async () => {
  const page = await loggedInPhone()
  await load(page, `${app.address}/crm/customers`)
  await page.getByRole('button', { name: 'View Actions' }).first().click()
  // The actions have an address with the customer's id, not a dialog over the list.
  await page.waitForURL(/\/crm\/customers\/\d+\/calls$/)
  await page.getByRole('button', { name: 'Add New' }).waitFor()
})
