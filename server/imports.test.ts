import { readSheet } from 'read-excel-file/node'
import { expect, test, vi } from 'vitest'
import type { AppModule } from './core/app-module'
import { headingOf, speakingFor } from './core/texts'
import { endpoints } from './modules'
import { upload } from './testing/spreadsheets'
import { company } from './testing/suite'

type Row = Record<string, string>

const project = { holder_name: 'Nile', operation_company: 'Nile', facilities: 'Pool' }

/** For each import a sound row, and cells of which each makes it wrong. There are two of everything called "Twin". */
const imports: Record<string, [sound: Row, ...wrong: Row[]]> = {
  'modules/afs/service-contracts/import': [
    { customer: 'Cedar', item: 'Chair', coverage_starts_at: '2026-01-01' },
    { customer: 'Twin' },
    { item: 'Twin' },
  ],
  'modules/common/customers/branches/import': [{ customer: 'Cedar', name: 'Depot' }, { customer: 'Twin' }],
  'modules/common/resources/areas/import': [
    { arabic_name: 'المعادي', english_name: 'Maadi', country: 'EG', province: '' },
    { country: 'Nowhere' },
  ],
  'modules/common/resources/customers/import': [
    {
      company_name: 'Oak',
      contact_phone: '01001112222',
      company_state: 'semi_active',
      gender: 'female',
      area: 'Dokki',
      tags: 'Gold, New',
      payment_amount_limit: '5000',
      birthday: '1990-03-04',
    },
    { area: 'Twin' },
    { member: 'Mona Adel' },
    { birthday: 'next week' },
  ],
  'modules/common/resources/customers/import-opening-balance': [
    { customer: 'Cedar', opening_balance: '5' },
    { customer: 'Twin' },
    { opening_balance: '1e15' },
  ],
  'modules/common/resources/items/import': [
    { name: 'Desk', code: 'D', price: '12.5' },
    { category: 'Twin' },
    { price: '1e15' },
  ],
  'modules/common/resources/suppliers/import': [
    {
      name: 'Mill',
      contact_name: 'Hany, Amal',
      contact_phone: '01001112222, 01001113333',
      area: 'Dokki',
      type: 'services',
      notes: 'Pays late',
    },
    { area: 'Twin' },
  ],
  'modules/crm/leads/import': [{ company: 'Elm', contact_phone: '01001112222' }, { items: 'Twin' }, { area: 'Twin' }],
  'modules/crm/projects/import': [{ name: 'Tower', area: 'Dokki' }, { customer: 'Twin' }, { area: 'Twin' }],
  'modules/hms/hotels/{hotel_id}/rooms/import': [
    { name: 'Sea', category: 'budget' },
    { smoking: 'perhaps' },
    { big_beds: '2 beds' },
  ],
  'modules/hms/hotels/import': [
    {
      name: 'Nile',
      address: 'Corniche',
      country: 'EG',
      city: 'Cairo',
      contact_name: 'Amal',
      contact_phone: '01001112222',
    },
    { wifi: 'perhaps' },
  ],
  'modules/human-resources/employees/import': [{ name: 'Samir' }, { department: 'Twin' }],
  'modules/real-estates/items/import': [
    { code: 'F1', sale_type: 'بيع', price: '900000' },
    { project: 'Twin' },
    { customer: 'Twin' },
    { sale_type: 'perhaps' },
    { is_public_contact_info: 'Private' },
  ],
  'modules/real-estates/projects/import': [{ ...project, name: 'Garden' }, { units_number: '-1' }],
  'modules/team/members/import': [
    { first_name: 'Adel', last_name: 'Nabil', email: 'adel@example.com', phone_number: '', job_title: 'Clerk' },
    { email: 'adel' },
  ],
  'modules/wsm/transactions/import': [{ item: 'Chair', quantity: '2' }, { item: 'Twin' }],
}

const served = endpoints
  .filter(({ path, method }) => method === 'POST' && /\/import/.test(path))
  .map(({ path }) => path)

test('every import is listed here', () => {
  expect(
    served.filter(path => !(path in imports)),
    'Nobody tries these imports. Add each to `imports` in this test: a row that it must take, and for each rule of the ' +
      'form some cells that it must refuse',
  ).toEqual([])
  expect(Object.keys(imports).filter(path => !served.includes(path))).toEqual([])
})

test('every column of an import has a name, and the dialogs ask for it by that name', () => {
  const texts = import.meta.glob<Record<string, string>>('../client/locales/*/*.json', {
    eager: true,
    import: 'default',
  })
  const pages = import.meta.glob<string>('../client/modules/**/*.vue', {
    eager: true,
    import: 'default',
    query: '?raw',
  })
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  const known = endpoints.flatMap(({ columns = [], fieldNames }) =>
    speakingFor(fieldNames, () => columns.map(column => `${headingOf('en', column)}, ${headingOf('ar', column)}`)),
  )
  expect([...new Set(told.mock.calls.flat())]).toEqual([])
  told.mockRestore()

  const asked = Object.entries(pages).flatMap(([page, code]) =>
    [...code.matchAll(/<Import(Button|Form)\s[^>]*:send[^]*?>\n/g)].flatMap(([dialog]) => {
      const lists = [...dialog.matchAll(/:(columns|optional)(?:="(\w+)")?/g)].map(([, name, list = name]) => list)
      const declared = lists.map(list => code.match(new RegExp(`const ${list} = \\[[^\\]]*`))?.[0])
      return [...`${dialog} ${declared}`.matchAll(/'(\w+)\.(\w+)'/g)].map(([key, space, name]) => {
        const [en, ar] = ['en', 'ar'].map(language => texts[`../client/locales/${language}/${space}.json`]?.[name])
        return { fault: `${page}: ${key} (${en}, ${ar})`, heading: `${en}, ${ar}` }
      })
    }),
  )
  expect(asked.length).toBeGreaterThan(50)
  expect(
    asked.filter(({ heading }) => !known.includes(heading)).map(({ fault }) => fault),
    'No import finds a column under these headings. Give the field the same words in `fieldNames` of its app',
  ).toEqual([])
})

/** `APPS=items,leads` limits the test to the imports of these apps. */
const chosen = async () => {
  if (!process.env.APPS) return Object.entries(imports)
  const declared = import.meta.glob<AppModule>('./modules/*/index.ts', { import: 'default' })
  const loaders = process.env.APPS.split(',').flatMap(app => declared[`./modules/${app}/index.ts`] ?? [])
  const apps = await Promise.all(loaders.map(load => load()))
  const own = apps.flatMap(app => app.endpoints.map(({ path }) => path))
  return Object.entries(imports).filter(([path]) => own.includes(path))
}
const tried = await chosen()

const { owner, member } = await company()
await member()
const setDuplication = (value: string) =>
  owner.post('modules/settings', { group: 'shared', key: 'customer_duplication', value })
await setDuplication('name_n_phone')
const contacts = [{ name: 'Amal', contact_phone: '01001234567' }]
for (const name of ['Cedar', 'Twin', 'Twin'])
  await owner.create('modules/common/resources/customers', {
    company_name: name,
    country_code: 'EG',
    referral: 'Olx',
    contacts,
  })
for (const name of ['Chair', 'Twin', 'Twin']) await owner.create('modules/common/resources/items', { name, price: 5 })
for (const name of ['Dokki', 'Twin', 'Twin'])
  await owner.create('modules/common/resources/areas', { name, country_code: 'EG' })
for (let twin = 0; twin < 2; twin++) {
  await owner.create('modules/common/resources/item-categories', { name: 'Twin' })
  await owner.create('modules/human-resources/departments', { name: 'Twin' })
  await owner.create('modules/real-estates/projects', { ...project, name: 'Twin' })
}
const hotel = { ...imports['modules/hms/hotels/import'][0], name: 'Delta' }
await owner.post('modules/hms/hotels/import', await upload([Object.keys(hotel), Object.values(hotel)]))
const hotelId = (await owner.get('modules/hms/hotels')).body.data[0].id
await owner.create('modules/wsm/warehouses', { name: 'Main' })

const logged = async () => (await owner.get('modules/common/core/audits')).body.total

test.each(tried)('%s takes what its form takes, and tells it, and doubles nothing', async (path, [sound, ...wrong]) => {
  const address = path.replace('{hotel_id}', hotelId)
  const columns = [...new Set([sound, ...wrong].flatMap(row => Object.keys(row)))]
  const send = async (rows: Row[]) =>
    owner.post(address, await upload([columns, ...rows.map(row => columns.map(column => row[column] ?? ''))]))

  const refused = await send([sound, ...wrong.map(cells => ({ ...sound, ...cells }))])
  const expected = wrong.map((_, index) => `row_${index + 3}`)
  expect(Object.keys(refused.body.errors)).toEqual(expected)
  // Each wrong cell is named once.
  for (const told of Object.values(refused.body.errors).flat()) expect(told).not.toMatch(/(does not exist|not valid), /)

  const before = await logged()
  expect((await send([sound])).body).toMatchObject({ status: 'success' })
  expect(await logged(), "this import raises no event; use `into: <the form's resource>`").toBeGreaterThan(before)

  const listed = async () => (await owner.get(address.replace(/\/import.*/, ''))).body.total
  const once = await listed()
  await setDuplication('disabled')
  const again = await send([sound])
  await setDuplication('name_n_phone')
  expect(again.status < 300 ? await listed() : once, 'the same file twice doubles the list').toBe(once)
})

/** What a record that was imported anew cannot have again. */
const ofFormer = ['id', 'created_at'].flatMap(field => [headingOf('en', field), headingOf('ar', field)])

test.each(tried)('%s takes in again what its list gives out, in both languages', async (path, [sound]) => {
  const list = path.replace(/\/import.*/, '').replace('{hotel_id}', hotelId)
  const name = sound.name ?? sound.company_name ?? sound.code
  if (!path.endsWith('/import') || !name) return
  await owner.post(`${list}/import`, await upload([Object.keys(sound), Object.values(sound)]))
  for (const locale of ['en', 'ar']) {
    const language = { 'client-locale': locale }
    const exported = async () => {
      const file = Buffer.from(await owner.file(`${list}?exportable=1`, 'GET', language))
      if (file.toString('latin1', 0, 2) !== 'PK') return undefined
      const [head, ...rows] = (await readSheet(file)) as string[][]
      const row = rows.find(cells => cells.includes(name))!
      const kept = head.flatMap((heading, place) => (ofFormer.includes(heading) ? [] : [[heading, row[place]]]))
      return { sheet: [head, row], cells: Object.fromEntries(kept) }
    }
    const before = await exported()
    if (!before) return
    const found = (await owner.get(`${list}?per_page=500`)).body.data as Row[]
    const { id } = found.find(record => [record.name, record.company_name, record.code].includes(name))!
    expect((await owner.delete(`${list}/${id}`)).status).toBe(200)
    expect((await owner.post(`${list}/import`, await upload(before.sheet), language)).body.errors).toBeUndefined()
    expect((await exported())!.cells).toEqual(before.cells)
  }
})
