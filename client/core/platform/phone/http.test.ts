/*
 * Checks what reaches the native channel and what comes back from it, with the channel replaced by
 * a mock. The query cases call phoneQuery directly. The others go through apiClient with
 * sendFromPhone as its transport, so they also cover what the client adds, such as the alerts
 * after a failure.
 */
import { CapacitorHttp } from '@capacitor/core'
import { beforeEach, expect, test, vi } from 'vitest'
import { apiClient, transport } from '../../http'
import { useAlertStore } from '../../stores/alert'
import { fakeServer } from '../../testing/fake-server'
import { phoneQuery, sendFromPhone } from './http'

vi.mock('@capacitor/core', () => ({ CapacitorHttp: { request: vi.fn() } }))

const channel = vi.mocked(CapacitorHttp.request)
const json = { 'Content-Type': 'application/json' }

beforeEach(() => {
  fakeServer()
  transport.send = sendFromPhone
  // The reset also forgets earlier calls, so the first recorded call belongs to the running test.
  channel.mockReset().mockResolvedValue({ status: 200, headers: json, data: null, url: '' })
})

test.each([
  [{ search: 'a&b', page: 2, none: null, unset: undefined }, 'search=a&b page=2'],
  // January (0), false and an empty text must be sent too.
  [{ month: 0, open: false, name: '' }, 'month=0 open=false name='],
  [{ ids: [1, 2], empty: [] }, 'ids[]=1 ids[]=2'],
  [{ range: { from: new Date(0), to: null, day: 0 } }, 'range={"from":"1970-01-01T00:00:00.000Z","day":"0"}'],
  [undefined, ''],
])('writes the query %j', (params, expected) => {
  // Splits before decoding. Otherwise the & in the search text would count as a separator.
  const written = phoneQuery(params).split('&').map(decodeURIComponent).join(' ')
  expect(written).toBe(`${expected} maf_void=true`.trim())
})

test('sends emptied fields as null, so that they are cleared', async () => {
  await apiClient.put('customers/7', { phone: null, name: 'Mona', fax: undefined })
  const [{ method, url, data }] = channel.mock.calls[0]
  expect([method, url]).toEqual(['PUT', expect.stringMatching(/\/tenancy\/customers\/7\?maf_void=true$/)])
  expect(JSON.parse(data)).toEqual({ phone: null, name: 'Mona', maf_void: 'true' })
})

test.each([
  ['a refusal', () => ({ status: 503, headers: json, data: { message: 'Closed' } }), { message: 'Closed' }, ['Closed']],
  [
    'a page in place of an answer',
    () => ({ status: 502, headers: {}, data: '<html>' }),
    '<html>',
    ['shared.server_not_reached'],
  ],
  [
    'a lost network',
    () => Promise.reject(new Error('No route to host')),
    'No route to host',
    ['shared.server_not_reached'],
  ],
])('rejects with what came of %s and tells it once', async (_, reply, data, alerts) => {
  // The reply is made only when a request asks for it. A promise rejected already in the table
  // would have nobody to handle it.
  channel.mockImplementation(async () => reply() as never)
  await expect(apiClient.get('areas')).rejects.toEqual({ data })
  expect(useAlertStore().items.map(({ title }) => title)).toEqual(alerts)
})

test('gives files as blobs, though the channel hands them over as base64', async () => {
  // The line break within the Base64 text does no harm, because atob skips white space. The header
  // name is in lower case here, unlike in the other answers.
  channel.mockResolvedValue({ status: 200, headers: { 'content-type': 'text/csv' }, data: 'YSxi\nCg==', url: '' })
  const { data } = await apiClient.get<Blob>('export', { responseType: 'blob' })
  expect([data.type, await data.text()]).toEqual(['text/csv', 'a,b\n'])
})
