import { is, SQL, sql } from 'drizzle-orm'
import { createApp } from '../core/app'
import { inBackground, type Context } from '../core/context'
import { openDatabase, type Database } from '../core/database'
import { get } from '../core/endpoint'
import { endpoints } from '../modules'
import { serverSettings } from '../settings'
import { newCompany, type Answer } from './company'
import { copyData, temporaryFolder } from './data'
import { dropDatabases, newDatabase } from './postgres'
import { keptData, prepare } from './prepared'

const misses: string[] = []

interface Remarks {
  atMost?: number
  atLeast?: number
  /** What the figure is compared with, and whether exceeding that already counts as a miss. */
  compared?: string
  missed?: boolean
}

export const print = (
  name: string,
  value: number,
  unit: string,
  { atMost, atLeast, compared = '', missed = false }: Remarks = {},
) => {
  const over = value > (atMost ?? Infinity)
  const under = value < (atLeast ?? 0)
  const verdict = over ? 'OVER' : under ? 'UNDER' : 'within'
  const limit = atMost === undefined && atLeast === undefined ? '' : `   ${verdict} ${atMost ?? atLeast} ${unit}`
  const line = `  ${name.padEnd(64)}${value.toFixed(unit === 'ms' ? 1 : 0).padStart(8)} ${unit}${compared}${limit}`
  console.log(line)
  if (over || under || missed) misses.push(line)
}

/** Prints the missed limits at the end of a bench, so that nobody has to search for them. */
export const printMisses = () =>
  console.log(misses.length ? `\nOutside their limits:\n${misses.join('\n')}` : '\nAll within their limits')

/**
 * Medians of 15 rounds, or of at least 3 if a round is slow. The works run in turns, so that other load on the machine
 * affects them equally.
 */
const medians = async (works: ((run: number) => Promise<unknown>)[]) => {
  const taken = works.map((): number[] => [])
  const end = performance.now() + works.length * 5000
  for (let run = 0; run < 15 && (run < 3 || performance.now() < end); run++)
    for (const [place, work] of works.entries()) {
      const started = performance.now()
      await work(run)
      taken[place].push(performance.now() - started)
    }
  return taken.map(times => times.sort((a, b) => a - b)[Math.floor(times.length / 2)])
}

interface Measure {
  /** Plain SQL that does the same. It runs in one transaction, which is then rolled back. */
  baseline?: SQL | SQL[]
  /** How many times as long as the plain SQL it may take, not counting the time of an empty request. */
  atMostTimes?: number
  /** The limit in milliseconds. */
  atMost?: number
}

const compare = (taken: number, bare: number, request: number, atMostTimes = Infinity) => {
  const ratio = taken / bare
  const own = Math.max(0, taken - request) / bare
  const missed = Math.min(ratio, own) > atMostTimes
  const alone = ratio > atMostTimes ? `, ${own.toFixed(1)} x beside the ${request.toFixed(1)} ms of any request` : ''
  const limit = atMostTimes < Infinity ? `   ${missed ? 'OVER' : 'within'} ${atMostTimes} x` : ''
  return { missed, compared: `   ${ratio.toFixed(1)} x bare SQL (${bare.toFixed(1)} ms)${alone}${limit}` }
}

const kit = async (database: Database) => {
  const nothing = get('nothing', () => null, { app: 'common' })
  const app = createApp(database, [...endpoints, nothing])
  const company = await newCompany(database, app)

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

    /** Makes another company beside the one that is measured. */
    newcomer: () => newCompany(database, app),

    /** Stores the rows for measuring, each step in its own transaction. Then the database analyzes its tables. */
    async fill(...steps: (SQL | ((context: Context) => Promise<unknown>))[]) {
      for (const step of steps) {
        await inBackground(company, async context => (is(step, SQL) ? context.db.execute(step) : step(context)))
        await database.system(db => db.execute(sql`analyze`))
      }
      // Databases do so by themselves, but not at once. It runs outside of transactions, so this one ends before.
      await database.system(async db => {
        await db.execute(sql`commit`)
        await db.execute(sql`vacuum`)
      })
    },

    /** Prints how long the work takes. A refused request ends the bench, because refusals are always fast. */
    async figure(
      name: string,
      work: (run: number) => Promise<unknown>,
      { baseline, atMostTimes, atMost }: Measure = {},
    ) {
      let bytes = 0
      const checked = async (run: number) => {
        const answer = (await work(run)) as Answer | undefined
        bytes = answer?.bytes ?? 0
        if (answer && answer.status >= 400) throw new Error(`${name}: ${answer.status} ${JSON.stringify(answer.body)}`)
      }
      const beside = baseline ? [() => bare([baseline].flat()), () => company.owner.get(nothing.path)] : []
      const [taken, least, request] = await medians([checked, ...beside])
      const compared = baseline && compare(taken, least, request, atMostTimes)
      const size = bytes > 100_000 ? `   ${(bytes / 1e6).toFixed(1)} MB` : ''
      print(name, taken, 'ms', { atMost, missed: compared?.missed, compared: `${size}${compared?.compared ?? ''}` })
    },
  }
}

export type BenchTools = Awaited<ReturnType<typeof kit>>

type Bench = (tools: BenchTools) => Promise<void>

/** What an app's `bench.ts` exports by default. It gets a database and a company of its own. */
export const defineBench = (bench: Bench) => bench

/** Uses the embedded database, or a new database on the server that `DATABASE_URL` names. */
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
