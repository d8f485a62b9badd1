import { modelClass } from '@contract/models'
import { expect, test } from 'vitest'
import { expectSoundBooks, trialBalance } from '../../testing/books'
import { company } from '../../testing/suite'
import { asOwner } from '../../core/callers'
import { credit, debit, postJournal, standardAccounts } from '../books'

const [accounts, centers, journals] = ['accounts', 'cost-centers', 'journals'].map(name => `modules/ga/${name}`)
const date = '2026-03-10T10:00:00Z'

const openBooks = async () => {
  const books = await company()
  const { owner } = books
  const chart = await asOwner(books, standardAccounts)
  const made = async (path: string, body: object) => {
    const answer = await owner.post(path, body)
    expect(answer.body.errors).toBeUndefined()
    return answer.body.data
  }
  const [branch] = (await owner.get('modules/common/resources/branches')).body.data
  const account = (values: object) => made(accounts, { name: 'Rent', is_debtor: 1, branch_id: branch.id, ...values })
  const accrual = (amount: number, line: object = {}, head: object = {}) => ({
    code: 'M-1',
    date,
    currency: 'EGP',
    ...head,
    items: [
      { account_id: chart.general, debit: amount, credit: 0, ...line },
      { account_id: chart.accrued, debit: 0, credit: amount },
    ],
  })
  return { ...books, chart, made, account, accrual }
}

test('the chart gives codes, keeps what is fixed and refuses what would break the tree', async () => {
  const { owner, chart, account } = await openBooks()
  const offices = await account({ name: 'Offices', is_branch: 0, parent_id: chart.generalExpenses })
  const cairo = await account({ name: 'Cairo', is_branch: 0, parent_id: offices.id })
  const rent = await account({ parent_id: cairo.id, code: '5299' })
  expect([offices.code, offices.branch_id, cairo.code]).toEqual(['520001', null, '5200010001'])

  const changed = await owner.put(`${accounts}/${rent.id}`, { name: 'Lease', code: '9', is_branch: 0, branch_id: null })
  expect(changed.body.data).toMatchObject({ name: 'Lease', code: '5299', is_branch: true, branch_id: rent.branch_id })
  const [found] = (await owner.get(`${accounts}/search?search=leas&is_branch=1`)).body.data
  expect(found.ancestors.map(({ name }: { name: string }) => name).slice(-2)).toEqual(['Offices', 'Cairo'])
  expect((await owner.get(`${accounts}/search?search=5200&ignore=${offices.id}`)).body.data).toEqual([])

  const wrong = async (answer: Promise<{ body: any }>) => Object.keys((await answer).body.errors ?? {})
  expect(await wrong(owner.put(`${accounts}/${offices.id}`, { parent_id: cairo.id }))).toEqual(['parent_id'])
  expect(await wrong(owner.post(accounts, { name: 'x', is_branch: 0, parent_id: rent.id }))).toEqual(['parent_id'])
  expect(await wrong(owner.post(accounts, { name: 'x', is_branch: 1 }))).toEqual(['branch_id'])
  expect(await wrong(owner.post(accounts, { name: 'x', is_branch: 0, code: '5299' }))).toEqual(['code'])
  expect((await owner.put(`${accounts}/${chart.sales}`, { name: 'x' })).status).toBe(409)
})

test('only an account without accounts and without lines can be deleted, whatever its balance', async () => {
  const { owner, chart, account, made, accrual } = await openBooks()
  const main = await account({ is_branch: 0 })
  const [used, unused] = [await account({ parent_id: main.id }), await account({ parent_id: main.id })]
  const items = [
    { account_id: used.id, debit: 5 },
    { account_id: used.id, credit: 5 },
  ]
  await made(journals, { ...accrual(5), items })
  const statuses = []
  for (const id of [main.id, used.id, chart.shipping, unused.id])
    statuses.push((await owner.delete(`${accounts}/${id}`)).status)
  expect(statuses).toEqual([409, 409, 409, 200])
})

test('a level of the chart rolls up what lies below it, by the branch of the journals', async () => {
  const { owner, made, accrual } = await openBooks()
  const other = await made('modules/common/resources/branches', { name: 'Aswan' })
  await made(journals, accrual(100.1))
  await owner.post(journals, accrual(0.2, {}, { code: 'M-2' }), { 'client-branch-id': String(other.id) })
  const { data } = (await owner.get(`${accounts}/-1?branch_id=${other.id}`)).body
  expect(data.at(-1)).toMatchObject({ code: '5', total_amount: 100.3, branched_balance: 0.2 })
})

test('a cost center keeps its parent, and is found within its tree', async () => {
  const { owner, made } = await openBooks()
  const offices = await made(centers, { code: '1', name: 'Offices', is_primary: true })
  const cairo = await made(centers, { code: '11', name: 'Cairo', parent_id: offices.id })
  await made(centers, { code: '2', name: 'Sales' })
  await owner.put(`${centers}/${cairo.id}`, { name: 'Giza', parent_id: null })
  expect((await owner.get(`${centers}?search=giz`)).body.data).toMatchObject([
    { code: '1', descendants: [{ code: '11' }] },
  ])
  expect((await owner.put(`${centers}/${offices.id}`, { is_primary: false })).status).toBe(422)
  expect((await owner.post(centers, { code: '3', name: 'x', parent_id: cairo.id })).status).toBe(422)
})

test('a wrong journal is refused at its cell, and nothing of it stays', async () => {
  const books = await openBooks()
  const split = { multi_centers: true, cost_centers: [{ percentage: 50 }] }
  const cases: [line: object, field: string][] = [
    [{ debit: 100.01 }, 'items'],
    [{ account_id: books.chart.expenses }, 'items.0.account_id'],
    [{ account_id: null }, 'items.0.account_id'],
    [{ debit: 0, credit: -100 }, 'items.0.credit'],
    [{ debit: 150, credit: 50 }, 'items.0.credit'],
    [split, 'items.0.cost_centers'],
  ]
  for (const [line, field] of cases)
    expect(Object.keys((await books.owner.post(journals, books.accrual(100, line))).body.errors)).toEqual([field])
  expect((await books.owner.get(journals)).body.total).toBe(0)
})

test('shares follow the line as it is saved, not the amounts that were sent', async () => {
  const { owner, made, accrual } = await openBooks()
  const [a, b] = [await made(centers, { code: 'a', name: 'A' }), await made(centers, { code: 'b', name: 'B' })]
  const share = (center_id: number, percentage: number) => ({ center_id, percentage, amount: 0 })
  const journal = await made(journals, accrual(250, { cost_centers: [share(a.id, 100)] }))
  expect(journal.items[0]).toMatchObject({ cost_center_id: a.id, cost_centers: [{ pivot: { amount: 250 } }] })

  const split = { multi_centers: true, cost_centers: [share(a.id, 40), share(b.id, 20)] }
  await owner.put(`${journals}/${journal.id}`, accrual(500, split))
  const { data } = (await owner.put(`${journals}/${journal.id}`, { date: '2026-04-01T08:00:00Z' })).body
  expect(data.items[0]).toMatchObject({
    date: '2026-04-01T08:00:00.000Z',
    cost_center: null,
    cost_centers: [{ pivot: { amount: 200 } }, { pivot: { amount: 100 } }],
  })
})

test('a journal in a foreign currency is booked at the rate of its date', async () => {
  const books = await openBooks()
  const { owner, made, accrual } = books
  const dollars = accrual(100, {}, { currency: 'USD', currency_rate: 1 })
  expect(Object.keys((await owner.post(journals, dollars)).body.errors)).toEqual(['currency'])
  for (const [starts_at, rate] of [
    ['2026-03-01', 50],
    ['2026-04-01', 52],
  ])
    await made('modules/common/resources/currency-exchange-rates', {
      from_currency: 'USD',
      to_currency: 'EGP',
      starts_at,
      rate,
    })
  const journal = await made(journals, dollars)
  expect(journal).toMatchObject({ currency_rate: 50, debit_total: 100, currency_credit: 5000 })
  await owner.put(`${journals}/${journal.id}/date`, { value: '2026-04-10' })
  expect(await trialBalance(books)).toEqual({ general: 5200, accrued: -5200 })
  await expectSoundBooks(books)
})

test('an automatic journal changes only through its source', async () => {
  const books = await openBooks()
  const lines = [debit('walkIn', 80), credit('sales', 80)]
  await asOwner(books, context =>
    postJournal(context, { type: modelClass.invoice, id: 7 }, 'invoice', { date: new Date(date), lines }),
  )
  const [journal] = (await books.owner.get(journals)).body.data
  expect(journal).toMatchObject({ is_manual: false, currency_credit: 80 })
  expect((await books.owner.put(`${journals}/${journal.id}`, books.accrual(1))).status).toBe(409)
  expect((await books.owner.delete(`${journals}/${journal.id}`)).status).toBe(409)
})

test('finance members choose accounts and centers without seeing balances; changing them takes a right', async () => {
  const { member } = await openBooks()
  const [cashier, clerk] = [await member({ apps: ['general-finances'] }), await member({ apps: ['ga'] })]
  const answers = await Promise.all([
    cashier.get(`${accounts}/search`),
    cashier.get(`${centers}/search`),
    clerk.get(`${accounts}/-1`),
    cashier.get(`${accounts}/-1`),
    cashier.get(journals),
    clerk.post(accounts, { name: 'x', is_branch: 0 }),
    clerk.post(centers, { code: '1', name: 'x' }),
  ])
  expect(answers.map(({ status }) => status)).toEqual([200, 200, 200, 403, 403, 403, 403])
  expect(answers[0].body.data[0]).not.toHaveProperty('total_amount')
})

test('a supplier is given one account, however often it is asked for', async () => {
  const { made, owner } = await openBooks()
  const area = await made('modules/common/resources/areas', { name: 'Dokki', country_code: 'EG' })
  const contacts = [{ name: 'Adel', contact_phone: { value: '01001234567', country: 'EG' } }]
  const { id } = await made('modules/common/resources/suppliers', {
    name: 'Delta Paper',
    currency: 'EGP',
    area_id: area.id,
    contacts,
  })
  const generate = () => made(`${accounts}/generate`, { type: modelClass.supplier, id })
  expect([(await generate()).code, (await generate()).code]).toEqual(['21110001', '21110001'])
  expect((await owner.post(`${accounts}/generate`, { type: modelClass.member, id: owner.id })).status).toBe(404)
})

test('a journal takes money only from a treasury that its writer may use', async () => {
  const { member, chart, made } = await openBooks()
  const [keeper, other] = [await member({ apps: ['ga'] }), await member({ apps: ['ga'] })]
  const safe = await made('modules/common/resources/treasuries', {
    name: 'Safe',
    currency: 'EGP',
    members_ids: [keeper.id],
  })
  const items = [
    { account_id: chart.general, debit: 5 },
    { account_id: safe.account.id, credit: 5 },
  ]
  const journal = { code: 'M-1', date, currency: 'EGP', items }
  expect((await other.post(journals, journal)).status).toBe(422)
  const { id } = (await keeper.post(journals, journal)).body.data
  expect((await other.put(`${journals}/${id}`, { notes: 'Stamps', items })).status).toBe(200)
})
