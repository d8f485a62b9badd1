import { expect, test } from 'vitest'
import { upload } from '../testing/spreadsheets'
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
  expect((await owner.put(`${papers}/${other.id}`, { code: 'B', client: 'Delta' })).status).toBe(200)
})
