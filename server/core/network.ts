import { isIPv4, isIPv6, SocketAddress } from 'node:net'
import { serverSettings } from '../settings'
import type { Context } from './context'

/** The address from which somebody calls. */
export const addressOf = ({ remoteAddress }: { remoteAddress?: string }, forwardedFor?: string) => {
  // Only the last entry was written by the proxy; the caller can invent the others.
  const forwarded = serverSettings.TRUST_PROXY && forwardedFor?.split(',').at(-1)?.trim()
  return (forwarded || remoteAddress || 'local').replace(/^::ffff:/, '')
}

const groupsOf = (text: string) => text.split(':').filter(Boolean)

/**
 * The caller's address as limits count it. An IPv6 line has 2^64 addresses. They all begin with the same four groups, so
 * these count as one.
 */
export const networkOf = ({ address }: Pick<Context, 'address'>) => {
  if (!isIPv6(address)) return address
  const { address: shortest } = new SocketAddress({ address, family: 'ipv6' })
  const version4 = shortest.replace(/^::ffff:/, '')
  if (isIPv4(version4)) return version4
  const [start, end = []] = shortest.split('::').map(groupsOf)
  const zeros = Array<string>(8 - start.length - end.length).fill('0')
  return `${[...start, ...zeros, ...end].slice(0, 4).join(':')}::/64`
}
