import type { Browser, Page } from 'playwright-core'
import { print } from '../server/testing/bench'
import { launchChromium } from './program'
import { storageOf, type Place } from './session'
import { startSuite } from '../server/testing/start'

const password = 'Nile-River-26'

/** Opens an address like a click on a link, and measures the time until the rows of the answer are shown. */
const openList = (address: string) =>
  new Promise<{ requests: number; drawn: number }>(resolve => {
    const asked = () => performance.getEntriesByType('resource').filter(({ name }) => name.includes('/tenancy/'))
    const before = asked().length
    const watch = new MutationObserver(() => {
      if (!document.querySelector('tbody tr')) return
      watch.disconnect()
      requestAnimationFrame(() => {
        const answers = asked().slice(before) as PerformanceResourceTiming[]
        resolve({
          requests: answers.length,
          drawn: performance.now() - Math.max(...answers.map(({ responseEnd }) => responseEnd)),
        })
      })
    })
    const follow = (next: string) => {
      history.pushState({}, '', next)
      dispatchEvent(new PopStateEvent('popstate', { state: {} }))
    }
    follow('/my/password')
    // First another page without a table is opened. It is complete after a second and is not measured.
    setTimeout(() => {
      watch.observe(document.body, { childList: true, subtree: true })
      follow(address)
    }, 1000)
  })

/** Scrolls from top to bottom and returns the time of the slowest frame, without the few slowest ones. */
const scrollList = async () => {
  const frames: number[] = []
  for (let last = performance.now(), at = 0; at < document.documentElement.scrollHeight; at += 300) {
    scrollTo(0, at)
    await new Promise(requestAnimationFrame)
    frames.push(performance.now() - last)
    last = performance.now()
  }
  return frames.sort((a, b) => a - b)[Math.floor(frames.length * 0.95)]
}

const ownersPage = async (suite: Place, browser: Browser) => {
  const context = await browser.newContext({
    locale: 'en',
    baseURL: suite.address,
    storageState: await storageOf(suite, { email: 'owner@demo.example', password }),
  })
  // The test runner adds calls of this function to the code that it sends to the page.
  await context.addInitScript('globalThis.__name = work => work')
  return context.newPage()
}

const benchList = async (page: Page) => {
  const area = (id: number) => ({ id, name: { en: `Area ${id}`, ar: `منطقة ${id}` } })
  let total = 20
  await page.route('**/resources/areas?*', route => {
    const data = Array.from({ length: total }, (_, index) => area(index + 1))
    return route.fulfill({ json: { data, current_page: 1, last_page: 1, per_page: total, total, from: 1, to: total } })
  })
  await page.goto('/resources/areas')
  await page.locator('tbody tr').first().waitFor()
  const { requests, drawn } = await page.evaluate(openList, '/resources/areas')
  print('Going to a list page: requests', requests, '')
  print('Its 20 rows are drawn after the answer', drawn, 'ms', { atMost: 100 })
  total = 500
  await page.evaluate(openList, '/resources/areas')
  print('Scrolling through 500 rows, a frame takes', await page.evaluate(scrollList), 'ms')
}

/** Types into quantities and returns the usual time until the next frame is drawn. */
const typeQuantities = async () => {
  const input = document.querySelectorAll<HTMLInputElement>('input[aria-label=Qty]')[50]
  const taken: number[] = []
  for (let quantity = 2; quantity < 23; quantity++) {
    const started = performance.now()
    input.value = String(quantity)
    input.dispatchEvent(new Event('input'))
    await new Promise(drawn => requestAnimationFrame(() => setTimeout(drawn)))
    taken.push(performance.now() - started)
  }
  return taken.sort((a, b) => a - b)[10]
}

const benchInvoiceEditor = async (page: Page) => {
  await page.route('**/invoices/invoices/1*', async route => {
    const { data } = await (await route.fetch()).json()
    const items = Array.from({ length: 100 }, (_, index) => ({ ...data.items[0], id: index + 1 }))
    return route.fulfill({ json: { data: { ...data, items } } })
  })
  await page.goto('/invoices/sales/1/edit')
  await page.locator('body.preloaded input[aria-label=Qty]').nth(99).waitFor()
  print('An invoice of 100 lines answers a key', await page.evaluate(typeQuantities), 'ms', { atMost: 50 })
}

export const benchClient = async () => {
  const suite = await startSuite({ OWNER_PASSWORD: password, SAMPLE_PASSWORD: password })
  const browser = await launchChromium()
  const weigh = async (path: string, subdomain?: string) => {
    const context = await browser.newContext({ locale: 'en', baseURL: suite.address })
    const page = await context.newPage()
    if (subdomain) await context.addInitScript(name => localStorage.setItem('qv_tenant_subdomain', name), subdomain)
    const network = await context.newCDPSession(page)
    const kinds = new Map<string, string>()
    let bytes = 0
    await network.send('Network.enable')
    network.on('Network.responseReceived', ({ requestId, type }) => kinds.set(requestId, type))
    network.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
      if (['Script', 'Stylesheet'].includes(kinds.get(requestId)!)) bytes += encodedDataLength
    })
    await page.goto(path)
    await page.waitForLoadState('networkidle')
    await context.close()
    return bytes / 1024
  }
  print('Login page, compressed script and style', await weigh('/auth/login', 'demo'), 'kB', { atMost: 250 })
  const page = await ownersPage(suite, browser)
  await benchList(page)
  await benchInvoiceEditor(page)
  await browser.close()
  await suite.stop()
}
