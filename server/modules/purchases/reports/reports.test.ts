import { exactSum } from '@contract/values'
import { expect, test } from 'vitest'
import { expectSoundBooks, trialBalance } from '../../../testing/books'
import { purchasing } from '../../../testing/purchases'
import { download } from '../../../testing/spreadsheets'

const invoices = 'modules/pms/invoices'
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000 - 60_000)

test('debts are aged by the days that they are late, and the list shows the same invoices', async () => {
  const { owner, send, document, line, pay } = await purchasing()
  const invoice = (days: number, price: number, more = {}) =>
    send(invoices, { ...document([line(1, price)]), start_date: daysAgo(days), due_days: 10, ...more })
  await invoice(5, 1)
  await invoice(40, 2)
  const late = await invoice(41, 40, { currency: 'USD', currency_rate: 50 })
  await pay(await invoice(200, 80), 30)
  await pay(await invoice(200, 160), 160)
  await invoice(200, 320, { is_draft: true })

  expect((await owner.get('modules/pms/reports/due-days')).body.reports.data).toEqual(
    [
      [30, 2],
      [45, 2000],
      [120, 50],
    ].map(([due_days_group, total_amount]) => ({ supplier_name: 'Supplier', due_days_group, total_amount })),
  )
  expect((await owner.get(`${invoices}?supplier=Supplier&payment_due_days=45`)).body.data).toMatchObject([
    { id: late.id },
  ])
})

test("the reports count published documents in the company's currency, and agree with the books", async () => {
  const { here, owner, send, document, line, pay } = await purchasing()
  const taxed = { percentage_tax: true, tax_value: 14 }
  const bought = await send(invoices, document([line(10, 10, { ...taxed, discount_value: 20 }), line(1, 30)]))
  await send(invoices, { ...document([line(2, 5, { tax_value: 1.4 })]), currency: 'USD', currency_rate: 50 })
  await send(invoices, { ...document([line(99, 99)]), is_draft: true })
  await owner.delete(`${invoices}/${(await send(invoices, document([line(99, 99)]))).id}`)
  await send('modules/pms/bounce-invoices', document([line(3, 10, taxed)]))
  await pay(bought, 21.2)
  const report = async (name: string) => (await owner.get(`modules/pms/reports/${name}`)).body

  expect(await report('overview')).toEqual({
    invoices: { total_amount: 691.2, total_paid_amount: 21.2 },
    bounceInvoices: { total_amount: 34.2 },
  })
  const number = (own: number) => `${bought.branch_id}/${own}`
  expect((await report('item-tax-details')).records).toMatchObject([
    { invoice_display_id: number(1), tax_value: 0, total_price: 30, total_tax: 0 },
    { invoice_display_id: number(1), tax_value: 14, total_price: 80, total_tax: 11.2 },
    { invoice_display_id: number(2), tax_value: 14, total_price: 500, total_tax: 70 },
  ])
  const sheet = await download(owner, 'modules/pms/reports/item-tax-details?exportable=excel-ssr')
  expect(sheet.at(-2)!.slice(4)).toEqual([30, 80, 110, 0, 11.2, 11.2, 121.2])
  expect(await report('items-amounts?item_name=lam')).toMatchObject({
    records: { data: [{ item_name: 'Lamp', total_amount: 610, total_quantity: 13 }] },
    bounces: { Lamp: { total_amount: 30, total_quantity: 3 } },
  })
  expect((await report('supplier-item-stats')).records.data).toMatchObject([
    { total_invoices_qty: 13, total_invoices_amount: 610, total_bounce_invoices_amount: 30 },
  ])
  expect((await report('supplier-stats')).records.data).toMatchObject([
    { pms_invoices_count: 2, pms_invoices_sum_total: 691.2, pms_bounce_invoices_items_sum_quantity: 3 },
  ])
  expect((await report('supplier-balance')).totals).toEqual({
    total_credit: 691.2,
    total_debit: 55.4,
    total_amount: 635.8,
  })
  expect((await report('supplier-balance?supplier_name=nobody')).records.data).toEqual([])
  expect((await report('supplier-transactions')).data[0]).toMatchObject({
    account: { name: 'Supplier' },
    debit: 21.2,
    document_number: number(1),
    journal: { source: { payable_id: bought.id } },
  })
  expect((await owner.get('modules/ga/reports/tax-details')).body.data.purchasesRecords).toEqual([
    { tax_value: 0, total_price: 30, total_tax: 0 },
    { tax_value: 14, total_price: 550, total_tax: 77 },
  ])
  await expectSoundBooks(here)
})

test('what is due and paid on foreign purchases is worth what the books say', async () => {
  const { here, owner, send, document, line, pay } = await purchasing()
  for (let count = 0; count < 3; count++) {
    const terms = { currency: 'USD', currency_rate: 48.37, start_date: daysAgo(5) }
    await pay(await send(invoices, { ...document([line(1, 10.04)]), ...terms }), 3.33)
  }
  const owed = -(await trialBalance(here)).Supplier
  const report = async (name: string) => (await owner.get(`modules/pms/reports/${name}`)).body
  expect((await report('due-days')).reports.data).toMatchObject([{ total_amount: owed }])
  const { total_amount, total_paid_amount } = (await report('overview')).invoices
  expect(exactSum([total_amount, -total_paid_amount])).toBe(owed)
})

test('the tax on foreign purchases is reported as it was booked, to the cent', async () => {
  const { here, owner, send, document, line } = await purchasing()
  const lines = [14, 5].map(tax_value => line(1, 10.03, { percentage_tax: true, tax_value }))
  await send(invoices, { ...document(lines), currency: 'USD', currency_rate: 50 })
  expect((await trialBalance(here)).vatIn).toBe(95.5)
  const booked = [
    { tax_value: 5, total_tax: 25.13 },
    { tax_value: 14, total_tax: 70.37 },
  ]
  expect((await owner.get('modules/ga/reports/tax-details')).body.data.purchasesRecords).toMatchObject(booked)
  expect((await owner.get('modules/pms/reports/item-tax-details')).body.records).toMatchObject(booked)
})
