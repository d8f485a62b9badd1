import { Socket } from 'node:net'
import pg from 'pg'

/** Milliseconds without an answer after which the server is asked whether it is still the one that was asked. */
const patience = 10_000
/** Milliseconds that it has to answer that. A packet that was lost is sent again within this time. */
const longestAnswer = 7000
/** Milliseconds without any answer after which the server counts as gone. It may rest for ten seconds. */
const longestSilence = 13_000
/** Milliseconds between two looks at the connections. */
const round = 2500

/** Tells one server from another, and from itself before a restart. As a number, it is the same in every time zone. */
const began = async (client: pg.ClientBase): Promise<number> =>
  (await client.query('select extract(epoch from pg_postmaster_start_time())::float8 as began')).rows[0].began

/** Connects to an address in place of the name that it is given. */
const leadingTo = (address: string | undefined) => () => {
  const socket = new Socket()
  const connect = socket.connect.bind(socket) as (port: number, host: string) => Socket
  return Object.assign(socket, { connect: (port: number, host: string) => connect(port, address ?? host) })
}

/**
 * A database machine that vanishes closes none of its connections, and each of them would wait for an answer for hours.
 * This ends them within half a minute. A statement that only takes long is left alone, because its server still answers
 * others, or does so again soon.
 */
export const endLostConnections = (connectionString: string) => {
  const servers = new WeakMap<pg.ClientBase, number>()
  const waiting = new Map<pg.ClientBase, number>()
  /** Where the server was last met. A name that cannot be looked up says nothing about the server. */
  let address: string | undefined

  /** When the server that answers now began, or that it refuses. Nothing if there is no answer. */
  const present = async () => {
    const limits = { connectionTimeoutMillis: longestAnswer, query_timeout: longestAnswer }
    const client = new pg.Client({ connectionString, stream: leadingTo(address), ...limits })
    client.on('error', () => {})
    try {
      await client.connect()
      return await began(client)
    } catch (error) {
      // Whoever refuses, as for too many connections, is there.
      return error instanceof pg.DatabaseError ? 'refuses' : undefined
    } finally {
      void client.end().catch(() => {})
    }
  }

  let looking = false
  /** When the server was first asked of all the times without an answer. */
  let silentSince: number | undefined
  const look = async () => {
    const silent = [...waiting].filter(([, since]) => Date.now() - since > patience)
    if (!silent.length) silentSince = undefined
    if (looking || !silent.length) return
    looking = true
    silentSince ??= Date.now()
    const server = await present()
    looking = false
    if (server) silentSince = undefined
    if (server === 'refuses' || (silentSince && Date.now() - silentSince < longestSilence)) return
    for (const [client, since] of silent) {
      if (waiting.get(client) !== since || (server && servers.get(client) === server)) continue
      // While a query is under way, this closes the connection at once.
      void (client as pg.Client).end().catch(() => {})
    }
  }
  const rounds = setInterval(look, round)
  rounds.unref()

  /** Watches over a query until it is answered. */
  const watch = async <T>(client: pg.ClientBase, answer: Promise<T>) => {
    waiting.set(client, Date.now())
    return answer.finally(() => waiting.delete(client))
  }
  return {
    watch,
    /** Call it for each new connection. */
    met: async (client: pg.ClientBase) => {
      address = ((client as pg.Client).connection.stream as Socket).remoteAddress
      servers.set(client, await watch(client, began(client)))
    },
    close: () => clearInterval(rounds),
  }
}
