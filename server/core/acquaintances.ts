import type { Context } from './context'
import { networkOf } from './network'
import { oneAtATime } from './workers'

/** The network addresses from which somebody has lately used a login, the latest last. */
const acquainted = new Set<string>()
const most = 10_000

export const rememberNetwork = (context: Pick<Context, 'address'>) => {
  const network = networkOf(context)
  acquainted.delete(network)
  acquainted.add(network)
  if (acquainted.size > most) acquainted.delete(acquainted.values().next().value!)
}

const amongStrangers = oneAtATime()

/**
 * A flood must not keep members waiting for the database. So only one transaction at a time is for those who call from
 * where nobody has logged in.
 */
export const inLineOf =
  (caller: Pick<Context, 'address'>) =>
  <T>(work: () => Promise<T>) =>
    acquainted.has(networkOf(caller)) ? work() : amongStrangers(work)
