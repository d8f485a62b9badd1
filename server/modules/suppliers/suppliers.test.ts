/*
 * Exercises the supplier endpoints from outside, by requests and their answers alone. Each test
 * asks buyers for a company that has one area, and builds valid suppliers from its helper,
 * changing only what the test is about. They cover checks and filters, who sees and deletes which
 * supplier, and the way of a spreadsheet in and out.
 */
import { expect, test } from 'vitest'
import type { Caller } from '../../testing/company'
import { download, upload } from '../../testing/spreadsheets'
import { company } from '../../testing/suite'

const path = 'modules/common/resources/suppliers'

/**
 * Makes the area first, since a supplier is refused without one, and hands its id to the bodies
 * that supplier builds.
 */
const buyers = async () => {
  const made = await company()
  const area = await made.owner.post('modules/common/resources/areas', { name: 'Dokki', country_code: 'EG' })
  // The name also goes into the email, so a filter on the contact can tell two suppliers apart.
  // The phone is in local form with spaces, to be normalised by the server.
  const supplier = (name: string, phone = '010 0123 4567') => ({
    name,
    currency: 'EGP',
    area_id: area.body.data.id,
    contacts: [
      { id: 'new-1', name: 'Hany', email: `hany@${name}.example`, contact_phone: { value: phone, country: 'EG' } },
    ],
  })
  const add = async (caller: Caller, ...given: Parameters<typeof supplier>) =>
    (await caller.post(path, supplier(...given))).body.data
  return { ...made, supplier, add }
}

/**
 * Sorted, so that expectations don't depend on the order in which the list answers.
 */
const namesFor = async (caller: Caller, query = '') =>
  (await caller.get(`${path}?${query}`)).body.data.map(({ name }: { name: string }) => name).sort()

test('a supplier needs a contact, is found by him, and keeps him when something else changes', async () => {
  const { owner, supplier, add } = await buyers()
  // Each entry spoils one field of a valid body, and the errors must name exactly that field.
  for (const wrong of [{ contacts: [] }, { currency: 'XXY' }, { area_id: null }]) {
    const refused = await owner.post(path, { ...supplier('horus'), ...wrong })
    expect(Object.keys(refused.body.errors)).toEqual(Object.keys(wrong))
  }
  const horus = await add(owner, 'horus')
  await add(owner, 'delta', '01229998887')
  // Sends neither contacts nor name. The user_id is sent on purpose: it is not a field that a
  // request can set, so user must stay null below.
  const changed = await owner.put(`${path}/${horus.id}`, { type: 'services', user_id: owner.user_id })
  expect(changed.body.data).toMatchObject({ member_id: owner.id, user: null, contacts: [{ name: 'Hany' }] })
  // Delta is stored as well, with another phone and the default type, so a filter that is ignored
  // would return two names.
  for (const query of [
    'phone_number=01001234567',
    'contact_email=@horus',
    'type=services',
    'search=hor&searchBy=company_name',
  ])
    expect(await namesFor(owner, query), query).toEqual(['horus'])
})

test('a member sees his own suppliers, a buyer all of them', async () => {
  const { owner, member, add } = await buyers()
  // The app alone makes the difference here: crm leaves a member with his own suppliers, pms shows
  // him those of others too.
  const [seller, buyer] = [await member({ apps: ['crm'] }), await member({ apps: ['pms'] })]
  const horus = await add(owner, 'horus')
  await add(seller, 'delta')
  expect(await namesFor(seller)).toEqual(['delta'])
  // The answer is 404 and not 403, as a supplier outside his scope does not exist for him.
  expect((await seller.put(`${path}/${horus.id}`, { name: 'Mine' })).status).toBe(404)
  expect(await namesFor(buyer)).toEqual(['delta', 'horus'])
  expect(await namesFor(buyer, `member_ids[]=${seller.id}`)).toEqual(['delta'])
})

test.each([
  [[], 403, 403],
  [['common_delete_suppliers'], 200, 200],
  [['common_delete_all_suppliers'], 403, 200],
] as const)('with %j, deleting his own supplier answers %i, that of another %i', async (keys, own, others) => {
  const { owner, member, add } = await buyers()
  // With pms he sees both suppliers, so a refusal comes from the missing right and not from the
  // scope, which would answer 404. The keys are copied because the table is readonly.
  const buyer = await member({ apps: ['pms'], keys: [...keys] })
  expect((await buyer.delete(`${path}/${(await add(buyer, 'own')).id}`)).status).toBe(own)
  expect((await buyer.delete(`${path}/${(await add(owner, 'other')).id}`)).status).toBe(others)
})

test('an import names its wrong cells and stores nothing', async () => {
  const { owner } = await buyers()
  // The cells are in lower case and the type is in Arabic, yet they must be recognised as Dokki,
  // USD and services.
  const good = [
    ['Name', 'Contact Name', 'Contact Phone', 'Area', 'Currency', 'Type'],
    ['Horus', 'Hany', '01001234567', 'dokki', 'usd', 'خدمات'],
  ]
  // With the headings as row 1 and Horus as row 2, these are rows 3 and 4. The first repeats the
  // name of row 2 in other case and has an area that the company lacks; the second has no phone.
  const bad = [
    ['horus', 'Aly', '0122', 'Giza'],
    ['Delta', 'Aly', null, 'Dokki'],
  ]
  expect((await owner.post(`${path}/import`, await upload([...good, ...bad]))).body.errors).toEqual({
    row_3: [expect.stringMatching(/Name.*Area/)],
    row_4: [expect.stringMatching(/Contact Phone/)],
  })
  // The good row is sent again alone. Had the refused import stored it, the name would be taken
  // now.
  await owner.post(`${path}/import`, await upload(good))
  expect((await owner.get(path)).body.data).toMatchObject([
    { name: 'Horus', currency: 'USD', type: 'services', contacts: [{ name: 'Hany', is_primary: true }] },
  ])
})

test('an export needs its right, and can be imported by another company', async () => {
  // The other company has its own Dokki from buyers, which the import needs to find the area by
  // its name.
  const [{ owner, member, supplier }, other] = [await buyers(), await buyers()]
  const horus = { ...supplier('horus'), type: 'services', currency: 'JOD' }
  // A second contact from another country shows that the sheet carries several contacts and their
  // country codes: 0790123456 in JO must arrive as +962790123456.
  const abroad = { name: 'Rania', contact_phone: { value: '0790123456', country: 'JO' } }
  await owner.post(path, { ...horus, contacts: [...horus.contacts, abroad] })
  expect((await (await member({ apps: ['pms'] })).get(`${path}/export`)).status).toBe(403)
  await other.owner.post(`${path}/import`, await upload(await download(owner, `${path}/export?from=0&to=1`)))
  expect((await other.owner.get(path)).body.data).toMatchObject([
    {
      name: 'horus',
      type: 'services',
      currency: 'JOD',
      area: { locale_name: 'Dokki' },
      contacts: [
        { email: 'hany@horus.example', contact_phone: { value: '+201001234567' } },
        { name: 'Rania', contact_phone: { value: '+962790123456', country: 'JO' } },
      ],
    },
  ])
})
