/*
 * Builds one small table and checks its cells and options, without writing a spreadsheet.
 */
import { expect, test } from 'vitest'
import { workbookOf } from './workbook'

test('a workbook merges and freezes its heads, turns for Arabic, and formats amounts but not ids', () => {
  const [cells, options] = workbookOf({
    heads: [
      [
        { content: 'Id', rowSpan: 2 },
        { content: 'Balance', colSpan: 2 },
      ],
      ['Debit', 'Credit'],
    ],
    rows: [
      [1200, 1200, 0.125],
      // 1 July in Cairo, which has summer time then.
      ['2026-06-30T21:20:00.000Z'],
    ],
    rtl: true,
    timeZone: 'Africa/Cairo',
    // Undefined for the first column keeps the id 1200 unformatted, while the same number beside
    // it is an amount.
    decimals: column => [undefined, 2, 3][column],
  })
  // Null holds each place that a merged head covers.
  expect(cells.slice(0, 2)).toMatchObject([
    [{ rowSpan: 2 }, { columnSpan: 2 }, null],
    [null, { value: 'Debit' }, { value: 'Credit' }],
  ])
  expect(cells[2].map(cell => cell!.format)).toEqual([undefined, '#,##0.00', '#,##0.000'])
  // The date's UTC fields carry Cairo's clock time: 21:20 plus three hours.
  expect(cells[3][0]).toEqual({ value: new Date('2026-07-01T00:20:00.000Z'), format: 'yyyy/mm/dd hh:mm' })
  expect(options).toMatchObject({ rightToLeft: true, stickyRowsCount: 2 })
})
