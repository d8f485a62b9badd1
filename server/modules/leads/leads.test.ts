/*
 * Tests leads through the HTTP endpoints, from entry and import to linking, cost sharing and
 * reports. Each test calls `office` for a company with helpers, acts as the owner or as sellers
 * with chosen keys, and compares what the lists then return. Leads and customers are mostly
 * compared as columns from oldest to newest, so the order in which a test adds them decides the
 * expected arrays. Amounts are written out to the piaster, because the shares must add up exactly
 * to the cost.
 */
import type { PermissionKey } from '@contract/apps'
import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { reportScope } from '../../core/report-scope'
import { inRequest } from '../../testing/request'
import { upload } from '../../testing/spreadsheets'
import { states } from '../central/tables'
import { company } from '../../testing/suite'
import { leads as leadFacts } from './facts'
import { findOlderShares } from './shared-costs'

const [leads, costs] = ['modules/crm/leads', 'modules/crm/lead-referral-costs']
const customers = 'modules/common/resources/customers'

/**
 * The counter gives leads different names and numbers, so that they do not count as duplicates
 * unless a test wants them to.
 */
const office = async () => {
  const here = await company()
  let count = 0
  // The default is read at the time of the call: before any lead is added it gives 01000000000,
  // and within the first `add` 01000000001.
  const contacts = (contact_phone = `0100000000${count}`) => [{ name: 'Hala', contact_phone }]
  // `company` is evaluated before `contacts()`, so Lead 1 gets the number that ends in 1. The
  // counter also rises when a lead is refused or has its own name. A refused lead comes back as
  // undefined, since the answer has no data.
  const add = async (values = {}, by = here.owner) =>
    (await by.post(leads, { company: `Lead ${++count}`, referral: 'Google', contacts: contacts(), ...values })).body
      .data
  const seller = (...keys: PermissionKey[]) => here.member({ apps: ['crm'], keys })
  // The list comes newest first; reversing it puts the values in the order of entry.
  const field = async (name: string, path = leads, by = here.owner) =>
    (await by.get(path)).body.data.map((row: any) => row[name]).reverse()
  return { ...here, add, contacts, seller, field }
}

test('a leader sees the leads of his team, and only the wider keys change those of others', async () => {
  const { owner, add, seller, field } = await office()
  // The leader may update his own leads, Karim has no extra key, and the stranger may delete his
  // own.
  const [leader, karim, stranger] = [await seller('crm_leads_update'), await seller(), await seller('crm_leads_delete')]
  const top = (await owner.post('modules/team/teams', { name: 'Top', member_ids: [leader.id] })).body.data
  await owner.post('modules/team/teams', { name: 'Below', parent_team_id: top.id, member_ids: [karim.id] })
  const [own, his, other] = [await add({}, leader), await add({}, karim), await add({}, stranger)]

  // The leader sees Karim's lead through the team below his, but not the stranger's.
  expect(await field('id', leads, leader)).toEqual([own.id, his.id])
  expect((await karim.put(`${leads}/${his.id}`, { notes: 'x' })).status).toBe(403)
  // A lead that the caller can see but not change gives 403; one that he cannot see gives 404, as
  // for the stranger below.
  expect((await leader.put(`${leads}/${his.id}`, { notes: 'x' })).status).toBe(403)
  expect((await stranger.delete(`${leads}/${his.id}`)).status).toBe(404)
  expect((await karim.post(`${leads}/link`, { ids: [his.id] })).status).toBe(403)

  const handOver = (chosen: object) => leader.post(`${leads}/reassign`, { ...chosen, member_id: stranger.id })
  // One lead that may not be changed refuses the whole list of ids.
  expect((await handOver({ ids: [own.id, his.id] })).status).toBe(404)
  // The limit is on the distance between the ends: 501 is refused, 500 is accepted.
  expect((await handOver({ idFrom: own.id, idTo: own.id + 501 })).status).toBe(422)
  expect((await handOver({ idFrom: own.id, idTo: own.id + 500 })).status).toBe(200)
  // A range, unlike a list of ids, passes over what the caller may not change. Karim's lead lies
  // within it and stays his, and only the leader's own lead moves.
  expect(await field('representative_id')).toEqual([stranger.id, karim.id, other.representative_id])
  expect(await field('reassign_member_id', `${leads}?reassign_status=reassigned`)).toEqual([leader.id])
})

test('the list is narrowed by what leads, their contacts and their tags hold', async () => {
  const { add, contacts, field } = await office()
  await add({ company: 'Lotus', contacts: contacts('+20 111 222 3333'), country_code: 'EG', birthday: '1990-03-05' })
  await add({ company: 'Cedar', tags: ['Hot'], marketing_provider: 'Bright' })
  // Each query is paired with the companies it must find. The phone is stored in international
  // form and sought in local form, and an empty `status` does not narrow the list.
  const found = {
    'phone_number=01112223333': ['Lotus'],
    'birthday=1990-03-05': ['Lotus'],
    'client=lot': ['Lotus'],
    'country_code=none': ['Cedar'],
    'tags[]=Hot': ['Cedar'],
    'marketing_providers[]=Bright': ['Cedar'],
    'status=linked': [],
    'status=': ['Lotus', 'Cedar'],
  }
  for (const [query, names] of Object.entries(found))
    expect(await field('company', `${leads}?${query}`), query).toEqual(names)
})

test('a lead becomes one customer of its representative, however often it is linked', async () => {
  const { owner, add, seller } = await office()
  const karim = await seller('crm_leads_link_leads')
  const { id } = await add({ tags: ['Hot'], cost: 12.5, campaign_name: 'Spring' }, karim)
  const link = () => karim.post(`${leads}/link`, { ids: [id] })
  // Two requests at once and a third afterwards all succeed with nothing to report, though only
  // the first to get the lead can create a customer.
  for (const { body } of [...(await Promise.all([link(), link()])), await link()]) expect(body.data).toEqual([])

  const { data } = (await owner.get(customers)).body
  // The match also checks the length of the array, so a second customer would fail here.
  expect(data).toMatchObject([
    {
      company_name: 'Lead 1',
      member_id: karim.id,
      cost: 12.5,
      campaign_name: 'Spring',
      country_code: 'EG',
      tags: [{ name: 'Hot' }],
      primary_contact: { name: 'Hala' },
      sub_status_id: expect.any(Number),
    },
  ])
  expect((await karim.get(`${leads}/${id}`)).body.data.customer_id).toBe(data[0].id)
  // The number was entered as 01000000001 and is found in its international form.
  expect((await owner.get(`${customers}/phone_number/+201000000001`)).body.data.id).toBe(data[0].id)
})

test('leads that repeat a customer or each other are told, and left out only on request', async () => {
  const { owner, add, contacts, field } = await office()
  // No lead has been added yet, so Lotus gets 01000000000, which none of the leads below repeats.
  await owner.post(customers, { company_name: 'Lotus', country_code: 'EG', referral: 'Olx', contacts: contacts() })
  const namesake = await add({ company: 'LOTUS' })
  const first = await add({ contacts: contacts('01222222222') })
  // The same number written in another way still counts as taken, so nothing is created.
  expect(await add({ contacts: contacts('+201222222222') })).toBeUndefined()
  const mayRepeat = (value: string) =>
    owner.post('modules/settings', { group: 'shared', key: 'customer_duplication', value })
  // Now a repeated number is accepted as long as the name differs, which lets `second` in.
  await mayRepeat('name_n_phone')
  const second = await add({ contacts: contacts('+201222222222') })
  await mayRepeat('disabled')
  const last = await add()
  const range = { idFrom: namesake.id, idTo: last.id }

  // `second` repeats the number of `first`, and `namesake` the name of the customer Lotus. `first`
  // is not told, because the earlier of two leads that repeat each other is the one to keep.
  expect((await owner.post(`${leads}/bulk-link/verify`, range)).body.data).toEqual([
    { lead_id: second.id, contact_phone: '+201222222222' },
    { lead_id: namesake.id, company: 'LOTUS' },
  ])
  // Without leave to skip, duplicates stop the whole request, and the next line shows that not
  // even the sound leads were linked.
  expect((await owner.post(`${leads}/bulk-link`, { ...range, skip_duplicate: false })).status).toBe(409)
  expect(await field('id', `${leads}?status=linked`)).toEqual([])
  await owner.post(`${leads}/bulk-link`, { ...range, skip_duplicate: true })
  expect(await field('id', `${leads}?status=linked`)).toEqual([first.id, last.id])
  // Lotus is the oldest customer, so `slice(1)` leaves the two made from leads.
  expect((await field('customer_id')).filter(Boolean)).toEqual((await field('id', customers)).slice(1))
})

test('a spreadsheet of leads is taken whole or not at all', async () => {
  const { owner, add, seller, field } = await office()
  const karim = await seller()
  await add()
  await owner.post('modules/common/resources/items', { name: 'Chair', code: 'CH', price: 100 })
  const send = async (...rows: string[][]) =>
    karim.post(`${leads}/import`, await upload([['company', 'contact_phone', 'items', 'tags'], ...rows]))
  // Two numbers in one cell become two contacts, the first of them primary.
  const sound = ['Cedar', '01111111111, 01222222222', 'CH', 'Hot']

  // The header is row 1 and the sound row is row 2. Row 3 repeats an existing lead in other letter
  // case, row 4 repeats the second number of row 2, and row 5 names an unknown item.
  const { body } = await send(
    sound,
    ['lead 1', '01555555555'],
    ['Oak', '+201222222222'],
    ['Elm', '01556666666', 'Sofa'],
  )
  expect(Object.keys(body.errors)).toEqual(['row_3', 'row_4', 'row_5'])
  // The sound row was not stored either.
  expect(await field('company')).toEqual(['Lead 1'])
  await send(sound)
  // Karim sees his own lead alone, not the owner's Lead 1.
  expect((await karim.get(leads)).body.data).toMatchObject([
    {
      company: 'Cedar',
      contacts: [{ is_primary: true, contact_phone: { value: '+201111111111', country: 'EG' } }, {}],
      items: [{ code: 'CH' }],
      tags: [{ name: 'Hot' }],
    },
  ])
})

test('a referral cost is shared to the piaster among the leads it covers, and again among the customers', async () => {
  const { owner, add, seller, field } = await office()
  const { id } = await add()
  await add()
  await add()
  await add({ referral: 'Olx', cost: 7 })
  await owner.post(`${leads}/link`, { ids: [id] })
  const cost = { referral: 'Google', cost_amount: 100, from: '2020-01-01T00:00:00Z', to: '2090-01-01T00:00:00Z' }

  // The key for updating leads does not allow entering marketing costs.
  expect((await (await seller('crm_leads_update')).post(costs, cost)).status).toBe(403)
  const saved = (await owner.post(costs, cost)).body.data
  // 100 over three Google leads is 33.33 each with 0.01 left over, which goes to the first. The
  // single customer bears the full 100, because the cost is shared among customers separately; the
  // Olx lead keeps its 7.
  expect([await field('cost'), await field('cost', customers)]).toEqual([[33.34, 33.33, 33.33, 7], [100]])
  // With `override_customers` off, the customer takes the share of his lead, 30 / 3 = 10. The
  // earlier `to` does not take the share from the leads.
  await owner.put(`${costs}/${saved.id}`, { cost_amount: 30, override_customers: false, to: '2020-01-02T00:00:00Z' })
  // A period that ended before the leads came covers none of them, so 999 changes nothing.
  await owner.post(costs, { ...cost, cost_amount: 999, to: '2020-01-02T00:00:00Z' })
  expect([await field('cost'), await field('cost', customers)]).toEqual([[10, 10, 10, 7], [10]])
})

test('a cost that was entered at the start of its period follows whoever comes in it, and a later cost stays', async () => {
  const { owner, add, field } = await office()
  const cost = { referral: 'Google', cost_amount: 100, from: '2020-01-01T00:00:00Z', to: '2090-01-01T00:00:00Z' }
  await owner.post(costs, cost)
  await add()
  await add({ referral: 'Olx' })
  const { id } = await add()
  // The first lead had the full 100 until the third came; now they have 50 each, and Olx is not
  // covered.
  expect(await field('cost')).toEqual([50, 0, 50])
  await owner.post(costs, { ...cost, country_code: 'SA', cost_amount: 7 })
  await add({ country_code: 'SA' })
  await owner.delete(`${leads}/${id}`)
  // The Saudi lead takes 7 from the later, narrower cost. With the third lead deleted, the first
  // bears the full 100 again.
  expect(await field('cost')).toEqual([100, 0, 7])
  const [first] = (await owner.get(leads)).body.data.reverse()
  await owner.put(`${leads}/${first.id}`, { cost: 80 })
  await add({ company: 'Next' })
  await add({ company: 'Last' })
  // The 80 entered by hand stays and takes its lead out of the sharing, so the two new leads split
  // 100 between them.
  expect(await field('cost')).toEqual([80, 0, 7, 50, 50])
})

test('what marketing has cost stays the sum of its shares, whoever becomes a customer, leaves or is corrected', async () => {
  const here = await office()
  const { owner, add, field } = here
  const period = { from: '2020-01-01T00:00:00Z', to: '2090-01-01T00:00:00Z' }
  const cost = { ...period, referral: 'Google', cost_amount: 1000, override_customers: false }
  const { id } = await owner.create(costs, cost)
  const both = async () => [await field('cost'), await field('cost', customers)]
  const first = await add()
  await add()
  await owner.post(`${leads}/link`, { ids: [first.id] })
  const [third, fourth] = [await add(), await add({ cost: 12.5 })]
  // 1000 over three leads is 333.34 + 333.33 + 333.33. The fourth was entered with its own cost
  // and takes no share.
  expect(await both()).toEqual([[333.34, 333.33, 333.33, 12.5], [333.34]])

  const [customer] = await field('id', customers)
  const change = (values: object) => owner.put(`${customers}/${customer}`, values)
  await change({ referral: 'Olx' })
  // Correcting the customer's source also takes his lead out of the Google cost, and the other two
  // share 1000 as 500 each.
  expect(await both()).toEqual([[0, 500, 500, 12.5], [0]])
  await change({ referral: 'Google' })
  await change({ cost: 77 })
  // An amount entered for the customer replaces his share, so the others still carry the full
  // 1000.
  expect(await both()).toEqual([[0, 500, 500, 12.5], [77]])
  // Entering 0 gives up the customer's own amount and lets him share again. With the third lead
  // deleted, two leads remain to share.
  await change({ cost: 0 })
  await owner.delete(`${leads}/${third.id}`)
  expect(await both()).toEqual([[500, 500, 12.5], [500]])
  // The same holds for a lead: without its 12.5 it becomes the third to share.
  await owner.put(`${leads}/${fourth.id}`, { cost: 0 })
  expect(await both()).toEqual([[333.34, 333.33, 333.33], [333.34]])

  const second = await owner.create(costs, { ...cost, cost_amount: 90, override_customers: true })
  // The later cost takes precedence: 90 / 3 = 30 for each lead, and 90 for the only customer
  // because customers are now shared separately.
  expect(await both()).toEqual([[30, 30, 30], [90]])
  await owner.delete(`${costs}/${second.id}`)
  // Deleting it brings back the shares of the first cost.
  expect(await both()).toEqual([[333.34, 333.33, 333.33], [333.34]])

  // An older version has stored shares without saying so, and left customers with what they had once.
  await inRequest(here, async ({ db }) => {
    await db.execute(sql`update customers set cost = 500, shared_cost = 0`)
    await db.execute(sql`update leads set shared_cost = 0`)
  })
  await asOwner(here, findOlderShares)
  // `findOlderShares` recognises the stored amounts as shares and brings the customer from 500
  // back to 333.34.
  expect(await both()).toEqual([[333.34, 333.33, 333.33], [333.34]])
  await owner.delete(`${customers}/${customer}`)
  await owner.delete(`${costs}/${id}`)
  // Once the cost is deleted nothing is left on the leads. Had the amounts been taken for entered
  // ones, they would have stayed.
  expect(await both()).toEqual([[0, 0, 0], []])

  // What somebody enters for a lead is his customer's cost too.
  await owner.post(`${leads}/link`, { ids: [fourth.id] })
  await owner.put(`${leads}/${fourth.id}`, { cost: 9 })
  expect(await both()).toEqual([[0, 0, 9], [9]])
})

test('a lead whom the form of customers would refuse is named with what is wrong', async () => {
  const { owner, add, field, database } = await office()
  // Descending order puts Cairo before Alexandria, as the destructuring expects.
  const [cairo, alexandria] = await database.system(db =>
    db
      .select()
      .from(states)
      .where(sql`name->>'en' in ('Cairo', 'Alexandria')`)
      .orderBy(sql`name->>'en' desc`),
  )
  const place = { country_code: 'EG', state_id: cairo.id }
  const area = await owner.create('modules/common/resources/areas', { name: 'Maadi', ...place })
  await owner.post('modules/settings', {
    group: 'shared',
    key: 'interface_flags',
    value: { 'customer-area': { required: true }, 'customer-customer_kind': { required: true } },
  })
  const there = { country_code: 'EG', area_id: area.id }
  // One lead has no area, one has an area of Cairo under Alexandria, and one is in order.
  const [bare, moved, sound] = [
    await add(),
    await add({ ...there, state_id: alexandria.id }),
    await add({ ...there, state_id: cairo.id }),
  ]
  const ids = [bare, moved, sound].map(({ id }) => id)
  expect((await owner.post(`${leads}/bulk-link/verify`, { ids })).body.data).toEqual([
    { lead_id: bare.id, company: bare.company, faults: 'Area is required' },
    { lead_id: moved.id, company: moved.company, faults: 'Area does not lie in the selected province' },
  ])
  // The two faulty leads are reported and the sound one is linked all the same.
  expect((await owner.post(`${leads}/link`, { ids })).body.data).toHaveLength(2)
  expect(await field('id', `${leads}?status=linked`)).toEqual([sound.id])

  // What only customers have is asked for when somebody next edits the customer.
  await owner.post(`${customers}/fields`, { name: 'Grade', is_required: true })
  const last = await add({ ...there, state_id: cairo.id })
  expect((await owner.post(`${leads}/link`, { ids: [last.id] })).body.data).toEqual([])
  const [customer] = await field('customer_id', `${leads}?lead_id=${last.id}`)
  // The required field did not stop the linking, but it does stop the next edit that leaves it
  // empty.
  expect((await owner.put(`${customers}/${customer}`, { notes: 'Called', custom: {} })).status).toBe(422)
})

test('reports count each lead once, by its own source and tags, also after it has been linked', async () => {
  const here = await office()
  // Two tags, so that a join on tags would show up as a doubled row.
  const { id } = await here.add({ cost: 10.5, tags: ['Hot', 'VIP'] })
  await here.add({ cost: 4, referral: 'Facebook' })
  await here.owner.post(`${leads}/link`, { ids: [id] })
  const counted = (query: object) =>
    asOwner(here, context => {
      const scope = reportScope({ ...context, query: { ...query } }, [])
      const rows = leadFacts(scope)
      // Sorted by cost, so 4 comes before 10.5.
      return scope.rows(sql`select ${rows.cost}, ${rows.is_fresh} from ${rows} order by 1`)
    })
  const [fresh, linked] = [
    { cost: 4, is_fresh: true },
    { cost: 10.5, is_fresh: false },
  ]
  expect(await counted({})).toEqual([fresh, linked])
  expect(await counted({ referral: 'Facebook' })).toEqual([fresh])
  // Both tags belong to the same lead, which must still appear once.
  expect(await counted({ tags: ['Hot', 'VIP'] })).toEqual([linked])
  expect(await counted({ month: '2001-01' })).toEqual([])
})
