import { eq, getTableColumns, isNull } from 'drizzle-orm'
import { expect, inject, onTestFinished, test, vi } from 'vitest'
import { createApp } from './core/app'
import { inBackground } from './core/context'
import { issueCode } from './modules/auth/codes'
import { bodySizes } from './core/body'
import { asOwner } from './core/callers'
import { tables } from './core/columns'
import type { Context } from './core/context'
import type { Endpoint } from './core/endpoint'
import { Refusal } from './core/refusal'
import { endpoints } from './modules'
import { startSession } from './modules/auth/sessions'
import { scheduledMeetings } from './modules/meetings/tables'
import { jobs } from './modules/recruitment/tables'
import { forms } from './modules/smart-forms/tables'
import { serverSettings } from './settings'
import { sampleCompany } from './testing/sample'

/** Each value is sent in all fields that an endpoint reads, at the same time. */
const values: unknown[] = [
  { toString: 1, valueOf: 1, a: null },
  '{"a":null,"id":{"toString":1}}',
  ['+275760-09-13', [null], { id: [] }, '\ud800'],
  '+275760-09-13T00:00:00.000Z',
  'constructor',
  -1e300,
  "\0'\\%\ud800",
]
const inPaths = ['constructor', '99999999999999999999']

const { database, tenant } = await sampleCompany()
const logIn = () => asOwner({ database, tenant }, context => startSession(context, context.user!.id))

const columnNames = new Set([...tables.keys()].flatMap(table => Object.keys(getTableColumns(table))))
const read = { query: new Set<string>(), body: new Set<string>() }

/** Notes which fields the endpoint reads. If it takes the body as a whole, it may read any column from it. */
const watched = (fields: object, names: Set<string>, whole: Iterable<string> = []) => {
  const note = (name: string | symbol) => typeof name === 'string' && names.add(name)
  return new Proxy(fields, {
    get: (target, name) => (note(name), Reflect.get(target, name)),
    has: (target, name) => (note(name), Reflect.has(target, name)),
    ownKeys: target => ([...whole].forEach(note), Reflect.ownKeys(target)),
  })
}

/** Rolls back what the endpoint has done, so that the next one finds the sample company unchanged. */
const onTrial = (endpoint: Endpoint): Endpoint => ({
  ...endpoint,
  answer: async (context: Context) => {
    context.query = watched(context.query, read.query)
    context.body = watched(context.body, read.body, columnNames)
    const result = await endpoint.answer(context)
    JSON.stringify(typeof result === 'function' ? await result() : result)
    throw new Refusal(409, 'invalid')
  },
})
const app = createApp(database, endpoints.map(onTrial))

const asFields = (name: string, value: unknown): [string, string][] =>
  value && typeof value === 'object'
    ? Object.entries(value).flatMap(([key, inner]) => asFields(`${name}[${key}]`, inner))
    : [[name, String(value)]]

/** These fields make a list answer a spreadsheet, and then it reads other fields than for a page. */
const exporting = ['exportable', 'should_export']

const attack = async (endpoint: Endpoint, token: string) => {
  const failures = new Set<string>()
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const send = async (inPath: string, value?: unknown) => {
    const given = (names: Set<string>) => (value === undefined ? [] : [...names])
    const query = given(read.query).flatMap(name => (exporting.includes(name) ? [] : asFields(name, value)))
    const path = `${endpoint.central ? 'central/' : ''}${endpoint.path.replace(/\{\w+\}/g, inPath)}`
    const body = Object.fromEntries(given(read.body).map(name => [name, value]))
    const { status } = await app.request(`/tenancy/${path}?${new URLSearchParams(query)}`, {
      method: endpoint.method,
      headers: { 'tenant-key': tenant.public_key, authorization: `Bearer ${token}` },
      body: endpoint.method === 'GET' ? undefined : JSON.stringify(body),
    })
    // 502 and 503 are refusals too: an outside service is not set up.
    if (status !== 500) return status
    const error = logged.mock.lastCall?.[1]
    const where = /server\/[\w/.-]+:\d+/.exec(error?.stack)?.[0]
    failures.add(`${endpoint.method} ${path} ${JSON.stringify(value) ?? ''}: ${error?.cause ?? error} (${where})`)
  }

  read.query.clear()
  read.body.clear()
  if ((await send('1')) === 401 && endpoint.for !== 'anyone') failures.add(`${endpoint.path} was not reached`)
  if (read.query.size || read.body.size) for (const value of values) await send('1', value)
  if (endpoint.path.includes('{')) for (const inPath of inPaths) await send(inPath)
  logged.mockRestore()
  return [...failures]
}

const areaOf = ({ path }: Endpoint) => /^modules\/[^/]+/.exec(path)?.[0] ?? 'the other endpoints'

test.each([...new Set(endpoints.map(areaOf))])('no value makes %s fail', async area => {
  const failures: string[] = []
  let token = await logIn()
  for (const endpoint of endpoints.filter(endpoint => areaOf(endpoint) === area)) {
    failures.push(...(await attack(endpoint, token)))
    // What such an endpoint does is not rolled back, and it may have ended the session.
    if (endpoint.ownTransactions) token = await logIn()
  }
  expect(failures.join('\n')).toBe('')
})

/** Some work takes longer for each letter of a text the longer that is, and everybody waits for it. */
const tiring = ['\u0300\u0316', '1', 'a', '[', '{"a":', '+', '\\', '"', ' ', '<a ', 'a@a.', ',', '%41', '\n-', '\0']
const openToAnyone = endpoints.filter(({ central, for: audience }) => central || audience === 'anyone')

/** What a visitor finds on the sample company's pages. */
const found = await inBackground({ database, tenant }, async ({ db }) => {
  const [form] = await db.select().from(forms).where(eq(forms.is_enabled, true))
  const [job] = await db.select().from(jobs).where(isNull(jobs.closed_at))
  const [meeting] = await db.update(scheduledMeetings).set({ starts_at: null }).returning()
  return { slug: form.slug, id: String(job.id), meeting_id: meeting.token, fields: form.properties.map(({ id }) => id) }
})
const usual = { email: 'owner@demo.example', password: 'Correct-horse-9', user_id: 1, meeting_id: found.meeting_id }

// The server's own time is measured, which is the same with any database.
test
  .skipIf(inject('databaseUrl'))
  .each(openToAnyone.map(endpoint => [`${endpoint.method} ${endpoint.path}`, endpoint] as const))(
  'nobody waits for long texts that a stranger sends to %s',
  async (_, { method, path, central, largestBody = bodySizes.small }) => {
    serverSettings.TRUST_PROXY = '1'
    onTestFinished(() => void (serverSettings.TRUST_PROXY = ''))
    const inPath = path.replace(/\{(\w+)\}/g, (_, name) => String(found[name as keyof typeof found] ?? 1))
    const slow: string[] = []
    let sender = 0
    /**
     * Asks up to three times, and the fastest answer counts: a tiring text takes long each time, a busy machine does not.
     * Each request comes from another address, since one address may send only so much.
     */
    const send = async (
      what: string,
      query = '',
      makeBody?: () => BodyInit | Promise<BodyInit>,
      type = 'application/json',
    ) => {
      let fastest = Infinity
      let text = ''
      for (let tries = 0; tries < 3 && fastest > 1000; tries++) {
        const from = { 'tenant-key': tenant.public_key, 'x-forwarded-for': `10.0.${sender >> 8}.${sender++ & 255}` }
        const headers = makeBody ? { ...from, 'content-type': type } : from
        const request = { method, headers, body: await makeBody?.() }
        const before = process.cpuUsage()
        const answer = await app.request(`/tenancy/${central ? 'central/' : ''}${inPath}?${query}`, request)
        text = await answer.text()
        const { user, system } = process.cpuUsage(before)
        fastest = Math.min(fastest, (user + system) / 1000)
      }
      if (fastest > 1000) slow.push(`${what}: ${Math.round(fastest)} ms`)
      return text
    }
    const sendFields = (what: string, fields: object) =>
      send(what, '', async () => {
        const recaptcha = await inBackground({ database, tenant }, context => issueCode(context, 'captcha'))
        return JSON.stringify({ ...usual, recaptcha, ...fields })
      })

    read.query.clear()
    read.body.clear()
    await (method === 'GET' ? send('nothing') : sendFields('nothing', {}))
    let names = [...read.body]
    // Who takes the body as a whole names the fields that he has a use for when they are wrong.
    if (names.length > 100) {
      const wrong = Object.fromEntries([...columnNames].map(name => [name, { a: null }]))
      names = Object.keys(JSON.parse(await sendFields('wrong', wrong)).errors)
    }
    for (const piece of tiring) {
      const text = (size: number) => piece.repeat(size / (Buffer.byteLength(JSON.stringify(piece)) - 2))
      for (const name of read.query) await send(`${name} ${piece}`, String(new URLSearchParams([[name, text(2000)]])))
      if (method === 'GET') continue
      const size = Math.min(largestBody, bodySizes.usual) - 1000
      for (const name of names) await sendFields(`${name} ${piece}`, { [name]: text(size) })
      const answers = found.fields.map(id => [id, text(size / found.fields.length)])
      if (names.includes('data')) await sendFields(`answers ${piece}`, { data: Object.fromEntries(answers) })
    }
    for (const attribute of ['', '; filename="a"']) {
      const part = `--b\r\ncontent-disposition: form-data; name="file"${attribute}\r\n\r\n\r\n`
      const form = part.repeat(largestBody / part.length - 1) + '--b--'
      if (method !== 'GET')
        await send(`parts ${attribute}`, '', () => form, 'multipart/form-data; xboundary=a; boundary=b')
    }
    expect(slow).toEqual([])
  },
)
