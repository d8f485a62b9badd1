/*
 * Checks contracts through their endpoints: who may see, change and approve one, which fields and
 * items its type allows, and how field values are searched and exported. Each test builds its own
 * office first, with a customer of karim's, and works through the helpers it returns. Steps within
 * a test build on one another, so their order matters.
 */
import { expect, test } from 'vitest'
import { salesTeam } from '../../testing/crm'
import { download } from '../../testing/spreadsheets'

const path = 'modules/crm/contracts'

/**
 * Adds to the sales team a customer of karim's and shortcuts bound to it. The contracts are made
 * by karim and the fields by the owner, which matters wherever a test expects a refusal.
 */
const office = async () => {
  const team = await salesTeam()
  const { owner, karim } = team
  const customer_id = await team.customer('Delta', karim, { notes: 'Pays late' })
  const add = (values = {}) => karim.post(path, { type: 'general', customer_id, ...values })
  // Returns the key under which contracts store the field's value, such as field_7 for the field
  // with id 7.
  const define = async (en: string, more = {}) =>
    `field_${(await owner.post(`${path}/fields`, { name: { en, ar: en }, ...more })).body.data.id}`
  const ids = async (query = '', by = owner) => (await by.get(`${path}?${query}`)).body.data.map(({ id }: any) => id)
  return { ...team, customer_id, add, define, ids }
}

test('a contract is seen by the team of its member and by its approver, who can only approve it', async () => {
  const { here, owner, mona, karim, sara, add, ids, customer, customer_id } = await office()
  // The approver holds the right to delete contracts, so the refusal to delete below comes from
  // being only an approver and not from a missing right.
  const approver = await here.member({ apps: ['crm'], keys: ['crm_delete_contracts'] })
  const { id } = (await add({ approvers_ids: [approver.id] })).body.data
  const address = `${path}/${id}`

  expect([await ids('', mona), await ids('', approver), await ids('', sara)]).toEqual([[id], [id], []])
  // Narrowing to her own records leaves mona nothing, since she sees this contract only through
  // karim.
  expect(await ids('records_access_type=my_records', mona)).toEqual([])
  expect((await karim.get(address)).body.data.customer).toMatchObject({ notes: 'Pays late', member: { id: karim.id } })
  // The approver gets the customer with the contract, but without the notes that karim can read.
  expect((await approver.get(address)).body.data.customer.notes).toBeUndefined()
  expect((await add({ customer_id: await customer('Of Sara', sara) })).body.errors).toHaveProperty('customer_id')

  expect((await approver.put(address, { approvers_ids: [] })).status).toBe(403)
  expect((await approver.delete(address)).status).toBe(403)
  expect((await karim.delete(address)).status).toBe(403)
  expect((await karim.put(`${address}/approve`)).status).toBe(403)
  // The two refusals differ: karim sees the contract but may not approve it and gets 403, while
  // for sara it does not exist yet and she gets 404.
  expect((await sara.put(`${address}/approve`)).status).toBe(404)
  // The body carries a different id on purpose; the contract to approve must be taken from the
  // path.
  expect((await approver.put(`${address}/approve`, { id: `${id}/approve` })).body.data).toMatchObject({
    id,
    is_of_others: true,
    approved_at: expect.any(String),
    approvers: [{ id: approver.id, approved: true }],
  })

  const approvedAfter = async (values: object) => (await karim.put(address, values)).body.data.approved_at
  // Sending back the values that the contract already has must leave the approval in place. A new
  // type, in the next step, must withdraw it.
  expect(await approvedAfter({ type: 'general', custom: {}, items_ids: [], approvers_ids: [approver.id] })).toBeTruthy()
  expect(await approvedAfter({ type: 'marketing' })).toBeNull()

  // Whoever takes over the customer reads it, too.
  await owner.put(`modules/common/resources/customers/${customer_id}`, { member_id: sara.id })
  // Taking over the customer lets sara read the contract but not change it.
  expect((await sara.get(address)).body.data).toMatchObject({ id, is_of_others: true })
  expect((await sara.put(address, { type: 'general' })).status).toBe(403)
  expect((await owner.delete(address)).status).toBe(200)
})

test('a contract has the fields and the items of its type', async () => {
  const { owner, karim, add, define } = await office()
  const term = await define('Term', { is_required: true })
  const bank = await define('Bank', { is_required: true, contract_type: 'financing' })
  const item = (await owner.post('modules/common/resources/items', { name: 'Desk', code: 'D', price: 5 })).body.data

  // Only the missing Term is reported. Bank is required too, but just for financing contracts, and
  // this one is general.
  expect(Object.keys((await add()).body.errors)).toEqual([term])
  // Of the three values sent, only Term is kept: Bank belongs to another type, and no field has
  // the key other.
  const made = (await add({ custom: { [term]: '12', [bank]: 'X', other: 1 }, items_ids: [item.id] })).body.data
  expect([made.custom, made.items[0].name]).toEqual([{ [term]: '12' }, 'Desk'])

  const change = (values: object) => karim.put(`${path}/${made.id}`, values)
  await owner.put(`modules/common/resources/items/${item.id}`, { price: 6 })
  // The item now costs 6, yet the contract must stay at the agreed 5, both when the items are not
  // mentioned and when the same item is sent again.
  for (const values of [{ template_id: null }, { items_ids: [item.id] }])
    expect((await change(values)).body.data.items).toMatchObject([{ price: 5 }])
  expect(Object.keys((await change({ type: 'financing' })).body.errors)).toEqual([bank])
  // Term is not sent again and must survive the change of type, whereas the items go, as a
  // financing contract has none.
  expect((await change({ type: 'financing', custom: { [bank]: 'X' } })).body.data).toMatchObject({
    custom: { [term]: '12', [bank]: 'X' },
    items: [],
  })
  expect((await karim.delete(`${path}/fields/${term.slice('field_'.length)}`)).status).toBe(403)
})

test('contracts are found and exported by the values of their fields', async () => {
  const { owner, add, define, ids } = await office()
  const selectable = [
    { key: 'One year', value: '1' },
    { key: 'Ten years', value: '10' },
  ]
  const term = await define('Term', { type: 'select', options: { selectable }, is_searchable: true })
  const start = await define('Start', { type: 'date', is_searchable: true })
  const site = await define('Site', { is_searchable: true })
  // Each date is half past midnight at +02:00, which is still the day before in UTC, so a search
  // by day has to cope with the offset.
  const make = async (...[years, day, place]: string[]) =>
    (await add({ custom: { [term]: years, [start]: `${day}T00:30:00.000+02:00`, [site]: place } })).body.data.id
  const [first, second] = [await make('1', '2025-03-01', 'New Cairo'), await make('10', '2025-04-01', '50% Giza')]

  // Term 1 must not match 10, and %25 arrives as a plain percent sign that finds only '50% Giza'.
  // The range includes its last day, 2025-04-01. A key that belongs to no field filters nothing,
  // so both contracts come back, the later one first.
  for (const [query, found] of [
    [`custom[${term}]=1`, [first]],
    [`custom[${site}]=cairo`, [first]],
    [`custom[${site}]=%25`, [second]],
    [`custom[${start}][]=2025-03-02&custom[${start}][]=2025-04-01`, [second]],
    [`custom[x') or true --]=1`, [second, first]],
    ['type=financing', []],
  ] as const)
    expect(await ids(query), query).toEqual(found)

  // The sheet must show the name of the choice, 'Ten years', although the contract stores and the
  // filter uses 10.
  const columns = ['client', 'type', `custom.${term}`].map(key => `columns[]=${key}`).join('&')
  const rows = await download(owner, `${path}/export?filters[custom][${term}]=10&from=0&to=2&${columns}`)
  expect(rows).toEqual([
    ['Customer', 'Type', 'Term'],
    ['Delta', 'General', 'Ten years'],
  ])
})
