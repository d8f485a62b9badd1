/*
 * Plays one month of trade through the API and checks the books against figures worked out by
 * hand. Purchases, sales, returns, payments, a check and a currency gain each build on the ones
 * before, so the order of the steps is part of the result: stock costs and balances depend on it.
 * After the last event the trial balance, the financial statements and the overview report have to
 * tell the same story.
 */
import { modelClass } from '@contract/models'
import { expect, test } from 'vitest'
import { asOwner } from './core/callers'
import type { Context } from './core/context'
import type { Reference } from './modules/books'
import { areas } from './modules/common/tables'
import { customers } from './modules/customers/tables'
import { items } from './modules/items/tables'
import { saveInstallment } from './modules/payments'
import { suppliers } from './modules/suppliers/tables'
import { expectSoundBooks, trialBalance } from './testing/books'
import { agreeingStatements } from './testing/statements'
import { company } from './testing/suite'

const resources = 'modules/common/resources'
const finances = 'modules/general-finances'
/**
 * Months count from zero in Date.UTC, so 2 is March. The fixed hour in UTC keeps the events in the
 * order of their days.
 */
const march = (day: number) => new Date(Date.UTC(2026, 2, day, 10))

/**
 * Inserts the parties and the item directly, because they are only the setting and not under test.
 * Customers and supplier are returned as type and id, the form in which documents refer to them.
 */
const partiesAndGoods = async (context: Context) => {
  const { db } = context
  const customer = { country_code: 'EG', referral: 'other' }
  const [c, d] = await db
    .insert(customers)
    .values([
      { ...customer, company_name: 'C' },
      { ...customer, company_name: 'D', currency: 'USD' },
    ])
    .returning()
  // The supplier's row refers to this area, so it has to be inserted first.
  const [area] = await db
    .insert(areas)
    .values({ name: { en: 'Dokki', ar: 'الدقي' }, country_code: 'EG' })
    .returning()
  const [supplier] = await db
    .insert(suppliers)
    .values({ name: 'Supplier', currency: 'EGP', area_id: area.id })
    .returning()
  const [item] = await db.insert(items).values({ name: 'Lamp' }).returning()
  return {
    C: { type: modelClass.customer, id: c.id },
    D: { type: modelClass.customer, id: d.id },
    supplier: { type: modelClass.supplier, id: supplier.id },
    item,
  }
}

// One item, books in EGP, 14% VAT. Each event has a number and happens on that day of the month.
test('a month of trade gives its trial balance to the cent', async () => {
  const here = await company()
  const run = <T>(work: (context: Context) => Promise<T>) => asOwner(here, work)
  // The path is the message of the check, so a failure names the request that was refused.
  const send = async (path: string, body: object = {}) => {
    const answer = await here.owner.post(path, body)
    expect(answer.body, path).toMatchObject({ status: 'success' })
    return answer.body.data
  }
  const { C, D, supplier, item } = await run(partiesAndGoods)
  const warehouse = await send('modules/wsm/warehouses', { name: 'Main' })
  const note = (type: string, day: number, line: object, more = {}) =>
    send('modules/wsm/transactions', {
      type,
      warehouse_id: warehouse.id,
      date: march(day),
      items: [{ id: item.id, ...line }],
      ...more,
    })
  /** A published sales document, with its warehouse note. */
  const sell = async (customer: Reference, day: number, line: object, more: object) => {
    const { model_name: type, id } = await send('modules/invoices/invoices', {
      invoiceable_id: customer.id,
      invoice_date: march(day),
      is_draft: false,
      currency: 'EGP',
      items: [{ item_id: item.id, ...line }],
      warehouse_id: warehouse.id,
      validate_wsm_stock: true,
      ...more,
    })
    // Later steps need the type as well as the id, since payments and installments can belong to
    // several kinds of documents.
    return { type, id }
  }

  // 1. The opening balance of the treasury.
  const treasury = await send(`${resources}/treasuries`, {
    name: 'Treasury',
    currency: 'EGP',
    opening_balance: 10_000,
    opening_balance_date: march(1),
  })
  const inCash = (day: number) => ({ treasury_id: treasury.id, paid_at: march(day) })

  // 2. Opening stock.
  await note('opening_stock', 2, { quantity: 10, custom_cost: 100 })

  // 3. A purchase of 20 at 110 plus 100 for shipping: received at 115 each.
  const withSupplier = (day: number, quantity: number, price: number) => ({
    supplier_id: supplier.id,
    start_date: march(day),
    currency: 'EGP',
    currency_rate: 1,
    is_draft: false,
    items: [{ item_id: item.id, quantity, price, percentage_tax: true, tax_value: 14 }],
  })
  // The supplier is owed 2,200 for the goods, 308 VAT and 100 for shipping, 2,608 in all. The
  // stock takes in 2,300 without the VAT, so with the opening 1,000 there are 30 lamps worth
  // 3,300, or 110 each.
  const purchase = await send('modules/pms/invoices', {
    ...withSupplier(3, 20, 110),
    shipping_cost: 100,
    payment_type: 'installment',
  })
  await note('receiving_note', 3, { quantity: 20 }, { reference_type: purchase.model_name, reference_id: purchase.id })

  // 4. The supplier is paid partly.
  await send(`${finances}/payments`, { ...inCash(4), type: 'pms_invoices', payable_id: purchase.id, amount: 1500 })

  // 5. C buys 12 at 200 with a discount of 10%, and withholds 1%.
  const lamps = { currency_price: 200, discount_value: 10, tax_value: 14 }
  const termsOfC = { discount_type: 'percentage', extra_tax: 'supplies' }
  // 12 x 200 less 10% is 2,160. VAT adds 302.40 and the withheld 1% takes off 21.60, so C owes
  // 2,440.80.
  const ofC = await sell(C, 5, { ...lamps, quantity: 12 }, termsOfC)

  // 6. C completes an installment, with a discount.
  await run(context =>
    saveInstallment(context, ofC, { status: 'completed', amount: 1000, discount: 20, completed_at: march(6) }),
  )

  // 7. C returns 2.
  await sell(C, 7, { ...lamps, quantity: 2 }, { ...termsOfC, type: 'bounce_invoice', reference_id: ofC.id })

  // 8 and 9. C gives a check, which is then collected.
  const check = await send(`${finances}/revenues`, {
    ...inCash(8),
    amount: 600,
    method: 'check',
    check_status: 'under_collect',
    payable_type: ofC.type,
    payable_id: ofC.id,
  })
  // C owes 2,440.80, less 406.80 for the return, 1,000 for the installment and 600 for the check.
  // The check lowers the debt at once but waits in checksIn until it is collected. The treasury
  // has 10,000 - 1,500 + 980, because the discount of 20 is part of the 1,000.
  expect(await trialBalance(here)).toMatchObject({ C: 434, checksIn: 600, Treasury: 9480 })
  await send(`${finances}/revenues/${check.id}/collect`)

  // 10. D buys 5 at USD 6, with a rate of 50.
  const ofD = await sell(D, 10, { quantity: 5, currency_price: 6 }, { currency: 'USD', currency_rate: 50 })

  // 11. D pays USD 20, with a rate of 51.
  await send(`${resources}/currency-exchange-rates`, {
    from_currency: 'USD',
    to_currency: 'EGP',
    rate: 51,
    starts_at: march(11),
  })
  // The 20 dollars settle 1,000 of the debt at the invoice's rate of 50 but are worth 1,020 now,
  // which gives the exchange gain of 20. D still owes 10 dollars, or 500.
  await send(`${finances}/revenues`, { amount: 20, paid_at: march(11), payable_type: ofD.type, payable_id: ofD.id })

  // 12. 3 are returned to the supplier at 115.
  await send('modules/pms/bounce-invoices', withSupplier(12, 3, 115))
  // The lamps leave the stock at their average of 110 while the supplier credits 115. The
  // difference of 3 x 5 is the 15 in purchases.
  await note('return_note', 12, { quantity: 3 })

  // 13. The rent is paid.
  await send(`${finances}/expenses`, { ...inCash(13), amount: 400 })

  // Debits are positive and credits negative, and together they are zero. The 12 lamps left at 110
  // make the inventory of 1,320, and the 15 sold for good make the cost of 1,650.
  expect(await trialBalance(here)).toEqual({
    Treasury: 9680,
    'Main Treasury (USD)': 1020,
    C: 434,
    D: 500,
    inventory: 1320,
    vatIn: 259.7,
    taxPrepaid: 18,
    returns: 360,
    discountGiven: 20,
    costOfGoods: 1650,
    general: 400,
    Supplier: -714.7,
    vatOut: -252,
    opening: -11_000,
    sales: -3660,
    purchases: -15,
    exchange: -20,
  })
  await expectSoundBooks(here)

  // Assets less liabilities are 12,265, which is the capital of 11,000 plus the profit of 1,265.
  const worth = { assets: 13_231.7, liabilities: 966.7 }
  expect(await agreeingStatements(here)).toEqual({ ...worth, capital: 11_000, profit: 1265 })
  // In a period from the ninth on, the earlier profit from C's purchase is already part of the equity.
  const later = await agreeingStatements(here, 'date_range[]=2026-03-09')
  // By the eighth C had brought 1,800 in net sales, less 1,100 for 10 lamps and the discount of
  // 20. These 680 move from profit to capital, and the sum stays 12,265.
  expect(later).toEqual({ ...worth, capital: 11_680, profit: 585 })
  // Despite its name, inventoryAvgCost is the value of the whole stock, 12 x 110. The profit of
  // 1,645 is the one before the rent of 400 and the exchange gain of 20. What is due, 934, is the
  // 434 of C and the 500 of D.
  expect((await here.owner.get('modules/ga/reports/overview')).body).toMatchObject({
    inventoryQty: 12,
    inventoryAvgCost: 1320,
    profitTotal: 1645,
    profitNetAmount: 1265,
    sales: 3940.8,
    bouncesTotal: 406.8,
    salesPaymentAmount: 2600,
    salesDue: 934,
    opponentsAccounts: { 2111: { total_amount: 714.7 } },
    currenciesTotals: [
      { currency: 'EGP', total_amount: 9680 },
      { currency: 'USD', total_amount: 20 },
    ],
  })
})
