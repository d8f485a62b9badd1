/*
 * Sets up three subscriptions through the API and checks two reports on them: the list with its
 * filters, read as the owner, and the counts by category, read as mona. Items must exist before
 * the orders that sell them, and an order before its subscription, because each step passes on ids
 * from the one before. The expected ids and totals follow from who sold what and when each
 * subscription ends, so a change to one subscription touches several expectations.
 */
import { modelClass } from '@contract/models'
import { expect, test } from 'vitest'
import type { Caller } from '../../../testing/company'
import { salesTeam } from '../../../testing/sales-team'

const [resources, reports] = ['modules/common/resources', 'modules/crm/reports']

test('subscriptions are listed and counted once in each category of their items', async () => {
  const selling = ['common_sales_orders_create' as const]
  const { owner, mona, karim, sara, lotus, palm } = await salesTeam({ karim: selling, sara: selling })
  const made = async (path: string, values: object, by: Caller = owner) => (await by.post(path, values)).body.data
  const seats = await made(`${resources}/item-categories`, { name: { en: 'Seats', ar: 'مقاعد' } })
  // Without a category the key stays undefined and is left out of the request, which is how the
  // lamp comes to belong to none.
  const item = (name: string, category_id?: number) => made(`${resources}/items`, { name, price: 10, category_id })
  const [chair, stool, lamp] = [await item('Chair', seats.id), await item('Stool', seats.id), await item('Lamp')]
  const subscribe = async (by: Caller, customer_id: number, goods: { id: number }[], ends_at: string) => {
    const items = goods.map(({ id }) => ({
      itemizable_type: modelClass.item,
      itemizable_id: id,
      quantity: 1,
      currency_price: 10,
    }))
    const order = await made(`${resources}/sales-orders`, { customer_id, items, payment_type: 'installment' }, by)
    // All the terms use `full`, so the filter for monthly invoices below must find nothing.
    const term = { order_id: order.id, starts_at: '2024-01-01', ends_at, invoice_period: 'full' }
    return (await made('modules/common/sales/subscriptions', term)).id
  }
  // Two of these three items are in Seats, yet the subscription must add 1 to that category, not
  // 2.
  const running = await subscribe(karim, lotus.id, [chair, stool, lamp], '2090-01-01')
  const ended = await subscribe(karim, lotus.id, [chair], '2024-06-30')
  const others = await subscribe(sara, palm.id, [lamp], '2024-12-31')

  const listed = async (query: string, by = owner) =>
    (await by.get(`${reports}/sales-subscription-stats?${query}`)).body.data
  expect(await listed('status=active')).toMatchObject([
    {
      id: running,
      member: { id: karim.id },
      customer: { company_name: 'Lotus' },
      sales_orders_count: 1,
      items: [{ category: { locale_name: 'Seats' } }, { category: { locale_name: 'Seats' } }, { category: null }],
    },
  ])
  // The ids are compared in order, the latest end first: 2090 comes before 2024-12-31, and that
  // before 2024-06-30. The date range looks at the end and not at the whole term, since all three
  // subscriptions run through June 2024 but one ends in it.
  const found = {
    'status=expired': [others, ended],
    'date_range[]=2024-06-01&date_range[]=2024-06-30': [ended],
    [`item_category_id=${seats.id}`]: [running, ended],
    [`item_id=${lamp.id}`]: [running, others],
    'invoice_period=monthly': [],
  }
  // The query doubles as the message of the assertion, so a failure tells which filter broke.
  for (const [query, ids] of Object.entries(found))
    expect(
      (await listed(query)).map(({ id }: any) => id),
      query,
    ).toEqual(ids)

  const { categories, members } = (await mona.get(`${reports}/sales-subscription-members-stats`)).body
  expect(members).toMatchObject({ total: 1, data: [{ id: karim.id }] })
  const active = { status: 'active', total: 1 }
  // Sara's expired lamp subscription does not appear for mona. So the group without a category has
  // no `expired` key at all, rather than a total of 0.
  expect(categories).toEqual([
    {
      id: seats.id,
      locale_name: 'Seats',
      sales_subscriptions_count: { active: { total: 1 }, expired: { total: 1 } },
      members: { [karim.id]: [active, { status: 'expired', total: 1 }] },
    },
    {
      id: null,
      locale_name: null,
      sales_subscriptions_count: { active: { total: 1 } },
      members: { [karim.id]: [active] },
    },
  ])
})
