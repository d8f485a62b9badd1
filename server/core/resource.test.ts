/*
 * Runs the endpoints that `resource` makes, mostly through requests of a company's `owner`, and
 * checks status, body and headers of the answers. Tests that store records set up a company of
 * their own first, so the totals and lists they expect count just what they have stored
 * themselves. Within a test the order matters: later requests use the ids, versions and settings
 * that earlier ones have left. Two tests need no request: one calls `unlessRefused` directly, the
 * other describes resources that must be rejected at once.
 */
import { expect, test } from 'vitest'
import { papers } from '../testing/papers'
import { company } from '../testing/suite'
import { notFound, unlessRefused } from './refusal'
import { resource } from './resource'

const areas = 'modules/common/resources/areas'

test('a resource keeps, lists, changes and removes records in their full form', async () => {
  const { owner } = await company()
  const name = { en: 'Heliopolis', ar: 'مصر الجديدة' }
  // The body also names an `id` and a tenant, but input is read by the names of the resource's
  // fields, so the stored row gets an id of its own.
  const created = await owner.post(areas, { name, country_code: 'EG', tenant_id: 999, id: 77 })
  expect(created).toMatchObject({
    status: 200,
    body: { status: 'success', data: { name, country_code: 'EG', state: null } },
  })
  const { id } = created.body.data
  expect(id).not.toBe(77)

  await owner.post(areas, { name: 'Dokki', country_code: 'EG' })
  // The word occurs only in the Arabic half of the first name, so the search has to look into
  // every language.
  const found = await owner.get(`${areas}?search=${encodeURIComponent('الجديدة')}`)
  expect(found.body).toMatchObject({ total: 1, from: 1, to: 1, current_page: 1, last_page: 1, data: [{ id }] })
  // Two records at one per page make two pages, and the one created first is on the second.
  expect((await owner.get(`${areas}?per_page=1&page=2`)).body).toMatchObject({ total: 2, last_page: 2, data: [{ id }] })

  // A change reads only what is sent, so the name that is left out here must survive.
  expect((await owner.put(`${areas}/${id}`, { country_code: 'SA' })).body.data).toMatchObject({
    name,
    country_code: 'SA',
  })
  // The path names the field and `value` holds its content; nothing else of the record is written.
  expect((await owner.put(`${areas}/${id}/country_code`, { value: 'AE' })).body.data.country_code).toBe('AE')
  await owner.delete(`${areas}/${id}`)
  expect(await owner.get(`${areas}/${id}`)).toMatchObject({
    status: 404,
    body: { message: 'This record does not exist' },
  })
})

test('a list without a page is for pickers, and leaves out what is no longer in use', async () => {
  const { owner } = await company()
  const tags = 'modules/tm/tags'
  for (const name of ['urgent', 'old']) await owner.post(tags, { name, color: '#ff0000', archived: name === 'old' })
  const names = async (query: string) =>
    (await owner.get(`${tags}?${query}`)).body.data.map(({ name }: { name: string }) => name)
  // Without a page the archived tag is left out, unless the query itself asks for archived ones.
  expect([await names(''), await names('page=1'), await names('archived=1')]).toEqual([
    ['urgent'],
    ['urgent', 'old'],
    ['old'],
  ])
})

test('a refused record counts as missing, but a failure is not taken for one', async () => {
  // `seen` depends on this difference: if every error became undefined, a lost connection would
  // look like a record that does not exist.
  const failing = (error: Error) => unlessRefused(Promise.reject(error))
  expect(await failing(notFound())).toBeUndefined()
  await expect(failing(new Error('connection lost'))).rejects.toThrow('connection lost')
})

test('a page under development learns which of its filters an endpoint does not read', async () => {
  const { owner } = await company()
  const unread = async (path: string, filters: string) =>
    (await owner.get(path, { offered: filters })).headers.get('unread')
  // `search` is read by the list and so is not named; the other two come back in the order in
  // which they were offered.
  expect(await unread(areas, 'search,date_range,nmae')).toBe('date_range,nmae')
  // This report reads the filters from a copy of its query, for other periods.
  expect(await unread('modules/crm/reports/yearly-sales-statistics', 'industry_id,nmae')).toBe('nmae')
  expect((await owner.get(areas)).headers.get('unread')).toBeNull()
})

test('a page under development learns which fields of its form are not saved', async () => {
  const { owner } = await company()
  const unread = async (path: string, sent: object, headers = {}) => {
    const answer = await owner.post(path, sent, { offered: Object.keys(sent).join(), ...headers })
    // A refused request might stop before it has read all fields, so the header counts only for a
    // successful one.
    expect(answer.status).toBe(200)
    return answer.headers.get('unread')
  }
  const area = { name: 'Dokki', country_code: 'EG', nmae: 'Dokki' }
  const sentOnce = { 'idempotency-key': 'one' }
  expect(await unread(areas, area, sentOnce)).toBe('nmae')
  // The second time, the server only repeats its answer.
  expect(await unread(areas, area, sentOnce)).toBeNull()
  // Teams are stored from a copy of the body, in which a field has another name.
  expect(await unread('modules/team/teams', { name: 'Sales', parent_team_id: null, veiw: 'tree' })).toBe('veiw')
})

test('wrong input is refused with every wrong field and stores nothing', async () => {
  const { owner } = await company()
  const refused = await owner.post(areas, { name: '', state_id: 123456 }, { 'client-locale': 'ar' })
  expect(refused.status).toBe(422)
  // One field is empty, one missing and one names an unknown state: errors are collected over all
  // fields before anything is thrown, and the row would be inserted only after that.
  expect(Object.keys(refused.body.errors)).toEqual(['name', 'country_code', 'state_id'])
  expect((await owner.get(areas)).body.data).toEqual([])
})

test('what cannot be read or stored is refused, and is no failure of the server', async () => {
  const { owner } = await company()
  const answers = await Promise.all([
    owner.get(`${areas}/99999999999`),
    // No record can have such a high number, so nothing is found.
    owner.get(`${areas}?state_id=99999999999`),
    owner.post(areas, {}, { 'content-type': 'multipart/form-data; boundary=none' }),
  ])
  expect(answers.map(({ status }) => status)).toEqual([404, 200, 400])
})

test('a text may hold what no text can, or an emoji where it is cut', async () => {
  const { owner } = await company()
  const form = new FormData()
  // JSON escapes both the null character and the half emoji, so in the form they appear only once
  // the field is parsed. The plain body takes the other way in, and both must end as `ab` with a
  // replacement character.
  form.set('name', JSON.stringify({ en: 'a\0b\ud83d' }))
  form.set('country_code', 'EG')
  for (const body of [{ name: 'a\0b\ud83d', country_code: 'EG' }, form]) {
    const { id, name } = await owner.create(areas, body)
    expect(name.en).toBe('ab\ufffd')
    // An emoji takes two UTF-16 units, so one more letter in front shifts all of them by one.
    // Wherever a long text is cut at a fixed place, one of the two beginnings puts the cut inside
    // an emoji.
    for (const begin of ['x', 'xx']) {
      const long = { en: begin + '😀'.repeat(600) }
      expect((await owner.put(`${areas}/${id}`, { name: long, country_code: 'EG' })).body.data?.name).toMatchObject(
        long,
      )
    }
  }
  // Without its null character the search is for `x`, which both records now contain.
  expect((await owner.get(`${areas}?search=%00x`)).body.total).toBe(2)
})

test('a day stays the day that it is where the caller is', async () => {
  const { owner } = await company()
  const account = { first_name: 'Nour', last_name: 'Samir', phone_number: '1' }
  const written = [
    '2026-03-05',
    '2026-03-05T01:00:00.000+02:00',
    '2026-03-04T23:00:00.000Z',
    'Wed, 04 Mar 2026 23:00:00 GMT',
    '03/05/2026',
  ]
  for (const [index, birthday] of written.entries()) {
    const sent = { ...account, email: `nour${index}@demo.example`, birthday }
    // The offset counts minutes from local time to UTC, so -120 is two hours ahead: 23:00 UTC on 4
    // March is already 01:00 on 5 March there.
    const { body } = await owner.post('modules/common/resources/users', sent, { 'client-timezone-offest': '-120' })
    expect(body.data.birthday, birthday).toBe('2026-03-05')
  }
})

test.each([
  ['where an American caller is', '300', 'Africa/Cairo'],
  ['where the company is, if the caller tells no time', '', 'America/Lima'],
  ['in the east too', '-540', 'Africa/Cairo'],
])('a day without a time is that day %s', async (_, offset, value) => {
  const { owner } = await company()
  await owner.post('modules/settings', { group: 'general', key: 'app_timezone', value })
  const receipts = 'modules/common/cash/receipts'
  const there = { 'client-timezone-offest': offset }
  await owner.post(receipts, { amount: 5, company_name: 'Alfa', date: '2026-01-01' }, there)
  const on = async (day: string) =>
    (await owner.get(`${receipts}?date_range[]=${day}&date_range[]=${day}`, there)).body.data.length
  // With an offset of 300, midnight UTC on 1 January is still 19:00 on 31 December, so storing and
  // filtering must both take the day in the caller's zone.
  expect([await on('2025-12-31'), await on('2026-01-01')]).toEqual([0, 1])
})

test('a change to a version that was replaced meanwhile is refused, unless it names none', async () => {
  const { owner } = await company()
  const papers = 'modules/invoices/papers'
  const paper = { member_id: owner.id, client: 'Alfa', total: 5, issued_on: '2026-03-05' }
  const { id, version } = (await owner.post(papers, paper)).body.data
  const changed = (client: string, more?: object) => owner.put(`${papers}/${id}`, { client, ...more })
  expect((await changed('Beta', { version })).status).toBe(200)
  // The change to Beta has made this version an old one. Delta passes afterwards because a missing
  // version is not compared.
  expect(await changed('Gamma', { version })).toMatchObject({ status: 409, body: { stale: true } })
  expect((await changed('Delta')).body.data.client).toBe('Delta')
})

test('tenants never see or touch records of each other', async () => {
  const [one, other] = [await company(), await company()]
  const { id } = (await one.owner.post(areas, { name: 'Maadi', country_code: 'EG' })).body.data
  expect((await other.owner.get(areas)).body.data).toEqual([])
  // The change gets 404 and not 403, because `find` looks again as for reading before it forbids
  // anything.
  for (const answer of [
    await other.owner.get(`${areas}/${id}`),
    await other.owner.put(`${areas}/${id}`, { name: 'x' }),
  ])
    expect(answer.status).toBe(404)
  // Requests of both tenants run at once. An odd index asks for the company with one area, an even
  // one for the company with none, so the remainder is also the expected total.
  await Promise.all(
    Array.from({ length: 40 }, async (_, index) => {
      const { owner } = index % 2 ? one : other
      expect((await owner.get(areas)).body.total).toBe(index % 2)
    }),
  )
  const stolen = await other.visitor.get(areas, { authorization: `Bearer ${one.owner.token}` })
  expect(stolen.status).toBe(401)
})

test('rights that tell own records from others need to know whose a record is', () => {
  const right = { own: 'crm_leads_delete', all: 'crm_leads_delete_all' } as const
  // Returns a function because the error comes while the resource is described, before any
  // request.
  const described = (options: object) => () => resource('modules/crm/papers', papers, { fields: [], ...options })
  expect(described({ rights: { view: right } })).toThrow('`member` must name')
  // With `led`, a `member_id` column is not enough; only `member` or a `scope` would do.
  expect(described({ rights: { delete: { led: right.own, all: right.all } } })).toThrow('`member` must name')
})
