/*
 * Checks the purchase reports, and the invoice and order lists that must agree with them, against
 * amounts worked out by hand and against the trial balance. Each test sets up its own purchasing
 * fixture, enters documents and payments through the API or the booking functions, and then reads
 * the reports. Within a test the steps build on one another: the expected figures depend on what
 * was entered, paid or canceled before, so a step can't be moved or dropped alone.
 */
import { modelClass } from '@contract/models'
import { exactSum, sumOf } from '@contract/values'
import { expect, test } from 'vitest'
import { asOwner } from '../../../core/callers'
import { expectSoundBooks, trialBalance } from '../../../testing/books'
import { purchasing } from '../../../testing/purchases'
import { download } from '../../../testing/spreadsheets'
import { credit, debit, postJournal } from '../../books'
import { cancelExpense, saveExpense } from '../../payments'

const invoices = 'modules/pms/invoices'
const rates = 'modules/common/resources/currency-exchange-rates'
const dollar = { from_currency: 'USD', to_currency: 'EGP', starts_at: '2020-01-01' }
/**
 * The extra minute puts the moment just past the full number of days.
 */
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000 - 60_000)

test('debts are aged by the days that they are late, and the list shows the same invoices', async () => {
  const { owner, send, document, line, pay } = await purchasing()
  // An invoice falls due 10 days after its start, so one from 40 days ago is 30 days late. Fields
  // in `more` come last and override the defaults.
  const invoice = (days: number, price: number, more = {}) =>
    send(invoices, { ...document([line(1, price)]), start_date: daysAgo(days), due_days: 10, ...more })
  // Not due for another 5 days, so it must not show up.
  await invoice(5, 1)
  await invoice(40, 2)
  // One day more than the invoice before moves it from group 30 to group 45. It is worth 40 × 50 =
  // 2000 in the company's currency.
  const late = await invoice(41, 40, { currency: 'USD', currency_rate: 50 })
  // Leaves 80 - 30 = 50 owed. The next invoice is paid in full and the last is a draft, so neither
  // adds to group 120.
  await pay(await invoice(200, 80), 30)
  await pay(await invoice(200, 160), 160)
  await invoice(200, 320, { is_draft: true })

  expect((await owner.get('modules/pms/reports/due-days')).body.reports.data).toEqual(
    [
      [30, 2],
      [45, 2000],
      [120, 50],
    ].map(([due_days_group, total_amount]) => ({
      supplier_name: 'Supplier',
      due_days_group,
      total_amount,
      has_invoices: true,
    })),
  )
  expect((await owner.get(`${invoices}?supplier=Supplier&payment_due_days=45`)).body.data).toMatchObject([
    { id: late.id },
  ])
})

test('what went back to a supplier, or was paid to him without naming an invoice, is not owed or paid again', async () => {
  const { here, owner, supplier, send, document, line, pay, receive } = await purchasing()
  const invoice = (days: number, price: number, more = {}) =>
    send(invoices, { ...document([line(1, price)]), start_date: daysAgo(days), ...more })
  await owner.create(rates, { ...dollar, rate: 50 })
  const account = { type: modelClass.supplier, id: supplier.id }
  const debts = async () =>
    (await owner.get('modules/pms/reports/due-days')).body.reports.data.map((debt: any) => [
      debt.due_days_group,
      debt.total_amount,
      debt.has_invoices,
    ])
  const listed = async (query: string) =>
    (await owner.get(`${invoices}?${query}`)).body.data.map(({ id }: { id: number }) => id)

  // Pays the supplier without naming an invoice, so the money goes to his account and settles what
  // is owed there.
  const payOnAccount = (amount: number, more = {}) =>
    asOwner(here, context => saveExpense(context, { account, amount, paid_at: daysAgo(1), ...more }))

  // What no invoice tells of has an age of its own.
  await asOwner(here, context =>
    postJournal(context, { type: 'Test', id: 1 }, 'opening_balance', {
      date: daysAgo(80),
      lines: [credit(account, 70), debit('opening', 70)],
    }),
  )
  expect(await debts()).toEqual([[90, 70, false]])
  // Clears the opening balance, so that the figures below come from invoices alone.
  await payOnAccount(70)

  const [old, late] = [await invoice(100, 1000), await invoice(40, 300, { currency: 'USD', currency_rate: 50 })]
  // The return is worth exactly the older invoice and settles it in full. The 300 dollars at 50
  // remain, which is 15,000.
  await send('modules/pms/bounce-invoices', document([line(1, 1000)]))
  expect(await debts()).toEqual([[45, 15_000, true]])
  expect(await listed('paid_status=paid')).toEqual([old.id])
  expect((await owner.get(`${invoices}/${old.id}`)).body.data).toMatchObject({
    paid_amount: 0,
    covered_amount: 1000,
    paid_status: 'paid',
  })
  // Refused, because the return has already covered the whole invoice, though its paid_amount is
  // 0.
  expect((await pay(old, 1)).status).toBe(422)

  // Worth 100 of the 300 dollars at the invoice's rate of 50, so 200 can still be paid. One cent
  // more is refused.
  const onAccount = await payOnAccount(5000)
  expect(await debts()).toEqual([[45, 10_000, true]])
  expect([await listed('paid_status=partly_paid'), await listed('payment_due_days=45')]).toEqual([[late.id], [late.id]])
  expect((await pay(late, 200.01)).status).toBe(422)
  expect((await pay(late, 200)).body).toMatchObject({ status: 'success' })
  expect(await debts()).toEqual([])

  // A payment that is taken back is owed again.
  await asOwner(here, context => cancelExpense(context, onAccount.id))
  // Of the 300 dollars, the 200 paid on the invoice itself still count. The 100 from the account
  // are owed again, worth 5000.
  expect(await listed('paid_status=partly_paid')).toEqual([late.id])
  expect(await debts()).toEqual([[45, 5000, true]])
  expect((await owner.get('modules/pms/reports/supplier-balance')).body.totals.total_amount).toBe(5000)
  await pay(late, 100)

  // Dollars settle the oldest dollars, whatever each of them was worth.
  const [dear, cheap] = [
    await invoice(60, 100, { currency: 'USD', currency_rate: 50 }),
    await invoice(0, 100, { currency: 'USD', currency_rate: 30, due_days: 20 }),
  ]
  // Each payment tops up the covered amount to the next figure: first 60, then 100 - 60 = 40. The
  // payments have a rate of 40 and the invoice one of 50, so settling by worth would cover only 48
  // dollars in the first round.
  const dollars: { id: number; amount: number }[] = []
  for (const covered_amount of [60, 100]) {
    const amount = covered_amount - sumOf(dollars, 'amount')
    dollars.push(await payOnAccount(amount, { currency: 'USD', currency_rate: 40 }))
    expect((await owner.get(`${invoices}/${dear.id}`)).body.data).toMatchObject({ covered_amount })
  }
  // The cheap invoice is still unpaid, but it isn't due for 20 days.
  expect(await debts()).toEqual([])
  await pay(cheap, 100)
  for (const { id } of dollars) await asOwner(here, context => cancelExpense(context, id))
  await pay(dear, 100)

  // Money that was paid before the invoice came is booked, whatever is on the account.
  await payOnAccount(9000)
  // The account could cover all 100, yet the advance of 40 stays booked as paid and only the other
  // 60 are covered.
  const advance = await invoice(0, 100, { adv_payment_value: 40, adv_payment_paid: true })
  expect(advance).toMatchObject({ paid_amount: 40, covered_amount: 60, paid_status: 'paid' })

  // An order is paid through its invoice.
  const order = await send('modules/pms/purchase-orders', document([line(1, 80)]))
  const { id } = await receive(1, order)
  // The invoice names the stock note of the receipt, and through that note it counts for the
  // order.
  await invoice(0, 80, { reference_type: modelClass.wsmTransaction, reference_id: String(id) })
  const { data } = (await owner.get('modules/pms/purchase-orders?paid_status=paid')).body
  expect(data).toMatchObject([{ id: order.id, paid_amount: 0, covered_amount: 80 }])
})

test("the reports count published documents in the company's currency, and agree with the books", async () => {
  const { here, owner, send, document, line, pay } = await purchasing()
  const taxed = { percentage_tax: true, tax_value: 14 }
  // The first line is 100 - 20 = 80 with 11.2 tax, the second 30 without tax, together 121.2.
  const bought = await send(invoices, document([line(10, 10, { ...taxed, discount_value: 20 }), line(1, 30)]))
  // The tax is typed as an amount here: 1.4 on 10 is reported as a rate of 14. With tax the
  // invoice is worth 11.4 × 50 = 570.
  await send(invoices, { ...document([line(2, 5, { tax_value: 1.4 })]), currency: 'USD', currency_rate: 50 })
  // Neither this draft nor the deleted invoice after it may count. Their amounts are large enough
  // to stand out in any total.
  await send(invoices, { ...document([line(99, 99)]), is_draft: true })
  await owner.delete(`${invoices}/${(await send(invoices, document([line(99, 99)]))).id}`)
  await send('modules/pms/bounce-invoices', document([line(3, 10, taxed)]))
  await pay(bought, 21.2)
  const report = async (name: string) => (await owner.get(`modules/pms/reports/${name}`)).body

  // The return lowers what is due but isn't shown as paid: 691.2 - 21.2 - 34.2 = 635.8.
  expect(await report('overview')).toEqual({
    invoices: { total_amount: 691.2, total_paid_amount: 21.2, total_due_amount: 635.8 },
    bounceInvoices: { total_amount: 34.2 },
  })
  const number = (own: number) => `${bought.branch_id}/${own}`
  expect((await report('item-tax-details')).records).toMatchObject([
    { invoice_display_id: number(1), tax_value: 0, total_price: 30, total_tax: 0 },
    { invoice_display_id: number(1), tax_value: 14, total_price: 80, total_tax: 11.2 },
    { invoice_display_id: number(2), tax_value: 14, total_price: 500, total_tax: 70 },
  ])
  const sheet = await download(owner, 'modules/pms/reports/item-tax-details?exportable=excel-ssr')
  // After the first four cells come the prices at 0 and 14 percent with their sum, the taxes
  // likewise, and the total of 110 + 11.2.
  expect(sheet.at(-2)!.slice(4)).toEqual([30, 80, 110, 0, 11.2, 11.2, 121.2])
  // Part of the name is enough, in any case. The amounts are before tax: 80 + 30 + 500 = 610.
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
  // The debit is the payment and the return together, 21.2 + 34.2.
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
  // An accountant reads them too, although a colleague has entered them.
  const accountant = await here.member({ apps: ['ga'], keys: ['gf_view_reports'] })
  // Returns are deducted here, within their rate: 80 + 500 - 30 = 550, and 11.2 + 70 - 4.2 = 77.
  expect((await accountant.get('modules/ga/reports/tax-details')).body.data.purchasesRecords).toEqual([
    { tax_value: 0, total_price: 30, total_tax: 0 },
    { tax_value: 14, total_price: 550, total_tax: 77 },
  ])
  await expectSoundBooks(here)
})

test('what is due and paid on foreign purchases is worth what the books say', async () => {
  const { here, owner, send, document, line, pay } = await purchasing()
  // Differs from the rate on the invoices, so a report that took today's rate would miss the
  // booked worth.
  await owner.create(rates, { ...dollar, rate: 51.2 })
  // One invoice is worth 10.04 × 48.37 = 485.6348, which is no whole number of cents. Three of
  // them let differences in rounding add up.
  for (let count = 0; count < 3; count++) {
    const terms = { currency: 'USD', currency_rate: 48.37, start_date: daysAgo(5) }
    expect((await pay(await send(invoices, { ...document([line(1, 10.04)]), ...terms }), 3.33)).status).toBe(200)
  }
  // The supplier's balance is negative when he is owed money.
  const owed = -(await trialBalance(here)).Supplier
  const report = async (name: string) => (await owner.get(`modules/pms/reports/${name}`)).body
  expect((await report('due-days')).reports.data).toMatchObject([{ total_amount: owed }])
  const { total_amount, total_paid_amount } = (await report('overview')).invoices
  expect(exactSum([total_amount, -total_paid_amount])).toBe(owed)
})

test('the tax on foreign purchases is reported as it was booked, to the cent', async () => {
  const { here, owner, send, document, line } = await purchasing()
  // The taxes are 1.4042 and 0.5015 dollars, together 1.91 after rounding, and so 95.5 in the
  // books.
  const lines = [14, 5].map(tax_value => line(1, 10.03, { percentage_tax: true, tax_value }))
  await send(invoices, { ...document(lines), currency: 'USD', currency_rate: 50 })
  expect((await trialBalance(here)).vatIn).toBe(95.5)
  // The booked 95.5 is divided in proportion to the unrounded taxes: 95.5 × 0.5015 / 1.9057 gives
  // 25.13, and 70.37 is left for the other rate.
  const booked = [
    { tax_value: 5, total_tax: 25.13 },
    { tax_value: 14, total_tax: 70.37 },
  ]
  expect((await owner.get('modules/ga/reports/tax-details')).body.data.purchasesRecords).toMatchObject(booked)
  expect((await owner.get('modules/pms/reports/item-tax-details')).body.records).toMatchObject(booked)
})
