import type { Page, Request } from 'playwright-core'
import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { copyData } from '../server/testing/data'
import { startSuite } from '../server/testing/start'
import { load, openPage, owner } from './browser'
import { editFirst, follow, routesIn, watchRequests } from './walk'

/** A server of its own, since this test saves records that other tests may need. */
let suite: Awaited<ReturnType<typeof startSuite>>
beforeAll(async () => void (suite = await startSuite({ DATA_DIR: copyData(inject('sampleData')) })))
afterAll(() => suite.stop())

const formOf = async (page: Page) => {
  const dialog = page.locator('.form-dialog:visible').last()
  return (await dialog.count()) ? dialog : page.locator('#app-main-content')
}

/**
 * Enters the form and watches the focus from then on. Each picker at which it arrives after `opensPickers` is opened
 * once: a calendar that closes gives the focus back to its field. Returns at how many places the Tab key stops.
 */
const enter = async (page: Page) =>
  (await formOf(page)).evaluate(form => {
    const isChanged = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
    const nameOf = (field: HTMLInputElement) => {
      const label = document.getElementById(field.getAttribute('aria-labelledby') ?? '-') ?? field.labels?.[0]
      return (field.getAttribute('aria-label') ?? label?.textContent ?? field.textContent).trim()
    }
    const looks = { opensPickers: false, changedBy: isChanged() ? 'opening the form' : undefined }
    let last = ''
    const seen = new Set<EventTarget>()
    const look = ({ target }: Event) => {
      if (isChanged()) looks.changedBy ??= last
      last = nameOf(target as HTMLInputElement)
      const down = new KeyboardEvent('keydown', { key: 'ArrowDown', code: 'ArrowDown', bubbles: true })
      if (!looks.opensPickers || !(target as Element).matches('[role=combobox]') || seen.has(target!)) return
      seen.add(target!)
      target!.dispatchEvent(down)
    }
    document.removeEventListener('focusin', (window as any).look)
    document.addEventListener('focusin', look)
    Object.assign(window, { look, looks })
    const stops = [...form.querySelectorAll<HTMLElement>('input, textarea, select, button, a[href], [tabindex]')]
    const open = stops.filter(stop => stop.tabIndex >= 0 && !stop.matches(':disabled') && stop.getClientRects().length)
    open[0]?.focus()
    return open.length
  })

/** Goes through all fields and back. Returns the one that counts as changed by that. */
const lookThrough = async (page: Page) => {
  const stops = await enter(page)
  // Held down, which is much quicker than pressing it each time.
  const holdTab = () => Promise.all(Array.from({ length: stops }, () => page.keyboard.down('Tab')))
  await holdTab()
  await page.evaluate(() => ((window as any).looks.opensPickers = true))
  await page.keyboard.down('Shift')
  await holdTab()
  await page.keyboard.up('Shift')
  await page.keyboard.up('Tab')
  return page.evaluate((): string | undefined => (window as any).looks.changedBy)
}

/** Attributes that hold an object. It was meant for a component, which does not know it by this name. */
const strayObjects = (page: Page) =>
  page.evaluate(() =>
    [...document.querySelectorAll('*')].flatMap(element =>
      [...element.attributes]
        .filter(({ value }) => value.includes('[object Object]'))
        .map(({ name }) => `${name} of ${element.tagName} ${element.className}`),
    ),
  )

/** What says which record is meant, and how it was when it was opened. */
const ownState = /^(id|version|unchanged_since|is_draft|completable_(type|id))$/

const fieldsIn = (request: Request) => {
  const body = request.postData() ?? ''
  const names = body.startsWith('{')
    ? Object.keys(JSON.parse(body))
    : [...body.matchAll(/name="([^"]+)"/g)].map(([, name]) => name)
  return names.filter(name => !ownState.test(name))
}

/** Saves the form. Returns the fields that are sent. */
const save = async (page: Page, settled: () => Promise<void>) => {
  const form = await formOf(page)
  const button = form
    .locator('button[type=submit]:visible')
    .or(form.getByRole('button', { name: /^Save( as Draft)?$/ }))
  const sent: string[] = []
  const note = (request: Request) => {
    if (request.method() !== 'GET' && /\/\d+$/.test(request.url())) sent.push(...fieldsIn(request))
  }
  page.on('request', note)
  await button.evaluateAll(all => (all.at(-1) as HTMLElement | undefined)?.click())
  await settled()
  page.off('request', note)
  return sent
}

let pages: string[] | undefined
let opened = 0

test.concurrent.for([1, 2, 3])('who only looks at a record changes nothing (%i)', async (_, { expect }) => {
  const complaints: string[] = []
  // Another page may have saved the same record a moment earlier.
  const page = await openPage({ as: owner(), at: suite, complaints, expected: /\b409\b/ })
  const settled = watchRequests(page)
  await load(page, '/home')
  await settled()
  const all = (await routesIn(page)).map(({ path }) => path.replace(/:\w+\?/g, ''))
  pages ??= all.filter(path => !/[:(]|^\/(tenancy|test|unauthorized|auth|my)|report|dashboard|create/.test(path))
  for (let address = pages.shift(); address; address = pages.shift()) {
    const left = follow(page, address).then(() => true)
    // A form that asks before it is left must not hold up the walk.
    if (!(await Promise.race([left, page.waitForTimeout(10_000)]))) await load(page, address)
    await settled()
    if (!(await editFirst(page))) continue
    await page.waitForTimeout(50)
    await settled()
    opened++
    const [strayed, changedBy, sent] = [await strayObjects(page), await lookThrough(page), await save(page, settled)]
    const found = { strayed, changedBy, sent, complaints: complaints.splice(0) }
    expect.soft(found, address).toEqual({ strayed: [], sent: [], complaints: [] })
  }
  await page.context().close()
})

test('the walk has opened most forms', () => expect(opened).toBeGreaterThan(100))
