/*
 * Runs quotations through the server's endpoints as members of a test company with different
 * rights. Each test sets up its own office, whose helpers create, change and list quotations, and
 * then compares the answers. Covered are pricing, refusals, acceptance, stages, approvals, handing
 * over, filters, reports and follow-ups. Many steps build on the state that the previous ones
 * left, so their order within a test matters.
 */
import { modelClass } from '@contract/models'
import { expect, test } from 'vitest'
import type { Caller } from '../../testing/company'
import { salesTeam } from '../../testing/crm'
import { cyclesPath } from '../approvals/cycles'
import { quotationsPath as path } from './quotations'

const resources = 'modules/common/resources'
const team = 'modules/team/members'
/**
 * With percentages, the line is 2 × 100 = 200, less 10% = 180, plus 14% tax of 25.2 = 205.2.
 * Several expectations below rest on these numbers.
 */
const desk = { name: 'Desk', quantity: 2, price: 100, discount_value: 10, tax_value: 14 }
const dot =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/**
 * The dollar rate of 50 starts in 2020, so it applies to every quotation made here unless a test
 * enters a later one.
 */
const office = async () => {
  const team = await salesTeam(['crm_view_reports'])
  const { owner, karim } = team
  const starts_at = '2020-01-01'
  await owner.post(`${resources}/currency-exchange-rates`, {
    from_currency: 'USD',
    to_currency: 'EGP',
    rate: 50,
    starts_at,
  })
  // A valid quotation for a client without a record. Tests override just what they are about, so a
  // refusal can be traced to that one value.
  const body = (values = {}) => ({
    is_customer: false,
    client_name: 'Lotus',
    contacts: [{ name: 'Dina', contact_phone: '0115 550 3317' }],
    price: 500,
    currency: 'EGP',
    due_date: '2030-01-01',
    ...values,
  })
  // Returns the data without looking at the status, so a refused request shows up only when its
  // result is used.
  const offer = async (values = {}, by: Caller = karim) => (await by.post(path, body(values))).body.data
  const change = async (id: number, values: object, by: Caller = karim) =>
    (await by.put(`${path}/${id}`, values)).body.data
  // Gives the ids in the reverse of the order in which the list returns them. The owner asks by
  // default, so what is missing was filtered out and not merely hidden from a member.
  const found = async (query = '', by: Caller = owner) =>
    (await by.get(`${path}?${query}`)).body.data.map(({ id }: { id: number }) => id).reverse()
  return { ...team, body, offer, change, found }
}

test('a quotation tells which orders were made from it', async () => {
  const { owner, offer, found, customer } = await office()
  const { id, model_name, handed_over } = await offer()
  expect(handed_over).toEqual({ orders: [], invoices: [] })
  const sold = { customer_id: await customer('Lotus'), items: [{ name: 'Desk', quantity: 1, currency_price: 9 }] }
  // The order points back to the quotation by model name and id, and its code must then appear
  // under handed_over.
  const { code } = await owner.create(`${resources}/sales-orders`, {
    ...sold,
    saleable_type: model_name,
    saleable_id: id,
  })
  expect((await owner.get(`${path}/${id}`)).body.data.handed_over).toEqual({ orders: [code], invoices: [] })
  expect(await found()).toEqual([id])
})

test('lines are priced by the server, an attachment keeps its price, and the rate is that of the first day', async () => {
  const { owner, offer, change } = await office()
  const terms = { type: 'items', currency: 'USD', discount_type: 'percentage', tax_type: 'percentage' }
  // The total_price of 1 and the stage are sent on purpose: the server has to replace the first
  // with its own 180 and leave the second at 'create'.
  const made = await offer({
    ...terms,
    items: [{ ...desk, total_price: 1, extra_data: { a: 'Oak', b: {} } }],
    stage: 'approve',
  })
  expect(made).toMatchObject({ subtotal: 200, discount_amount: 20, tax_amount: 25.2, price: 205.2, total: 205.2 })
  expect(made).toMatchObject({ stage: 'create', currency_rate: 50, items: [{ total_price: 180 }] })
  expect(made.items[0].extra_data).toEqual({ a: 'Oak' })

  // A later rate of 60 must not touch a quotation that already has its currency.
  const rate = { from_currency: 'USD', to_currency: 'EGP', rate: 60, starts_at: '2021-01-01' }
  await owner.post(`${resources}/currency-exchange-rates`, rate)
  // Without tax, the price is 200 - 20 = 180. The typed price of 1 is ignored, because a quotation
  // with items gets its price from them.
  expect(await change(made.id, { currency: 'USD', tax_type: 'no', price: 1 })).toMatchObject({
    price: 180,
    currency_rate: 50,
  })
  // Nobody has entered a rate for euros yet, so it is typed.
  expect(await change(made.id, { currency: 'EUR', currency_rate: 55 })).toMatchObject({ currency_rate: 55 })
  // Turning into an attachment removes the lines and their discount, and the typed price counts
  // again, even zero. The company's own currency has the rate 1.
  expect(await change(made.id, { type: 'attachment', price: 0, currency: 'EGP' })).toMatchObject({
    price: 0,
    discount_amount: 0,
    currency_rate: 1,
    items: [],
  })
})

test('what cannot be offered is refused at its field', async () => {
  const { karim, sara, body, customer } = await office()
  const lines = (line: object, terms = {}) => ({ type: 'items', items: [{ ...desk, ...line }], ...terms })
  // Each case breaks one rule and names the only field that may be reported. The customer 'Of
  // Sara' exists, but Karim may not choose him, and euros lack a rate because none was entered or
  // typed.
  const cases: [object, string][] = [
    [{ price: null }, 'price'],
    [{ price: -1 }, 'price'],
    [{ contacts: [] }, 'contacts'],
    [{ client_name: '' }, 'client_name'],
    [{ is_customer: true }, 'customer_id'],
    [{ is_customer: true, customer_id: await customer('Of Sara', sara) }, 'customer_id'],
    [{ currency: 'XXX' }, 'currency'],
    [{ currency: 'EUR' }, 'currency_rate'],
    [{ signature_image: 'data:image/png;base64,PHN2Zz4=' }, 'signature_image'],
    [lines({ quantity: 0.5 }), 'items.0.quantity'],
    [lines({ discount_value: 201 }, { discount_type: 'flat_rate' }), 'items.0.discount_value'],
    [lines({ tax_value: 200, tax_included: true }, { tax_type: 'flat_rate' }), 'items.0.tax_value'],
  ]
  // A request that is wrongly accepted has no errors, so the empty list fails the comparison. The
  // field is passed as the message to tell which case it was.
  for (const [values, field] of cases)
    expect(Object.keys((await karim.post(path, body(values))).body.errors ?? {}), field).toEqual([field])
})

test('acceptance is dated, a drawn signature becomes the one signature file, and stages need their rights', async () => {
  const { here, owner, karim, offer, change } = await office()
  const { id } = await offer({ signature_image: dot })
  // The signature is drawn a second time, yet the match demands exactly one file.
  const accepted = await change(id, { status: 'accepted', signature_image: dot })
  expect(accepted.files).toMatchObject([{ collection: 'signature', detail: { mime_type: 'image/png' } }])
  // Moving on to 'completed' keeps the date of acceptance, whereas a refusal clears it.
  expect((await change(id, { status: 'completed' })).accepted_at).toBe(accepted.accepted_at)
  expect(accepted.accepted_at).toBeTruthy()
  expect((await change(id, { status: 'refused' })).accepted_at).toBeNull()

  // This member has the right to the pricing stage only, and at first no connection with the
  // quotation, hence the 404 rather than a 403.
  const pricer = await here.member({ apps: ['quotations'], keys: ['quotations_quotation_stage_pricing'] })
  const move = async (by: Caller, stage: string) => (await by.put(`${path}/${id}/stage`, { stage })).status
  expect(await move(pricer, 'approve')).toBe(404)
  await change(id, { participants_ids: [pricer.id] })
  // The entries are awaited from left to right. Karim may not approve but may send the quotation
  // to pricing, which sets the stage for the next step; 'sold' is no known stage.
  expect([await move(karim, 'approve'), await move(karim, 'pricing'), await move(karim, 'sold')]).toEqual([
    403, 200, 422,
  ])
  // Whoever handles pricing may move the quotation out of that stage, but may not bring it back
  // once it has left.
  expect([await move(pricer, 'approve'), await move(pricer, 'pricing')]).toEqual([200, 403])
  expect([await move(pricer, 'create'), await move(owner, 'create')]).toEqual([403, 200])
})

test('a cycle names the approvers, who see the quotation and approve in turn until its amount changes', async () => {
  const { here, owner, karim, mona, sara, offer, change, found } = await office()
  // Made before the cycle exists, so it must keep Mona as its chosen approver even when it is
  // saved later.
  const older = await offer({ approvers_ids: [mona.id] })
  const approvers = [sara, mona].map(({ id }) => ({ approver_id: id }))
  const cycle = { title: 'Two', target: modelClass.customerQuotation, method: 'order', is_multiple: true, approvers }
  expect((await karim.post(cyclesPath, cycle)).status).toBe(403)
  // Two approvers need a cycle that allows several, so this one is refused.
  expect((await owner.post(cyclesPath, { ...cycle, is_multiple: false })).status).toBe(422)
  expect((await owner.post(cyclesPath, cycle)).body.data.approvers).toMatchObject([{ order: 0 }, { order: 1 }])
  // A newer cycle without approvers must not displace the one that names Sara and Mona.
  await owner.post(cyclesPath, { ...cycle, title: 'Names nobody', approvers: [] })

  const { id, approval } = await offer({ approvers_ids: [] })
  expect((await change(older.id, { po: '7' })).approvers).toMatchObject([{ id: mona.id }])
  // Sara reads the new quotation only because she has to approve it. It does not count among her
  // own records, and a member who is not involved finds nothing.
  expect(await found('', sara)).toEqual([id])
  expect(await found('records_access_type=my_records', sara)).toEqual([])
  expect(await found('', await here.member({ apps: ['crm'] }))).toEqual([])

  const approve = async (by: Caller) => (await by.put(`${resources}/approvals/${approval.id}/approve`)).status
  // Counts notifications about this quotation. The space after the number keeps #1 from matching
  // #12.
  const told = async (by: Caller) =>
    (await by.get('modules/common/resources/notifications')).body.data.filter(({ body }: any) =>
      body.includes(`#${id} `),
    ).length
  // Mona is second in the order, so she is refused with 409 and not yet notified, while Sara has
  // already been told.
  expect([await approve(mona), await told(mona), await told(sara)]).toEqual([409, 0, 1])
  // One approval of two passes the turn to Mona, but the quotation is not yet listed as approved.
  expect([await approve(sara), await told(mona), await found('approval=approved')]).toEqual([200, 1, []])
  expect([await approve(mona), await told(karim), await found('approval=approved')]).toEqual([200, 1, [id]])

  // Neither the new status nor an empty list of approvers disturbs a finished approval. The price
  // is part of what was agreed, so changing it clears both approvals and asks Sara a second time.
  expect((await change(id, { approvers_ids: [], status: 'accepted' })).approved_at).toBeTruthy()
  expect(await change(id, { price: 400 })).toMatchObject({
    approved_at: null,
    approvers: [{ approved: false }, { approved: false }],
  })
  expect(await told(sara)).toBe(2)
})

test('an approval holds for the offer that was approved, not for another of the same amount', async () => {
  const { owner, karim, mona, customer, offer, change } = await office()
  const customer_id = await customer('Nile', karim)
  const made = await offer({ is_customer: true, customer_id, type: 'items', items: [desk], approvers_ids: [mona.id] })
  const [line] = made.items
  const another = await customer('Delta', karim)
  // Every round approves the quotation first and then makes one change. The third doubles the
  // quantity and halves the price, 4 × 50 instead of 2 × 100, so the amount alone could not reveal
  // it.
  for (const [changes, holds] of [
    [{ po: '7', items: [line] }, true],
    [{ items: [{ ...line, name: 'Table' }] }, false],
    [{ items: [{ ...line, quantity: line.quantity * 2, price: line.price / 2 }] }, false],
    [{ customer_id: another }, false],
  ] as const) {
    await mona.put(`${resources}/approvals/${made.approval.id}/approve`)
    const { approved_at } = await change(made.id, changes)
    // The changes stand on both sides so that a failure shows which round it was.
    expect([changes, Boolean(approved_at)]).toEqual([changes, holds])
  }
  // The price is still the first one, which proves that no round lost its approval through the
  // amount.
  expect((await owner.get(`${path}/${made.id}`)).body.data.price).toBe(made.price)
})

test.each(['leaves', 'is suspended'])('an approver who %s holds up and approves nothing', async how => {
  const { owner, mona, sara, offer, change } = await office()
  const lose = ({ id }: { id: number }) =>
    how === 'leaves' ? owner.delete(`${team}/${id}`) : owner.put(`${team}/${id}`, { activated: false })
  const approvers = [sara, mona].map(({ id }) => ({ approver_id: id }))
  const cycle = { title: 'Two', target: modelClass.customerQuotation, method: 'order', is_multiple: true, approvers }
  await owner.post(cyclesPath, cycle)
  // The three differ in how far they get: nobody has approved the first, Sara alone the second,
  // and both the third.
  const [untouched, begun, approved] = [await offer(), await offer(), await offer()]
  const approve = (by: Caller, { approval }: any) => by.put(`${resources}/approvals/${approval.id}/approve`)
  for (const quotation of [begun, approved]) await approve(sara, quotation)
  await approve(mona, approved)
  // Lists who has still to approve, or 'nobody' once the approval is complete.
  const awaited = async ({ id }: { id: number }) => {
    const { approved_at, approvers } = (await owner.get(`${path}/${id}`)).body.data
    return approved_at ? 'nobody' : approvers.flatMap((entry: any) => (entry.approved ? [] : entry.id))
  }

  await lose(mona)
  // Without Mona, the first still waits for Sara. The second has Sara's approval but nobody left
  // to finish it, so the owner is asked instead of it counting as approved. The third keeps its
  // approval.
  expect([await awaited(untouched), await awaited(begun), await awaited(approved)]).toEqual([
    [sara.id],
    [owner.id],
    'nobody',
  ])
  // An array has to match in length too, so the owner is told about the second quotation and
  // nothing else.
  expect((await owner.get(`${resources}/notifications`)).body.data).toMatchObject([
    { body: expect.stringContaining(`#${begun.id} `) },
  ])
  expect((await approve(owner, begun)).body.data.approved_at).toBeTruthy()
  // A new price reopens the approval, now without Mona.
  await change(approved.id, { price: 400 })
  expect(await awaited(approved)).toEqual([sara.id])

  await lose(sara)
  // With both approvers gone the owner takes their place, also for a quotation made afterwards.
  expect([await awaited(untouched), await awaited(await offer())]).toEqual([[owner.id], [owner.id]])
})

test('open quotations of somebody who leaves go to his successor, as they were approved', async () => {
  const { owner, karim, sara, mona, offer, change } = await office()
  const agreed = await offer({ approvers_ids: [mona.id] })
  await mona.put(`${resources}/approvals/${agreed.approval.id}/approve`)
  // Sara is asked to approve a quotation that is about to become hers, while the other is already
  // accepted when Karim hands over.
  const [asked, sold] = [await offer({ approvers_ids: [sara.id] }), await offer({ status: 'accepted' })]
  await owner.create(`${team}/${karim.id}/hand-over`, { member_id: sara.id })

  // The responsible member belongs to the agreed terms, yet a handover must keep the approval,
  // unlike an edit of that field.
  expect(await change(agreed.id, { status: 'accepted' }, sara)).toMatchObject({
    member_id: sara.id,
    approved_at: expect.any(String),
  })
  const read = async (id: number) => (await owner.get(`${path}/${id}`)).body.data
  // Sara cannot approve what is now her own, so the owner is asked. The accepted quotation stays
  // with Karim.
  expect(await read(asked.id)).toMatchObject({ member_id: sara.id, approvers: [{ id: owner.id }] })
  expect(await read(sold.id)).toMatchObject({ member_id: karim.id })
})

test('the list is narrowed by what its quotations hold', async () => {
  const { owner, offer, found } = await office()
  const category_id = (await owner.post(`${resources}/item-categories`, { name: 'Desks' })).body.data.id
  const item_id = (await owner.post(`${resources}/items`, { name: 'Desk', code: 'D-17', category_id })).body.data.id
  const { id } = await offer({
    type: 'items',
    items: [{ ...desk, item_id, brand: 'Oakline' }],
    status: 'accepted',
    tag: 'Tender',
    contacts: [{ name: 'Hala', contact_phone: '01001234567' }],
  })
  // A second quotation that matches none of the queries, so that a filter without effect would be
  // noticed.
  await offer()
  const since = 'accepted_date_range[]=2020-01-01&accepted_date_range[]=2100-01-01'
  // Parts of a text match in either case: 'oak' finds 'Oakline', and 'd-1' finds 'D-17', a code
  // that was given to the item and not to the line.
  for (const query of [
    'item_brand=oak',
    'item_code=d-1',
    `item_category_id=${category_id}`,
    'tag=Tender',
    'phone_number=01001234567',
    since,
  ])
    expect(await found(query), query).toEqual([id])
})

test('reports add quotations up in the currency of the company, of the members whom the reader leads', async () => {
  const { here, owner, mona, karim, sara, customer, offer } = await office()
  const customer_id = await customer('Nile', karim)
  // Counts as 10 × 50 = 500 in the company's currency.
  await offer({ is_customer: true, customer_id, currency: 'USD', price: 10, status: 'accepted' })
  await offer({ price: 70, status: 'refused', refuse_reason: 'Too dear' })
  await offer({ price: 30, status: 'refused' })
  await offer({ price: 1000, status: 'refused', refuse_reason: 'Too dear' }, sara)
  const read = async (slug: string, by: Caller = mona) => (await by.get(`modules/crm/reports/quotations/${slug}`)).body

  // Mona leads Karim but not Sara, so she sees one 'Too dear' and the owner two. A refusal without
  // a reason is counted under the empty key.
  expect(await read('client-refuse')).toEqual({ 'Too dear': 1, '': 1 })
  expect(await read('client-refuse', owner)).toEqual({ 'Too dear': 2, '': 1 })
  expect((await read('client-analyze')).data).toMatchObject([
    { company_name: 'Nile', crm_quotations_count: 1, crm_calls_count: 0 },
  ])

  const amounts = (rows: any[]) => Object.fromEntries(rows.map(row => [row.status, row.total_amount]))
  // The page holds one member, but the totals cover all: Karim refused 70 + 30 = 100, and with
  // Sara's 1000 it is 1100.
  const stats = await read('member-stats?per_page=1', owner)
  expect(stats.records).toMatchObject({ total: 4, data: [{ id: karim.id }] })
  expect(amounts(stats.quotations[karim.id])).toEqual({ accepted: 500, refused: 100 })
  expect(amounts(stats.quotationTotals)).toEqual({ accepted: 500, refused: 1100 })
  expect(stats.customerStats[karim.id]).toEqual([{ category_id: null, total_customers: 1 }])
  expect((await read('member-stats')).records.total).toBe(2)
  expect(
    (await (await here.member({ apps: ['quotations'] })).get('modules/crm/reports/quotations/member-stats')).status,
  ).toBe(403)
})

test('follow-ups are those of calls that ask for a quotation, or of which one was made', async () => {
  const { karim, customer, offer } = await office()
  const call = async (name: string, result: string) => {
    const body = { customer_id: await customer(name, karim), result, notes: 'x', delivery_at: '2100-01-01T10:00:00Z' }
    return (await karim.post('modules/crm/calls', { ...body, action_type: 'call' })).body.data.id
  }
  await call('Asks', 'request_quotation')
  // The result of this call does not ask for a quotation; it is listed because one was made from
  // it. The third call has the same result without a quotation and must be missing.
  await offer({ call_id: await call('Got one', 'interested') })
  await call('Other', 'interested')
  const { data } = (await karim.get('modules/crm/scheduled-customer-quotations')).body
  expect(data.map(({ title }: { title: string }) => title)).toEqual(['Asks', 'Got one'])
})
