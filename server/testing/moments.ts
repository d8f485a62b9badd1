import { sql } from 'drizzle-orm'
import { vi } from 'vitest'
import { createApp } from '../core/app'
import type { Database, Db } from '../core/database'
import { role } from '../core/schema'
import { oneAtATime } from '../core/workers'
import { endpoints } from '../modules'
import { newCompany, type Answer } from './company'
import { suite } from './suite'

/** A request that changes something. */
export interface Step {
  /** What it makes has the ids of its place, however often and in whatever order it is sent. */
  place: number
  /** When it was first sent. */
  at: number
  verb: 'post' | 'put' | 'delete'
  path: string
  body?: unknown
  headers?: Record<string, string>
}

const [firstId, idsEach] = [1_000_000, 1000]
/** The place of the step that has made the record with this id. */
export const placeOf = (id: number) => Math.floor((id - firstId) / idsEach)
/** The ids of this record and of those of its kind that its step has made before it. */
export const idsUpTo = (id: number) => Array.from({ length: (id - firstId) % idsEach }, (_, before) => id - before)
/** All ids of records that steps have made, wherever they stand. */
export const idsIn = (value: unknown) =>
  (JSON.stringify(value ?? '').match(/(?<![\d.])[1-9]\d{6}(?![\d.])/g) ?? []).map(Number)

/** Runs everything in one open transaction, with a savepoint for each transaction of the server. */
const keptOpen = (outer: Db): Database => {
  const inTurn = oneAtATime()
  const within = <T>(work: (db: Db) => Promise<T>, settings: Record<string, unknown>) =>
    inTurn(() =>
      outer.transaction(async part => {
        const db = part as unknown as Db
        for (const [name, value] of Object.entries(settings))
          await db.execute(sql`select set_config(${name}, ${String(value)}, true)`)
        const done = await work(db)
        await db.execute(sql`set constraints all immediate`)
        return done
      }),
    )
  return {
    tenant: (tenant, work) =>
      // For the database, the whole transaction is one moment.
      within(work, { role, 'app.tenant': tenant, 'app.backdated': new Date().toISOString() }),
    system: work => within(work, { role: 'none' }),
    close: async () => {},
  }
}

const open = async (outer: Db) => {
  const database = keptOpen(outer)
  const here = await newCompany(database, createApp(database, endpoints))
  const { owner } = here
  const steps: Step[] = []
  let seconds = 0
  const ask = async ({ place, at, verb, path, body, headers }: Step): Promise<Answer> => {
    // Whatever is entered later has a later time, also on the same day.
    vi.setSystemTime(at + ++seconds * 1000)
    const first = firstId + place * idsEach
    await database.system(db =>
      db.execute(sql`select setval(oid::regclass, ${first}) from pg_class where relkind = 'S'`),
    )
    return verb === 'delete' ? owner.delete(path, headers) : owner[verb](path, body, headers)
  }
  const take = async (step: Omit<Step, 'place' | 'at'>) =>
    ask(steps[steps.push({ ...step, place: steps.length, at: Date.now() }) - 1])
  let moments = 0
  return {
    here: {
      ...here,
      owner: {
        ...owner,
        post: (path: string, body: unknown = {}, headers = {}) => take({ verb: 'post', path, body, headers }),
        put: (path: string, body: unknown = {}, headers = {}) => take({ verb: 'put', path, body, headers }),
        delete: (path: string, headers = {}) => take({ verb: 'delete', path, headers }),
      },
    },
    /** Everything that the owner has ever asked for. */
    steps,
    /** Sends a step again. */
    ask,
    /** Keeps this moment, and returns the way back to it. */
    async keep() {
      const [name, then] = [sql.identifier(`moment_${++moments}`), seconds]
      await outer.execute(sql`savepoint ${name}`)
      return async () => {
        seconds = then
        await outer.execute(sql`rollback to savepoint ${name}`)
      }
    },
  }
}

export type Moments = Awaited<ReturnType<typeof open>>

/** Gives a company that can go back to an earlier moment and do the same steps again, or others. */
export const withMoments = async (work: (moments: Moments) => Promise<void>) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { database } = await suite()
  const done = database.system(async outer => {
    await outer.execute(sql`savepoint beginning`)
    await work(await open(outer))
    // The next company gets the same ids.
    await outer.execute(sql`rollback to savepoint beginning`)
  })
  await done.finally(() => vi.useRealTimers())
}
