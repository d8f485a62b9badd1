/*
 * Tests notifications from the login that registers a device up to the request sent to the push
 * service. The first two tests replace push.send and watch which device gets which text; the last
 * one runs the real driver against a replaced fetch.
 */
import { createVerify, generateKeyPairSync } from 'node:crypto'
import { afterEach, expect, test, vi } from 'vitest'
import type { Context } from '../../core/context'
import { firebaseDriver, push } from '../../core/push'
import { inRequest } from '../../testing/request'
import { company } from '../../testing/suite'
import { notify } from '../common/notify'
import { startSession } from './sessions'

// Both replacements are global and would otherwise reach into the next test.
afterEach(() => {
  delete push.send
  vi.unstubAllGlobals()
})

test('notifications go to the devices on which their user logged in last, and only once stored', async () => {
  const { tenant, database, member } = await company()
  const [mona, omar] = [await member(), await member()]
  const sent: string[] = []
  push.send = async (device, { body }) => {
    sent.push(`${device}: ${body}`)
    // False reports that the service no longer knows the device.
    return device !== 'gone'
  }
  // Runs the work in a transaction and collects what it wants done after the commit. Nothing may
  // be sent until these functions are called. The splice empties the list, so the next call can
  // make the same check again.
  const inTenant = (work: (context: Context) => Promise<unknown>) => async () => {
    const later: (() => unknown)[] = []
    const afterCommit = (next: () => unknown) => void later.push(next)
    await database.tenant(tenant.id, db =>
      work({ db, database, tenant, afterCommit, locale: 'en' } as unknown as Context),
    )
    expect(sent).toEqual([])
    later.forEach(next => next())
    return vi.waitFor(() => (expect(sent).not.toEqual([]), sent.splice(0).sort()))
  }
  const logIn = (user: typeof mona, device_token: string) =>
    database.tenant(tenant.id, db => startSession({ db, body: { device_token } } as unknown as Context, user.user_id))
  const tell = inTenant(context => notify(context, [mona.user_id, omar.user_id], { body: 'A new call' }))

  await logIn(mona, 'shared phone')
  await logIn(mona, 'gone')
  // The phone now belongs to Omar alone. Mona keeps the other device, so each device gets the text
  // once and not twice.
  await logIn(omar, 'shared phone')
  expect(await tell()).toEqual(['gone: A new call', 'shared phone: A new call'])
  // The refused device is forgotten only some time after the sending, so the test tells them again
  // until it is missing.
  await vi.waitFor(async () => expect(await tell()).toEqual(['shared phone: A new call']))
})

test('each receiver is told in the language in which he works, and a newcomer in that of whoever tells him', async () => {
  const here = await company()
  const people = { mona: await here.member(), omar: await here.member(), newcomer: await here.member() }
  for (const [name, { user_id }] of Object.entries(people))
    await inRequest(here, context => startSession({ ...context, body: { device_token: name } }, user_id))
  const bell = 'modules/common/resources/notifications'
  const read = async (who: keyof typeof people, locale: string) =>
    (await people[who].get(bell, { 'client-locale': locale })).body.data.map(({ body }: { body: string }) => body)
  // The last language counts, so Mona ends with Arabic. The newcomer reads nothing and has no
  // language of his own.
  for (const locale of ['en', 'ar']) await read('mona', locale)
  await read('omar', 'en')

  const sent: Record<string, string> = {}
  push.send = async (device, { body }) => Boolean((sent[device] = body))
  const ids = Object.values(people).map(({ user_id }) => user_id)
  const tell = (body: Parameters<typeof notify>[2]['body']) =>
    inRequest(here, context => notify({ ...context, locale: 'ar' }, ids, { body }))
  // A pair holds the English and the Arabic text. The teller works in Arabic, which therefore
  // decides for the newcomer.
  await tell(['Parts are requested', 'تم طلب قطع غيار'])
  await vi.waitFor(() =>
    expect(sent).toEqual({ mona: 'تم طلب قطع غيار', omar: 'Parts are requested', newcomer: 'تم طلب قطع غيار' }),
  )
  // A plain string has no translation and reads the same in both languages, while the stored pair
  // follows the language of each request.
  await tell('Omar: Thanks')
  expect(await read('mona', 'ar')).toEqual(['Omar: Thanks', 'تم طلب قطع غيار'])
  expect(await read('mona', 'en')).toEqual(['Omar: Thanks', 'Parts are requested'])
})

test('the push service gets a signed request for access once, and then the messages', async () => {
  // A key pair made for this test lets it check the signature with the public half.
  const { publicKey, privateKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
  const calls: [string, RequestInit][] = []
  // Answers as both services: access for an hour at the token address, and 404 for a message to
  // the device "gone".
  vi.stubGlobal('fetch', async (url: string, request: RequestInit) => {
    calls.push([url, request])
    if (url.endsWith('/token')) return Response.json({ access_token: 'access', expires_in: 3600 })
    return Response.json({}, { status: String(request.body).includes('"gone"') ? 404 : 200 })
  })
  const send = firebaseDriver({
    project_id: 'suite',
    client_email: 'push@suite.example',
    private_key: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    token_uri: 'https://accounts.example/token',
  })
  const message = { title: 'Demo', body: 'A new call', data: {} }
  expect([await send('phone', message), await send('gone', message)]).toEqual([true, false])

  // One request for access serves both messages, because the token is kept while it is valid.
  expect(calls.map(([url]) => new URL(url).pathname.split('/').at(-1))).toEqual([
    'token',
    'messages:send',
    'messages:send',
  ])
  // The assertion is a JWT, whose signature covers the first two parts together with the dot
  // between them.
  const [head, claims, signature] = (calls[0][1].body as URLSearchParams).get('assertion')!.split('.')
  expect(createVerify('RSA-SHA256').update(`${head}.${claims}`).verify(publicKey, signature, 'base64url')).toBe(true)
  expect(calls[1][1].headers).toMatchObject({ authorization: 'Bearer access' })
  expect(JSON.parse(String(calls[1][1].body)).message).toMatchObject({
    token: 'phone',
    notification: { title: 'Demo' },
  })
})
