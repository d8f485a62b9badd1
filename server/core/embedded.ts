import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { startInThread, startInMemory } from './engines'
import { oneAtATime } from './workers'

interface QueryOptions {
  /** Statements that run before the query, in the same message. */
  opening?: string
  rowMode?: 'array' | 'object'
  /** The query builder converts these types itself. */
  parsers?: Record<number, unknown>
}

/** Commits what the work has done, or rolls all of it back if it fails. */
export const commitOrRollBack = async <T>(work: () => Promise<T>, run: (statement: string) => Promise<unknown>) => {
  try {
    const result = await work()
    await run('commit')
    return result
  } catch (error) {
    // On a broken connection this fails too, and would hide why.
    await run('rollback').catch(() => {})
    throw error
  }
}

const making = new Set<() => Promise<void>>()

/** Call it before the server accepts requests: from then on, making a new database no longer blocks it. */
export const moveApart = async () => {
  for (const move of making) await move()
}

/**
 * The embedded database. It has one connection, so transactions run one after the other. `numeric` lists the types that
 * are read as numbers.
 */
export const openEmbedded = async (folder: string, { durable = true, numeric = [] as number[] } = {}) => {
  const options = { folder, durable, numeric }
  const isNew = durable && !existsSync(folder)
  // The database would take such a folder for empty, and make a new one over its files.
  if (existsSync(folder) && readdirSync(folder).length && !existsSync(join(folder, 'PG_VERSION')))
    throw new Error('PG_VERSION is missing')
  let engine = await (isNew ? startInMemory : startInThread)(options)

  let closed = false
  const oneByOne = oneAtATime()
  const ask = (order: object) =>
    oneByOne(async () => {
      if (closed) throw new Error('The database is closed')
      return engine.ask(order)
    })
  const query = (text: string, params: unknown[] = [], { parsers = {}, ...options }: QueryOptions = {}) =>
    ask({ kind: 'query', text, params, ...options, unparsed: Object.keys(parsers) })

  const inTurn = oneAtATime()
  const move = () =>
    inTurn(async () => {
      if (!making.delete(move)) return
      await engine.close()
      engine = await startInThread(options)
    })
  if (isNew) making.add(move)
  return {
    query: (...given: Parameters<typeof query>) => inTurn(() => query(...given)),

    /** `begin` travels with the first query, which saves one message. */
    transaction: <T>(work: (client: { query: typeof query }) => Promise<T>, begin = 'begin') =>
      inTurn(() => {
        let begun = false
        let ended = false
        const own: typeof query = async (text, params, options) => {
          // A query that comes too late would run in the next transaction, perhaps of another tenant.
          if (ended) throw new Error('The transaction has ended')
          const opening = begun ? undefined : begin
          begun = true
          return query(text, params, { ...options, opening })
        }
        const end = async (statement: string) => {
          ended = true
          if (begun) await ask({ kind: 'run', text: statement })
        }
        return commitOrRollBack(() => work({ query: own }), end)
      }),

    /** How often it has written to the disk and waited for that. */
    syncs: (): Promise<number> => ask({ kind: 'syncs' }),

    close: () =>
      inTurn(async () => {
        if (closed) return
        making.delete(move)
        closed = true
        await engine.close()
      }),
  }
}
