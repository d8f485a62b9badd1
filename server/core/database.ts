import type { PGlite } from '@electric-sql/pglite'
import { is, sql, type SQL } from 'drizzle-orm'
import { NodePgSession, NodePgTransaction } from 'drizzle-orm/node-postgres'
import { PgDialect } from 'drizzle-orm/pg-core'
import { PgliteSession, PgliteTransaction } from 'drizzle-orm/pglite'
import pg from 'pg'
import type { Db } from './db'
import { commitOrRollBack, openEmbedded } from './embedded'
import { cleanUp, followGrowth } from './growth'
import { endLostConnections } from './lost-connections'
import { updateTables, type Filling } from './migration'
import { namesOfStatements } from './plans'
import { role } from './schema'
import { explained, logFailure, throwExplained, type Tell } from './start'
import { keepingSelections } from './selection'
import { oneAtATime } from './workers'

export type { Db }

export interface Database {
  /** One transaction that sees only this tenant's records. */
  tenant<T>(tenant: number, work: (db: Db) => Promise<T>): Promise<T>
  /** One transaction of the system itself, over all tenants. */
  system<T>(work: (db: Db) => Promise<T>): Promise<T>
  close(): Promise<void>
}

// Counts, sums and amounts travel as numbers, whichever database answers.
const numeric = [pg.types.builtins.INT8, pg.types.builtins.NUMERIC]

interface Connection {
  /** The statements of `begin` travel with the first query, because every request waits for them. */
  transaction<T>(work: (db: Db) => Promise<T>, begin?: string): Promise<T>
  close(): Promise<void>
}

const dialect = keepingSelections(new PgDialect())

const connectServer = (address: string): Connection => {
  for (const type of numeric) pg.types.setTypeParser(type, Number)
  const lost = endLostConnections(address)
  const pool = new pg.Pool({
    connectionString: address,
    application_name: 'Quorvantis',
    connectionTimeoutMillis: 30_000,
    statement_timeout: 60_000,
    lock_timeout: 30_000,
    idle_in_transaction_session_timeout: 120_000,
    keepAlive: true,
    keepAliveInitialDelayMillis: 10_000,
    onConnect: client => lost.met(client),
  })
  const nameOf = namesOfStatements()
  // Without a listener, a broken connection would end the server. Whoever uses the connection gets the error from his
  // query.
  pool.on('error', error => logFailure('database', explained(error)))
  const broken = new WeakSet<pg.ClientBase>()
  pool.on('connect', client => {
    client.on('error', () => broken.add(client))
    client.on('end', () => broken.add(client))
  })
  return {
    transaction: async (work, begin = 'begin') => {
      const client = await pool.connect().catch(throwExplained)
      const inTurn = oneAtATime()
      let ended = false
      const query = async (given: pg.QueryConfig, values: unknown[]) => {
        // A query that comes too late would run in the next transaction, perhaps of another tenant.
        if (ended) throw new Error('The transaction has ended')
        return inTurn(() => lost.watch(client, client.query({ ...given, name: nameOf(given.text) }, values)))
      }
      const end = (statement: string) => {
        ended = true
        return inTurn(() => lost.watch(client, client.query(statement)))
      }
      const own: pg.PoolClient = Object.create(client, { query: { value: query } })
      const db = new NodePgTransaction(dialect, new NodePgSession(own, dialect, undefined), undefined)
      const begun = () => lost.watch(client, client.query(begin)).then(() => work(db as unknown as Db))
      return commitOrRollBack(begun, end)
        .catch(error => {
          throw broken.has(client) ? explained(error) : error
        })
        .finally(() => client.release())
    },
    close: async () => {
      lost.close()
      await pool.end()
    },
  }
}

const connectEmbedded = async (folder: string, durable: boolean): Promise<Connection> => {
  const client = await openEmbedded(folder, { durable, numeric })
  const mayHaveGrown = followGrowth(client)
  const tidy = () => void cleanUp(client, folder).catch(() => {})
  const rounds = [setTimeout(tidy, 30_000), setInterval(tidy, 3_600_000)]
  rounds.forEach(round => round.unref())
  return {
    transaction: (work, begin) => {
      const done = client.transaction(own => {
        const session = new PgliteSession(own as unknown as PGlite, dialect, undefined)
        return work(new PgliteTransaction(dialect, session, undefined) as unknown as Db)
      }, begin)
      return done.finally(mayHaveGrown)
    },
    close: async () => {
      rounds.forEach(clearTimeout)
      await client.close()
    },
  }
}

/** The rows of a query that is written in SQL: sql<{ total: number }>`…`. */
export const rowsOf = async <Row>(db: Db, query: SQL<Row>) =>
  ((await db.execute(query)) as unknown as { rows: Row[] }).rows

const { TIMESTAMP, TIMESTAMPTZ } = pg.types.builtins

/** "2026-12-27 16:03:47+00" in the form that JSON uses. */
const momentInJson = (moment: string) => {
  const [day, time] = moment.split(' ')
  return `${day}T${time}${/[+-]\d\d$/.test(time) ? ':00' : ''}`
}

const listOf = (type: number, read = (entry: any): unknown => entry) => {
  const parse = pg.types.getTypeParser(type)
  return (text: string) => parse(text).map((entry: unknown) => entry && read(entry))
}
const [texts, numbers, wholeNumbers] = [1009, 1231, 1016]

/** Converts types that a database server still sends as text. */
const asInJson: Record<number, (value: any) => unknown> = {
  [TIMESTAMP]: momentInJson,
  [TIMESTAMPTZ]: momentInJson,
  [numbers]: listOf(numbers),
  [wholeNumbers]: (entries: (string | null)[]) => entries.map(entry => entry && Number(entry)),
  // Lists of days and lists of moments.
  1182: listOf(texts),
  1115: listOf(texts, momentInJson),
  1185: listOf(texts, momentInJson),
}

/**
 * The same rows as JSON, where numbers and dates have one form whatever the database. A database server is much faster
 * at sending many rows than at writing them as JSON; the embedded database is fastest with one text.
 */
export const jsonRowsOf = async <Row>(db: Db, query: SQL<Row>): Promise<Row[]> => {
  if (!is(db, NodePgTransaction)) {
    const all = sql<{ rows: string | null }>`select json_agg(found)::text as rows from (${query}) found`
    return JSON.parse((await rowsOf(db, all))[0].rows ?? '[]')
  }
  const { rows, fields } = (await db.execute(query)) as unknown as pg.QueryResult<Record<string, any>>
  for (const { name, dataTypeID } of fields) {
    const read = asInJson[dataTypeID]
    if (read) for (const row of rows) row[name] &&= read(row[name])
  }
  return rows as Row[]
}

export const isServerAddress = (address: string) => /^postgres(ql)?:/.test(address)

interface Opening {
  /** Whether changes are safely on the disk. Only tests go without. */
  durable?: boolean
  /** What a new database contains from the start. */
  fill?: Filling
  tell?: Tell
}

/** Connects to a PostgreSQL server by its address, or opens the embedded database in a folder. */
export const openDatabase = async (
  address: string,
  { durable = true, fill, tell }: Opening = {},
): Promise<Database> => {
  const db = isServerAddress(address) ? connectServer(address) : await connectEmbedded(address, durable)
  const { close } = db
  await updateTables(db, fill, tell).catch(async error => {
    await close()
    throw error
  })
  // Compiling a large query takes longer than the compiled query saves.
  const settings = `set local role ${role}; set local jit = off`
  return {
    tenant: (tenant, work) => db.transaction(work, `begin; ${settings}; set local app.tenant = ${Number(tenant)}`),
    system: work => db.transaction(work),
    close,
  }
}
