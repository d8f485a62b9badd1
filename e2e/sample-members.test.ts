import { readdirSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { inject, test } from 'vitest'
import { copyData } from '../server/testing/data'
import { startSuite } from '../server/testing/start'
import { load, openPage, owner, prepare } from './browser'
import { request } from './session'
import { follow, watchRequests } from './walk'

const namespaces = readdirSync('client/locales/en').map(file => file.replace('.json', ''))
/** A message key without a text, or a value like "undefined" that must never be shown. */
const raw = new RegExp(`\\b(${namespaces.join('|')})\\.[a-z]+_\\w+|\\b(undefined|NaN|Invalid Date)\\b`)

const refused = /Access denied|غير مصرح بالوصول/

/** The addresses of all links in the sidebar. */
const entriesOf = (page: Page) =>
  page.evaluate(async () => {
    const sidebar = document.querySelector('.main-sidebar')!
    const pick = async (place: number) => {
      sidebar.querySelectorAll<HTMLElement>('#main-sidebar-scroller button')[place].click()
      await new Promise(drawn => setTimeout(drawn))
    }
    const found = new Set<string>()
    const apps = sidebar.querySelectorAll('#main-sidebar-scroller button').length
    for (let app = 0; app < apps; app++) {
      await pick(app)
      for (const link of sidebar.querySelectorAll('a')) found.add(link.pathname)
      await pick(0)
    }
    return [...found]
  })

const linksIn = (page: Page) =>
  page.locator('#app a[href^="/"]').evaluateAll(links => links.map(link => (link as HTMLAnchorElement).pathname))

// Sara has the same rights as Karim. The members with the most pages come first, since only a few tests run at the
// same time.
test.concurrent.for([
  ['mona', 'en'],
  ['karim', 'ar'],
  ['youssef', 'en'],
  ['layla', 'ar'],
  ['tarek', 'ar'],
  ['huda', 'en'],
] as const)(
  'nothing that the menu offers to %s is refused, or without its text',
  async ([name, locale], { expect }) => {
    const complaints: string[] = []
    const page = await openPage({ as: { ...owner(), email: `${name}@demo.example` }, locale, complaints })
    const settled = watchRequests(page)
    await load(page, '/home')
    await settled()
    await page.locator('.main-sidebar').waitFor()
    // All reports of the CRM need the same right, and other tests open each of them.
    const entries = (await entriesOf(page)).filter(address => !address.startsWith('/crm/reports/'))
    expect(entries.length).toBeGreaterThan(10)
    for (const address of entries) {
      await follow(page, address)
      await settled()
      expect.soft(new URL(page.url()).pathname).toBe(address)
      const text = await page.locator('#app').innerText()
      expect.soft(text, address).not.toMatch(raw)
      expect.soft(text, address).not.toMatch(refused)
      expect.soft(complaints.splice(0), address).toEqual([])
    }
    await page.context().close()
  },
)

const closedDoors = 'whoever has every app, but no right, finds no door that is closed to him'
test.concurrent(closedDoors, async ({ expect, onTestFinished }) => {
  const at = await startSuite({ DATA_DIR: copyData(inject('sampleData')) })
  onTestFinished(() => at.stop())
  const { subscription } = (await request(at, 'central/tenants/demo')).tenant
  const { data: members } = await prepare('modules/team/members', undefined, at)
  const sara = members.find(({ name }: { name: string }) => name.startsWith('Sara'))
  const apps = subscription.apps.map(({ key }: { key: string }) => key)
  await prepare(
    `modules/team/members/${sara.id}`,
    { ...sara, apps, permissions: {}, permission_set_id: null },
    at,
    'PUT',
  )

  const complaints: string[] = []
  const page = await openPage({ as: { ...owner(), email: 'sara@demo.example' }, at, complaints })
  const settled = watchRequests(page)
  await load(page, '/home')
  await settled()
  await page.locator('.main-sidebar').waitFor()
  const entries = new Set(await entriesOf(page))
  expect(entries.size).toBeGreaterThan(50)
  // Pages can add addresses while this loop runs, for example the links of a quick start. It visits them too.
  for (const address of entries) {
    await follow(page, address)
    await settled()
    expect.soft(new URL(page.url()).pathname).toBe(address)
    expect.soft(await page.locator('#app').innerText(), address).not.toMatch(refused)
    for (const link of await linksIn(page)) if (!/\d/.test(link)) entries.add(link)
  }
  expect(complaints).toEqual([])
  await page.context().close()
})
