import { afterAll, beforeAll, expect, test } from 'vitest'
import { load, owner } from './browser'
import { openPhone, startPhoneApp } from './phone'

let app: Awaited<ReturnType<typeof startPhoneApp>>
beforeAll(async () => {
  app = await startPhoneApp()
})
afterAll(() => app.stop())

test('a phone logs in with its push token, uploads a photo from its path and comes back from a lost network', async () => {
  const page = await openPhone({ expected: /422/ })
  await load(page, app.address)
  await page.getByRole('textbox').fill('demo')
  await page.keyboard.press('Enter')

  const { email, password } = owner()
  const logIn = async (given: string) => {
    await page.getByPlaceholder('Email Address').fill(email)
    await page.getByPlaceholder('Password').fill(given)
    const sent = page.waitForRequest(request => request.url().includes('auth/login') && request.method() === 'POST')
    await page.getByRole('button', { name: 'Login' }).click()
    return sent
  }
  await logIn('wrong')
  await page.getByText('password is not right').waitFor()
  expect(await page.getByText('password is not right').count()).toBe(1)
  const login = await logIn(password)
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
