/*
 * Exercises treasuries, revenues, expenses and payments by sending requests as an owner or a
 * member and then reading the answers and the trial balance. Each test starts from withTreasury,
 * which sets up a company with one pound box and has its books checked when the test ends. Trial
 * balance amounts are in the company's currency, debits positive and credits negative, and an
 * account that comes to zero is missing from it. Rows are written straight to the database where a
 * test needs a state such as two customers with one name or a revenue that is two days old.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { expect, onTestFinished, test } from 'vitest'
import writeExcelFile from 'write-excel-file/node'
import { asOwner } from '../../core/callers'
import { expectSoundBooks, rowsOf, trialBalance } from '../../testing/books'
import { customer } from '../../testing/crm'
import { newDocument } from '../../testing/payables'
import { company } from '../../testing/suite'
import { costCenters } from '../books/tables'
import { customers } from '../customers/tables'
import { revenues as revenuesTable } from '../payments/tables'

const treasuries = 'modules/common/resources/treasuries'
const [revenues, expenses, payments] = ['revenues', 'expenses', 'payments'].map(
  name => `modules/general-finances/${name}`,
)
const apps = ['general-finances']

const withTreasury = async () => {
  const here = await company()
  // Registered before the test body books anything, so the check sees the books as the test leaves
  // them.
  onTestFinished(() => expectSoundBooks(here))
  // Given values override the defaults, so a wallet opened with only another currency still starts
  // with 1000 of that currency.
  const open = async (values = {}) =>
    (await here.owner.post(treasuries, { name: 'Box', currency: 'EGP', opening_balance: 1000, ...values })).body.data
  const dollar = (rate: number, starts_at: string) =>
    here.owner.post('modules/common/resources/currency-exchange-rates', {
      from_currency: 'USD',
      to_currency: 'EGP',
      rate,
      starts_at,
    })
  // The fixed date comes after the rate of 2025-01-01 that some tests add and before the movements
  // dated January and February 2026. The opening balance can therefore be valued and is the first
  // line of the box.
  return { ...here, open, dollar, box: await open({ opening_balance_date: '2026-01-01T08:00:00Z' }) }
}

test('a wallet keeps what it began with, and once money has moved its currency and itself', async () => {
  const here = await withTreasury()
  const { owner, box, open, dollar } = here
  expect(box.account).toMatchObject({ code: '1210001', total_amount: 1000 })
  // A member of another app can pick the wallet by name, but gets neither its account nor what it
  // began with.
  const [picked] = (await (await here.member({ apps: ['invoices'] })).get(treasuries)).body.data
  expect([picked.name, picked.account, picked.opening_balance]).toEqual(['Box', null, undefined])
  // The filter also takes the branch and display number joined by a slash, not just the id.
  const numbered = `${box.branch_id}/${box.display_id}`
  expect((await owner.get(`${treasuries}?treasury_id=${numbered}`)).body.data).toMatchObject([{ id: box.id }])
  await dollar(50, '2025-01-01')
  // Nothing has moved yet, so the currency may still change, while the new opening balance of 5 is
  // ignored. The 1000 are now dollars and are worth 1000 × 50 = 50,000 pounds.
  const changed = await owner.put(`${treasuries}/${box.id}`, { name: 'Safe', opening_balance: 5, currency: 'USD' })
  expect(changed.body.data.account).toMatchObject({ name: 'Safe', currency: 'USD', total_amount: 1000 })
  expect(await trialBalance(here)).toEqual({ Safe: 50_000, opening: -50_000 })

  expect((await owner.post(expenses, { treasury_id: box.id, amount: 1, currency: 'EGP' })).body.errors).toHaveProperty(
    'currency',
  )
  // Without a currency the expense takes that of the wallet: 1 dollar at 50 leaves 49,950 in the
  // safe. From here on the wallet can neither change its currency nor be deleted.
  await owner.post(expenses, { treasury_id: box.id, amount: 1 })
  expect((await owner.put(`${treasuries}/${box.id}`, { currency: 'EGP' })).status).toBe(422)
  expect((await owner.delete(`${treasuries}/${box.id}`)).status).toBe(409)
  // A wallet with only an opening balance can still go. Its 1000 go with it, as the next trial
  // balance shows no more than the 50,000 of the first wallet under opening.
  expect((await owner.delete(`${treasuries}/${(await open()).id}`)).status).toBe(200)
  expect(await trialBalance(here)).toEqual({ Safe: 49_950, general: 50, opening: -50_000 })
})

test('a cash box that was there before its owner is given its float later, once', async () => {
  const { owner, open } = await withTreasury()
  const { id } = await open({ name: 'Drawer', opening_balance: 0 })
  const began = async (opening_balance: number) =>
    (await owner.put(`${treasuries}/${id}`, { opening_balance })).body.data?.account.total_amount
  // The order matters: -5 is refused and leaves the balance open, 300 fills it, and 400 comes too
  // late, so the account stays at 300.
  expect([await began(-5), await began(300), await began(400)]).toEqual([undefined, 300, 300])
})

test('what a customer pays in advance lies on his account, also if he is new', async () => {
  const here = await withTreasury()
  const { owner } = here
  const names = ['Nile Trading', 'Twin', 'Twin']
  // Inserted directly, so that nothing is booked on these customers and two of them can share a
  // name.
  await asOwner(here, ({ db }) =>
    db.insert(customers).values(names.map(company_name => ({ company_name, country_code: 'EG', referral: 'Other' }))),
  )
  // The search offers the customer although no money has been booked on him, and its code can be
  // used to book right away.
  const [offered] = (await owner.get('modules/ga/accounts/search?search=nile&is_branch=true')).body.data
  expect(offered.name).toBe('Nile Trading')
  await owner.create(revenues, { amount: 30, ga_account_code: offered.code })
  // Letter case and the trailing space do not matter, so this joins the 30 above and makes 50. A
  // name that no customer bears goes to other income instead.
  await owner.create(revenues, { amount: 20, name: 'nile trading ' })
  await owner.create(revenues, { amount: 5, name: 'A passer-by' })
  expect((await owner.get(`${revenues}/usual-account`)).body.data).toEqual({ name: 'Other Income' })
  expect(await trialBalance(here)).toMatchObject({ 'Nile Trading': -50, otherIncome: -5 })
  // Two customers match, so the request must name the account rather than have one of them chosen.
  expect((await owner.post(revenues, { amount: 1, name: 'Twin' })).body.errors).toHaveProperty('ga_account_code')
})

test('money leaves a foreign wallet at what it came in for on average, whenever it was entered', async () => {
  const here = await withTreasury()
  const { owner, open, dollar } = here
  // January dollars are worth 51.37 and those from February on 49.83. The gap of 1.54 per dollar
  // is what shows up under exchange.
  for (const [rate, day] of [
    [51.37, '2026-01-01'],
    [49.83, '2026-02-01'],
  ] as const)
    await dollar(rate, day)
  const box = await open({ name: 'Dollars', currency: 'USD', opening_balance: 0 })
  const send = (path: string, amount: number, paid_at: string) =>
    owner.create(path, { treasury_id: box.id, amount, paid_at })
  await send(revenues, 1000, '2026-01-10')
  const spent = await send(expenses, 1000, '2026-02-10')
  // The 1000 dollars came in at 51,370 and leave at that value, while the expense counts 49,830 at
  // the rate of its day. The difference of 1540 is the exchange loss, and the wallet is at zero.
  expect(await trialBalance(here)).toMatchObject({ otherIncome: -51_370, general: 49_830, exchange: 1540 })
  expect(await trialBalance(here)).not.toHaveProperty('Dollars')

  // Half as much more came in before, at the later rate.
  await send(revenues, 500, '2026-02-05')
  // An earlier receipt entered later changes the average for the expense after it: (51,370 +
  // 24,915) / 1500 gives 50,856.67 for 1000 dollars. That leaves 25,428.33 in the wallet and a
  // loss of 50,856.67 - 49,830 = 1026.67.
  expect(await trialBalance(here)).toMatchObject({ Dollars: 25_428.33, exchange: 1026.67 })
  await owner.post(`${expenses}/cancel/${spent.id}`)
  // Once the expense is canceled both receipts lie there at their own value, 51,370 + 24,915, and
  // the loss is gone with it.
  expect(await trialBalance(here)).toMatchObject({ Dollars: 76_285 })
  expect(await trialBalance(here)).not.toHaveProperty('exchange')
})

test('dollars that move on into another box are still worth what they were', async () => {
  const here = await withTreasury()
  const { owner, open, dollar } = here
  for (const [rate, day] of [
    [51.37, '2026-01-01'],
    [49.83, '2026-02-01'],
  ] as const)
    await dollar(rate, day)
  const [till, safe] = [
    await open({ name: 'Till', currency: 'USD', opening_balance: 0 }),
    await open({ name: 'Safe', currency: 'USD', opening_balance: 0 }),
  ]
  const [from, to] = [{ treasury_id: till.id }, { ga_account_code: safe.account.code }]
  // The transfer is entered before the money that covers it, so its value has to be worked out
  // again when the receipt of January arrives.
  await owner.create(expenses, { ...from, ...to, amount: 400, paid_at: '2026-02-10' })
  await owner.create(revenues, { ...from, amount: 1000, paid_at: '2026-01-10' })
  const balances = await trialBalance(here)
  // Of the 51,370 that came in, 400 × 51.37 = 20,548 move on and 30,822 stay. The February rate
  // plays no part, so no exchange difference arises between two dollar boxes.
  expect(balances).toMatchObject({ Till: 30_822, Safe: 20_548 })
  expect(balances).not.toHaveProperty('exchange')

  // Whoever changes them into pounds gets what they fetch on that day.
  const pounds = { ga_account_code: here.box.account.code }
  await owner.create(expenses, { ...from, ...pounds, amount: 100, paid_at: '2026-02-10' })
  // The till gives up 100 × 51.37 = 5137, but the pound box gets 100 × 49.83 = 4983 on top of its
  // 1000. The missing 154 are the exchange loss.
  expect(await trialBalance(here)).toMatchObject({ Till: 25_685, Box: 5983, exchange: 154 })
})

test('what a customer has paid in advance settles his invoice without a rest in the company’s currency', async () => {
  const here = await withTreasury()
  const { owner, dollar } = here
  await dollar(51.37, '2026-01-01')
  const nile = { company_name: 'Nile', currency: 'USD', country_code: 'EG', referral: 'Other' }
  const [{ id }] = await asOwner(here, ({ db }) => db.insert(customers).values(nile).returning())
  await owner.create(revenues, { name: 'Nile', amount: 100, currency: 'USD', paid_at: '2026-01-10' })
  // The invoice has a lower rate than the advance, so equal dollar amounts differ in pounds: 5137
  // were paid and 4983 are owed.
  const invoice = { total: 100, currency: 'USD', rate: 49.83, date: new Date('2026-02-10') }
  await asOwner(here, context =>
    newDocument(context, 'invoice', { ...invoice, account: { type: modelClass.customer, id } }),
  )
  const balances = await trialBalance(here)
  // The 154 left over go to exchange as a gain, hence the minus. Otherwise they would stay on the
  // customer although he owes no dollars.
  expect(balances).toMatchObject({ sales: -4983, exchange: -154 })
  expect(balances).not.toHaveProperty('Nile')
})

test('a foreign wallet that is renamed keeps what its opening balance was worth', async () => {
  const here = await withTreasury()
  await here.dollar(50, '2025-01-01')
  const { id } = await here.open({ name: 'Dollars', currency: 'USD', opening_balance: 100 })
  // The new rate is already in force when the wallet is renamed, so valuing its 100 dollars afresh
  // would give 6000 instead of 5000.
  await here.dollar(60, new Date(Date.now() - 1000).toISOString())
  await here.owner.put(`${treasuries}/${id}`, { name: 'Safe' })
  expect(await trialBalance(here)).toMatchObject({ Safe: 5000 })
})

test('a check under collection fixes the currency of its wallet', async () => {
  const { owner, box, dollar } = await withTreasury()
  // With a rate at hand, the refusal below comes from the waiting check and not from a missing
  // rate.
  await dollar(50, '2025-01-01')
  await owner.post(revenues, { treasury_id: box.id, amount: 7, method: 'check', check_status: 'under_collect' })
  expect((await owner.put(`${treasuries}/${box.id}`, { currency: 'USD' })).status).toBe(422)
})

test('a company that has booked without naming its currency cannot name another', async () => {
  const { owner } = await withTreasury()
  const name = (value: string) => owner.post('modules/settings', { group: 'general', key: 'app_currency', value })
  // The opening balance of the box is already booked in pounds, so dollars would give those
  // figures another meaning. Naming the pound merely states what holds already.
  expect([(await name('USD')).status, (await name('EGP')).status]).toEqual([422, 200])
})

test('a treasury with members is theirs and the owner’s, and only he says who they are', async () => {
  const { owner, member, box, open } = await withTreasury()
  const keys = ['gf_modify_expenses', 'gf_modify_revenues', 'common_update_treasuries'] as const
  // Both members have the same app and keys, so any difference in the answers comes from who
  // belongs to the box.
  const [keeper, other] = [await member({ apps, keys: [...keys] }), await member({ apps, keys: [...keys] })]
  const closed = await open({ name: 'Closed', active: false })
  await owner.put(`${treasuries}/${box.id}`, { members_ids: [keeper.id] })
  // The answer is not looked at here. The spending below shows that it has not made this member
  // one of the box's own.
  await other.put(`${treasuries}/${box.id}`, { members_ids: [other.id] })

  const spend = async (caller: typeof owner, { id } = box) =>
    (await caller.post(expenses, { treasury_id: id, amount: 1 })).status
  // The owner may spend from a box without being one of its members, but a closed wallet refuses
  // even him.
  expect([await spend(keeper), await spend(owner), await spend(other), await spend(owner, closed)]).toEqual([
    200, 200, 422, 422,
  ])
  // Here the box is named as the account of the revenue and not as its treasury, which must not be
  // a way around its membership.
  const drained = await other.post(revenues, {
    amount: 1,
    ga_account_code: box.account.code,
    method: 'earned_discount',
  })
  expect(drained.body.errors).toHaveProperty('treasury_id')
  expect((await keeper.get(`${treasuries}?selectable=1`)).body.data).toMatchObject([{ name: 'Box', account: null }])
  // The box belongs to somebody else and the other wallet is closed, so nothing can be chosen. The
  // plain list still shows the closed one, since it has no members.
  expect((await other.get(`${treasuries}?selectable=1`)).body.data).toEqual([])
  expect((await other.get(treasuries)).body.data).toMatchObject([{ name: 'Closed' }])
})

test('each thing asks for its own right', async () => {
  const here = await withTreasury()
  const { id } = (await here.owner.post(revenues, { amount: 5 })).body.data
  const purchase = await asOwner(here, context => newDocument(context, 'purchase', {}))
  const reader = await here.member({ apps, keys: ['gf_view_revenues'] })
  const buyer = await here.member({ apps: ['pms'] })
  // The answers stand in the same order as the statuses below. The right to view revenues covers
  // one revenue and the usual account, but no change to it, no other kind of money and no wallet
  // balance.
  const answers = [
    await reader.get(`${revenues}/${id}`),
    await reader.get(`${revenues}/usual-account`),
    await reader.get(expenses),
    await reader.get(payments),
    await reader.put(`${revenues}/${id}`, { amount: 6 }),
    await reader.post(`${revenues}/cancel/${id}`),
    await reader.post(payments, { type: 'test_purchases', payable_id: purchase.id, amount: 1 }),
    await reader.get(`${treasuries}/${here.box.id}/balance`),
    await buyer.post(payments, { amount: 1 }),
    await buyer.get(revenues),
  ]
  expect(answers.map(({ status }) => status)).toEqual([200, 200, 403, 403, 403, 403, 403, 403, 403, 403])
  // The owner has entered this revenue, so for the reader it is somebody else's.
  expect(answers[0].body.data.is_of_others).toBe(true)
  // The account is not among the fields that can be saved one by one. That is found out before the
  // expense is looked up, so it makes no difference whether expense 1 exists.
  expect((await here.owner.put(`${expenses}/1/ga_account_id`, { value: 1 })).status).toBe(404)
})

test('a revenue is lowered or taken back on its day by who has entered it, later by who confirms payments', async () => {
  const { member, database, tenant } = await withTreasury()
  const [clerk, other, chief] = [
    await member({ apps, keys: ['gf_modify_revenues'] }),
    await member({ apps, keys: ['gf_modify_revenues'] }),
    await member({ apps, keys: ['gf_modify_revenues', 'common_sop_confirmation'] }),
  ]
  const { id } = await clerk.create(revenues, { amount: 50 })
  const lower = async (by: typeof clerk, amount: number) => (await by.put(`${revenues}/${id}`, { amount })).status
  // Run in turn, since each step builds on the amount before: another member may not lower 50 to
  // 1, the clerk may lower it to 40, and the other may raise it to 45.
  expect([await lower(other, 1), await lower(clerk, 40), await lower(other, 45)]).toEqual([403, 200, 200])

  // Moves the entry back by two days of 86,400,000 milliseconds each, so that its day is over for
  // the clerk.
  await database.tenant(tenant.id, db =>
    db.update(revenuesTable).set({ created_at: new Date(Date.now() - 2 * 86_400_000) }),
  )
  // Turning the revenue into a check that is still to be collected would take the money out of the
  // box just as lowering it would, so it is refused in the same way.
  const unpaid = { method: 'check', check_status: 'under_collect' }
  expect([
    await lower(clerk, 1),
    (await clerk.put(`${revenues}/${id}`, unpaid)).status,
    (await clerk.post(`${revenues}/cancel/${id}`)).status,
    (await clerk.delete(`${revenues}/${id}`)).status,
    (await clerk.get(`${revenues}/${id}`)).body.data.is_kept,
    await lower(chief, 30),
  ]).toEqual([403, 403, 403, 403, true, 200])
})

test('money that names half a document, or a kind that does not exist, is not booked as something else', async () => {
  const { owner } = await withTreasury()
  const type = 'App\\Models\\Tenancy\\Invoices\\Invoice'
  // Each row holds a body and the field that has to be blamed. For revenues, a missing half is
  // named by itself, while an expense refuses a document even if both halves are there.
  for (const [path, body, field] of [
    [payments, {}, 'type'],
    [payments, { type: 'lost' }, 'type'],
    [payments, { type: 'none', payable_id: 1 }, 'type'],
    [revenues, { type: 'lost' }, 'type'],
    [revenues, { payable_id: 1 }, 'payable_type'],
    [revenues, { payable_type: type }, 'payable_id'],
    [expenses, { type: 'lost' }, 'type'],
    [expenses, { payable_type: type, payable_id: 1 }, 'payable_type'],
  ] as const)
    expect((await owner.post(path, { amount: 5, ...body })).body.errors, JSON.stringify(body)).toHaveProperty(field)
  // A refusal must leave nothing behind, so all three lists are still empty.
  for (const path of [payments, revenues, expenses]) expect((await owner.get(path)).body.total).toBe(0)
})

test('an expense is split as it was typed, booked anew when it changes, and listed in the company’s currency', async () => {
  const here = await withTreasury()
  const { owner, box, dollar } = here
  const centers = await asOwner(here, ({ db }) =>
    db
      .insert(costCenters)
      .values(['A', 'B'].map(code => ({ code, name: code })))
      .returning(),
  )
  const split = (...shares: object[]) => shares.map((share, index) => ({ center_id: centers[index].id, ...share }))
  const booked = async () =>
    (await asOwner(here, context => rowsOf(context, sql`select base_amount from cost_shares order by id`))).map(
      row => row.base_amount,
    )

  // 100 of 300 is 33.33 percent, close to the typed 33 but not just its rounding, which would be
  // 99. The typed amounts are therefore booked exactly.
  const centralized_costs = split({ percentage: 33, amount: 100 }, { percentage: 67, amount: 200 })
  const { data } = (await owner.post(expenses, { treasury_id: box.id, amount: 300, centralized_costs })).body
  expect(data.centralized_costs).toMatchObject([{ name: 'A', cost: { amount: 100 } }, { cost: { amount: 200 } }])
  await dollar(50, '2026-01-01')
  await owner.put(`${expenses}/${data.id}`, { amount: 10, currency: 'USD', centralized_costs })
  // The same shares are now sent with a total of 10, where 100 would be 1000 percent. Such amounts
  // are stale, so the percentages count: 33 and 67 percent of 10 dollars at 50 are 165 and 335.
  expect(await booked()).toEqual([165, 335])
  // Half of 10.01 is 5.005, so 5.01 is only a rounded percentage. Taken as typed, the two shares
  // would exceed the whole. As halves they are 250.25 each of 500.50 pounds.
  const halves = split({ percentage: 50, amount: 5.01 }, { percentage: 50, amount: 5.01 })
  await owner.put(`${expenses}/${data.id}`, { amount: 10.01, centralized_costs: halves })
  expect(await booked()).toEqual([250.25, 250.25])
  // Three shares of one cost center stay three rows. Each amount is within a cent of a third of
  // 10, so the percentages are used and add up to 100.
  const thirds = [3.33, 3.34, 3.33].map(amount => ({ center_id: centers[0].id, percentage: 100 / 3, amount }))
  await owner.put(`${expenses}/${data.id}`, { amount: 10, centralized_costs: thirds })
  expect(await booked()).toHaveLength(3)
  await owner.put(`${expenses}/${data.id}`, { amount: 10, centralized_costs })
  // The shares come to 101 percent, and without amounts there is nothing but the percentages to go
  // by.
  const tooMuch = split({ percentage: 60 }, { percentage: 41 })
  expect((await owner.put(`${expenses}/${data.id}`, { centralized_costs: tooMuch })).status).toBe(422)

  const check = (await owner.post(expenses, { amount: 70, method: 'check', check_status: 'under_collect' })).body.data
  const total = async (query: string) => (await owner.get(`${expenses}?${query}`)).body.extra.totalAmount
  // The 10 dollars count as 500 pounds and the waiting check as 70. Neither went through a bank
  // account, so that filter gives 0.
  expect([await total(''), await total('status=pending'), await total('account_type=1')]).toEqual([570, 70, 0])
  expect(await trialBalance(here)).toMatchObject({ Box: 500, checksOut: -70 })
  await owner.post(`${expenses}/${check.id}/collect`)
  await owner.post(`${expenses}/cancel/${data.id}`)
  // The canceled 500 are left out of the ordinary total and are added up only when the list is
  // limited to canceled money.
  expect([await total(''), await total('status=canceled')]).toEqual([70, 500])
  expect(await trialBalance(here)).toEqual({ Box: 930, general: 70, opening: -1000 })
  expect((await owner.put(`${expenses}/${data.id}`, { amount: 1 })).status).toBe(409)
})

test('a check that was marked as collected or paid by mistake is under collection again', async () => {
  const here = await withTreasury()
  const { owner } = here
  const sums = () => trialBalance(here)
  for (const [path, worth] of [
    [revenues, 70],
    [expenses, -70],
  ] as const) {
    // Measured anew in each round, because the first one ends with its check collected and leaves
    // 70 more in the box.
    const before = await sums()
    const check = await owner.create(path, { amount: 70, method: 'check', check_status: 'under_collect' })
    const waiting = await sums()
    const { data: collected } = (await owner.post(`${path}/${check.id}/collect`)).body
    // A program sends back all that it has read.
    const noted = (await owner.put(`${path}/${check.id}`, { ...collected, notes: 'Nile Bank' })).body.data
    // Sending the collected state back with a new note must neither collect the check twice nor
    // move its date.
    expect(noted).toMatchObject({ is_collected: true, collected_at: collected.collected_at })
    expect((await sums()).Box).toBe(before.Box + worth)

    const again = (await owner.put(`${path}/${check.id}`, { check_status: 'under_collect' })).body.data
    expect(again).toMatchObject({ is_collected: false, collected_at: null })
    // The whole trial balance has to match, so the money has left the box and the check is waiting
    // again as if it had not been collected.
    expect(await sums()).toEqual(waiting)
    expect((await owner.post(`${path}/${check.id}/collect`)).status).toBe(200)
  }
})

test('money that goes through a bank takes the only account, and asks which if there are several', async () => {
  const here = await withTreasury()
  const { owner } = here
  const sold = {
    invoiceable_id: await customer(here, 'Nile Trading'),
    is_draft: false,
    items: [{ name: 'Lamp', quantity: 9, currency_price: 99 }],
  }
  const { id: payable_id } = await owner.create('modules/invoices/invoices', { ...sold, payment_type: 'installment' })
  const invoice = { payable_type: modelClass.invoice, payable_id, status: 'completed' }
  const byBank: [string, object][] = [
    [revenues, { is_bank_revenue: true }],
    [expenses, { is_bank_expense: true }],
    [payments, { type: 'none', is_bank_payment: true }],
    ['modules/common/sales/scheduled-payments', { ...invoice, is_bank_payment: true }],
    ['modules/common/sales/scheduled-payments/multi', { ...invoice, method: 'money_transfer', is_bank_payment: true }],
  ]
  // Sends the same amount along all five routes, once per stage: with one fitting account they
  // must fill it in, with two they must ask.
  const enter = () => Promise.all(byBank.map(([path, values]) => owner.post(path, { amount: 10, ...values })))
  const numbers = { branch_name: 'Dokki', account_id: '1', iban_code: 'EG1', swift_code: 'NB' }
  const bank = (name: string, currency = 'EGP') =>
    owner.create('modules/common/resources/bank-accounts', { name, currency, ...numbers })
  // It takes no pounds.
  await bank('Dollar Bank', 'USD')

  // The only account so far is in dollars and the revenue is in pounds, so it cannot be taken by
  // default.
  expect((await owner.post(revenues, { amount: 10, is_bank_revenue: true })).body.errors).toHaveProperty(
    'bank_account_id',
  )
  const { id } = await bank('Nile Bank')
  const inCash = await owner.create('modules/invoices/invoices', {
    ...sold,
    payment_type: 'cash',
    payment_method: 'money_transfer',
  })
  expect(inCash.scheduled_payments).toMatchObject([{ bank_account_id: id }])
  // One answer can be a single record and another a list, so the account is read from either.
  expect((await enter()).map(({ body }) => body.data?.bank_account_id ?? body.data?.[0].bank_account_id)).toEqual(
    byBank.map(() => id),
  )
  // Both accounts take dollars, and a document says that it is paid in them.
  const abroad = { ...sold, payment_type: 'installment', currency: 'USD', currency_rate: 50 }
  const { id: dollars } = await owner.create('modules/invoices/invoices', abroad)
  const byTransfer = { payable_type: modelClass.invoice, amount: 10, method: 'money_transfer' }
  const inDollars = await owner.create(revenues, { amount: 10, currency: 'USD', currency_rate: 50 })
  // Two accounts now qualify for dollars, though just one does for pounds. The choice is asked for
  // when a revenue settles a dollar invoice and also when an existing one is changed to go through
  // a bank.
  for (const unnamed of [
    await owner.post(revenues, { ...byTransfer, payable_id: dollars, is_bank_revenue: true }),
    await owner.put(`${revenues}/${inDollars.id}`, { is_bank_revenue: true }),
  ])
    expect(unnamed.body.errors).toHaveProperty('bank_account_id')

  await bank('Delta Bank')
  for (const { body } of await enter()) expect(body.errors).toHaveProperty('bank_account_id')
  // Who only says that a transfer has come is not asked, since few forms have a field for the account.
  const installments = 'modules/common/sales/scheduled-payments'
  const plan = () => owner.create(installments, { ...byTransfer, payable_id })
  expect((await owner.put(`${installments}/${(await plan()).id}`, { status: 'completed' })).status).toBe(200)
  await plan()
  await owner.create(revenues, { ...byTransfer, payable_id, bank_account_id: id })
  // Nor is who changes a published invoice to cash, whatever its down payment was.
  const later = { ...sold, payment_type: 'installment', payment_method: 'money_transfer' }
  const invoices = 'modules/invoices/invoices'
  const changed = await owner.post(`${invoices}/${(await owner.create(invoices, later)).id}`, { payment_type: 'cash' })
  expect(changed.body.data.scheduled_payments).toMatchObject([{ bank_account_id: null }])
})

test('several documents are paid in full at once, or none of them is', async () => {
  const here = await withTreasury()
  const purchase = (total: number, state: 'open' | 'draft' = 'open') =>
    asOwner(here, async context => (await newDocument(context, 'purchase', { total, state, account: 'accrued' })).id)
  // The totals differ, so that the sums show whether each document was paid with its own amount.
  const ids = [await purchase(100), await purchase(250)]
  const payAll = (payable_id: number[]) =>
    here.owner.post(payments, { type: 'test_purchases', payable_id, amount: 0, multi_payment: true })
  // The draft cannot be paid, and it comes last, so the two open purchases before it must stay
  // unpaid too.
  expect((await payAll([...ids, await purchase(1, 'draft')])).status).toBe(409)
  // The amount sent is 0, yet each document is paid with its total. The answer describes the
  // payment of 250, while the books show both: 1000 - 350 = 650.
  expect((await payAll(ids)).body.data).toMatchObject({ amount: 250, category: { name: 'Purchases' } })
  expect(await trialBalance(here)).toEqual({ Box: 650, purchases: 350, opening: -1000 })
})

test('each page of a statement begins with the balance before its first line', async () => {
  const { owner, box } = await withTreasury()
  // Entered out of order on purpose: by date the 100 comes first, and the two expenses of the same
  // day keep the order of entry.
  for (const [amount, day] of [
    [30, 20],
    [100, 10],
    [5, 20],
  ])
    await owner.post(expenses, { treasury_id: box.id, amount, paid_at: `2026-02-${day}T10:00:00Z` })
  const { data } = (await owner.get(`${treasuries}/${box.id}/balance?per_page=3&page=2`)).body
  // The lines are the opening 1000, then 100, 30 and 5. Page two holds just the 5 and starts at
  // 1000 - 130 = 870, while the totals cover all four lines.
  expect(data).toMatchObject({
    balance: { total_debit: 1000, total_credit: 135, total_amount: 865, is_debtor: true },
    startBalance: 870,
    transactions: { total: 4, data: [{ credit: 5, journal: { source_type: modelClass.gfExpense } }] },
  })
})

test('customers open with imported balances, which can be moved to one date, and cannot be deleted then', async () => {
  const here = await withTreasury()
  const path = 'modules/common/resources/customers'
  const [nile, , , untouched] = await asOwner(here, ({ db }) =>
    db
      .insert(customers)
      .values(
        ['Nile', 'Twin', 'Twin', 'Quiet'].map(company_name => ({
          company_name,
          country_code: 'EG',
          referral: 'other',
        })),
      )
      .returning(),
  )
  const upload = async (...rows: (string | number)[][]) => {
    const form = new FormData()
    const sheet = await writeExcelFile([['customer', 'opening_balance'], ...rows]).toBuffer()
    form.set('file', new File([new Uint8Array(sheet)], 'balances.xlsx'))
    return here.owner.post(`${path}/import-opening-balance`, form)
  }
  // The headings are row 1, so the shared name is in row 3 and the unknown one in row 4. The row
  // of Nile is fine and gets no error.
  expect(Object.keys((await upload(['Nile', 5], ['Twin', 1], ['Nobody', 1])).body.errors)).toEqual(['row_3', 'row_4'])
  await upload(['Nile', 900])
  await here.owner.post(`${path}/bb-completion`, { date: '2026-01-01' })
  // A corrected amount stays on its day.
  await upload([nile.id, '-٢٥٠٫٥'])
  const seller = await here.member({ apps: ['invoices'], keys: ['common_update_customers'] })
  // The right to update customers is not enough for either action.
  for (const action of ['bb-completion', 'import-opening-balance'])
    expect((await seller.post(`${path}/${action}`)).status).toBe(403)

  const statement = async (id: number) => (await here.owner.get(`${path}/${id}/balance`)).body.data
  // A single line is left, so the new amount has replaced the 900 instead of being added to it. As
  // it is negative, it stands as a credit.
  expect((await statement(nile.id)).transactions.data).toMatchObject([
    { credit: 250.5, date: '2026-01-01T10:00:00.000Z' },
  ])
  // A customer without any booking still has a statement with an account code and a balance of
  // zero, and reading it does not keep him from being deleted below.
  expect((await statement(untouched.id)).balance).toMatchObject({ code: '1230004', total_amount: 0 })
  expect([
    (await here.owner.delete(`${path}/${nile.id}`)).status,
    (await here.owner.delete(`${path}/${untouched.id}`)).status,
  ]).toEqual([409, 200])
})
