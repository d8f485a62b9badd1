import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Browser, Locator, Page } from 'playwright-core'
import { afterAll, afterEach, expect, inject, onTestFinished } from 'vitest'
import { copyData } from '../server/testing/data'
import { launchChromium } from './program'
import { keptBy, request, storageOf, type Account, type Place } from './session'
import { startSuite } from '../server/testing/start'

export type { Account, Place }

/** A journey that fails leaves a picture of each of its pages here. */
const failures = 'e2e/failures'

const browsers = new Map<boolean, Promise<Browser>>()
const complaints: string[] = []

afterAll(() => Promise.all([...browsers.values()].map(async browser => (await browser).close())))
afterEach(() => expect(complaints.splice(0)).toEqual([]))

const shared = (): Place => ({ address: inject('suiteAddress'), mails: inject('mailFolder') })

export const owner = (): Account => ({ email: 'owner@demo.example', password: inject('ownerPassword') })

/** A server for one test only, by default with a copy of the sample company. It stops after the test. */
export const ownSuite = async (DATA_DIR = copyData(inject('sampleData')), settings: Record<string, string> = {}) => {
  const suite = await startSuite({ ...settings, DATA_DIR })
  onTestFinished(async () => {
    // The pages are closed first. Otherwise they would log errors during the next test.
    const pages = (await Promise.all(browsers.values())).flatMap(browser =>
      browser.contexts().flatMap(context => context.pages()),
    )
    await Promise.all(pages.filter(page => page.url().startsWith(suite.address)).map(page => page.close()))
    await suite.stop()
  })
  return { ...suite, DATA_DIR }
}

/** The browser logs this error when it parses a planted script, even if the markup is only being cleaned. */
export const plantedHandler = /inline event handler violates/

interface PageOptions {
  locale?: 'en' | 'ar'
  /** The account that is logged in at first. */
  as?: Account
  /** Whether the sample company is already chosen. Otherwise the visitor has to enter its name. */
  known?: boolean
  width?: number
  /** Uses this server instead of the one that all tests share. */
  at?: Place
  /** Failed requests and console errors that the test causes on purpose. */
  expected?: RegExp
  /** The test opens a PDF in a tab, which only the full Chromium can do. */
  pdfViewer?: boolean
  /** Where the visitor sits, as "Africa/Cairo". By default his clock is that of the machine. */
  timeZone?: string
  /** Collects the errors of this page, if other tests run at the same time. */
  complaints?: string[]
}

/** Switches off transitions, animations and smooth scrolling, so that no test waits for them and no click misses. */
const standStill = `{
  const sheet = new CSSStyleSheet()
  sheet.replaceSync('*, ::before, ::after { transition-duration: 0s !important; transition-delay: 0s !important;' +
    'animation-duration: 0s !important; animation-delay: 0s !important; animation-iteration-count: 1 !important;' +
    'scroll-behavior: auto !important }')
  document.adoptedStyleSheets = [sheet]
}`

/** Some journeys open pages for several people. Each gets a number, so that its picture replaces no other. */
let opened = 0

/** Opens a page as a new visitor. An error in its console or a failed request fails the test. */
export const openPage = async (options: PageOptions = {}) => {
  const { locale = 'en', as, known = true, width = 1440, at, expected, pdfViewer = false, timeZone } = options
  const place = at ?? shared()
  const browser = browsers.get(pdfViewer) ?? launchChromium({ whole: pdfViewer })
  browsers.set(pdfViewer, browser)
  const context = await (
    await browser
  ).newContext({
    locale,
    timezoneId: timeZone,
    viewport: { width, height: 900 },
    baseURL: place.address,
    storageState: known || as ? await storageOf(place, as) : undefined,
  })
  // Like the limit for a whole test, this is only for tests that hang. The busy machine of a whole check must not reach
  // it, but whoever writes a journey wants to know soon what it waits for.
  context.setDefaultTimeout(process.env.BUSY ? 90_000 : 20_000)
  await context.addInitScript(standStill)
  const page = await context.newPage()
  const number = ++opened
  // Tests that run at the same time as others are known by their own names only.
  const finishes = options.complaints ? () => {} : onTestFinished
  // This comes before a server of its own is stopped, which closes the page.
  finishes(async ({ task }) => {
    if (task.result?.state !== 'fail') return
    const picture = join(failures, `${task.name.replace(/[^\p{L}\d]+/gu, '-').slice(0, 80)}-${number}.png`)
    await page.screenshot({ path: picture }).then(
      () => console.log(`What the page showed: ${picture}`),
      () => {},
    )
  })
  // The hourly question "Are you still there?" can appear at any minute and would cover the page.
  const prompt = page.locator('.n-notification', { hasText: /Are you still there|هل ما زلت هنا/ })
  await page.addLocatorHandler(prompt, () => prompt.getByRole('button').dispatchEvent('click'))
  const complain = (text: string) => expected?.test(text) || (options.complaints ?? complaints).push(text)
  page.on('console', message => message.type() === 'error' && complain(message.text()))
  page.on('pageerror', error => complain(error.message))
  page.on('response', response => response.status() >= 400 && complain(`${response.status()} ${response.url()}`))
  return page
}

/** Notices would cover buttons of the page, and stay while the pointer is over them. */
export const dismissNotices = (page: Page) =>
  page.locator('.n-notification__close').evaluateAll(all => all.forEach(close => (close as HTMLElement).click()))

/** Opens an address and skips the start screen, which would be shown for some seconds. */
export const load = async (page: Page, address: string) => {
  await page.clock.install()
  await page.goto(address)
  await page.locator('body.preloading #app > *').first().waitFor({ state: 'attached' })
  while (!(await page.evaluate(() => document.body.classList.contains('preloaded')))) await page.clock.fastForward(7000)
}

/** Fills in the login page and sends it. */
export const logIn = async (page: Page, { email, password }: Account) => {
  await page.getByPlaceholder('Email Address').fill(email)
  await page.getByPlaceholder('Password').fill(password)
  await page.getByRole('checkbox').click()
  await page.getByRole('checkbox', { checked: true }).waitFor()
  await page.getByRole('button', { name: 'Log In' }).click()
}

/** Chooses an option of a select. If the select has a search, types the text first. */
export const choose = async (page: Page, field: Locator, text: string, { typed = true } = {}) => {
  await field.click()
  if (typed) await page.keyboard.type(text)
  // Until the search has answered, the entry for a new record is the only one with the typed text, so it is left out.
  const found = page.locator(`.n-base-select-option${typed ? ':not(.smart-select-add)' : ''}:visible`)
  await found.filter({ hasText: text }).first().click()
}

/** Opens the menu of the first row with this text and chooses an entry. */
export const fromMenu = async (page: Page, row: RegExp, entry: string | RegExp) => {
  await page.getByRole('row', { name: row }).first().locator('button.opener').click()
  // The menu may still be moving, so a real click could hit another entry.
  await page.locator('.n-dropdown-option-body:visible', { hasText: entry }).last().dispatchEvent('click')
}

/** Types into the focused cell and goes to the next one. */
export const type = async (page: Page, text: string) => {
  await page.keyboard.type(text)
  await page.keyboard.press('Enter')
}

/** Chooses in the focused picker and, with `onward`, goes to the next cell. */
export const pick = async (page: Page, typed: string, offered: string, { onward = true } = {}) => {
  await page.keyboard.type(typed)
  await page.locator('.n-base-select-option--pending:not(.smart-select-add):visible', { hasText: offered }).waitFor()
  await page.keyboard.press('Enter')
  await page.locator('.n-base-select-menu:visible').waitFor({ state: 'hidden' })
  if (onward) await page.keyboard.press('Enter')
}

/** The document that opens in a new window after a click. */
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

/** What the owner's browser would keep, by the mail folder of his server. Each login hashes his password. */
const ownerAt = new Map<string, ReturnType<typeof keptBy>>()

/** Calls the API as the owner, to prepare data for a test: with a body it sends a POST, without one a GET. */
export const prepare = async (path: string, body?: object, place = shared(), method?: 'PUT') => {
  const kept = await (ownerAt.get(place.mails) ?? ownerAt.set(place.mails, keptBy(place, owner())).get(place.mails)!)
  const headers = { 'tenant-key': kept.qv_tenant_key, authorization: `Bearer ${JSON.parse(kept.qv_tenant_auth)}` }
  return request(place, path, headers, body, method)
}

/** The newest mail to an address. The server writes mails into a folder. */
export const lastMailTo = async (address: string, { mails: folder } = shared()) => {
  for (let tries = 0; tries < 50; tries++) {
    const mails = readdirSync(folder).sort().reverse()
    const found = mails.map(name => readFileSync(join(folder, name), 'utf8')).find(mail => mail.includes(address))
    if (found) return found
    await new Promise(resolve => setTimeout(resolve, 100))
  }
  throw new Error(`No mail to ${address} came.`)
}
