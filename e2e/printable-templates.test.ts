import { readFileSync } from 'node:fs'
import { setTimeout } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { readSheet } from 'read-excel-file/node'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { company, suite } from '../server/testing/suite'
import { load, openedBy, openPage, owner, plantedHandler } from './browser'
import { serveWorkbench } from './workbench/serve'

let bench: Awaited<ReturnType<typeof serveWorkbench>>
beforeAll(async () => {
  const { app, database } = await suite()
  bench = await serveWorkbench(app, database)
})
afterAll(() => bench.stop())

const items = Array.from({ length: 60 }, (_, index) => ({
  id: index + 1,
  name: index % 2 ? 'Steel pipe 40 mm' : 'ماسورة صلب ٤٠ مم',
  quantity: 12,
  price: 149.95,
  total_price: 1799.4,
  created_at: '2025-03-05T10:30:00.000Z',
}))

const openBench = async (kept: object, locale: 'en' | 'ar' = 'en', width?: number) => {
  const here = await company()
  const page = await openPage({ known: false, locale, width, pdfViewer: true, expected: plantedHandler })
  await page.addInitScript(
    values => Object.entries(values).forEach(([key, value]) => localStorage.setItem(key, value)),
    {
      qv_tenant_subdomain: here.tenant.subdomain,
      qv_tenant_key: here.tenant.public_key,
      qv_tenant_auth: JSON.stringify(here.owner.token),
      workbench: JSON.stringify(kept),
    },
  )
  await page.goto(`${bench.address}/#printing`)
  return page
}

/** Delays these files, and keeps the browser from caching them. */
const slowDown = (page: Page, files: string) =>
  page.context().route(files, async route => {
    const response = await route.fetch()
    await setTimeout(700)
    await route.fulfill({ response, headers: { ...response.headers(), 'cache-control': 'no-store' } })
  })

const pagesOf = (pdf: Buffer) => pdf.toString('latin1').match(/\/Type \/Page\b/g)?.length

test('a member writes a template with variables and a table, and prints it', async () => {
  const page = await openPage({ as: owner(), pdfViewer: true })
  await load(page, '/resources/printable-templates')
  await page.getByRole('button', { name: 'Add New' }).click()
  await page.getByLabel('Name').fill('Offer')
  await page.getByLabel('Target').click()
  await page.getByText('Customer Quotation').click()
  await page.locator('.n-tabs-tab', { hasText: 'Template' }).click()
  await page.locator('.jodit-wysiwyg').click()
  await page.keyboard.type('Dear @Company')
  await page.getByText('Company Name').waitFor()
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  await page.keyboard.type('@Items')
  await page.locator('li.chosen', { hasText: 'Items' }).waitFor()
  await page.keyboard.press('Enter')
  await page.locator('.ptv[data-datatype=table]').click()
  await page.getByRole('checkbox', { name: 'No.' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'close' }).click()

  const saved = async (button: string) => {
    const [answer] = await Promise.all([
      page.waitForResponse(response => response.request().method() !== 'GET' && /templates/.test(response.url())),
      page.getByRole('button', { name: button, exact: true }).click(),
    ])
    return (await answer.json()).data
  }
  const template = await saved('Save')
  await page.waitForURL(/\/edit\/\d+$/)
  expect((await saved('Update and Return')).content).toBe(template.content)
  await page.getByRole('cell', { name: 'Offer' }).waitFor()

  // What the goods have cost is not printed unless somebody ticks it.
  const record = { customer: { company_name: '<b>Nile</b> Steel' }, items: items.map(item => ({ ...item, cost: 120 })) }
  const harmful =
    '<img src="/favicon.jpg" onload="document.title = 1"><style>p{}</style><form></form><p onclick="alert()">'
  const setting = '<span data-path="_settings.general.app_timezone"></span>'
  const printer = await openBench({
    templates: [{ ...template, content: harmful + template.content + setting }],
    record,
  })
  const text = printer.locator('.contract_printable_template')
  await text.getByText('Dear <b>Nile</b> Steel').waitFor()
  expect((await text.locator('tr').nth(1).innerText()).split('\t')).toEqual([
    '1',
    '1',
    'ماسورة صلب ٤٠ مم',
    '12',
    '149.95',
    '1799.4',
  ])
  await text.getByText('Africa/Cairo').waitFor()
  expect(await text.innerHTML()).not.toMatch(/onload|onclick|<style|<form/)
  expect(await printer.title()).toBe('Workbench')
  const pdf = await openedBy(printer, () => printer.getByRole('button', { name: 'Print' }).click())
  expect(pagesOf(pdf)).toBe(3)
})

test('only the template chosen last is shown', async () => {
  const content = (text: string, path = 'none') =>
    `<p>${text} <span data-path="${path}" data-datatype="file"></span></p>`
  const page = await openBench({
    templates: [
      { id: 1, name: 'First', content: content('first') },
      { id: 2, name: 'Slow', content: content('slow', 'signature') },
    ],
    record: { files: [{ id: 1, collection: 'signature', detail: { original_url: '/slow.png' } }] },
  })
  const shown = page.locator('.contract_printable_template')
  let answer = () => {}
  await page.route('**/slow.png', async route => {
    await new Promise<void>(resolve => (answer = resolve))
    await route.fulfill({ body: '', contentType: 'image/png' })
  })
  await shown.getByText('first').waitFor()
  await Promise.all([page.waitForRequest('**/slow.png'), page.getByRole('button', { name: 'Slow' }).click()])
  await page.getByRole('button', { name: 'First' }).click()
  answer()
  await page.waitForTimeout(200)
  expect(await shown.innerText()).toContain('first')
})

/** The two outermost lines at each side of the first page, in percent of its width. */
const inkOf = (page: Page, pdf: Buffer) => {
  const start = pdf.indexOf(Buffer.from([0xff, 0xd8, 0xff]))
  const picture = pdf.subarray(start, pdf.indexOf('endstream', start))
  return page.evaluate(
    async bytes => {
      const image = await createImageBitmap(new Blob([new Uint8Array(bytes)]))
      const canvas = new OffscreenCanvas(image.width, image.height)
      const pen = canvas.getContext('2d')!
      pen.drawImage(image, 0, 0)
      const { data } = pen.getImageData(0, Math.round(image.height / 2), image.width, 1)
      const inked = Array.from({ length: image.width }, (_, x) => x).filter(x => data[x * 4] < 230)
      const places = [...new Set(inked.map(x => Math.round((x / image.width) * 100)))]
      return [...places.slice(0, 2), ...places.slice(-2)]
    },
    [...picture],
  )
}

test.each(['en', 'ar'] as const)('a sales order keeps its columns and its look on a slow line (%s)', async locale => {
  const order = {
    created_at: '2025-03-05T10:30:00.000Z',
    discount_type: 'percentage',
    tax_type: 'percentage',
    discount_total: 50,
    tax_total: 251.9,
    sales: 108165.9,
    customer: { company_name: 'Nile Steel' },
    items: items
      .slice(0, 30)
      .map(item => ({ ...item, discount_total: 1, tax_total: 4.2, itemizable: { code: `P-${item.id}` } })),
  }
  const page = await openBench({ order }, locale, 800)
  await slowDown(page, '**/*.css')
  await page.reload()
  await page.locator('.invoice-container').waitFor()
  const download = page.waitForEvent('download', { timeout: 30_000 })
  await page.getByRole('button', { name: locale === 'en' ? 'Download' : 'تنزيل' }).click()
  const file = await download
  expect(file.suggestedFilename()).toBe('order.pdf')
  expect(await inkOf(page, readFileSync(await file.path()))).toEqual([0, 4, 96, 100])
})

test('a report that prints itself as its dialog opens waits for its chart', async () => {
  // Without the chart the ten rows would fill only one page.
  const page = await openBench({ report: 10 })
  await slowDown(page, '**/ChartCanvas*.js')
  expect(pagesOf(await openedBy(page, () => page.getByRole('button', { name: 'Report' }).click()))).toBe(2)
})

test('a report is exported as a document and as a spreadsheet', async () => {
  const table = {
    columns: [['Item', { content: 'Amount', colSpan: 2 }, 'Sold at']],
    rows: items.map(item => [item.name, item.quantity, item.total_price, item.created_at]),
    options: { title: 'Sales', subtitle: 'March' },
  }
  const page = await openBench({ table })
  const choose = async (entry: string) => {
    await page.getByRole('button', { name: 'Export Report' }).click()
    await page.getByText(entry).click()
  }
  const pdf = await openedBy(page, () => choose('Export as PDF'))
  expect(pagesOf(pdf)).toBe(2)
  const [file] = await Promise.all([page.waitForEvent('download'), choose('Export as Excel')])
  expect(file.suggestedFilename()).toBe('Sales (March).xlsx')
  const rows = await readSheet(await file.path())
  expect(rows).toHaveLength(61)
  expect(rows[1]).toEqual([items[0].name, 12, 1799.4, expect.any(Date)])
})
