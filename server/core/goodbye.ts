import type { RequestListener, Server, ServerResponse } from 'node:http'
import type { Socket } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'

/** Most milliseconds that a stopping server takes to answer. */
const longestAnswer = 10_000

/** Browsers wait for an answer before they ask again over the same connection. Others must not fill the memory. */
const mostOfOne = 5

/**
 * Knows the requests that are not answered yet. Returns the function that lets no others begin, and ends when these are
 * answered.
 */
export const followRequests = (server: Server) => {
  const open = new Map<Socket, Set<ServerResponse>>()
  let stopping = false
  /** Otherwise the next request would come over the same connection, and be cut off. */
  const sayLast = (response: ServerResponse) => {
    if (!response.headersSent) response.setHeader('connection', 'close')
  }
  const openOn = (socket: Socket) => {
    const responses = new Set<ServerResponse>()
    open.set(socket, responses)
    socket.once('close', () => open.delete(socket))
    return responses
  }
  const listeners = server.listeners('request') as RequestListener[]
  server.removeAllListeners('request')
  server.on('request', (request, response) => {
    const { socket } = request
    // Of what has arrived together, the rest still comes after the connection was cut.
    if (socket.destroyed) return
    const responses = open.get(socket) ?? openOn(socket)
    responses.add(response)
    response.once('close', () => responses.delete(response))
    if (responses.size > mostOfOne) return void socket.destroy()
    if (stopping) sayLast(response)
    for (const answer of listeners) answer(request, response)
  })
  const unanswered = () => [...open.values()].flatMap(responses => [...responses])
  return async () => {
    stopping = true
    server.close()
    unanswered().forEach(sayLast)
    const end = Date.now() + longestAnswer
    while (unanswered().length && Date.now() < end) await pause(20)
    server.closeAllConnections()
  }
}
