import { randomInt } from 'node:crypto'
import type { Server } from 'node:http'
import { WebSocketServer, type WebSocket } from 'ws'
import { realtimePath } from '@contract/realtime'
import type { Database } from './database'
import { provided } from './provided'
import { openRelay } from './relay'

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
}

/** Reads the leave to join that a request has given, perhaps to another process; nothing, where it is none. */
export const admission =
  provided<(database: Database, leave: unknown, connectionId: string, channel: string) => Promise<Channel | undefined>>(
    'who may join a channel',
  )

interface Connection {
  id: string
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

const refuse = (connection: Connection, channel: string) => {
  connection.channels.delete(channel)
  send(connection, 'pusher:subscription_error', { type: 'AuthError', status: 401 }, channel)
}

const isOpen = async (connection: Connection, channel: string) => {
  const held = connection.channels.get(channel)
  if (!held) return false
  const open = await held.goesOn()
  // Meanwhile another session may have opened it.
  if (!open && connection.channels.get(channel) === held) refuse(connection, channel)
  return open
}

interface Event {
  channel: string
  event: string
  data: unknown
  /** The connection of a member who says it directly to the others. */
  from?: string
}

const insiders = new Map<string, (data: any) => unknown>()

/** For what processes tell each other, and nobody who is connected. Answers how it is said; who says it hears it, too. */
export const amongProcesses = <Said>(channel: string, hear: (data: Said) => unknown) => {
  insiders.set(channel, hear)
  return (data: Said) => tell({ channel, event: '', data })
}

const deliver = async ({ channel, event, data, from }: Event) => {
  if (insiders.has(channel)) return void insiders.get(channel)!(data)
  for (const connection of connections.values())
    if (!from) {
      if (await isOpen(connection, channel)) send(connection, event, data, channel)
    } else if (from !== connection.id) {
      const listener = connection.channels.get(channel)
      if (listener && (listener.part.hears?.(data) ?? true)) send(connection, event, data, channel)
    }
}

const report = (failure: unknown) => console.error('realtime', failure)

let delivered = Promise.resolve()

const hear = (event: Event) => (delivered = delivered.then(() => deliver(event)).catch(report))

/** With several processes an event takes the way over their database. */
let tell: (event: Event) => unknown = hear
export const shareRealtime = (address: string) => {
  // Whoever connects again asks for what has been missed.
  const relay = openRelay(address, hear, () => connections.forEach(({ socket }) => socket.close(4200)))
  tell = relay.say
  return relay.close
}

/** Sends an event to everybody on a channel, in the order of the calls. Nobody has to wait for it. */
export const publish = (channel: string, event: string, data: unknown) => tell({ channel, event, data })

interface Message {
  event?: unknown
  channel?: unknown
  data?: any
}

const receive = async (database: Database, connection: Connection, { event, channel, data }: Message) => {
  if (event === 'pusher:ping') return send(connection, 'pusher:pong', {})
  if (event === 'pusher:unsubscribe') return void connection.channels.delete(data?.channel)
  if (event === 'pusher:subscribe') {
    const opened = await admission()(database, data?.auth, connection.id, String(data?.channel))
    if (!opened) return refuse(connection, String(data?.channel))
    connection.channels.set(data.channel, opened)
    return send(connection, 'pusher_internal:subscription_succeeded', {}, data.channel)
  }
  // Members tell each other things directly, as where they are, but only on a channel that they have joined.
  if (typeof event !== 'string' || !event.startsWith('client-')) return
  const name = String(channel)
  const speaker = connection.channels.get(name)
  if (!speaker) return
  const said = speaker.part.says ? speaker.part.says(data) : data
  if (said !== undefined) tell({ channel: name, event, data: said, from: connection.id })
}

const accept = (database: Database) => (socket: WebSocket) => {
  const id = `${randomInt(2 ** 47)}.${randomInt(2 ** 47)}`
  const connection: Connection = { id, socket, answered: true, channels: new Map() }
  connections.set(id, connection)
  socket.on('close', () => connections.delete(id))
  socket.on('error', () => socket.terminate())
  socket.on('ping', () => dropIfBehind(socket))
  socket.on('pong', () => (connection.answered = true))
  // One after the other, since a leave to join is looked up.
  let received = Promise.resolve()
  socket.on('message', content => {
    received = received
      .then(() => receive(database, connection, JSON.parse(String(content)) ?? {}))
      .catch(() => socket.close(1003))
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
export const serveRealtime = (server: Server, database: Database) => {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 64 * 1024 })
  server.on('upgrade', (request, socket, head) => {
    if (request.url?.startsWith(`${realtimePath}/app/`)) sockets.handleUpgrade(request, socket, head, accept(database))
    else socket.destroy()
  })
  const timer = setInterval(() => void lookAfter().catch(report), 60_000).unref()
  server.on('close', () => clearInterval(timer))
}
