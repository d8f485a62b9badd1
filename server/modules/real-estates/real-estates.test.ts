/*
 * Tests units and projects through requests to the server, from what is left of a unit to
 * contacts, pickers, spreadsheets and calls. Each test calls `agency` first, which sets up a
 * company with two customers and one project and returns helpers bound to it. Most tests then
 * change orders, contracts, subscriptions or invoices and read the unit again, since its status is
 * worked out from these and not just stored.
 */
import type { PermissionKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import type { Caller } from '../../testing/company'
import { download, upload } from '../../testing/spreadsheets'
import { company } from '../../testing/suite'
import { customers } from '../customers/tables'
import { renewSubscriptions } from '../sales'
import { standingOf } from './left'

const at = 'modules/real-estates'
const [projects, units] = [`${at}/projects`, `${at}/items`]
const [orders, contracts] = ['modules/common/resources/sales-orders', 'modules/crm/contracts']
/**
 * Enough to see and change units, but not the contacts that somebody else has entered.
 */
const keeping: PermissionKey[] = ['real_estates_project_items_view', 'real_estates_project_items_modify']
/**
 * The space after the comma of the location is meant to be there: the coordinates must come out
 * trimmed.
 */
const dreamland = {
  name: 'Dreamland',
  holder_name: 'Nabil Fahmy',
  owner_phone_number: '+201000000001',
  code: 'DL',
  operation_company: 'Delta',
  facilities: 'Pool',
  location: '30.01, 31.02',
}

/**
 * Nothing is shared between tests, so each may count records and expect exact totals.
 */
const agency = async () => {
  const here = await company()
  const { owner } = here
  // The customers go straight into the table, because these tests are not about how customers are
  // entered.
  const [customer, other] = await asOwner(here, ({ db }) =>
    db
      .insert(customers)
      .values(['Lotus', 'Nile'].map(company_name => ({ company_name, country_code: 'EG', referral: 'Google' })))
      .returning(),
  )
  const project = (await owner.post(projects, dreamland)).body.data
  const add = async (values: object, by: Caller = owner) => (await by.post(units, values)).body.data
  // The price is 1000 whatever the unit costs, which makes the sums of orders easy to tell.
  const line = (unit: { id: number }, quantity = 1) => ({
    itemizable_type: modelClass.realEstateItem,
    itemizable_id: unit.id,
    quantity,
    currency_price: 1000,
  })
  // Without a subscription the order is a sale. The whole response is returned, so that a test can
  // also look at a refusal.
  const sell = (unit: { id: number }, quantity = 1, customer_id = customer.id) =>
    owner.post(orders, { customer_id, items: [line(unit, quantity)] })
  const read = async ({ id }: { id: number }) => (await owner.get(`${units}/${id}`)).body.data
  // Always in this order: how many are left, how many are sold or let, the status, and the order
  // that took the last one.
  const stands = async (unit: { id: number }) => {
    const {
      stock,
      sales_order_items_sum_quantity: sold,
      availability_status: status,
      sales_order_id,
    } = await read(unit)
    return [stock, sold, status, sales_order_id]
  }
  // `here` is also returned whole, because `asOwner` needs the company itself.
  return { ...here, here, customer, other, project, add, line, sell, read, stands }
}

test('what is left of a unit follows from its orders and down payments', async () => {
  const { owner, customer, other, project, add, sell, stands } = await agency()
  const flat = await add({ code: 'A-1', project_id: project.id, price: 900_000 })
  const contract = { type: 'real_estate_down_payment', customer_id: customer.id, real_estate_item_ids: [flat.id] }
  const { id: contractId, real_estate_items } = (await owner.post(contracts, contract)).body.data
  expect(real_estate_items).toMatchObject([{ code: 'A-1', price: 900_000, project: { name: 'Dreamland' } }])
  // A reservation takes nothing from the stock. The status is 'booked' because 1 reserved is as
  // many as the 1 left.
  expect(await stands(flat)).toEqual([1, 0, 'booked', null])

  // The customer's own reservation does not stand in the way of the purchase.
  const order = (await sell(flat)).body.data
  expect(order.items).toMatchObject([{ name: 'A-1', itemizable: { code: 'A-1', stock: 0 } }])
  expect(await stands(flat)).toEqual([0, 1, 'not_available', order.id])
  // Nothing is left in the time of this order, nor on a day far ahead, so the text is the one for
  // units that are gone and not the one for let units.
  expect((await sell(flat, 1, other.id)).body.errors).toEqual({
    'items.0.quantity': [expect.stringContaining('no longer')],
  })

  // With the order gone, the reservation counts again. Only when the contract is deleted too does
  // the unit become available.
  await owner.delete(`${orders}/${order.id}`)
  expect(await stands(flat)).toEqual([1, 0, 'booked', null])
  await owner.delete(`${contracts}/${contractId}`)
  expect(await stands(flat)).toEqual([1, 0, 'available', null])

  const equal = await add({ code: 'B', stock: 20 })
  const three = (await sell(equal, 3)).body.data
  // No order is named as long as some are left: 20 - 3 = 17.
  expect(await stands(equal)).toEqual([17, 3, 'available', null])
  const [stored] = three.items
  // The line keeps its id, so the order changes the line it has. The record of the unit that came
  // with it is not sent back.
  const changed = (quantity: number) =>
    owner.put(`${orders}/${three.id}`, { items: [{ ...stored, quantity, itemizable: undefined }] })
  // An order does not count against itself. All 20 can be had although 3 are sold to it already,
  // and only 21 is too many. If its own 3 counted, 20 would be refused as well.
  expect([(await changed(21)).status, (await changed(20)).status]).toEqual([422, 200])
  // The filter by status uses the same rule as the records.
  const found = async (status: string) =>
    (await owner.get(`${units}?availability_status=${status}`)).body.data.map(({ code }: any) => code)
  expect([await found('available'), await found('not_available')]).toEqual([['A-1'], ['B']])
  // All 20 of the other unit are sold by now, which leaves A-1 as the only one with stock.
  expect((await owner.get(`${units}?has_stock=true`)).body.data).toHaveLength(1)
})

// Fixed dates are used here, so the test moves the present day instead of the term.
test('a let office is taken until the last day of its subscription, however often that is renewed', async () => {
  const here = await agency()
  const { owner, add, sell } = here
  const office = await add({ code: 'O-1' })
  const order = (await sell(office)).body.data
  // The subscription is added to an order that exists already, which turns the sale into a lease.
  const term = { order_id: order.id, starts_at: '2026-01-01', ends_at: '2026-03-31', invoice_period: 'monthly' }
  const subscription = (await owner.post('modules/common/sales/subscriptions', term)).body.data
  const on = (day: string) =>
    asOwner(here, async context => {
      // At noon in UTC, with UTC as the time zone, so that the day is the same wherever the test
      // runs.
      const then = { ...context, backdated: new Date(`${day}T12:00Z`), timeZone: 'UTC' }
      // Renewals come first, so that the status is read with the orders of all months up to that
      // day in place.
      await renewSubscriptions(then)
      const { stock, availability_status, sales_order_id, is_let } = (await standingOf(then, [office.id])).get(
        office.id,
      )!
      return [stock, availability_status, sales_order_id, is_let]
    })
  // The last day still belongs to the lease. One day later the office is free and no order is
  // named.
  expect(await on('2026-03-31')).toEqual([0, 'not_available', order.id, true])
  expect(await on('2026-04-01')).toEqual([1, 'available', null, false])
  // January, February and March: the first order and two renewals.
  expect((await owner.get(`${orders}?subscription_id=${subscription.id}`)).body.total).toBe(3)
  // Without the subscription, the first order is a sale of the office. Its renewals still take no unit.
  await owner.delete(`modules/common/sales/subscriptions/${subscription.id}`)
  // The same day as before, but now the office is sold for good. It is one unit taken and not
  // three, and no longer let.
  expect(await on('2026-04-01')).toEqual([0, 'not_available', order.id, false])
})

// Both orders are sent at once, so this also tests that the check and the saving of one order are
// not mixed with those of the other.
test('of two sellers of one flat the second is refused, and a form opened before the sale puts nothing on offer again', async () => {
  const { owner, add, sell, stands, read } = await agency()
  const flat = await add({ code: 'A-1', notes: 'Quiet', floor1: '3' })
  const opened = await read(flat)
  const answers = await Promise.all([sell(flat), sell(flat)])
  // Either of them may come first, hence the sorting.
  expect(answers.map(({ status }) => status).sort()).toEqual([200, 422])

  // The form sends only a price and empty notes. Fields that it leaves out, such as the code and
  // the floor, must stay, while an empty one is cleared to null.
  const form = new FormData()
  for (const [name, value] of Object.entries({ price: '5', notes: '' })) form.set(name, value)
  const saved = (await owner.post(`${units}/${flat.id}`, form)).body.data
  expect(saved).toMatchObject({ code: 'A-1', notes: null, floor1: '3', price: 5, stock: 0 })
  // What the form was opened with: one left and available. Saving it must bring back neither of
  // these.
  expect(opened).toMatchObject({ notes: 'Quiet', stock: 1, availability_status: 'available' })
  expect((await stands(flat)).slice(0, 3)).toEqual([0, 1, 'not_available'])
  // Another one has been built.
  await owner.put(`${units}/${flat.id}/stock`, { value: 1 })
  // The value sent is the number left and not the number there ever was. With 1 sold and 1 left,
  // the stored stock comes to 2.
  expect((await stands(flat)).slice(0, 3)).toEqual([1, 1, 'available'])
})

// Three members differ in one thing each: the clerk enters the unit, the colleague has the same
// rights but did not enter it, and the keeper has the right to contacts.
test('contacts are read and kept by whoever entered the unit or has the right, unless they are public', async () => {
  const { owner, member, customer, project, add } = await agency()
  const [clerk, colleague, keeper] = [
    await member({ apps: ['real_estates', 'crm'], keys: keeping }),
    await member({ apps: ['real_estates', 'crm'], keys: keeping }),
    await member({ apps: ['real_estates'], keys: [...keeping, 'real_estates_project_items_modify_contact_info'] }),
  ]
  const secret = { holder_name: 'Nabil', holder_phone_number: '+2010', customer_id: customer.id }
  const { id, ...entered } = await add({ code: 'A-1', project_id: project.id, ...secret }, clerk)
  // The owner's phone number was not sent. It comes from the project, and is treated as a contact
  // like the others.
  expect(entered).toMatchObject({ ...secret, customer: { id: customer.id }, owner_phone_number: '+201000000001' })

  // Looks for the contacts in every way a member could come across them: how many of four the list
  // and the record tell, how many units a search for the holder finds, and the cell in the export.
  const known = async (caller: Caller) => {
    const [listed] = (await caller.get(units)).body.data
    const { body } = await caller.get(`${units}/${id}`)
    const found = (await caller.get(`${units}?holder_name=nab`)).body.total
    const [, row] = await download(caller, `${units}/export?columns[]=code&columns[]=holder_name`)
    const told = ({ holder_name, customer, customer_id, owner_phone_number }: any) =>
      [holder_name, customer, customer_id, owner_phone_number].filter(Boolean).length
    return [told(listed), told(body.data), found, row[1]]
  }
  // The search finds nothing either. A hit would tell the colleague that the name is right.
  expect(await known(colleague)).toEqual([0, 0, 0, null])
  // For these three all four contacts are there, and 'nab' finds 'Nabil'.
  for (const caller of [clerk, keeper, owner]) expect(await known(caller)).toEqual([4, 4, 1, 'Nabil'])

  // Contacts that he may not change stay, also when he chooses another project. He gets an error if he sends different
  // ones.
  const change = { type: 'villa', project_id: project.id, holder_name: null }
  // The empty guard name is no fault, as there is no guard to remove. Only the name that differs
  // is refused.
  const refused = await colleague.post(`${units}/${id}`, { ...change, holder_name: 'Nobody', guard_name: '' })
  expect([refused.status, Object.keys(refused.body.errors)]).toEqual([422, ['holder_name']])
  // Making contacts public would be a way to read them, so it takes the same right as changing
  // them.
  expect((await colleague.put(`${units}/${id}/is_public_contact_info`, { value: true })).status).toBe(422)
  // To the colleague the holder is null, so a form that sends null back changes nothing. The type
  // is saved, and the next line shows that the holder is still stored.
  expect((await colleague.post(`${units}/${id}`, change)).body.data).toMatchObject({ type: 'villa', holder_name: null })
  expect((await owner.get(`${units}/${id}`)).body.data).toMatchObject({ ...secret, is_public_contact_info: false })
  // Whoever entered the unit may make its contacts public, and then the colleague sees all that
  // the others see.
  await clerk.put(`${units}/${id}/is_public_contact_info`, { value: true })
  expect(await known(colleague)).toEqual([4, 4, 1, 'Nabil'])
})

// The seller has an app that uses units, but not the one that keeps them.
test('members of other apps find short records by what a picker asks, and change nothing', async () => {
  const { member, project, add } = await agency()
  await add({ code: 'A-1', project_id: project.id, holder_name: 'Nabil', notes: 'Secret' })
  await add({ code: 'B-1' })
  const seller = await member({ apps: ['crm'] })
  // The search finds A-1 by its beginning in small letters. No holder has an x in his name, so the
  // unit is found only because that filter is ignored for the seller. A filter that worked would
  // give away the contacts.
  const { data } = (await seller.get(`${units}?search=a-&holder_name=x&exportable=1`)).body
  // The exact list of keys matters: neither notes nor holder may be among them.
  expect(data.map((unit: object) => Object.keys(unit).sort())).toEqual([
    ['code', 'id', 'model_name', 'price', 'project', 'stock', 'type'],
  ])
  expect((await seller.get(`${projects}/${project.id}/items`)).body.total).toBe(1)
  // The loose form of the filter also finds B-1, which has no project.
  expect((await seller.get(`${projects}/${project.id}/items?project_nostrict=1`)).body.total).toBe(2)
  expect((await seller.get(projects)).body.data).toEqual([
    { id: project.id, model_name: modelClass.realEstateProject, code: 'DL', name: 'Dreamland' },
  ])
  const answers = [
    await seller.get(`${units}/fields`),
    await seller.get(`${units}/export`),
    await seller.post(units, { code: 'C' }),
    await seller.post(`${projects}/${project.id}/items`, { code: 'C' }),
    await seller.post(`${units}/fields`, { name: 'Key' }),
    await seller.put(`${projects}/${project.id}`, { name: 'Mine' }),
  ]
  // The custom fields may be read. The export and all changes are refused, also by way of the
  // project.
  expect(answers.map(({ status }) => status)).toEqual([200, 403, 403, 403, 403, 403])
})

// First a file is brought back as it was exported, then one written by hand with changes, and last
// one with mistakes.
test('an export can be edited and brought back', async () => {
  const here = await agency()
  const { owner, project, add, sell, read } = here
  // The field has a name in each language, and the sheet below uses the Arabic one as its heading.
  const field = (await owner.post(`${units}/fields`, { name: { en: 'Keys', ar: 'المفاتيح' } })).body.data
  const checked = '2026-02-03T10:20:30.000Z'
  const flat = await add({
    code: 'A-1',
    project_id: project.id,
    purpose: 'residential',
    floor1: '0',
    stock: 2,
    price: 70,
  })
  // The same code again, but without a project. The import has to keep the two apart.
  await add({ code: 'A-1', is_rent: true, availability_checked_at: checked, finishing_type: 'high_luxe' })
  // Selling both makes the exported status 'Not Available', which is worked out and must not be
  // stored on the way back.
  await sell(flat, 2)
  const all = async () => (await owner.get(units)).body.data
  const [before, rows] = [await all(), await download(owner, `${units}/export`)]
  // The first row has the headings and the newest unit comes next, so the flat that was added
  // first is in the third.
  expect(rows[2].slice(0, 7)).toEqual(['A-1', 'Dreamland', 'Apartment', 70, 'For Sale', 'Residential', 'Not Available'])
  const exported = new FormData()
  exported.set('file', new File([await owner.file(`${units}/export`)], 'units.xlsx'))
  expect((await owner.post(`${units}/import`, exported)).body.errors).toBeUndefined()
  // Every field is compared, so an import of unchanged rows must leave no trace, not even in units
  // that are sold out.
  expect(await all()).toEqual(before)

  // Headings may be names of fields or their labels, and cells may be in either language. Code and
  // project are found in small letters too.
  const sheet = [
    ['code', 'project', 'Price', 'Unit Status', 'المفاتيح', 'area_name', 'type'],
    ['a-1', 'dl', 80, null, 'With the guard', 'Zamalek', 'فيلا'],
    ['N-1', 'Dreamland', null, 'Postponed', null, null, null],
  ]
  expect((await owner.post(`${units}/import`, await upload(sheet))).body.errors).toBeUndefined()
  // The row changed the flat that is there. The Arabic word for a villa was stored under its key.
  expect(await read(flat)).toMatchObject({
    price: 80,
    type: 'villa',
    custom: { [`field_${field.id}`]: 'With the guard' },
  })
  // A new unit gets the usual values for its empty cells, a flat with a stock of 1, and
  // 'Postponed' is stored as 'delayed'.
  expect((await all())[0]).toMatchObject({ code: 'N-1', type: 'flat', stock: 1, availability_status: 'delayed' })
  // The new area can be chosen from now on, though it came from a file.
  const areas = await owner.get('modules/common/resources/named-records?group=real_estates-item-area_name')
  expect(areas.body.data).toMatchObject([{ name: 'Zamalek' }])

  // The headings are row 1. Row 2 has an unknown project and type. Row 3 is fine, because it
  // changes the stored N-1, and row 4 is refused for naming the same unit again.
  const wrong = [
    ['code', 'project', 'type'],
    ['', 'Nowhere', 'castle'],
    ['N-1', 'DL', ''],
    ['N-1', 'DL', ''],
  ]
  const { errors } = (await owner.post(`${units}/import`, await upload(wrong))).body
  expect(Object.keys(errors)).toEqual(['row_2', 'row_4'])
})

test('a project keeps no coordinates of a place that is gone or cannot be read', async () => {
  const { owner, project } = await agency()
  expect(project).toMatchObject({ geo_latitude: '30.01', geo_longitude: '31.02' })
  // Coordinates are sent along each time, as a form would do that still holds the old ones. They
  // must never win over the location.
  const moved = async (location: string | null) =>
    (await owner.put(`${projects}/${project.id}`, { location, geo_latitude: '1', geo_longitude: '2' })).body.data
  // One part instead of two cannot be read as a place.
  expect(await moved('behind the mosque')).toMatchObject({ geo_latitude: null, geo_longitude: null })
  expect(await moved('30.5,31.5')).toMatchObject({ geo_latitude: '30.5', geo_longitude: '31.5' })
  // A location that is removed takes its coordinates with it.
  expect(await moved(null)).toMatchObject({ location: null, geo_latitude: null })
})

test('a call talks about items and units, and is found by either', async () => {
  const { owner, member, customer, project, add } = await agency()
  const flat = await add({ code: 'A-1', project_id: project.id })
  const item = (await owner.post('modules/common/resources/items', { name: 'Chair', price: 5 })).body.data
  // Access to calls is enough to name a unit in one. The app for real estates is not needed.
  const seller = await member({ apps: ['crm'] })
  const talk = { customer_id: customer.id, result: 'interested', items: [item.id], real_estate_item_ids: [flat.id] }
  const call = (await seller.post('modules/crm/calls', talk)).body.data
  // Items and units are kept in separate lists, and the unit brings its project along.
  expect(call).toMatchObject({
    items: [{ name: 'Chair' }],
    real_estate_items: [{ code: 'A-1', project: { code: 'DL' } }],
  })
  const found = async (query: string) => (await owner.get(`modules/crm/calls?${query}`)).body.total
  // A call is found by the project although it names only the unit. Another project finds none.
  expect([
    await found(`real_estate_item_id=${flat.id}`),
    await found(`real_estate_project_id=${project.id}`),
    await found(`real_estate_project_id=${project.id + 1}`),
  ]).toEqual([1, 1, 0])
})

test('a reserved unit is for its customer only, one that came back is free again, and none that is taken is deleted', async () => {
  const { owner, customer, other, add, sell, stands } = await agency()
  const flat = await add({ code: 'A-1' })
  const reserve = (customer_id: number) =>
    owner.post(contracts, { type: 'real_estate_down_payment', customer_id, real_estate_item_ids: [flat.id] })
  const gone = { 'items.0.quantity': [expect.stringContaining('no longer')] }
  expect((await reserve(customer.id)).status).toBe(200)
  // Nothing is sold yet, but 1 in stock less 1 reserved leaves 0 for this customer.
  expect((await sell(flat, 1, other.id)).body.errors).toEqual(gone)
  expect((await reserve(other.id)).body.errors).toHaveProperty('real_estate_item_ids')
  // A reservation alone is enough to keep the unit from being deleted.
  expect((await owner.delete(`${units}/${flat.id}`)).status).toBe(409)

  const order = (await sell(flat)).body.data
  // The order does not count against itself, but under another customer the first one's
  // reservation does again. So the unit cannot be passed on by changing the order.
  expect((await owner.put(`${orders}/${order.id}`, { customer_id: other.id })).body.errors).toEqual(gone)
  expect((await owner.delete(`${units}/${flat.id}`)).status).toBe(409)
  const twins = await add({ code: 'T', stock: 2 })
  for (const { id: customer_id } of [customer, other])
    await owner.post(contracts, { type: 'real_estate_down_payment', customer_id, real_estate_item_ids: [twins.id] })
  // Two customers have reserved one each, so the stock cannot go below 2.
  expect((await owner.post(`${units}/${twins.id}`, { stock: 1 })).body.errors).toHaveProperty('stock')
  const invoice = {
    type: 'invoices',
    invoiceable_id: customer.id,
    is_draft: false,
    invoice_date: new Date(),
    payment_type: 'installment',
    items: [{ name: 'A-1', quantity: 1, currency_price: 1000 }],
  }
  const { id } = (await owner.post('modules/invoices/invoices', { ...invoice, sales_order_id: order.id })).body.data
  const back = await owner.post('modules/invoices/invoices', { ...invoice, type: 'bounce_invoice', reference_id: id })
  // The return frees the unit entirely. Unlike after a deleted order, the reservation does not
  // come back: the purchase has used it up, and the status is 'available' and not 'booked'.
  expect([back.status, await stands(flat)]).toEqual([200, [1, 0, 'available', null]])
  expect((await sell(flat, 1, other.id)).status).toBe(200)
})

// The terms are counted from today, and each step depends on the leases left by the one before.
test('a unit is let for a period: to the next tenant while the present one stays, and to no two at once', async () => {
  const { owner, customer, other, add, line, stands } = await agency()
  const office = await add({ code: 'O-1' })
  const day = (days: number) => new Date(Date.now() + days * 864e5).toISOString().slice(0, 10)
  // Both ends belong to the term: a lease to day 10 keeps the unit through that day.
  const term = (from: number, to: number) => ({ starts_at: day(from), ends_at: day(to), invoice_period: 'monthly' })
  // Without a subscription this is an order to buy.
  const let_ = (customer_id: number, subscription?: object) =>
    owner.post(orders, { customer_id, items: [line(office)], subscription })
  const present = (await let_(customer.id, term(-20, 10))).body.data
  expect(present.subscription).toMatchObject(term(-20, 10))
  // It is still offered, because it will be free again.
  expect((await owner.get(`${units}?has_stock=true`)).body.data).toHaveLength(1)
  // Day 10 is in both terms, and one shared day is enough to refuse. The office will be free
  // again, so the text speaks of a lease and not of a sale.
  const refused = await let_(other.id, term(10, 40))
  expect(refused.body.errors['items.0.quantity'][0]).toContain('is let in that time')
  // A sale has no end, so it collides with the present lease as well.
  expect((await let_(other.id)).status).toBe(422)
  const next = (await let_(other.id, term(11, 40))).body.data
  // The two leases share no day, so the count is 1 and not 2. The order named is the later one.
  expect(await stands(office)).toEqual([0, 1, 'not_available', next.id])

  const change = (order: any, values: object) =>
    owner.put(`modules/common/sales/subscriptions/${order.subscription.id}`, values)
  // One day more would run into the lease that begins on day 11.
  expect((await change(present, { ends_at: day(11) })).body.errors).toHaveProperty('ends_at')
  // Without its subscription the present order would be a sale, and the next tenant could not move
  // in.
  expect((await owner.delete(`modules/common/sales/subscriptions/${present.subscription.id}`)).status).toBe(409)
  // The order of these two changes matters: only when the next lease starts on day 15 can the
  // present one be extended to day 14.
  expect((await change(next, { starts_at: day(15) })).status).toBe(200)
  expect((await change(present, { ends_at: day(14) })).status).toBe(200)
})

test('each purchase ends one reservation of its unit, and a lease ends none of what is for sale', async () => {
  const { owner, customer, other, add, line, sell } = await agency()
  // Gives only the status: 200 if the unit could be reserved, 422 if not.
  const reserve = async (unit: { id: number }, { id: customer_id } = customer) =>
    (await owner.post(contracts, { type: 'real_estate_down_payment', customer_id, real_estate_item_ids: [unit.id] }))
      .status
  const standing = async (unit: { id: number }) =>
    (await owner.get(`${units}/${unit.id}`)).body.data.availability_status
  const day = (days: number) => new Date(Date.now() + days * 864e5).toISOString().slice(0, 10)
  const subscription = { starts_at: day(-5), ends_at: day(20), invoice_period: 'monthly' }

  const home = await add({ code: 'H' })
  await owner.post(orders, { customer_id: customer.id, items: [line(home)], subscription })
  // A let home can be reserved, because it is free again one day. The second customer is refused,
  // since the lease of the first has not used up his reservation.
  expect([await reserve(home), await reserve(home, other)]).toEqual([200, 422])

  const triple = await add({ code: 'T', stock: 3 })
  await sell(triple)
  expect([await reserve(triple), await reserve(triple)]).toEqual([200, 200])
  // 3 less 1 sold leaves 2, and both are reserved. The purchase before the reservations has ended
  // none of them, or one would still be free for the other customer.
  expect([await reserve(triple, other), await standing(triple)]).toEqual([422, 'booked'])
  await sell(triple)
  // The second purchase takes one unit and ends one reservation: 1 is left and 1 is reserved, so
  // the status stays the same.
  expect([await reserve(triple, other), await standing(triple)]).toEqual([422, 'booked'])
  expect((await sell(triple, 1, other.id)).status).toBe(422)
  // The last one goes to the customer who reserved it. With nothing left the unit is no longer
  // 'booked'.
  await sell(triple)
  expect(await standing(triple)).toBe('not_available')
})

test('what came back can be reserved and let anew: then its return stays, and the former tenant pays no further month', async () => {
  const { here, owner, customer, other, add, line, sell } = await agency()
  const day = (days: number) => new Date(Date.now() + days * 864e5).toISOString().slice(0, 10)
  const invoice = {
    type: 'invoices',
    invoiceable_id: customer.id,
    is_draft: false,
    invoice_date: new Date(),
    payment_type: 'installment',
  }
  // Invoices the first line of an order and takes it back by a second invoice that refers to the
  // first. The result is the path of the return, so that a test can delete it.
  const giveBack = async ({ id, items }: { id: number; items: { name: string }[] }) => {
    const goods = { items: [{ name: items[0].name, quantity: 1, currency_price: 1000 }] }
    const sale = (await owner.post('modules/invoices/invoices', { ...invoice, ...goods, sales_order_id: id })).body.data
    const back = { ...invoice, ...goods, type: 'bounce_invoice', reference_id: sale.id }
    return `modules/invoices/invoices/${(await owner.post('modules/invoices/invoices', back)).body.data.id}`
  }
  const flat = await add({ code: 'F' })
  const back = await giveBack((await sell(flat)).body.data)
  const reserved = { type: 'real_estate_down_payment', customer_id: other.id, real_estate_item_ids: [flat.id] }
  // What he reserves besides hinders nobody.
  const garage = await add({ code: 'G' })
  await owner.post(contracts, { ...reserved, real_estate_item_ids: [garage.id] })
  const { id } = (await owner.post(contracts, reserved)).body.data
  // Without the return the flat would be sold again, while somebody else has reserved it in the
  // meantime.
  expect((await owner.delete(back)).status).toBe(409)
  await owner.delete(`${contracts}/${id}`)
  // Now that nobody has a claim on the flat, the return can go. The reservation of the garage does
  // not matter.
  expect((await owner.delete(back)).status).toBe(200)

  const office = await add({ code: 'O' })
  const term = (from: number) => ({ starts_at: day(from), ends_at: day(400), invoice_period: 'monthly' })
  const lease = (customer_id: number, from: number) =>
    owner.post(orders, { customer_id, items: [line(office)], subscription: term(from) })
  // The term began 40 days ago, so a second month would be due by now if the office had not been
  // given back.
  const left = (await lease(customer.id, -40)).body.data
  await giveBack(left)
  // The terms overlap, but what was given back is free at once and not only at the end of the
  // lease.
  expect((await lease(other.id, -35)).status).toBe(200)
  // Whoever gives back one of two offices goes on with the other.
  const pair = [line(await add({ code: 'P' })), line(await add({ code: 'Q' }))]
  // One order with two offices, also in its second month, of which only the first is given back
  // below.
  const order = await owner.post(orders, { customer_id: other.id, items: pair, subscription: term(-40) })
  const { id: sales_order_id, items: rooms } = order.body.data
  const goods = rooms.map(({ name }: { name: string }) => ({ name, quantity: 1, currency_price: 1000 }))
  const ofOther = { ...invoice, invoiceable_id: other.id }
  const sale = (await owner.post('modules/invoices/invoices', { ...ofOther, items: goods, sales_order_id })).body.data
  const gone = { type: 'bounce_invoice', reference_id: sale.id, items: [goods[0]] }
  expect((await owner.post('modules/invoices/invoices', { ...ofOther, ...gone })).status).toBe(200)

  // Up to here no second month has been asked for. This run must add one for each lease that goes
  // on.
  await asOwner(here, renewSubscriptions)
  const billed = async ({ id }: { id: number }) =>
    (await owner.get(`${orders}?customer_id=${id}`)).body.data.map(({ sales }: { sales: number }) => sales).sort()
  // The first customer has the sale of the flat and one month of the office, and no renewal. The
  // other has two months of that office at 1000 each, the pair for 2000, and its second month for
  // 1000, since one of the two rooms is gone.
  expect([await billed(customer), await billed(other)]).toEqual([
    [1000, 1000],
    [1000, 1000, 1000, 2000],
  ])
})
