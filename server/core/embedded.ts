import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { Worker } from 'node:worker_threads'
import { oneAtATime, workerFile } from './workers'

interface QueryOptions {
  rowMode?: 'array' | 'object'
  /** The query builder reads these types itself. */
  parsers?: Record<number, unknown>
}

/**
 * The embedded database in a thread of its own, so that files and websockets do not wait for a slow query. It has one
 * connection, on which transactions take turns. `numeric` are the types to read as numbers.
 */
export const openEmbedded = async (folder: string, { durable = true, numeric = [] as number[] } = {}) => {
  mkdirSync(folder, { recursive: true })
  // An error of the thread is left unheard on purpose: it ends the server, which can do nothing without its data.
  const worker = new Worker(workerFile('database'), { workerData: { folder, durable, numeric }, execArgv: [] })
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
  const query = (text: string, params: unknown[] = [], { rowMode, parsers = {} }: QueryOptions = {}) =>
    ask({ kind: 'query', text, params, rowMode, unparsed: Object.keys(parsers) })

  const inTurn = oneAtATime()
  return {
    query: (...given: Parameters<typeof query>) => inTurn(() => query(...given)),

    transaction: <T>(work: (client: { query: typeof query }) => Promise<T>) =>
      inTurn(async () => {
        let open = true
        // A query that comes late would run in the next transaction, perhaps of another tenant.
        const own: typeof query = (...given) =>
          open ? query(...given) : Promise.reject(new Error('The transaction has ended'))
        await query('begin')
        try {
          const result = await work({ query: own }).finally(() => (open = false))
          await query('commit')
          return result
        } catch (error) {
          await query('rollback')
          throw error
        }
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
