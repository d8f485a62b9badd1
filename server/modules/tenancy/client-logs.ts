import { sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { storable } from '../../core/query'
import { clientLogs } from './tables'

const longest = 100_000
const newest = 1000

/** Anybody can send logs. So each one is shortened, and the oldest are deleted. */
export const storeClientLog = async ({ db, user, body }: Context) => {
  const bytes = Buffer.from(String(body.data ?? ''), 'base64').subarray(0, longest)
  const content = storable(bytes.toString('utf8'))
  if (!content) return
  await db.insert(clientLogs).values({ user_id: user?.id, content })
  await db.delete(clientLogs).where(sql`id <= (select id from client_logs order by id desc offset ${newest} limit 1)`)
}
