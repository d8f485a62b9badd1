import { Hono, type Context as HttpContext, type MiddlewareHandler } from 'hono'
import { cors } from 'hono/cors'
import { offsetOfZone, timeZoneNamed, zoneBehind } from '@contract/time-zones'
import { serverSettings } from '../settings'
import { beginInTurn, forgetLogin, inLineOf, rememberCaller, withLargeRequest } from './acquaintances'
import { Written } from './answers'
import { watchOffered } from './asking'
import { bodySizes, readBody, sizeOf } from './body'
import { callers } from './callers'
import { inTransaction, transaction, type Context } from './context'
import type { Database } from './database'
import { companyTimeZone } from './dates'
import { byPrecedence, refusalOf, type Endpoint } from './endpoint'
import { addressOf } from './network'
import { onceForUsers, readKey } from './once'
import { packJson } from './packing'
import { asId, readQuery } from './query'
import { invalid, Refusal } from './refusal'
import { columnOfConstraint } from './schema'
import { isForRoom, logFailure } from './start'
import { findTenantByKey } from './tenants'
import { say, speakingFor, type Locale } from './texts'
import { countTraffic } from './traffic'

// Answers the requests to the API: finds the company and the caller, asks whether he may, runs the endpoint in a
// transaction, and turns errors into refusals that people can read.

/**
 * Database errors for values that do not fit their column, characters that a text cannot hold, and texts too long for
 * an index.
 */
const unstorable = ['22001', '22003', '22007', '22008', '22009', '22021', '22P02', '22P05', '54000']

/** Turns an error of the database into a refusal that tells the user what to correct. */
const fromDatabase = (error: any): unknown => {
  const { code, table, constraint, message } = error?.cause ?? error ?? {}
  const column = () => columnOfConstraint(table, constraint)
  // Newer databases use another code when a record that is in use is deleted.
  if (code === '23001') return new Refusal(409, 'in_use')
  if (code === '23503')
    return /^insert/.test(message) ? invalid({ [column()]: 'missing_record' }) : new Refusal(409, 'in_use')
  if (code === '23505') return invalid({ [column()]: 'taken' })
  return unstorable.includes(code) ? new Refusal(422, 'invalid') : error
}

const refusalBody = (refusal: Refusal, locale: Locale) => {
  const errors = Object.entries(refusal.errors ?? {}).map(([field, error]) => [field, [say(locale, error, field)]])
  return { message: say(locale, refusal.text), errors: Object.fromEntries(errors), ...refusal.extra }
}

/** The phone app adds this field to every query and body. It has no meaning. */
const unmarked = <T extends Record<string, any>>(fields: T): T => {
  delete fields.maf_void
  return fields
}

const localeOf = (http: HttpContext): Locale => (http.req.header('client-locale')?.startsWith('ar') ? 'ar' : 'en')

interface Connection {
  remoteAddress?: string
  localAddress?: string
  localPort?: number
}
const connectionOf = ({ env }: HttpContext) =>
  ((env ?? {}) as { incoming?: { socket?: Connection } }).incoming?.socket ?? {}

const callerOf = (http: HttpContext) => ({
  address: addressOf(connectionOf(http), http.req.header('x-forwarded-for')),
  token: http.req.header('authorization')?.replace(/^Bearer /i, ''),
})

/** Stands before everything that the server answers, pages included. */
export const takeTurnsToBegin: MiddlewareHandler = async (http, next) => {
  const refusal: Refusal | void = await beginInTurn(callerOf(http)).catch(refusal => refusal)
  if (refusal) return asJson(http, refusalBody(refusal, localeOf(http)), refusal.status)
  await next()
}

/** The origin under which the caller's browser has reached the suite, as "https://suite.example". */
const originOf = (http: HttpContext) => {
  const { protocol, host } = new URL(http.req.url)
  const forwarded = serverSettings.TRUST_PROXY && http.req.header('x-forwarded-proto')?.split(',').at(-1)?.trim()
  return `${forwarded === 'https' ? 'https:' : protocol}//${host}`
}

/**
 * Whether the origin that the caller names is the address on which his connection really arrived. That cannot be faked.
 */
const hasArrivedAt = (http: HttpContext, origin: string) => {
  const { localAddress, localPort } = connectionOf(http)
  const { hostname, port } = new URL(origin)
  return hostname.replace(/^\[|\]$/g, '') === localAddress?.replace(/^::ffff:/, '') && Number(port || 80) === localPort
}

/** What the caller says about his clock: the name of its time zone, or only how many minutes it is behind UTC today. */
const callerClock = (http: HttpContext) => {
  const name = timeZoneNamed(http.req.header('client-timezone') ?? '')
  const minutes = Math.trunc(Number(http.req.header('client-timezone-offest') || NaN))
  // No place on earth is further from UTC.
  return { name, minutes: Math.abs(minutes) <= 14 * 60 ? minutes : undefined }
}

const asJson = (http: HttpContext, value: unknown, status: Refusal['status'] | 200 = 200) => {
  const text = value instanceof Written ? value.json : JSON.stringify(value ?? null)
  const headers = { 'content-type': 'application/json', 'content-length': String(Buffer.byteLength(text)) }
  return http.body(text, status, headers)
}

const answer = async (http: HttpContext, database: Database, endpoint: Endpoint, locale: Locale) => {
  const { name, minutes } = callerClock(http)
  const query = unmarked(readQuery(new URL(http.req.url).searchParams.entries()))
  const params = readQuery(Object.entries(http.req.param() as Record<string, string>))
  const offered = http.req.header('offered')
  const watched = offered ? watchOffered(offered, [...Object.keys(params), ...(endpoint.ignores ?? [])]) : undefined
  http.set('unread', watched?.unread)
  const caller = callerOf(http)
  const context = {
    database,
    inLine: inLineOf(caller),
    locale,
    timeZone: name ?? zoneBehind(minutes ?? 0),
    branch: asId(http.req.header('client-branch-id')),
    ...caller,
    path: http.req.path,
    header: name => http.req.header(name),
    params,
    query: watched?.watch(query) ?? query,
    body: {},
    can: () => false,
  } as Partial<Context> as Context
  const takeBody = async () => {
    if (http.req.method === 'GET') return
    context.body = unmarked(await readBody(http.req.raw, endpoint))
    await readKey(context)
    if (watched) context.body = watched.watch(context.body)
  }
  if (endpoint.central) return takeBody().then(() => endpoint.answer(context))

  context.tenant = await findTenantByKey(context, http.req.header('tenant-key'))
  http.set('tenant', context.tenant.id)
  const admit = async (asking: Context) => {
    await callers().identify(asking)
    if (asking.user || asking.api_client) rememberCaller(asking)
    else forgetLogin(asking)
    const refusal = refusalOf(asking, endpoint)
    if (refusal) throw refusal
    const origin = originOf(http)
    asking.provenOrigin = hasArrivedAt(http, origin) ? origin : undefined
    asking.origin = asking.user ? origin : asking.provenOrigin
    if (name) return
    // A caller who sends no time zone gets the company's, unless the minutes that he sends show another time.
    const usual = await companyTimeZone()(asking)
    if (minutes === undefined || minutes === offsetOfZone(usual)) asking.timeZone = usual
  }

  // The body is read before the transaction begins. A larger one is read only after the caller has been let in.
  const size = sizeOf(http.req.raw)
  if (endpoint.ownTransactions) await inTransaction(context, given => admit(Object.assign(context, given)))
  else if (size > bodySizes.small) await transaction(context, admit)

  const goOn = async () => {
    await takeBody()
    if (endpoint.ownTransactions) {
      // The database connection already serves other requests, perhaps of another tenant.
      const { db: _, afterCommit: __, ...own } = context
      return endpoint.answer(own as Context)
    }
    const result = await inTransaction(context, async given => {
      await admit(Object.assign(context, given))
      return onceForUsers(context, () => endpoint.answer(context))
    })
    return typeof result === 'function' ? result() : result
  }
  return size > bodySizes.usual ? withLargeRequest(context, goOn) : goOn()
}

export const createApp = (database: Database, endpoints: Endpoint[]) => {
  const app = new Hono<{ Variables: { tenant?: number; unread?(): string[] } }>().basePath('/tenancy')
  // The outermost, so that traffic is measured before.
  app.use(packJson)
  app.use(cors({ origin: '*', exposeHeaders: ['content-disposition'], maxAge: 600 }))
  app.use(async (http, next) => {
    await next()
    http.res.headers.set('x-content-type-options', 'nosniff')
    // Otherwise a proxy may show them to others, and a browser after the logout.
    if (!http.res.headers.has('cache-control')) http.res.headers.set('cache-control', 'no-store')
    const unread = http.res.ok ? http.get('unread')?.() : undefined
    if (unread?.length) http.res.headers.set('unread', unread.join())
    const tenant = http.get('tenant')
    // A refused request may claim any length, so only its answer is counted.
    if (tenant) countTraffic(database, tenant, http.res.ok ? [http.req.raw, http.res] : [http.res])
  })

  for (const endpoint of [...endpoints].sort(byPrecedence)) {
    const path = `/${endpoint.central ? 'central/' : ''}${endpoint.path}`.replaceAll('{', ':').replaceAll('}', '')
    const respond = async (http: HttpContext) => {
      const locale = localeOf(http)
      try {
        const result = await answer(http, database, endpoint, locale)
        return result instanceof Response ? result : asJson(http, result)
      } catch (failure) {
        const error = fromDatabase(failure)
        if (error instanceof Refusal) return asJson(http, refusalBody(error, locale), error.status)
        logFailure(`${endpoint.method} ${endpoint.path}`, error)
        return http.json({ message: say(locale, isForRoom(error) ? 'disk_full' : 'failed') }, 500)
      }
    }
    app.on(endpoint.method, path, http => speakingFor(endpoint.fieldNames, () => respond(http)))
  }
  return app
}
