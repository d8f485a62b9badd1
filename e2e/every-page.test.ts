import type { Page, Request } from 'playwright-core'
import { test } from 'vitest'
import { routes } from '@/boot/routes'
import type { AppModule, AppRoute } from '@/core/router/app-module'
import { apps } from '@/modules'
import { load, openPage, owner } from './browser'

/** Values for pages that need one in their address; without one a page is left to its own journey. */
const parameters: Record<string, string> = { page_slug: 'terms', groupName: 'general' }

/** The addresses of all pages that the owner can open. */
const addresses = (route: AppRoute, above = '', meta: Partial<AppRoute> = {}): string[] => {
  const path = route.path.startsWith('/')
    ? route.path
    : `${above}/${route.path}`.replace(/\/+/g, '/').replace(/\/$/, '')
  const { requiresGuest, requiresAuth } = { ...meta, ...route }
  const filled = path.replace(/:(\w+)/g, (all, name: string) => parameters[name] ?? all)
  const own =
    route.page &&
    !route.children &&
    !requiresGuest &&
    !/[:(]|^\/(tenancy|test|unauthorized|auth|my\/settings)/.test(filled)
      ? [filled || '/']
      : []
  return [...own, ...(route.children ?? []).flatMap(child => addresses(child, path, { requiresGuest, requiresAuth }))]
}

const declarations = import.meta.glob<Record<string, AppModule>>('../client/modules/*/index.ts', { eager: true })

const routesByFolder = Object.entries(declarations).map(([path, exported]) => {
  const declared = Object.values(exported).filter(app => apps.includes(app))
  return [path.split('/').at(-2)!, declared.flatMap(app => app.routes)] as const
})

/** `WALK=crm,items` keeps to these apps. */
const chosen = process.env.WALK?.split(',')

const walks = [['boot', routes] as const, ...routesByFolder]
  .filter(([name]) => chosen?.includes(name) ?? true)
  .map(([name, own]) => ({ name, pages: [...new Set(own.flatMap(route => addresses(route)))] }))
  .filter(({ pages }) => pages.length)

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
    for (let before = -1; open.size || before !== asked; ) {
      if (Date.now() > end) throw new Error(`${page.url()} keeps asking: ${[...open].map(request => request.url())}`)
      before = open.size ? -1 : asked
      await page.waitForTimeout(50)
      await page.waitForFunction(() => !document.querySelector('.loader-view'))
    }
  }
}

test.concurrent.for(walks)(
  'every page of $name opens for the owner without an error',
  { timeout: 400_000 },
  async ({ pages }, { expect }) => {
    const complaints: string[] = []
    const page = await openPage({ as: owner(), complaints })
    const settled = watchRequests(page)
    await load(page, '/home')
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
