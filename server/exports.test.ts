import { expect, test, vi } from 'vitest'
import { endpoints } from './modules'
import { company } from './testing/suite'

test('every column of a spreadsheet has a name', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { owner } = await company()
  const lists = endpoints.filter(({ method, path, central }) => method === 'GET' && !path.includes('{') && !central)
  const answers = []
  for (const { path } of lists) answers.push(Buffer.from(await owner.file(`${path}?exportable=1`)))
  expect(answers.filter(answer => answer.toString('latin1', 0, 2) === 'PK').length).toBeGreaterThan(30)
  expect([...new Set(told.mock.calls.flat())]).toEqual([])
})
