import { existsSync, readdirSync, readFileSync } from 'node:fs'
import type { Page, Request } from 'playwright-core'
import { test } from 'vitest'
import type { Router } from 'vue-router'
import { load, openPage, owner } from './browser'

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
const addresses = async (page: Page, walk: string) => {
  const routes = await page.evaluate(() => {
    const router: Router = (document.querySelector('#app') as any).__vue_app__.config.globalProperties.$router
    return router
      .getRoutes()
      .filter(({ components, children, meta }) => components && !children.length && !meta.requiresGuest)
      .map(({ path }) => ({ path, module: router.resolve(path.replaceAll('?', '')).meta.module }))
  })
  return routes
    .filter(({ module }) => (folders.get(module ?? '') ?? noApp) === walk)
    .map(({ path }) =>
      path.replace(/:(\w+)\??/g, (all, name: string) => parameters[name] ?? (all.endsWith('?') ? '' : all)),
    )
    .filter(path => !/[:(]|^\/(tenancy|test|unauthorized|auth|my\/settings)/.test(path))
}

/** Gives a function that waits until the page has had all its answers and has asked for nothing more. */
const watchRequests = (page: Page) => {
  const open = new Set<Request>()
  let asked = 0
  page.on('request', request => {
    // The page never learns when the script of a shared worker has arrived.
    if (!/fetch|xhr|script/.test(request.resourceType()) || request.url().includes('worker')) return
    asked++
    open.add(request)
  })
  page.on('requestfinished', request => open.delete(request))
  page.on('requestfailed', request => open.delete(request))
  return async () => {
    const end = Date.now() + 30_000
    for (let before = -1; open.size || before !== asked;) {
      if (Date.now() > end) throw new Error(`${page.url()} keeps asking: ${[...open].map(request => request.url())}`)
      before = open.size ? -1 : asked
      await page.waitForTimeout(50)
      await page.waitForFunction(() => !document.querySelector('.loader-view'))
    }
  }
}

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
      // The client's own router follows, as it does for a click on a link.
      await page.evaluate(next => {
        history.pushState({}, '', next)
        dispatchEvent(new PopStateEvent('popstate', { state: {} }))
      }, address)
      await settled()
      const text = await page.locator('#app').innerText()
      expect.soft(text, address).not.toMatch(/Page Not Found|Access Denied/i)
      expect.soft(text.length, `${address} is empty`).toBeGreaterThan(20)
      expect.soft(complaints.splice(0), address).toEqual([])
    }
    await page.context().close()
  },
)
