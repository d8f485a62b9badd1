import { PGlite } from '@electric-sql/pglite'
import { sql, type ExtractTablesWithRelations } from 'drizzle-orm'
import { drizzle as drizzlePg } from 'drizzle-orm/node-postgres'
import type { PgDatabase, PgQueryResultHKT } from 'drizzle-orm/pg-core'
import { drizzle as drizzlePglite } from 'drizzle-orm/pglite'
import { mkdirSync } from 'node:fs'
import pg from 'pg'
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
const numeric = { [pg.types.builtins.INT8]: Number, [pg.types.builtins.NUMERIC]: Number }

const connect = async (address: string) => {
  if (/^postgres(ql)?:/.test(address)) {
    for (const [type, read] of Object.entries(numeric)) pg.types.setTypeParser(Number(type), read)
    const pool = new pg.Pool({ connectionString: address })
    // A connection that breaks while nobody uses it is replaced; unheard, its error would end the server.
    pool.on('error', error => console.error('database', error.message))
    return { db: drizzlePg(pool) as unknown as Db, close: () => pool.end() }
  }
  mkdirSync(address, { recursive: true })
  const client = await PGlite.create({ dataDir: address, parsers: numeric })
  // Nothing else tells the embedded database how its tables have grown, and it plans its queries by that.
  const takeStock = () => void client.exec('vacuum analyze').catch(() => {})
  const rounds = [setTimeout(takeStock, 30_000), setInterval(takeStock, 3_600_000)]
  rounds.forEach(round => round.unref())
  return {
    db: drizzlePglite(client) as unknown as Db,
    close: async () => {
      rounds.forEach(clearTimeout)
      await client.close()
    },
  }
}

/** Opens a PostgreSQL server by its address, or the embedded database in a folder. */
export const openDatabase = async (address: string): Promise<Database> => {
  const { db, close } = await connect(address)
  await bringInLine(db).catch(async error => {
    await close()
    throw error
  })
  return {
    tenant: (tenant, work) =>
      db.transaction(async transaction => {
        await transaction.execute(
          sql`select set_config('role', ${role}, true), set_config('app.tenant', ${String(tenant)}, true)`,
        )
        return work(transaction as unknown as Db)
      }),
    system: work => db.transaction(transaction => work(transaction as unknown as Db)),
    close,
  }
}
