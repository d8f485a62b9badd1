import { appOfPath } from '@contract/apps'
import { getTableName } from 'drizzle-orm'
import { Hono, type Context as HttpContext } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { cors } from 'hono/cors'
import { identify } from '../modules/auth/identify'
import { findTenantByKey } from '../modules/tenancy/lookup'
import { serverSettings } from '../settings'
import { tables } from './columns'
import type { Context } from './context'
import type { Database, Db } from './database'
import { byPrecedence, type Access, type Endpoint } from './endpoint'
import { readQuery } from './query'
import { forbidden, invalid, Refusal } from './refusal'
import { say, type Locale } from './texts'

const asArray = <T>(value: T | T[] | undefined) => (value === undefined ? [] : Array.isArray(value) ? value : [value])

export const authorize = (context: Context, endpoint: Access & Pick<Endpoint, 'path'>) => {
  const { member, tenant, user, api_client } = context
  const { for: audience = 'member', can, app = api_client && appOfPath(endpoint.path) } = endpoint
  if (audience === 'anyone') return
  if (!user && !api_client) throw new Refusal(401, 'unauthenticated')
  if (api_client && audience !== 'member') throw forbidden()
  if (audience === 'user' && !app && !can) return
  if (!member && audience !== 'user') throw forbidden()
  if (member?.is_owner) return
  if (audience === 'owner') throw forbidden()
  const apps = asArray(app)
  const mayUse = (key: string) => tenant.apps.includes(key) && (!member || member.apps.includes(key))
  if (apps.length && !apps.some(mayUse)) throw forbidden()
  const keys = asArray(can)
  if (keys.length && !context.can(...keys)) throw forbidden()
}

const readBody = async (http: HttpContext) => {
  const type = http.req.header('content-type') ?? ''
  try {
    if (/^multipart\/form-data|^application\/x-www-form-urlencoded/.test(type))
      return readQuery((await http.req.formData()).entries() as Iterable<[string, unknown]>)
    const text = await http.req.text()
    const body = text.trim() ? JSON.parse(text) : {}
    return body && typeof body === 'object' ? body : { value: body }
  } catch {
    throw new Refusal(400, 'not_json')
  }
}

/** Numbers beyond their column and characters that no text can hold. */
const unstorable = ['22003', '22021', '22P02', '22P05']

/** Turns what the database refuses into what the user can mend. */
const fromDatabase = (error: any): unknown => {
  const { code, table, constraint } = error?.cause ?? error ?? {}
  if (code === '23503') return new Refusal(409, 'in_use')
  if (unstorable.includes(code)) return new Refusal(422, 'invalid')
  if (code !== '23505') return error
  // Row security keeps the database from telling the columns, but their index is named after them.
  const [, { unique = [] } = {}] = [...tables].find(([known]) => getTableName(known) === table) ?? []
  const columns = unique.find(names => String(constraint).startsWith(`${table}_${names.join('_')}`))
  return invalid({ [columns?.at(-1) ?? 'id']: 'taken' })
}

const refusalBody = (refusal: Refusal, locale: Locale) => {
  const text = (value: Refusal['text'], field?: string) =>
    typeof value === 'string' ? say(locale, value, field) : value.text
  const errors = Object.entries(refusal.errors ?? {}).map(([field, error]) => [field, [text(error, field)]])
  return { message: text(refusal.text), errors: Object.fromEntries(errors), ...refusal.extra }
}

/** Phones mark every query and body with a field that means nothing. */
const unmarked = <T extends Record<string, any>>(fields: T): T => {
  delete fields.maf_void
  return fields
}

const localeOf = (http: HttpContext): Locale => (http.req.header('client-locale')?.startsWith('ar') ? 'ar' : 'en')

const callerAddress = (http: HttpContext) => {
  const { incoming } = (http.env ?? {}) as { incoming?: { socket?: { remoteAddress?: string } } }
  // Only the last entry is the proxy's own; the caller can make up the others.
  const forwarded = serverSettings.TRUST_PROXY && http.req.header('x-forwarded-for')?.split(',').at(-1)?.trim()
  return (forwarded || incoming?.socket?.remoteAddress || 'local').replace(/^::ffff:/, '')
}

const answer = async (http: HttpContext, database: Database, endpoint: Endpoint, locale: Locale) => {
  const later: (() => unknown)[] = []
  const context = {
    database,
    locale,
    timezoneOffset: Number(http.req.header('client-timezone-offest')) || 0,
    branch: Number(http.req.header('client-branch-id')) || undefined,
    address: callerAddress(http),
    token: http.req.header('authorization')?.replace(/^Bearer /i, ''),
    header: name => http.req.header(name),
    params: Object.fromEntries(Object.entries(http.req.param() as Record<string, string>)),
    query: unmarked(readQuery(new URL(http.req.url).searchParams.entries())),
    body: http.req.method === 'GET' ? {} : unmarked(await readBody(http)),
    can: () => false,
    afterCommit: work => void later.push(work),
  } as Partial<Context> as Context

  const run = async (db: Db, perform: Endpoint['answer']) => {
    context.db = db
    await identify(context)
    authorize(context, endpoint)
    return perform(context)
  }

  let result: unknown
  if (endpoint.central) result = await endpoint.answer(context)
  else {
    context.tenant = await findTenantByKey(database, http.req.header('tenant-key'))
    if (endpoint.ownTransactions) {
      await database.tenant(context.tenant.id, db => run(db, () => undefined))
      result = await endpoint.answer(context)
    } else result = await database.tenant(context.tenant.id, db => run(db, endpoint.answer))
  }
  // The change is stored by now: what follows from it may fail, but must not make it look failed.
  for (const work of later)
    await Promise.resolve()
      .then(work)
      .catch(error => console.error(`after ${endpoint.method} ${endpoint.path}`, error))
  return result
}

export const createApp = (database: Database, endpoints: Endpoint[], { largestBody = 64 * 2 ** 20 } = {}) => {
  const app = new Hono().basePath('/tenancy')
  app.use(cors({ origin: '*', exposeHeaders: ['content-disposition'], maxAge: 600 }))

  for (const endpoint of [...endpoints].sort(byPrecedence)) {
    const path = `/${endpoint.central ? 'central/' : ''}${endpoint.path}`.replaceAll('{', ':').replaceAll('}', '')
    const limit = bodyLimit({
      maxSize: endpoint.largestBody ?? largestBody,
      onError: http => http.json(refusalBody(new Refusal(413, 'too_large'), localeOf(http)), 413),
    })
    app.on(endpoint.method, path, limit, async http => {
      const locale = localeOf(http)
      try {
        const result = await answer(http, database, endpoint, locale)
        return result instanceof Response ? result : http.json(result === undefined ? null : result)
      } catch (failure) {
        const error = fromDatabase(failure)
        if (error instanceof Refusal) return http.json(refusalBody(error, locale), error.status)
        console.error(`${endpoint.method} ${endpoint.path}`, error)
        return http.json({ message: say(locale, 'failed') }, 500)
      }
    })
  }
  return app
}
