/*
 * Drives order tracks through their endpoints: single steps, bulk moves, visibility, export,
 * reports and the link to sales orders. Each test starts with `open`, which makes a company with
 * two customers, a courier and helpers for tracks and members. Sending timestamps is what moves a
 * track, and stampedUntil builds them. In an answer, `step` names the stamp that comes next, while
 * the `step` filter of a list names the last one set.
 */
import type { PermissionKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { rightToStamp, shownSteps } from '@contract/order-tracks'
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { lead } from '../../testing/crm'
import { download } from '../../testing/spreadsheets'
import { company } from '../../testing/suite'
import { shippingCompanies } from '../common/tables'
import { customers } from '../customers/tables'
import { orderTracks } from './tables'

const path = 'modules/ot/order-tracks'
const reports = 'modules/ot/reports'
/**
 * What each clerk here may do. Rights to stamp a step, to see the tracks of others, to delete or
 * to read reports are added test by test.
 */
const works: PermissionKey[] = ['common_order_tracks_view', 'common_order_tracks_create', 'common_order_tracks_update']
const allSteps = shownSteps.map(rightToStamp)

const open = async () => {
  const here = await company()
  const clerk = (keys: PermissionKey[] = []) => here.member({ apps: ['ot'], keys: [...works, ...keys] })
  // Written straight to the tables, without the endpoints. Palm has no state, which the report by
  // city must show as a group of its own.
  const records = await asOwner(here, async ({ db }) => {
    const customer = (company_name: string, state_id: number | null) => ({
      company_name,
      state_id,
      country_code: 'EG',
      referral: 'Google',
    })
    const [lotus, palm] = await db
      .insert(customers)
      .values([customer('Lotus', 1), customer('Palm', null)])
      .returning()
    const [swift] = await db.insert(shippingCompanies).values({ name: 'Swift' }).returning()
    return { lotus, palm, courier: swift }
  })
  // Gives only the data and does not check the status, so a refused track shows up as undefined in
  // the test that uses it.
  const track = async (values: object = {}, by = here.owner): Promise<any> =>
    (await by.post(path, { customer_id: records.lotus.id, shipping_type: 'free', shipping_cost: 0, ...values })).body
      .data
  return { here, owner: here.owner, clerk, track, ...records }
}

/** The timestamps up to a step, an hour apart. The last one has the given moment. */
const stampedUntil = (last: (typeof shownSteps)[number], at = new Date()) => {
  // For requested_shipping_at at 12:00 this gives booked_at 10:00, preparing_started_at 11:00 and
  // requested_shipping_at 12:00.
  const steps = shownSteps.slice(0, shownSteps.indexOf(last) + 1)
  return Object.fromEntries(
    steps.map((step, index) => [step, new Date(at.getTime() - (steps.length - 1 - index) * 3600_000)]),
  )
}
/**
 * A window of four hours that lies in the past, so a shipment received now counts as late.
 */
const today = { shipping_starts_at: '2024-01-05T08:00:00Z', shipping_ends_at: '2024-01-05T12:00:00Z' }

test('a track moves step by step: with courier and window, with the right of each step, and never from an old form', async () => {
  const { owner, clerk, track, courier } = await open()
  // May stamp the first two steps and no others.
  const packer = await clerk([rightToStamp('booked_at'), rightToStamp('preparing_started_at')])
  const { id, ...made } = await track(stampedUntil('booked_at'), packer)
  // With booked_at set, the next stamp is preparing_started_at. The version has the same value
  // here, and `made` is kept to play the old form later.
  expect(made).toMatchObject({ step: 'preparing_started_at', version: 'preparing_started_at', member_id: packer.id })
  // Shortens an answer to what matters: the step if it worked, otherwise the status followed by
  // the fields at fault.
  const put = async (body: object, by = owner) => {
    const answer = await by.put(`${path}/${id}`, body)
    return answer.body.data?.step ?? [answer.status, ...Object.keys(answer.body.errors ?? {})]
  }

  const requested = stampedUntil('requested_shipping_at')
  // Both faults are told at once: an earlier stamp emptied below later ones, and no courier for
  // the step that needs one.
  expect(await put({ ...requested, booked_at: null })).toEqual([422, 'booked_at', 'shipping_company_id'])
  // The data is complete, but the packer has no right to stamp this step.
  expect(await put({ ...requested, shipping_company_id: courier.id }, packer)).toEqual([403])
  expect(await put({ ...requested, shipping_company_id: courier.id })).toBe('shipping_started_at')
  // `made` is spread last and brings the version from before the move, so the form is out of date.
  // The same note with the current version passes.
  expect(await put({ notes: 'Ring twice', version: 'preparing_started_at', ...made }, packer)).toEqual([409])
  expect(await put({ notes: 'Ring twice', version: 'shipping_started_at' }, packer)).toBe('shipping_started_at')

  // The courier stays required once its step is done.
  expect(await put({ shipping_company_id: null })).toEqual([422, 'shipping_company_id'])
  // Spreading `requested` last keeps the three stamps already saved as they are. Only the later
  // ones are new.
  const paid = { ...stampedUntil('shipper_paid_at'), ...requested }
  // The window needs an end, the end must not lie before the start, and the cost must not be
  // negative. Each case names its own field.
  expect(await put({ ...paid, ...today, shipping_ends_at: null })).toEqual([422, 'shipping_ends_at'])
  expect(await put({ ...paid, ...today, shipping_ends_at: '2024-01-04' })).toEqual([422, 'shipping_ends_at'])
  expect(await put({ ...paid, ...today, shipping_cost: -1 })).toEqual([422, 'shipping_cost'])
  expect(await put({ ...paid, ...today })).toBe('completed_at')
  // Nobody has sent completed_at. It takes the moment of the last stamp, shipper_paid_at.
  expect((await owner.get(`${path}/${id}`)).body.data.completed_at).toBe(paid.shipper_paid_at.toISOString())
  expect(await put({ shipping_ends_at: '2024-01-09' })).toEqual([422, 'shipping_ends_at'])

  // The values sent for completed_at and `step` have no effect, as both follow from the stamps.
  // Emptying the last stamp therefore takes the track one step back and clears completed_at.
  expect(await put({ shipper_paid_at: null, completed_at: new Date(), step: 'booked_at' })).toBe('shipper_paid_at')
  expect((await owner.get(`${path}/${id}`)).body.data.completed_at).toBeNull()
  // Canceling needs no right to stamp and leaves the step as it was.
  expect(await put({ canceled_at: new Date(), cancelation_reason: 'refused' }, packer)).toBe('shipper_paid_at')
  // A canceled track takes no further stamps.
  expect(await put({ shipper_paid_at: new Date() })).toEqual([422, 'shipper_paid_at'])
  // The step is still shipper_paid_at, yet this version is out of date, so canceling changes the
  // version too.
  expect(await put({ canceled_at: null, version: 'shipper_paid_at' })).toEqual([409])
  // Notes can still be changed on a canceled track.
  expect(await put({ notes: 'Sent back' })).toBe('shipper_paid_at')
})

test('several tracks move on together, or none of them does', async () => {
  const { owner, clerk, track, courier } = await open()
  const preparing = stampedUntil('preparing_started_at')
  // Only the second track has a courier, so a bulk move that names none must fail because of the
  // first.
  const tracks = [await track(preparing), await track({ ...preparing, shipping_company_id: courier.id })]
  const behind = await track(stampedUntil('booked_at'))
  const canceled = await track({ ...preparing, canceled_at: new Date() })
  // `more` is spread last, so a case can replace a field, or drop it by giving undefined, which
  // JSON leaves out.
  const confirm = async (order_ids: number[], more: object = {}, by = owner) =>
    (
      await by.post(`${path}/confirm-bulk`, {
        currentStep: 'preparing_started_at',
        nextStep: 'requested_shipping_at',
        shipping_company_id: null,
        order_ids,
        ...more,
      })
    ).status
  const ids = tracks.map(({ id }) => id)
  const company = { shipping_company_id: courier.id }

  // In order: one track is a step behind, one is canceled, one does not exist, the courier is
  // missing, the next step is missing, a step is skipped, the right to stamp is missing, and the
  // member cannot see the owner's tracks. If any of these moved a track, the next request would
  // find it elsewhere.
  expect([
    await confirm([...ids, behind.id], company),
    await confirm([...ids, canceled.id], company),
    await confirm([...ids, 999_999], company),
    await confirm(ids),
    await confirm(ids, { ...company, nextStep: undefined }),
    await confirm(ids, { ...company, nextStep: 'shipping_started_at' }),
    await confirm(ids, company, await clerk(['common_order_tracks_update_all'])),
    await confirm(ids, company, await clerk(allSteps)),
  ]).toEqual([409, 409, 404, 422, 422, 422, 403, 404])
  // Either request may win, hence the sort. The loser finds the tracks already moved.
  expect(await Promise.all([confirm(ids, company), confirm(ids, company)]).then(all => all.sort())).toEqual([200, 409])

  const onTheWay = { currentStep: 'requested_shipping_at', nextStep: 'shipping_started_at' }
  // Starting the shipment needs the whole window, in bulk as well.
  expect(await confirm(ids, { ...onTheWay, ...today, shipping_ends_at: null })).toBe(422)
  expect(await confirm(ids, { ...onTheWay, ...today })).toBe(200)
  // Listed under the stamp they got last, while each entry names the one to come.
  const listed = (await owner.get(`${path}?step=shipping_started_at`)).body.data
  expect(listed).toHaveLength(2)
  for (const entry of listed)
    expect(entry).toMatchObject({ step: 'client_received_at', shipping_company: { name: 'Swift' }, notes: null })
})

test("members work with their own and their team's tracks, and see all counts under the filters of the list", async () => {
  const { here, owner, clerk, track, lotus, palm } = await open()
  // Mona may delete, karim may stamp every step, and sara may see all tracks but gets no right to
  // change those of others.
  const [mona, karim, sara] = [
    await clerk(['common_order_track_delete']),
    await clerk(allSteps),
    await clerk(['common_order_tracks_view_all']),
  ]
  // From here on karim's tracks are also those of mona's team.
  await lead(here, mona, karim)
  const booked = stampedUntil('booked_at')
  const ofKarim = await track({ ...booked, source: 'Instagram', orderable_type: 'Any\\Kind', orderable_id: 7 }, karim)
  await track({ ...booked, customer_id: palm.id }, karim)
  // Has no stamp at all, so its step is booked_at.
  const ofOwner = await track({ customer_id: palm.id })

  const seen = async ({ get }: typeof owner, query = '') =>
    (await get(`${path}?${query}`)).body.data.map(({ id }: { id: number }) => id)
  // Mona sees karim's two tracks, and sara also the owner's.
  expect((await seen(mona)).length).toBe(2)
  expect((await seen(sara)).length).toBe(3)
  // A track one may see but not change answers 403, as for sara. One that is out of sight answers
  // 404, as for mona. Deleting needs a right of its own, even for karim's own track.
  expect((await mona.put(`${path}/${ofKarim.id}`, { notes: 'Fragile' })).status).toBe(200)
  expect((await sara.put(`${path}/${ofKarim.id}`, { notes: 'Fragile' })).status).toBe(403)
  expect((await mona.put(`${path}/${ofOwner.id}`, { notes: 'Fragile' })).status).toBe(404)
  expect((await karim.delete(`${path}/${ofKarim.id}`)).status).toBe(403)

  // Different filters must all match, while the values within one list are alternatives: Instagram
  // or Friend.
  expect(await seen(owner, 'state_id=1&country_code=EG&source[]=Instagram&source[]=Friend')).toEqual([ofKarim.id])
  // Ids that fit no track, even a fraction, give an empty list and not an error.
  expect([await seen(owner, 'track_id=01012345678'), await seen(owner, 'sales_order_id=1.5')]).toEqual([[], []])
  const yesterday = new Date(Date.now() - 864e5).toISOString()
  // The track was booked just now, so a range that ends a day ago leaves it out.
  expect(await seen(owner, `date_type=booked_at&date_range[]=2020-01-01&date_range[]=${yesterday}`)).toEqual([])
  // The filter by step narrows the list but not the counts, whereas the customer narrows both.
  // Palm has one track booked and one without a stamp, and the counts go by the stamp that comes
  // next: 1 and 1.
  const { extra, total } = (await owner.get(`${path}?with_counts=true&step=booked_at&customer_id=${palm.id}`)).body
  expect([total, extra.order_track_counts]).toEqual([1, { booked_at: 1, preparing_started_at: 1 }])
  expect((await owner.get(`${path}/${ofKarim.id}`)).body.data).toMatchObject({
    orderable_type: 'Any\\Kind',
    orderable_id: 7,
    customer: { company_name: lotus.company_name, state: { id: 1 } },
    model_name: modelClass.orderTrack,
  })
  expect((await mona.delete(`${path}/${ofKarim.id}`)).status).toBe(200)

  // Karim's track for Lotus is deleted by now, and the owner's has no stamp, so one booked track
  // is left, for Palm.
  const sheet = `${path}/export?from=0&to=500&filters[step]=booked_at&columns[]=id&columns[]=client`
  // This export answers to POST, so `file` is wrapped to pass the method on.
  expect(await download({ ...owner, file: given => owner.file(given, 'POST') }, sheet)).toEqual([
    ['ID', 'Customer'],
    [expect.any(Number), 'Palm'],
  ])
})

test('reports tell how far tracks are, who is late and what was canceled, to those who may read them', async () => {
  const { here, owner, clerk, track, lotus, palm, courier } = await open()
  // One moment for stamps, cancelation and expected days, so that they agree.
  const at = new Date()
  const item = (
    await owner.post('modules/common/resources/items', { name: 'Lamp', code: 'L', price: 40, is_service: true })
  ).body.data.id
  const received = stampedUntil('client_received_at', at)
  const withCourier = { shipping_company_id: courier.id, shipping_type: 'charged', shipping_cost: 30 }
  // Its window has long passed, while that of the next track lasts until tomorrow. So one of the
  // two is late, and together they cost 60 to ship.
  const late = await track({ ...received, ...withCourier, ...today })
  const tomorrow = new Date(at.getTime() + 864e5)
  await track({ ...received, ...withCourier, shipping_starts_at: at, shipping_ends_at: tomorrow, customer_id: palm.id })
  const off = await track({ ...stampedUntil('booked_at'), canceled_at: at, cancelation_reason: 'out_of_stock' })
  // Moves the creation out of the range asked for below, while the cancelation stays inside it.
  // The reports must still count the track, so they cannot go by created_at there.
  await asOwner(here, ({ db }) =>
    db
      .update(orderTracks)
      .set({ created_at: new Date('2024-03-01') })
      .where(eq(orderTracks.id, off.id)),
  )

  const orders = 'modules/common/resources/sales-orders'
  // Called twice for the same track. The first order comes to 3 × 40 = 120, the second is refused,
  // as the track already has one.
  const order = () =>
    owner.post(orders, {
      customer_id: lotus.id,
      saleable_type: late.model_name,
      saleable_id: late.id,
      items: [{ itemizable_type: modelClass.item, itemizable_id: item, quantity: 3, currency_price: 40 }],
    })
  const { id, saleable } = (await order()).body.data
  expect(saleable).toEqual({ id: late.id, client_received_at: late.client_received_at })
  expect((await order()).status).toBe(409)
  expect((await owner.get(`${path}/${late.id}`)).body.data.sales_order).toMatchObject({
    id,
    sales: 120,
    items: [{ name: 'Lamp' }],
  })

  // The reports are split between two rights: canceled tracks need the first, the report by city
  // the second. So each of these two is refused what the other may read.
  const [reader, seller] = [
    await clerk(['ot_view_reports', 'ot_view_others_reports']),
    await clerk(['crm_view_reports']),
  ]
  const thisYear = `date_range[]=2025-01-01&date_range[]=${tomorrow.toISOString()}`
  const overview = (await reader.get(`${reports}/order-tracks-ov?${thisYear}`)).body
  // Both received tracks wait for shipper_paid_at, and only one has an order, hence 120. The
  // canceled track is counted apart, under no step.
  expect(overview.tracksStepsStatistics).toEqual({
    shipper_paid_at: { total: 2, total_sales: 120 },
    canceled: { total: 1 },
  })
  // Counts stamps by day, not tracks by their present step. The slice leaves month and day.
  expect(overview.monthlyTracksSteps).toContainEqual({
    step: 'client_received_at',
    create_day: at.toISOString().slice(5, 10),
    total: 2,
  })
  expect((await reader.get(`${reports}/canceled-orders?${thisYear}`)).body).toEqual({
    reports: [{ date: at.toISOString().slice(0, 10), total: 1 }],
    pieReport: [{ reason: 'out_of_stock', total: 1 }],
  })
  expect((await seller.get(`${reports}/canceled-orders`)).status).toBe(403)
  expect((await reader.get(`${reports}/states-statistics`)).status).toBe(403)
  // The seller may read this report but has no tracks of his own, so it is empty.
  expect((await seller.get(`${reports}/states-statistics`)).body.records.data).toEqual([])

  // The step leaves out the canceled track, which only got as far as booked_at. Palm's missing
  // state comes last.
  const cities = (
    await owner.get(`${reports}/states-statistics?step=client_received_at&sort_by=state_id&sort_desc=asc`)
  ).body
  expect(cities.records.data.map(({ state_id, total }: any) => [state_id, total])).toEqual([
    [1, 1],
    [null, 1],
  ])
  // The state arrives as JSON inside a string, so it is parsed once more.
  expect(JSON.parse(cities.records.data[0].state)).toEqual({ id: 1, name: expect.any(String) })
  // Keyed by state id. The group without a state has the empty string as its key.
  expect(cities.sales).toEqual({ 1: { total_sales: 120 }, '': { total_sales: 0 } })

  const couriers = async (query: string) => (await owner.get(`${reports}/shipping-statistics?${query}`)).body.data
  // The stamps are an hour apart, so the average from shipping to receipt is 60 minutes. Only the
  // track with the past window is late.
  expect(await couriers(thisYear)).toMatchObject([
    {
      shipping_company_name: 'Swift',
      total: 2,
      sales_total: 120,
      shipping_cost_total: 60,
      total_delayed_orders: 1,
      avg_time: 60,
    },
  ])
  expect(await couriers(`${thisYear}&is_city_based=true&state_id=1`)).toMatchObject([{ state_id: 1, total: 1 }])
  // The canceled track never had a courier, hence the group without a name.
  expect(await couriers(`${thisYear}&is_canceled_only=true`)).toMatchObject([{ shipping_company_name: null, total: 1 }])

  // The higher id has the name that comes first in the alphabet. The order expected below shows
  // that sorting by state_id goes by name, not by number.
  const [cairo, alexandria] = [842, 844]
  await asOwner(here, async ({ db }) => {
    await db.update(customers).set({ state_id: cairo }).where(eq(customers.id, lotus.id))
    await db.update(customers).set({ state_id: alexandria }).where(eq(customers.id, palm.id))
  })
  const byName = (await owner.get(`${reports}/states-statistics?sort_by=state_id&sort_desc=asc`)).body.records.data
  expect(byName.map(({ state_id }: any) => state_id)).toEqual([alexandria, cairo])

  await owner.delete(`${orders}/${id}`)
  // Deleting the order only clears the link. The track stays.
  expect((await owner.get(`${path}/${late.id}`)).body.data.sales_order_id).toBeNull()
})

test('a canceled shipment tells that its order still counts as sold, and is not late', async () => {
  const { owner, track, courier, lotus } = await open()
  // Neither is received and the window has passed, so both would be late. After one is canceled,
  // both are still in the total but only the other counts as late.
  const sent = { ...stampedUntil('shipping_started_at'), ...today, shipping_company_id: courier.id }
  const [refused, late] = [await track(sent), await track(sent)]
  const order = { customer_id: lotus.id, saleable_type: modelClass.orderTrack, saleable_id: refused.id }
  const items = [{ name: 'Lamp', quantity: 1, currency_price: 100 }]
  const sold = (await owner.post('modules/common/resources/sales-orders', { ...order, items })).body.data
  const cancel = { canceled_at: new Date(), cancelation_reason: 'refused' }
  // True because the track is canceled while its order still exists. Once the order is deleted it
  // turns false, and for the track that was never canceled it is false from the start.
  expect((await owner.put(`${path}/${refused.id}`, cancel)).body.data.order_stands).toBe(true)
  const { data } = (await owner.get(`${reports}/shipping-statistics?date_range[]=2020-01-01&date_range[]=2099-01-01`))
    .body
  expect(data).toMatchObject([{ total: 2, total_delayed_orders: 1 }])

  await owner.delete(`modules/common/resources/sales-orders/${sold.id}`)
  expect((await owner.get(`${path}/${refused.id}`)).body.data.order_stands).toBe(false)
  expect(late.order_stands).toBe(false)
})
