import type { Server, ServerResponse } from 'node:http'
import { setTimeout as pause } from 'node:timers/promises'

/** Most milliseconds that a stopping server takes to answer. */
const longestAnswer = 10_000

/**
 * Knows the requests that are not answered yet. Returns the function that lets no others begin, and ends when these are
 * answered.
 */
export const followRequests = (server: Server) => {
  const open = new Set<ServerResponse>()
  let stopping = false
  /** Otherwise the next request would come over the same connection, and be cut off. */
  const sayLast = (response: ServerResponse) => {
    if (!response.headersSent) response.setHeader('connection', 'close')
  }
  server.prependListener('request', (_, response) => {
    open.add(response)
    response.on('close', () => open.delete(response))
    if (stopping) sayLast(response)
  })
  return async () => {
    stopping = true
    server.close()
    open.forEach(sayLast)
    const end = Date.now() + longestAnswer
    while (open.size && Date.now() < end) await pause(20)
    server.closeAllConnections()
  }
}
