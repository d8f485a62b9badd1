/*
 * Plays through what the records of a company must do as a whole: numbering, visibility, reports,
 * ranges of days, concurrent changes and deletion. Most tests begin with `withPapers`, which sets
 * up a company with two branches and a `write` helper that posts a paper. They act through
 * requests like a caller's, and go to the database directly where a test needs a chosen creation
 * time, overlapping transactions or a customer that refers to an area.
 */
import { eq, sql } from 'drizzle-orm'
import { setTimeout } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { customers } from '../modules/customers/tables'
import { inRequest } from '../testing/request'
import { company } from '../testing/suite'
import { papers } from '../testing/papers'

const path = 'modules/invoices/papers'
const egypt = { 'client-timezone': 'Africa/Cairo' }

/**
 * The branch Cairo is the default, so papers that name no branch are counted there. `more` is
 * spread last and can replace any default field, and `write` hands back the whole answer, so a
 * test can look at refusals too.
 */
const withPapers = async () => {
  const at = await company()
  const branch = async (name: string, is_default = false) =>
    (await at.owner.post('modules/common/resources/branches', { name, is_default })).body.data.id as number
  const [cairo, giza] = [await branch('Cairo', true), await branch('Giza')]
  const write = async (more: object = {}, headers = {}) =>
    at.owner.post(path, { member_id: at.owner.id, client: 'A', total: 0.1, issued_on: '2026-03-05', ...more }, headers)
  return { ...at, cairo, giza, write }
}

test('each branch counts its own documents, without gaps and without a number twice', async () => {
  const { write, giza } = await withPapers()
  const numbers = async (answers: Promise<{ body: any }>[]) =>
    (await Promise.all(answers)).flatMap(({ body }) => body.data?.display_id ?? []).sort()
  // Sent all at once. Those with index 0 and 4 carry a total of 1e17 and get no number, so six of
  // the eight remain, and 1 to 6 without a gap shows that a failed write uses none up.
  const many = Array.from({ length: 8 }, (_, index) => write(index % 4 ? {} : { total: 1e17 }))
  expect(await numbers(many)).toEqual([1, 2, 3, 4, 5, 6])
  const there = { 'client-branch-id': String(giza) }
  // The branch can come from the header or from the body. Both papers count in Giza, which starts
  // at 1 although Cairo has already reached 6.
  expect(await numbers([write({}, there), write({ branch_id: giza })])).toEqual([1, 2])
  expect((await write({ branch_id: 999_999 })).body.errors).toHaveProperty('branch_id')
})

test('what hangs on a record is there for those who may see the record', async () => {
  const { owner, member, write } = await withPapers()
  const { id } = (await write()).body.data
  // Comments are addressed by the record's id and type together, encoded in base64; the timer
  // names the same two in its body.
  const comments = `modules/team/comments/${btoa(`${id}~~Test\\Paper`)}`
  const timer = { target_id: id, target_type: 'Test\\Paper' }
  // The four differ in one thing at a time: the stranger has the app without the right, the
  // outsider the right without the app, the colleague has both, and the last has a like right, but
  // of another app.
  const stranger = await member({ apps: ['invoices'] })
  const outsider = await member({ keys: ['invoices_view_others_reports'] })
  const colleague = await member({ apps: ['invoices'], keys: ['invoices_view_others_reports'] })
  const ofAnotherApp = await member({ apps: ['invoices', 'crm'], keys: ['crm_view_others_reports'] })
  const statuses = async ({ get, post }: typeof owner) => [
    (await get(`${path}/${id}`)).status,
    (await get(comments)).status,
    (await post('modules/common/resources/timers/start', timer)).status,
  ]
  expect(await statuses(owner)).toEqual([200, 200, 200])
  // A colleague who can only read it may comment on it, but not work on it.
  expect(await statuses(colleague)).toEqual([200, 200, 404])
  for (const blind of [stranger, ofAnotherApp]) expect(await statuses(blind)).toEqual([404, 404, 404])
  // The paper's own path belongs to the app he lacks, hence 403. Comments and timers are open to
  // members without that app, so there the hidden record itself gives 404.
  expect(await statuses(outsider)).toEqual([403, 404, 404])
})

test('a report adds up what the caller may see, by his months, sorted and in pages', async () => {
  const { owner, member, write, giza, database, tenant } = await withPapers()
  const seller = await member({ apps: ['invoices'] })
  // The paper is posted first and its `created_at` is then overwritten, since the report groups by
  // that moment.
  const at = async (created_at: string, more: object = {}) => {
    const { id } = (await write(more)).body.data
    await database.tenant(tenant.id, db =>
      db
        .update(papers)
        .set({ created_at: new Date(created_at) })
        .where(eq(papers.id, id)),
    )
  }
  // In Egypt it is already March.
  await at('2026-02-28T22:30:00Z', { member_id: seller.id, total: 0.2 })
  // Egypt is two hours ahead in March, so this is 23:30 on 31 March, while the next paper falls at
  // 00:30 on 1 April.
  await at('2026-03-31T21:30:00Z', { member_id: seller.id })
  await at('2026-03-31T22:30:00Z', { client: 'B' })
  await at('2026-03-10T12:00:00Z', { branch_id: giza, total: 5 })

  const read = async (query: string, caller = owner) =>
    (await caller.get(`modules/invoices/reports/papers?${query}`, egypt)).body.reports
  // 0.2 and 0.1 must give exactly 0.3. Added as floating-point numbers they would give
  // 0.30000000000000004 and fail the comparison.
  const march = { month: '2026-03-01', member_id: seller.id, total: 0.3, member: { name: 'Mona Adel' } }
  const april = { month: '2026-04-01', member_id: owner.id, total: 0.1 }
  expect((await read('branch_id=all')).data).toMatchObject([{ total: 5 }, march, april])
  expect(await read('per_page=1&page=2&sort_by=month&sort_desc=asc&branch_id=all')).toMatchObject({ total: 3, to: 2 })
  expect(await read('page=9&branch_id=all')).toMatchObject({ total: 3, data: [] })
  expect((await read('client=B')).data).toMatchObject([april])
  expect(
    (await read('date_range[]=2026-03-01&date_range[]=2026-03-31&records_access_type=my_records', seller)).data,
  ).toMatchObject([march])
  expect((await read('', seller)).total).toBe(1)
  // This form of month counts from zero, so 3 is April. The quarter below counts from one: its
  // first holds March.
  expect((await read('month[month]=3&month[year]=2026')).data).toMatchObject([april])
  expect((await read(`representative_id=${seller.id}&year=2026&quarter=1`)).data).toMatchObject([march])
  // Asking for another member's papers gives the seller an empty report, not his own rows.
  expect((await read(`other_member_id=${owner.id}`, seller)).total).toBe(0)
  expect((await read('client[]=none&client[]=B')).data).toMatchObject([april])
  expect((await read('sort_by=month&sort_method=desc')).data[0]).toMatchObject(april)
  // A sort key that is no column changes nothing: the first row is the one that comes first
  // without sorting.
  expect((await read('sort_by=month;drop&sort_desc=asc')).data[0]).toMatchObject({ total: 5 })
})

test('a range of days ends with its last day, whatever the clocks did in between', async () => {
  const { owner, write } = await withPapers()
  for (const issued_on of ['2026-06-30', '2026-07-01', '2026-07-31', '2026-08-01']) await write({ issued_on })
  const found = async (...range: string[]) => {
    const query = new URLSearchParams(range.map(border => ['date_range[]', border]))
    return (await owner.get(`${path}?${query}`, egypt)).body.data.map((paper: any) => paper.issued_on)
  }
  const july = ['2026-07-31', '2026-07-01']
  expect(await found('2026-07-01', '2026-07-31')).toEqual(july)
  // Written in winter, when Egypt's clocks are only two hours ahead of UTC.
  expect(await found('2026-06-30T21:00:00.000Z', '2026-07-31T20:59:59.999Z')).toEqual(july)
})

test('of changes that wait for each other none is lost', async () => {
  const { write, ...here } = await withPapers()
  const [one, other] = [(await write()).body.data.id as number, (await write()).body.data.id as number]
  const addTo = (...ids: number[]) =>
    inRequest(here, async ({ db }) => {
      for (const id of ids) {
        await db
          .update(papers)
          .set({ total: sql`${papers.total} + 1` })
          .where(eq(papers.id, id))
        // The pause lets the other transaction lock its first paper, so that each then waits for
        // the one the other holds. PostgreSQL ends such a deadlock by aborting one of them, whose
        // work has to run again for both totals to reach 0.1 + 1 + 1 = 2.1.
        await setTimeout(100)
      }
    })
  await Promise.all([addTo(one, other), addTo(other, one)])
  expect((await here.owner.get(path)).body.data).toMatchObject([{ total: 2.1 }, { total: 2.1 }])
})

test('a record that is in use is not deleted, whichever database says so', async () => {
  const { owner, ...at } = await company()
  const areas = 'modules/common/resources/areas'
  const area_id = (await owner.post(areas, { name: 'Dokki', country_code: 'EG' })).body.data.id
  await inRequest(at, ({ db }) =>
    db.insert(customers).values({ company_name: 'Lotus', country_code: 'EG', referral: 'Google', area_id }),
  )
  // The customer still refers to the area, so the answer is a conflict and not a server error.
  expect((await owner.delete(`${areas}/${area_id}`)).status).toBe(409)
})
