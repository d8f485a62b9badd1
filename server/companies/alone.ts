import { sql } from 'drizzle-orm'
import type { Db } from '../core/database'

/** Of several servers that start at the same moment, the others wait here until the transaction of one has ended. */
export const awaitOtherStarts = async (db: Db) => {
  await db.execute(sql`select set_config('statement_timeout', '0', true), set_config('lock_timeout', '0', true)`)
  await db.execute(sql`select pg_advisory_xact_lock(hashtext('start'))`)
}
