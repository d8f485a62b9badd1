import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Browser, Locator, Page } from 'playwright-core'
import { afterAll, afterEach, expect, inject, onTestFinished } from 'vitest'
import { copyData } from '../server/testing/data'
import { launchChromium } from './program'
import { keptBy, request, type Account, type Place } from './session'
import { startSuite } from '../server/testing/start'

export type { Account, Place }

const browsers = new Map<boolean, Promise<Browser>>()
const complaints: string[] = []

afterAll(() => Promise.all([...browsers.values()].map(async browser => (await browser).close())))
afterEach(() => expect(complaints.splice(0)).toEqual([]))

const shared = (): Place => ({ address: inject('suiteAddress'), mails: inject('mailFolder') })

export const owner = (): Account => ({ email: 'owner@demo.example', password: inject('ownerPassword') })

/** A suite for one test alone, by default on a copy of the sample company. It ends with the test. */
export const ownSuite = async (DATA_DIR = copyData(inject('sampleData')), settings: Record<string, string> = {}) => {
  const suite = await startSuite({ ...settings, DATA_DIR })
  onTestFinished(async () => {
    // A page that outlived its suite would complain of it during the next test.
    const pages = (await Promise.all(browsers.values())).flatMap(browser =>
      browser.contexts().flatMap(context => context.pages()),
    )
    await Promise.all(pages.filter(page => page.url().startsWith(suite.address)).map(page => page.close()))
    await suite.stop()
  })
  return { ...suite, DATA_DIR }
}

/** What the browser says of planted markup as soon as it is parsed, even if only to be cleaned. */
export const plantedHandler = /inline event handler violates/

interface PageOptions {
  locale?: 'en' | 'ar'
  /** Begins with this account logged in. */
  as?: Account
  /** Begins with the sample company chosen; without it the visitor has to name one. */
  known?: boolean
  width?: number
  /** In place of the suite that all journeys share. */
  at?: Place
  /** Failed requests and console errors that the journey causes on purpose. */
  expected?: RegExp
  /** The journey opens a PDF in a tab, which takes the whole Chromium. */
  pdfViewer?: boolean
  /** Takes the complaints of a page that is open beside those of other tests. */
  complaints?: string[]
}

/** Nothing is waited for that only moves for the eye. */
const standStill = `{
  const sheet = new CSSStyleSheet()
  sheet.replaceSync('*, ::before, ::after { transition-duration: 0s !important; transition-delay: 0s !important;' +
    'animation-duration: 0s !important; animation-delay: 0s !important; animation-iteration-count: 1 !important }')
  document.adoptedStyleSheets = [sheet]
}`

/** A page of a new visitor. What its console or its requests complain of fails the test. */
export const openPage = async (options: PageOptions = {}) => {
  const { locale = 'en', as, known = true, width = 1440, at, expected, pdfViewer = false } = options
  const place = at ?? shared()
  const browser = browsers.get(pdfViewer) ?? launchChromium({ whole: pdfViewer })
  browsers.set(pdfViewer, browser)
  const origin = place.address
  const localStorage = Object.entries(known || as ? await keptBy(place, as) : {}).map(([name, value]) => ({
    name,
    value,
  }))
  const context = await (
    await browser
  ).newContext({
    locale,
    viewport: { width, height: 900 },
    baseURL: origin,
    storageState: { cookies: [], origins: [{ origin, localStorage }] },
  })
  // As the limit of a whole journey, this is for what hangs: a busy machine must not reach it.
  context.setDefaultTimeout(90_000)
  await context.addInitScript(standStill)
  const page = await context.newPage()
  // The hourly prompt comes at a minute of its own choice, and would lie over whatever a journey is about to press.
  const prompt = page.locator('.n-notification', { hasText: /Are you still there|هل ما زلت هنا/ })
  await page.addLocatorHandler(prompt, () => prompt.getByRole('button').dispatchEvent('click'))
  const complain = (text: string) => expected?.test(text) || (options.complaints ?? complaints).push(text)
  page.on('console', message => message.type() === 'error' && complain(message.text()))
  page.on('pageerror', error => complain(error.message))
  page.on('response', response => response.status() >= 400 && complain(`${response.status()} ${response.url()}`))
  return page
}

/** They lie over buttons of the page, and stay while the pointer rests on them. */
export const dismissNotices = (page: Page) =>
  page.locator('.n-notification__close').evaluateAll(all => all.forEach(close => (close as HTMLElement).click()))

/** Loads an address and lets the splash, which stays for some seconds of the page's clock, pass at once. */
export const load = async (page: Page, address: string) => {
  await page.clock.install()
  await page.goto(address)
  await page.locator('body.preloading #app > *').first().waitFor({ state: 'attached' })
  while (!(await page.evaluate(() => document.body.classList.contains('preloaded')))) await page.clock.fastForward(7000)
}

/** Fills and sends the login page. */
export const logIn = async (page: Page, { email, password }: Account) => {
  await page.getByPlaceholder('Email Address').fill(email)
  await page.getByPlaceholder('Password').fill(password)
  await page.getByRole('checkbox').click()
  await page.getByRole('checkbox', { checked: true }).waitFor()
  await page.getByRole('button', { name: 'Log In' }).click()
}

/** Picks an option of a select, after typing its text where the select searches. */
export const choose = async (page: Page, field: Locator, text: string, { typed = true } = {}) => {
  await field.click()
  if (typed) await page.keyboard.type(text)
  // Until the search has answered, the entry that adds a new record is the only one with the typed text.
  const found = page.locator(`.n-base-select-option${typed ? ':not(.smart-select-add)' : ''}:visible`)
  await found.filter({ hasText: text }).first().click()
}

/** Runs an entry of the menu of the first row that reads so. */
export const fromMenu = async (page: Page, row: RegExp, entry: string | RegExp) => {
  await page.getByRole('row', { name: row }).first().locator('button.opener').click()
  // The menu may still be finding its place, so a click at a point could hit a neighbor.
  await page.locator('.n-dropdown-option-body:visible', { hasText: entry }).last().dispatchEvent('click')
}

/** Into the cell that has the cursor, and on to the next. */
export const type = async (page: Page, text: string) => {
  await page.keyboard.type(text)
  await page.keyboard.press('Enter')
}

/** Into the picker that has the cursor, and `onward` to the next cell. */
export const pick = async (page: Page, typed: string, offered: string, { onward = true } = {}) => {
  await page.keyboard.type(typed)
  await page.locator('.n-base-select-option--pending:not(.smart-select-add):visible', { hasText: offered }).waitFor()
  await page.keyboard.press('Enter')
  await page.locator('.n-base-select-menu:visible').waitFor({ state: 'hidden' })
  if (onward) await page.keyboard.press('Enter')
}

/** The document that a click opens in a window of its own. */
export const openedBy = async (page: Page, click: () => Promise<void>) => {
  const [view] = await Promise.all([page.context().waitForEvent('page'), click()])
  await expect.poll(() => view.url()).toMatch(/^blob:/)
  const bytes = await page.evaluate(
    async address => [...new Uint8Array(await (await fetch(address)).arrayBuffer())],
    view.url(),
  )
  await view.close()
  return Buffer.from(bytes)
}

/** Calls the API as the owner, to prepare what a journey needs: with a body it posts, without one it reads. */
export const prepare = async (path: string, body?: object, place = shared(), method?: 'PUT') => {
  const kept = await keptBy(place, owner())
  const headers = { 'tenant-key': kept.qv_tenant_key, authorization: `Bearer ${JSON.parse(kept.qv_tenant_auth)}` }
  return request(place, path, headers, body, method)
}

/** The newest mail to an address, as the page that the suite left. */
export const lastMailTo = async (address: string, { mails: folder } = shared()) => {
  for (let tries = 0; tries < 50; tries++) {
    const mails = readdirSync(folder).sort().reverse()
    const found = mails.map(name => readFileSync(join(folder, name), 'utf8')).find(mail => mail.includes(address))
    if (found) return found
    await new Promise(resolve => setTimeout(resolve, 100))
  }
  throw new Error(`No mail to ${address} came.`)
}
