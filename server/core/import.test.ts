/*
 * Imports spreadsheets through the API of a fresh company and checks which rows are refused and
 * what is stored. Data rows count from 2, because the headings are row 1. One faulty row refuses
 * the whole file, so `errors` lists the faults of all rows together.
 */
import { expect, test } from 'vitest'
import { rewritten, upload } from '../testing/spreadsheets'
import { company } from '../testing/suite'

const papers = 'modules/invoices/papers'

test('a value that must be unique and is taken is named with its row, beside all other faults', async () => {
  const { owner } = await company()
  const paper = { member_id: owner.id, client: 'Nile', total: 5, issued_on: '2026-03-01' }
  await owner.create(papers, { ...paper, code: 'A' })
  const other = await owner.create(papers, { ...paper, code: 'B' })
  const head = ['client', 'total', 'date', 'code']
  const send = async (...rows: string[][]) =>
    (await owner.post(`${papers}/import`, await upload([head, ...rows]))).body.errors

  const taken = 'Code is already in use'
  // Row 2 clashes with the stored "A", and row 4 with row 3 of the same file. Rows 6 and 7 both
  // leave the code empty, which is no clash.
  expect(
    await send(
      ['Nile', '5', '2026-03-01', 'A'],
      ['Nile', '5', '2026-03-01', 'C'],
      ['Nile', '5', '2026-03-01', 'C'],
      ['Nile', 'much', '2026-03-01', 'D'],
      ['Nile', '5', '2026-03-01', ''],
      ['Nile', '5', '2026-03-01', ''],
    ),
  ).toEqual({ row_2: [`Row 2: ${taken}`], row_4: [`Row 4: ${taken}`], row_5: [expect.stringMatching(/^Row 5: Total/)] })

  expect((await owner.put(`${papers}/${other.id}`, { code: 'A' })).body.errors).toEqual({ code: [taken] })
  // A record that keeps its own code "B" does not clash with itself.
  expect((await owner.put(`${papers}/${other.id}`, { code: 'B', client: 'Delta' })).status).toBe(200)
})

/** Office programs store a cell with an error, and a formula that was never worked out, in these ways. */
const brokenCells = [
  ['B2', '<c r="B2" t="e"><f>VLOOKUP(1,A1:B2,2,0)</f><v>#N/A</v></c>'],
  ['B3', '<c r="B3"><f>SUM(1,2)</f></c>'],
  ['B4', '<c r="B4"><f>SUM(1,2)</f><v>3</v></c>'],
]

/**
 * Puts the cells above into the XML of the finished sheet, each in place of the cell at the same
 * position.
 */
const withBrokenCells = (form: FormData) =>
  rewritten(form, sheet =>
    brokenCells.reduce((xml, [place, cell]) => xml.replace(new RegExp(`<c r="${place}".*?</c>`), cell), sheet),
  )

test('a cell with an error is refused, and columns that nobody reads are named', async () => {
  const { owner } = await company()
  const items = 'modules/common/resources/items'
  const head = ['Name', 'Price', 'Selling Price', 'Remark']
  const rows = ['Lamp', 'Desk', 'Chair'].map(name => [name, 5, 7, ''])
  const sent = await withBrokenCells(await upload([head, ...rows, ['Shelf', '#REF!', 7, '']]))
  const refused = (await owner.post(`${items}/import`, sent)).body.errors
  const fault = 'Price: this cell shows an error instead of a value'
  // Row 4 is missing here because its formula has a stored result, 3. Row 5 holds the error as
  // typed text and is refused as well.
  expect(refused).toEqual(Object.fromEntries([2, 3, 5].map(row => [`row_${row}`, [`Row ${row}: ${fault}`]])))
  expect((await owner.get(items)).body.total).toBe(0)

  // "Remark" is not named in the message, since its cells are empty in all rows and nothing is
  // lost.
  expect((await owner.post(`${items}/import`, await upload([head, ...rows]))).body).toMatchObject({
    status: 'info',
    title: 'Imported successfully',
    message: 'These columns were not read: Selling Price',
  })
})
