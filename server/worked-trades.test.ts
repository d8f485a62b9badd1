/*
 * Lets seven kinds of business work in one company and checks that their entries meet in one set
 * of books. Each part uses its own module's endpoints, but they share the treasury, the guest's
 * account and the stock of stools, so a wrong entry in one shows in the common balance. The
 * workshop has to come first, because till and shop sell what it makes. Only the final balances
 * and statements are checked in full; a few results on the way help to find the part that went
 * wrong.
 */
import { contractInvoiceLines } from '@contract/after-sale'
import { modelClass } from '@contract/models'
import { expect, test } from 'vitest'
import { asOwner } from './core/callers'
import { customers } from './modules/customers/tables'
import { agreeingPages } from './testing/agreeing-pages'
import { expectSoundBooks, trialBalance } from './testing/books'
import { agreeingStatements } from './testing/statements'
import { company } from './testing/suite'

const resources = 'modules/common/resources'

// 14% VAT. Everything is paid from one treasury with an opening balance of 20,000.
test('workshop, till, travel desk, shop, service, training and pay give one trial balance to the cent', async () => {
  const here = await company()
  const { owner } = here
  // Posts unless told otherwise, and names the path when an answer is no success.
  const send = async (path: string, body: object = {}, method: 'post' | 'put' = 'post') => {
    const answer = await owner[method](path, body)
    expect(answer.body, path).toMatchObject({ status: 'success' })
    return answer.body.data
  }
  const [guest] = await asOwner(here, ({ db }) =>
    db.insert(customers).values({ company_name: 'Guest', country_code: 'EG', referral: 'other' }).returning(),
  )
  // A day before the test runs, so that the opening balance and the stock are there before
  // anything is sold or used up.
  const opened = new Date(Date.now() - 86_400_000)
  const treasury = await send(`${resources}/treasuries`, {
    name: 'Treasury',
    currency: 'EGP',
    opening_balance: 20_000,
    opening_balance_date: opened,
  })
  const warehouse = await send('modules/wsm/warehouses', { name: 'Main' })
  // Wood gets no price because it is only used up, never sold. Its cost comes from the opening
  // stock below.
  const [wood, stool] = [
    await send(`${resources}/items`, { name: 'Wood' }),
    await send(`${resources}/items`, { name: 'Stool', price: 150 }),
  ]
  await send('modules/wsm/transactions', {
    type: 'opening_stock',
    warehouse_id: warehouse.id,
    date: opened,
    items: [{ id: wood.id, quantity: 100, custom_cost: 10 }],
  })

  // The workshop makes 4 stools. Each needs 5 pieces of wood and one hour at 12.50. Together they cost 250.
  const hour = await send('modules/prod/overheads', { name: 'Hour', unit_cost: 12.5 })
  // These quantities are for one stool: 5 x 10 for wood and 12.50 for the hour, or 62.50. The
  // order for 4 multiplies them.
  await send('modules/prod/boms', {
    name: 'Stool',
    good_id: stool.id,
    items: [{ item_id: wood.id, quantity: 5 }],
    overheads: [{ overhead_id: hour.id, quantity: 1 }],
  })
  const line = await send('modules/prod/lines', { name: 'Joinery', warehouse_id: warehouse.id })
  const order = await send('modules/prod/orders', {
    title: 'Stools',
    line_id: line.id,
    warehouse_id: warehouse.id,
    is_draft: false,
    starts_at: opened,
    ends_at: new Date(),
    items: [{ item_id: stool.id, quantity: 4 }],
  })
  // The order of these three calls matters: the order is run, then a receipt is made for it, and
  // the last call uses the id of that receipt.
  await send(`modules/prod/orders/${order.id}/run`)
  const receipt = await send(`modules/prod/orders/${order.id}/receipt`)
  await send(`modules/prod/receipts/${receipt.id}`, { id: receipt.id }, 'put')
  // The wood of 1,000 loses 200, and 4 stools worth 250 come in. The 50 for the hours were added
  // to the stock without being paid, so they stand as a credit.
  expect(await trialBalance(here)).toMatchObject({ inventory: 1050, 'Hour, standard cost': -50 })

  // The till sells 2 of them for 300; with a service charge of 12% and VAT that is 378.
  for (const [key, value] of Object.entries({ services_rate: 12, vat_rate: 14, creates_wsm_transactions: true }))
    await send('modules/settings', { group: 'pos', key, value })
  const { branch_id, id: warehouse_id } = warehouse
  // The till needs a device, and an open session on it, before it takes an order. The device
  // carries the warehouse from which the stools are taken.
  const counter = await send('modules/pos/devices', { name: 'Counter', branch_id, warehouse_id })
  await send('modules/pos/sessions/start', { device_id: counter.id })
  const products = [{ item_id: stool.id, price: 150, quantity: 2 }]
  const ticket = await send('modules/pos/orders', { products, delivery_type: 'in_house', paid_amount: 400 })
  // Service is 36 and VAT 42, both taken from the 300, so there is no VAT on the service charge.
  // From 400 paid, 22 go back.
  expect(ticket).toMatchObject({ total: 378, change_amount: 22 })

  // A package for 495 plus 69.30 VAT. The guest pays 300 of it. The hotel charges 380.
  const pack = await send('modules/hms/reservations', { customer_id: guest.id, is_hotel_reservation: true, price: 300 })
  // The costs of the lines, 250 and 130, match the 380 that the hotel is paid below. In the final
  // balance this sum stands under general, not under costOfGoods.
  const sold = await send(`${resources}/sales-orders`, {
    customer_id: guest.id,
    saleable_type: pack.model_name,
    saleable_id: pack.id,
    tax_type: 'percentage',
    payment_type: 'installment',
    items: [
      { name: 'Hotel', quantity: 1, currency_price: 300, currency_cost: 250, tax_value: 14 },
      { name: 'Transport', quantity: 1, currency_price: 195, currency_cost: 130, tax_value: 14 },
    ],
  })
  // The lines of the order are copied without their ids, because the invoice gets lines of its
  // own. The guest then owes 564.30, less the 300 paid next.
  const invoice = await send('modules/invoices/invoices', {
    invoiceable_id: guest.id,
    targetable_type: modelClass.salesOrder,
    targetable_id: sold.id,
    is_draft: false,
    currency: 'EGP',
    items: sold.items.map(({ id: _, ...values }: any) => values),
  })
  await send('modules/general-finances/revenues', {
    treasury_id: treasury.id,
    amount: 300,
    payable_type: invoice.model_name,
    payable_id: invoice.id,
  })
  await send('modules/general-finances/expenses', { treasury_id: treasury.id, amount: 380, notes: 'Hotel' })

  // The online shop sells a stool for 150, minus a coupon of 12.50.
  const inBoth = { en: { name: 'Stool' }, ar: { name: 'كرسي' } }
  const offered = { translations: inBoth, published: true, resource_type: modelClass.item, resource_id: stool.id }
  const product = await send('modules/ecom/members/products', offered)
  await send('modules/ecom/members/coupons', { code: 'HELLO', discount_type: 'flat', discount_value: 12.5 })
  // The code is written in small letters here although the coupon has capitals, so the discount
  // also shows that the case does not matter.
  const basket = await send('modules/ecom/members/orders', {
    phone_number: '01001234567',
    coupon_code: 'hello',
    items: [{ product_id: product.id, qty: 1 }],
  })
  // With the completed order 137.50 reach the treasury, 150 for sales and 12.50 for the discount.
  // The request names no treasury.
  await send(`modules/ecom/members/orders/${basket.id}/status`, { status: 'completed' })

  // Three months of a service contract cost the guest 3 x 450 plus 189 VAT.
  const contract = await send('modules/afs/service-contracts', {
    contractable_id: guest.id,
    contractable_type: modelClass.customer,
    type: 'paid_service',
    coverage_starts_at: '2026-01-01',
    amount_type: 'monthly',
    invoicing_period: 'quarter',
    devices: [{ item_id: stool.id, cost: 450, device_unit_codes: ['S-1'], location_coords: '30.05,31.24' }],
  })
  // The lines come from the same function that the contract package offers, and only the tax is
  // added. A quarter at 450 a month gives 1,350, plus 189.
  await send('modules/invoices/invoices', {
    invoiceable_id: guest.id,
    targetable_type: modelClass.afsServiceContract,
    targetable_id: contract.id,
    target_type: 'maintenance',
    is_draft: false,
    currency: 'EGP',
    items: contractInvoiceLines(contract, contract.devices, '').map(line => ({ ...line, tax_value: 14 })),
  })

  // The guest takes a course for 3,000 and pays 1,000 of it. One and a half hours of teaching cost 225.
  const course = await send(`${resources}/items`, { name: 'Joinery', is_service: true })
  const period = { starts_at: opened, ends_at: new Date(Date.now() + 86_400_000) }
  const group = await send('modules/lms/members/groups', { name: 'Evening', course_item_id: course.id, ...period })
  await send(`modules/lms/members/groups/${group.id}/students`, { customer_id: guest.id })
  // The first of three payments is made already, so 1,000 are in the treasury and 2,000 are added
  // to the guest's debt. The full 3,000 count as sales at once, without VAT.
  await send('modules/lms/members/student-payments', {
    customer_id: guest.id,
    group_id: group.id,
    type: 'installment',
    amount: 3000,
    scheduled_payments: ['completed', 'pending', 'pending'].map(status => ({ amount: 1000, status, pay_at: opened })),
  })
  const lecturer = { name: 'Hany', cost_type: 'hours', cost_amount: 150 }
  const session = await send('modules/lms/members/sessions', {
    name: 'Legs',
    group_id: group.id,
    lecturer_id: (await send('modules/lms/members/lecturers', lecturer)).id,
    date: '2026-05-03',
    starts_time_at: '2026-05-03T13:00:00Z',
    ends_time_at: '2026-05-03T14:30:00Z',
  })
  // The amount is the fee that the server worked out from the times and the hourly cost, 1.5 x
  // 150. A wrong fee would show in the treasury.
  await send('modules/general-finances/payments', { type: 'lms_sessions', payable_id: session.id, amount: session.fee })

  // A month's salary of 9,600, minus insurance and taxes, is paid by finance.
  const { id: employee_id } = await send('modules/human-resources/employees/settings', {
    name: 'Karim',
    basic_salary_amount: 9000,
  })
  const { final_salary } = await send('modules/human-resources/employee-salaries', {
    employee_id,
    month: '2026-03-15',
    basic_salary_amount: 9000,
    transportation_allowance_amount: 600,
    social_insurance_amount: 770,
    tax_amount: 635.38,
  })
  // 9,000 + 600 - 770 - 635.38. The server's own result is paid out below, so it is checked before
  // it reaches the books.
  expect(final_salary).toBe(8194.62)
  await send('modules/general-finances/expenses', { treasury_id: treasury.id, amount: final_salary, notes: 'Pay' })

  // The guest owes 264.30 for the package, 1,539 for the contract and 2,000 for the course. Three
  // stools were sold at 62.50, which gives the cost of 187.50. Sales are 336 from the till with
  // its service charge, 495, 150, 1,350 and 3,000. The general costs are the hotel, the lecturer
  // and the salary.
  expect(await trialBalance(here)).toEqual({
    Treasury: 13_015.88,
    Guest: 3803.3,
    inventory: 862.5,
    discountGiven: 12.5,
    costOfGoods: 187.5,
    general: 8799.62,
    vatOut: -300.3,
    opening: -21_000,
    sales: -5331,
    'Hour, standard cost': -50,
  })
  await expectSoundBooks(here)
  // The loss is 5,331 in sales and the 50 for the hours, less 12.50, 187.50 and 8,799.62.
  // Liabilities are the VAT alone, and with the capital they add up to the assets.
  expect(await agreeingStatements(here, 'branch_id=all')).toEqual({
    assets: 17_681.68,
    liabilities: 300.3,
    capital: 21_000,
    profit: -3618.62,
  })
  await agreeingPages(here)
})
