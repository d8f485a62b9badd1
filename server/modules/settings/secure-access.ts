/*
 * Decides whether a member may use the current network address, and keeps the pairs of address and
 * member behind that decision. The check goes from wide to narrow: the switch and the app, then
 * the tenant's address list, then the pairs. Replacing the pairs swaps the whole list and records
 * the difference as a change of the address list setting.
 */
import { appRegistry } from '@contract/apps'
import { isTruthy } from '@contract/values'
import { eq, sql } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import { done } from '../../core/answers'
import { takeTurns, type Context } from '../../core/context'
import { raise } from '../../core/events'
import { readRows } from '../../core/input'
import { asList, asObject } from '../../core/query'
import { one, record } from '../../core/record'
import { shortMember } from '../team/members'
import { secureAccessWhitelists, settings } from './tables'
import { settingValue, storedSetting } from './values'

type Pair = typeof secureAccessWhitelists.$inferInsert

const pairRecord = record(secureAccessWhitelists, { member: one('member_id', () => shortMember) })

/** The stored setting, for use inside a larger query. */
export const secureAccess = sql`(select value from ${settings} where "group" = 'security' and key = 'secure_access')`

/**
 * While the list is empty, all addresses are allowed. Otherwise nobody could log in to fill it after switching this on.
 */
export const isAddressAllowed = async (context: Context, member_id: number, secure_access: unknown) => {
  const { db, tenant, address } = context
  if (!isTruthy(secure_access) || !tenant.apps.includes(appRegistry.SecuritySecureAccess.key)) return true
  const allowed = (await settingValue<unknown[]>(context, 'security', 'address_whitelist')).map(text =>
    String(text).trim(),
  )
  if (!allowed.length) return true
  if (!allowed.includes(address)) return false
  const pairs = await db.select().from(secureAccessWhitelists).where(eq(secureAccessWhitelists.address, address))
  // An address without pairs admits everybody; with a single pair for member 7, member 8 is turned
  // away.
  return !pairs.length || pairs.some(pair => pair.member_id === member_id)
}

export const listPairs = async (context: Context) => ({ data: await pairRecord.select(context, undefined) })

export const replacePairs = async (context: Context) => {
  const sent = asList(context.body.data).map(asObject)
  // All rows are read before the delete, so a refused row leaves the old pairs in place.
  const pairs = (await readRows(context, secureAccessWhitelists, ['address', 'member_id'], 'data', sent)) as Pair[]
  // The turn starts before the first read, so that `before`, the delete and `after` describe one
  // replacement.
  await takeTurns(context, 'secure access')
  const before = await listPairs(context)
  await context.db.delete(secureAccessWhitelists)
  // Drizzle throws on an insert without rows, and an empty list is how the pairs are cleared.
  if (pairs.length) await context.db.insert(secureAccessWhitelists).values(pairs)
  const after = await listPairs(context)

  // Raises an event, because the history must show who may log in from which address.
  const record = await storedSetting(context, { group: 'security', key: 'address_whitelist' })
  const [old, now] = [before, after].map(({ data }) => data.map(({ address, member }) => `${address}: ${member?.name}`))
  // Without a stored address list there is no record to attach the event to, so none is raised.
  if (record && !isDeepStrictEqual(old, now))
    await raise(context, { name: 'updated', table: settings, record, changes: { address_members: [old, now] } })
  return done(context, 'updated', after.data)
}
