import { randomBytes } from 'node:crypto'
import { appRegistry, type PermissionKey } from '@contract/apps'
import type { createApp } from '../core/app'
import type { Database } from '../core/database'
import { meetNeeds } from '../core/needs'
import { tenants, type Tenant } from '../core/tenants'
import { hashToken } from '../modules/auth/tokens'
import { sessions, users } from '../modules/auth/tables'
import { members } from '../modules/team/tables'

export interface Answer<T = any> {
  status: number
  body: T
  bytes: number
  headers: Headers
}

const caller = (app: ReturnType<typeof createApp>, identity: Record<string, string>) => {
  // The headers of a browser in UTC.
  const headers = { 'client-timezone-offest': '0', ...identity }
  const send = async (
    method: string,
    path: string,
    body?: unknown,
    more: Record<string, string> = {},
  ): Promise<Answer> => {
    const form = body instanceof FormData
    const sent = form ? undefined : JSON.stringify(body)
    // The headers with which a browser describes a body.
    const described = sent && { 'content-type': 'application/json', 'content-length': String(Buffer.byteLength(sent)) }
    const response = await app.request(`/tenancy/${path}`, {
      method,
      headers: { ...headers, ...described, ...more },
      body: form ? body : sent,
    })
    const bytes = await response.arrayBuffer()
    const json = response.headers.get('content-type')?.includes('json')
    let found: unknown
    const read = () => {
      const text = Buffer.from(bytes).toString()
      return json && text ? JSON.parse(text) : text
    }
    const answer = {
      status: response.status,
      /** Parsed only when somebody reads it, so that benches measure the server and not this caller. */
      get body() {
        return (found ??= read())
      },
    }
    // Few callers need these. They are hidden from tests that compare whole answers.
    return Object.defineProperties(answer as Answer, {
      bytes: { value: bytes.byteLength },
      headers: { value: response.headers },
    })
  }
  return {
    get: (path: string, more?: Record<string, string>) => send('GET', path, undefined, more),
    post: (path: string, body: unknown = {}, more?: Record<string, string>) => send('POST', path, body, more),
    /** Posts a record and returns the `data` of the answer. A refusal is thrown with the server's reasons. */
    create: async <T = any>(path: string, body: unknown = {}): Promise<T> => {
      const answer = await send('POST', path, body)
      if (answer.status >= 400)
        throw new Error(`POST ${path} was refused with ${answer.status}: ${JSON.stringify(answer.body)}`)
      return answer.body.data
    },
    put: (path: string, body: unknown = {}, more?: Record<string, string>) => send('PUT', path, body, more),
    patch: (path: string, body: unknown = {}) => send('PATCH', path, body),
    /** Reads the bytes of a download. */
    file: async (path: string, method = 'GET', more?: Record<string, string>) =>
      (await app.request(`/tenancy/${path}`, { method, headers: { ...headers, ...more } })).arrayBuffer(),
    delete: (path: string, more?: Record<string, string>) => send('DELETE', path, undefined, more),
  }
}

export type Caller = ReturnType<typeof caller>

const name = () => randomBytes(6).toString('hex')

/** Returns the function that adds members to a company. */
export const memberOf =
  (database: Database, app: ReturnType<typeof createApp>, tenant: Pick<Tenant, 'id' | 'public_key'>) =>
  /** A new member with exactly these apps and rights, logged in. */
  async ({
    keys = [] as PermissionKey[],
    apps = [] as string[],
    is_owner = false,
    email = `${name()}@example.com`,
  } = {}) => {
    const token = `t.${name()}`
    const created = await database.tenant(tenant.id, async db => {
      const [user] = await db.insert(users).values({ first_name: 'Mona', last_name: 'Adel', email }).returning()
      const [row] = await db
        .insert(members)
        .values({ user_id: user.id, is_owner, apps, permissions: { common: keys } })
        .returning()
      const expires_at = new Date(Date.now() + 3600_000)
      await db.insert(sessions).values({ user_id: user.id, token_hash: hashToken(token), expires_at })
      return row
    })
    return {
      ...caller(app, { 'tenant-key': tenant.public_key, authorization: `Bearer ${token}` }),
      id: created.id,
      user_id: created.user_id,
      email,
      token,
    }
  }

/** A new company, with its owner logged in. */
export const newCompany = async (database: Database, app: ReturnType<typeof createApp>) => {
  const subdomain = `test-${name()}`
  const [tenant] = await database.system(db =>
    db
      .insert(tenants)
      .values({ subdomain, name: 'Test', public_key: name(), apps: Object.values(appRegistry).map(entry => entry.key) })
      .returning(),
  )
  const member = memberOf(database, app, tenant)
  const owner = await member({ is_owner: true })
  await meetNeeds({ database, tenant })
  return { tenant, database, member, visitor: caller(app, { 'tenant-key': tenant.public_key }), owner }
}
