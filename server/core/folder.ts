import { createHash, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { connect, createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { text } from 'node:stream/consumers'
import { CannotStart } from './start'

export class FolderInUse extends CannotStart {
  constructor(folder: string) {
    super(`The data folder "${folder}" is in use by another process. Stop that one, or choose another with DATA_DIR.`)
  }
}

const onWindows = process.platform === 'win32'
const pipeOf = (folder: string) =>
  `\\\\.\\pipe\\quorvantis-${createHash('sha256').update(realpathSync(folder)).digest('hex')}`

const randomName = () => randomBytes(6).toString('hex')

/** The path of a socket may have only about 100 bytes, and the path of the folder may be longer. */
const byShortPath = async <T>(folder: string, work: (path: string) => Promise<T>) => {
  if (Buffer.byteLength(folder) < 70) return work(folder)
  const link = join(tmpdir(), randomName())
  symlinkSync(realpathSync(folder), link)
  return work(link).finally(() => rmSync(link))
}

/** Connects to the process that listens there; none if it has ended or is just ending. */
const reach = async (address: string) => {
  const socket = connect(address)
  try {
    await once(socket, 'connect')
    return socket
  } catch (error) {
    if (!['ECONNREFUSED', 'ECONNRESET', 'ENOENT'].includes((error as NodeJS.ErrnoException).code!)) throw error
  }
}

/** Connects to the process that uses the folder, and removes the sockets of processes that have ended. */
const reachHolder = (folder: string, own?: string) =>
  onWindows
    ? reach(pipeOf(folder))
    : byShortPath(folder, async path => {
        for (const name of readdirSync(path).filter(name => /^in-use-\w+\.socket$/.test(name) && name !== own)) {
          const holder = await reach(join(path, name))
          if (holder) return holder
          rmSync(join(path, name), { force: true })
        }
      })

type Answer = (request: any) => Promise<unknown>

/**
 * Each process listens on a socket in the folder, which the system closes however the process ends, and only then looks
 * for others. So if two start together, at least one sees the other.
 */
const hold = async (folder: string, answer: Answer) => {
  keepPrivate(folder)
  const serve = async (socket: Socket) => {
    let request = ''
    socket.setEncoding('utf8').on('data', part => (request += part))
    await once(socket, 'end')
    socket.end(request && JSON.stringify(await answer(JSON.parse(request))))
  }
  const server = createServer({ allowHalfOpen: true }, socket => {
    socket.on('error', () => {})
    serve(socket).catch(() => socket.destroy())
  }).unref()
  const listen = (address: string) => once(server.listen(address), 'listening')

  if (onWindows) {
    await listen(pipeOf(folder)).catch(() => Promise.reject(new FolderInUse(folder)))
    return () => void server.close()
  }
  const own = `in-use-${randomName()}.socket`
  await byShortPath(folder, path => listen(join(path, own)))
  const release = () => {
    process.off('exit', release)
    server.close()
    rmSync(join(folder, own), { force: true })
  }
  process.once('exit', release)
  chmodSync(join(folder, own), 0o600)
  const holder = await reachHolder(folder, own)
  if (!holder) return release
  holder.destroy()
  release()
  throw new FolderInUse(folder)
}

/**
 * Makes the folder if need be, and keeps other accounts of the machine out of it: files of customers lie there, and
 * links for new passwords. Who has let a group in and nobody else, as for backups, has meant it. A folder that all share,
 * as /tmp, stays open: other programs need it.
 */
export const keepPrivate = (folder: string) => {
  const isNew = mkdirSync(folder, { recursive: true })
  const { mode } = statSync(folder)
  if (onWindows || !(isNew || mode & 0o007)) return
  const isShared = mode & 0o1000
  try {
    if (!isShared) return chmodSync(folder, 0o700)
  } catch {
    // It belongs to somebody else.
  }
  console.error(
    `Every account of this machine can read "${resolve(folder)}". Choose a folder of the user who runs the suite.`,
  )
}

const copiedMark = (folder: string) => resolve(folder, 'copied-to-postgresql')

/** From now on nobody opens the embedded database of this folder by mistake, while its data change elsewhere. */
export const markCopied = (folder: string) =>
  writeFileSync(copiedMark(folder), `${new Date().toISOString().slice(0, 10)}\n`)

const refuseCopied = (folder: string) => {
  const mark = copiedMark(folder)
  if (!existsSync(mark)) return
  const day = readFileSync(mark, 'utf8').trim()
  throw new CannotStart(
    `The data of this folder went to PostgreSQL on ${day}. To go on, set DATABASE_URL to the address of the database there. To go back to the data as they were on that day, delete the file "${mark}".`,
  )
}

/**
 * Makes sure that only one process uses the embedded database, since two would destroy it, and none once its data have
 * moved. Commands reach the data of a running server through this too, and get what `answer` returns.
 */
export const claimFolder = async (folder: string, answer: Answer = async () => null) => {
  const release = await hold(folder, answer)
  try {
    refuseCopied(folder)
  } catch (error) {
    release()
    throw error
  }
  return release
}

/** What the process that uses the folder answers; nothing if no process does. */
export const askRunningServer = async (folder: string, request: unknown) => {
  const holder = await reachHolder(folder)
  const answer = holder && (await text(holder.end(JSON.stringify(request))))
  return answer ? JSON.parse(answer) : undefined
}
