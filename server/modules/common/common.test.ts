/*
 * Drives the common endpoints through requests, with each test asking `company()` for its own
 * setting, so that totals such as 0 or 1 can be expected exactly. The owner and members with
 * chosen keys send the same kinds of request, which shows where rights and data filters make a
 * difference. Two tests also open the tenant's database directly, to insert notifications and to
 * read a stored password.
 */
import { modelClass } from '@contract/models'
import { expect, test } from 'vitest'
import writeExcelFile from 'write-excel-file/node'
import { passwordMatches } from '../../core/passwords'
import { company } from '../../testing/suite'
import { users } from '../auth/tables'
import { notifications } from './tables'

const at = (path: string) => `modules/common/resources/${path}`

/**
 * The rows become a real xlsx file in the form field `file`. The first row has to be the heading.
 */
const spreadsheet = async (rows: string[][]) => {
  const form = new FormData()
  form.set('file', new File([new Uint8Array(await writeExcelFile(rows).toBuffer())], 'areas.xlsx'))
  return form
}

test('there is always one default branch, and a closed branch stays listed', async () => {
  const { owner } = await company()
  const [first, second] = [
    (await owner.post(at('branches'), { name: 'Cairo', is_default: true })).body.data,
    (await owner.post(at('branches'), { name: 'Alexandria' })).body.data,
  ]
  // Choosing the second branch must also take the flag from the first, which was created as the
  // default.
  await owner.put(at(`branches/${second.id}`), { is_default: true })
  expect((await owner.get(at(`branches/${first.id}`))).body.data.is_default).toBe(false)
  // The flag can only be handed on. Merely switching it off would leave the company without a
  // default.
  expect((await owner.put(at(`branches/${second.id}`), { is_default: false })).status).toBe(422)
  // Closing the default branch passes the flag to the oldest other active one. That is Main
  // Branch, which existed before the two created here, and not Cairo.
  await owner.delete(at(`branches/${second.id}`))
  // Active branches come first and then the newest, so Alexandria is last although it was created
  // last.
  expect((await owner.get(at('branches'))).body.data).toMatchObject([
    { name: 'Cairo', active: true, is_default: false },
    { name: 'Main Branch', active: true, is_default: true },
    { name: 'Alexandria', active: false, is_default: false },
  ])
  await owner.delete(at(`branches/${first.id}`))
  // With Cairo closed as well, the first entry is the one branch still active, and closing it must
  // be refused.
  const [{ id: last }] = (await owner.get(at('branches'))).body.data
  expect((await owner.delete(at(`branches/${last}`))).status).toBe(409)
})

test('an area lies in a state of its own country', async () => {
  const { owner } = await company()
  const states = async (country: string) =>
    (await owner.get(`central/resources/geo/children/${country}`)).body.data as { id: number; name: string }[]
  const giza = (await states('EG')).find(({ name }) => name === 'Giza')!
  const [saudi] = await states('SA')
  const area = { name: 'Dokki', country_code: 'EG' }
  // The country itself is valid, so the error has to name the state alone.
  expect(Object.keys((await owner.post(at('areas'), { ...area, state_id: saudi.id })).body.errors)).toEqual([
    'state_id',
  ])
  // A name sent as plain text reads the same in Arabic, while the names of the state and the
  // country come translated.
  const { data } = (await owner.post(at('areas'), { ...area, state_id: giza.id }, { 'client-locale': 'ar' })).body
  expect(data).toMatchObject({
    state: { name: 'الجيزة' },
    country: { name: 'مصر', country: 'EG' },
    locale_name: 'Dokki',
  })
  // The area keeps its state Giza here, so changing just the country has to fail.
  expect((await owner.put(at(`areas/${data.id}`), { country_code: 'SA' })).status).toBe(422)
  // The same filter is given a country's id here and a country's code below, although an area
  // stores only the code.
  expect((await owner.get(at(`areas?country_id=${data.country.id}`))).body.total).toBe(1)
  expect((await owner.get(at('areas?country_id=SA'))).body.total).toBe(0)
})

test('an import names its wrong rows and then stores nothing', async () => {
  const { owner } = await company()
  const heading = ['English name', 'Arabic name', 'Governorate', 'Country']
  // The columns stand in an order of their own, the state is in lower case and the country is in
  // Arabic. The import has to recognise them nonetheless.
  const good = ['Dokki', 'الدقي', 'giza', 'مصر']
  const wrong = await owner.post(at('areas/import'), await spreadsheet([heading, good, ['Olaya', '', 'Giza', 'SA']]))
  expect(wrong.status).toBe(422)
  // The heading is row 1 and the valid area row 2. Olaya is row 3, and its state Giza does not lie
  // in SA.
  expect(wrong.body.errors).toEqual({ row_3: [expect.stringMatching(/^Row 3: /)] })
  expect((await owner.get(at('areas'))).body.total).toBe(0)

  // The first file has no Arabic name, so Dokki is stored in both languages. The second finds that
  // area by its English name, sets the Arabic one and skips its own repeated row. The third
  // changes nothing, so one area remains.
  for (const rows of [[['Dokki', '', 'Giza', 'EG']], [good, good], [good]])
    expect((await owner.post(at('areas/import'), await spreadsheet([heading, ...rows]))).body.status).toBe('success')
  const { data: areas } = (await owner.get(at('areas'))).body
  expect(areas).toMatchObject([{ name: { en: 'Dokki', ar: 'الدقي' }, country_code: 'EG', state: { name: 'Giza' } }])
  // A missing column concerns the whole file, so the error stands under `file` and not under a
  // row.
  expect((await owner.post(at('areas/import'), await spreadsheet([['Name'], ['x']]))).body.errors.file[0]).toMatch(
    /english name/i,
  )
})

test('the exchange rate in force is the newest that has begun, whichever way round it was entered', async () => {
  const { owner, member } = await company()
  const path = at('currency-exchange-rates')
  // A currency without a rate is answered with null, not with an error.
  expect((await owner.get(`${path}/USD`)).body.data).toBeNull()
  const rates = [
    ['USD', 'EGP', 30, '2024-01-01'],
    ['USD', 'EGP', 48.6, '2025-01-01'],
    ['USD', 'EGP', 99, '2999-01-01'],
    ['USD', 'SAR', 3.75, '2025-06-01'],
    ['EGP', 'SAR', 0.08, '2025-01-01'],
  ]
  for (const [from_currency, to_currency, rate, starts_at] of rates)
    expect((await owner.post(path, { from_currency, to_currency, rate, starts_at })).status).toBe(200)
  // The rate of 99 is the newest but begins in 2999, so the one from 2025 is in force.
  expect((await owner.get(`${path}/USD`)).body.data.rate).toBe(48.6)
  // This pair was entered as EGP to SAR at 0.08, so one SAR is worth 1 / 0.08 = 12.5 EGP. The rate
  // from USD to SAR plays no part, because the company's currency is EGP.
  expect((await owner.get(`${path}/SAR`)).body.data.rate).toBe(12.5)
  // A rate holds from its first day on: the day before still has 30, the day itself has 48.6, and
  // before the first rate there is none.
  expect((await owner.get(`${path}/USD?date=2024-12-31`)).body.data.rate).toBe(30)
  expect((await owner.get(`${path}/USD?date=2025-01-01`)).body.data.rate).toBe(48.6)
  expect((await owner.get(`${path}/USD?date=2023-12-31`)).body.data).toBeNull()
  // Each case spoils one field of a valid rate, and only that field may be named. 1e-9 is above
  // zero but less than the column can hold.
  for (const wrong of [{ rate: 0 }, { rate: 1e-9 }, { to_currency: 'USD' }]) {
    const refused = await owner.post(path, { from_currency: 'USD', to_currency: 'EGP', rate: 50, ...wrong })
    expect(Object.keys(refused.body.errors)).toEqual(Object.keys(wrong))
  }
  // The currencies are missing too, yet the lacking right decides the answer: 403 and not 422.
  expect((await (await member()).post(path, { rate: 1 })).status).toBe(403)
})

test('notifications are seen only by the person they are for', async () => {
  const { owner, member, tenant, database } = await company()
  const other = await member()
  // The order of these rows matters below: `rows[0]` and `rows[1]` are the owner's, `rows[2]` is
  // the other member's.
  const rows = await database.tenant(tenant.id, db =>
    db
      .insert(notifications)
      .values([
        { user_id: owner.user_id, body: { en: 'Old', ar: 'قديم' } },
        { user_id: owner.user_id, body: { en: 'New', ar: 'جديد' } },
        { user_id: other.user_id, body: { en: 'Private', ar: 'خاص' } },
      ])
      .returning(),
  )
  const path = at('notifications')
  // A 404 does not even tell the owner that this notification exists.
  expect((await owner.put(`${path}/${rows[2].id}/read`)).status).toBe(404)
  expect((await owner.get(`${path}/${rows[2].id}`)).status).toBe(404)
  // Marking the same notification twice must count once, so one of the owner's two stays unseen.
  for (let times = 0; times < 2; times++) await owner.put(`${path}/${rows[0].id}/read`)
  expect((await owner.get(path)).body).toMatchObject({
    extra: { unseen_count: 1 },
    data: [
      { body: 'New', seen: false },
      { body: 'Old', seen: true },
    ],
  })
  expect((await other.get(path)).body.extra.unseen_count).toBe(1)
})

test('accounts: an empty password keeps the old one, and nobody but the owner touches his', async () => {
  const { owner, member, tenant, database } = await company()
  const manager = await member({ keys: ['team_update_other_members'] })
  const account = {
    first_name: 'Sara',
    last_name: 'Ali',
    email: 'sara@example.com',
    password_phrase: 'Correct-horse-1',
  }
  const { data } = (await manager.post(at('users'), account)).body
  // Since answers leave the password out, the stored one is read from the database further down.
  expect(data).not.toHaveProperty('password')
  await manager.put(at(`users/${data.id}`), { first_name: 'Sarah', password_phrase: '' })
  const [stored] = await database.tenant(tenant.id, async db =>
    (await db.select().from(users)).filter(({ id }) => id === data.id),
  )
  expect(stored.first_name).toBe('Sarah')
  expect(await passwordMatches('Correct-horse-1', stored.password)).toBe(true)

  expect((await manager.put(at(`users/${owner.user_id}`), { password: 'Taken-over-1' })).status).toBe(403)
  // The account is called Sarah Ali by now. The search has the words in reverse and in lower case,
  // and must match across both name fields.
  expect((await manager.get(at('users?for=member&search=ali%20sarah'))).body.data).toMatchObject([{ id: data.id }])
  // Only Sara's account is counted, and neither the owner's nor the manager's, who are members
  // already.
  expect((await manager.get(at('users?for=member'))).body.total).toBe(1)
})

test('a member with data filters sees untied records and those of one of his filters', async () => {
  const { owner, member } = await company()
  const [narrow, free] = [
    await member({ keys: ['common_update_customers', 'team_update_other_members'] }),
    await member(),
  ]
  const add = async (path: string, body: object) => (await owner.post(at(path), body)).body.data.id as number
  const [north, south] = [await add('filters', { name: 'North' }), await add('filters', { name: 'South' })]
  await owner.put(`modules/team/members/${narrow.id}`, { filter_ids: [north] })
  const ids = []
  // Customer 0 is tied to no filter, customer 1 to both and customer 2 to South. A member limited
  // to North may therefore see 0 and 1.
  for (const [index, filter_ids] of [[], [north, south], [south]].entries()) {
    const contacts = [{ name: 'Amal', contact_phone: { value: `0100123456${index}`, country: 'EG' } }]
    const id = await add('customers', {
      company_name: `School ${index}`,
      country_code: 'EG',
      referral: 'Fair',
      contacts,
    })
    await owner.post(at('filters/filterable'), { filterable_type: modelClass.customer, filterable_id: id, filter_ids })
    ids.push(id)
  }
  // The right to update other members does not let him lift his own limit.
  expect((await narrow.put(`modules/team/members/${narrow.id}`, { filter_ids: [] })).status).toBe(403)
  const seenBy = async (caller: typeof owner) => (await caller.get(at('customers'))).body.data.map(({ id }: any) => id)
  expect(await seenBy(narrow)).toEqual([ids[1], ids[0]])
  expect(await seenBy(free)).toHaveLength(3)
  // He does have the right to update customers, so it is the filter that makes this one a 404.
  expect((await narrow.put(at(`customers/${ids[2]}`), { notes: 'Mine' })).status).toBe(404)
  // This is the phone number of customer 2, built from the index above. The lookup by number has
  // to respect the filters just as the list does.
  const dialled = at('customers/phone_number/01001234562')
  expect([(await narrow.get(dialled)).body.data, (await free.get(dialled)).body.data.id]).toEqual([null, ids[2]])
})

test('a data filter that limits members stays', async () => {
  const { owner, member } = await company()
  const [admin, leaver] = [await member({ keys: ['admin'] }), await member()]
  const { id } = (await owner.post(at('filters'), { name: 'North' })).body.data
  const limit = (one: typeof admin, filter_ids: number[]) => owner.put(`modules/team/members/${one.id}`, { filter_ids })
  for (const limited of [admin, leaver]) await limit(limited, [id])

  // Both holders have the same name, so it appears once for each of them.
  expect((await owner.delete(at(`filters/${id}`))).body.message).toContain('Mona Adel, Mona Adel')
  expect((await admin.delete(at(`filters/${id}`))).status).toBe(409)
  // The two holders let go in different ways: one gets an empty list, the other leaves the team
  // with the filter still on him. A former member must not block the deletion.
  await limit(admin, [])
  await owner.delete(`modules/team/members/${leaver.id}`)
  expect((await owner.delete(at(`filters/${id}`))).status).toBe(200)
})

test('a shipping company is found by its number', async () => {
  const { owner } = await company()
  const path = at('shipping-companies')
  const { id } = (await owner.post(path, { name: 'Express' })).body.data
  await owner.post(path, { name: 'Cargo' })
  expect((await owner.get(`${path}?company_id=${id}`)).body.data).toMatchObject([{ name: 'Express' }])
})

test('a record is tied to exactly the filters that were sent last', async () => {
  const { owner } = await company()
  const ids = []
  for (const name of ['North', 'South', 'East']) ids.push((await owner.post(at('filters'), { name })).body.data.id)
  const record = { filterable_type: modelClass.member, filterable_id: owner.id }
  const path = at('filters/filterable')
  // The second request drops North, keeps South without doubling it and adds East.
  await owner.post(path, { ...record, filter_ids: ids.slice(0, 2) })
  await owner.post(path, { ...record, filter_ids: ids.slice(1) })
  const tied = await owner.get(`${path}?${new URLSearchParams({ ...record, filterable_id: String(owner.id) })}`)
  expect(tied.body.data.map(({ name }: { name: string }) => name)).toEqual(['South', 'East'])
})
