import pg from 'pg'

/** Milliseconds without an answer after which the server is asked whether it is still the one that was asked. */
const patience = 10_000
/** Most milliseconds in which it has to answer that. */
const longestAnswer = 10_000
/** Milliseconds between two looks at the connections. */
const round = 2500

/** Tells one server from another, and from itself before a restart. */
const began = async (client: pg.ClientBase): Promise<string> =>
  (await client.query('select pg_postmaster_start_time()::text as began')).rows[0].began

/**
 * A database machine that vanishes closes none of its connections, and each of them would wait for an answer for hours.
 * This ends them within half a minute. A statement that only takes long is left alone, because its server still answers
 * others.
 */
export const endLostConnections = (connectionString: string) => {
  const servers = new WeakMap<pg.ClientBase, string>()
  const waiting = new Map<pg.ClientBase, number>()

  /** The server that answers now; none if nothing does. */
  const present = async () => {
    const limits = { connectionTimeoutMillis: longestAnswer, query_timeout: longestAnswer }
    const client = new pg.Client({ connectionString, ...limits })
    client.on('error', () => {})
    try {
      await client.connect()
      return { began: await began(client) }
    } catch (error) {
      // Whoever refuses, as for too many connections, is there.
      return error instanceof pg.DatabaseError ? { refuses: true } : {}
    } finally {
      void client.end().catch(() => {})
    }
  }

  let looking = false
  const look = async () => {
    const silent = [...waiting].filter(([, since]) => Date.now() - since > patience)
    if (looking || !silent.length) return
    looking = true
    const server = await present()
    looking = false
    if (server.refuses) return
    for (const [client, since] of silent) {
      if (waiting.get(client) !== since || servers.get(client) === server.began) continue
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
    met: async (client: pg.ClientBase) => void servers.set(client, await watch(client, began(client))),
    close: () => clearInterval(rounds),
  }
}
