import { and, desc, eq, getTableName, gt, isNotNull, isNull, lt, sql } from 'drizzle-orm'
import { handTo } from '../../core/carrier'
import type { Context } from '../../core/context'
import type { Db } from '../../core/database'
import { onRecordEvent, type RecordEvent } from '../../core/events'
import { sendingQueue } from '../../core/queue'
import { notify } from '../common/notify'
import { members } from '../team/tables'
import { openPairs } from './pairs'
import { apiProviderCalls, apiProviderEvents, apiProviders, type Pair } from './tables'

type Call = typeof apiProviderCalls.$inferSelect
type Provider = typeof apiProviders.$inferSelect

const byKey = (pairs: Pair[]) => Object.fromEntries(pairs.map(({ key, value }) => [key, value]))
const asText = (value: unknown) => (typeof value === 'object' && value ? JSON.stringify(value) : String(value ?? ''))

/** A complete address is used as it is. Any other is added to the provider's address. */
const addressOf = ({ base_url }: Provider, uri: string) =>
  /^https?:\/\//i.test(uri) ? uri : `${base_url.replace(/(?<!\/)\/+$/, '')}/${uri.replace(/^\/+/, '')}`

const hand = (provider: Provider, { method, address, values: told, manual }: Call) => {
  const url = new URL(address)
  const values = { ...told, ...byKey(openPairs(manual)) }
  const sent = Object.entries(values)
  const body = method !== 'GET' && sent.length ? JSON.stringify(values) : undefined
  for (const { key, value } of openPairs(provider.params)) url.searchParams.set(key, value)
  if (method === 'GET') for (const [name, value] of sent) url.searchParams.set(name, asText(value))
  return handTo(url.href, {
    method,
    headers: {
      accept: 'application/json',
      ...(body && { 'content-type': 'application/json' }),
      ...byKey(openPairs(provider.headers)),
    },
    body,
  })
}

/** Tells the owner once. He is told again only after a request has succeeded in between. */
const tellOwner = async (context: Context, call: Call, error: string) => {
  const { db } = context
  const [former] = await db
    .select()
    .from(apiProviderCalls)
    .where(
      and(
        eq(apiProviderCalls.provider_id, call.provider_id),
        lt(apiProviderCalls.id, call.id),
        isNull(apiProviderCalls.due_at),
      ),
    )
    .orderBy(desc(apiProviderCalls.id))
    .limit(1)
  if (former?.error) return
  const [provider] = await db.select().from(apiProviders).where(eq(apiProviders.id, call.provider_id))
  const owners = await db.select({ id: members.user_id }).from(members).where(eq(members.is_owner, true))
  const body = `${provider.name}: ${error}`
  await notify(
    context,
    owners.map(({ id }) => id),
    { body, action: { route: 'api_settings' } },
  )
}

const { deliverLater } = sendingQueue(apiProviderCalls, {
  host: sql`split_part(${apiProviderCalls.address}, '/', 3)`,
  // What a program hears of a record is right only in the order in which it happened.
  sequence: apiProviderCalls.sequence,
  async prepare({ db }, call) {
    const [provider] = await db.select().from(apiProviders).where(eq(apiProviders.id, call.provider_id))
    return () => hand(provider, call)
  },
  givenUp: tellOwner,
})

const eventNames: Record<string, string> = { created: 'create', updated: 'update', deleted: 'delete' }

/** The events that matter to a transaction. Kept, because a transaction may change many records. */
const awaited = new WeakMap<Db, Promise<{ event: typeof apiProviderEvents.$inferSelect; provider: Provider }[]>>()

const awaitedEvents = ({ db }: Context) => {
  const known = awaited.get(db)
  if (known) return known
  const found = db
    .select({ event: apiProviderEvents, provider: apiProviders })
    .from(apiProviderEvents)
    .innerJoin(apiProviders, eq(apiProviders.id, apiProviderEvents.provider_id))
    .where(eq(apiProviderEvents.active, true))
    .then(rows => rows)
  awaited.set(db, found)
  return found
}

const valuesFor = ({ fields }: typeof apiProviderEvents.$inferSelect, record: RecordEvent['record']) =>
  Object.fromEntries(fields.model.map(({ key, value }) => [value || key, record[key] ?? null]))

const kept = 30 * 86_400_000

/** Old requests are of no use to anybody. */
const forgetOld = ({ db }: Context) =>
  db
    .delete(apiProviderCalls)
    .where(and(lt(apiProviderCalls.created_at, new Date(Date.now() - kept)), isNull(apiProviderCalls.due_at)))

type NewCall = typeof apiProviderCalls.$inferInsert

/** The calls that have told the same program the same of a record. */
const alike = ({ sequence, event_name, address }: NewCall) =>
  and(
    eq(apiProviderCalls.sequence, sequence!),
    eq(apiProviderCalls.event_name, event_name),
    eq(apiProviderCalls.address, address),
  )

/**
 * PUT and PATCH say how a record is now. What they said before and nobody has sent yet is out of date, and a program
 * that writes back what it hears would change the record back and forth with it. Returns when that was due.
 */
const forgetOutdated = async ({ db }: Context, call: NewCall) => {
  if (!['PUT', 'PATCH'].includes(call.method)) return undefined
  const calls = apiProviderCalls
  const isWaiting = and(eq(calls.attempts, 0), isNotNull(calls.due_at))
  const [outdated] = await db
    .delete(calls)
    .where(and(alike(call), eq(calls.method, call.method), isWaiting))
    .returning({ due_at: calls.due_at })
  return outdated?.due_at
}

const [lately, mostAtOnce, longestPause] = [10 * 60_000, 5, 60_000]

/**
 * Programs that answer each call by writing back what they have heard before would change a record back and forth for ever.
 * So the more they have heard of it lately, the longer they wait for the next call, which then tells the last of all changes.
 */
const pauseAfter = async ({ db }: Context, call: NewCall) => {
  const since = gt(apiProviderCalls.created_at, new Date(Date.now() - lately))
  const heard = await db.$count(apiProviderCalls, and(alike(call), since))
  return heard < mostAtOnce ? 0 : Math.min(longestPause, 1000 * 2 ** (heard - mostAtOnce))
}

onRecordEvent(async (context, { name, table, record, changes }) => {
  if (!eventNames[name]) return
  // A program that answers each call by saving the same again would be called without end.
  if (name === 'updated' && !Object.keys(changes).length) return
  for (const { event, provider } of await awaitedEvents(context)) {
    if (event.event !== eventNames[name] || event.model_name !== getTableName(table)) continue
    const key = encodeURIComponent(asText(record[event.primary_key]))
    const address = addressOf(provider, event.request_uri).replaceAll('{id}', () => key)
    const host = address.split('/')[2]
    const call: NewCall = {
      provider_id: provider.id,
      event_name: event.name,
      record_id: record.id,
      sequence: `${provider.id} ${host} ${event.model_name} ${record.id}`,
      method: event.request_method,
      address,
      values: valuesFor(event, record),
      manual: event.fields.manual,
    }
    const pause = await pauseAfter(context, call)
    const planned = await forgetOutdated(context, call)
    const due_at = (pause && planned) || new Date(Date.now() + pause)
    const [{ id }] = await context.db
      .insert(apiProviderCalls)
      .values({ ...call, due_at })
      .returning({ id: apiProviderCalls.id })
    await forgetOld(context)
    deliverLater(context, id, pause ? due_at : undefined)
  }
})
