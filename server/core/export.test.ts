/*
 * Exports records to a spreadsheet in memory, then reads its cells and its raw styles back.
 */
import { unzipSync } from 'fflate'
import { readSheet } from 'read-excel-file/node'
import { expect, test } from 'vitest'
import { exportRows } from './export'

test('a long list is written whole, with its headings once and as many decimals as any of its rows needs', async () => {
  // Over 500 rows go to the worker in parts, here from 0, 500 and 1000; 0.125 lies in the last, so
  // decimals must come from all rows.
  const records = Array.from({ length: 1200 }, (_, id) => ({ id, total: id === 1100 ? 0.125 : id }))
  const write = await exportRows({ locale: 'en', timeZone: 'UTC' }, [{ key: 'id' }, { key: 'total' }], records)
  const file = Buffer.from(await (await write()).arrayBuffer())
  expect(await readSheet(file)).toEqual([['ID', 'Total'], ...records.map(({ id, total }) => [id, total])])
  expect(new TextDecoder().decode(unzipSync(file)['xl/styles.xml'])).toContain('#,##0.000')
})
