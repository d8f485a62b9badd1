/*
 * Checks small helpers for lists, keys, address data and durations, and then the builder of HTML
 * tables, against literal results. The two tests share nothing, so their order is free.
 */
import { expect, it } from 'vitest'
import { buildHtmlTable } from './html-table'
import { formatTimeBetween } from './time'
import { chunkArray, decodeBase64Json, renameKey } from './values'

it('cuts lists, renames keys in place and reads what an address carries', () => {
  const payments = Array.from({ length: 25 }, (_, index) => index)
  expect(chunkArray(payments, 10).map(({ length }) => length)).toEqual([10, 10, 5])
  expect(chunkArray([], 3)).toEqual([])
  // Entries are compared because `toEqual` on objects ignores the order of keys, and the new key
  // must keep the old position.
  expect(Object.entries(renameKey({ a: 1, b: 2, c: 3 }, 'b', 'd'))).toEqual(Object.entries({ a: 1, d: 2, c: 3 }))
  expect(decodeBase64Json(btoa('{"id":5}'))).toEqual({ id: 5 })
  expect(decodeBase64Json('?')).toBeUndefined()
  // Hours do not wrap at a day: 93,909 seconds give 26 hours, 5 minutes and 9 seconds.
  expect(formatTimeBetween('2026-01-01T10:00:00', '2026-01-02T12:05:09')).toBe('26:05:09')
})

it('writes values into HTML tables as text', async () => {
  const rows = [
    { index: '', name: '<b>Bolt</b>', image: '' },
    { index: '', name: null, image: '' },
  ]
  const table = await buildHtmlTable(rows, {
    // Where this returns undefined, the column shows its key, as "index" and "image" do below.
    header: key => (key === 'name' ? 'Item & size' : undefined),
    style: { header_bg_color: '#eee' },
    sources: [],
  })
  expect(table.split('\n')).toEqual([
    '<table class="table mb-0">',
    '<tr>' +
      ['index', 'Item &amp; size', 'image'].map(text => `<th style="background-color: #eee; ">${text}</th>`).join('') +
      '</tr>',
    '<tr><td>1</td><td>&lt;b&gt;Bolt&lt;/b&gt;</td><td></td></tr>',
    '<tr><td>2</td><td></td><td></td></tr>',
    '</table>',
  ])
  expect(await buildHtmlTable([])).toBe('<table class="table mb-0">\n</table>')
})
