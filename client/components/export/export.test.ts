import { readSheet } from 'read-excel-file/node'
import { expect, test } from 'vitest'
import { exportName } from './table'
import { spreadsheetOf } from './spreadsheet'

test('a spreadsheet holds real numbers and dates, and the codes as they were written', async () => {
  const file = await spreadsheetOf({
    columns: [['Account', { content: 'Debit and credit', colSpan: 2 }, 'Date']],
    rows: [
      ['0012', 1799.4, -3, '2025-03-05'],
      ['=1+1', null, 0, new Date(2025, 2, 5, 14, 30)],
    ],
  })
  expect(await readSheet(Buffer.from(await file.arrayBuffer()))).toEqual([
    ['Account', 'Debit and credit', null, 'Date'],
    ['0012', 1799.4, -3, new Date('2025-03-05T00:00:00Z')],
    ['=1+1', null, 0, new Date('2025-03-05T14:30:00Z')],
  ])
})

test.each([
  [{ title: 'Trial balance', subtitle: '2024-01-01 - 2024-03-31' }, 'Trial balance (2024-01-01 - 2024-03-31)'],
  [{ subtitle: 'March' }, '(March)'],
  [undefined, 'Sheet 1'],
])('the file of %j is named %s', (options, name) => expect(exportName(options)).toBe(name))
