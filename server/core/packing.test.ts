/*
 * Runs the packing middleware in an in-process Hono app whose route answers a list of the
 * requested length and content type. Each case then checks the encoding, the stated length and the
 * restored text.
 */
import { Hono } from 'hono'
import { gunzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { packJson } from './packing'

const listOf = (length: number) => JSON.stringify(Array.from({ length }, () => 'Nile Trading'))
const app = new Hono().use(packJson).get('/:length/:type', ({ req, body }) => {
  const text = listOf(Number(req.param('length')))
  // Characters equal bytes here because the list is ASCII: 10 entries make 151, 1000 make 15001.
  const headers = { 'content-type': `application/${req.param('type')}`, 'content-length': String(text.length) }
  return body(text, 200, headers)
})

test.each([
  ['a long list is packed', 1000, 'json', 'gzip, br', 'gzip'],
  ['a short one is not', 10, 'json', 'gzip', null],
  ['nor one for a caller who cannot unpack it', 1000, 'json', 'br', null],
  ['nor a file', 1000, 'zip', 'gzip', null],
])('%s', async (_, length, type, accepted, encoding) => {
  const answer = await app.request(`/${length}/${type}`, { headers: { 'accept-encoding': accepted } })
  const [{ headers }, bytes] = [answer, Buffer.from(await answer.arrayBuffer())]
  expect(headers.get('content-encoding')).toBe(encoding)
  // A packed answer must state its packed size, not the route's 15001. A missing header counts as
  // 0 and fails too.
  expect(Number(headers.get('content-length'))).toBe(bytes.length)
  expect(String(encoding ? gunzipSync(bytes) : bytes)).toBe(listOf(length))
})
