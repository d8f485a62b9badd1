import { modelClass } from '@contract/models'
import { eq, sql, type SQL } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { reportScope, type ReportScope } from '../../core/report-scope'
import { company } from '../../testing/suite'
import { tags } from '../common/tables'
import { customers, customerTags } from '../customers/tables'
import { revenues, scheduledPayments } from '../payments/tables'
import { commissions, paymentLines, payments, saleLines, sales } from './facts'
import { salesOrders } from './tables'

const here = await company()
const { owner } = here
const post = async (path: string, body: object, caller = owner) =>
  (await caller.post(`modules/common/${path}`, body)).body.data
const karim = await here.member({ keys: ['common_sales_orders_view', 'common_sales_orders_create'] })
const [lotus, cedar] = await asOwner(here, async ({ db }) => {
  const made = await db
    .insert(customers)
    .values([
      { company_name: 'Lotus', country_code: 'EG', referral: 'Google', marketing_provider: 'Bright' },
      { company_name: 'Cedar', country_code: 'JO', referral: 'Email' },
    ])
    .returning()
  const [tag] = await db.insert(tags).values({ name: 'VIP' }).returning()
  await db.insert(customerTags).values({ customer_id: made[1].id, tag_id: tag.id })
  return made
})
const chair = await post('resources/items', { name: 'Chair, tall', price: 100, cost: 60 })
const chairs = (quantity: number, currency_price: number) => ({
  itemizable_type: modelClass.item,
  itemizable_id: chair.id,
  quantity,
  currency_price,
  tax_value: 10,
})

// 440 with tax. A quarter is a free line. 100 is paid, including a discount of 10; 140 is past due; 200 is due later.
// It costs 180 plus 20 extra.
const inParts = await post('resources/sales-orders', {
  customer_id: lotus.id,
  tax_type: 'percentage',
  payment_type: 'installment',
  source: 'Phone',
  items: [chairs(3, 100), { name: 'Fitting', quantity: 1, currency_price: 110 }],
})
const van = await post('resources/sales-costs', { name: 'Van', default_cost: 20 })
await post(`resources/sales-orders/${inParts.id}/extra-costs`, { cost_id: van.id, cost_amount: 20 })
await post('sales/scheduled-payments/bulk', {
  payable_type: modelClass.salesOrder,
  payable_id: inParts.id,
  payments: [
    { amount: 100, discount: 10, status: 'completed', pay_at: '2020-01-01' },
    { amount: 140, pay_at: '2020-02-01' },
    { amount: 200, pay_at: '2090-01-01' },
  ],
})
// Karim sells for 4 dollars in cash; a dollar is worth 50. The goods cost 60.
await post('resources/currency-exchange-rates', {
  from_currency: 'USD',
  to_currency: 'EGP',
  rate: 50,
  starts_at: '2020-01-01',
})
await post('resources/sales-orders', { customer_id: cedar.id, currency: 'USD', items: [chairs(1, 4)] }, karim)

const sums = (query: object, of: (scope: ReportScope) => SQL & Record<string, any>, names: string[], at?: Date) =>
  asOwner(here, async context => {
    const scope = reportScope({ ...context, query, backdated: at }, [])
    const fact = of(scope)
    const added = names.map(name => sql`coalesce(sum(${fact[name]}), 0)`)
    return (await scope.row(sql<{ sums: number[] }>`select array[${sql.join(added, sql`, `)}] as sums from ${fact}`))
      .sums
  })

/** What sellers have earned, less what returns have taken back of it. The rows that tell it sell the same as all others. */
const earned = async (query: object) => {
  const [commission, ...sold] = await sums(query, commissions, ['commission', 'sales', 'quantity'])
  expect(sold).toEqual(await sums(query, saleLines, ['sales', 'quantity']))
  return commission
}

const [first, second, nothing] = [
  [440, 200, 210, 340, 140, 90],
  [200, 60, 140, 0, 0, 200],
  [0, 0, 0, 0, 0, 0],
]

test.each<[object, number[]]>([
  [{}, [640, 260, 350, 340, 140, 290]],
  [{ member_ids: [karim.id] }, second],
  [{ client_name: 'lot' }, first],
  [{ country_id: ['JO', 'none'] }, second],
  [{ marketing_providers: 'none' }, second],
  [{ tag_ids: ['VIP'] }, second],
  [{ source: 'Phone', installment_status: 'open' }, first],
  [{ sales_payment_type: 'cash', installment_status: 'closed' }, second],
  [{ year: 2019 }, nothing],
  [{ item: chair.name, customer_id: lotus.id }, [330, 195, 105, 255, 105, 67.5]],
  [{ item_id: 'none' }, [110, 5, 105, 85, 35, 22.5]],
])('orders, lines and payments agree under %j', async (query, expected) => {
  const measures = ['sales', 'cost', 'profit', 'due', 'overdue', 'collection']
  for (const fact of [sales, saleLines]) expect(await sums(query, fact, measures)).toEqual(expected)
  for (const fact of [payments, paymentLines])
    expect(await sums(query, fact, ['collection'])).toEqual(expected.slice(-1))
})

test('a payment lies on the day of its completion, a pending one on the day when it is due', async () => {
  expect(await sums({ year: 2020 }, payments, ['amount', 'collection'])).toEqual([140, 0])
  expect(await sums({ year: 2020 }, scope => payments(scope, { bySaleDate: true }), ['amount'])).toEqual([0])
  expect(await sums({ year: 2020 }, scope => sales(scope, { anyPeriod: true }), ['overdue'])).toEqual([140])
})

test('an order without a plan is overdue once its day has ended', async () => {
  const terms = { customer_id: lotus.id, payment_type: 'installment', source: 'Today' }
  await post('resources/sales-orders', { ...terms, items: [chairs(1, 100)] })
  const overdue = (at?: Date) => sums({ source: 'Today' }, sales, ['overdue'], at)
  expect([await overdue(), await overdue(new Date(Date.now() + 86_400_000))]).toEqual([[0], [100]])
})

test('what has come back leaves its item, and owes and earns nothing', async () => {
  const cupboard = await post('resources/items', { name: 'Cupboard', price: 200, cost: 150, commission_rate: 2 })
  const cupboards = (quantity: number) => ({
    ...chairs(quantity, 200),
    itemizable_id: cupboard.id,
    item_id: cupboard.id,
  })
  const sold = [{ ...chairs(2, 100), item_id: chair.id }, cupboards(1)]
  const terms = { customer_id: lotus.id, tax_type: 'percentage', payment_type: 'installment', source: 'Returned' }
  const order = await post('resources/sales-orders', { ...terms, items: sold })
  await post('sales/scheduled-payments/bulk', {
    payable_type: modelClass.salesOrder,
    payable_id: order.id,
    payments: ['2090-01-01', '2090-02-01'].map(pay_at => ({ amount: 220, pay_at })),
  })
  const invoice = async (values: object) => {
    const { body } = await owner.post('modules/invoices/invoices', {
      customer_id: lotus.id,
      is_draft: false,
      ...values,
    })
    return body.data
  }
  const { id: reference_id } = await invoice({ sales_order_id: order.id, payment_type: 'installment', items: sold })
  const measures = ['sales', 'returned', 'returned_tax', 'cost', 'profit', 'due']
  const read = async (query: object = {}) => {
    const asked = { source: 'Returned', ...query }
    const [found, byLine] = [sales, saleLines].map(fact => sums(asked, fact, measures))
    expect(await byLine).toEqual(await found)
    return [...(await found), await earned(asked)]
  }
  const installments = async () =>
    (await owner.get('modules/crm/reports/collection-details')).body.data
      .filter((row: any) => row.sales_order_id === order.id)
      .map((row: any) => row.paid_amount)
  expect(await read()).toEqual([440, 0, 0, 270, 130, 440, 4])

  await invoice({ type: 'bounce_invoice', reference_id, items: [cupboards(1)] })
  expect(await read()).toEqual([440, 220, 20, 120, 80, 220, 0])
  expect(await installments()).toEqual([220])
  expect(await read({ item_id: cupboard.id })).toEqual([220, 220, 20, 0, 0, 0, 0])
  expect(await read({ item_id: chair.id })).toEqual([220, 0, 0, 120, 80, 220, 0])

  await invoice({ type: 'bounce_invoice', reference_id, items: sold.slice(0, 1) })
  expect(await read()).toEqual([440, 440, 40, 0, 0, 0, 0])
  expect(await installments()).toEqual([])
})

test('an invoiced order is worth what its invoice says, and only money that stays is collected', async () => {
  const lamp = await post('resources/items', { name: 'Lamp', price: 500, cost: 300, commission_rate: 2 })
  const lamps = (quantity: number) => ({ ...chairs(quantity, 500), itemizable_id: lamp.id, item_id: lamp.id })
  const terms = { customer_id: lotus.id, payment_type: 'installment', source: 'Lamps' }
  const pay = (payment: object, type: string, payable_id: number) =>
    post('sales/scheduled-payments', { payable_type: type, payable_id, status: 'completed', ...payment })
  const bill = async (values: object) => {
    const { body } = await owner.post('modules/invoices/invoices', { ...terms, is_draft: false, ...values })
    expect(body).toMatchObject({ status: 'success' })
    return body.data
  }
  const order = await post('resources/sales-orders', {
    ...terms,
    items: [lamps(3), { name: 'Bulb', quantity: 1, currency_price: 70 }],
  })
  await pay({ amount: 500 }, modelClass.salesOrder, order.id)
  const paid = ['payment_discount', 'collection']
  const read = async (query: object = {}) => {
    const asked = { source: 'Lamps', ...query }
    const [found, byLine] = [sales, saleLines].map(fact => sums(asked, fact, ['sales', 'due', 'profit', ...paid]))
    expect(await byLine).toEqual(await found)
    for (const fact of [payments, paymentLines])
      for (const completed of [false, true])
        expect(await sums(asked, scope => fact(scope, { completed }), paid)).toEqual((await found).slice(-2))
    return (await found).toSpliced(3, 0, await earned(asked))
  }
  expect(await read()).toEqual([1570, 1070, 670, 30, 0, 500])

  // Two lamps with 14 % of tax, less 5 % that the customer withholds, and a shade that nobody had ordered.
  const items = [
    { ...lamps(2), tax_value: 14 },
    { name: 'Shade', quantity: 1, currency_price: 100 },
  ]
  const invoice = await bill({ sales_order_id: order.id, tax_type: 'percentage', extra_tax: 'freelancing', items })
  expect(invoice.balance.due).toBe(685)
  expect(await read()).toEqual([1185, 685, 500, 20, 0, 500])
  expect((await read({ item_id: lamp.id }))[2]).toBe(400)

  await pay({ amount: 600, discount: 60 }, invoice.model_name, invoice.id)
  await pay({ amount: 85, method: 'earned_discount' }, invoice.model_name, invoice.id)
  expect(await read()).toEqual([1185, 0, 500, 20, 145, 1040])

  await bill({ ...invoice, type: 'bounce_invoice', reference_id: invoice.id, items })
  expect(await read()).toEqual([1185, 0, 0, 0, 0, 0])
})

test('a month that is over keeps its collection and commission: a return takes them back on its own day', async () => {
  const sofa = await post('resources/items', { name: 'Sofa', price: 500, cost: 300, commission_rate: 2 })
  const sofas = (quantity: number) => ({
    ...chairs(quantity, 500),
    itemizable_id: sofa.id,
    item_id: sofa.id,
    tax_value: 0,
  })
  const terms = { customer_id: lotus.id, payment_type: 'installment', source: 'Sofas' }
  const bill = async (values: object) =>
    (await owner.post('modules/invoices/invoices', { ...terms, is_draft: false, ...values })).body.data
  const order = await post('resources/sales-orders', { ...terms, items: [sofas(4)] })
  const sale = await bill({ sales_order_id: order.id, invoice_date: '2024-11-05', items: [sofas(4)] })
  const settled = { payable_type: sale.model_name, payable_id: sale.id, status: 'completed' }
  const { revenue_id } = await post('sales/scheduled-payments', { ...settled, amount: 1600, discount: 100 })
  const november = new Date('2024-11-05T12:00:00Z')
  await asOwner(here, async ({ db }) => {
    await db.update(salesOrders).set({ created_at: november }).where(eq(salesOrders.id, order.id))
    await db.update(revenues).set({ paid_at: november }).where(eq(revenues.id, revenue_id))
    await db.update(scheduledPayments).set({ completed_at: november }).where(eq(scheduledPayments.order_id, order.id))
  })
  const giveBack = (quantity: number, invoice_date: string) =>
    bill({ type: 'bounce_invoice', reference_id: sale.id, invoice_date, items: [sofas(quantity)] })
  const byMonth = () =>
    Promise.all(
      ['2024-11-05', '2024-12-05', '2025-01-05'].map(async month => {
        const asked = { source: 'Sofas', month }
        const paid = [payments, paymentLines].map(fact =>
          sums(asked, scope => fact(scope, { completed: true }), ['paid', 'payment_discount', 'collection']),
        )
        expect(await paid[1]).toEqual(await paid[0])
        return [...(await paid[0]), await earned(asked)]
      }),
    )
  const sold = [1600, 100, 1500, 40]

  // Of 2,000 he had paid 1,600, so the first sofa takes only 100 of that back.
  await giveBack(1, '2024-12-03')
  const first = [0, -6.25, -93.75, -10]
  expect(await byMonth()).toEqual([sold, first, [0, 0, 0, 0]])
  const last = await giveBack(3, '2025-01-04')
  expect(await byMonth()).toEqual([sold, first, [0, -93.75, -1406.25, -30]])
  await owner.delete(`modules/invoices/invoices/${last.id}`)
  expect(await byMonth()).toEqual([sold, first, [0, 0, 0, 0]])
})
