import { is, SQL, sql } from 'drizzle-orm'
import { createApp } from '../core/app'
import { inBackground, type Context } from '../core/context'
import { openDatabase, type Database } from '../core/database'
import { endpoints } from '../modules'
import { serverSettings } from '../settings'
import { newCompany, type Answer } from './company'
import { copyData, temporaryFolder } from './data'
import { dropDatabases, newDatabase } from './postgres'
import { keptData, prepare } from './prepared'

export const print = (name: string, value: number, unit: string, remark = '') =>
  console.log(`  ${name.padEnd(64)}${value.toFixed(unit === 'ms' ? 1 : 0).padStart(8)} ${unit}${remark}`)

/** Of 15 runs, or of at least 3 where they are slow. */
const median = async (work: (run: number) => Promise<unknown>) => {
  const taken: number[] = []
  for (const end = performance.now() + 5000; taken.length < 15 && (taken.length < 3 || performance.now() < end);) {
    const started = performance.now()
    await work(taken.length)
    taken.push(performance.now() - started)
  }
  return taken.sort((a, b) => a - b)[Math.floor(taken.length / 2)]
}

interface Measure {
  /** The bare SQL that does the same, run in one transaction that is then taken back. */
  baseline?: SQL | SQL[]
  /** Milliseconds that the figure should stay under. */
  atMost?: number
}

const kit = async (database: Database) => {
  const company = await newCompany(database, createApp(database, endpoints))

  const bare = (statements: SQL[]) => {
    const takenBack = new Error()
    return database
      .tenant(company.tenant.id, async db => {
        for (const statement of statements) await db.execute(statement)
        throw takenBack
      })
      .catch(error => (error === takenBack ? undefined : Promise.reject(error)))
  }

  return {
    ...company,

    /** Stores the rows to measure on, each step in a transaction of its own, and lets the database take stock of them. */
    async fill(...steps: (SQL | ((context: Context) => Promise<unknown>))[]) {
      for (const step of steps) {
        await inBackground(company, async context => (is(step, SQL) ? context.db.execute(step) : step(context)))
        await database.system(db => db.execute(sql`analyze`))
      }
    },

    /** Prints how long the work takes. A request that is refused ends the bench, since refusing is always quick. */
    async figure(name: string, work: (run: number) => Promise<unknown>, { baseline, atMost }: Measure = {}) {
      const taken = await median(async run => {
        const { status = 200, body } = ((await work(run)) ?? {}) as Partial<Answer>
        if (status >= 400) throw new Error(`${name}: ${status} ${JSON.stringify(body)}`)
      })
      const least = baseline && (await median(() => bare([baseline].flat())))
      const compared = least ? `   ${(taken / least).toFixed(1)} x bare SQL (${least.toFixed(1)} ms)` : ''
      const limit = atMost ? `   ${taken > atMost ? 'OVER' : 'within'} ${atMost} ms` : ''
      print(name, taken, 'ms', compared + limit)
    },
  }
}

type Bench = (tools: Awaited<ReturnType<typeof kit>>) => Promise<void>

/** What an app's `bench.ts` exports by default. It gets a database and a company of its own. */
export const defineBench = (bench: Bench) => bench

/** On the embedded database, or with `DATABASE_URL` in a new database on that server. */
export const runBench = async (bench: Bench) => {
  serverSettings.DATA_DIR = temporaryFolder()
  const server = process.env.DATABASE_URL
  const address = server ? await newDatabase(server) : copyData(await keptData())
  if (server) await prepare(address)
  const database = await openDatabase(address)
  try {
    await bench(await kit(database))
  } finally {
    await database.close()
    if (server) await dropDatabases(server, address)
  }
}
