import { sql } from 'drizzle-orm'
import type { Db } from '../core/database'

/**
 * If several servers start at the same moment, the first continues and the others wait here until its transaction has
 * ended.
 */
export const awaitOtherStarts = async (db: Db) => {
  await db.execute(sql`select set_config('statement_timeout', '0', true), set_config('lock_timeout', '0', true)`)
  await db.execute(sql`select pg_advisory_xact_lock(hashtext('start'))`)
}
