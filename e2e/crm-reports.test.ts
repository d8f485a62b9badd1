/*
 * Checks reports, charts and their filters by what reaches the user: table cells, canvases,
 * downloaded or opened files, and the requests that the page sends. Tables and lists fill in after
 * a load, so values that change are polled instead of read once. Where sample data might leave a
 * check without meaning, a test first makes sure of its ground, by a call added today or by a list
 * that is not yet sorted.
 */
import type { Page } from 'playwright-core'
import { readSheet } from 'read-excel-file/node'
import { expect, test } from 'vitest'
import { choose, load, openedBy, openPage, owner, prepare } from './browser'

const manager = () => ({ ...owner(), email: 'mona@demo.example' })
const exportButton = (within: Pick<Page, 'getByRole'>) => within.getByRole('button', { name: /Export$/ })

test('a manager filters a report, sorts it, opens a call from a row, and exports reports', async () => {
  const page = await openPage({ as: manager(), pdfViewer: true })
  const openReport = (title: string) => page.getByRole('main').getByRole('link', { name: title, exact: true }).click()
  const column = (place: number) => page.locator(`.report tbody td:nth-child(${place})`).allInnerTexts()
  // Drops all but digits and the point, so that 1,250.50 EGP becomes 1250.5.
  const sales = async () => (await column(5)).map(text => Number(text.replace(/[^\d.]/g, '')))
  await load(page, '/crm/reports')
  await openReport('Customer Sales by Order')

  await page.getByText('Advanced Search').click()
  await choose(page, page.getByRole('combobox', { name: 'Customer', exact: true }), 'Lotus Furniture')
  await expect.poll(async () => [...new Set(await column(1))]).toEqual([expect.stringContaining('Lotus Furniture')])

  // Each call of sales returns a new array, so sorting in place here does no harm. The comparison
  // is numeric, as the default one would put 1000 before 200.
  const ascending = (await sales()).sort((one, other) => one - other)
  // If the rows were in ascending order already, the click on the heading would prove nothing.
  expect(await sales()).not.toEqual(ascending)
  await page.getByRole('columnheader').getByRole('button').nth(1).click()
  await expect.poll(sales).toEqual(ascending)

  const dialog = page.getByRole('dialog')
  await page.locator('.report tbody td:nth-child(3) button').first().click()
  await page.locator('.ts-calls-form').getByText('Lotus Furniture').waitFor()
  await page.keyboard.press('Escape')
  // The export opens a dialog too, and `dialog` matches any open one, so the call's dialog has to
  // be gone first.
  await dialog.waitFor({ state: 'hidden' })

  await exportButton(page).click()
  // The wait for the download begins before the click, since an event that fires earlier would be
  // missed.
  const [saved] = await Promise.all([page.waitForEvent('download'), exportButton(dialog).click()])
  const [heads, ...rows] = await readSheet(await saved.path())
  // The column is found by its heading, not its place. Both sides are sorted, so this compares the
  // amounts in the file with those on the page and leaves the order of the file open.
  expect(rows.map(row => Number(row[heads.indexOf('Sales')])).sort((one, other) => one - other)).toEqual(ascending)

  await page.goBack()
  await openReport('Canceled Actions')
  // The PDF is to contain the chart as an image, so the chart has to be drawn before the export.
  await page.locator('.report canvas').first().waitFor()
  const pdf = await openedBy(page, () => exportButton(page).click())
  // [^] matches line breaks too, which a point would not. The pattern asks for a whole file, from
  // the %PDF- head over an image to the %%EOF at its end.
  expect(pdf.toString('latin1')).toMatch(/^%PDF-[^]+\/Subtype \/Image[^]+%%EOF\s*$/)
})

test('the timeline of visits goes on as it is scrolled, up to the first visit', async () => {
  const page = await openPage({ as: owner(), width: 390 })
  await load(page, '/crm/reports/visit-timeline')
  const visits = page.locator('article.visit')
  await expect.poll(() => visits.count()).toBe(20)
  await visits.last().scrollIntoViewIfNeeded()
  await expect.poll(() => visits.count()).toBe(40)
  expect(await page.locator('.timeline').evaluate(box => box.scrollTop)).toBeGreaterThan(0)
  // Each poll scrolls once more and returns how many visits are still to come, so the polling
  // itself drives the loading. With 53 visits, 40 on the page leave 13, and the next round leaves
  // 0.
  const scrolled = async () => {
    await visits.last().scrollIntoViewIfNeeded()
    return (await prepare('modules/crm/reports/visit-timeline')).total - (await visits.count())
  }
  await expect.poll(scrolled).toBe(0)
  expect(await page.locator('.infinite-loading').count()).toBe(0)
})

test.each([
  ['en', 'Sales by Country', 'No data found'],
  ['ar', 'المبيعات حسب الدولة', 'لا توجد بيانات'],
] as const)(
  'every kind of chart is drawn, or says that there is nothing to draw (%s)',
  async (locale, world, nothing) => {
    const page = await openPage({ as: owner(), locale })
    // The last calls of the sample company may be from yesterday.
    const [{ customer }] = (await prepare('modules/crm/calls')).data
    await prepare('modules/crm/calls', { customer_id: customer.id, result: 'interested', duration: 300 })
    await load(page, '/crm/dashboard')
    await page.locator('.panels section', { hasText: world }).locator('canvas').waitFor()
    for (const report of ['call-results', 'call-canceled', 'call-progress-statistics', 'duration-daily-timeline']) {
      await load(page, `/crm/reports/${report}`)
      await page.locator('.app-chart canvas').first().waitFor()
    }
    // The loop ended on duration-daily-timeline, and page.url() is still that report. Its data
    // request is the one answered with an empty object here, so another report at the end of the
    // list would break this step.
    await page.route('**/reports/call-duration-daily-timeline*', route => route.fulfill({ json: {} }))
    await load(page, page.url())
    await page.locator('.app-chart', { hasText: nothing }).waitFor()
  },
)

test('the filter panel hands on months, phone numbers and teams, and is within reach at every width', async () => {
  const page = await openPage({ as: owner() })
  const asked: string[] = []
  // The addresses are kept decoded, so the patterns below can be written with a plain + and []
  // instead of %2B and %5B%5D.
  page.on('request', request => request.url().includes('?') && asked.push(decodeURIComponent(request.url())))
  // Looks through all requests since the start, not just the latest, so each pattern must be one
  // that no earlier step could have met.
  const hasAsked = (query: RegExp) => expect.poll(() => asked).toContainEqual(expect.stringMatching(query))

  await load(page, '/crm/targets')
  await page.getByText('Advanced Search').click()
  await page.getByLabel('Date Range', { exact: true }).click()
  await page.getByRole('button', { name: 'This Year' }).click()
  await page.getByRole('button', { name: 'Select', exact: true }).click()
  const year = new Date().getFullYear()
  await hasAsked(new RegExp(`date_range.*Jan 01 ${year} 00:00.*Dec 31 ${year} 23:59`))

  await load(page, '/quotations/customer')
  await page.getByText('Advanced Search').click()
  // The number is typed in its local form; the request must carry the international one, with +20
  // in place of the leading 0.
  await page.getByLabel('Phone Number').fill('01001234567')
  await hasAsked(/phone_number=\+201001234567/)

  // A click on the field loads its entries, although the focus then moves to the search field.
  await page.getByRole('combobox', { name: 'Team', exact: true }).click()
  await page.getByRole('treeitem', { name: 'Representatives' }).click()
  await hasAsked(/team_id\[\]=\d/)

  // The filters of a report that requires one cannot be closed.
  await load(page, '/crm/reports/duration-daily-timeline')
  const day = page.getByLabel('Date', { exact: true })
  await day.waitFor()
  await page.setViewportSize({ width: 800, height: 800 })
  await day.waitFor({ state: 'hidden' })
  await page.setViewportSize({ width: 1200, height: 800 })
  await day.waitFor()
})
