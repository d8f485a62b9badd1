import { setTimeout as pause } from 'node:timers/promises'
import { serverSettings } from '../settings'
import type { Context } from './context'
import { networkOf } from './network'
import { fairTurns } from './turns'

type Caller = Pick<Context, 'address' | 'token'>

/** The logins that were lately used, and the network addresses from which that was. The latest stand last. */
const acquainted = new Set<string>()
const most = 20_000

const remember = (name: string) => {
  acquainted.delete(name)
  acquainted.add(name)
  if (acquainted.size > most) acquainted.delete(acquainted.values().next().value!)
}

/** Call it for somebody whose login is valid. */
export const rememberCaller = ({ token, ...caller }: Caller) => {
  remember(networkOf(caller))
  if (token) remember(token)
}

/** Lets callers take turns. Those who call from where nobody has logged in have places of their own, and few of them. */
const turnsOfCallers = (places: { acquaintances: number; strangers: number; ofOne?: number }) => {
  const { acquaintances, strangers, ofOne } = places
  const amongAcquaintances = fairTurns({ all: acquaintances, ofOne })
  const amongStrangers = fairTurns({ all: strangers, ofOne })
  return <T>(caller: Caller, work: () => Promise<T>) => {
    const line = caller.token && acquainted.has(caller.token) ? caller.token : networkOf(caller)
    return acquainted.has(line) ? amongAcquaintances(line, work) : amongStrangers(line, work)
  }
}

/** The embedded database runs one transaction at a time, and the next one should be there when it is free. */
const forDatabase = turnsOfCallers(
  serverSettings.DATABASE_URL ? { acquaintances: 10, strangers: 3, ofOne: 3 } : { acquaintances: 2, strangers: 1 },
)

/** The transactions of a caller wait here until it is his turn. */
export const inLineOf =
  (caller: Caller) =>
  <T>(work: () => Promise<T>) =>
    forDatabase(caller, work)

const forLargeRequests = turnsOfCallers({ acquaintances: 8, strangers: 4, ofOne: 2 })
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

const beginnings = turnsOfCallers({ acquaintances: 1, strangers: 1 })
const whatElseWaits = () => new Promise<void>(resolve => void setImmediate(resolve))

/** Requests and messages begin one after the other, and the server does what else waits in between. */
export const beginInTurn = (caller: Caller) => beginnings(caller, whatElseWaits)
