// Takes the README's pictures again, from a new sample company. `npm run pictures -- till tasks` takes only these.
import type { Page } from 'playwright-core'
import { launchChromium } from '../e2e/program'
import { storageOf } from '../e2e/session'
import { watchRequests } from '../e2e/walk'
import { startSuite } from '../server/testing/start'
import { logIn, password, type Name } from './people'

interface Picture {
  of: string
  as?: Name
  locale?: 'en' | 'ar'
  width?: number
  /** What is done on the page before. */
  after?: (page: Page) => Promise<unknown>
}

const height = 800

console.log('Making a sample company ...')
const suite = await startSuite({ DATABASE_URL: '', OWNER_PASSWORD: password, SAMPLE_PASSWORD: password })
const owner = await logIn(suite, 'owner')
const idOf = async (path: string, name: string): Promise<number> =>
  (await owner.get(`${path}?search=${encodeURIComponent(name)}`))[0].id

/** Opens the till and puts some goods into the basket. */
const sellAtTill = async (page: Page) => {
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await press('Start Session')
  await page.getByRole('combobox').click()
  await page.locator('.n-base-select-option:visible').first().click()
  await press('Start Session')
  for (const item of ['Installation and Setup', 'Hand Sanitizer 5 L', 'Black Tea, 100 Bags', 'Black Tea, 100 Bags'])
    await page.getByText(item).last().click()
}

const pictures: Record<string, Picture> = {
  dashboard: { of: '/crm/dashboard' },
  invoices: { of: '/invoices/sales' },
  report: { of: '/crm/reports/members-monthly-sales' },
  'phone-arabic': { of: '/crm/calls/delayed', as: 'mona', locale: 'ar', width: 390 },
  till: { of: '/pos', as: 'sara', after: sellAtTill },
  'floor-plan': {
    of: `/pbs/reservations/management/${await idOf('modules/pbs/properties', 'Nile House')}`,
    // Without the list of reservations beside it, the whole floor is seen.
    after: page => page.locator('button.fold').click(),
  },
  tasks: { of: `/tm/tasks/project/${await idOf('modules/tm/projects', 'Tidy warehouse')}/board` },
}

const wanted = process.argv.length > 2 ? process.argv.slice(2) : Object.keys(pictures)
const browser = await launchChromium()
for (const name of wanted) {
  const { of, as = 'owner', locale = 'en', width = 1280, after } = pictures[name]
  const context = await browser.newContext({
    locale,
    viewport: { width, height },
    baseURL: suite.address,
    reducedMotion: 'reduce',
    storageState: await storageOf(suite, { email: `${as}@demo.example`, password }),
  })
  // Everybody closes this advice on his first day.
  await context.addInitScript(() => localStorage.setItem('password_strength_alert', 'true'))
  const page = await context.newPage()
  const settled = watchRequests(page)
  await page.goto(of)
  await page.locator('body.preloaded').waitFor()
  await after?.(page)
  await settled()
  // Charts draw themselves for a moment. Notices come and go.
  await page.waitForTimeout(2000)
  await page.screenshot({
    path: `docs/pictures/${name}.png`,
    style: '.n-notification-container { display: none !important }',
  })
  await context.close()
  console.log(`docs/pictures/${name}.png`)
}
await browser.close()
await suite.stop()
process.exit()
