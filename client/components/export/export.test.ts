/*
 * Exports a small report as a spreadsheet and as a PDF, and checks the name given to the file. The
 * spreadsheet is read back with a second library, so the test sees the stored cell values. The PDF
 * is judged by where its texts would be drawn.
 */
import { createPinia, setActivePinia } from 'pinia'
import { readSheet } from 'read-excel-file/node'
import { expect, test, vi } from 'vitest'
import { newPdfDocument } from '@/components/print/pdf-document'
import { reportTableLayout } from './report-pdf'
import { spreadsheetOf } from './spreadsheet'
import { exportName } from './table'

test('a spreadsheet holds real numbers and dates, and the codes as they were written', async () => {
  setActivePinia(createPinia())
  const file = await spreadsheetOf({
    columns: [['Account', { content: 'Debit and credit', colSpan: 2 }, 'Date']],
    rows: [
      ['0012', 1799.4, -3, '2025-03-05'],
      ['=1+1', null, 0, new Date(2025, 2, 5, 14, 30)],
    ],
  })
  // The head over two columns leaves a null in the second one. A workbook stores no time zone, so
  // 14:30 local time comes back as 14:30 UTC. `=1+1` stays a text and does not become a formula.
  expect(await readSheet(Buffer.from(await file.arrayBuffer()))).toEqual([
    ['Account', 'Debit and credit', null, 'Date'],
    ['0012', 1799.4, -3, new Date('2025-03-05T00:00:00Z')],
    ['=1+1', null, 0, new Date('2025-03-05T14:30:00Z')],
  ])
})

test.each([[[]], [['']]])(
  'a wide report keeps its figures whole, ending where their heads do (%j below a high head)',
  below => {
    const writer = newPdfDocument()
    const drawn: { text: string; end: string }[] = []
    // Nothing is drawn. The spy notes the right end of a text as its start plus its width, and one
    // decimal hides rounding noise.
    vi.spyOn(writer.pdfDoc, 'text').mockImplementation((lines, x) => {
      drawn.push({ text: String(lines), end: (x + writer.pdfDoc.getTextWidth(String(lines))).toFixed(1) })
      return writer.pdfDoc
    })
    const endsOf = (wanted: string) => drawn.filter(({ text }) => text === wanted).map(({ end }) => end)
    const sides = ['Debit', ...Array<string>(7).fill('Credit')]
    const columns = [
      [
        { content: 'Account', rowSpan: 2 },
        { content: 'Balance', colSpan: 8 },
      ],
      [...below, ...sides],
    ]
    // 0.1 + 0.2 is 0.30000000000000004 and has to appear as 0.3.
    const row = ['Customers of the northern branch', 0.1 + 0.2, ...Array<number>(7).fill(1234567.25)]
    reportTableLayout(writer, columns, [row]).setupDocument()
    expect(endsOf('Credit')).toHaveLength(7)
    expect(endsOf('1,234,567.25')).toEqual(endsOf('Credit'))
    expect(endsOf('0.3')).toEqual(endsOf('Debit'))
  },
)

test.each([
  [{ title: 'Trial balance', subtitle: '2024-01-01 - 2024-03-31' }, 'Trial balance (2024-01-01 - 2024-03-31)'],
  [{ subtitle: 'March' }, '(March)'],
  [undefined, 'Sheet 1'],
])('the file of %j is named %s', (options, name) => expect(exportName(options)).toBe(name))
