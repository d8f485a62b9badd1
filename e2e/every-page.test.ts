import { existsSync, readdirSync, readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { copyData } from '../server/testing/data'
import { startSuite } from '../server/testing/start'
import { load, openPage, owner } from './browser'
import { deleteFirst, explained, follow, followFigures, listIn, routesIn, watchRequests } from './walk'

/** A server of its own, since this test deletes records that other tests may need. */
let suite: Awaited<ReturnType<typeof startSuite>>
beforeAll(async () => void (suite = await startSuite({ DATA_DIR: copyData(inject('sampleData')) })))
afterAll(() => suite.stop())

/** Values for pages with a parameter in their address. Pages with other parameters have their own tests. */
const parameters: Record<string, string> = { page_slug: 'terms', groupName: 'general' }

const declaredIn = (folder: string) => {
  const path = `client/modules/${folder}/index.ts`
  const declaration = existsSync(path) ? readFileSync(path, 'utf8') : ''
  return [...declaration.matchAll(/defineApp\(\{\s*key: '([^']+)'/g)].map(([, key]) => key)
}

const folders = new Map(readdirSync('client/modules').flatMap(folder => declaredIn(folder).map(key => [key, folder])))
const noApp = 'the frame'

/** `WALK=crm,items` limits the test to these apps. The one with most pages comes first, since only a few walk at a time. */
const walks = [...new Set(['crm', noApp, ...folders.values()])].filter(
  name => process.env.WALK?.split(',').includes(name) ?? true,
)

/** The addresses of all pages of an app that the owner can open, from the router of the running client. */
const addresses = async (page: Page, walk: string) =>
  (await routesIn(page))
    .filter(({ module }) => (folders.get(module ?? '') ?? noApp) === walk)
    .map(({ path }) =>
      path.replace(/:(\w+)\??/g, (all, name: string) => parameters[name] ?? (all.endsWith('?') ? '' : all)),
    )
    .filter(path => !/[:(]|^\/(tenancy|test|unauthorized|auth|my\/settings)/.test(path))

const openWalk = async () => {
  const complaints: string[] = []
  // Records that are in use cannot be deleted (409).
  const page = await openPage({ as: owner(), at: suite, complaints, expected: /\b409\b/ })
  const settled = watchRequests(page)
  await load(page, '/home')
  await settled()
  return { page, settled, complaints }
}
/** To log in and load the client takes as long as several pages. So each walk goes on where another has ended. */
const ended: Awaited<ReturnType<typeof openWalk>>[] = []

let deleted = 0
const withFigures = new Set<string>()

test.concurrent.for(walks)(
  'every page of %s opens for the owner without an error, and shows after a deletion what a new visit finds',
  async (walk, { expect }) => {
    const own = ended.pop() ?? (await openWalk())
    const { page, settled, complaints } = own
    const pages = await addresses(page, walk)
    const visit = async (address: string) => {
      await follow(page, address)
      await settled()
    }
    /**
     * Other tests delete records at the same time, which may change the numbers. So only a third difference counts.
     */
    const tellsTheSame = async (address: string, more = 2): Promise<boolean> => {
      const before = complaints.length
      if (!(await deleteFirst(page, settled))) {
        // Another walk can have deleted the same member a moment earlier.
        if (complaints.length > before) await settled()
        complaints.push(...complaints.splice(before).filter(text => !/\b404\b/.test(text)))
        return true
      }
      deleted++
      const shown = await listIn(page)
      await visit('/my/profile')
      await visit(address)
      return shown === (await listIn(page)) || (more > 0 && (await tellsTheSame(address, more - 1)))
    }
    if (walk === noApp) expect(pages).toContain('/my/profile')
    for (const address of pages) {
      await visit(address)
      const text = await page.locator('#app').innerText()
      expect.soft(text, address).not.toMatch(/Page Not Found|Access Denied/i)
      expect.soft(text.length, `${address} is empty`).toBeGreaterThan(20)
      if (await page.locator(explained).count()) withFigures.add(address)
      expect.soft(await tellsTheSame(address), `${address} after a deletion`).toBe(true)
      expect.soft(complaints.splice(0), address).toEqual([])
    }
    ended.push(own)
  },
)

test.skipIf(process.env.WALK)('the walk has deleted something in many lists', () => expect(deleted).toBeGreaterThan(40))

// After the walks, since what they delete would change the totals.
test('a figure in a report and the list to which it leads come to the same', async () => {
  const { page, settled, complaints } = ended.pop() ?? (await openWalk())
  const visit = async (address: string) => {
    await follow(page, address)
    await settled()
  }
  const followed = []
  for (const address of withFigures) {
    await visit('/my/profile')
    followed.push(...(await followFigures(page, address, visit)))
  }
  expect(followed.filter(({ agrees }) => !agrees)).toEqual([])
  expect(complaints).toEqual([])
  if (!process.env.WALK) expect(followed.filter(({ figure }) => figure).length).toBeGreaterThan(7)
})
