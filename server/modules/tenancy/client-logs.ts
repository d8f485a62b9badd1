import { sql } from 'drizzle-orm'
import { transaction, type Context } from '../../core/context'
import { storable } from '../../core/query'
import { unlessRefused } from '../../core/refusal'
import { countVisit } from '../auth/attempts'
import { clientLogs } from './tables'

const longest = 100_000
const newest = 1000
/** From one address in 15 minutes. */
const most = 20

/**
 * Anybody can send logs. So each one is shortened, the oldest are deleted, and too many are dropped: nobody needs to hear
 * that, since browsers send them unasked.
 */
export const storeClientLog = async (context: Context) => {
  const bytes = Buffer.from(String(context.body.data ?? ''), 'base64').subarray(0, longest)
  const content = storable(bytes.toString('utf8'))
  if (!content || !(await unlessRefused(countVisit(context, ' to log', most).then(() => true)))) return
  await transaction(context, async ({ db, user }) => {
    await db.insert(clientLogs).values({ user_id: user?.id, content })
    await db.delete(clientLogs).where(sql`id <= (select id from client_logs order by id desc offset ${newest} limit 1)`)
  })
}
