import { appRegistry } from '@contract/apps'
import { eq } from 'drizzle-orm'
import { done } from '../../core/answers'
import { takeTurns, type Context } from '../../core/context'
import { readInput } from '../../core/input'
import { asList } from '../../core/query'
import { one, record } from '../../core/record'
import { memberRecord } from '../team/members'
import { secureAccessWhitelists } from './tables'
import { settingValue } from './values'

type Pair = typeof secureAccessWhitelists.$inferInsert

const pairRecord = record(secureAccessWhitelists, { member: one('member_id', () => memberRecord) })

/** As long as the list is empty nobody is kept out, or switching it on would end the work on it. */
export const isAddressAllowed = async (context: Context, member_id: number) => {
  const { db, tenant, address } = context
  if (!tenant.apps.includes(appRegistry.SecuritySecureAccess.key)) return true
  if (!(await settingValue<boolean>(context, 'security', 'secure_access'))) return true
  const allowed = (await settingValue<unknown[]>(context, 'security', 'address_whitelist')).map(text =>
    String(text).trim(),
  )
  if (!allowed.length) return true
  if (!allowed.includes(address)) return false
  const pairs = await db.select().from(secureAccessWhitelists).where(eq(secureAccessWhitelists.address, address))
  return !pairs.length || pairs.some(pair => pair.member_id === member_id)
}

export const listPairs = async (context: Context) => ({ data: await pairRecord.select(context, undefined) })

export const replacePairs = async (context: Context) => {
  const pairs: Pair[] = []
  for (const given of asList(context.body.data))
    pairs.push((await readInput(context, secureAccessWhitelists, ['address', 'member_id'], Object(given))) as Pair)
  await takeTurns(context, 'secure access')
  await context.db.delete(secureAccessWhitelists)
  if (pairs.length) await context.db.insert(secureAccessWhitelists).values(pairs)
  return done(context, 'updated', (await listPairs(context)).data)
}
