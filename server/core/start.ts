import { DrizzleQueryError } from 'drizzle-orm'
import { once } from 'node:events'
import { createServer } from 'node:net'
import { resolve } from 'node:path'
import { serverSettings } from '../settings'
import { role } from './schema'

/** A problem that the person who runs the suite must solve. The message explains it in a sentence. */
export class CannotStart extends Error {}

const dataFolder = () => `the data folder "${resolve(serverSettings.DATA_DIR)}"`

const faults: [RegExp, (detail: string) => string][] = [
  [
    /^timeout exceeded/,
    detail =>
      `No connection to the database came free in time (${detail}). Its server is overloaded or does not answer.`,
  ],
  [
    /^53300$/,
    detail =>
      `The database server has no connection left (${detail}). Set its max_connections to 12 for each process of the suite and some to spare.`,
  ],
  [
    /^(ECONNREFUSED|ENOTFOUND|EAI_AGAIN|ETIMEDOUT|EHOSTUNREACH|ENETUNREACH)$|timeout/,
    detail => `No database server answers there (${detail}). Start it, or correct DATABASE_URL.`,
  ],
  [
    /^(28|SASL)/,
    detail => `The database server refuses this login (${detail}). Correct name and password in DATABASE_URL.`,
  ],
  [/^3D000$/, detail => `There is no such database (${detail}). Create it, or correct DATABASE_URL.`],
  [
    /^42501$/,
    detail =>
      `The user in DATABASE_URL may do too little (${detail}). Let him create roles, and make the database his own. If another installation on this server has made the role ${role}, a superuser can grant it to him.`,
  ],
  [
    /^(EACCES|EPERM)$/,
    detail =>
      `The user who runs the suite may not do that (${detail}). Make him the owner of ${dataFolder()} and of all in it, or choose another with DATA_DIR.`,
  ],
  [
    /^(EROFS|ENOENT|ENOTDIR|EEXIST)$/,
    detail => `Nothing can be written there (${detail}). Make the folder writable, or choose another with DATA_DIR.`,
  ],
  [
    /^(57P0\d|08\d{3}|ECONNRESET|EPIPE)$|^Connection terminated|^Client has encountered a connection error/,
    detail => `The database server has gone away (${detail}). Start it, then try again.`,
  ],
  [
    /^(PG_VERSION is missing|PGlite failed to initialize|Aborted\(\))/,
    () =>
      `The database in ${dataFolder()} is damaged or incomplete, or of another version of the suite. Keep that folder, and put your last backup in its place.`,
  ],
  [/^ENOSPC$/, detail => `The disk with ${dataFolder()} is full (${detail}).`],
  [
    /^53100$/,
    detail => `The disk with ${serverSettings.DATABASE_URL ? 'the database' : dataFolder()} is full (${detail}).`,
  ],
]

/** Turns an error of the database or folder into a sentence that says what to do. */
export const explained = (error: any): unknown => {
  const { code, message } = error.cause ?? error
  const [, sentence] = faults.find(([names]) => names.test(code ?? message)) ?? []
  return sentence && !(error instanceof CannotStart) ? new CannotStart(sentence(message || code)) : error
}

/** Whether a change failed only because there is no room for it. */
export const isForRoom = (error: any) => ['ENOSPC', '53100'].includes((error?.cause ?? error)?.code)

/**
 * An error as it may be kept and logged. What the database has refused are customers' data, so its error names the table
 * and the reason in place of the values.
 */
export const withoutValues = (error: unknown) => {
  if (!(error instanceof DrizzleQueryError)) return error
  const { code, table, message } = (error.cause ?? {}) as { code?: string; table?: string; message?: string }
  // What does not fit into a column is quoted.
  const reason = /^22/.test(code ?? '') ? message?.replace(/"[^]*"/, '"…"') : message
  const place = table ?? /\b(?:into|update|from) "(\w+)"/.exec(error.query)?.[1]
  const told = new Error(
    `${place ? `The database refused a query of ${place}` : 'The database refused a query'}: ${reason}`,
  )
  const [, way] = error.stack!.split(error.message)
  return Object.assign(told, { code, stack: `${told}${way ?? ''}` })
}

export const throwExplained = (error: unknown): never => {
  throw explained(error)
}

/** Milliseconds after which long work says how far it is, again and again. */
const patience = 5000

/** Who starts the suite reads this. */
export type Tell = (news: string) => void

/** Does work that may take long. While it lasts, it is told where that stands. */
export const tellingHowFar = async <T>(tell: Tell | undefined, place: () => string, work: () => Promise<T>) => {
  const telling = setInterval(() => tell?.(`  ${place()}`), patience)
  return work().finally(() => clearInterval(telling))
}

export const giveUp = (failure: unknown): never => {
  const error = explained(failure)
  console.error(error instanceof CannotStart ? error.message : withoutValues(error))
  process.exit(1)
}

/** Least milliseconds between two lines about the same. */
const pauseOfLines = 60_000
const lastTold = new Map<string, number>()

/**
 * Logs a failure of the running server. While its database is away or its disk is full, every request fails for the same
 * reason: that is one line a minute, without the place where it was met.
 */
export const logFailure = (place: string, failure: unknown) => {
  const error = isForRoom(failure) ? explained(failure) : failure
  if (!(error instanceof CannotStart)) return console.error(place, withoutValues(error))
  const [kind] = error.message.split('(')
  if (Date.now() - (lastTold.get(kind) ?? -Infinity) < pauseOfLines) return
  lastTold.set(kind, Date.now())
  console.error(error.message)
}

/**
 * Runs before the first start makes a company. Its passwords are printed only once, and a start without a free port
 * prints none.
 */
export const checkPort = async (port: number, host: string) => {
  const probe = createServer()
  try {
    await once(probe.listen(port, host), 'listening')
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    if (code === 'EADDRINUSE') throw new CannotStart(`Port ${port} is in use. Choose another with PORT.`)
    throw new CannotStart(`The suite cannot listen there (${message}). Correct PORT and HOST.`)
  }
  probe.close()
  await once(probe, 'close')
}
