/*
 * Runs the planner through its endpoints: monthly quantities and rates of a catalog item, then
 * meetings with their participants. Each test builds a company of its own with members who hold
 * different keys, so a status tells which right or rule decided. Apart from the pair sent at once,
 * requests build on rows stored by earlier ones, so their order matters.
 */
import { expect, test } from 'vitest'
import { company } from '../../testing/suite'

const plan = 'modules/opsi/items'
const meetings = 'modules/common/meetings'

test('two people fill in one month of an item, and its inventory follows them into the next year', async () => {
  const { owner, member } = await company()
  const planner = await member({ apps: ['opsi'], keys: ['opsi_create_items', 'opsi_view_items', 'opsi_update_items'] })
  const other = await member({ apps: ['opsi'], keys: ['opsi_view_items_all', 'opsi_update_items_all'] })
  const reader = await member({ apps: ['opsi'], keys: ['opsi_view_items_all', 'opsi_update_items'] })
  const item = (await owner.post('modules/common/resources/items', { name: 'Desk', price: 2.5, cost: 1.2 })).body.data
  const { id } = (await planner.post(plan, { item_id: item.id, start_year: 2025, opening_planned_amount: 10 })).body
    .data

  const january = { year: 2025, month: 1 }
  // Both requests write the same month at once, each with another field, and neither may wipe out
  // the other's. Opening 10 plus 5 purchases minus 8 sales leaves 7. January 2026 has no amounts
  // of its own and shows the same 7.
  const saved = await Promise.all([
    planner.put(`${plan}/${id}/amounts`, { ...january, purchases_planned_amount: 5 }),
    other.put(`${plan}/${id}/amounts`, { ...january, sales_planned_amount: '8' }),
  ])
  expect(saved.map(({ status }) => status)).toEqual([200, 200])
  const shown = (await planner.get(`${plan}?year=2026&search=des`)).body.data[0]
  expect(shown).toMatchObject({ price: 2.5, purchase_cost: 1.2, landed_cost: 1.2, item: { name: 'Desk' } })
  expect(['2025-1', '2026-1'].map(month => shown.amounts[month].inventory_planned_amount)).toEqual([7, 7])

  const rates = { year: 2025, month: 3, price: 12.5, landed_cost: 1.2, purchase_cost: 1.2 }
  await planner.put(`${plan}/${id}/rates`, { ...rates, key: 'price' })
  // `key` names the one rate that is saved. The price of 2.5 sent along here is ignored, so the
  // 12.5 of the request before stays.
  await other.put(`${plan}/${id}/rates`, { ...rates, key: 'landed_cost', landed_cost: 2, price: 2.5 })
  expect((await planner.get(`${plan}/${id}`)).body.data.rates).toEqual({
    '2025-3': { price: 12.5, landed_cost: 2, purchase_cost: 1.2 },
  })

  // In order: a key that covers only own plans, a month above 12, a negative price, a year of five
  // digits, and a second plan for the item, refused although its start year differs.
  const refused = [
    await reader.put(`${plan}/${id}/amounts`, { ...january, sales_actual_amount: 1 }),
    await planner.put(`${plan}/${id}/amounts`, { year: 2025, month: 13 }),
    await planner.put(`${plan}/${id}/rates`, { ...january, key: 'price', price: -1 }),
    await planner.post(plan, { item_id: item.id, start_year: 20255 }),
    await planner.post(plan, { item_id: item.id, start_year: 2026 }),
  ]
  expect(refused.map(({ status }) => status)).toEqual([403, 422, 422, 422, 422])
})

test('who takes part in a meeting stands there once, and a mark outlives an older screen', async () => {
  const { owner, member } = await company()
  const secretary = await member({ apps: ['opsi'], keys: ['common_meetings_create'] })
  const guest = await member({ apps: ['opsi'] })
  const starts_at = '2026-03-01T10:00:00.000Z'
  const { id, details } = (await secretary.post(meetings, { title: 'Review', starts_at, results: 'Fine' })).body.data
  expect(details).toEqual({ description: null, results: 'Fine' })
  expect((await guest.post(meetings, { title: 'Party', starts_at })).status).toBe(403)

  const at = `${meetings}/${id}/participants`
  const first = (await secretary.post(at, { member_id: guest.id })).body.data
  expect((await guest.post(at, { member_id: guest.id })).body.data.id).toBe(first.id)
  await guest.post(at, { ...first, attended_at: starts_at })
  // `first` was answered before the guest marked his attendance, so this request starts from older
  // data. It adds `left_at` and must not clear `attended_at`.
  await secretary.post(at, { ...first, left_at: starts_at })
  expect((await owner.get(at)).body.data).toMatchObject([
    { member: { id: guest.id }, attended_at: starts_at, left_at: starts_at },
  ])
  // Participants are removed by member id, not by the id of their row.
  expect([(await guest.delete(`${at}/${guest.id}`)).status, (await owner.get(at)).body.total]).toEqual([200, 0])
})
