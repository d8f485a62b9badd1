import type { Page, Request } from 'playwright-core'
import type { Router } from 'vue-router'

/** Returns a function that waits until all requests have been answered and no new one follows. */
export const watchRequests = (page: Page) => {
  const open = new Set<Request>()
  let asked = 0
  page.on('request', request => {
    // The browser never reports that the script of a shared worker has been loaded.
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

const routerOf = (page: Page) =>
  page.evaluateHandle((): Router => (document.querySelector('#app') as any).__vue_app__.config.globalProperties.$router)

/** All routes of the running client. */
export const routesIn = async (page: Page) =>
  (await routerOf(page)).evaluate(router =>
    router
      .getRoutes()
      .filter(({ components, children, meta }) => components && !children.length && !meta.requiresGuest)
      .map(({ path }) => ({ path, module: router.resolve(path.replaceAll('?', '')).meta.module })),
  )

/** Opens an address like a click on a link. */
export const follow = async (page: Page, address: string) =>
  (await routerOf(page)).evaluate(async (router, next) => void (await router.push(next)), address)

/** The text of the page's list, including its counts. */
export const listIn = (page: Page) => page.locator('.record-list').first().innerText()

/** Chooses an entry in the menu of the list's first record. Resolves with whether there is one. */
const fromFirstMenu = async (page: Page, name: RegExp) => {
  const menu = page.locator('.record-list tbody [aria-haspopup=menu]').first()
  if (!(await menu.count())) return false
  await menu.dispatchEvent('click')
  const entry = page.locator('.n-dropdown-option-body:visible', { hasText: name })
  await page.locator('.n-dropdown-menu:visible').waitFor()
  if (!(await entry.count())) return false
  await entry.first().dispatchEvent('click')
  return true
}

/** Opens the form of the page's first record that can be edited. Resolves with whether there is one. */
export const editFirst = async (page: Page) => {
  if (await fromFirstMenu(page, /^(Edit|Update|View)$/)) return true
  const button = page.locator('#app-main-content').getByRole('button', { name: 'Edit', exact: true }).first()
  if (!(await button.count())) return false
  await button.dispatchEvent('click')
  return true
}

/** Deletes the first record of the page's list, if its menu offers that. Resolves with whether the record is gone. */
export const deleteFirst = async (page: Page, settled: () => Promise<void>) => {
  if (!(await fromFirstMenu(page, /^Delete$/))) return false
  const before = await listIn(page)
  const answer = page.waitForResponse(response => response.request().method() === 'DELETE')
  await page.locator('.n-dialog__action button').last().click()
  if (!(await answer).ok()) return false
  // The list is loaded again a moment later.
  const isNew = (text: string) => document.querySelector<HTMLElement>('.record-list')?.innerText !== text
  await page.waitForFunction(isNew, before, { timeout: 5000 }).catch(() => {})
  await settled()
  return true
}

/** Links from a figure to the report that explains it. */
export const explained = 'a[href*="?filters="]'

/** What an answer states: its numbers, how long its lists are, and what their columns come to. */
const statedIn = (answer: any): number[] => {
  if (!answer || typeof answer !== 'object') return [Number(answer)]
  const rows: Record<string, unknown>[] | undefined = Array.isArray(answer) ? answer : answer.data
  if (!Array.isArray(rows)) return Object.values(answer).flatMap(statedIn)
  const sum = (column: string) => rows.reduce((total, row) => total + (Number(row[column]) || 0), 0)
  return [answer.total ?? rows.length, ...Object.keys(rows[0] ?? {}).map(sum)]
}

/** Follows the links beside a page's first figures, and tells for each whether the report that opens states it too. */
export const followFigures = async (page: Page, address: string, visit: (address: string) => Promise<void>) => {
  // A part of the year, so that a link which loses the period shows more.
  const date_range = [70, 20].map(days => new Date(Date.now() - days * 24 * 3600_000))
  await visit(`${address}?filters=${encodeURIComponent(JSON.stringify({ date_range }))}`)
  await page.clock.fastForward(5000)
  const figures = await page.locator(explained).evaluateAll(links =>
    links.slice(0, 3).map(link => {
      const beside = [...link.closest('.figure-card, tr')!.querySelectorAll<HTMLElement>('td, .value bdi')]
      const [first] = beside.filter(cell => !cell.contains(link))
      const figure = Number(/\d[\d,]*(\.\d+)?/.exec(first.innerText)?.[0].replaceAll(',', '') ?? 0)
      return { link: link.getAttribute('href')!, figure }
    }),
  )
  const followed: { link: string; figure: number; agrees: boolean }[] = []
  for (const { link, figure } of figures) {
    await visit('/my/profile')
    const [answer] = await Promise.all([page.waitForResponse(/\/reports\//), visit(link)])
    const agrees = statedIn(await answer.json()).some(stated => Math.abs(stated - figure) < 1)
    followed.push({ link, figure, agrees })
  }
  return followed
}
