/*
 * Checks that input which is too large, too deep or too frequent is refused or dropped, while
 * other callers are still served. One suite and one company are shared by the tests, so a setting
 * or a waiting line that one test changes must be restored or emptied before the next. Requests go
 * straight into the app where that is enough, and inLineOf is also called directly to fill a line
 * without sending anything. Where the connection itself matters, the same app is put behind a real
 * port.
 */
import { serve } from '@hono/node-server'
import { sql } from 'drizzle-orm'
import { once } from 'node:events'
import type { Server } from 'node:http'
import { connect, type AddressInfo } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, inject, onTestFinished, test } from 'vitest'
import { WebSocket } from 'ws'
import { realtimePath } from '@contract/realtime'
import { rewritten, upload } from '../testing/spreadsheets'
import { serverSettings } from '../settings'
import { company, suite } from '../testing/suite'
import { inLineOf, rememberCaller } from './acquaintances'
import { followRequests } from './goodbye'
import { asList, asWords } from './query'
import { serveRealtime } from './realtime'

const { app, database } = await suite()
const { tenant, owner, visitor } = await company()
const resources = 'modules/common/resources'
const form = 'application/x-www-form-urlencoded'

// The bodies are costly in different ways: some by size, others by nesting or by what they would
// expand to. Each `a0[9999][9999]=1` is short, but filling its gaps would take lists of 10,000
// entries, 9000 times over.
test.each([
  ['a name of brackets', form, `${'['.repeat(200_000)}=1`],
  ['a deep name', form, `a${'[99]'.repeat(100)}=1`],
  ['lists that are all gaps', form, Array.from({ length: 9000 }, (_, at) => `a${at}[9999][9999]=1`).join('&')],
  ['countless fields', form, 'a[]=1&'.repeat(100_000)],
  ['countless parts', 'multipart/form-data; boundary=b', '--b\r\n'.repeat(100_000)],
  ['megabytes of JSON', 'application/json', `[${'[],'.repeat(1_000_000)}1]`],
  [
    'JSON of countless fields',
    'application/json',
    `{${Array.from({ length: 20_001 }, (_, at) => `"${at}":0`).join()}}`,
  ],
  ['deep JSON', 'application/json', '['.repeat(100_000) + ']'.repeat(100_000)],
])('a visitor is refused %s', async (_, type, body) => {
  const headers = { 'tenant-key': tenant.public_key, 'content-type': type }
  expect((await app.request('/tenancy/client-logs', { method: 'POST', headers, body })).status).toBe(413)
})

test.each(['modules/common/fm/entries', 'modules/common/printable-templates'])(
  'the large body of a stranger is not read: %s',
  async path => {
    let read = false
    // With a highWaterMark of 0, pull runs only once somebody reads. The default would pull in
    // advance and set `read` even if the app never touched the body.
    const body = new ReadableStream({ pull: source => ((read = true), source.close()) }, { highWaterMark: 0 })
    const headers = { 'tenant-key': tenant.public_key, 'transfer-encoding': 'chunked' }
    // Node accepts a stream as the body of a request only together with `duplex: 'half'`.
    const request = { method: 'POST', headers, body, duplex: 'half' }
    expect([(await app.request(`/tenancy/${path}`, request)).status, read]).toEqual([401, false])
  },
)

test.each([
  ['a program writes it piece by piece', 100_000, 400],
  ['it comes letter by letter without an end', 300_000, 413],
])('a file is only refused for its pieces if %s', async (_, pieces, status) => {
  let left = pieces
  // Each pull hands over a single byte, so even the refused body has only 300,000 bytes, and it is
  // the number of pieces that decides. The shorter one gets 400 because it never contains the
  // boundary.
  const body = new ReadableStream({ pull: source => (left-- ? source.enqueue(Buffer.from('a')) : source.close()) })
  const headers = { 'tenant-key': tenant.public_key, 'content-type': 'multipart/form-data; boundary=b' }
  const request = { method: 'POST', headers, body, duplex: 'half' }
  expect((await app.request('/tenancy/modules/common/fm/entries/public', request)).status).toBe(status)
})

test('a flood of strangers keeps no member waiting at the database', async () => {
  serverSettings.TRUST_PROXY = '1'
  onTestFinished(() => void (serverSettings.TRUST_PROXY = ''))
  await owner.get('auth/user')
  const address = '203.0.113.7'
  let served = 0
  // Hides the imported `serve` within this test. Each turn takes 20 ms and is counted when it
  // ends, so `served` tells how far the flood has come.
  const serve = () => pause(20).then(() => served++)
  // The flood has to be in line before the requests below are sent, as the counts compare who came
  // first.
  const flood = Array.from({ length: 200 }, () => inLineOf({ address })(serve))
  const from = { 'x-forwarded-for': address }
  const strangers = ['auth/user', 'central/files/1/x/y'].map(path => visitor.get(path, from).then(() => served))
  expect((await owner.get('auth/user')).status).toBe(200)
  expect(served).toBeLessThan(100)
  // The strangers share the address of the flood and joined behind it, so nearly all of its 200
  // turns must be over before they are answered.
  for (const late of await Promise.all(strangers)) expect(late).toBeGreaterThan(190)
  await Promise.all(flood)
})

const office = { address: '203.0.113.9' }
const [phone, browser] = ['phone', 'browser'].map(token => ({ ...office, token }))

// In the first case two logins of one user share a line, apart from that of their address. In the
// second an unknown token counts as its address, and a token spelled like that address must not
// end up in the address's line.
test.each([
  ['the logins of a user', phone, browser, office],
  ['those at an address', office, { ...office, token: 'wrong' }, { address: '198.51.100.9', token: office.address }],
])('%s wait in one line, which only holds so much, and nobody else there', async (_, flooding, same, other) => {
  for (const caller of [phone, browser]) rememberCaller({ ...caller, user: { id: 1e9 } })
  let end = () => {}
  const slow = new Promise<void>(resolve => (end = resolve))
  // Also lets the line empty when an expectation fails. Otherwise its unfinished turns would still
  // be there for the next test.
  onTestFinished(() => end())
  // More callers than a line holds. Those turned away yield their status instead of throwing, so
  // that 429 can be looked for among the results.
  const flood = Array.from({ length: 3010 }, () => inLineOf(flooding)(() => slow).catch(({ status }) => status))
  // Joins while the other line is full, and must not be refused. Its result is awaited only after
  // `end`, since its turn lasts until then.
  const served = inLineOf(other)(() => slow)
  await expect(inLineOf(same)(() => slow)).rejects.toThrow('too_many_at_once')
  end()
  await served
  expect(await Promise.all(flood)).toContain(429)
})

test('whoever has an ended login waits at his address, and not with its user', async () => {
  serverSettings.TRUST_PROXY = '1'
  onTestFinished(() => void (serverSettings.TRUST_PROXY = ''))
  for (const caller of [phone, browser]) rememberCaller({ ...caller, user: { id: 1e9 } })
  // The token was only remembered and belongs to no real login, so this request makes the server
  // find out that it is not valid.
  await visitor.get('auth/user', { authorization: `Bearer ${phone.token}`, 'x-forwarded-for': office.address })
  let end = () => {}
  const slow = new Promise<void>(resolve => (end = resolve))
  const flood = Array.from({ length: 3010 }, () => inLineOf(browser)(() => slow).catch(() => {}))
  // The flood has filled the line of the user. If the phone still counted as one of his logins, it
  // would be refused here with too_many_at_once.
  const served = inLineOf(phone)(async () => 'served')
  end()
  expect(await served).toBe('served')
  await Promise.all(flood)
})

// The timeout is part of the check: a pattern that ran over these texts for too long would fail
// the test.
test('texts have a length, which is looked at before any pattern', { timeout: 5000 }, async () => {
  const { body } = await owner.post(`${resources}/branches`, { name: 'x'.repeat(70_000) })
  expect(body.errors.name[0]).toMatch(/too long/)
  const email = `a@${'.'.repeat(200_000)}@`
  expect((await owner.post(`${resources}/users`, { first_name: 'A', last_name: 'B', email })).status).toBe(422)
  expect(asWords('word '.repeat(3000))).toHaveLength(8)
})

const entries = Array.from({ length: 1001 }, (_, at) => at)

// The lists in the second case have exactly 1000 entries each, so none is too long by itself. It
// is their sum, 21 × 1000 = 21,000, that is refused.
test.each([
  ['a list', { tags: entries }],
  ['lists within each other', { groups: Array.from({ length: 21 }, () => ({ tags: entries.slice(1) })) }],
])('%s of more than a thousand entries is refused, whatever reads it', async (_, body) => {
  const area = { name: 'Maadi', country_code: 'EG' }
  expect((await owner.post(`${resources}/areas`, { ...area, ...body })).body.errors).toHaveProperty('tags')
})

// JSON, words between commas, an object with numbers as keys, and a list inside a list of one
// entry: their length shows only after they are converted.
test.each([JSON.stringify(entries), entries.join(), { ...entries }, JSON.stringify([entries])])(
  'what only becomes a list is counted then',
  given => expect(() => asList(given)).toThrow(),
)

test('a document takes more lines than other lists have entries', async () => {
  const lines = (length: number) => Array.from({ length }, () => ({ name: 'Paper', quantity: 1 }))
  const bill = { member_id: owner.id, client: 'Alfa', issued_on: '2026-03-05' }
  const send = (items: number) => owner.post('modules/invoices/bills', { ...bill, items: lines(items) })
  expect((await send(1500)).body.data.items).toHaveLength(1500)
  expect((await send(5001)).status).toBe(422)
})

const importAreas = async (form: FormData) => (await owner.post(`${resources}/areas/import`, form)).body.errors.file[0]

// The files are functions, so that each is built only when its test runs. The 101 MB are zeros,
// which pack into very little, so only the unpacked size can give them away. The last case comes
// to 600 × 100,000 = 60 million characters.
test.each([
  ['has too many rows', () => upload(Array.from({ length: 20_002 }, () => [1]))],
  [
    'unpacks to more than 100 MB',
    async () => rewritten(await upload([['x']]), xml => xml, { 'more.xml': new Uint8Array(101 * 2 ** 20) }),
  ],
  ['shows one long text in many cells', () => upload(Array.from({ length: 600 }, () => ['x'.repeat(100_000)]))],
])('a spreadsheet that %s is refused', async (_, file) => {
  expect(await importAreas(await file())).toMatch(/too large/)
})

test('a long text keeps the reader of spreadsheets no longer than others', { timeout: 15_000 }, async () => {
  // `$&` puts the matched closing tag back behind the four million spaces, so the sheet stays
  // well-formed. The complaint about column names then proves that it was read to the end and not
  // refused for its size.
  const long = rewritten(await upload([['x']]), xml => xml.replace('</sheetData>', `${' '.repeat(4_000_000)}$&`))
  expect(await importAreas(await long)).toMatch(/must hold these column names/)
})

/** The suite at an address of its own, for what does not come as a sound request. */
const served = async () => {
  // Port 0 lets the system choose a free one, which is known only once the server is listening.
  const server = serve({ fetch: app.fetch, port: 0 }) as Server
  // Closing alone would wait for open connections, and some tests leave theirs hanging.
  onTestFinished(() => void server.close().closeAllConnections())
  followRequests(server)
  await once(server, 'listening')
  serveRealtime(server, database)
  return (server.address() as AddressInfo).port
}

test.each([
  // The refusal contains the channel's name.
  ['never reads', 'x'.repeat(60_000), 12],
  ['never stops talking', 'x', 0],
])('a websocket that %s is dropped', async (_, channel, wait) => {
  const socket = new WebSocket(`ws://localhost:${await served()}${realtimePath}/app/any`)
  await once(socket, 'open')
  // From here on the client takes nothing in. With the long name, each refusal adds some 60,000
  // characters that the server cannot get rid of.
  socket.pause()
  const message = JSON.stringify({ event: 'pusher:subscribe', data: { channel } })
  let failure: unknown
  for (let sent = 0; sent < 2000 && !failure; sent++) {
    // The callback gets an error once the connection is gone, and nothing before. That ends the
    // loop, which otherwise gives up after 2000 messages and fails the expectation.
    failure = await new Promise(done => socket.send(message, done))
    await pause(wait)
  }
  expect(failure).toBeTruthy()
  socket.terminate()
})

/** What comes over one connection until it is closed, or has brought as many answers as there should be. */
const answersTo = async (request: string, most: number) => {
  const socket = connect(await served(), 'localhost')
  socket.write(request)
  let answers: string[] = []
  let received = ''
  for await (const part of socket) {
    // Searches all that has come so far, because a status line may be split between two parts.
    answers = (received += part).match(/HTTP\/1.1 \d+/g) ?? []
    if (answers.length === most) break
  }
  return answers
}

test('a question for another protocol gets the usual answer, and a connection asks only so much at once', async () => {
  // HTTP/1.1 keeps a connection open by default, so repeating this text sends many requests over
  // one connection without waiting for answers.
  const request = (header = '') => `GET /tenancy/central/tenants/none HTTP/1.1\r\nhost: a\r\n${header}\r\n`
  expect(await answersTo(request('connection: upgrade\r\nupgrade: h2c\r\n'), 1)).toEqual(['HTTP/1.1 404'])
  expect(await answersTo(request().repeat(5), 5)).toHaveLength(5)
  // A thousand at once get no answer at all, not even to the first ones: the connection is just
  // closed.
  expect(await answersTo(request().repeat(1000), 1000)).toEqual([])
})

// Each query ends the very connection it runs on and so has to fail. The request afterwards
// succeeds only if the dead connections are not used again.
test.runIf(inject('databaseUrl'))('connections that PostgreSQL cuts fail their own requests only', async () => {
  for (let cut = 0; cut < 12; cut++)
    await expect(
      database.system(db => db.execute(sql`select pg_terminate_backend(pg_backend_pid())`)),
    ).rejects.toThrow()
  expect((await owner.get(`${resources}/branches`)).status).toBe(200)
})
