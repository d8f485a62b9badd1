/*
 * Tests projects through their endpoints, as members of a sales team with different rights and
 * different customers. The first test covers ownership and deletion, the second the tidying and
 * refusal of values, and the third the spreadsheet import. Each test sets up its own team, and the
 * later steps within a test build on the records of the earlier ones.
 */
import { expect, test } from 'vitest'
import { salesTeam } from '../../testing/sales-team'
import { upload } from '../../testing/spreadsheets'

const path = 'modules/crm/projects'

test('a project belongs to whoever entered it, is seen by his leader, and needs the right to be deleted', async () => {
  const { mona, karim, sara, dokki, lotus, palm } = await salesTeam({
    mona: ['crm_delete_projects'],
    sara: ['crm_delete_projects'],
  })
  // Karim sends Sara as the member, but the project is still expected to be his.
  const tower = { name: 'Tower', area_id: dokki.id, member_id: sara.id }
  // Palm is not a customer that Karim may choose, so only this field is refused.
  expect(Object.keys((await karim.post(path, { ...tower, customer_id: palm.id })).body.errors)).toEqual(['customer_id'])
  const { id, ...made } = (await karim.post(path, { ...tower, customer_id: lotus.id })).body.data
  expect(made).toMatchObject({ member: { id: karim.id }, status: 'pending', state: 'possible', type: 'individuals' })

  // Sara has the right to delete, yet gets 404 because she cannot see the project. Karim sees it
  // but lacks the right, hence 403. Mona has both.
  expect((await sara.get(path)).body.data).toEqual([])
  expect((await sara.put(`${path}/${id}`, { name: 'Mine' })).status).toBe(404)
  expect((await sara.delete(`${path}/${id}`)).status).toBe(404)
  expect((await karim.delete(`${path}/${id}`)).status).toBe(403)
  expect((await mona.delete(`${path}/${id}`)).status).toBe(200)
})

test('blank contacts and phones are left out, and what cannot be expected is refused', async () => {
  const { karim, dokki } = await salesTeam()
  const add = async (values: object) => (await karim.post(path, { name: 'Tower', area_id: dokki.id, ...values })).body
  const blank = { value: '', country: 'EG' }

  // The nameless contact is dropped although it was the primary one, and Hala takes over that
  // role.
  const { data } = await add({
    contacts: [
      { name: '', contact_phone: blank, is_primary: true },
      { name: 'Hala', contact_phone: blank },
    ],
    owner_phone: { value: '0100 222 3333', country: 'EG' },
    consultant_phone: blank,
  })
  expect(data).toMatchObject({
    contacts: [{ name: 'Hala', is_primary: true }],
    owner_phone: { value: '+201002223333', country: 'EG' },
    consultant_phone: null,
  })

  // Each value is just past its limit: 101 percent, a negative amount and a fourth file. The files
  // are sent as files_ids but reported as `files`.
  const wrong = { expected_finish_rate: 101, expected_finish_amount: -1, files_ids: [1, 2, 3, 4] }
  expect(Object.keys((await add(wrong)).errors).sort()).toEqual([
    'expected_finish_amount',
    'expected_finish_rate',
    'files',
  ])
})

test('a spreadsheet speaks the words of the screen in either language, and is taken whole or not at all', async () => {
  const { owner, karim, maadi, lotus } = await salesTeam()
  const head = [
    'Name',
    'المنطقة',
    'Customer',
    'Status',
    'Project Stage',
    'Expected Closing Amount',
    'Closing Probability',
    'expected_finish_date',
  ]
  // Labels and stored values are mixed here: "Lost" becomes losted, and tender is already a value.
  // The amount is rounded to 1500.5, and the date is read day first, as 5 March.
  const good = ['Tower', 'المعادي', 'lotus', 'Lost', 'tender', 1500.495, 40, '05/03/2026']
  const send = async (...rows: (string | number | null)[][]) =>
    karim.post(`${path}/import`, await upload([head, ...rows]))

  // Row 1 is the heading, so the good row is row 2. The others fail on an unknown area, a customer
  // out of reach and an unknown status, and the good row is not saved either.
  const refused = await send(good, ['Mall', 'Nowhere'], ['Mall', 'Dokki', 'Palm'], ['Mall', 'Dokki', null, 'Won'])
  expect(Object.keys(refused.body.errors)).toEqual(['row_3', 'row_4', 'row_5'])
  expect((await karim.get(path)).body.total).toBe(0)

  await send(good, ['Mall', 'Dokki'])
  expect((await karim.get(path)).body.data).toMatchObject([
    { name: 'Mall', status: 'pending', expected_finish_date: null, member_id: karim.id },
    {
      area_id: maadi.id,
      customer_id: lotus.id,
      status: 'losted',
      state: 'tender',
      expected_finish_amount: 1500.5,
      expected_finish_rate: 40,
      expected_finish_date: '2026-03-05T10:00:00.000Z',
    },
  ])
  // A project of another customer is another one. Whoever leaves the customer out means the one that is there.
  const tower = async (...customer: string[]) =>
    (await owner.post(`${path}/import`, await upload([head, ['Tower', 'المعادي', ...customer]]))).status
  // The owner may use Palm, so the first Tower for it is new. The repeated one, the one without a
  // customer and Karim's earlier row are all taken.
  expect([await tower('Palm'), await tower('Palm'), await tower(), (await send(good)).status]).toEqual([
    200, 422, 422, 422,
  ])
})
