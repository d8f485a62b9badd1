import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { Worker } from 'node:worker_threads'
import { plannedByValues } from './plans'
import { oneAtATime, workerFile } from './workers'

interface QueryOptions {
  /** Statements that run before it, of which it must not do without any. */
  opening?: string
  rowMode?: 'array' | 'object'
  /** The query builder reads these types itself. */
  parsers?: Record<number, unknown>
}

/** Stores what the work has done once it is through, or takes all of it back. */
export const committed = async <T>(work: () => Promise<T>, run: (statement: string) => Promise<unknown>) => {
  try {
    const result = await work()
    await run('commit')
    return result
  } catch (error) {
    await run('rollback')
    throw error
  }
}

/**
 * The embedded database in a thread of its own, so that files and websockets do not wait for a slow query. It has one
 * connection, on which transactions take turns. `numeric` are the types to read as numbers.
 */
export const openEmbedded = async (folder: string, { durable = true, numeric = [] as number[] } = {}) => {
  mkdirSync(folder, { recursive: true })
  // An error of the thread is left unheard on purpose: it ends the server, which can do nothing without its data.
  const worker = new Worker(workerFile('database'), {
    workerData: { folder, durable, numeric, plannedByValues },
    execArgv: [],
  })
  await once(worker, 'message')
  worker.unref()

  let closed = false
  const oneByOne = oneAtATime()
  const ask = (order: object) =>
    oneByOne(async () => {
      if (closed) throw new Error('The database is closed')
      worker.postMessage(order)
      worker.ref()
      const [{ result, error }] = await once(worker, 'message').finally(() => worker.unref())
      if (error) throw Object.assign(new Error(), error)
      return result
    })
  const query = (text: string, params: unknown[] = [], { parsers = {}, ...options }: QueryOptions = {}) =>
    ask({ kind: 'query', text, params, ...options, unparsed: Object.keys(parsers) })

  const inTurn = oneAtATime()
  return {
    query: (...given: Parameters<typeof query>) => inTurn(() => query(...given)),

    /** It begins with its first query, which saves the way of a message. */
    transaction: <T>(work: (client: { query: typeof query }) => Promise<T>, begin = 'begin') =>
      inTurn(() => {
        let begun = false
        let ended = false
        const own: typeof query = async (text, params, options) => {
          // A query that comes late would run in the next transaction, perhaps of another tenant.
          if (ended) throw new Error('The transaction has ended')
          const opening = begun ? undefined : begin
          begun = true
          return query(text, params, { ...options, opening })
        }
        const end = async (statement: string) => {
          ended = true
          if (begun) await ask({ kind: 'run', text: statement })
        }
        return committed(() => work({ query: own }), end)
      }),

    /** How often it has waited for the disk. */
    syncs: (): Promise<number> => ask({ kind: 'syncs' }),

    close: () =>
      inTurn(async () => {
        if (closed) return
        await ask({ kind: 'close' })
        closed = true
        await worker.terminate()
      }),
  }
}
