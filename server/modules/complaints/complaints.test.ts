/*
 * Tests complaints through their HTTP routes: who may delete them, how the closing date moves, how
 * follow-ups are tied to their complaint, and what the reports count. Each test builds its own
 * team with `office` and files complaints as different members, whose differing views of the data
 * decide the expected answers.
 */
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import type { Caller } from '../../testing/company'
import { salesTeam } from '../../testing/sales-team'
import { complaints } from './tables'

const path = 'modules/crm/complaints'

/**
 * `send` returns the whole answer, for tests of refusals, while `file` returns just the created
 * record. Values passed to either replace the usual ones.
 */
const office = async (keys?: Parameters<typeof salesTeam>[0]) => {
  const team = await salesTeam(keys)
  const usual = {
    customer_id: team.lotus.id,
    area_id: team.dokki.id,
    contacts: [{ name: 'Hala', contact_phone: '01000000001' }],
  }
  const send = (by: Caller, values = {}) => by.post(path, { ...usual, ...values })
  return { ...team, send, file: async (by: Caller, values = {}) => (await send(by, values)).body.data }
}

test("the narrow right deletes one's own complaints, the wide one also those of others whom its holder sees", async () => {
  const { here, mona, karim, sara, file } = await office({
    mona: ['crm_delete_complaints'],
    sara: ['crm_delete_complaints_all'],
  })
  const reader = await here.member({ apps: ['crm'], keys: ['crm_delete_complaints_all', 'crm_view_others_reports'] })
  const [his, hers] = [await file(karim), await file(mona)]
  const deletes = async (by: Caller, { id }: { id: number }) => (await by.delete(`${path}/${id}`)).status

  // The order matters, as Karim's complaint must survive until the last call. A 403 means that the
  // right is too narrow, and a 404 that the caller does not see the complaint: Sara has the wide
  // right but gets 404, while the reader, who may also view others' reports, succeeds.
  expect([
    await deletes(karim, his),
    await deletes(mona, his),
    await deletes(mona, hers),
    await deletes(sara, his),
    await deletes(reader, his),
  ]).toEqual([403, 403, 200, 404, 200])
})

test('it needs a contact and a customer of the member, and the closing date follows the status', async () => {
  const { karim, palm, send, file } = await office()
  expect(Object.keys((await send(karim, { contacts: [] })).body.errors)).toEqual(['contacts'])
  expect(Object.keys((await send(karim, { customer_id: palm.id })).body.errors)).toEqual(['customer_id'])

  const { id, created_at } = await file(karim)
  const change = async (values: object) => (await karim.put(`${path}/${id}`, values)).body.data
  const picked = '2030-01-02T10:00:00.000Z'
  // Closing sets `closed_at` by itself, and the `created_at` sent along is ignored.
  expect(await change({ status: 'closed', created_at: picked })).toMatchObject({
    closed_at: expect.any(String),
    created_at,
  })
  await change({ closed_at: picked })
  // A date picked by hand survives an unrelated change, but leaving the closed status clears it.
  expect((await change({ response: 'Replaced' })).closed_at).toBe(picked)
  expect((await change({ status: 'pending' })).closed_at).toBeNull()
})

test('follow-ups are reached only through their own complaint, by those who see it', async () => {
  const { karim, sara, palm, file } = await office()
  const [his, hers] = [await file(karim), await file(sara, { customer_id: palm.id })]
  const follows = ({ id }: { id: number }) => `${path}/${id}/follows`
  // The body names Sara's complaint, but the one in the path must win. The count of 1 below proves
  // this, and also that the blank follow-up was not stored.
  const follow = (await karim.post(follows(his), { description: 'Again', complaint_id: hers.id })).body.data

  expect((await karim.post(follows(his), { description: ' ', response: '' })).status).toBe(422)
  expect((await karim.get(`${path}/${his.id}`)).body.data.followups_count).toBe(1)
  expect((await sara.get(follows(his))).status).toBe(404)
  expect((await sara.post(follows(his), { description: 'x' })).status).toBe(404)
  // Sara sees her own complaint, yet Karim's follow-up cannot be reached through it.
  expect((await sara.put(`${follows(hers)}/${follow.id}`, { response: 'x' })).status).toBe(404)
  expect((await sara.delete(`${follows(hers)}/${follow.id}`)).status).toBe(404)
})

test("the reports count each complaint once, by its own area, among the reader's members", async () => {
  const { here, owner, mona, karim, sara, palm, maadi, file } = await office()
  const closed = async (created: string, closed_at: string) => {
    const { id } = await file(karim, { status: 'closed', closed_at, area_id: maadi.id })
    // Requests leave `created_at` alone, as the test above shows, so the date is written straight
    // to the table.
    await asOwner(here, ({ db }) =>
      db
        .update(complaints)
        .set({ created_at: new Date(created) })
        .where(eq(complaints.id, id)),
    )
    return id
  }
  const first = await closed('2024-03-01T00:00Z', '2024-03-06T00:00Z')
  // This one closes an hour before it was created, to test a negative duration.
  await closed('2024-04-01T10:00Z', '2024-04-01T09:00Z')
  await file(sara, { customer_id: palm.id })
  for (const description of ['One', 'Two']) await karim.post(`${path}/${first}/follows`, { description })
  const ask = async (by: Caller, report: string) => (await by.get(`modules/crm/reports/complaints/${report}`)).body

  // The average is (5 + 0) / 2 = 2.5, with the second complaint as zero days. The first has two
  // follow-ups, so a plain join would count three closed rows instead of 2.
  const settled = { status: 'closed', total: 2, total_follows: 2, avg_close_days: 2.5 }
  expect((await ask(owner, 'overview')).complaints).toMatchObject({
    closed: settled,
    pending: { total: 1, total_follows: 0 },
  })
  // Sara's pending complaint is missing here, since she is not among Mona's members.
  expect((await ask(mona, 'overview')).complaints).toEqual({ closed: settled })
  expect(Object.keys((await ask(owner, `overview?customer_id=${palm.id}`)).complaints)).toEqual(['pending'])

  const byArea = await ask(owner, 'statistics?group_by_area=true')
  expect(byArea.map((row: any) => [JSON.parse(row.area_name).en, row.status, row.total])).toEqual([
    ['Maadi', 'closed', 2],
    ['Dokki', 'pending', 1],
  ])
  // Only the first complaint was created in March. Without grouping by area, the row names the
  // member instead.
  expect(await ask(owner, 'statistics?group_by_area=false&date_range[]=2024-03-01&date_range[]=2024-03-31')).toEqual([
    { member_name: expect.any(String), status: 'closed', total: 1 },
  ])
})
