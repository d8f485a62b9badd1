import { existsSync, readdirSync, readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { test } from 'vitest'
import { load, openPage, owner } from './browser'
import { follow, routesIn, watchRequests } from './walk'

/** Values for pages that need one in their address; without one a page is left to its own journey. */
const parameters: Record<string, string> = { page_slug: 'terms', groupName: 'general' }

const declaredIn = (folder: string) => {
  const path = `client/modules/${folder}/index.ts`
  const declaration = existsSync(path) ? readFileSync(path, 'utf8') : ''
  return [...declaration.matchAll(/defineApp\(\{\s*key: '([^']+)'/g)].map(([, key]) => key)
}

const folders = new Map(readdirSync('client/modules').flatMap(folder => declaredIn(folder).map(key => [key, folder])))
const noApp = 'the frame'

/** `WALK=crm,items` keeps to these apps. */
const walks = [noApp, ...new Set(folders.values())].filter(name => process.env.WALK?.split(',').includes(name) ?? true)

/** The addresses of an app's pages that the owner can open, as the running client knows them. */
const addresses = async (page: Page, walk: string) =>
  (await routesIn(page))
    .filter(({ module }) => (folders.get(module ?? '') ?? noApp) === walk)
    .map(({ path }) =>
      path.replace(/:(\w+)\??/g, (all, name: string) => parameters[name] ?? (all.endsWith('?') ? '' : all)),
    )
    .filter(path => !/[:(]|^\/(tenancy|test|unauthorized|auth|my\/settings)/.test(path))

test.concurrent.for(walks)(
  'every page of %s opens for the owner without an error',
  { timeout: 400_000 },
  async (walk, { expect }) => {
    const complaints: string[] = []
    const page = await openPage({ as: owner(), complaints })
    const settled = watchRequests(page)
    await load(page, '/home')
    await settled()
    const pages = await addresses(page, walk)
    if (walk === noApp) expect(pages).toContain('/my/profile')
    for (const address of pages) {
      await follow(page, address)
      await settled()
      const text = await page.locator('#app').innerText()
      expect.soft(text, address).not.toMatch(/Page Not Found|Access Denied/i)
      expect.soft(text.length, `${address} is empty`).toBeGreaterThan(20)
      expect.soft(complaints.splice(0), address).toEqual([])
    }
    await page.context().close()
  },
)
