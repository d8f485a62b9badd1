import { setTimeout as pause } from 'node:timers/promises'
import { serverSettings } from '../settings'
import type { Context } from './context'
import { readCredentials } from './credentials'
import { networkOf } from './network'
import { fairTurns } from './turns'

type Caller = Pick<Context, 'address' | 'token'>

/** A caller may send anything as his token, also an address, and a program writes its name in many ways. */
const loginOf = ({ token = '' }: Caller) => {
  const { id, key } = readCredentials(token) ?? {}
  return id ? `program ${id} ${key}` : `login ${token}`
}
const placeOf = (caller: Caller) => `from ${networkOf(caller)}`

/**
 * The logins that were lately used and the network addresses from which that was, each with the line in which it stands. The
 * latest stand last.
 */
const acquainted = new Map<string, string>()
const most = 20_000

const remember = (name: string, line: string) => {
  acquainted.delete(name)
  acquainted.set(name, line)
  if (acquainted.size > most) acquainted.delete(acquainted.keys().next().value!)
}

const lineOf = (caller: Caller) => acquainted.get(loginOf(caller)) ?? acquainted.get(placeOf(caller))

/** Call it for somebody whose login is valid. All logins of one user stand in one line, and so do all of one program. */
export const rememberCaller = (caller: Caller & { user?: { id: number }; api_client?: { id: number } }) => {
  const { user, api_client } = caller
  remember(placeOf(caller), placeOf(caller))
  remember(loginOf(caller), user ? `user ${user.id}` : `program ${api_client?.id}`)
}

/** Call it for somebody whose login is not valid any more. He no longer stands in the line of its user. */
export const forgetLogin = (caller: Caller) => void acquainted.delete(loginOf(caller))

/**
 * Lets callers take turns. Those who call from where nobody has logged in do so among themselves: to the others they are one
 * caller, who sends only so many `strangers` at a time.
 */
const turnsOfCallers = ({ all, strangers, ofOne }: { all: number; strangers: number; ofOne?: number }) => {
  const amongAll = fairTurns({ all, ofOne })
  const amongStrangers = fairTurns({ all: strangers, ofOne })
  return <T>(caller: Caller, work: () => Promise<T>) => {
    const line = lineOf(caller)
    // After a restart, a whole office is unknown. Whoever is recognized meanwhile costs the others there nothing.
    const isHis = () => lineOf(caller) === line
    if (line) return amongAll(line, work, isHis)
    return amongStrangers(placeOf(caller), () => amongAll('strangers', work, isHis), isHis)
  }
}

/** The embedded database runs one transaction at a time. A second one would wait there for a slow one, and be charged with it. */
const forDatabase = turnsOfCallers(
  serverSettings.DATABASE_URL ? { all: 10, strangers: 3, ofOne: 3 } : { all: 1, strangers: 1 },
)

/** The transactions of a caller wait here until it is his turn. */
export const inLineOf =
  (caller: Caller) =>
  <T>(work: () => Promise<T>) =>
    forDatabase(caller, work)

const forLargeRequests = turnsOfCallers({ all: 12, strangers: 3, ofOne: 3 })
/** Milliseconds after which a large request gives its place to the next, because it may come over a slow line. */
const longestHold = 5000

/** Large requests are kept in memory until they are answered, so only some of them are read at a time. */
export const withLargeRequest = async <T>(caller: Caller, work: () => Promise<T>) => {
  let answer!: Promise<T>
  await forLargeRequests(caller, () => {
    answer = work()
    return Promise.race([answer.catch(() => {}), pause(longestHold, undefined, { ref: false })])
  })
  return answer
}

const beginnings = turnsOfCallers({ all: 1, strangers: 1 })
const whatElseWaits = () => new Promise<void>(resolve => void setImmediate(resolve))

/** Requests and messages begin one after the other, and the server does what else waits in between. */
export const beginInTurn = (caller: Caller) => beginnings(caller, whatElseWaits)
