/*
 * Tests call logs through their endpoints, from the first post to the customer and the call that
 * grow out of a log. Each test builds its own sales team and acts as different members, so the
 * expected statuses also show who may see whose logs. Expected lists have the newest log first.
 */
import { expect, test } from 'vitest'
import { customerBody, salesTeam, takePhone } from '../../testing/crm'

const path = 'modules/crm/call-logs'

test('a log finds its customer however the number is written, and is seen by its member and his leader', async () => {
  const { karim, mona, sara, customer } = await salesTeam()
  const id = await customer('Oasis', sara, { contacts: [{ name: 'Peter', contact_phone: '010 2000 0077' }] })
  // Four spellings of one number: with a plus, with a zero kept after the country code, with 00,
  // and in local form with dashes.
  for (const phone_number of ['+201020000077', '+2001020000077', '00201020000077', '010-2000-0077']) {
    const { body } = await karim.post(path, { phone_number, country_code: '20', duration: 0 })
    expect(body.data).toMatchObject({ phone_number, customer: { id, member_id: sara.id }, member: { id: karim.id } })
  }
  const totals = [mona, sara].map(async caller => (await caller.get(`${path}?search=01020000077`)).body.total)
  // The leader finds all four logs. Sara finds none, although the customer is hers, because Karim
  // took the calls.
  expect(await Promise.all(totals)).toEqual([4, 0])
  // The number is not the customer's and Karim may not pick him, so naming him is refused.
  expect((await karim.post(path, { phone_number: '19888', duration: 5, customer_id: id })).status).toBe(422)
})

test('the log of a stranger becomes a customer, and then one call', async () => {
  const { karim, sara } = await salesTeam(['common_create_customers'])
  const log = async () => (await karim.post(path, { phone_number: '+201227004410', duration: 40 })).body.data.id
  // Two logs of one number. Only the second is named below, so the first shows what is linked by
  // number alone.
  const [first, link_call_log_id] = [await log(), await log()]
  expect((await sara.post(path, { id: first, duration: 1 })).status).toBe(404)

  const add = (caller: typeof karim) =>
    caller.post('modules/common/resources/customers', { ...customerBody('Zenith', caller), link_call_log_id })
  // Sara cannot see Karim's log, so she cannot make a customer from it either.
  expect((await add(sara)).status).toBe(404)
  const customer = (await add(karim)).body.data
  expect(customer.link_call_log_id).toBe(link_call_log_id)

  const record = () =>
    karim.post('modules/crm/calls', { customer_id: customer.id, result: 'interested', link_call_log_id })
  const call = (await record()).body.data
  expect((await record()).status).toBe(422)
  // Both logs got the customer, but only the named one got the call.
  expect((await karim.get(path)).body.data).toMatchObject([
    { id: link_call_log_id, customer_id: customer.id, call_id: call.id },
    { id: first, customer_id: customer.id, call_id: null },
  ])
})

test('callers who hide their number are neither the customer without a phone nor one another', async () => {
  const { here, karim, customer } = await salesTeam(['common_create_customers'])
  await takePhone(here, await customer('Oasis', karim))
  const customers = 'modules/common/resources/customers'
  expect((await karim.get(`${customers}/phone_number/private`)).body.data).toBeNull()

  const log = async () => (await karim.post(path, { phone_number: 'Unknown', duration: 5 })).body.data
  const [other, taken] = [await log(), await log()]
  expect(other.customer_id).toBeNull()
  const made = await karim.post(customers, { ...customerBody('Zenith', karim), link_call_log_id: taken.id })
  // Without a number to compare, only the named log is linked.
  expect((await karim.get(path)).body.data).toMatchObject([
    { id: taken.id, customer_id: made.body.data.id },
    { id: other.id, customer_id: null },
  ])
})
