import { once } from 'node:events'
import { accessSync, constants, mkdirSync, readdirSync, renameSync, statfsSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { Worker } from 'node:worker_threads'
import { plannedByValues } from './plans'
import { giveUp } from './start'
import { workerFile } from './workers'

interface EngineOptions {
  folder: string
  durable: boolean
  /** The types that are read as numbers. */
  numeric: number[]
}

/** Runs the orders of an embedded database one after the other. */
interface Engine {
  ask(order: object): Promise<any>
  close(): Promise<void>
}

/** Bytes that the database writes at once for a new file of its log. */
const leastRoom = 16 * 2 ** 20

export const hasRoom = (folder: string) => {
  const { bavail, bsize } = statfsSync(folder)
  return bavail * bsize >= leastRoom
}

/** Fails with the name of the first file that this process may not use, as after a start by another user. */
const openAll = (folder: string) => {
  for (const name of readdirSync(folder, { recursive: true }) as string[])
    accessSync(join(folder, name), constants.R_OK | constants.W_OK)
}

/** Runs in a thread of its own, so that files and websockets do not wait for a slow query. */
export const startInThread = async (options: EngineOptions): Promise<Engine> => {
  mkdirSync(options.folder, { recursive: true })
  // Errors of the thread have no listener on purpose: they end the server, which can do nothing without its data.
  const workerData = { ...options, plannedByValues }
  const worker = new Worker(workerFile('database'), { workerData, execArgv: [] })
  /** The database itself does not say why it cannot begin or go on. */
  const reasonOf = (error: unknown) => {
    try {
      openAll(options.folder)
    } catch (closed) {
      return closed
    }
    return hasRoom(options.folder) ? error : Object.assign(new Error('no room for its log'), { code: 'ENOSPC' })
  }
  await once(worker, 'message').catch(error => {
    throw reasonOf(error)
  })
  const breakOff = () => giveUp(reasonOf(new Error('The embedded database has broken off')))
  worker.on('exit', breakOff)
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
      worker.off('exit', breakOff)
      await worker.terminate()
    },
  }
}

/**
 * Makes a new database in this thread and in memory. That takes tens of thousands of queries, and here none of them
 * waits for another thread or for the disk. Its folder appears only when the database is closed, so an interrupted
 * start leaves nothing half made.
 */
export const startInMemory = async ({ folder, numeric }: EngineOptions): Promise<Engine> => {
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
