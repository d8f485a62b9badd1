/*
 * Checks the three unit reports end to end against one small company. Four units are created
 * first, then an order, a contract and two calls give them different standings and talks, and last
 * the reports are read with and without filters. The steps build on each other: calls and orders
 * need the customer and the units, and the expected rows count on the order in which records were
 * made.
 */
import { modelClass } from '@contract/models'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { company } from '../../testing/suite'
import { customers } from '../customers/tables'

const at = 'modules/real-estates'

test('the reports count units by how they stand, and what the calls of each member have talked about', async () => {
  const here = await company()
  const { owner, member } = here
  const [customer] = await asOwner(here, ({ db }) =>
    db.insert(customers).values({ company_name: 'Lotus', country_code: 'EG', referral: 'Google' }).returning(),
  )
  const post = async (path: string, body: object, by = owner) => (await by.post(path, body)).body.data
  const about = { holder_name: 'Nabil', operation_company: 'Delta', facilities: 'Pool' }
  const project = await post(`${at}/projects`, { ...about, name: 'Dreamland', code: 'DL', area_name: 'Giza' })
  await post(`${at}/projects`, { ...about, name: 'Empty' })
  // Units are flats for sale unless a test overrides that, which is why only B turns up as a
  // villa.
  const add = (code: string, more: object = {}) =>
    post(`${at}/items`, { code, project_id: project.id, purpose: 'residential', ...more })
  const [sold, booked, open] = [await add('A'), await add('B', { type: 'villa' }), await add('C', { stock: 9 })]
  // With neither a purpose nor a normal standing, D shows that all four purpose counts become 0
  // and that a delayed unit still counts as available.
  await add('D', { is_rent: true, purpose: null, availability_status: 'delayed' })

  const line = { itemizable_type: modelClass.realEstateItem, itemizable_id: sold.id, quantity: 1, currency_price: 5 }
  await post('modules/common/resources/sales-orders', { customer_id: customer.id, items: [line] })
  const contract = { type: 'real_estate_down_payment', customer_id: customer.id, real_estate_item_ids: [booked.id] }
  await post('modules/crm/contracts', contract)
  const chair = await post('modules/common/resources/items', { name: 'Chair', code: 'CH', price: 5 })
  const seller = await member({ apps: ['crm'] })
  const talk = (units: object[], more: object = {}) =>
    post(
      'modules/crm/calls',
      { customer_id: customer.id, result: 'interested', real_estate_item_ids: units, ...more },
      seller,
    )
  await talk([open.id], { sale_items: [{ item_id: chair.id, quantity: 4, price: 5 }], tags: ['Hot'] })
  await talk([open.id, sold.id], { is_visit: true })

  const read = async (report: string) => (await owner.get(`${at}/reports/${report}`)).body
  // Each expected row stands for one unit. C has a stock of 9 and still adds only 1 to its total.
  const none = { is_commercial: 0, is_administrative: 0, is_residential: 0, is_general_purpose: 0, total: 1 }
  const residential = { ...none, is_residential: 1, is_rent: false }
  expect(await read('item-statistics')).toEqual([
    { ...residential, unit_type: 'flat', availability_status: 'available' },
    { ...residential, unit_type: 'flat', availability_status: 'not_available' },
    { ...none, unit_type: 'flat', is_rent: true, availability_status: 'available' },
    { ...residential, unit_type: 'villa', availability_status: 'available' },
  ])
  const [tag] = (await owner.get('modules/common/resources/tags')).body.data
  const total = async (query: string) =>
    (await read(`item-statistics?${query}`)).reduce((sum: number, row: any) => sum + row.total, 0)
  // The first call and the tag both lead to C alone, and B is the only villa, so each total is 1.
  expect([await total('master_call_only=1'), await total(`tag_ids[]=${tag.id}`), await total('type=villa')]).toEqual([
    1, 1, 1,
  ])

  const stats = await read('item-project-stats')
  expect(stats.projects).toMatchObject({ total: 2, data: [{}, { id: project.id }] })
  expect(stats.records.map((unit: any) => unit.availability)).toEqual(['sold', 'booked', 'available', 'available'])
  expect(stats.records[0]).toMatchObject({ project_code: 'DL', area_name: 'Giza', unit_type: 'flat' })
  expect(await read('item-project-stats?availability=booked')).toMatchObject({
    projects: { total: 1 },
    records: [{ unit_type: 'villa' }],
  })

  // The first value is the member's name, so it is cut off. C was named in one call and one visit,
  // which gives 2 items, 1 call and 1 visit.
  const offered = (await read('member-call-item-stats')).data.map((row: any) => Object.values(row).slice(1))
  expect(offered).toEqual([
    ['CH', 4, 1, 0],
    ['C', 2, 1, 1],
    ['A', 1, 0, 1],
  ])
  expect((await read(`member-call-item-stats?item_id=${chair.id}`)).total).toBe(1)
})
