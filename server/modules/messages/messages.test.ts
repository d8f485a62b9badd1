/*
 * Checks bulk mail, bulk SMS and the export through their endpoints, as members who see different
 * customers: who is counted, who is reached, what is refused and what the log holds afterwards.
 * Tests that look at delivery register a provider first and get back a function that yields what
 * was sent. Without one, a mail is refused with 409, while an SMS is logged as failed.
 */
import { sql } from 'drizzle-orm'
import { readSheet } from 'read-excel-file/node'
import { expect, test } from 'vitest'
import { salesTeam, takePhone } from '../../testing/crm'
import { provider } from '../../testing/outbox'
import { inRequest } from '../../testing/request'

const customers = 'modules/common/resources/customers'
const [mail, sms, log] = [
  `${customers}/bulk-mail`,
  'modules/common/sms/customers/bulk-sms',
  'modules/common/sms/messages',
]
/**
 * One body serves both routes: mail reads `message`, SMS reads `content`. The tags and the line
 * break in `message` show what becomes of them in HTML.
 */
const text = { subject: 'News', message: '<b>Hi</b>\nBye', content: 'Hi' }

const withCustomers = async () => {
  const team = await salesTeam()
  const { customer, karim, sara } = team
  // Counts up over all contacts, so phone numbers follow from the order of creation: Delta Foods
  // has +201160000001 and +201160000002, Delta Steel starts at +201160000003. The test of the log
  // relies on this.
  let number = 201_160_000_000
  const reached = (...emails: (string | null)[]) => ({
    contacts: emails.map(email => ({ name: 'Delta Contact', email, contact_phone: `+${++number}` })),
  })
  // Created one after another, so a customer's place in `ids` is fixed. Adding one in the middle
  // would shift the places and phone numbers the tests use.
  const ids = [
    await customer('Delta Foods', karim, reached('foods@delta.example', 'second@delta.example')),
    await customer('Delta Steel', karim, reached(null, 'steel@delta.example')),
    await customer('Delta Silent', karim, reached(null)),
    await customer('Nile Paper', karim, reached('paper@nile.example')),
    await customer('Delta Other', sara, reached('other@delta.example')),
  ]
  return { ...team, ids }
}

test("a mail by filter reaches the counted customers among the sender's own, and its text is no markup", async () => {
  const { here, mona } = await withCustomers()
  const filters = { records_access_type: 'team_records', search: 'Delta' }
  // No provider is registered yet, so even a complete mail is refused.
  expect((await mona.post(`${mail}/filter`, { ...text, ...filters })).status).toBe(409)

  const sent = provider(here, 'mail')
  // Two of five: Delta Silent has no address, Nile Paper does not match the search, and Delta
  // Other is sara's.
  expect((await mona.get(`${mail}/filter?searchBy=company_name&${new URLSearchParams(filters)}`)).body).toBe(2)
  // The nulls and the empty state stand for filters left blank. They must narrow nothing, or the
  // two receivers below would be missing.
  await mona.post(`${mail}/filter`, { ...text, ...filters, contact_email: null, phone_number: null, state: '' })
  const mails = await sent()
  // A customer gets one mail, at the first contact that has an address: foods@ and not second@,
  // and steel@ although the contact before it has none.
  expect(mails.map(({ to }) => to)).toEqual(['foods@delta.example', 'steel@delta.example'])
  expect(mails[0].body).toBe('<div dir="auto">&#60;b&#62;Hi&#60;/b&#62;</div><div dir="auto">Bye</div>')
})

test('who may pick any customer for his invoices still writes by filter to his own alone', async () => {
  const { here } = await withCustomers()
  const clerk = await here.member({ apps: ['invoices'] })
  expect((await clerk.get(customers)).body.total).toBe(5)
  for (const path of [mail, sms]) {
    // All five are in the clerk's list, but none is his own, so the filter counts zero.
    expect((await clerk.get(`${path}/filter`)).body).toBe(0)
    expect((await clerk.post(`${path}/filter`, { ...text, records_access_type: false })).status).toBe(422)
  }
})

test("chosen customers get a mail once, those without an address are told of, and others' are refused", async () => {
  const { here, karim, ids } = await withCustomers()
  const [foods, , silent, , other] = ids
  const sent = provider(here, 'mail')
  // Each case has one fault: a customer of sara's, a customer without an address so that nobody is
  // left to write to, and a blank subject.
  for (const wrong of [
    { customer_ids: [foods, other] },
    { customer_ids: [silent] },
    { customer_ids: [foods], subject: ' ' },
  ])
    expect((await karim.post(mail, { ...text, ...wrong })).status).toBe(422)
  // Foods is named twice and counts once. Silent cannot be reached, which makes 1 written to and 1
  // left out.
  const { body } = await karim.post(mail, { ...text, customer_ids: [foods, silent, foods] })
  expect(body.title).toMatch(/Customers: 1\. .*address: 1/)
  expect(await sent()).toMatchObject([{ to: 'foods@delta.example', subject: 'News' }])
})

test('a customer without a phone number is none of those who get an SMS', async () => {
  const { here, karim, ids } = await withCustomers()
  await takePhone(here, ids[0])
  // Without Delta Foods, three of karim's four customers remain. Choosing Foods alone leaves
  // nobody, hence the 422 below.
  expect((await karim.get(`${sms}/filter`)).body).toBe(3)
  expect((await karim.post(sms, { ...text, customer_ids: [ids[0]] })).status).toBe(422)
})

test('500 customers can be written to by filter or SMS, 501 cannot', async () => {
  const { here, owner } = await salesTeam()
  // Makes 501 customers in one statement, each with a contact whose phone number and address come
  // from the customer's id, so no two are alike. Only n = 1 has the referral Google, which leaves
  // exactly 500 for the filter on Website.
  const { rows } = await inRequest(here, ({ db }): Promise<any> =>
    db.execute(sql`with made as (
      insert into customers (company_name, country_code, referral)
      select 'Buyer', 'EG', case when n = 1 then 'Google' else 'Website' end from generate_series(1, 501) n returning id
    ) insert into customer_contacts (customer_id, name, contact_phone, number, email)
    select id, 'Nadia', '{}', '+20' || id, id || '@buyers.example' from made returning customer_id`),
  )
  const customer_ids = rows.map((row: { customer_id: number }) => row.customer_id)
  const tooMany = { status: 422, body: { message: expect.stringContaining('500') } }
  // Mail by filter and both ways of sending SMS refuse 501 customers. Mail to chosen ids does not,
  // and gets as far as looking for a provider.
  expect(await owner.post(`${mail}/filter`, text)).toMatchObject(tooMany)
  expect(await owner.post(`${sms}/filter`, text)).toMatchObject(tooMany)
  expect(await owner.post(sms, { ...text, customer_ids })).toMatchObject(tooMany)
  // Everything about this message is right; only a provider is missing.
  expect((await owner.post(mail, { ...text, customer_ids })).status).toBe(409)
  await owner.post(`${sms}/filter`, { ...text, referral: 'Website' })
  // Exactly 500 also shows that the refused SMS requests above left nothing in the log.
  expect((await owner.get(log)).body.total).toBe(500)
})

test("the log tells what has become of each SMS, to those who see the sender's records", async () => {
  const { here, mona, karim, sara, ids } = await withCustomers()
  const unsent = await karim.post(sms, { ...text, customer_ids: [ids[3]] })
  expect(unsent.body).toMatchObject({ status: 'info', title: expect.stringContaining('not sent') })

  // The number given here is the one the provider turns down. It belongs to Delta Steel's first
  // contact.
  const sent = provider(here, 'sms', '+201160000003')
  await karim.post(sms, { ...text, customer_ids: ids.slice(0, 2) })
  expect(await sent()).toMatchObject([{ to: '+201160000001', body: 'Hi' }])
  // Newest first: Delta Steel was turned down, Delta Foods was reached, and Nile Paper comes last.
  expect((await mona.get(log)).body.data).toMatchObject([
    { status: 'fail', sent_at: null, delivery: { error: 'Unknown receiver' }, member: { id: karim.id } },
    { status: 'completed', sent_at: expect.any(String), customer: { company_name: 'Delta Foods' } },
    // There was no provider then, and the message does not wait for a later one.
    { status: 'fail', sent_at: null, delivery: { error: null } },
  ])
  expect((await mona.get(`${log}?customer_id=${ids[0]}`)).body.total).toBe(1)
  // All three messages are karim's, whose records sara does not see.
  expect((await sara.get(log)).body.total).toBe(0)
})

test('the export of chosen customers needs its right, and holds the chosen columns', async () => {
  const { owner, karim, ids } = await withCustomers()
  // The ids and columns are in the query although the request is a POST, as the export reads both
  // places.
  const address = `${customers}/bulk-export?customer_ids[]=${ids[0]}&customer_ids[]=${ids[3]}&columns[]=company_name`
  expect((await karim.post(address)).status).toBe(403)
  expect(await readSheet(Buffer.from(await owner.file(address, 'POST')))).toEqual([
    ['Customer Name'],
    ['Delta Foods'],
    ['Nile Paper'],
  ])
})
