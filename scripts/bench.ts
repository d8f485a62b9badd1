import { sql } from 'drizzle-orm'
import { chromium, type Browser } from 'playwright-core'
import { createApp } from '../server/core/app'
import { openDatabase } from '../server/core/database'
import { temporaryFolder } from '../server/testing/data'
import { endpoints } from '../server/modules'
import { newCompany } from '../server/testing/company'
import { startSuite } from '../e2e/start'
import { chromiumProgram } from '../e2e/program'
import { keptBy, type Place } from '../e2e/session'

const rows = 100_000
const password = 'Nile-River-26'
const print = (name: string, value: number, unit: string, baseline?: number) =>
  console.log(
    `${name.padEnd(58)}${value.toFixed(unit === 'kB' ? 0 : 1).padStart(8)} ${unit}` +
      (baseline ? `   ${(value / baseline).toFixed(1)} x baseline` : ''),
  )

const median = async (work: () => Promise<unknown>, times = 15) => {
  const taken: number[] = []
  for (let run = 0; run < times; run++) {
    const started = performance.now()
    await work()
    taken.push(performance.now() - started)
  }
  return taken.sort((a, b) => a - b)[Math.floor(times / 2)]
}

const benchServer = async () => {
  const database = await openDatabase(process.env.DATABASE_URL || temporaryFolder())
  const { tenant, owner } = await newCompany(database, createApp(database, endpoints))
  await database.tenant(tenant.id, async db => {
    await db.execute(sql`
      insert into areas (name, country_code, created_at)
      select jsonb_build_object('en', 'Area ' || n, 'ar', 'منطقة ' || n), (array['EG','SA','AE','JO'])[n % 4 + 1],
        now() - n * interval '5 minutes'
      from generate_series(1, ${rows}) n`)
  })
  await database.system(db => db.execute(sql`analyze`))
  const bare = (statement: ReturnType<typeof sql>) =>
    median(() => database.tenant(tenant.id, db => db.execute(statement)))

  const page = await median(() => owner.get('modules/common/resources/areas?per_page=20&page=40'))
  print(
    `A page of 20 out of ${rows} records, with relations`,
    page,
    'ms',
    await bare(sql`select * from areas order by id desc limit 20 offset 780`),
  )
  const grouped = sql`select country_code, date_trunc('month', created_at) as month, count(*) from areas group by 1, 2 order by 1, 2`
  print(`A grouped report over ${rows} records`, await bare(grouped), 'ms')
  await database.close()
}

/** Follows an address as a click on a link does, and tells how long the answer's rows took to stand there. */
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
    // The page without a table stands by then, and nothing of it is measured.
    setTimeout(() => {
      watch.observe(document.body, { childList: true, subtree: true })
      follow(address)
    }, 1000)
  })

/** The slowest of nearly all frames while the page scrolls from top to bottom. */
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

const benchList = async (suite: Place, browser: Browser) => {
  const kept = await keptBy(suite, { email: 'owner@demo.example', password })
  const localStorage = Object.entries(kept).map(([name, value]) => ({ name, value }))
  const context = await browser.newContext({
    locale: 'en',
    baseURL: suite.address,
    storageState: { cookies: [], origins: [{ origin: suite.address, localStorage }] },
  })
  const page = await context.newPage()
  const area = (id: number) => ({ id, name: { en: `Area ${id}`, ar: `منطقة ${id}` } })
  let total = 20
  await page.route('**/resources/areas?*', route => {
    const data = Array.from({ length: total }, (_, index) => area(index + 1))
    return route.fulfill({ json: { data, current_page: 1, last_page: 1, per_page: total, total, from: 1, to: total } })
  })
  // The runner marks functions with this name, also those that it hands to the page.
  await page.addInitScript('globalThis.__name = work => work')
  await page.goto('/resources/areas')
  await page.locator('tbody tr').first().waitFor()
  const { requests, drawn } = await page.evaluate(openList, '/resources/areas')
  print('Going to a list page: requests', requests, '')
  print('Its 20 rows are drawn after the answer (at most 100)', drawn, 'ms')
  total = 500
  await page.evaluate(openList, '/resources/areas')
  print('Scrolling through 500 rows, a frame takes', await page.evaluate(scrollList), 'ms')
  await context.close()
}

const benchClient = async () => {
  const suite = await startSuite({ OWNER_PASSWORD: password, SAMPLE_PASSWORD: password })
  const browser = await chromium.launch({
    executablePath: chromiumProgram(),
    args: ['--disable-background-networking'],
  })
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
  print('Login page, compressed script and style (at most 250)', await weigh('/auth/login', 'demo'), 'kB')
  await benchList(suite, browser)
  await browser.close()
  await suite.stop()
}

await benchServer()
await benchClient()
process.exit()
