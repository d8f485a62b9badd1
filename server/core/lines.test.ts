/*
 * Exercises documents with nested lines through HTTP requests and, once, through a direct function
 * call, checking answers, refusals, audit entries, rights and exports. Most tests start from
 * `withBills`, which makes a company and a `write` that posts a bill as the owner. A bill then
 * goes through updates by `items`, and the newest audit entry, read first from the list, must
 * describe exactly that step. The steps in a test build on each other, so moving a request changes
 * what later expectations see.
 */
import { strFromU8, unzipSync } from 'fflate'
import { readSheet } from 'read-excel-file/node'
import { expect, test } from 'vitest'
import { bills } from '../testing/papers'
import { company, suite } from '../testing/suite'
import { asOwner } from './callers'

const path = 'modules/invoices/bills'
/**
 * The quantity is `unknown` so that tests can also send text, an empty string or zero. The same
 * objects serve as expected audit values, which hold just the written fields.
 */
const line = (name: string, quantity: unknown = 1, more = {}) => ({ name, quantity, ...more })

const withBills = async () => {
  const at = await company()
  const head = { member_id: at.owner.id, client: 'Nile Foods', issued_on: '2026-03-05' }
  // Returns the body whether the bill was made or refused, so callers pick `data` or `errors`.
  // Fields in `more` replace the defaults, including the whole list of items.
  const write = async (more: object = {}) =>
    (await at.owner.post(path, { ...head, items: [line('Tea', 2), line('Rice', 3)], ...more })).body
  return { ...at, head, write }
}

test("known lines keep their ids, another document's count as new, missing ones go, and the log tells it", async () => {
  const { owner, write } = await withBills()
  const other = (await write()).data
  // Gifts go as JSON text here, the other form in which a list is accepted.
  const { id, items, total } = (await write({ gifts: JSON.stringify([line('Pen')]) })).data
  // Each unit counts 10, so 2 + 3 units make 50.
  expect(total).toBe(50)

  // The first id belongs to another bill and finds no stored line here, so Salt is new. The
  // repeated id is claimed by its first use, which leaves the third line new as well. Tea is not
  // sent and goes.
  const sent = [line('Salt', 1, { id: other.items[0].id }), { ...items[1], quantity: '4.5' }, items[1]]
  const { data } = (await owner.put(`${path}/${id}`, { items: sent })).body
  // 1 + 4.5 + 3 units make 85. The gifts were not sent and therefore stay.
  expect(data).toMatchObject({
    total: 85,
    items: [{ name: 'Salt' }, { id: items[1].id, quantity: 4.5 }, { name: 'Rice', quantity: 3 }],
    gifts: [{ name: 'Pen' }],
  })
  expect((await owner.get(`${path}/${other.id}`)).body.data).toEqual(other)
  // Tea went from place 0 and Salt came there, so both share one entry. The line that kept its id
  // is told by its changed field alone, and the added one has null as its old value.
  expect((await owner.get('modules/common/core/audits')).body.data[0]).toMatchObject({
    old_values: { 'items.0': line('Tea', 2), 'items.1.quantity': 3, 'items.2': null },
    new_values: { 'items.0': line('Salt'), 'items.1.quantity': 4.5, 'items.2': line('Rice', 3) },
  })

  // Writing a single field of the head must leave the lines and their ids as they were.
  const renamed = (await owner.put(`${path}/${id}/client`, { value: 'Delta' })).body.data
  expect(renamed).toMatchObject({ total: 85, items: data.items })
  expect((await owner.get(`${path}?search=SALT`)).body.data).toMatchObject([{ id }])
})

test('wrong lines are named by their place, together with the wrong fields of the head', async () => {
  const { owner, write } = await withBills()
  // Each case pairs what is sent with the names expected in the refusal, in their order. The last
  // one shows that errors of the head and of several lines arrive together, not one at a time.
  const cases: [object, string[]][] = [
    [{ items: [] }, ['items']],
    [{ gifts: '[{' }, ['gifts']],
    [{ items: [line('Tea'), line('Rice', 0)] }, ['items.1.quantity']],
    [
      { client: '', items: [line('Tea', 'x'), line('Rice', 1, { member_id: 999_999 })] },
      ['client', 'items.0.quantity', 'items.1.member_id'],
    ],
  ]
  for (const [sent, wrong] of cases) expect(Object.keys((await write(sent)).errors)).toEqual(wrong)
  expect((await write({ items: [line('Tea', '')] })).errors).toEqual({ 'items.0.quantity': ['Quantity is required'] })
  // None of the refused bills may leave anything stored.
  expect((await owner.get(path)).body.total).toBe(0)
})

test('lines have lines of their own: kept where none are sent, refused and told by their place', async () => {
  const { owner, write } = await withBills()
  const full = (...parts: object[]) => line('Set', 1, { parts })
  const { id, items } = (await write({ items: [full(line('Cup', 4), line('Pot')), full(line('Fork', 6))] })).data
  const [tea, cutlery] = items
  // A part gets the id of its line and, because its table has such a column too, the id of the
  // bill above.
  expect(tea.parts).toMatchObject([{ name: 'Cup', paper_id: id, line_id: tea.id }, { name: 'Pot' }])

  const change = async (...sent: object[]) => (await owner.put(`${path}/${id}`, { items: sent })).body
  const [cup] = tea.parts
  // This part carries an id from the other line. Ids are looked up among the parts of the same
  // line only, so it becomes a new part of `tea` and the original stays where it is.
  const foreign = { ...cutlery.parts[0], name: 'Knife' }
  const { data } = await change(
    { ...tea, parts: [{ ...cup, quantity: 5 }, foreign] },
    line('Fork', 1, { id: cutlery.id }),
  )
  // The second line was sent without `parts`, so it keeps its stored ones although its own name
  // changed.
  expect(data.items).toMatchObject([
    {
      id: tea.id,
      parts: [
        { id: cup.id, quantity: 5 },
        { name: 'Knife', line_id: tea.id },
      ],
    },
    { id: cutlery.id, parts: cutlery.parts },
  ])
  // Names of changes grow by one level for each nesting. Pot and Knife share place 1, as one went
  // and the other came.
  expect((await owner.get('modules/common/core/audits')).body.data[0]).toMatchObject({
    old_values: { 'items.0.parts.0.quantity': 4, 'items.0.parts.1': line('Pot'), 'items.1.name': 'Set' },
    new_values: { 'items.0.parts.0.quantity': 5, 'items.0.parts.1': line('Knife', 6), 'items.1.name': 'Fork' },
  })
  expect((await owner.put(`${path}/${id}/client`, { value: 'Delta' })).body.data.items).toEqual(data.items)

  const wrong = await change(full(line('Cup')), full(line('Cup', 'x'), line('', 1)), line('Set', 'x'))
  // Errors of the outer lines come first, because these are read before their parts. Both levels
  // are collected before the refusal is thrown.
  expect(Object.keys(wrong.errors)).toEqual(['items.2.quantity', 'items.1.parts.0.quantity', 'items.1.parts.1.name'])
  expect(Object.keys((await change(full(line('Cup', 0)))).errors)).toEqual(['items.0.parts.0.quantity'])
  // Without an id the line is new, so both stored lines go together with their parts.
  await change(full(line('Cup')))
  const { old_values, new_values } = (await owner.get('modules/common/core/audits')).body.data[0]
  // A replaced line is told whole, with the parts it had after the last successful change. The
  // refused ones in between left no trace.
  expect(old_values['items.0'].parts).toEqual([line('Cup', 5), line('Knife', 6)])
  expect(new_values['items.0'].parts).toEqual([line('Cup')])

  await owner.delete(`${path}/${id}`)
  expect((await owner.get('modules/common/core/audits')).body.data[0]).toMatchObject({
    event: 'deleted',
    old_values: { client: 'Delta', 'items.0': full(line('Cup')) },
  })
})

test('a plain function makes a document as a request does; its member is named without his own matters', async () => {
  const { head, database, tenant } = await withBills()
  // 4000 lines stay below the limit of 5000 for one list. The name of the last one shows that
  // their order survives storing.
  const items = Array.from({ length: 4000 }, (_, index) => line(`Item ${index}`))
  const made = await asOwner({ database, tenant }, context => bills.create(context, { ...head, items }))
  expect([made.total, made.display_id, made.items[3999].name]).toEqual([40_000, 1, 'Item 3999'])
  expect(made.member).toMatchObject({ name: 'Mona Adel', user: { name: 'Mona Adel' } })
  // Searches the whole serialized member, so a private field would be found at any depth.
  expect(JSON.stringify(made.member)).not.toMatch(/permissions|phone|birthday|email/)
})

test("a right to delete everybody's records reaches those that its holder sees, and shows him no others", async () => {
  const { member, write } = await withBills()
  const { id } = (await write()).data
  const remover = await member({ apps: ['invoices', 'crm'], keys: ['crm_leads_delete_all'] })
  const reader = await member({ apps: ['invoices', 'crm'], keys: ['crm_leads_delete', 'invoices_view_others_reports'] })
  // The right to delete all does not widen what is seen: the list is empty, and a direct request
  // is answered as if the bill did not exist.
  expect((await remover.get(path)).body.total).toBe(0)
  expect((await remover.put(`${path}/${id}`, { client: 'x' })).status).toBe(404)
  expect((await reader.get(path)).body.data).toMatchObject([{ id, is_of_others: true }])
  // A visible bill of somebody else gives 403 rather than 404. The next request deletes one that
  // belongs to the reader himself.
  expect((await reader.delete(`${path}/${id}`)).status).toBe(403)
  expect((await reader.delete(`${path}/${(await write({ member_id: reader.id })).data.id}`)).status).toBe(200)
  expect((await remover.delete(`${path}/${id}`)).status).toBe(404)
  // Only both rights together, seeing others' records and deleting all, let a member remove this
  // bill.
  const both = await member({
    apps: ['invoices', 'crm'],
    keys: ['crm_leads_delete_all', 'invoices_view_others_reports'],
  })
  expect((await both.delete(`${path}/${id}`)).status).toBe(200)
})

test('a range of the filtered list is exported with the chosen columns, in the words of the reader', async () => {
  const { owner, member, tenant, write } = await withBills()
  for (const client of ['Nile 1', 'Nile 2', 'Delta', 'Nile 3']) await write({ client })
  const exported = async (locale: string, asked: object) => {
    const answer = await (
      await suite()
    ).app.request(`/tenancy/${path}/export`, {
      method: 'POST',
      headers: { 'tenant-key': tenant.public_key, authorization: `Bearer ${owner.token}`, 'client-locale': locale },
      body: JSON.stringify({ filters: { search: 'nile' }, from: 1, to: 2, ...asked }),
    })
    return Buffer.from(await answer.arrayBuffer())
  }
  // An empty choice of columns means all of them. Three clients match the search, and the range
  // from 1 to 2 holds just the second, Nile 2.
  expect(await readSheet(await exported('en', { columns: [] }))).toEqual([
    ['Customer', 'Member', 'Items', 'Total', 'Status'],
    ['Nile 2', 'Mona Adel', 'Tea, Rice', 50, 'Paid'],
  ])
  const arabic = await exported('ar', { columns: ['status', 'total'] })
  // The total comes first although the status was asked for first, so the sheet keeps its own
  // order of columns.
  expect((await readSheet(arabic))[1]).toEqual([50, expect.stringMatching(/^مدفوع/)])
  // A workbook is a zip archive. Reading direction, frozen panes and number formats are missing
  // from the values that `readSheet` returns, so they are checked in the XML.
  const parts = unzipSync(arabic)
  expect(strFromU8(parts['xl/worksheets/sheet1.xml'])).toMatch(/rightToLeft="1".*frozen/s)
  expect(strFromU8(parts['xl/styles.xml'])).toContain('#,##0.00')

  // A range of 501 rows is too long and is refused.
  expect((await owner.post(`${path}/export`, { from: 0, to: 501 })).status).toBe(422)
  const clerk = await member({ apps: ['invoices', 'crm'] })
  expect([(await clerk.post(`${path}/export`)).status, (await clerk.get(`${path}?exportable=1`)).status]).toEqual([
    403, 403,
  ])
})
