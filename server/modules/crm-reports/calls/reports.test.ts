/*
 * Checks the reports on calls, visits and marketing against one shared business year. The year is
 * stored once, together with the tags, items, catalogue views and the location that the expected
 * figures build on. The tests then only read reports or add members, so none depends on another.
 * Most are entries of a table, with a question and the part of the answer that matters; the others
 * cover default months, rights and spreadsheets.
 */
import { eq } from 'drizzle-orm'
import { beforeAll, expect, test } from 'vitest'
import { asOwner } from '../../../core/callers'
import { download } from '../../../testing/spreadsheets'
import { businessYear } from '../../../testing/year'
import { callItems, callTags, catalogueViews } from '../../calls/tables'
import { tags } from '../../common/tables'
import { customers, customerTags } from '../../customers/tables'
import marketing from '../marketing'
import visits from '../visits'
import calls from '.'

const at = 'modules/crm/reports'
/**
 * Set before the tests run, but after the entries of `test.each` are built, so those entries
 * cannot use it.
 */
let year: Awaited<ReturnType<typeof businessYear>>
let offer: { id: number }

beforeAll(async () => {
  year = await businessYear()
  const { lotus, palm, chair, desk } = year
  const { booked, revisited, requested } = year.calls
  await asOwner(year.here, async ({ db }) => {
    const [vip, offered] = await db
      .insert(tags)
      .values([{ name: 'VIP' }, { name: 'Offer' }])
      .returning()
    offer = offered
    await db.insert(customerTags).values([lotus, palm].map(({ id }) => ({ customer_id: id, tag_id: vip.id })))
    // "Offer" is on this one call only, which explains its 1140 in the sales by tag. "VIP" reaches
    // 1640 because it also covers the other orders of its customers.
    await db.insert(callTags).values([vip, offer].map(({ id }) => ({ call_id: booked.id, tag_id: id })))
    // The same item on three calls is expected as two favourites with 2 and 1, since that report
    // groups by member as well as by item.
    await db
      .insert(callItems)
      .values([booked, revisited, requested].map(({ id }) => ({ call_id: id, item_id: chair.id })))
    const view = (call_id: number, item_id: number, seconds: number) => ({
      call_id,
      item_id,
      seconds,
      date: new Date(),
    })
    // Two views of one item in the same call stay two records: the report on views expects 2 of
    // them with 30 + 45 = 75 seconds.
    await db
      .insert(catalogueViews)
      .values([view(booked.id, chair.id, 30), view(booked.id, chair.id, 45), view(requested.id, desk.id, 9)])
    // The visit map expects this location twice, once for each visit to the customer.
    await db.update(customers).set({ location: '30.05,31.23' }).where(eq(customers.id, lotus.id))
  })
})

/**
 * A series of a single day. Arrays are compared with their full length, so figures on a second day
 * would fail.
 */
const on = (date: string, total: number, total_cost: number) => [{ creation_date: date, total, total_cost }]

// prettier-ignore
test.each<[string, object]>([
  ['call-canceled?result=busy', { reports: [{ date: '2024-06-02', total: 1 }], pieReport: [{ reason: 'bad_support', total: 1 }] }],
  ['call-no-interest?master_call_only=1', { pieReport: [{ reason: 'high_price', total: 1 }] }],
  ['call-no-interest?master_call_only=0', { reports: [], pieReport: [] }],
  ['call-results?result=call_back', { reports: { call_back: { calls: 2, clients: 2 } }, noCallsCustomers: 1 }],
  ['call-result-marketing-agency?', { totalCustomers: { Beacon: { total_clients: 2 }, '': { total_clients: 1 } } }],
  ['call-progress-statistics?', { phase1: 8, phase2: 6, phase3: 2, phase4: 1 }],
  ['call-progress-statistics?tags[]=Offer', { phase1: 1, phase4: 1 }],
  ['call-sources?', { Google: { calls: 5, contacted_clients: 2, not_contacted_clients: 1 }, Email: { calls: 3 } }],
  ['area-call-statistics?sort_by=crm_call_visit_count&sort_desc=desc', { records: { data: [
    { locale_name: 'Dokki', crm_call_actions_count: 2, crm_call_visit_count: 2 },
    { locale_name: null, crm_call_actions_count: 3, crm_call_visit_count: 1 },
  ] } }],
  ['call-customer-statuses?', { calls: [{ total: 8 }], customers: [{ total: 3 }] }],
  ['call-favorite-items?', { data: [{ name: 'Chair', crm_calls_count: 2 }, { name: 'Chair', crm_calls_count: 1 }] }],
  // The order for the chairs has the tag "VIP" through its customer and through its call, but counts only once. So does
  // its payment in the next year.
  ['call-tag-sales?', { data: [{ name: 'VIP', sales: 1640, collection: 1190 }, { name: 'Offer', sales: 1140, collection: 690 }] }],
  ['call-duration-daily-timeline?date=2024-03-01', { 'Mona Adel': [{ creation_hour: 12, creation_minute: 0, duration: 1800 }] }],
  // The range does not include its end.
  ['dated-actions-timeline?date_range[]=2024-07-01T12:00:00Z&date_range[]=2024-12-10T12:00:00Z', [
    { title: 'Palm', ends_at: expect.stringContaining('12:30'), representative: { user: { name: 'Mona Adel' } } },
  ]],

  ['marketing-agency-results?result[]=call_back', { reports: [{ marketing_provider: 'Beacon', total: 2 }] }],
  ['marketing-agency-sales?', { sales: { '': [{ create_month: '2024-08', amount: 500 }] } }],
  ['clients-daily-referral-statistics?', { Beacon: on('2024-05-01', 1, 80), Horizon: on('2024-02-01', 1, 20) }],
  ['clients-daily-tag-statistics?', { VIP: on('2024-05-01', 1, 80) }],
  ['leads-campaign-sales?', { costs: { Spring: { amount: 200 } }, sales: { Spring: { amount: 500 }, Autumn: { amount: 1140 } } }],
  ['leads-campaign-statistics?campaign_name[]=Spring', [{ has_sales: false, total: 1 }, { has_sales: true, total: 1 }]],

  // Cedar was visited too, but has no known location.
  ['visit-map?', [1, 2].map(() => ({ customer: { company_name: 'Lotus', location: '30.05,31.23' } }))],
  ['visit-timeline?', { per_page: 20, data: [
    { result_data: { reason: 'high_price' } }, { result: 'scheduled_follow_up' }, { call_catalogue_views: [{ item: { name: 'Chair' } }, {}] },
  ] }],
  ['visits-catalogue-views?', { data: [{ item_name: 'Chair', views: 2, seconds: 75 }, { item_name: 'Desk', views: 1 }] }],
  ['planned-visit-status?month=2024-03-15&customer_class[]=A', { pagination: { total: 1 }, plannedVisits: {
    1: [{ call_id: expect.any(Number) }], 20: [{}], 27: [{ call_id: null, planned_on: '2024-03-27' }],
  } }],
  ['member-planned-visits-comparison?customer_class[]=A', { members: { total: 1 }, comparisons: [
    { is_visited: 0, total_visits: 1, standard_visits: 4 }, { is_visited: 1, total_visits: 2 },
  ] }],
  ['planned-visit-coverage?month=2024-04-15', []],
])('%s in the business year', async (asked, expected) => {
  // Each question already contains its `?`, so the year can be appended. Further fields in an
  // answer are ignored, but the length of an array counts: an empty `{}` in the expected list
  // still demands an entry.
  expect((await year.owner.get(`${at}/${asked}&year=2024`)).body).toMatchObject(expected)
})

// The year does have planned visits, so these lists would not be empty if a missing month meant no
// limit.
test.each(['member-planned-visits-comparison', 'area-planned-visits-coverage'])(
  '%s without a month is of this month, not of all times',
  async slug => expect((await year.owner.get(`${at}/${slug}`)).body.comparisons).toEqual([]),
)

test('tags are chosen by their ids for the sales by tag', async () => {
  // Other reports take names in the same parameter, like `tags[]=Offer` above. This one hands its
  // values on as ids.
  const { body } = await year.owner.get(`${at}/call-tag-sales?tags[]=${offer.id}`)
  expect(body.data).toMatchObject([{ name: 'Offer', sales: 1140 }])
})

test('every report needs its right, and tells a leader of a member outside his team what it tells of nobody', async () => {
  const { mona, sara, owner, member } = year
  // Has the app but no keys, so the 403 below shows that the app alone does not open a report.
  // Having no records either, this member also serves as the "nobody" of the comparison.
  const stranger = await member({ apps: ['crm'] })
  for (const { path } of [...calls, ...visits, ...marketing]) {
    // Reports differ in which of the two parameters they read, so both carry the same id.
    const about = (id: number) => `${path}?year=2024&member_ids[]=${id}&other_member_id=${id}`
    expect((await stranger.get(path)).status, path).toBe(403)
    // Comparing with the owner's answer about a member without records suits every report,
    // whatever its empty answer looks like. The status has to be 200, not an error.
    expect(await mona.get(about(sara.id)), path).toEqual({
      status: 200,
      body: (await owner.get(about(stranger.id))).body,
    })
  }
})

test("a right of its own shows everybody's follow-ups in the calendar, and nothing else", async () => {
  // The first key opens the reports, the second widens the calendar alone.
  const planner = await year.member({ apps: ['crm'], keys: ['crm_view_reports', 'crm_view_others_dated_timeline'] })
  const asked = `?year=2024&other_member_id=${year.sara.id}`
  expect((await planner.get(`${at}/dated-actions-timeline${asked}`)).body).toMatchObject([{ title: 'Palm' }])
  // This needs `toEqual`, because an empty object in `toMatchObject` would accept any results.
  expect((await planner.get(`${at}/call-results${asked}`)).body.reports).toEqual({})
})

test('spreadsheets hold the figures of their pages, and name the results', async () => {
  const grid = await download(year.owner, `${at}/call-result-marketing-agency?year=2024&export=true`)
  // Each provider and the total head two columns, which leaves blank cells between the headings.
  // "Unknown" stands for customers without a provider.
  expect(grid[0].filter(Boolean)).toEqual(['Result', 'Beacon', 'Unknown', 'Total'])
  expect(grid).toContainEqual(['Call Back', 2, 2, 0, 0, 2, 2])
  // The last two columns add up the others: 7 + 1 = 8 and 2 + 1 = 3. The 2 and 1 are the same
  // customers per provider as on the page, so one with several results counts once here.
  expect(grid.at(-1)).toEqual(['Total', 7, 2, 1, 1, 8, 3])

  // The headings are skipped, and the newest visit comes first.
  const [, latest, ...others] = await download(year.mona, `${at}/visit-timeline?should_export=1`)
  expect(latest.slice(1, 7)).toEqual([
    new Date('2024-08-05T12:00:00Z'),
    'Cedar',
    'Mona Adel',
    'Not Interested',
    null,
    40,
  ])
  // Together with the latest, these are the three visits that the page shows as well.
  expect(others).toHaveLength(2)
})
