/*
 * Sends requests to the customer routes as an owner, as members with chosen rights and as a
 * customer in the portal, and compares status codes and bodies. Tests start from `company()`, many
 * of them through `withCustomer`, which adds one customer. Within a test the requests build on
 * each other, so their order matters. A few tests write to the database directly, for teams, for
 * emptied search texts or for hundreds of rows at once.
 */
import type { PermissionKey } from '@contract/apps'
import { eq, sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { meetNeeds, metNeeds } from '../../core/needs'
import { pauseQueues, resumeQueues } from '../../core/queue'
import type { Answer, Caller } from '../../testing/company'
import { customer } from '../../testing/crm'
import { inRequest } from '../../testing/request'
import { upload } from '../../testing/spreadsheets'
import { company } from '../../testing/suite'
import { teamMembers, teams } from '../team/tables'
import { customers } from './tables'

const at = 'modules/common/resources/customers'

const phone = (value: string, country = 'EG') => ({ value, country })
const amal = { name: 'Amal Tawfik', contact_phone: phone('0100 123 4567'), email: 'amal@example.com' }
const school = { company_name: 'Sunrise School', country_code: 'EG', referral: 'Google', contacts: [amal] }

/**
 * The customer comes as the server answered him, with the ids of his contacts. Tests that change
 * contacts send these ids back to keep the rows.
 */
const withCustomer = async () => {
  const all = await company()
  const { data: customer } = (await all.owner.post(at, school)).body
  return { ...all, customer }
}

test('a customer is kept with contacts that keep their ids, one of them primary, and numbers in international form', async () => {
  const { owner, customer } = await withCustomer()
  expect(customer).toMatchObject({
    company_name: 'Sunrise School',
    company_state: 'active',
    custom: {},
    industry: { id: 1 },
    user: null,
    primary_contact: { name: 'Amal Tawfik', contact_phone: phone('+201001234567') },
  })
  const [first] = customer.contacts
  // The first contact is primary so far, since none was marked when he was created. Marking the
  // new one and unmarking the first moves the role.
  const added = { id: 'new-1', is_primary: true, name: 'Hany', contact_phone: phone('+20 100 765 4321') }
  const change = { notes: 'VIP', tags: ['VIP'], contacts: [{ ...first, is_primary: false }, added] }
  const { data } = (await owner.put(`${at}/${customer.id}`, change)).body
  expect(data.contacts).toMatchObject([
    { id: first.id, is_primary: false },
    { name: 'Hany', is_primary: true },
  ])
  expect((await owner.get(at)).body.data).toEqual([data])

  // The contact that is left is still marked as not primary, yet becomes it, because the first one
  // steps in when none is marked. Tags are not sent and stay, whereas notes are sent as null and
  // are emptied.
  const rest = { contacts: [data.contacts[0]], notes: null }
  expect((await owner.put(`${at}/${customer.id}`, rest)).body.data).toMatchObject({
    notes: null,
    tags: [{ name: 'VIP' }],
    contacts: [{ id: first.id, is_primary: true }],
  })
  // The missing number is noted before the other fields are read, so all three errors arrive in
  // one answer. Their names get the prefix `contact_`, which sets them apart from the customer's
  // own fields.
  const wrong = await owner.put(`${at}/${customer.id}`, { contacts: [{ email: 'x' }] })
  expect(Object.keys(wrong.body.errors).sort()).toEqual(['contact_email', 'contact_name', 'contact_phone'])
  expect((await owner.put(`${at}/${customer.id}`, { contacts: [] })).status).toBe(422)

  // Without an exchange rate his balance would be shown as zero, whatever he owes.
  const inDollars = async () => (await owner.put(`${at}/${customer.id}`, { currency: 'USD' })).status
  expect(await inDollars()).toBe(422)
  // The same change of currency is refused before this rate exists and accepted after it.
  await owner.post('modules/common/resources/currency-exchange-rates', {
    from_currency: 'USD',
    to_currency: 'EGP',
    rate: 50,
    starts_at: '2026-01-01',
  })
  expect(await inDollars()).toBe(200)
})

test('records that name a customer tell nothing of what is noted about him', async () => {
  const here = await company()
  const noted = { notes: 'Pays late', rating: 2, birthday: '1990-03-05' }
  const id = await customer(here, 'Sunrise School', undefined, noted)
  expect((await here.owner.get(`${at}/${id}`)).body.data).toMatchObject(noted)
  const area = await here.owner.create('modules/common/resources/areas', { name: 'Dokki', country_code: 'EG' })
  const project = await here.owner.create('modules/crm/projects', { name: 'Hall', area_id: area.id, customer_id: id })
  expect(project.customer).toMatchObject({ id, company_name: 'Sunrise School' })
  // `custom` is added by hand because it holds the values of own fields and is not among the noted
  // ones.
  for (const name of [...Object.keys(noted), 'custom']) expect(project.customer).not.toHaveProperty(name)
})

test('a customer is found by a number however it is written, by people and by searchable fields', async () => {
  const { owner, customer } = await withCustomer()
  const field = { name: 'Grade', is_searchable: true }
  const { id } = (await owner.post(`${at}/fields`, field)).body.data
  await owner.put(`${at}/${customer.id}`, { custom: { [`field_${id}`]: 'Platinum' } })
  for (const number of ['01001234567', '+201001234567'])
    expect((await owner.get(`${at}/phone_number/${number}`)).body.data.id).toBe(customer.id)
  // This route wants the whole number. A mere beginning gives null with no error, although the
  // search below does find parts of numbers.
  expect((await owner.get(`${at}/phone_number/0100`)).body).toEqual({ data: null })

  const found = async (query: string) => (await owner.get(`${at}?search=${query}`)).body.total
  // The number is kept as +201001234567, yet its local beginning is found, with or without spaces.
  // The second argument of `expect` names the text that failed.
  for (const text of ['sunrise', 'tawfik', '010012', '0100 123 45', 'platinum']) expect(await found(text), text).toBe(1)
  // The text goes into the address as it is, so `&searchBy` starts a second parameter. The name
  // belongs to a contact, and a search in the company name alone misses it.
  expect(await found('tawfik&searchBy=company_name')).toBe(0)
  // Sending the id changes the existing field. Its values leave the search although the customer
  // himself is not saved again.
  await owner.post(`${at}/fields`, { id, is_searchable: false })
  expect(await found('platinum')).toBe(0)
})

test('Arabic is found as people type it, and the same name in other letters counts as the same', async () => {
  const { owner } = await withCustomer()
  // The number must differ from that of the customer who is already there, or this one would be
  // refused as his duplicate.
  const contacts = [{ ...amal, contact_phone: phone('01007654321') }]
  const library = { ...school, company_name: 'مكتبة الأمل', contacts }
  const { id } = (await owner.post(at, library)).body.data
  const invoice = { customer_id: id, date: '2026-03-01', items: [{ name: 'Desk', quantity: 1, price: 5 }] }
  await owner.create('modules/invoices/invoices', invoice)

  const found = async (path: string, query: object) =>
    (await owner.get(`${path}?${new URLSearchParams(query as Record<string, string>)}`)).body.total
  // In turn: other forms of two letters, one word alone, vowel signs with a stretched letter, and
  // the start of the number in Arabic digits.
  for (const search of ['مكتبه الامل', 'مكتبة', 'الأَمَـــل', '٠١٠٠٧٦٥٤'])
    expect([search, await found(at, { search })]).toEqual([search, 1])
  // Any part of the number will do, such as 7654 from its end. Text without digits finds nothing,
  // rather than dropping the filter and listing every invoice.
  for (const [phone_number, total] of Object.entries({ '٠١٠٠٧٦٥٤٣٢١': 1, '٧٦٥٤': 1, '٧٧٧٧': 0, none: 0 }))
    expect([phone_number, await found('modules/invoices/invoices', { phone_number })]).toEqual([phone_number, total])

  // The number is new, so only the name can give the duplicate away. It differs from the first in
  // two letters.
  const again = {
    ...library,
    company_name: 'مكتبه الامل',
    contacts: [{ ...amal, contact_phone: phone('01007654322') }],
  }
  expect((await owner.post(at, again)).body.data).toMatchObject({ duplicate_customer_id: id })
})

test('a filter takes a name with a comma whole', async () => {
  const { owner, customer } = await withCustomer()
  const tags = ['Fair, Cairo']
  await owner.put(`${at}/${customer.id}`, { referral: 'Smith, Jones', tags })
  // The three filters cover a single value, a repeated one and a tag. If commas split values, the
  // first would look for "Smith" and "Jones" and miss the customer.
  for (const filter of ['referral=Smith, Jones', 'referral[]=Smith, Jones&referral[]=Google', 'tags=Fair, Cairo'])
    expect([filter, (await owner.get(`${at}?${encodeURI(filter)}`)).body.total]).toEqual([filter, 1])
  expect((await owner.get(`${at}?referral=Smith`)).body.total).toBe(0)
})

test('customers older than the search are found after the next start', async () => {
  const { owner, database, tenant } = await withCustomer()
  // Puts the customer into the state of one saved without a search text. The record of the met
  // need has to go as well, so that `meetNeeds` has this work to do again.
  await database.tenant(tenant.id, async db => {
    await db.update(customers).set({ search_text: null })
    await db.delete(metNeeds).where(eq(metNeeds.name, 'customer_search'))
  })
  // Shows that the text is really gone; otherwise the result after `meetNeeds` would prove
  // nothing.
  expect((await owner.get(`${at}?search=tawfik`)).body.total).toBe(0)
  await meetNeeds({ database, tenant })
  expect((await owner.get(`${at}?search=tawfik`)).body.total).toBe(1)
})

// Each row holds the value of the setting, then the status for a repeated name and the status for
// a repeated number.
test.each([
  ['disabled', 422, 422],
  ['name_only', 200, 422],
  ['name_n_phone', 200, 200],
])('with duplicates "%s" the same name gets %i and the same number %i', async (value, name, number) => {
  const { owner, customer } = await withCustomer()
  await owner.post('modules/settings', { group: 'shared', key: 'customer_duplication', value })
  // Each attempt repeats one thing only: the first has the same name in small letters with a new
  // number, the second a new name with the same number written internationally.
  const other = { ...amal, contact_phone: phone('01007654321') }
  const sameName = await owner.post(at, { ...school, company_name: 'sunrise school', contacts: [other] })
  const international = { ...amal, contact_phone: phone('+20 100 123 4567') }
  const sameNumber = await owner.post(at, { ...school, company_name: 'Other', contacts: [international] })
  expect([sameName.status, sameNumber.status]).toEqual([name, number])
  if (number === 422) expect(sameNumber.body.data).toMatchObject({ duplicate_customer_id: customer.id })
  // Saving a customer with his own name and number passes under all three settings, since he does
  // not count as his own duplicate.
  expect((await owner.put(`${at}/${customer.id}`, { ...school, notes: 'Same as before' })).status).toBe(200)
})

test('own fields are ordered, need their values on every customer of their root, and keep former values', async () => {
  const { owner, customer } = await withCustomer()
  const save = async (field: object) => (await owner.post(`${at}/fields`, field)).body.data
  const grade = await save({ name: 'Grade', is_required: true })
  // This field is required only for customers of the root `school`. The customer here was created
  // without a root, so the refusal further down names Grade alone.
  const level = await save({ name: 'Level', customer_root_type: 'school', is_required: true })
  const size = await save({ name: 'Size' })
  // A field to select from is refused without options.
  expect((await owner.post(`${at}/fields`, { name: 'Kind', type: 'select' })).body.errors).toHaveProperty('options')
  expect(await save({ id: size.id, name: 'Staff' })).toMatchObject({ id: size.id, name: { en: 'Staff' }, order: 1 })
  await owner.post(`${at}/fields/reorder`, {
    fields: [
      { id: size.id, order: 0 },
      { id: grade.id, order: 1 },
    ],
  })
  const listed = (await owner.get(`${at}/fields`)).body.data.map(({ id }: { id: number }) => id)
  // Level was not part of the reordering, so it is left out and only the order of the two that
  // were is compared.
  expect(listed.filter((id: number) => id !== level.id)).toEqual([size.id, grade.id])

  const path = `${at}/${customer.id}`
  const [gradeKey, sizeKey] = [`field_${grade.id}`, `field_${size.id}`]
  // Size has a value but the required Grade has none, and the error stands under the key of the
  // field that lacks it.
  expect((await owner.put(path, { custom: { [sizeKey]: 5 } })).body.errors).toEqual({
    [gradeKey]: ['Grade is required'],
  })
  await owner.put(path, { custom: { [gradeKey]: 'A', [sizeKey]: 5 } })
  await owner.delete(`${at}/fields/${size.id}`)
  // Size is deleted by now and its value is not sent, yet the 5 is still there. Deleting a field
  // does not wipe what customers have in it.
  expect((await owner.put(path, { custom: { [gradeKey]: 'B' } })).body.data.custom).toEqual({
    [gradeKey]: 'B',
    [sizeKey]: 5,
  })
})

test('members need the rights that the changes ask for', async () => {
  const { member, customer } = await withCustomer()
  // One member has no rights at all, the other may only update customers. The clerk's requests
  // below thus show which actions need more than that.
  const [plain, clerk] = [await member(), await member({ keys: ['common_update_customers'] })]
  expect((await plain.get(`${at}/${customer.id}`)).status).toBe(200)
  const path = `${at}/${customer.id}`
  // Some of these requests have an empty body or name a branch that was not created. They must
  // still get 403, so the rights have to be checked before the content.
  const refused = [
    await plain.post(at, school),
    await plain.put(path, { notes: 'x' }),
    await plain.delete(path),
    await plain.post(`${path}/create-user`, { password_phrase: 'Felucca-2026' }),
    await plain.post(`${at}/reassign-member`, { type: 'bulk', customer_ids: [customer.id], member_id: plain.id }),
    await clerk.post(`${at}/import`, await upload([['company_name', 'contact_phone']])),
    await clerk.get(`${at}/export`),
    await clerk.post(`${at}/statuses`, { name: 'Won' }),
    await clerk.delete('modules/common/customers/categories/1'),
    await clerk.delete(`modules/common/customers/${customer.id}/branches/1`),
    await clerk.post(`${at}/fields`, { name: 'Grade' }),
    await clerk.post(`${at}/fields/reorder`, {}),
  ]
  // Comparing whole lists shows in a failure which of the requests got through, by its position.
  expect(refused.map(({ status }) => status)).toEqual(refused.map(() => 403))
  expect((await clerk.put(path, { notes: 'x' })).status).toBe(200)
})

test('a customer gets into the portal, where he sees and changes his own record and nothing else', async () => {
  const { owner, visitor, customer } = await withCustomer()
  const path = `${at}/${customer.id}`
  // Grade is required but closed to the customer, while Visit is open to him. He must be able to
  // save his record without being asked for Grade.
  const fields = [
    { name: 'Grade', is_required: true },
    { name: 'Visit', user_editable: true },
  ]
  const keys: string[] = []
  for (const field of fields) keys.push(`field_${(await owner.post(`${at}/fields`, field)).body.data.id}`)
  const [grade, visit] = keys
  // Gives the customer a note and a grade, the two things that must stay hidden from him and
  // unchanged by him.
  await owner.put(path, { notes: 'Pays late', custom: { [grade]: 'A' } })

  const password = 'Felucca-2026'
  expect((await owner.post(`${path}/create-user`, { password_phrase: 'short' })).status).toBe(422)
  const created = await owner.post(`${path}/create-user`, { password_phrase: password })
  expect(created.body.data).toMatchObject({ id: customer.id, user: { name: 'Amal Tawfik', email: amal.email } })
  expect(created.body.data.user).not.toHaveProperty('phone_number')
  // A customer has one login at most; asking for a second is a conflict.
  expect((await owner.post(`${path}/create-user`, { password_phrase: password })).status).toBe(409)
  expect((await owner.get('modules/common/resources/users?for=member')).body.total).toBe(0)

  // Signing in takes a captcha token first. The body of the login's answer is itself the token for
  // the header.
  const recaptcha = (await visitor.post('auth/captcha')).body.token
  const token = (await visitor.post('auth/login', { email: amal.email, password, recaptcha })).body
  const headers = { authorization: `Bearer ${token}` }
  const me = (await visitor.get('auth/user', headers)).body
  expect(me).toMatchObject({ user: { email: amal.email }, member: null, customer: { id: customer.id } })
  // Searching the whole answer as text catches the note at any depth, not just in the customer's
  // own fields.
  expect(JSON.stringify(me)).not.toContain('Pays late')
  // Grade has a value but is hidden, and Visit has none yet, so nothing is left to show.
  expect(me.customer.custom).toEqual({})
  expect((await visitor.get(`${at}/fields`, headers)).body.data).toMatchObject([{ name: { en: 'Visit' } }])

  const contacts = [{ ...customer.contacts[0], contact_phone: phone('+20 100 111 2222') }]
  // Mixes what the customer may change with what he may not. Notes and state are missing from
  // `ownFields`, and Grade is not open to him.
  const own = {
    company_name: 'Sunrise',
    notes: 'mine',
    company_state: 'deactivated',
    custom: { [grade]: 'Z', [visit]: '9' },
  }
  const saved = (await visitor.post('account/customer', { ...own, contacts }, headers)).body
  expect(saved).toMatchObject({ status: 'success', data: { contacts: [{ contact_phone: phone('+201001112222') }] } })
  // The closed values were dropped without an error: the request succeeded, and the owner finds
  // the name and Visit changed but notes, state and Grade as before.
  expect((await owner.get(path)).body.data).toMatchObject({
    company_name: 'Sunrise',
    notes: 'Pays late',
    company_state: 'active',
    custom: { [grade]: 'A', [visit]: '9' },
  })
  // The owner has every right over customers but is not one himself, so this route refuses him.
  expect((await owner.post('account/customer', own)).status).toBe(403)
  // The login is shut out of the members' routes, even from the one that leads to his own record.
  for (const closed of [at, path, 'modules/team/members']) expect((await visitor.get(closed, headers)).status).toBe(403)

  await owner.post('modules/settings', { group: 'invoices', key: 'vat_no', value: '100-200' })
  await owner.post('modules/settings', { group: 'human_resources', key: 'employee_insurance_share', value: 11 })
  // Of the two settings just saved only the first reaches the customer.
  expect((await visitor.get('modules/settings', headers)).body.data).toMatchObject([{ key: 'vat_no' }])

  await owner.delete(path)
  // Deleting the customer deletes his user too, so the token he still holds no longer opens
  // anything.
  expect((await visitor.get('auth/user', headers)).status).toBe(401)
})

const keys = ['common_create_customers', 'common_update_customers'] satisfies PermissionKey[]
/**
 * The digit completes an eleven-digit number, so it must be a single one. Different names and
 * digits keep these customers from being refused as duplicates, and `more` comes last so that it
 * can replace anything before it.
 */
const numbered = (company_name: string, digit: number, more = {}) => ({
  ...school,
  company_name,
  contacts: [{ name: 'Hany', contact_phone: phone(`0100000000${digit}`) }],
  ...more,
})
const namesIn = ({ body }: Answer) => body.data.map(({ company_name }: { company_name: string }) => company_name).sort()

test('a member sees the customers of those he leads and those of nobody; a clerk who writes documents picks among all', async () => {
  const { owner, member, database, tenant } = await company()
  const [leader, karim, sara] = [await member({ keys }), await member({ keys }), await member({ keys })]
  const clerk = await member({ keys, apps: ['invoices'] })
  const seller = await member({ keys, apps: ['invoices', 'crm'] })
  // Field lies below Sales, so the leader is above `karim` by way of the parent team. `sara` is in
  // no team, which keeps her customers out of his view.
  await database.tenant(tenant.id, async db => {
    const [top] = await db.insert(teams).values({ name: 'Sales' }).returning()
    const [field] = await db.insert(teams).values({ name: 'Field', parent_id: top.id }).returning()
    await db.insert(teamMembers).values([
      { team_id: top.id, member_id: leader.id },
      { team_id: field.id, member_id: karim.id },
    ])
  })
  // A customer whom the owner creates without a member belongs to nobody, while one whom a member
  // creates becomes his own.
  await owner.post(at, numbered('Open', 1))
  const his = (await karim.post(at, numbered('His', 2, { notes: 'Pays late' }))).body.data
  await owner.post(at, numbered('Hers', 3, { member_id: sara.id }))
  expect(his).toMatchObject({ member_id: karim.id, creation_method: 'direct' })

  // The clerk has invoices but not crm and sees all customers, whereas the seller, who has both,
  // sees just the open one. Asking for another member's customers gives an empty list, not an
  // error. Even the clerk gets only the open one when he asks for his team's records.
  for (const [caller, query, names] of [
    [karim, '', ['His', 'Open']],
    [leader, 'records_access_type=team_records', ['His', 'Open']],
    [karim, 'records_access_type=my_records', ['His']],
    [karim, `member_ids[]=${sara.id}`, []],
    [clerk, '', ['Hers', 'His', 'Open']],
    [seller, '', ['Open']],
    [clerk, 'records_access_type=team_records', ['Open']],
    [owner, 'creation_method=assigned', ['Hers']],
  ] as const)
    expect(namesIn(await caller.get(`${at}?${query}`)), query).toEqual(names)

  const [path, branches] = [`${at}/${his.id}`, `modules/common/customers/${his.id}/branches`]
  expect((await karim.post(branches, { name: 'Depot' })).body.data).toMatchObject({ customer_id: his.id })
  expect((await clerk.get(branches)).body.total).toBe(1)
  // These members hold the rights for what they ask, so the answer is 404 as for a record that
  // does not exist. The clerk comes last: he can read this customer but not change him.
  const refused = [
    await sara.get(path),
    await sara.delete(path),
    await sara.get(branches),
    await sara.post(branches, { name: 'Mine' }),
    await sara.post(`${path}/create-user`, { password_phrase: 'Felucca-2026' }),
    await sara.post(`${at}/reassign-member`, { type: 'bulk', customer_ids: [his.id], member_id: sara.id }),
    await clerk.put(path, { notes: 'x' }),
  ]
  expect(refused.map(({ status }) => status)).toEqual(refused.map(() => 404))

  const called = (await sara.get(`${at}/phone_number/01000000002`)).body.data
  // Whoever gets a call may learn whose customer it is, even if the record is hidden from him.
  // `toEqual` allows no further field, so the note about late payment would make this fail.
  expect(called).toEqual({
    id: his.id,
    company_name: 'His',
    member_id: karim.id,
    primary_contact: { id: expect.any(Number), name: 'Hany', contact_phone: expect.anything() },
  })
  // Both repeat a number that is taken. The one who cannot see its customer learns only that
  // another member has him; the one who can gets the id.
  const repeated = async (by: typeof sara) => (await by.post(at, numbered('Again', 2))).body
  expect(await repeated(sara)).toMatchObject({ errors: { contact_phone: [expect.stringContaining('another member')] } })
  expect(await repeated(sara)).not.toHaveProperty('data')
  expect((await repeated(karim)).data).toEqual({ duplicate_customer_id: his.id })
})

test('nobody makes or takes over the login of a customer who is hidden from him', async () => {
  const { owner, member, customer } = await withCustomer()
  // The extra right lets the clerk change other people's logins, so what stops him below is that
  // the customer is hidden and not a lack of rights.
  const clerk = await member({ keys: [...keys, 'team_update_other_members'] })
  const filters = 'modules/common/resources/filters'
  // Gives a list of one id, since both the member and the customer take their filters as lists.
  const filter = async (name: string) => [(await owner.post(filters, { name })).body.data.id]
  const tie = (filter_ids: number[]) =>
    owner.post(`${filters}/filterable`, {
      filterable_type: customer.model_name,
      filterable_id: customer.id,
      filter_ids,
    })
  // The clerk gets one filter and the customer another. With none in common, the customer is
  // hidden from him.
  await owner.put(`modules/team/members/${clerk.id}`, { filter_ids: await filter('North') })
  await tie(await filter('South'))

  const [creating, login] = [`${at}/${customer.id}/create-user`, { password_phrase: 'Felucca-2026' }]
  expect((await clerk.post(creating, login)).status).toBe(404)
  const account = `modules/common/resources/users/${(await owner.post(creating, login)).body.data.user.id}`
  expect([(await clerk.get(account)).status, (await clerk.put(account, login)).status]).toEqual([404, 404])
  // Without filters the customer is visible again, and the change that got 404 above now works.
  // This shows that the filters alone had blocked it.
  await tie([])
  expect((await clerk.put(account, login)).status).toBe(200)
})

test('a range is handed over as far as the caller sees it, and each customer tells how he came to his member', async () => {
  const { owner, member } = await company()
  const [karim, sara, mona] = [await member({ keys }), await member({ keys }), await member({ keys })]
  // Gives one customer to nobody, one to `karim` and one to `sara`. They are created one after
  // another, so their ids rise in this order.
  for (const [index, member_id] of [null, karim.id, sara.id].entries())
    await owner.post(at, numbered(`C${index}`, index, { member_id }))
  const reassign = (customer_ids: number[], member_id?: number) =>
    karim.post(`${at}/reassign-member`, { type: 'range', customer_ids, member_id })
  // The first range runs backwards from 9 to 1; the second is sound but names no member. Both must
  // be refused before anything changes hands.
  expect([(await reassign([9, 1], mona.id)).status, (await reassign([0, 1e12])).status]).toEqual([422, 422])
  await reassign([0, 1e12], mona.id)
  // The list starts with the newest, so it is turned round. The customer of nobody counts as
  // assigned, the one who had a member as reassigned, and the third, whom the caller cannot see,
  // stays where he was.
  expect((await owner.get(at)).body.data.reverse()).toMatchObject([
    { member_id: mona.id, creation_method: 'assigned' },
    { member_id: mona.id, creation_method: 'reassigned' },
    { member_id: sara.id },
  ])
})

test('of a long range the first customers are handed over at once, and the others while the company goes on working', async () => {
  const here = await company()
  const { owner, member } = here
  const karim = await member({ keys })
  // One statement creates all 450 rows, without contacts and without a member.
  await inRequest(here, ({ db }) =>
    db.execute(sql`insert into customers (company_name, country_code, referral)
      select 'Buyer', 'EG', 'Website' from generate_series(1, 450)`),
  )
  const his = async () => (await owner.get(`${at}?member_id=${karim.id}`)).body.total
  // While the queues stand still, only what the request does itself can show, so the first count
  // does not depend on speed.
  await pauseQueues()
  const range = { type: 'range', customer_ids: [0, 1e9], member_id: karim.id }
  expect((await owner.post(`${at}/reassign-member`, range)).body.title).toContain('450')
  const atFirst = await his()
  await resumeQueues(here.database)
  // Checked only after the queues run again, since a failure before that would leave them paused.
  expect(atFirst).toBe(200)
  // The other 250 follow in the background, so the count is asked for repeatedly until it is
  // complete.
  await expect.poll(his).toBe(450)
})

test('a location that is set is changed by the owner alone', async () => {
  const { owner, member, customer } = await withCustomer()
  const karim = await member({ keys })
  const move = async (caller: Caller, location: string | null) =>
    (await caller.put(`${at}/${customer.id}`, { location })).status
  const answers = []
  // One after another, since each answer depends on the location set before: setting it and
  // repeating it pass, while moving it and emptying it are refused.
  for (const location of ['30,31', '30,31', '29,31', null]) answers.push(await move(karim, location))
  expect(answers).toEqual([200, 200, 422, 422])
  expect(await move(owner, '29,31')).toBe(200)
})

test('statuses have two levels, and a customer has one of each that belong together', async () => {
  const { owner, customer } = await withCustomer()
  const statuses = `${at}/statuses`
  const [first, second] = (await owner.get(statuses)).body.data.filter(
    ({ parent_id }: { parent_id?: number }) => !parent_id,
  )
  const [fresh] = first.children
  // No status was sent on creation, so the customer got the first detailed one along with its main
  // status.
  expect(customer).toMatchObject({ status_id: first.id, sub_status: { id: fresh.id } })
  // Each change breaks the pair in its own way: a main status that the detailed one does not
  // belong to, no detailed status, and a detailed status in the place of the main one.
  for (const change of [{ status_id: second.id }, { sub_status_id: null }, { status_id: fresh.id }])
    expect((await owner.put(`${at}/${customer.id}`, change)).status).toBe(422)
  // A status cannot be its own parent or go below its own child, and the last one cannot move
  // because the customer has it.
  for (const [id, parent_id] of [
    [second.id, second.id],
    [second.id, second.children[0].id],
    [fresh.id, second.id],
  ])
    expect((await owner.put(`${statuses}/${id}`, { parent_id })).body.errors).toHaveProperty('parent_id')
  expect((await owner.delete(`${statuses}/${fresh.id}`)).status).toBe(409)
  // Asking for a page gives rows of both levels in one flat list, so a main status is followed by
  // its first detail and the total counts both.
  expect((await owner.get(`${statuses}?page=1&per_page=2`)).body).toMatchObject({ total: 10, data: [first, fresh] })
})
