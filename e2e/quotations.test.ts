import { modelClass } from '@contract/models'
import type { Page } from 'playwright-core'
import { expect, inject, test } from 'vitest'
import { choose, fromMenu, load, openedBy, openPage, owner, pick, prepare, type } from './browser'

const resources = 'modules/common/resources'
const member = (name: string) => ({ email: `${name}@demo.example`, password: inject('ownerPassword') })
const button = (page: Page, name: string) => page.getByRole('button', { name: new RegExp(`^\\W*${name}$`) })
const row = /Luxor Trading/

/** The heights at which the signature is drawn. */
const strokes = [30, 80, 130]
const inkedAt = async (image: HTMLImageElement, heights: number[]) => {
  await image.decode()
  const surface = new OffscreenCanvas(image.naturalWidth, image.naturalHeight).getContext('2d')!
  surface.drawImage(image, 0, 0)
  return heights.map(y => surface.getImageData(0, y - 10, image.naturalWidth, 20).data.some(part => part > 0))
}

test('a quotation in dollars is approved in order, signed, printed and invoiced for the same amount', async () => {
  const contacts = [{ name: 'Nadia', is_primary: true, contact_phone: { value: '+201155500771', country: 'EG' } }]
  const customer = { company_name: 'Luxor Trading', country_code: 'EG', referral: 'other', currency: 'EGP', contacts }
  await prepare(`${resources}/customers`, { ...customer, member_id: null })

  const karim = await openPage({ as: member('karim') })
  await load(karim, '/quotations/customer')
  await button(karim, 'Create Quotation').click()
  const form = karim.getByRole('dialog')
  await choose(karim, form.getByLabel('Customer *'), 'Luxor Trading')
  await form.getByLabel('Expiry Date').click()
  await karim.locator('.dp--today').click()
  await choose(karim, form.getByLabel('Currency'), 'USD')
  await form.getByText('Exchange Rate').waitFor()
  await choose(karim, form.getByRole('combobox', { name: 'Type', exact: true }), 'Item Table', { typed: false })
  await choose(karim, form.getByRole('combobox', { name: 'Tax Type' }), 'Flat Amount', { typed: false })
  await form.locator('.rows-editor .n-base-selection').click()
  await pick(karim, 'PAP-A4', 'A4')
  for (const entry of ['10', '20.5']) await type(karim, entry)
  await karim.keyboard.type('12.34')
  await button(karim, 'Save').click()
  await form.getByText('Edit Quotation').waitFor()
  expect(await form.locator('.approvers li').allInnerTexts()).toEqual([
    expect.stringMatching(/Mona.*Needs Approval/s),
    expect.stringMatching(/Omar.*Not Approved/s),
  ])

  const [page, mona] = [await openPage({ as: owner(), pdfViewer: true }), await openPage({ as: member('mona') })]
  const edit = async (by: Page) => {
    await load(by, '/quotations/customer')
    await fromMenu(by, row, 'Edit')
    await by.locator('.approvers').waitFor()
  }
  await edit(page)
  await page.locator('.approvers li.due + li.waiting').waitFor()
  expect(await button(page, 'Approve').count()).toBe(0)
  await edit(mona)
  await button(mona, 'Approve').click()
  await mona.getByRole('row', { name: row }).getByText('1 of 2 Approved').waitFor()
  await edit(page)
  await page.locator('.approvers li.approved + li.due').waitFor()
  await button(page, 'Approve').click()
  await page.getByRole('row', { name: row }).getByText('Approved', { exact: true }).waitFor()

  await button(page, 'Draw Signature').click()
  const pad = page.locator('.signature-panel canvas')
  for (const y of strokes) {
    await pad.hover({ position: { x: 40, y } })
    await page.mouse.down()
    await pad.hover({ position: { x: 200, y } })
    await page.mouse.up()
  }
  await button(page, 'Undo').click()
  await button(page, 'Confirm').click()
  expect(await page.getByAltText('Signature').evaluate(inkedAt, strokes)).toEqual([true, true, false])
  await button(page, 'Update and Close').click()
  await page.getByRole('dialog').waitFor({ state: 'hidden' })

  await fromMenu(page, row, 'Print with Template')
  await choose(page, page.getByRole('dialog').getByLabel('Template'), 'Quotation Letter')
  const paper = page.locator('.contract_printable_template').first()
  await expect.poll(() => paper.innerText()).toMatch(/Luxor Trading.*217\.34 USD/s)
  expect(await paper.locator('img[src^="data:image/png"]').count()).toBe(1)
  const pdf = await openedBy(page, () => button(page, 'Print').click())
  expect(pdf.subarray(0, 5).toString()).toBe('%PDF-')
  await button(page, 'Close').last().click()

  await fromMenu(page, row, 'Create Sales Order')
  await page.getByRole('dialog').getByText('217.34 USD').waitFor()

  // The customer usually pays in pounds.
  await load(page, '/quotations/customer')
  await fromMenu(page, row, 'Create Invoice')
  await expect.poll(() => page.locator('footer .total').innerText()).toContain('217.34 USD')
  await page.getByRole('button', { name: /Draft/ }).click()
  await page.waitForURL('**/edit')
  const { data: invoice } = await prepare(`modules/invoices/invoices/${/(\d+)\/edit/.exec(page.url())![1]}`)
  const { data: quotation } = await prepare(`modules/crm/customer-quotations/${invoice.targetable_id}`)
  expect(quotation).toMatchObject({ price: 217.34, currency: 'USD', approved_at: expect.any(String) })
  expect(invoice).toMatchObject({
    targetable_type: modelClass.customerQuotation,
    currency: 'USD',
    currency_total: 217.34,
    currency_rate: quotation.currency_rate,
  })
})
