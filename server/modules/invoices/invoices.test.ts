/*
 * Runs invoices, returns, credit notes and quotations through the endpoints and checks amounts,
 * stock, payments, rights and the ledger they lead to. Each test builds its own company with
 * `shop`, whose helpers write, change, cancel and pay as the owner unless another caller is given.
 * Where no endpoint is used, `asOwner` runs code directly in a context of that company. The books
 * are checked once more when a test ends, so a test can fail there although its own expectations
 * hold. Amounts follow from chairs that sell at 100 and cost 60.
 */
import { modelClass } from '@contract/models'
import { eq, sql } from 'drizzle-orm'
import { expect, onTestFinished, test } from 'vitest'
import { workingBranch } from '../../core/branch-numbers'
import { asOwner } from '../../core/callers'
import type { Message } from '../../core/carrier'
import { drivers } from '../../core/outbox'
import { reportScope } from '../../core/report-scope'
import { expectSoundBooks, rowsOf, trialBalance } from '../../testing/books'
import type { Caller } from '../../testing/company'
import { download } from '../../testing/spreadsheets'
import { company } from '../../testing/suite'
import { soldLines } from '../accounting'
import { customers } from '../customers/tables'
import { collect, saveExpense } from '../payments'
import { settings } from '../settings/tables'
import { moveStock, setReceiptCosts } from '../stock'
import { stockTransactions, warehouses } from '../stock/tables'
import { warehouseMembers } from '../warehouses/tables'

const path = 'modules/invoices/invoices'
const resources = 'modules/common/resources'
const installments = 'modules/common/sales/scheduled-payments'
/**
 * Counts in steps of 24 hours from now. A negative number gives a day ahead, as `daysAgo(-5)` does
 * for an installment that is still to come.
 */
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000)

/** Two customers, and ten chairs in stock at 60. */
const shop = async () => {
  const here = await company()
  // Registered before anything is written, so the books are also checked after a test that fails
  // halfway.
  onTestFinished(() => expectSoundBooks(here))
  const { owner } = here
  const item = (await owner.post(`${resources}/items`, { name: 'Chair', price: 100, cost: 60 })).body.data
  const { lotus, palm, warehouse } = await asOwner(here, async context => {
    const named = ['Lotus', 'Palm'].map(company_name => ({ company_name, country_code: 'EG', referral: 'other' }))
    const [lotus, palm] = await context.db.insert(customers).values(named).returning()
    const place = { name: 'Store', branch_id: await workingBranch(context), display_id: 99 }
    const [warehouse] = await context.db.insert(warehouses).values(place).returning()
    const lines = [{ item_id: item.id, quantity: 10, cost: 60 }]
    // Puts 10 × 60 = 600 into the inventory, the figure from which the stock tests count. The
    // early date puts it before the sales that are dated back by up to 150 days.
    await moveStock(context, { type: 'opening_stock', warehouse_id: warehouse.id, date: daysAgo(200), lines })
    return { lotus, palm, warehouse }
  })
  const chairs = (quantity: number, more = {}) => [{ item_id: item.id, quantity, currency_price: 100, ...more }]
  // Returns the raw answer, so tests of refusals use it. Without other values it publishes an
  // invoice to Lotus for four chairs, 400 in all, and moves no goods.
  const write = (values = {}, writer: Caller = owner) =>
    writer.post(path, { invoiceable_id: lotus.id, is_draft: false, items: chairs(4), ...values })
  // For documents that have to succeed: it fails the test at once if the server refuses, and
  // returns the saved document instead of the answer.
  const sell = async (values = {}, writer?: Caller) => {
    const { body } = await write(values, writer)
    expect(body).toMatchObject({ status: 'success' })
    return body.data
  }
  return {
    ...here,
    here,
    item,
    lotus,
    palm,
    warehouse,
    chairs,
    write,
    sell,
    read: async (id: number) => (await owner.get(`${path}/${id}`)).body.data,
    change: (id: number, values: object) => owner.post(`${path}/${id}`, values),
    cancel: (id: number) => owner.delete(`${path}/${id}`),
    // `more` is spread last, so it can replace the payable type and turn this into a payment for
    // an order. Without a date in it, the payment is left to the server's default.
    pay: (payable_id: number, amount: number, payer: Caller = owner, more = {}) =>
      payer.post(installments, { payable_type: modelClass.invoice, payable_id, amount, status: 'completed', ...more }),
    listed: async (query: string, reader: Caller = owner) =>
      (await reader.get(`${path}?${query}`)).body.data.map(({ id }: { id: number }) => id),
  }
}

test('the server prices a document itself, and books it while it is published', async () => {
  const { here, owner, sell, change, cancel, chairs } = await shop()
  // The total of 1 must be ignored. Ten chairs less 10% are 900, and one more makes 1000. The flat
  // 50 is shared out as 45 and 5, which leaves 855 and 95. Tax is 14% of 900, before that share,
  // so 126. The extra tax is 1% of 950. In all: 1000 - 50 + 126 - 9.5 + 20 = 1086.5.
  const invoice = await sell({
    is_draft: true,
    discount_type: 'percentage',
    total_discount_type: 'flat_rate',
    total_discount_value: 50,
    extra_tax: 'supplies',
    currency_shipping_cost: 20,
    total: 1,
    bank_account_id: 0,
    items: JSON.stringify([...chairs(10, { discount_value: 10, tax_value: 14, id: 'new' }), ...chairs(1)]),
  })
  expect(invoice).toMatchObject({ subtotal: 1000, taxes: 126, extra_tax_amount: 9.5, total: 1086.5, total_cost: 660 })
  expect(invoice.items).toMatchObject([{ name: 'Chair', net_amount: 855 }, { net_amount: 95 }])
  const stock = await trialBalance(here)

  expect((await change(invoice.id, { is_draft: false })).body.data.status).toBe('unpaid')
  // Debits are positive and credits negative. Sales are booked after the discount on the line but
  // before that on the document, which has its own account: 1086.5 + 9.5 + 50 equals 1000 + 126 +
  // 20.
  expect(await trialBalance(here)).toEqual({
    ...stock,
    Lotus: 1086.5,
    taxPrepaid: 9.5,
    discountGiven: 50,
    sales: -1000,
    vatOut: -126,
    shipping: -20,
  })
  expect((await owner.get('modules/ga/reports/tax-details')).body.data.salesRecords).toEqual([
    { tax_value: 0, total_price: 100, total_tax: 0 },
    { tax_value: 14, total_price: 900, total_tax: 126 },
  ])

  // Canceling has to undo each of these entries, and a canceled document then accepts neither a
  // change of its fields nor a new template.
  await cancel(invoice.id)
  expect(await trialBalance(here)).toEqual(stock)
  expect((await change(invoice.id, { po: '7' })).status).toBe(409)
  expect((await owner.put(`${path}/${invoice.id}/template_id`, { value: 1 })).status).toBe(409)
})

test('a corrected date takes along the money that was entered with the invoice, and no other', async () => {
  const { owner, sell, change, pay } = await shop()
  const dated = { invoice_date: '2025-03-01' }
  const cash = await sell({ ...dated, payment_type: 'cash' })
  const inParts = await sell({ ...dated, payment_type: 'installment', paid_amount: 100 })
  // This payment is entered on its own after the invoice was saved, so it must keep its day. The
  // 100 came in with the invoice and has to move.
  await pay(inParts.id, 50)
  for (const { id } of [cash, inParts]) await change(id, { invoice_date: '2026-03-01' })
  const { data } = (
    await owner.get('modules/general-finances/revenues?date_range[]=2026-03-01&date_range[]=2026-03-01')
  ).body
  // The 100 of the down payment and the 400 of the cash invoice have moved to the new day. The 50
  // would show up here as a third amount if it had moved as well.
  expect(data.map(({ amount }: { amount: number }) => amount)).toEqual([100, 400])
})

test('a return or invoice of today changes no day that is over, and leaves no trace when it is canceled', async () => {
  const { here, owner, lotus, sell, cancel } = await shop()
  // Adds up the entries per account and day and drops sums of zero. A posting and its reversal
  // therefore cancel out only if both lie on the same day, which is what the last comparison of
  // this test relies on.
  const booked = (where = sql`date < current_date`) =>
    asOwner(here, context =>
      rowsOf(
        context,
        sql`select account_id, date::date::text as day, sum(currency_debit - currency_credit)::float as amount
          from journal_lines where ${where} group by 1, 2 having sum(currency_debit - currency_credit) <> 0 order by 1, 2`,
      ),
    )
  const pay = (type: string, id: number, values: object) =>
    asOwner(here, context => collect(context, [{ type, id }], { completed_at: daysAgo(40), ...values }))
  const order = async (values: object) => {
    const work = { name: 'Work', quantity: 4, currency_price: 100 }
    const terms = { customer_id: lotus.id, payment_type: 'installment', items: [work] }
    return (await owner.post(`${resources}/sales-orders`, { ...terms, ...values })).body.data
  }
  const sale = await sell({ invoice_date: daysAgo(50) })
  // The amount includes the discount, so this settles 300 with 200 in money. The 100 of deducted
  // tax below settles the rest of the 400.
  await pay(modelClass.invoice, sale.id, { amount: 300, discount: 100 })
  await pay(modelClass.invoice, sale.id, { amount: 100, method: 'deduction_taxes' })
  const dollars = { currency: 'USD', currency_rate: 48 }
  const [inPounds, abroad] = [await order({}), await order(dollars)]
  // Both orders are paid in part before they have an invoice. The dollars come in at 47, while the
  // invoice is written at 50 later.
  await pay(modelClass.salesOrder, inPounds.id, { amount: 200, discount: 100 })
  await pay(modelClass.salesOrder, abroad.id, { amount: 300, currency_rate: 47 })

  const all = sql`true`
  const [past, before] = [await booked(), await booked(all)]
  const made = [
    await sell({ type: 'bounce_invoice', reference_id: sale.id, items: [{ ...sale.items[0], quantity: 2 }] }),
    await sell({ sales_order_id: inPounds.id }),
    await sell({ sales_order_id: abroad.id, ...dollars, currency_rate: 50 }),
  ]
  // Two of four chairs came back, so half of the sale's discount and of its deducted tax remain,
  // 50 each. The order's discount of 100 joins in with its invoice and makes 150. The 300 dollars
  // lose 3 each between the rates 50 and 47, hence 900.
  expect(await trialBalance(here)).toMatchObject({ discountGiven: 150, taxPrepaid: 50, exchange: 900 })
  // Nothing dated before today may differ, although the return and the invoices draw on payments
  // that were made 40 days ago.
  expect(await booked()).toEqual(past)
  for (const { id } of made) expect((await cancel(id)).status).toBe(200)
  expect(await booked(all)).toEqual(before)
})

test('a dollar invoice that is paid but for what came back leaves nothing, in no currency', async () => {
  const { owner, sell, write, pay, chairs, lotus } = await shop()
  const dollars = { currency: 'USD', currency_rate: 48.37 }
  // Three at 33.33 are 99.99, with 14.00 tax 113.99. One piece back is 33.33 + 4.67 = 38.00, so
  // 75.99 remains to be paid.
  const invoice = await sell({ ...dollars, items: chairs(3, { currency_price: 33.33, tax_value: 14 }) })
  await write({
    ...invoice,
    type: 'bounce_invoice',
    reference_id: invoice.id,
    items: [{ ...invoice.items[0], quantity: 1 }],
  })
  await pay(invoice.id, 75.99)
  // At 48.37 the invoice is 5513.70 and the return 1838.06, which leaves 3675.64. The payment
  // alone would convert to 3675.6363, so the report has to value it at what the return leaves, or
  // a fraction of a cent would stay as debt.
  const [found] = (await owner.get('modules/invoices/reports/clients')).body.data
  expect(found).toMatchObject({
    id: lotus.id,
    net_sales: 3675.64,
    invoice_payments_sum_amount: 3675.64,
    others: 0,
    debit: 0,
  })
})

test('what cannot be right is refused at its field, and each series counts on without a gap', async () => {
  const { write, sell, chairs, read, owner } = await shop()
  // Each case breaks one rule, and the answer must name that field and no other. The amounts lie
  // just beyond their limits: 101 off a chair of 100, and 401 off or paid on a total of 400.
  for (const [values, field] of [
    [{ currency: 'USD', currency_rate: 0 }, 'currency_rate'],
    [{ currency: '' }, 'currency'],
    [{ invoiceable_id: null }, 'customer_id'],
    [{ items: [] }, 'items'],
    [{ items: chairs(0) }, 'items.0.quantity'],
    [{ discount_type: 'flat_rate', items: chairs(1, { discount_value: 101 }) }, 'items.0.discount_value'],
    [{ total_discount_type: 'flat_rate', total_discount_value: 401 }, 'total_discount_value'],
    [{ signature_image: 'javascript:alert(1)' }, 'signature_image'],
    [{ paid_amount: 401 }, 'amount'],
  ] as const)
    expect(Object.keys((await write(values)).body.errors ?? {}), field).toEqual([field])

  const types = ['invoices', 'quotations', 'invoices', 'credit_note_invoice', 'invoices']
  // Written at the same time on purpose, so that the documents compete for their numbers. Which
  // invoice comes first is open, hence the sorting by id. Quotations and credit notes each start
  // at 1 in their own series.
  const written = await Promise.all(types.map(type => sell({ type })))
  const [first, second, third] = written.filter(({ type }) => type === 'invoices').sort((a, b) => a.id - b.id)
  expect([first, second, third, written[1], written[3]].map(one => one.display_id)).toEqual([1, 2, 3, 1, 1])
  expect(await read(second.id)).toMatchObject({ previous: first.id, next: third.id })
  // The document exists, but not in the series that was asked for, so it counts as not found.
  expect((await owner.get(`${path}/${first.id}?type=quotations`)).status).toBe(404)
})

test('cash follows the total, a down payment is collected once, and real money holds the invoice', async () => {
  const { sell, change, cancel, chairs, palm, pay, listed } = await shop()
  const cash = await sell({ payment_type: 'cash' })
  // The cash payment was made by the invoice and not by a member, so it falls from 400 to 200
  // along with the total. Switching to installments then removes it.
  expect((await change(cash.id, { items: chairs(2) })).body.data).toMatchObject({ status: 'paid', paid_amount: 200 })
  expect((await change(cash.id, { payment_type: 'installment' })).body.data.status).toBe('unpaid')

  // The down payment is only noted on the draft and collected when the invoice is published.
  // Saving the whole published document again must not collect it twice: 150 stay paid and 250
  // due.
  const { id } = await sell({ is_draft: true, paid_amount: 150 })
  const published = (await change(id, { is_draft: false })).body.data
  expect((await change(id, published)).body.data.balance).toMatchObject({ paid: 150, due: 250 })
  expect(await listed('status=partially_paid')).toEqual([id])
  // With 150 received, the invoice can't become a draft again, go to another customer, or fall to
  // 100, which is less than was paid.
  for (const refused of [{ is_draft: true }, { invoiceable_id: palm.id }, { items: chairs(1) }])
    expect((await change(id, refused)).status).toBeGreaterThan(400)
  expect((await cancel(id)).status).toBe(409)
  await pay(id, 250)
  expect(await listed('status=paid')).toEqual([id])
})

test('an invoice takes over its order once, and hands it back when it is canceled', async () => {
  const { owner, lotus, item, sell, write, change, cancel, pay, chairs } = await shop()
  const line = { itemizable_type: modelClass.item, itemizable_id: item.id, quantity: 4, currency_price: 100 }
  const order = (await owner.post(`${resources}/sales-orders`, { customer_id: lotus.id, items: [line] })).body.data
  const fromOrder = { targetable_type: modelClass.salesOrder, targetable_id: order.id, payment_type: 'cash' }
  const invoice = await sell(fromOrder)
  expect(invoice).toMatchObject({ sales_order_id: order.id, status: 'paid', scheduled_payments: [{ amount: 400 }] })
  // The order already has its invoice, so a second one is refused at the field of the order.
  expect((await write(fromOrder)).body.errors).toHaveProperty('sales_order_id')

  await cancel(invoice.id)
  const freed = (await owner.get(`${resources}/sales-orders/${order.id}`)).body.data
  // The payment of 400 goes back to the order with the cancellation instead of vanishing with the
  // invoice.
  expect(freed).toMatchObject({ invoice_id: null, collection: 400 })

  // The order's cash payment still changes with its total, although the invoice was meant to be paid in installments in
  // the meantime.
  const larger = await sell({ ...fromOrder, items: chairs(6) })
  await change(larger.id, { payment_type: 'installment' })
  await cancel(larger.id)
  const raised = await owner.put(`${resources}/sales-orders/${order.id}`, { items: [{ ...line, quantity: 5 }] })
  // Had the change to installments removed or altered the order's own payment, the collection
  // would not follow the new total of 5 × 100.
  expect(raised.body.data.collection).toBe(500)

  // Money for more than was ordered has to be taken back first.
  const terms = { customer_id: lotus.id, payment_type: 'installment', items: [line] }
  const small = (await owner.post(`${resources}/sales-orders`, terms)).body.data
  // The invoice asks for 600 while the order was for 400. The 600 paid fit the invoice but not the
  // order, to which they would return, so canceling is refused until that payment is deleted.
  const { id } = await sell({ sales_order_id: small.id, payment_type: 'installment', items: chairs(6) })
  const paid = await pay(small.id, 600, owner, { payable_type: modelClass.salesOrder })
  expect((await cancel(id)).status).toBe(409)
  await owner.delete(`${installments}/${paid.body.data.id}`)
  expect((await cancel(id)).status).toBe(200)
})

test('what was sold of an item is what invoices say, less discounts, taxes and returns', async () => {
  const { here, item, sell, chairs } = await shop()
  const terms = { total_discount_type: 'percentage', total_discount_value: 10, invoice_date: '2026-03-31T12:00:00Z' }
  // The chairs are 400 less 10%, so 360 before tax. The second line has no item and must not
  // appear among the sold items.
  const invoice = await sell({ ...terms, items: [...chairs(4, { tax_value: 14 }), { name: 'Fitting', quantity: 1 }] })
  await sell({
    type: 'bounce_invoice',
    reference_id: invoice.id,
    ...terms,
    items: [{ ...invoice.items[0], quantity: 1 }],
  })
  // None of these may count: a draft, an invoice with another target type, and one dated a day
  // after the month has ended.
  for (const unsold of [{ is_draft: true }, { target_type: 'maintenance' }, { invoice_date: '2026-04-01T12:00:00Z' }])
    await sell({ ...terms, ...unsold })
  const sold = await asOwner(here, context => {
    // Any day selects its whole month, so the 15th also covers the 31st.
    const scope = reportScope({ ...context, query: { month: '2026-03-15' } }, [])
    const lines = soldLines(scope)
    return scope.rows(sql`
      select ${lines.item_id}, ${lines.day}, sum(${lines.quantity}) as quantity, sum(${lines.net}) as net
      from ${lines} group by 1, 2`)
  })
  // One chair came back at 90, so three of the four remain, with 360 - 90 = 270.
  expect(sold).toEqual([{ item_id: item.id, day: '2026-03-31', quantity: 3, net: 270 }])
})

test("returns lower the due at their invoice's rate, and never take back more than was sold", async () => {
  const { owner, sell, write, read, change, cancel, chairs, palm } = await shop()
  const invoice = await sell({ currency: 'USD', currency_rate: 50 })
  // Costs are kept in the company's currency whatever the invoice uses: 4 × 60, not divided by the
  // rate of 50.
  expect(invoice.total_cost).toBe(240)
  // The rate of 60 is sent to be overruled. Three chairs at 100 dollars must come to 15,000 at the
  // invoice's rate of 50, where 60 would give 18,000.
  const back = { type: 'bounce_invoice', reference_id: invoice.id, currency: 'USD', currency_rate: 60 }
  const returned = await sell({ ...back, items: [{ ...invoice.items[0], quantity: 3 }] })
  expect(returned).toMatchObject({ total: 15_000, status: null, scheduled_payments: [] })
  expect(await read(invoice.id)).toMatchObject({ balance: { returned: 300, due: 100 }, items: [{ quantity: 4 }] })
  expect((await owner.get('modules/common/core/transaction-chains')).body.data).toMatchObject([
    { links: [{ reference_type: modelClass.invoice }, { reference_type: modelClass.bouncedInvoice }] },
  ])

  // Two different limits. Two chairs at 1 keep the amount within 400 but make five returned chairs
  // out of four. The credit note below goes beyond the amount instead: 300 + 200.
  expect((await write({ ...back, items: chairs(2, { currency_price: 1 }) })).status).toBe(409)
  expect((await write({ ...back, type: 'credit_note_invoice', items: chairs(2) })).status).toBe(409)
  expect((await write({ ...back, invoiceable_id: palm.id, items: chairs(1) })).status).toBe(422)
  // While a return exists, the invoice must keep its terms and can't be canceled. Once the return
  // is canceled, the full 400 are due again.
  for (const refused of [change(invoice.id, { currency_rate: 49 }), cancel(invoice.id)])
    expect((await refused).status).toBe(409)
  await cancel(returned.id)
  expect((await read(invoice.id)).balance.due).toBe(400)

  const { id } = await sell({ is_draft: true })
  // Changing the currency of a draft must not convert its cost again.
  expect((await change(id, { currency: 'USD', currency_rate: 50 })).body.data.total_cost).toBe(240)
})

test('what comes back piece by piece leaves no cent behind, in no currency', async () => {
  const { here, sell, read, chairs } = await shop()
  const foreign = { currency: 'USD', currency_rate: 48.3719 }
  // Three at 33.333 round to 100.00. The rate has four decimals so that rounding matters in the
  // company's currency too: the three returns, each rounded on its own, would come to 4837.20
  // against 4837.19 for the sale.
  const sale = await sell({ ...foreign, items: chairs(3, { currency_price: 33.333 }) })
  const back = { ...foreign, type: 'bounce_invoice', reference_id: sale.id }
  // Each pair holds the quantity that can still come back and the amount of the next return. The
  // last piece takes what is left, 100.00 - 66.66 = 33.34, so that nothing remains.
  for (const [quantity, total] of [
    [3, 33.33],
    [2, 33.33],
    [1, 33.34],
  ]) {
    expect((await read(sale.id)).left.lines).toMatchObject([{ id: sale.items[0].id, quantity }])
    const items = [{ ...sale.items[0], quantity: 1 }]
    expect((await sell({ ...back, items })).currency_total).toBe(total)
  }
  expect((await read(sale.id)).balance).toMatchObject({ returned: sale.currency_total, due: 0, status: 'paid' })
  // An account with a balance of zero is missing from the trial balance, so the absence of the
  // name shows that not even a cent is left.
  expect(await trialBalance(here)).not.toHaveProperty('Lotus')
})

test('a sale costs what its goods were worth in stock, also when that is known later', async () => {
  const { here, warehouse, item, sell, read, change, chairs } = await shop()
  const delivered = { warehouse_id: warehouse.id, validate_wsm_stock: true }
  // No goods leave the warehouse here, so the cost that was typed in stands: 2 × 1. The delivered
  // sale below sends the same cost, but there the stock's 60 replaces it.
  expect(await sell({ items: chairs(2, { currency_cost: 1 }) })).toMatchObject({ total_cost: 2 })
  const sale = await sell({ ...delivered, items: chairs(10, { currency_cost: 1 }) })
  expect(sale).toMatchObject({ total_cost: 600, items: [{ cost: 60 }] })
  const back = { type: 'bounce_invoice', reference_id: sale.id, items: [{ ...sale.items[0], quantity: 4 }] }
  const returned = await sell({ ...delivered, ...back })

  // The chairs turn out to have cost 90 each.
  await asOwner(here, async context => {
    const [{ id }] = await context.db
      .select()
      .from(stockTransactions)
      .where(eq(stockTransactions.type, 'opening_stock'))
    await setReceiptCosts(context, id, new Map([[item.id, 90]]))
  })
  // The new cost reaches documents that are already saved: 10 × 90 for the sale and 4 × 90 for
  // what came back.
  expect([await read(sale.id), await read(returned.id)]).toMatchObject([{ total_cost: 900 }, { total_cost: 360 }])
  // Sending the old cost along with a change must not bring it back, since the goods have moved at
  // 90.
  const changed = await change(returned.id, { items: [{ ...returned.items[0], currency_cost: 60 }] })
  expect(changed.body.data).toMatchObject({ total_cost: 360, items: [{ cost: 90 }] })
})

test('without delivery notes, a corrected receipt corrects the cost of what was sold since at its average', async () => {
  const { owner, warehouse, item, sell, read, chairs } = await shop()
  const notes = 'modules/wsm/transactions'
  // Posts a new receipt of ten chairs, or corrects an existing one if its path is given. The cost
  // is that of a single piece.
  const receive = async (custom_cost: number, path = notes) => {
    const items = [{ id: item.id, quantity: 10, custom_cost }]
    const note = { type: 'receiving_note', warehouse_id: warehouse.id, date: daysAgo(5), items }
    return (await owner[path === notes ? 'post' : 'put'](path, note)).body.data
  }
  // The form of an invoice sends the average that it has shown.
  const shown = async () => {
    const { avg_cost } = (await owner.get(`${resources}/items/${item.id}`)).body.data
    return sell({ items: chairs(4, { currency_cost: avg_cost }) })
  }
  const before = await shown()
  const wrong = await receive(1200)
  // The receipt at 1200 raises the average to (600 + 12,000) / 20 = 630, so four chairs cost 2520.
  // The cost of 1 was typed by hand, and the dollar invoice sends no cost, which leaves it to the
  // server.
  const [first, typed, dollars] = [
    await shown(),
    await sell({ items: chairs(4, { currency_cost: 1 }) }),
    await sell({ currency: 'USD', currency_rate: 50, items: chairs(4) }),
  ]
  await receive(60)
  const second = await shown()
  const back = await sell({
    type: 'bounce_invoice',
    reference_id: first.id,
    items: [{ ...first.items[0], quantity: 1 }],
  })
  const costs = () =>
    Promise.all([before, first, typed, dollars, second, back].map(async ({ id }) => (await read(id)).total_cost))
  // The second receipt makes the average (12,600 + 600) / 30 = 440, so the sale after it costs
  // 1760. The returned chair takes the 630 of its own sale and not the latest average.
  expect(await costs()).toEqual([240, 2520, 4, 2520, 1760, 630])
  await receive(120, `${notes}/${wrong.id}`)
  // With 120 instead of 1200 the averages become 90 and then 80. The sale from before the receipt
  // and the one with a typed cost stay as they are.
  expect(await costs()).toEqual([240, 360, 4, 360, 320, 90])
  // Correcting the receipt back has to restore the same figures, so no correction may build on the
  // result of the one before.
  await receive(1200, `${notes}/${wrong.id}`)
  expect(await costs()).toEqual([240, 2520, 4, 2520, 1760, 630])
})

test('a credit note below the price that was paid lowers it, and the customer keeps the goods', async () => {
  const { here, owner, warehouse, sell, write, change, cancel, chairs } = await shop()
  const inventory = async () => (await trialBalance(here)).inventory
  const delivered = { warehouse_id: warehouse.id, validate_wsm_stock: true }
  await sell({ ...delivered, items: chairs(10) })
  expect(await inventory()).toBeUndefined()
  const note = { ...delivered, type: 'credit_note_invoice' }
  // At 5 a piece the note gives back less than the 100 that was paid, so it is only a reduction:
  // no cost, and no goods although a delivery was asked for.
  expect(await sell({ ...note, items: chairs(10, { currency_price: 5 }) })).toMatchObject({ total: 50, total_cost: 0 })
  expect(await inventory()).toBeUndefined()
  // So it needs no warehouse either.
  const unplaced = { ...note, warehouse_id: null, is_draft: false }
  const { id, items } = (await write({ ...unplaced, items: chairs(1, { currency_price: 1 }) })).body.data
  // At the full price the chairs do come back, so this note needs a warehouse, unlike the one at a
  // price of 1.
  expect((await write({ ...unplaced, items: chairs(2) })).body.errors).toHaveProperty('warehouse_id')
  expect((await change(id, { ...unplaced, items })).status).toBe(200)
  await cancel(id)
  const { totals, bounceTotals } = (await owner.get('modules/invoices/reports/item-net-profit')).body
  // The canceled note is left out of the report, and the 50 lowers the sales without taking back
  // any cost.
  expect([totals, bounceTotals]).toEqual([
    { total_sales: 1000, total_cost: 600 },
    { total_sales: 50, total_cost: 0 },
  ])

  expect(await sell({ ...note, items: chairs(2) })).toMatchObject({ total: 200, total_cost: 120 })
  // Now the goods return: two chairs at their cost of 60.
  expect(await inventory()).toBe(120)
})

test('money that was given back for returned goods is not due again', async () => {
  const { here, lotus, palm, sell, read, cancel } = await shop()
  // Books the money on the customer's account without naming a document, so the balances must work
  // out by themselves which returns it belongs to.
  const giveBack = (amount: number, { id } = lotus, paid_at = new Date()) =>
    asOwner(here, context => saveExpense(context, { account: { type: modelClass.customer, id }, amount, paid_at }))
  const returned = async (terms = {}) => {
    const sale = await sell({ ...terms, payment_type: 'cash' })
    const back = await sell({ ...terms, type: 'bounce_invoice', reference_id: sale.id, items: sale.items })
    return { sale, back }
  }
  const [first, second] = [await returned(), await returned()]
  const balances = async () =>
    Promise.all([first, second].map(async ({ sale }) => (await read(sale.id)).balance)).then(found =>
      found.map(({ due, given_back }) => [due, given_back]),
    )
  expect(await balances()).toEqual([
    [-400, 0],
    [-400, 0],
  ])
  await giveBack(500)
  // The 500 go to the earlier return first. It takes its 400, and the second gets the remaining
  // 100.
  expect(await balances()).toEqual([
    [0, 400],
    [-300, 100],
  ])
  await cancel(first.back.id)
  // Without its return, the first sale has nothing to give back. Its 400 become free for the
  // second, and 100 remain unused.
  expect(await balances()).toEqual([
    [0, 0],
    [0, 400],
  ])

  // On one day nobody asks which of the two was entered first. 100 of the 500 are left.
  await giveBack(300)
  const third = await returned()
  expect((await read(third.sale.id)).balance).toMatchObject({ due: 0, given_back: 400 })

  // What was given back on an earlier day was something else.
  await giveBack(600, palm, daysAgo(1))
  // The 600 were given back the day before this return, so they do not count for it. The 15,000
  // are 300 dollars at a rate of 50, which leaves 100 of the 400 to give back.
  const dollars = await returned({ invoiceable_id: palm.id, currency: 'USD', currency_rate: 50 })
  await giveBack(15_000, palm)
  expect((await read(dollars.sale.id)).balance).toMatchObject({ due: -100, given_back: 300 })
})

test('whoever brings goods back gets the money that he has paid for them', async () => {
  const { here, owner, lotus, sell, read, cancel, pay, chairs } = await shop()
  const sale = await sell({ items: chairs(10), payment_type: 'installment' })
  await pay(sale.id, 800, owner, { discount: 80 })
  // Together the two payments settle the 1000, but only 720 of it is money. The other 280 are
  // discounts, 80 and 200.
  await pay(sale.id, 200, owner, { method: 'earned_discount' })
  const back = (quantity: number) =>
    sell({ type: 'bounce_invoice', reference_id: sale.id, items: chairs(quantity), payment_type: 'cash' })
  // Reads the same debt from the invoice and from the customers' report, along with the discounts
  // in the ledger. All three must move together with each return.
  const owed = async () => {
    const { balance } = await read(sale.id)
    const { data } = (await owner.get('modules/invoices/reports/clients')).body
    const { discountGiven = 0 } = await trialBalance(here)
    return [balance!.due, data.find(({ id }: any) => id === lotus.id).debit, discountGiven]
  }
  expect(await owed()).toEqual([0, 0, 280])
  // 720 were paid for ten chairs, so five bring 360.
  await back(5)
  expect(await owed()).toEqual([-360, -360, 140])
  const rest = await back(5)
  // After the last chair nothing of the sale is left, so the discounts are gone and the customer
  // gets back exactly the 720 that he paid.
  expect(await owed()).toEqual([-720, -720, 0])
  await cancel(rest.id)
  expect(await owed()).toEqual([-360, -360, 140])
  await expectSoundBooks(here)
})

test('what settles an order without money lowers no debt before there is an invoice', async () => {
  const { here, owner, lotus, sell, cancel, pay } = await shop()
  await sell({ payment_type: 'installment' })
  const items = [{ name: 'Never delivered', quantity: 1, currency_price: 1000 }]
  const terms = { customer_id: lotus.id, payment_type: 'installment', items }
  const order = (await owner.post(`${resources}/sales-orders`, terms)).body.data
  const ofOrder = { payable_type: modelClass.salesOrder }
  // The 1000 of the order are settled by a discount of 700, by 200 of which 50 are a discount, and
  // by 100 of deducted tax. Real money is 150 of it.
  await pay(order.id, 700, owner, { ...ofOrder, method: 'earned_discount' })
  await pay(order.id, 200, owner, { ...ofOrder, discount: 50 })
  await pay(order.id, 100, owner, { ...ofOrder, method: 'deduction_taxes' })
  const owed = async () => {
    const { Lotus, discountGiven = 0, taxPrepaid = 0 } = await trialBalance(here)
    return [Lotus, discountGiven, taxPrepaid]
  }
  // Only the 150 in money lower the earlier debt of 400. Discounts and deducted tax wait for an
  // invoice.
  const before = [250, 0, 0]
  expect(await owed()).toEqual(before)
  const invoice = await sell({ sales_order_id: order.id, payment_type: 'installment', items })
  // The invoice adds 1000 and all of the order's payments now settle it, so the debt is the 400 of
  // the other sale again. Discounts are 700 + 50.
  expect(await owed()).toEqual([400, 750, 100])
  await cancel(invoice.id)
  expect(await owed()).toEqual(before)
  // An invoice for less takes no more than it asks for.
  await sell({ sales_order_id: order.id, payment_type: 'installment', items: [{ ...items[0], currency_price: 300 }] })
  // The invoice for 300 is covered by the discount alone, so no more than 300 of the 700 is
  // booked, and the deducted tax remains unused.
  expect(await owed()).toEqual([250, 300, 0])
})

test('a document has one automatic note, which follows it; notes made by hand hold it', async () => {
  const { here, owner, member, warehouse, item, sell, read, write, pay, change, cancel, chairs } = await shop()
  const inventory = async () => (await trialBalance(here)).inventory
  const delivered = { warehouse_id: warehouse.id, validate_wsm_stock: true }
  expect((await write({ ...delivered, items: chairs(11) })).status).toBeGreaterThan(400)
  // A draft and a quotation may carry the wish to deliver, but neither moves any goods, so the
  // inventory is still 600 below.
  await sell({ ...delivered, is_draft: true })
  const quotation = await sell({ ...delivered, type: 'quotations' })
  expect((await owner.post(`${path}/${quotation.id}/refund-note/${warehouse.id}`)).status).toBe(409)
  expect(await inventory()).toBe(600)

  const { id } = await sell(delivered)
  // Asking for a note again must not deliver the same chairs twice. The change to five extends the
  // existing note, and 600 - 5 × 60 = 300 remain.
  await owner.post(`${path}/${id}/delivery-note/${warehouse.id}`)
  expect((await change(id, { items: chairs(5) })).body.data.items).toMatchObject([{ processed_quantity: 5 }])
  expect(await inventory()).toBe(300)
  // The opening stock and the one automatic note. A second note for the additional chair would
  // make three.
  expect(await asOwner(here, ({ db }) => db.$count(stockTransactions))).toBe(2)
  await cancel(id)
  expect(await inventory()).toBe(600)

  const byHand = await sell()
  const note = { warehouse_id: warehouse.id, reference: { type: modelClass.invoice, id: byHand.id } }
  await asOwner(here, context =>
    moveStock(context, { ...note, type: 'delivery_note', lines: [{ item_id: item.id, quantity: 3 }] }),
  )
  expect((await read(byHand.id)).items).toMatchObject([{ processed_quantity: 3 }])
  // Three chairs have left by hand, so the invoice can neither go down to two nor be canceled. An
  // automatic note would simply have followed.
  expect((await change(byHand.id, { items: chairs(2) })).status).toBe(409)
  expect((await cancel(byHand.id)).status).toBe(409)

  const seller = await member({ apps: ['invoices'] })
  expect((await write(delivered, seller)).status).toBe(403)

  // Has the key for delivery notes but none for the invoices of others. He can open such an
  // invoice because he may have to deliver it, and the answer marks it as not his.
  const keeper = await member({ apps: ['invoices', 'wsm'], keys: ['wsm_modify_delivery_note_transactions'] })
  const sold = await sell({ items: chairs(1) })
  expect((await keeper.get(`${path}/${sold.id}`)).body.data).toMatchObject({ is_of_others: true })
  const reader = await member({ apps: ['invoices', 'wsm'], keys: ['invoices_view_others_reports'] })
  const deliver = async (by: Caller) => (await by.post(`${path}/${sold.id}/delivery-note/${warehouse.id}`)).status
  // Only the members of a warehouse can move its goods. With automatic invoicing, whoever sells can do it too.
  const ofOwner = { warehouse_id: warehouse.id, member_id: owner.id, permissions: [] }
  await asOwner(here, ({ db }) => db.insert(warehouseMembers).values(ofOwner))
  expect(await deliver(keeper)).toBe(403)
  await asOwner(here, ({ db }) => db.insert(settings).values({ group: 'wsm', key: 'invoicing_method', value: 'auto' }))
  // Seeing a document gives no right to act on it. Changing, deleting and mailing are forbidden, a
  // payment does not find the invoice, and a return of it or a document in another's name is
  // refused as invalid input.
  for (const seeing of [keeper, reader])
    expect([
      (await seeing.post(`${path}/${sold.id}`, { po: '1' })).status,
      (await seeing.delete(`${path}/${sold.id}`)).status,
      (await seeing.post(`${path}/email/send`, { invoice_id: sold.id })).status,
      (await pay(sold.id, 10, seeing)).status,
      (await write({ type: 'bounce_invoice', reference_id: sold.id }, seeing)).status,
      (await write({ member_id: owner.id }, seeing)).status,
    ]).toEqual([403, 403, 403, 404, 422, 422])
  // The reader sees the invoice but has no key for delivery notes, so automatic invoicing does not
  // help him.
  expect([await deliver(reader), await deliver(keeper)]).toEqual([403, 200])
  // The same seller was refused such a sale above, before the setting was changed.
  await sell(delivered, seller)
})

test('what was never delivered does not come back, and a closed warehouse keeps its invoices open for a correction', async () => {
  const { here, owner, warehouse, sell, change, cancel, chairs } = await shop()
  const inventory = async () => (await trialBalance(here)).inventory
  const inStore = { warehouse_id: warehouse.id, validate_wsm_stock: true }
  const giveBack = (reference_id: number) =>
    sell({ ...inStore, type: 'bounce_invoice', reference_id, items: chairs(3) })
  const sold = await sell({ items: chairs(3) })
  // Asks to take three chairs into the warehouse that have not left it. The return is accepted,
  // but no goods move, so the inventory stays at 600.
  const back = await giveBack(sold.id)
  const byHand = { warehouse_id: warehouse.id, reference_type: modelClass.invoice, reference_id: back.id }
  const items = [{ id: sold.items[0].item_id, quantity: 3 }]
  const note = await owner.post('modules/wsm/transactions', { ...byHand, type: 'refund_note', date: new Date(), items })
  expect([note.status, await inventory()]).toEqual([422, 600])
  // Nor is it delivered after its return, unless that is canceled.
  const late = { ...byHand, reference_id: sold.id, type: 'delivery_note', date: new Date(), items }
  const deliver = () => owner.post('modules/wsm/transactions', late)
  expect((await deliver()).status).toBe(422)
  // The request succeeds without making a note, since the return leaves nothing open to deliver.
  expect((await owner.post(`${path}/${sold.id}/delivery-note/${warehouse.id}`)).body.data).toBeNull()
  await cancel(back.id)
  const left = (await deliver()).body.data
  // What has left stays delivered while the customer still has it.
  await sell({ type: 'bounce_invoice', reference_id: sold.id, items: chairs(3) })
  expect((await owner.put(`modules/wsm/transactions/${left.id}`, { notes: 'By van' })).status).toBe(200)
  // The three delivered chairs took 180 out of 600. The later return did not ask to move goods, so
  // they are still with the customer.
  expect(await inventory()).toBe(420)
  const delivered = await sell({ ...inStore, items: chairs(3) })
  await giveBack(delivered.id)
  // These three left and came back, so the inventory is the same as before.
  expect(await inventory()).toBe(420)

  await asOwner(here, ({ db }) => db.update(warehouses).set({ active: false }).where(eq(warehouses.id, warehouse.id)))
  // A change that moves no goods must still work once the warehouse is inactive, although the
  // invoice has a note there.
  expect((await change(delivered.id, { po: '17' })).body.data).toMatchObject({ po: '17' })
})

test("members reach their own documents only, unless they may see everybody's", async () => {
  const { here, member, owner, lotus, sell, write, listed } = await shop()
  // The callers differ by app and key: the seller and the reader have the invoices app, the
  // outsider lacks it. The reader's key lets him see what others wrote, and the accountant's also
  // lets him change it and write in another's name.
  const [seller, outsider] = [await member({ apps: ['invoices', 'crm'] }), await member({ apps: ['crm'] })]
  const reader = await member({ apps: ['invoices'], keys: ['invoices_view_others_reports'] })
  const accountant = await member({ apps: ['invoices'], keys: ['common_sales_orders_create_all'] })
  const [foreign, own] = [await sell(), await sell({}, seller)]
  expect(await listed('', seller)).toEqual([own.id])
  for (const seeing of [reader, accountant]) expect(await listed('', seeing)).toEqual([own.id, foreign.id])
  expect((await accountant.post(`${path}/${foreign.id}`, { po: '7' })).body.data).toMatchObject({ is_of_others: false })
  expect((await sell({ member_id: seller.id }, accountant)).member_id).toBe(seller.id)
  expect((await outsider.get(path)).status).toBe(403)
  // There is an older invoice, but it belongs to another member, so not even its existence may
  // show.
  expect((await seller.get(`${path}/${own.id}`)).body.data.previous).toBeNull()
  // The seller cannot see this document at all, so the answer is 404. Whoever may read it but not
  // change it gets 403 instead.
  for (const refused of [
    seller.post(`${path}/${foreign.id}`, { po: '1' }),
    seller.delete(`${path}/${foreign.id}`),
    seller.post(`${path}/eta/serialize`, { invoices_ids: [foreign.id] }),
    seller.post(`${path}/email/send`, { invoice_id: foreign.id }),
  ])
    expect((await refused).status).toBe(404)
  expect((await write({ type: 'bounce_invoice', reference_id: foreign.id }, seller)).status).toBe(422)
  expect((await write({ member_id: owner.id }, seller)).status).toBe(422)

  // Another member looks after the customer now, but the seller can still take back what he has sold.
  await asOwner(here, ({ db }) =>
    db.update(customers).set({ member_id: outsider.id }).where(eq(customers.id, lotus.id)),
  )
  // New sales depend on who looks after the customer now, while a return depends on who wrote the
  // sale.
  expect((await write({}, seller)).body.errors).toHaveProperty('customer_id')
  await sell({ type: 'bounce_invoice', reference_id: own.id }, seller)

  // Whoever looks after a customer reads what others have sold to him.
  const successor = await member({ apps: ['invoices', 'crm'] })
  expect(await listed('', successor)).toEqual([])
  await asOwner(here, ({ db }) =>
    db.update(customers).set({ member_id: successor.id }).where(eq(customers.id, lotus.id)),
  )
  expect(await listed('', successor)).toContain(own.id)
  // Looking after the customer opens his invoices for reading only. The successor can neither
  // change them nor write a return for them.
  expect((await successor.post(`${path}/${own.id}`, { po: '1' })).status).toBe(403)
  expect((await write({ type: 'bounce_invoice', reference_id: own.id }, successor)).status).toBe(422)
})

test('the list and its export are narrowed by series, state, customer and the age of the debt', async () => {
  const { owner, sell, listed, palm } = await shop()
  const late = await sell({ invoice_date: daysAgo(80), due_date: daysAgo(40), to_phone: { value: '+201001234567' } })
  const planned = await sell({ invoice_date: daysAgo(150), invoiceable_id: palm.id })
  // One installment is 100 days late and the other is due in five days. The age of this debt
  // therefore counts from the installment and not from the invoice's date, 150 days ago.
  const payments = [daysAgo(100), daysAgo(-5)].map(pay_at => ({ pay_at, amount: 200 }))
  await owner.post(`${installments}/bulk`, { payable_type: modelClass.invoice, payable_id: planned.id, payments })
  const [draft, quotation] = [await sell({ is_draft: true }), await sell({ type: 'quotations' })]
  // The days name a range of ages and not a minimum: 45 finds the debt of 40 days but not that of
  // 100, and 120 finds only the older one. The phone number matches without its country code.
  for (const [query, found] of Object.entries({
    'type=quotations': [quotation],
    'state=draft': [draft],
    'customer=pal': [planned],
    'phone_number=01001234567': [late],
    'payment_due_days=45': [late],
    'payment_due_days=120': [planned],
    'payment_due_days=30': [],
  }))
    expect(await listed(query), query).toEqual(found.map(({ id }) => id))

  const asked = 'type=invoices&filters[invoice_number]=2&columns[]=client&columns[]=amount&columns[]=status'
  // The first row holds the headings. The columns come in the export's own order, whatever the
  // order in which they were asked for.
  expect((await download(owner, `${path}/export?${asked}`)).slice(1)).toEqual([[400, 'Unpaid', 'Palm']])
})

test('a signature is recorded once, and lapses when the document changes', async () => {
  const { owner, sell, change, chairs } = await shop()
  // The apostrophe and the percent sign must survive both the serialization and the encoding for
  // the URL.
  const { id } = await sell({ items: chairs(1, { name: "O'Hara 5%" }) })
  const { body } = await owner.post(`${path}/eta/serialize`, { invoices_ids: [id], invoice_type: 'invoices' })
  expect(decodeURIComponent(body.data[id])).toContain(`"DESCRIPTION""O'Hara 5%"`)
  const submit = async (signature = 'c2lnbmVkIGJ5IHRoZSB0b2tlbg==') =>
    (await owner.post(`${path}/eta/submit`, { signatures: { [id]: signature } })).status
  // The awaits in the array run one after the other, and the order matters: a text that is no
  // signature is refused, the first signature is recorded, and the second meets one that is
  // already there.
  expect([await submit('NO_DEVICE_DETECTED'), await submit(), await submit()]).toEqual([422, 200, 409])
  // Another template changes only the looks, so the submission stands. Other items change what was
  // signed.
  expect((await change(id, { template_id: 18 })).body.data.eta_submitted_at).not.toBeNull()
  expect((await change(id, { items: chairs(2) })).body.data.eta_submitted_at).toBeNull()
})

test('a document can be found by the number in its list, and its payment names that too', async () => {
  const { owner, sell, pay, listed } = await shop()
  // The quotation also gets number 1, so the search has to keep the series apart.
  await sell({ type: 'quotations' })
  const { id, branch_id } = await sell()
  const number = `${branch_id}-1`
  // The number is found with and without its branch. With another branch in front, the same 1 must
  // find nothing.
  const found = [number, '1', `${branch_id + 1}-1`].map(asked => listed(`type=invoices&display_id=${asked}`))
  expect(await Promise.all(found)).toEqual([[id], [id], []])
  await pay(id, 400)
  const { data } = (await owner.get('modules/general-finances/revenues')).body
  expect(data).toMatchObject([{ payable_id: id, payable_number: number }])
})

test('a mail carries the PDF to each recipient, and says so when nobody can carry it', async () => {
  const { owner, sell } = await shop()
  const { id, branch_id } = await sell()
  const content = btoa('%PDF-1.4 an invoice')
  const letter = { invoice_id: id, send_emails: 'a@example.com,b@example.com', subject: 'Due', message: '<b>Hi' }
  const send = async (attachment = content) =>
    (await owner.post(`${path}/email/send`, { ...letter, attachment })).status
  // No driver for mail is set yet, and the sender has to learn that right away.
  expect(await send()).toBe(409)

  const sent: Message[] = []
  drivers.mail = async message => sent.push(message)
  // The drivers are shared by the whole module, so a driver left behind would make later tests
  // send as well.
  onTestFinished(() => void delete drivers.mail)
  // The first attachment does not start like a PDF and is refused. It must not reach the driver,
  // or the recipients below would appear twice.
  expect([await send(btoa('MZ')), await send()]).toEqual([422, 200])
  // The mails go out after the request has been answered, in no fixed order, hence the polling and
  // the sorting.
  await expect.poll(() => sent.map(({ to }) => to).sort()).toEqual(['a@example.com', 'b@example.com'])
  expect(sent[0]).toMatchObject({ attachment: { filename: `invoice-invoices-${branch_id}-1.pdf`, content } })
  expect(sent[0].body).not.toContain('<b>')
})

test('an invoice without a due date is overdue only once its day of issue has ended', async () => {
  const { sell } = await shop()
  expect((await sell()).balance.overdue).toBe(0)
  // Without a due date the day of issue decides, so the full 400 of yesterday's invoice are
  // overdue today.
  expect((await sell({ invoice_date: daysAgo(1) })).balance.overdue).toBe(400)
})
