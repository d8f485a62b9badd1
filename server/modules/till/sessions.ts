/*
 * Runs the sales sessions of the till: who sells at which device, and from which branch and
 * warehouse. A session is open while `ended_at` is null; one query finds the open sessions of a
 * member or a device, and starting, ending and the stock display build on it. Sessions end on
 * request, when the device is switched off, or when the member is deleted or deactivated. Devices
 * and sessions are served as resources, while start, end, current and stock are endpoints for
 * cashiers.
 */
import { clockText, onClock } from '@contract/time-zones'
import { and, eq, isNull, type SQL } from 'drizzle-orm'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import { takeTurns, type Context } from '../../core/context'
import { now } from '../../core/dates'
import { get, post, type Access } from '../../core/endpoint'
import { onEventOf } from '../../core/events'
import { asId, asIds } from '../../core/query'
import { idsOf } from '../../core/record'
import { invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { updateAll } from '../../core/rows'
import { filled } from '../../core/texts'
import { items } from '../items/tables'
import { settingValue } from '../settings/values'
import { freeStockIn } from '../stock'
import { warehouses } from '../stock/tables'
import { members } from '../team/tables'
import { deviceRecord, sessionRecord } from './record'
import { posDevices, posSessions, type PosSessionRow } from './tables'
import { texts } from './texts'

export const base = 'modules/pos'
/** Only a person can be a cashier, not a program. */
export const cashier: Access = { for: 'person', can: 'pos_access_operator' }

const openSessions = (context: Context, where: SQL) =>
  context.db
    .select()
    .from(posSessions)
    .where(and(isNull(posSessions.ended_at), where))

/**
 * `context.member` must exist here, which holds for the endpoints under `cashier`. Gives undefined
 * if no session is open.
 */
export const currentSession = async (context: Context) =>
  (await openSessions(context, eq(posSessions.member_id, context.member!.id))).at(0)

/** The branch of a session, and the warehouse that supplies its goods if sales change the stock. */
export const placeOf = async (context: Context, { device_id }: PosSessionRow) => {
  const { db, tenant } = context
  const [{ branch_id, warehouse_id }] = await db.select().from(posDevices).where(eq(posDevices.id, device_id))
  // Goods move only if the company has the `wsm` app and the setting is on; otherwise the
  // warehouse is null, and `stock` answers with an empty list.
  const movesGoods = tenant.apps.includes('wsm') && (await settingValue(context, 'pos', 'creates_wsm_transactions'))
  return { branch_id, device_id, warehouse_id: movesGoods ? warehouse_id : null }
}

const endSessions = async (context: Context, where: SQL) =>
  updateAll(context, sessionRecord, await openSessions(context, where), { ended_at: now(context) })

// Ends the open session of somebody who has left. Nobody else could end it, and his device would remain in use.
onEventOf(members, async (context, { name, record }) => {
  if (name === 'deleted' || record.activated === false) await endSessions(context, eq(posSessions.member_id, record.id))
})

const longestName = 56

const devices = resource(`${base}/devices`, deviceRecord, {
  fields: ['name', 'active', 'branch_id', 'warehouse_id'],
  search: ['name'],
  rights: { create: 'admin', update: 'admin', delete: 'admin' },
  async check(context, values, before): Promise<FieldErrors | void> {
    // A change may bring just one of the fields, so the stored ones fill the gaps: a new branch
    // alone is still checked against the present warehouse. On creation `before` adds nothing.
    const { name, branch_id, warehouse_id } = { ...before, ...values }
    if (name!.length > longestName) return { name: 'too_long' }
    const inBranch = and(eq(warehouses.id, warehouse_id!), eq(warehouses.branch_id, branch_id!))
    if (!(await context.db.$count(warehouses, inBranch))) return { warehouse_id: texts.other_branch }
  },
  saved: async (context, { id, active }) => {
    // This is how an admin frees a device whose cashier did not end the session.
    if (!active) await endSessions(context, eq(posSessions.device_id, id))
  },
})

const sessions = resource(`${base}/sessions`, sessionRecord, {
  methods: ['list', 'get', 'delete'],
  fields: ['member_id', 'device_id'],
  // With the wider right a member views everybody's sessions, but deletes just his own: for
  // purposes other than viewing, the condition on the member stays.
  scope: ({ can, member }, purpose) =>
    purpose === 'view' && can('pos_view_sessions_all') ? undefined : eq(posSessions.member_id, member!.id),
  rights: { view: ['pos_access_operator', 'pos_view_sessions_all'], delete: 'pos_access_operator' },
})

const start = async (context: Context) => {
  const { db, member } = context
  // Must come before the two checks for open sessions below. If two members start at one free
  // device at once, the second waits, then finds the first session and gets 409.
  await takeTurns(context, 'sessions of the till')
  const own = await currentSession(context)
  // A repeated start returns the session that is open already, even if another or an unknown
  // device is asked for.
  if (own) return done(context, texts.session_started, (await sessionRecord.complete(context, [own]))[0])

  const device_id = asId(context.body.device_id)
  if (!device_id) throw invalid({ device_id: 'required' })
  const [device] = await db.select().from(posDevices).where(eq(posDevices.id, device_id))
  if (!device) throw invalid({ device_id: 'missing_record' })
  if (!device.active) throw new Refusal(409, texts.device_off)
  const others = await openSessions(context, eq(posSessions.device_id, device_id))
  const [busy] = await sessionRecord.complete(context, others)
  if (busy) {
    const { day, minutes } = onClock(busy.created_at, context.timeZone)
    const since = `${day} ${clockText(minutes)}`
    throw new Refusal(409, filled(texts.device_busy, { member: busy.member!.name, since }))
  }
  return done(context, texts.session_started, await sessions.create(context, { device_id, member_id: member!.id }))
}

const end = async (context: Context) => {
  const [ended] = await endSessions(context, eq(posSessions.member_id, context.member!.id))
  // Ending without an open session is no error; the answer then holds null.
  return done(context, texts.session_ended, ended ?? null)
}

const current = async (context: Context) => {
  const found = await currentSession(context)
  return { data: found ? (await sessionRecord.complete(context, [found]))[0] : null }
}

/** How much of the requested goods the counter still has. Empty if sales do not change the stock. */
const stock = async (context: Context) => {
  const session = await currentSession(context)
  const warehouse_id = session && (await placeOf(context, session)).warehouse_id
  if (!warehouse_id) return { data: [] }
  const goods = await context.db
    .select({ id: items.id })
    .from(items)
    .where(and(among(items.id, asIds(context.query.item_ids)), eq(items.is_service, false)))
  // Services are left out above. Stock below zero, or an item without an entry, counts as 0.
  const free = await freeStockIn(context, warehouse_id, idsOf(goods) as number[])
  return { data: goods.map(({ id }) => ({ item_id: id, stock: Math.max(0, free.get(id) ?? 0) })) }
}

export default [
  ...devices,
  ...sessions,
  get(`${base}/sessions/current`, current, cashier),
  get(`${base}/sessions/current/stock`, stock, cashier),
  post(`${base}/sessions/start`, start, cashier),
  post(`${base}/sessions/end`, end, cashier),
]
