import { once } from 'node:events'
import { createServer } from 'node:net'

/** A problem that the person who runs the suite must solve. The message explains it in a sentence. */
export class CannotStart extends Error {}

const faults: [RegExp, (detail: string) => string][] = [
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
      `The user in DATABASE_URL may do too little (${detail}). Let him create roles, and make the database his own.`,
  ],
  [
    /^(EACCES|EPERM|EROFS|ENOENT|ENOTDIR|EEXIST)$/,
    detail => `Nothing can be written there (${detail}). Make the folder writable, or choose another with DATA_DIR.`,
  ],
  [
    /^(57P0\d|08\d{3}|ECONNRESET|EPIPE)$|^Connection terminated/,
    detail => `The database server has gone away (${detail}). Start it, then try again.`,
  ],
  [/^(ENOSPC|53100)$/, detail => `The disk is full (${detail}).`],
]

/** Turns an error of the database or folder into a sentence that says what to do. */
export const throwExplained = (error: any): never => {
  const { code, message } = error.cause ?? error
  const [, sentence] = faults.find(([names]) => names.test(code ?? message)) ?? []
  throw sentence && !(error instanceof CannotStart) ? new CannotStart(sentence(message || code)) : error
}

export const giveUp = (error: unknown): never => {
  console.error(error instanceof CannotStart ? error.message : error)
  process.exit(1)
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
