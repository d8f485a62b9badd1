import { lookup } from 'node:dns/promises'
import { request as requestPlain } from 'node:http'
import { request as requestSecure } from 'node:https'
import { BlockList, isIP } from 'node:net'
import { serverSettings } from '../settings'

/** Addresses of this machine, of private networks, and addresses that belong to nobody. */
const inside = new BlockList()
const ranges = {
  ipv4: [
    '0.0.0.0/8 10.0.0.0/8 100.64.0.0/10 127.0.0.0/8 169.254.0.0/16 172.16.0.0/12 192.0.0.0/24 192.0.2.0/24',
    '192.88.99.0/24 192.168.0.0/16 198.18.0.0/15 198.51.100.0/24 203.0.113.0/24 224.0.0.0/4 240.0.0.0/4',
  ],
  ipv6: [
    '100::/64 2001:db8::/32 fc00::/7 fe80::/10 fec0::/10 ff00::/8',
    // These ranges can contain IPv4 addresses.
    '::/96 ::ffff:0:0:0/96 64:ff9b::/96 64:ff9b:1::/48 2001::/32 2002::/16',
  ],
} as const
for (const family of ['ipv4', 'ipv6'] as const)
  for (const range of ranges[family].join(' ').split(' ')) {
    const [network, length] = range.split('/')
    inside.addSubnet(network, Number(length), family)
  }

const isInside = (address: string) => inside.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4')

const isAllowed = (host: string) =>
  serverSettings.PRIVATE_HOSTS.toLowerCase()
    .split(',')
    .some(allowed => allowed.trim() === host.toLowerCase())

interface Reached {
  /** Connect to this address and not to the name, which might lead elsewhere the next time. */
  address: string
  family: number
  /** Whether the host is in the server's own network. */
  near: boolean
}

/** Finds the address of a host that a user has entered. Throws for hosts that only the server itself can reach. */
export const reach = async (host: string): Promise<Reached> => {
  const name = host.trim().replace(/^\[(.*)\]$/, '$1')
  if (!name) throw new Error('No host is given')
  const found = isIP(name) ? [{ address: name, family: isIP(name) }] : await lookup(name, { all: true })
  const open = found.find(({ address }) => isAllowed(name) || isAllowed(address) || !isInside(address))
  if (!open) throw new Error(`${name} is in a private network`)
  return { ...open, near: isInside(open.address) }
}

export interface Call {
  method?: string
  headers?: Record<string, string>
  body?: string | Buffer
  /** Seconds after which the call is given up. */
  timeout?: number
}

const longestAnswer = 2 ** 20

/**
 * Calls an address that a user has entered. Redirects are not followed, because they could lead into the own network.
 */
export const callHost = async (url: string, { method = 'GET', headers, body, timeout = 15 }: Call = {}) => {
  const target = new URL(url)
  if (!/^https?:$/.test(target.protocol)) throw new Error(`${target.protocol} addresses cannot be called`)
  const { address, family } = await reach(target.hostname)
  const request = target.protocol === 'https:' ? requestSecure : requestPlain
  return new Promise<{ status: number; text: string }>((resolve, reject) => {
    const call = request(
      target,
      {
        method,
        headers: { ...headers, ...(body !== undefined && { 'content-length': Buffer.byteLength(body) }) },
        signal: AbortSignal.timeout(timeout * 1000),
        lookup: (_name, options, found) =>
          options.all ? found(null, [{ address, family }]) : found(null, address, family),
      },
      async answer => {
        try {
          let text = ''
          for await (const part of answer.setEncoding('utf8')) {
            text += part
            if (text.length > longestAnswer) throw new Error(`${target.host} answers too much`)
          }
          resolve({ status: answer.statusCode!, text })
        } catch (error) {
          call.destroy()
          reject(error)
        }
      },
    )
    call.on('error', error =>
      reject(error.name === 'AbortError' ? new Error(`${target.host} did not answer in time`) : error),
    )
    call.end(body)
  })
}
