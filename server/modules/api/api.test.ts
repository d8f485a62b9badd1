import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { serverSettings } from '../../settings'
import { company } from '../../testing/suite'
import { apiClients, apiProviderCalls, apiProviderEvents, apiProviders } from './tables'

const clients = 'modules/settings/api/clients'
const providers = 'modules/settings/api/providers'
const areas = 'modules/common/resources/areas'
const filters = 'modules/common/resources/filters'
const audits = 'modules/common/core/audits'
const cairo = { name: 'Cairo', country_code: 'EG' }

/**
 * Makes a company with one client that holds the given keys. `program` has the headers for its
 * first private key, and `as` builds them for any other, which a test needs once the key has been
 * replaced.
 */
const withClient = async (permissions: string[]) => {
  const at = await company()
  const { id, private_key } = (await at.owner.post(clients)).body.data
  // The request also carries a private key of its own choice. The tests go on with the generated
  // one, which would no longer work if this one were taken over.
  const changed = await at.owner.put(`${clients}/${id}/permissions`, { id, private_key: 'mine', permissions })
  const as = (key: string) => ({
    authorization: `Basic ${btoa(`${id}@${at.tenant.subdomain}.quorvantis.com:${key}`)}`,
  })
  return { ...at, id, private_key, changed, as, program: as(private_key) }
}

test('a program does what its keys allow and nothing else, and the audit names it', async () => {
  const { visitor, owner, program, id, changed } = await withClient(['access_common', 'common_create_filters'])
  expect(changed.body.data.permissions).toEqual(['access_common', 'common_create_filters'])

  const made = await visitor.post(filters, { name: 'Retail' }, program)
  expect(made.status).toBe(200)
  // The newest entry comes first in the audits. It names the client and no user, as no person made
  // this change.
  const [entry] = (await owner.get(audits)).body.data
  expect(entry).toMatchObject({ event: 'created', auditable_type: 'filters', api_client_id: id, user: null })

  // The client may create filters, yet not delete one. The others are areas for which it has no
  // key, and routes for clients, settings and a person's own account.
  const refused = await Promise.all([
    visitor.delete(`${filters}/${made.body.data.id}`, program),
    visitor.get('modules/crm/member-location-records', program),
    visitor.get('modules/settings', program),
    visitor.get(clients, program),
    visitor.get('modules/team/notes', program),
    visitor.post('modules/team/members/whatsapp-channel/message', {}, program),
    visitor.get('modules/common/resources/notifications', program),
    visitor.get('auth/user', program),
    visitor.post('account/password', {}, program),
  ])
  expect(refused.map(({ status }) => status)).toEqual(refused.map(() => 403))
})

test('an account cannot be taken over by a program that may edit members', async () => {
  const { visitor, owner, program } = await withClient(['access_common', 'team_update_other_members'])
  const answer = await visitor.put(`modules/common/resources/users/${owner.user_id}`, { email: 'x@x.example' }, program)
  expect(answer.status).toBe(403)
})

test('a program without the app gets in nowhere, and a new key ends the old one', async () => {
  const { visitor, owner, program, as, id, private_key, database, tenant } = await withClient(['common_create_filters'])
  expect((await visitor.get(areas, program)).status).toBe(403)

  // Permissions may also come as objects with a `permission_key`, not just as plain strings.
  await owner.put(`${clients}/${id}/permissions`, { permissions: [{ permission_key: 'access_common' }] })
  expect((await visitor.get(areas, program)).status).toBe(200)
  const { body } = await owner.post(`${clients}/${id}/regenerate`)
  expect(body.data.private_key).toMatch(/^[0-9a-f]{40}$/)
  // A replaced key is unknown and gets 401, whereas a known client without the right got 403
  // above.
  expect((await visitor.get(areas, program)).status).toBe(401)
  expect((await visitor.get(areas, as(body.data.private_key))).status).toBe(200)

  const [stored] = await database.tenant(tenant.id, db => db.select().from(apiClients))
  const told = JSON.stringify([stored, (await owner.get(audits)).body])
  // The mask has to appear as well. Otherwise the next check would also pass if nothing about the
  // key had been recorded.
  expect(told).toContain('••••••')
  for (const key of [private_key, body.data.private_key]) expect(told).not.toContain(key)
})

test('there are ten clients at most, for holders of "superAdmin", who give no right that they lack', async () => {
  const { owner, member } = await company()
  // Eleven requests at once, not in turn, so the limit must hold even when they are counted at the
  // same time. Just one of them may be refused.
  const made = await Promise.all(Array.from({ length: 11 }, () => owner.post(clients)))
  expect(made.map(({ status }) => status).filter(status => status === 409)).toHaveLength(1)

  const admin = await member({ apps: ['common'], keys: ['admin'] })
  const superAdmin = await member({ apps: ['common'], keys: ['superAdmin', 'common_create_filters'] })
  expect((await admin.get(clients)).status).toBe(403)
  const [{ id }] = (await superAdmin.get(clients)).body.data
  const give = (...permissions: string[]) => superAdmin.put(`${clients}/${id}/permissions`, { permissions })
  expect((await give('access_common', 'common_create_filters')).status).toBe(200)
  // A key that exists but that the giver lacks is forbidden, and one that does not exist is
  // invalid input.
  expect((await give('access_common', 'team_update_other_members')).status).toBe(403)
  expect((await give('access_everything')).status).toBe(422)

  // Nor can they reach one through the key of a program that has it.
  const keyOf = async () => (await superAdmin.get(`${clients}/${id}`)).body.data.private_key
  expect(await keyOf()).toMatch(/^[0-9a-f]{40}$/)
  // The client now has a right that the `superAdmin` lacks. From here on they can neither read its
  // key nor make a new one, since either would let them act with that right.
  await owner.put(`${clients}/${id}/permissions`, { permissions: ['access_common', 'team_update_other_members'] })
  expect([await keyOf(), (await superAdmin.post(`${clients}/${id}/regenerate`)).status]).toEqual(['', 403])
})

const servers: Server[] = []
afterEach(() => {
  serverSettings.PRIVATE_HOSTS = ''
  // `splice(0)` empties the list while it hands over its servers, so the next test starts with
  // none.
  for (const server of servers.splice(0)) {
    server.close()
    // `close` only stops new connections. Requests that are still unanswered, as on the silent
    // server, have to be cut off.
    server.closeAllConnections()
  }
})

interface Received {
  line: string
  key?: unknown
  body: string
}

/** An outside service that gives these answers one after the other. */
const service = async (...statuses: (number | (() => Promise<number>))[]) => {
  // Requests are noted before they are answered, so a test can see one whose answer is still held
  // back. A status given as a function is awaited, and when the list is used up the answer is 200.
  const received: Received[] = []
  const server = createServer(async (request, response) => {
    let body = ''
    for await (const part of request) body += part
    received.push({ line: `${request.method} ${request.url}`, key: request.headers['api-key'], body })
    const status = statuses.shift() ?? 200
    // The location matters for a redirect such as 302. The text of the answer contains a NUL
    // character, which a PostgreSQL text column cannot hold.
    response
      .writeHead(typeof status === 'number' ? status : await status(), { location: 'http://127.0.0.1:1/' })
      .end('n\0o')
  })
  servers.push(server)
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await new Promise<void>(ready => server.listen(0, '127.0.0.1', ready))
  return { base_url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/api/`, received }
}

const withProvider = async (base_url: string) => {
  const at = await company()
  const { body } = await at.owner.post(providers, {
    name: 'Books',
    base_url,
    headers: [{ key: 'API-KEY', value: 'very secret' }],
    params: [{ key: 'v', value: '2' }],
  })
  const { id } = body.data
  // The given event comes last and so overrides the defaults. Without an `event` it reacts to new
  // records.
  const listen = (event: object) =>
    at.owner.post(`${providers}/${id}/events`, { name: 'x', model_name: 'areas', primary_key: 'id', ...event })
  const requests = async () => (await at.owner.get(`${providers}/${id}/requests`)).body.data
  return { ...at, id, listen, requests }
}

test('a provider is told of just the changes and fields that were chosen', async () => {
  serverSettings.PRIVATE_HOSTS = '127.0.0.1'
  const { base_url, received } = await service()
  const { owner, id, listen, requests, database, tenant } = await withProvider(base_url)
  // In `model`, the key is the field of the record and the value its name in the call, so
  // `country_code` with "EG" goes out as `country`. Pairs in `manual` are added unchanged.
  const fields = {
    model: [{ key: 'country_code', value: 'country' }],
    manual: [{ key: 'token', value: 'also secret' }],
  }
  const event = await listen({ event: 'create', request_uri: '/areas', request_method: 'POST', fields })
  expect(event.body.data.fields).toEqual(fields)
  await listen({ event: 'update', request_uri: 'areas/{id}', request_method: 'PUT', active: false })
  await listen({ event: 'delete', request_uri: 'areas/{id}', request_method: 'DELETE' })

  const area = (await owner.post(areas, cairo)).body.data
  await vi.waitFor(() => expect(received).toHaveLength(1))
  await owner.put(`${areas}/${area.id}`, { name: 'Giza' })
  await owner.delete(`${areas}/${area.id}`)
  await vi.waitFor(() => expect(received).toHaveLength(2))
  // Three changes give two calls, because the event for updates is inactive. One slash joins the
  // addresses whether or not the path begins with one, and a deletion without chosen fields has no
  // body.
  expect(received).toEqual([
    { line: 'POST /api/areas?v=2', key: 'very secret', body: '{"country":"EG","token":"also secret"}' },
    { line: `DELETE /api/areas/${area.id}?v=2`, key: 'very secret', body: '' },
  ])
  // The service has a request before its sender notes that it was sent, so this waits for the
  // notes too.
  await vi.waitFor(async () => expect((await requests()).every((call: any) => call.sent_at)).toBe(true))

  // Changing the secrets puts them through the audits of updates as well. Each of the three values
  // contains the word "secret", so one check finds any of them.
  await owner.put(`${providers}/${id}`, { headers: [{ key: 'API-KEY', value: 'another secret' }] })
  await owner.put(`${providers}/${id}/events/${event.body.data.id}`, { fields: { ...fields, model: [] } })
  const stored = await database.tenant(tenant.id, async db => [
    await db.select().from(apiProviders),
    await db.select().from(apiProviderEvents),
    await db.select().from(apiProviderCalls),
  ])
  const told = JSON.stringify([stored, await requests(), (await owner.get(audits)).body])
  expect(told).not.toContain('secret')
})

test('a service that never answers delays only what goes to it', async () => {
  serverSettings.PRIVATE_HOSTS = '127.0.0.1'
  const [silent, { base_url, received }] = [createServer(() => {}), await service()]
  servers.push(silent)
  await new Promise<void>(ready => silent.listen(0, '127.0.0.1', ready))
  const { owner, listen } = await withProvider(base_url)
  // Complete addresses are used as they are, so these four go to the silent server. Its port
  // differs, which makes it another host for the queue than the service of the fifth event.
  for (let times = 0; times < 4; times++)
    await listen({ request_uri: `http://127.0.0.1:${(silent.address() as AddressInfo).port}/` })
  await listen({ request_uri: 'areas' })
  await owner.post(areas, cairo)
  await vi.waitFor(() => expect(received).toHaveLength(1), 5000)
})

test('a program hears of a record in order, also while it still answers, and not of what has not changed', async () => {
  serverSettings.PRIVATE_HOSTS = '127.0.0.1'
  // The promise sets this at once, so the test can decide when the first request gets its answer.
  let release = (_status: number) => {}
  const answered = new Promise<number>(resolve => (release = resolve))
  const { base_url, received } = await service(() => answered)
  const { owner, listen, requests } = await withProvider(base_url)
  const fields = { model: [{ key: 'name', value: 'name' }], manual: [] }
  await listen({ event: 'create', request_uri: 'areas', fields })
  await listen({ event: 'update', request_uri: 'areas/{id}', request_method: 'PUT', fields })
  const [one, other] = [await owner.create(areas, cairo), await owner.create(areas, { ...cairo, name: 'Giza' })]
  // The second "Kairo" changes nothing and makes no call. "Al-Qahira" replaces the first "Kairo",
  // which still waits behind the unanswered creation of the same record.
  for (const name of ['Kairo', 'Kairo', 'Al-Qahira']) await owner.put(`${areas}/${one.id}`, { name })
  await vi.waitFor(() => expect(received).toHaveLength(2))
  // The other record has a sequence of its own and does not wait for the first.
  expect((await requests()).filter((call: any) => call.sent_at)).toMatchObject([{ record_id: other.id }])
  release(200)
  // Of what was waiting only the last is still true.
  await vi.waitFor(async () => expect((await requests()).every((call: any) => call.sent_at)).toBe(true))
  const heard = () => received.slice(2).map(({ body }) => JSON.parse(body).name.en)
  expect(heard()).toEqual(['Al-Qahira'])

  // Two values that programs write back in turns would otherwise follow each other without end.
  for (const name of ['A', 'B', 'C', 'D']) {
    await owner.put(`${areas}/${one.id}`, { name })
    // Each name must arrive before the next change, which would otherwise replace it while it
    // waits.
    await vi.waitFor(() => expect(heard()).toContain(name))
  }
  // Five updates have been told by now, so "E" has to wait 1000 * 2 ** 0 ms, one second. Each
  // later change replaces the waiting one but keeps its time, so a single call tells the last
  // value, "F".
  for (const name of ['E', 'F', 'E', 'F']) await owner.put(`${areas}/${one.id}`, { name })
  await vi.waitFor(() => expect(heard()).toEqual(['Al-Qahira', 'A', 'B', 'C', 'D', 'F']), 5000)
})

test('the owner learns of failures: of a private address, a redirect and a refusal', async () => {
  const { base_url, received } = await service(302, 422)
  const { owner, listen, requests } = await withProvider(base_url)
  await listen({ request_uri: 'areas' })
  const failure = (reason: string) =>
    vi.waitFor(async () => expect((await requests())[0]).toMatchObject({ error: expect.stringContaining(reason) }))

  await owner.post(areas, cairo)
  await failure('private network')
  // Nothing has reached the service, so its first answer, 302, is still there for the next
  // request.
  expect(received).toEqual([])
  serverSettings.PRIVATE_HOSTS = '127.0.0.1'
  await owner.post(areas, cairo)
  await failure('answers 302')
  await owner.post(areas, cairo)
  await failure('answers 422')

  const notices = async () => (await owner.get('modules/common/resources/notifications')).body.data
  // Three failures in a row give one notice, because the owner is told again only after a success.
  // `last_error` does follow the newest failure.
  await vi.waitFor(async () => expect(await notices()).toHaveLength(1))
  expect((await notices())[0].body).toContain('Books: 127.0.0.1')
  expect((await owner.get(providers)).body.data[0].last_error).toContain('422')
})
