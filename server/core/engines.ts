import { once } from 'node:events'
import { mkdirSync, renameSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import { Worker } from 'node:worker_threads'
import { plannedByValues } from './plans'
import { workerFile } from './workers'

export interface EngineOptions {
  folder: string
  durable: boolean
  /** The types to read as numbers. */
  numeric: number[]
}

/** What does the work of an embedded database, one order after the other. */
interface Engine {
  ask(order: object): Promise<any>
  close(): Promise<void>
}

/** In a thread of its own, so that files and websockets do not wait for a slow query. */
export const startApart = async (options: EngineOptions): Promise<Engine> => {
  mkdirSync(options.folder, { recursive: true })
  // An error of the thread is left unheard on purpose: it ends the server, which can do nothing without its data.
  const workerData = { ...options, plannedByValues }
  const worker = new Worker(workerFile('database'), { workerData, execArgv: [] })
  await once(worker, 'message')
  let take: (answer: { result?: unknown; error?: object }) => void
  worker.on('message', answer => take(answer))
  worker.unref()
  const ask: Engine['ask'] = order =>
    new Promise((resolve, reject) => {
      take = ({ result, error }) => {
        worker.unref()
        if (error) reject(Object.assign(new Error(), error))
        else resolve(result)
      }
      worker.postMessage(order)
      worker.ref()
    })
  return {
    ask,
    close: async () => {
      await ask({ kind: 'close' })
      await worker.terminate()
    },
  }
}

/**
 * A new database is made in this thread and in memory: that takes tens of thousands of queries, each of which saves the way to
 * another thread and to the disk. Its folder is there once it is closed, so a start that is broken off leaves nothing half made.
 */
export const startNew = async ({ folder, numeric }: EngineOptions): Promise<Engine> => {
  const { openEngine } = await import(/* @vite-ignore */ pathToFileURL(workerFile('engine')).href)
  const ask = await openEngine({ numeric, plannedByValues })
  return {
    ask,
    close: async () => {
      const place = `${folder}.new`
      await ask({ kind: 'keepIn', place })
      renameSync(place, folder)
    },
  }
}
