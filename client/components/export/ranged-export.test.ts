/*
 * Checks the limits of an export range, and the choice of columns that comes back from the
 * browser's storage under the given key plus `_flags`. The components are mounted with mock
 * functions in place of calls to the server.
 */
import { expect, test, vi } from 'vitest'
import { mount } from '@/core/testing/mount'
import { rangeErrors } from './export-range'
import ExportColumns from './ExportColumns.vue'
import RangedExport from './RangedExport.vue'

// An end equal to the total is valid. From 0 to 501 of 600 fails because the span of 501 is over
// 500. From 100 of 100 fails on `from` before the span is looked at.
test.each([
  [0, 500, 500, undefined],
  [1000, 1200, 1200, undefined],
  [0, 501, 600, 'reached_max_limit'],
  [0, 120, 100, 'to_value_out_of_range'],
  [5, 5, 100, 'to_value_out_of_range'],
  [100, 101, 100, 'from_value_out_of_range'],
])('%i to %i of %i records: %s', (from, to, total, error) =>
  expect(Object.values(rangeErrors({ from, to }, total))).toEqual(error ? [`shared.export_excel_range_${error}`] : []),
)

test('opens with a full file, and reads back only its own columns', async () => {
  // `notes` is on by its flag despite `off`, `tags` has no flag and stays off, and `stock` is no
  // column here.
  localStorage.setItem('shared_key_flags', JSON.stringify({ code: false, stock: true, notes: true }))
  // The first answer is empty, so the total of 1000 can only come from a later call.
  const fetch = vi
    .fn()
    .mockResolvedValueOnce(undefined)
    .mockResolvedValue({ pagination: { total: 1000 } })
  const send = vi.fn().mockResolvedValue(undefined)
  const columns = ['name', 'code', { key: 'notes', off: true }, { key: 'tags', off: true }]
  const { root } = mount(RangedExport, { fetch, send, columns, storageKey: 'shared_key', params: { type: 'return' } })
  const form = await vi.waitUntil(() => root.querySelector('form'))
  form.dispatchEvent(new Event('submit'))
  // Comes before the promise of `send` can settle, and must not send a second time.
  form.dispatchEvent(new Event('submit'))
  expect(send.mock.calls).toEqual([[{ filters: { type: 'return' }, from: 0, to: 500, columns: ['name', 'notes'] }]])
})

test('a borrowed choice holds only the columns that it names and has not switched off', () => {
  // `name` counts as chosen because its key is present, even with null. `notes` has no key and
  // stays out.
  localStorage.setItem('lent_flags', JSON.stringify({ name: null, code: false, tags: true }))
  const onChosen = vi.fn()
  mount(ExportColumns, { columns: ['name', 'code', 'notes', 'tags'], storageKey: 'lent', onChosen })
  expect(onChosen).toHaveBeenLastCalledWith(['name', 'tags'])
})
