/*
 * Plays sales through the server's routes and checks the answers: amounts, rights, money that was
 * taken, subscriptions and offers. Each test begins with shop, which sets up a company with one
 * customer and one chair and registers a check of the books for the end of the test. By default
 * sell makes a cash order of two chairs for 200, and planned makes an installment order with a
 * plan; most figures below start from that 200. Where a rule depends on the day, a test moves
 * created_at back in the database. The steps of a test build on each other, so their order
 * matters.
 */
import type { PermissionKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { ne, sql } from 'drizzle-orm'
import { expect, onTestFinished, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { record } from '../../core/record'
import { expectSoundBooks, trialBalance } from '../../testing/books'
import { lead } from '../../testing/crm'
import { papers } from '../../testing/papers'
import { inRequest } from '../../testing/request'
import { company } from '../../testing/suite'
import { customers } from '../customers/tables'
import { defineLinkable } from '../items'
import { cancelRevenue, installmentsOf } from '../payments'
import { markPlanned } from '../payments/older-plans'
import { revenues, scheduledPayments } from '../payments/tables'
import { renewSubscriptions } from './subscriptions'
import { salesOrderItems, salesOrders } from './tables'

const orders = 'modules/common/resources/sales-orders'
const [installments, subscriptions, offers] = ['scheduled-payments', 'subscriptions', 'offers'].map(
  name => `modules/common/sales/${name}`,
)
const selling: PermissionKey[] = [
  'common_sales_orders_view',
  'common_sales_orders_create',
  'common_sales_orders_update',
]
/**
 * Both lie far from today, so that a payment is clearly overdue or clearly not due yet whenever
 * the tests run.
 */
const [past, future] = ['2020-01-10T10:00:00.000Z', '2090-01-10T10:00:00.000Z']

/**
 * Sets up the data and hands back helpers that are bound to it. The customer is inserted directly,
 * while the chair goes through its route like one that a user enters.
 */
const shop = async () => {
  const here = await company()
  // Registered before anything is sold, so it also covers tests that never look at the books
  // themselves, and it sees the state after their last step.
  onTestFinished(() => expectSoundBooks(here))
  const { owner } = here
  const [customer] = await asOwner(here, ({ db }) =>
    db.insert(customers).values({ company_name: 'Lotus', country_code: 'EG', referral: 'Google' }).returning(),
  )
  const chair = { name: 'Chair', price: 100, cost: 60, commission_rate: 2 }
  const item = (await owner.post('modules/common/resources/items', chair)).body.data
  // Two chairs at 100 make 200. Whatever is passed replaces these values, so a test names only
  // what it is about.
  const line = (values = {}) => ({
    itemizable_type: modelClass.item,
    itemizable_id: item.id,
    quantity: 2,
    currency_price: 100,
    ...values,
  })
  // Gives back the whole response rather than the order, since many tests want the status or the
  // errors. The values come last and can replace the customer and the items.
  const sell = (values = {}, seller = owner) =>
    seller.post(orders, { customer_id: customer.id, items: [line()], ...values })
  // The plan refers to the order by its id, so the order is made first. The payable goes back as
  // well, so that a test can add further payments to the same order.
  const planned = async (payments: object[], seller = owner) => {
    const order = (await sell({ payment_type: 'installment' }, seller)).body.data
    const payable = { payable_type: modelClass.salesOrder, payable_id: order.id }
    return { order, payable, plan: (await seller.post(`${installments}/bulk`, { ...payable, payments })).body.data }
  }
  const seller = (...more: PermissionKey[]) => here.member({ keys: [...selling, ...more] })
  return { ...here, customer, item, line, sell, planned, seller }
}

// The chairs cost 200, less 10 percent is 180, and 14 percent tax on that is 25.2. With the
// fitting the net is 230, of which the extra tax takes 1 percent, 2.3. So the order is worth 230 +
// 25.2 - 2.3 = 252.9. The cost is 2 × 60 = 120, and the commission 2 percent of 180, which is 3.6.
test('the server works out an order itself, and a cash order is paid as long as it is one', async () => {
  const here = await shop()
  const { owner, line, sell } = here
  // The sales of 1 here and the total_amount of 1 below are wrong on purpose. The answer must show
  // the worked out amounts instead.
  const terms = { discount_type: 'percentage', tax_type: 'percentage', extra_tax: 'supplies', sales: 1 }
  const items = [
    line({ discount_value: 10, tax_value: 14, total_amount: 1 }),
    { name: 'Fitting', quantity: 1, currency_price: 50 },
  ]
  const order = (await sell({ ...terms, items })).body.data
  expect(order).toMatchObject({ code: 'SO-00001', discount_total: 20, tax_total: 25.2, extra_tax_amount: 2.3 })
  expect(order).toMatchObject({ sales: 252.9, collection: 252.9, total_cost: 120 })
  expect(order.items).toMatchObject([{ total_amount: 180, commission: 3.6 }, { item_id: null }])

  // This id belongs to a line of another order. Sending it must not move or change that line, so
  // the changed order has to answer with a line of its own.
  const foreign = (await sell()).body.data.items[0].id
  const path = `${orders}/${order.id}`
  const changed = (await owner.put(path, { items: [line({ id: foreign, quantity: 1 })] })).body.data
  // One chair for 100, less 1 percent extra tax. The collection follows from 252.9 down to 99, as
  // the order is still a cash order.
  expect(changed).toMatchObject({ sales: 99, collection: 99 })
  expect(changed.items[0].id).not.toBe(foreign)
  // Switching to installments takes the automatic payment away, and switching back brings it again
  // with the new amount.
  expect((await owner.put(path, { payment_type: 'installment' })).body.data.scheduled_payments).toEqual([])
  expect((await owner.put(path, { payment_type: 'cash', cash_payment_confirmation: past })).body.data.collection).toBe(
    99,
  )
  // A confirmed payment blocks deleting. Once the confirmation is taken back, the same request
  // goes through.
  expect((await owner.delete(path)).status).toBe(409)
  await owner.put(path, { cash_payment_confirmation: null })
  expect((await owner.delete(path)).status).toBe(200)
  // Only the other order is left in the books, with its 200 on both sides. Anything that remained
  // of the deleted one would show up here.
  expect(Object.values(await trialBalance(here)).sort()).toEqual([-200, 200])
})

// On the day of the sale the payment follows the order both ways: 200, then 300, then 100. Thirty
// days later the 100 count as received, so raising the order to 300 leaves 200 due.
test('what is added to a cash order on a later day is due, and cash that is chosen then was received then', async () => {
  const { owner, line, sell, ...here } = await shop()
  const [cash, owing] = [(await sell()).body.data, (await sell({ payment_type: 'installment' })).body.data]
  const abroad = (await sell({ currency: 'USD', currency_rate: 50, items: [line({ currency_price: 2 })] })).body.data
  const put = async (id: number, values: object) => (await owner.put(`${orders}/${id}`, values)).body.data
  const raise = () => put(cash.id, { items: [line({ quantity: 3 })] })
  expect((await raise()).collection).toBe(300)
  await put(cash.id, { items: [line({ quantity: 1 })] })
  // Orders, payments and revenues move back together, so that none of them still looks like
  // today's.
  await asOwner(here, async ({ db }) => {
    for (const table of [salesOrders, scheduledPayments, revenues])
      await db.update(table).set({ created_at: sql`created_at - interval '30 days'` })
  })
  expect(await raise()).toMatchObject({ sales: 300, collection: 100 })
  // Once the rest is paid, too, only that can be taken back, and the first 100 stay.
  const rest = { payable_type: modelClass.salesOrder, payable_id: cash.id, status: 'completed', amount: 200 }
  // Planned for later, it can be deleted whatever the clock says.
  const { id } = await owner.create(installments, { ...rest, pay_at: future })
  const cheaper = { items: [line({ quantity: 1 })] }
  // By now 300 have come in, and the cheaper order would be worth only 100. It is refused until
  // the payment of 200 is deleted.
  expect((await owner.put(`${orders}/${cash.id}`, cheaper)).body.errors).toHaveProperty('total')
  expect((await owner.delete(`${installments}/${id}`)).status).toBe(200)
  expect(await put(cash.id, cheaper)).toMatchObject({ sales: 100, collection: 100 })
  // Whoever corrects the currency still has all of it.
  const pounds = { currency: 'EGP', currency_rate: 1, items: [line()] }
  // Before, it was 2 × 2 dollars at a rate of 50, which is 200 pounds. Now it is 2 × 100 pounds,
  // so the same money still pays for all of it.
  expect(await put(abroad.id, pounds)).toMatchObject({ sales: 200, collection: 200 })
  // The order is 30 days old, yet its cash must be dated within the last day, which is when cash
  // was chosen.
  const [{ completed_at }] = (await put(owing.id, { payment_type: 'cash' })).scheduled_payments
  expect(Date.parse(completed_at)).toBeGreaterThan(Date.now() - 86_400_000)
})

// While a part of the plan is still pending, cash is refused on every way tried here: at the
// order, with a new invoice, when a draft is issued and at an issued invoice.
test('a plan stays when somebody chooses cash by mistake', async () => {
  const { owner, planned } = await shop()
  const { order, plan } = await planned([
    { amount: 100, pay_at: past },
    { amount: 100, pay_at: future },
  ])
  const inCash = await owner.put(`${orders}/${order.id}`, { payment_type: 'cash' })
  expect(inCash.body.errors).toHaveProperty('payment_type')
  const invoice = { sales_order_id: order.id, invoiceable_id: order.customer_id, is_draft: false, items: order.items }
  const path = 'modules/invoices/invoices'
  expect((await owner.post(path, { ...invoice, payment_type: 'cash' })).body.errors).toHaveProperty('payment_type')
  // A draft may say cash, because the conflict is only told when it is issued.
  const draft = await owner.create(path, { ...invoice, payment_type: 'cash', is_draft: true })
  expect((await owner.post(`${path}/${draft.id}`, { is_draft: false })).body.errors).toHaveProperty('payment_type')
  const { id } = await owner.create(path, invoice)
  expect((await owner.post(`${path}/${id}`, { payment_type: 'cash' })).body.errors).toHaveProperty('payment_type')
  // With both parts of 100 completed nothing is pending any more, so the same change is accepted
  // and the invoice is paid.
  for (const part of plan) await owner.put(`${installments}/${part.id}`, { status: 'completed' })
  expect((await owner.post(`${path}/${id}`, { payment_type: 'cash' })).body.data.status).toBe('paid')
})

// The order is worth 200. In the first case the plan covers it without the check, so the payment
// of 50 disappears with its revenue. In the second the plan holds only 100 + 50, so the 50 must
// stay as a part that is due again, or the plan would fall short.
test.each([
  ['beside a plan for all of it', [100, 100], []],
  ['before the rest was planned', [], [100, 50]],
])('a check that an older version took %s bounces', async (_, before, after) => {
  const { owner, planned, ...here } = await shop()
  const waiting = (amounts: number[]) => amounts.map(amount => ({ amount, pay_at: future }))
  const paid = { amount: 50, status: 'completed', method: 'check' }
  const { payable } = await planned(waiting(before))
  const { revenue_id } = await owner.create(installments, { ...payable, ...paid })
  await owner.post(`${installments}/bulk`, { ...payable, payments: waiting(after) })
  const left = await asOwner(here, async context => {
    // It came at noon, so that its day is the same for everybody.
    const completed_at = sql`case status when 'completed' then pay_at end`
    // Puts the rows into the state that markPlanned has to deal with: completed payments are
    // marked as unplanned, and pending ones get no completed_at, since the case has no else.
    await context.db.update(scheduledPayments).set({ is_unplanned: sql`status = 'completed'`, completed_at })
    await markPlanned(context)
    // Must come after markPlanned, because what is left after the bounce depends on what it has
    // marked.
    await cancelRevenue(context, revenue_id)
    return installmentsOf(context, { type: payable.payable_type, id: payable.payable_id })
  })
  expect(left.map(({ amount }) => amount)).toEqual(before.length ? before : [50, ...after])
})

// Neither a mere note nor a higher quantity may create the payment anew. The second change raises
// the order from 200 to 300, and the collection still has to be 0.
test('a payment that was deleted, since the customer never came, does not come back with the next change', async () => {
  const { owner, line, sell } = await shop()
  const order = (await sell()).body.data
  expect(order.collection).toBe(200)
  await owner.delete(`${installments}/${order.scheduled_payments[0].id}`)
  const change = async (values: object) => (await owner.put(`${orders}/${order.id}`, values)).body.data.collection
  expect(await change({ notes: 'He has not paid' })).toBe(0)
  expect(await change({ items: [line({ quantity: 3 })] })).toBe(0)
})

test('a cash order says where its money goes, and an invoiced one keeps what the invoice has taken from it', async () => {
  const { owner, customer, sell, line, member } = await shop()
  const box = async (asker = owner) => (await asker.get('modules/common/sales/cash-box?currency=EGP')).body.data
  expect(await box()).toEqual({ received: true, treasury: 'Main Treasury (EGP)' })
  const order = (await sell()).body.data
  const { treasury_id } = order.scheduled_payments[0]
  // Now only the owner is a member of the treasury. The seller still learns that cash counts as
  // received, but gets null in place of the name.
  await owner.put(`modules/common/resources/treasuries/${treasury_id}`, { name: 'Safe', members_ids: [owner.id] })
  expect([await box(), await box(await member({ keys: selling }))]).toEqual([
    { received: true, treasury: 'Safe' },
    { received: true, treasury: null },
  ])

  // An order's cash belongs to its branch, wherever somebody works who takes it.
  const unpaid = (await sell({ payment_type: 'installment' })).body.data
  const cairo = await owner.create('modules/common/resources/branches', { name: 'Cairo' })
  // The request comes from the Cairo branch, while the order was made in another. The treasury
  // that takes the cash must have the branch of the order.
  const there = { 'client-branch-id': String(cairo.id) }
  const { body } = await owner.put(`${orders}/${unpaid.id}`, { payment_type: 'cash' }, there)
  const taken = `modules/common/resources/treasuries/${body.data.scheduled_payments[0].treasury_id}`
  expect((await owner.get(taken)).body.data.branch_id).toBe(unpaid.branch_id)

  const { id, items } = order
  // From here on an issued invoice covers the order. Whatever would change its amounts is refused
  // at the field concerned, while a note with unchanged lines still passes.
  await owner.create('modules/invoices/invoices', {
    sales_order_id: id,
    invoiceable_id: customer.id,
    is_draft: false,
    items: [line({ item_id: items[0].itemizable_id })],
  })
  const change = (values: object) => owner.put(`${orders}/${id}`, values)
  expect((await change({ items: [...items, line()] })).body.errors).toHaveProperty('items')
  expect((await change({ extra_tax: 'supplies' })).body.errors).toHaveProperty('extra_tax')
  expect((await change({ items, notes: 'By truck' })).status).toBe(200)
})

test('what is wrong with an order is told at its field', async () => {
  const { sell, line } = await shop()
  // Each case breaks one rule. The index in a field name counts from 0, so items.1 is the second
  // line. The flat discount of 201 is just above the line's 200.
  const cases: [object, string][] = [
    [{ currency: 'USD', currency_rate: 0 }, 'currency_rate'],
    [{ currency: 'USD' }, 'currency_rate'],
    [{ items: [line(), line({ quantity: 0 })] }, 'items.1.quantity'],
    [{ items: [line({ currency_price: -1 })] }, 'items.0.currency_price'],
    [{ discount_type: 'flat_rate', items: [line({ discount_value: 201 })] }, 'items.0.discount_value'],
    [{ items: [line({ itemizable_id: 999_999 })] }, 'items.0.itemizable'],
  ]
  for (const [values, field] of cases) expect(Object.keys((await sell(values)).body.errors)).toContain(field)
})

test('an order sells records of other apps as long as there are any, and keeps its lines when they are gone', async () => {
  defineLinkable(papers, {
    record: () => record(papers),
    describe: ({ client, total }) => ({ name: client, price: total }),
    // Two pieces are allowed, three are not. The map holds a reason for each refused id, and an
    // empty map means that everything can be sold.
    refuse: async (_, wanted) => new Map(wanted.flatMap(({ id, quantity }) => (quantity > 2 ? [[id, 'taken']] : []))),
  })
  const { owner, seller, sell, line } = await shop()
  const ticket = { client: 'Cairo to Luxor', total: 100, issued_on: '2026-01-01', member_id: owner.id }
  const { id: itemizable_id, model_name: itemizable_type } = (await owner.post(`modules/invoices/papers`, ticket)).body
    .data
  const trip = (values = {}) => line({ itemizable_type, itemizable_id, ...values })

  const order = (await sell({ items: [trip(), line()] })).body.data
  expect(order.items).toMatchObject([{ name: 'Cairo to Luxor', item_id: null, itemizable: ticket }, { name: 'Chair' }])
  const refusals = async (items: object[]) => Object.keys((await sell({ items })).body.errors)
  // Neither line is too much alone, with 1 and 2 pieces. Together they want 3 of the same record,
  // so the quantities must be added up per record, and both lines are told.
  expect(await refusals([trip({ quantity: 1 }), trip()])).toEqual(['items.0.quantity', 'items.1.quantity'])
  expect(await refusals([trip({ itemizable_id: 999_999 })])).toContain('items.0.itemizable')
  await owner.post('modules/settings', { group: 'shared', key: 'item_final_price_limit', value: 90 })
  const strict = await seller('common_strict_item_pricing')
  // The price floor holds for records of other apps as well: the ticket's price is 100 and the
  // limit 90, so 89 is too low for a seller with strict pricing.
  expect((await sell({ items: [trip({ quantity: 1, currency_price: 89 })] }, strict)).status).toBe(422)

  // The order keeps the name and the id that it stored, and only the linked record becomes null. A
  // new sale has nowhere to take the name from, so it fails at both fields.
  await owner.delete(`modules/invoices/papers/${itemizable_id}`)
  const kept = (await owner.put(`${orders}/${order.id}`, { items: order.items })).body.data
  expect(kept.items[0]).toMatchObject({ name: 'Cairo to Luxor', itemizable_id, itemizable: null })
  expect(await refusals([trip()])).toEqual(['items.0.itemizable', 'items.0.name'])
})

test('rights that the form only hides are kept: creating, costs, the price floor, confirming and approving', async () => {
  const { owner, member, seller, sell, line, item, ...here } = await shop()
  expect((await sell({}, await member({ keys: ['common_sales_orders_view'] }))).status).toBe(403)
  // This key restricts instead of granting something: karim, who has it, is held to the price
  // floor, and sara, who lacks it, is not.
  const [karim, sara] = [await seller('common_strict_item_pricing'), await seller()]
  // The customer belongs to sara, so karim cannot sell to him even though he may create orders.
  const hers = { company_name: 'Palm', country_code: 'EG', referral: 'Google', member_id: sara.id }
  const [{ id: customer_id }] = await asOwner(here, ({ db }) => db.insert(customers).values(hers).returning())
  expect((await sell({ customer_id }, karim)).body.errors).toHaveProperty('customer_id')
  expect((await sell({ customer_id }, sara)).status).toBe(200)
  await owner.post('modules/settings', { group: 'shared', key: 'item_final_price_limit', value: 90 })
  expect((await sell({ items: [line({ quantity: 1, currency_price: 89 })] }, karim)).status).toBe(422)
  expect((await sell({ items: [line({ quantity: 1, currency_price: 89 })] }, sara)).status).toBe(200)
  const sold = (await sell({ items: [line({ quantity: 1, currency_price: 95 })] }, karim)).body.data
  const catalog = `modules/common/resources/items/${item.id}`
  // Raising the price after the sale puts the 95 below the floor for new sales. The line that was
  // already sold at 95 must still be accepted as it stands, but not at 94.
  await owner.put(catalog, { price: 120 })
  const correct = async (entries: object, values = {}) =>
    (
      await karim.put(`${orders}/${sold.id}`, {
        notes: 'Call first',
        items: [{ ...sold.items[0], ...entries }],
        ...values,
      })
    ).status
  expect(await correct({})).toBe(200)
  for (const entries of [{ quantity: 0.9 }, { currency_price: 94 }]) expect(await correct(entries)).toBe(422)
  // One more at the former price is a new sale. The same line without its id is not.
  const same = { ...sold.items[0], id: undefined }
  // Only one of the two equal lines can stand for the one that was sold. The other counts as new
  // at 95 and is refused.
  expect(await correct({}, { items: [same, same] })).toBe(422)
  expect(await correct(same)).toBe(200)
  // A discount of 1 lowers the price as surely as typing 94 does, so the floor must look at what
  // remains after it.
  expect(await correct({ discount_value: 1 }, { discount_type: 'flat_rate' })).toBe(422)
  await owner.put(catalog, { price: 100 })
  expect((await sell({ cash_payment_confirmation: past }, karim)).status).toBe(403)

  // The cost of 1 that karim sends is ignored, since he has no right to costs. The owner reads 2 ×
  // 60 = 120.
  const order = (await sell({ items: [line({ currency_cost: 1 })] }, karim)).body.data
  const path = `${orders}/${order.id}`
  expect((await owner.get(path)).body.data.total_cost).toBe(120)
  // The cost must be absent from all three answers that karim can get: on creating, for one order
  // and in the list.
  for (const told of [order, (await karim.get(path)).body.data, (await karim.get(orders)).body.data[0]])
    expect(told).not.toHaveProperty('total_cost')
  expect((await sara.get(path)).status).toBe(404)
  expect((await sara.get(`${installments}?payable_type=${modelClass.salesOrder}&payable_id=${order.id}`)).status).toBe(
    404,
  )
  // Being named as an approver lets sara see the order, so her attempts now end with 403 and no
  // longer with 404. Approving is open to her but not to the owner, who is not on the list.
  await karim.put(path, { approvers: [{ id: sara.id }] })
  expect([(await sara.put(path, { notes: 'Mine' })).status, (await sara.delete(path)).status]).toEqual([403, 403])
  expect((await owner.put(`${path}/approve`)).status).toBe(403)
  expect((await sara.put(`${path}/approve`)).body.data.approved_at).toBeTruthy()
  expect((await sara.get(`${orders}?approve_status=approved`)).body.data).toMatchObject([{ id: order.id }])
  // Sending the same lines again with a new note keeps the approval. The different price in the
  // last step of this test clears it.
  expect((await karim.put(path, { notes: 'Urgent', items: order.items })).body.data.approved_at).toBeTruthy()
  const [chain] = (await karim.get('modules/common/core/transaction-chains')).body.data
  expect(chain.links).toMatchObject([{ reference_id: order.id, reference: { approved_at: expect.any(String) } }])
  const chainPath = `modules/common/core/transaction-chains/${chain.id}`
  expect((await karim.get(chainPath)).body.data).toEqual(chain)
  expect((await sara.get(chainPath)).status).toBe(404)
  expect((await karim.put(path, { items: [line({ currency_price: 1000 })] })).body.data.approved_at).toBeNull()
})

// The cases run one after the other on the same payment, so each meets what the accepted ones
// before it left. Sending it back unchanged must pass, or a form that submits all fields could
// never be saved.
test('an installment that is paid and past is locked, but for confirming, discounting and lowering', async () => {
  const { owner, seller, planned } = await shop()
  const karim = await seller()
  const paid = { status: 'completed', amount: 80 }
  const { plan, payable } = await planned(
    [
      { ...paid, pay_at: past },
      { ...paid, pay_at: '2020-02-10' },
    ],
    karim,
  )
  const [first, last] = plan.map(({ id }: { id: number }) => `${installments}/${id}`)
  const cases: [object, number][] = [
    [plan[0], 200],
    [{ status: 'pending' }, 409],
    [{ pay_at: future }, 409],
    [{ notes: 'Later' }, 409],
    [{ amount: 81 }, 422],
    [{ confirmed_at: past }, 403],
    [{ amount: 70, discount: 5 }, 200],
  ]
  for (const [values, status] of cases)
    expect([values, (await karim.put(first, values)).status]).toEqual([values, status])
  expect((await owner.put(first, { confirmed_at: past })).body.data).toMatchObject({ amount: 70, confirmed_at: past })
  // Lowering the amount from 70 to 69 keeps the confirmation. With the discount of 5, the money
  // goes from 65 to 64, which is less than was confirmed.
  expect((await owner.put(first, { amount: 69 })).body.data.confirmed_at).toBeTruthy()
  expect((await karim.put(first, { discount: 60 })).status).toBe(403)
  // More money than was confirmed must be confirmed again.
  expect((await karim.put(first, { discount: 0 })).body.data.confirmed_at).toBeNull()
  // Parts of 69 and 80 are already there, so another 80 would make 229 for an order of 200.
  expect((await karim.post(installments, { ...payable, ...paid })).status).toBe(422)
  // The last part can go, but only by the owner. The first is refused even to him.
  expect([(await karim.delete(last)).status, (await owner.delete(first)).status]).toEqual([403, 403])
  expect((await owner.delete(last)).status).toBe(200)
})

test('money that was taken stays, whichever way somebody tries to take it back', async () => {
  const { owner, seller, sell, planned, line, ...here } = await shop()
  const [karim, mona] = [await seller('common_sales_orders_delete'), await seller('common_sop_confirmation')]
  await lead({ ...here, owner }, mona, karim)
  // Makes the money look as if it had come yesterday, since corrections are free only on the day
  // it was received.
  const aDayLater = () =>
    inRequest(here, ({ db }) => db.update(revenues).set({ created_at: sql`${revenues.created_at} - interval '1 day'` }))

  const { plan, order: ordered } = await planned([{ status: 'completed', amount: 150 }], karim)
  const order = (await sell({}, karim)).body.data
  const [installment, path] = [`${installments}/${plan[0].id}`, `${orders}/${order.id}`]
  const cheaper = (price: number) => ({ items: [line({ id: order.items[0].id, currency_price: price })] })
  // He corrects himself on the same day.
  expect((await karim.put(path, cheaper(90))).status).toBe(200)
  expect((await karim.put(installment, { amount: 140 })).status).toBe(200)

  await aDayLater()
  // Each way would leave next to nothing of the money: a discount of 139 leaves 1 of 140, a price
  // of 10 makes the order worth 20, and 99 percent off leaves 2 of 200. All must end with 403,
  // whichever document they go through.
  const ways = [
    () => karim.put(installment, { amount: 1 }),
    () => karim.put(installment, { discount: 139 }),
    () => karim.put(path, cheaper(10)),
    () =>
      karim.put(path, { discount_type: 'percentage', items: [line({ id: order.items[0].id, discount_value: 99 })] }),
    () => karim.put(`${path}/payment_type`, { value: 'installment' }),
    () => karim.put(path, { currency: 'USD', currency_rate: 0.01 }),
    () => karim.delete(path),
  ]
  for (const [index, way] of ways.entries()) expect([index, (await way()).status]).toEqual([index, 403])
  // A refused request must not have changed anything on the way. The amounts are still 2 × 90 =
  // 180 and 140.
  expect((await owner.get(orders)).body.data).toMatchObject([
    { id: order.id, collection: 180 },
    { id: ordered.id, collection: 140 },
  ])
  const seen = async (by: typeof karim) =>
    (await by.get(`${installments}?payable_type=${modelClass.salesOrder}&payable_id=${order.id}`)).body.data[0].is_kept
  // The flag depends on who asks: karim is told that the money is fixed, mona may still change it.
  expect([await seen(karim), await seen(mona)]).toEqual([true, false])
  // A higher price takes nothing back.
  expect((await karim.put(path, cheaper(95))).status).toBe(200)
  expect((await mona.put(path, cheaper(50))).status).toBe(200)
})

test('what is owed since an earlier day is not forgiven without any money, but for those who confirm payments', async () => {
  const { owner, seller, sell, ...here } = await shop()
  const [karim, mona] = [await seller(), await seller('common_sop_confirmation')]
  await lead({ ...here, owner }, mona, karim)
  const owed = async () => (await sell({ payment_type: 'installment' }, karim)).body.data.id as number
  // Three orders of 200 each. The next step moves all but the last to the day before, so only
  // fresh is still from today.
  const [old, other, fresh] = [await owed(), await owed(), await owed()]
  await inRequest(here, ({ db }) =>
    db
      .update(salesOrders)
      .set({ created_at: sql`${salesOrders.created_at} - interval '1 day'` })
      .where(ne(salesOrders.id, fresh)),
  )
  const pay = (by: typeof karim, payable_id: number | number[], body: object, path = '') =>
    by.post(installments + path, { payable_type: modelClass.salesOrder, payable_id, status: 'completed', ...body })
  // Planning a discount of the full amount is allowed, because a pending part settles nothing yet.
  // Completing that part is what gets refused below.
  const plan = (await pay(karim, old, { status: 'pending', amount: 50, discount: 50 })).body.data
  // In the first, third and fourth a discount as high as the amount means that no money comes, and
  // in the second the method alone means it. The third names an order from today as well, but the
  // older one among them is enough to refuse it.
  const refused = [
    await pay(karim, old, { amount: 200, discount: 200 }),
    await pay(karim, old, { amount: 20, method: 'deduction_taxes' }),
    await pay(karim, [fresh, old], { amount: 250, discount: 250 }, '/multi'),
    await karim.put(`${installments}/${plan.id}`, { status: 'completed' }),
  ]
  expect(refused.map(({ status }) => status)).toEqual([403, 403, 403, 403])

  // Nor by a revenue, whose method may also be changed later.
  const cashier = await here.member({ apps: ['crm', 'general-finances'], keys: ['gf_modify_revenues'] })
  const receive = (payable_id: number, method: string) =>
    cashier.post('modules/general-finances/revenues', {
      payable_type: modelClass.salesOrder,
      payable_id,
      amount: 10,
      method,
    })
  const { id: received } = (await receive(old, 'cash')).body.data
  const asDiscount = { method: 'earned_discount' }
  // The requests run in this order, so the revenue still exists when its method is changed and is
  // deleted last. The earned discount of 10 on fresh passes, as that order is from today, and
  // leaves 190 due there.
  expect([
    (await receive(old, asDiscount.method)).status,
    (await cashier.put(`modules/general-finances/revenues/${received}`, asDiscount)).status,
    (await receive(fresh, asDiscount.method)).status,
    (await cashier.delete(`modules/general-finances/revenues/${received}`)).status,
  ]).toEqual([403, 403, 200, 200])

  // Beside money a discount is everybody's. Each document gets its part of it.
  const money = (await pay(karim, [other, fresh], { amount: 300, discount: 150 }, '/multi')).body.data
  // The older order takes 200 of the 300 and the other one gets 100. The discount of 150 is split
  // in the same proportion, as 100 and 50.
  expect(money).toMatchObject([
    { amount: 200, discount: 100 },
    { amount: 100, discount: 50 },
  ])
  // After the earned discount of 10 and the part of 100, exactly 90 are due here. They may be
  // forgiven in full, since the order is from today.
  expect((await pay(karim, fresh, { amount: 90, discount: 90 })).status).toBe(200)
  const taken = (await pay(karim, old, { amount: 20 })).body.data
  // Taking money first and then discounting all of it comes to the same as forgiving, so the later
  // change is refused too.
  expect((await karim.put(`${installments}/${taken.id}`, { discount: 20 })).status).toBe(403)
  expect((await pay(mona, old, { amount: 180, discount: 180 })).status).toBe(200)
})

test('a seller earns by the commission of the day on which he sold, and by the rate of that day', async () => {
  const { owner, seller, sell, item, line, ...here } = await shop()
  const karim = await seller()
  const path = `modules/common/resources/items/${item.id}`
  // A seller cannot raise the commission, but may send the present rate along when he changes
  // something else.
  expect((await karim.put(path, { commission_rate: 100 })).body.errors).toHaveProperty('commission_rate')
  expect((await karim.put(path, { commission_rate: 2, name: 'Oak chair' })).status).toBe(200)
  const order = (await sell({}, karim)).body.data
  await owner.put(path, { commission_rate: 100 })
  const commissionAfter = async (change: object) => {
    expect((await karim.put(`${orders}/${order.id}`, change)).status).toBe(200)
    // The first row is the right one only because no other order exists yet at this point.
    const [{ commission }] = await asOwner(here, ({ db }) => db.select().from(salesOrderItems))
    return commission
  }
  // 2 percent of 200 is 4. With the commission rate that the owner has set since, it would be 200.
  expect(await commissionAfter({ notes: 'Urgent', items: order.items })).toBe(4)

  const typed = async (currency_rate: number, by = karim) =>
    (await sell({ currency: 'USD', currency_rate, items: [line()] }, by)).status
  // No rate is stored for the dollar yet, so there is nothing to compare the typed one with.
  expect(await typed(5000)).toBe(200)
  const rates = 'modules/common/resources/currency-exchange-rates'
  await owner.create(rates, { from_currency: 'USD', to_currency: 'EGP', rate: 50, starts_at: past })
  // Against the stored 50, a rate of 54 is close enough, while 56 is too far off. Whoever may
  // modify exchange rates is not held to this and can type 60.
  expect([await typed(5000), await typed(56), await typed(0.5), await typed(54)]).toEqual([422, 422, 422, 200])
  expect(await typed(60, await seller('common_modify_currency_exchange_rates'))).toBe(200)
})

test('who still sees an installment as it was before it was collected takes nothing back', async () => {
  const { owner, planned } = await shop()
  const { plan } = await planned([{ amount: 80, pay_at: future }])
  const [{ id, version }] = plan
  expect((await owner.put(`${installments}/${id}`, { version, status: 'completed' })).status).toBe(200)
  // The first sends the whole payment as it was before collection, with the old version and
  // status. Both requests must be refused as stale, or they would undo the collection.
  const late = [
    await owner.put(`${installments}/${id}`, { ...plan[0], notes: 'Later' }),
    await owner.delete(`${installments}/${id}?version=${version}`),
  ]
  expect(late).toMatchObject(late.map(() => ({ status: 409, body: { stale: true } })))
  // Without a version nothing is compared, so this change passes. It touches only the notes and
  // leaves the status alone.
  expect((await owner.put(`${installments}/${id}`, { notes: 'Later' })).body.data.status).toBe('completed')
})

test('one sum pays several orders, the oldest first and each once', async () => {
  const { owner, planned } = await shop()
  const [one, two] = [await planned([{ amount: 200, pay_at: future }]), await planned([{ amount: 200, pay_at: past }])]
  // A thousand ids for two orders, with the newer one first. Neither the repetition nor this order
  // may matter: of the 250, the older order gets 200 and the newer 50, although the plan of the
  // newer is overdue.
  const payable_id = Array.from({ length: 500 }, () => [two.order.id, one.order.id]).flat()
  await owner.post(`${installments}/multi`, { ...one.payable, payable_id, amount: 250 })
  expect((await owner.get(orders)).body.data).toMatchObject([{ collection: 50 }, { collection: 200 }])
  // Every plain object inherits a property called constructor, so a careless lookup by type would
  // find something. It has to count as an unknown type.
  const nothing = { payable_type: 'constructor', payable_id: 1, amount: 1 }
  for (const path of ['', '/multi']) expect((await owner.post(installments + path, nothing)).status).toBe(404)
})

// The cost is kept in base currency: 120 stays 120 at a rate of 50 and also of 40. Only when the
// owner types a cost of 2 dollars is it worked out anew, as 2 × 2 × 40 = 160.
test('an order that gets another currency has cost as much as before', async () => {
  const { owner, seller, sell } = await shop()
  const karim = await seller()
  const { id, items } = (await sell({}, karim)).body.data
  const costAfter = async (change: object, by = karim) => {
    expect((await by.put(`${orders}/${id}`, change)).status).toBe(200)
    return (await owner.get(`${orders}/${id}`)).body.data.total_cost
  }
  expect(await costAfter({ currency: 'USD', currency_rate: 50, items })).toBe(120)
  expect(await costAfter({ currency_rate: 40 })).toBe(120)
  expect(await costAfter({ items: [{ ...items[0], currency_cost: 2 }] }, owner)).toBe(160)
})

test("extra costs add to their own order's cost", async () => {
  const { owner, sell } = await shop()
  const [order, other] = [(await sell()).body.data, (await sell()).body.data]
  const cost = (await owner.post('modules/common/resources/sales-costs', { id: 'x', name: 'Van', default_cost: 9 }))
    .body.data
  // The amount entered here counts, not the default of 9: 120 + 30 = 150.
  const row = (await owner.post(`${orders}/${order.id}/extra-costs`, { cost_id: cost.id, cost_amount: 30 })).body.data
  const costNow = async () => (await owner.get(`${orders}/${order.id}`)).body.data.total_cost
  expect(await costNow()).toBe(150)
  // The row exists but belongs to the first order, so the path through the other one must not
  // reach it.
  expect((await owner.delete(`${orders}/${other.id}/extra-costs/${row.id}`)).status).toBe(404)
  await owner.delete(`${orders}/${order.id}/extra-costs/${row.id}`)
  expect(await costNow()).toBe(120)
})

test('a subscription makes one pending copy for each later period, also of those that were missed', async () => {
  const here = await shop()
  const { owner, sell } = here
  const order = (await sell()).body.data
  const period = { order_id: order.id, starts_at: '2025-01-31', ends_at: '2025-04-30', invoice_period: 'monthly' }
  const subscription = (await owner.post(subscriptions, period)).body.data
  expect((await owner.post(subscriptions, period)).status).toBe(422)
  const successor = await here.member({ apps: ['crm'] })
  await owner.put(`modules/common/resources/customers/${order.customer_id}`, { member_id: successor.id })
  const renewed = async () => {
    // The time zone is fixed, so that the days of the copies do not depend on the company's own.
    await asOwner(here, context => renewSubscriptions({ ...context, timeZone: 'UTC' }))
    return (await owner.get(`${orders}?subscription_id=${subscription.id}`)).body.data
  }
  // The list starts with the newest. The first order was made just now, and the copies carry the
  // dates of their periods, so March comes before February.
  const [first, march, february, ...others] = await renewed()
  // February has no 31st, so its copy falls on the 28th. March is back on the 31st, so each date
  // must be counted from the start and not from the copy before.
  expect([february.created_at, march.created_at]).toEqual(['2025-02-28T10:00:00.000Z', '2025-03-31T10:00:00.000Z'])
  expect(march).toMatchObject({ sales: 200, collection: 0, scheduled_payments: [{ status: 'pending', amount: 200 }] })
  expect([first.id, ...others]).toEqual([order.id])
  // The copies belong to whoever has the customer now, while the first order stays with the one
  // who sold it.
  expect([first, february, march].map(({ member_id }) => member_id)).toEqual([owner.id, successor.id, successor.id])
  await owner.delete(`${orders}/${march.id}`)
  // The deleted March copy must not be made again by the next run, so the first order and February
  // are left.
  expect(await renewed()).toHaveLength(2)

  // Nobody has paid it yet, so no invoice says that he has. Older renewals still have the terms of the first order.
  expect(february.payment_type).toBe('installment')
  // Gives the renewals the payment type that older ones have, to show that the pending payment
  // decides and not this field.
  await asOwner(here, ({ db }) => db.update(salesOrders).set({ payment_type: 'cash' }))
  const terms = {
    invoiceable_id: order.customer_id,
    is_draft: false,
    items: [{ name: 'Rent', quantity: 1, currency_price: 200 }],
  }
  const bill = (payment_type: string) =>
    owner.post('modules/invoices/invoices', { ...terms, sales_order_id: february.id, payment_type })
  expect((await bill('cash')).body.errors).toHaveProperty('payment_type')
  expect((await bill('installment')).body.data).toMatchObject({ status: 'unpaid' })
})

test('a subscription that is corrected or entered anew bills no month twice, but goes on when a customer comes back', async () => {
  const here = await shop()
  const { owner, sell } = here
  const { id: order_id } = (await sell()).body.data
  const period = { order_id, starts_at: '2025-01-10', ends_at: '2025-04-30', invoice_period: 'monthly' }
  const enter = async (dates = {}) => (await owner.post(subscriptions, { ...period, ...dates })).body.data.id
  // Runs the renewal first and then counts all orders but the original one.
  const copies = async () => {
    await asOwner(here, context => renewSubscriptions({ ...context, timeZone: 'UTC' }))
    return (await owner.get(orders)).body.total - 1
  }
  const first = await enter()
  // The order itself stands for January, and February, March and April follow.
  expect(await copies()).toBe(3)
  // The start moves by two days, so the dates of the periods differ from those of the copies. The
  // months are still the same and must be recognized as billed.
  await owner.put(`${subscriptions}/${first}`, { starts_at: '2025-01-12' })
  expect(await copies()).toBe(3)
  await owner.delete(`${subscriptions}/${first}`)
  const second = await enter()
  expect(await copies()).toBe(3)
  await owner.delete(`${subscriptions}/${second}`)
  // After a break, July is the first period, and August and September add two copies to the three
  // from before.
  await enter({ starts_at: '2025-07-10', ends_at: '2025-09-30' })
  expect(await copies()).toBe(5)
})

test('an offer gives the highest condition that is reached, over the whole period with what was bought before', async () => {
  const { owner, item, customer, sell } = await shop()
  const slices = [
    { target_value: 5, discount_value: 10 },
    { target_value: 3, discount_value: 4 },
  ]
  const offer = (
    await owner.post(offers, { name: 'Sale', starts_at: past, ends_at: future, groups: [{ name: 'G', slices }] })
  ).body.data
  // The chair is sent twice on purpose. The repetition must neither fail nor disturb the offers
  // below.
  await owner.post(`${offers}/groups/${offer.groups[0].id}/items`, { item_ids: [item.id, item.id] })
  await sell()
  const offered = async (quantity: number) =>
    (await owner.get(`${offers}/item-offers/${item.id}?quantity=${quantity}&customer_id=${customer.id}`)).body.data[0]
      ?.discount_value
  // The two chairs sold just before do not count here, as the offer looks at one order at a time:
  // 2 reach no condition, 3 give 4, and 5 give 10.
  expect([await offered(2), await offered(3), await offered(5)]).toEqual([undefined, 4, 10])
  await owner.put(`${offers}/${offer.id}`, { ...offer, type: 'full_period' })
  // Now the earlier two are added: 1 + 2 reaches the condition of 3, and 3 + 2 that of 5.
  expect([await offered(1), await offered(3)]).toEqual([4, 10])
  await owner.put(`${offers}/${offer.id}`, { ends_at: '2021-01-01' })
  // Even 9 pieces give nothing once the offer has ended.
  expect(await offered(9)).toBeUndefined()
})
