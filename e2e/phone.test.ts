import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Page } from 'playwright-core'
import { load, openPage, owner, prepare, type Account } from './browser'
import { openPhone, startPhoneApp } from './phone'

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
  const sent = page.waitForRequest(request => request.url().includes('auth/login') && request.method() === 'POST')
  await page.getByRole('button', { name: 'Log In' }).click()
  return sent
}

test('a phone logs in with its push token, uploads a photo from its path and comes back from a lost network', async () => {
  const page = await openPhone({ expected: /422/ })
  await chooseCompany(page)
  await logIn(page, { ...owner(), password: 'wrong' })
  await page.getByText('password is incorrect').waitFor()
  expect(await page.getByText('password is incorrect').count()).toBe(1)
  const login = await logIn(page, owner())
  expect(login.postDataJSON()).toMatchObject({ device_token: 'phone-token', maf_void: 'true' })
  expect(login.headers()).toMatchObject({ 'mobile-session': 'true', 'mobile-version': '241', 'mobile-os': 'android' })
  await page.waitForURL('**/home')

  await page.evaluate(() => window.phone.happens('Network', 'networkStatusChange', { connected: false }))
  await page.getByText('You are offline').waitFor()
  const back = page.getByRole('button', { name: 'Go Back' })
  expect(await back.isDisabled()).toBe(true)
  await page.evaluate(() => window.phone.happens('Network', 'networkStatusChange', { connected: true }))
  await back.click()
  await page.waitForURL('**/home')

  await load(page, `${app.address}/resources/files`)
  await page.getByRole('button', { name: 'Upload File' }).click()
  await page.getByRole('button', { name: 'Take a Photo' }).click()
  await page.getByRole('button', { name: 'Actions: صورة.png' }).click()
  await page.getByText('View Details').click()
  // The picture comes from the suite, not from where the app lies.
  const picture = page.locator('.entry-preview img')
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1)
})

test('a member walks with the phone, seen by the owner at once and remembered', async () => {
  const setting = (key: string, value: unknown) => prepare('modules/settings', { group: 'shared', key, value })
  await setting('enable_location_tracking', true)
  await setting('location_tracking_hours', [{ hours: 0 }, { hours: 23 }])
  const map = await openPage({ as: owner() })
  await load(map, '/crm/location-tracking')

  const phone = await openPhone({})
  await chooseCompany(phone)
  await logIn(phone, { ...owner(), email: 'mona@demo.example' })
  await phone.getByRole('button', { name: 'Allow' }).click()
  await phone.clock.runFor(5000)
  await map.getByRole('button', { name: 'Mona' }).waitFor()

  const coords = { latitude: 30.1, longitude: 31.2 }
  await phone.evaluate(place => window.phone.happens('Geolocation', 'watchPosition', place), { coords })
  await phone.clock.runFor(300_000)
  const last = async () => (await prepare('modules/crm/member-location-records')).data[0].coords
  await expect.poll(last).toEqual({ lat: 30.1, lon: 31.2 })
})
