import { randomInt } from 'node:crypto'
import type { Server } from 'node:http'
import { WebSocketServer, type WebSocket } from 'ws'
import { realtimePath } from '@contract/realtime'

/** Tells whether the session that opened a channel goes on. */
type GoesOn = () => Promise<boolean>

/** What a session may do on a channel beside listening to the server. */
export interface ChannelPart {
  /** What the others are told when it says something; undefined keeps it from them. By default its own words. */
  says?(data: any): unknown
  /** Whether it is told what another one says. By default it is. */
  hears?(data: any): boolean
}

interface Channel {
  goesOn: GoesOn
  part: ChannelPart
  joined: boolean
}

interface Connection {
  socket: WebSocket
  answered: boolean
  /** The channels that a session has opened for this connection. */
  channels: Map<string, Channel>
}

const connections = new Map<string, Connection>()

const mostUnread = 2 ** 20

/** What the other side does not read would pile up here. */
const dropIfBehind = (socket: WebSocket) => {
  if (socket.bufferedAmount > mostUnread) socket.terminate()
}

const send = ({ socket }: Connection, event: string, data: unknown, channel?: string) => {
  socket.send(JSON.stringify({ event, channel, data: JSON.stringify(data) }))
  dropIfBehind(socket)
}

/** Lets a connection join a channel; false when there is no such connection. */
export const openChannel = (connectionId: unknown, channel: string, goesOn: GoesOn, part: ChannelPart = {}) => {
  const connection = connections.get(String(connectionId))
  connection?.channels.set(channel, { goesOn, part, joined: false })
  return Boolean(connection)
}

const refuse = (connection: Connection, channel: string) => {
  connection.channels.delete(channel)
  send(connection, 'pusher:subscription_error', { type: 'AuthError', status: 401 }, channel)
}

const isOpen = async (connection: Connection, channel: string) => {
  const held = connection.channels.get(channel)
  if (!held?.joined) return false
  const open = await held.goesOn()
  // Meanwhile another session may have opened it.
  if (!open && connection.channels.get(channel) === held) refuse(connection, channel)
  return open
}

const deliver = async (channel: string, event: string, data: unknown) => {
  for (const connection of connections.values())
    if (await isOpen(connection, channel)) send(connection, event, data, channel)
}

const report = (failure: unknown) => console.error('realtime', failure)

let delivered = Promise.resolve()

/** Sends an event to everybody on a channel, in the order of the calls. Nobody has to wait for it. */
export const publish = (channel: string, event: string, data: unknown) =>
  (delivered = delivered.then(() => deliver(channel, event, data)).catch(report))

interface Message {
  event?: unknown
  channel?: unknown
  data?: any
}

const receive = (connection: Connection, { event, channel, data }: Message) => {
  if (event === 'pusher:ping') return send(connection, 'pusher:pong', {})
  if (event === 'pusher:unsubscribe') {
    // A new session may have opened the channel again already; that permission came by another way.
    if (connection.channels.get(data?.channel)?.joined) connection.channels.delete(data.channel)
    return
  }
  if (event === 'pusher:subscribe') {
    const opened = connection.channels.get(data?.channel)
    if (!opened) return refuse(connection, String(data?.channel))
    opened.joined = true
    return send(connection, 'pusher_internal:subscription_succeeded', {}, data.channel)
  }
  // Members tell each other things directly, as where they are, but only on a channel that they have joined.
  if (typeof event !== 'string' || !event.startsWith('client-')) return
  const name = String(channel)
  const speaker = connection.channels.get(name)
  if (!speaker?.joined) return
  const said = speaker.part.says ? speaker.part.says(data) : data
  if (said === undefined) return
  for (const other of connections.values()) {
    const listener = other !== connection && other.channels.get(name)
    if (listener && listener.joined && (listener.part.hears?.(said) ?? true)) send(other, event, said, name)
  }
}

const accept = (socket: WebSocket) => {
  const id = `${randomInt(2 ** 47)}.${randomInt(2 ** 47)}`
  const connection: Connection = { socket, answered: true, channels: new Map() }
  connections.set(id, connection)
  socket.on('close', () => connections.delete(id))
  socket.on('error', () => socket.terminate())
  socket.on('ping', () => dropIfBehind(socket))
  socket.on('pong', () => (connection.answered = true))
  socket.on('message', content => {
    try {
      receive(connection, JSON.parse(String(content)) ?? {})
    } catch {
      socket.close(1003)
    }
  })
  send(connection, 'pusher:connection_established', { socket_id: id, activity_timeout: 30 })
}

/** Ends connections whose other side has gone, and channels whose session has ended. */
const lookAfter = async () => {
  for (const connection of connections.values()) {
    if (!connection.answered) {
      connection.socket.terminate()
      continue
    }
    connection.answered = false
    connection.socket.ping()
    for (const channel of connection.channels.keys()) await isOpen(connection, channel)
  }
}

/** Answers websockets at the server's realtime address. */
export const serveRealtime = (server: Server) => {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 64 * 1024 })
  server.on('upgrade', (request, socket, head) => {
    if (request.url?.startsWith(`${realtimePath}/app/`)) sockets.handleUpgrade(request, socket, head, accept)
    else socket.destroy()
  })
  const timer = setInterval(() => void lookAfter().catch(report), 60_000).unref()
  server.on('close', () => clearInterval(timer))
}
