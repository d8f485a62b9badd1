import { expect, test } from 'vitest'
import type { AppRoute } from '@/core/router/app-module'
import { routes } from '@/core/router/routes'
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

test('every page opens for the owner without an error', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/home')
  const pages = [...new Set(routes.flatMap(route => addresses(route)))]
  expect(pages.length).toBeGreaterThan(10)
  for (const address of pages) {
    // The client's own router follows, as it does for a click on a link.
    await page.evaluate(next => {
      history.pushState({}, '', next)
      dispatchEvent(new PopStateEvent('popstate', { state: {} }))
    }, address)
    await page.waitForTimeout(300)
    await page.waitForFunction(() => !document.querySelector('.loader-view'))
    const text = await page.locator('#app').innerText()
    expect.soft(text, address).not.toMatch(/Page Not Found|Access Denied/i)
    expect.soft(text.length, `${address} is empty`).toBeGreaterThan(20)
  }
}, 300_000)
