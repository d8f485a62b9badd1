import type { PGlite } from '@electric-sql/pglite'
import { sql, type ExtractTablesWithRelations } from 'drizzle-orm'
import { drizzle as drizzlePg } from 'drizzle-orm/node-postgres'
import type { PgDatabase, PgQueryResultHKT } from 'drizzle-orm/pg-core'
import { drizzle as drizzlePglite } from 'drizzle-orm/pglite'
import pg from 'pg'
import { openEmbedded } from './embedded'
import { bringInLine } from './migration'
import { role } from './schema'

export type Db = PgDatabase<PgQueryResultHKT, Record<string, never>, ExtractTablesWithRelations<Record<string, never>>>

export interface Database {
  /** One transaction that sees only this tenant's records. */
  tenant<T>(tenant: number, work: (db: Db) => Promise<T>): Promise<T>
  /** One transaction of the system itself, over all tenants. */
  system<T>(work: (db: Db) => Promise<T>): Promise<T>
  close(): Promise<void>
}

// Counts, sums and amounts travel as numbers, whichever database answers.
const numeric = [pg.types.builtins.INT8, pg.types.builtins.NUMERIC]

interface Connection extends Pick<Db, 'transaction'> {
  close(): Promise<void>
}

const connectServer = (address: string): Connection => {
  for (const type of numeric) pg.types.setTypeParser(type, Number)
  const pool = new pg.Pool({
    connectionString: address,
    connectionTimeoutMillis: 30_000,
    statement_timeout: 60_000,
    lock_timeout: 30_000,
    idle_in_transaction_session_timeout: 120_000,
    keepAlive: true,
  })
  // Unheard, the error of a connection that breaks would end the server. Whoever uses it learns of it by his query.
  pool.on('error', error => console.error('database', error.message))
  pool.on('connect', client => client.on('error', () => {}))
  return {
    // Given the pool, the query builder would keep a connection for good on which "begin" fails.
    transaction: async work => {
      const client = await pool.connect()
      return (drizzlePg(client) as unknown as Db).transaction(work).finally(() => client.release())
    },
    close: () => pool.end(),
  }
}

const connectEmbedded = async (folder: string, durable: boolean): Promise<Connection> => {
  const client = await openEmbedded(folder, { durable, numeric })
  const db = drizzlePglite({ client: client as unknown as PGlite }) as unknown as Db
  // Nothing else tells the embedded database how its tables have grown, and it plans its queries by that.
  const takeStock = () => void client.query('vacuum analyze').catch(() => {})
  const rounds = [setTimeout(takeStock, 30_000), setInterval(takeStock, 3_600_000)]
  rounds.forEach(round => round.unref())
  return {
    transaction: work => db.transaction(work),
    close: async () => {
      rounds.forEach(clearTimeout)
      await client.close()
    },
  }
}

/** Opens a PostgreSQL server by its address, or the embedded database in a folder; only tests do without `durable`. */
export const openDatabase = async (address: string, { durable = true } = {}): Promise<Database> => {
  const db = /^postgres(ql)?:/.test(address) ? connectServer(address) : await connectEmbedded(address, durable)
  const { close } = db
  await bringInLine(db).catch(async error => {
    await close()
    throw error
  })
  return {
    tenant: (tenant, work) =>
      db.transaction(async transaction => {
        // Compiling a large query to machine code takes longer than it saves.
        await transaction.execute(sql`select set_config('role', ${role}, true),
          set_config('app.tenant', ${String(tenant)}, true), set_config('jit', 'off', true)`)
        return work(transaction as unknown as Db)
      }),
    system: work => db.transaction(transaction => work(transaction as unknown as Db)),
    close,
  }
}
