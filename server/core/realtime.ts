import { randomInt } from 'node:crypto'
import type { IncomingMessage, Server } from 'node:http'
import type { Duplex } from 'node:stream'
import { WebSocketServer, type WebSocket } from 'ws'
import { realtimePath } from '@contract/realtime'
import { beginInTurn } from './acquaintances'
import type { Database } from './database'
import { addressOf } from './network'
import { provided } from './provided'
import { openRelay } from './relay'
import { logFailure } from './start'
import { oneAtATime } from './workers'

/** Tells whether the session that joined a channel is still valid. */
type GoesOn = () => Promise<boolean>

/** What a session may do on a channel besides listening to the server. */
export interface ChannelPart {
  /** What the others receive when this session sends something. Without it, or if it is undefined, they receive nothing. */
  says?(data: any): unknown
  /** Whether this session receives what another one sends. By default it does. */
  hears?(data: any): boolean
}

interface Channel {
  goesOn: GoesOn
  part: ChannelPart
}

/**
 * Reads the permission to join a channel. A request has issued it, perhaps in another process. Undefined if it is none.
 */
export const admission =
  provided<(database: Database, leave: unknown, connectionId: string, channel: string) => Promise<Channel | undefined>>(
    'who may join a channel',
  )

interface Connection {
  id: string
  socket: WebSocket
  answered: boolean
  /** The channels that this connection has joined. */
  channels: Map<string, Channel>
}

const connections = new Map<string, Connection>()

const mostUnread = 2 ** 20

/** Data that the other side does not read would fill up the memory here. */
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
  // Another session may have joined the channel in the meantime.
  if (!open && connection.channels.get(channel) === held) refuse(connection, channel)
  return open
}

interface Event {
  channel: string
  event: string
  data: unknown
  /** The connection of the member who sends it directly to the others. */
  from?: string
}

const insiders = new Map<string, (data: any) => unknown>()

/**
 * For messages between the processes of the suite, not for connected browsers. Returns the function that sends them;
 * the sender hears its own messages too.
 */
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

const report = (failure: unknown) => logFailure('realtime', failure)

let delivered = Promise.resolve()

const hear = (event: Event) => (delivered = delivered.then(() => deliver(event)).catch(report))

/** With several processes, events travel through their database. */
let tell: (event: Event) => unknown = hear
export const shareRealtime = (address: string) => {
  // Browsers that connect again ask for what they have missed.
  const relay = openRelay(address, hear, () => connections.forEach(({ socket }) => socket.close(4200)))
  tell = relay.say
  return relay.close
}

/** Sends an event to everybody on a channel, in the order of the calls. The caller need not wait for it. */
export const publish = (channel: string, event: string, data: unknown) => tell({ channel, event, data })

interface Message {
  event?: unknown
  channel?: unknown
  data?: any
}

/** Many who ask at once must not keep others waiting for the database. */
const admitInTurn = oneAtATime()

const receive = async (database: Database, connection: Connection, { event, channel, data }: Message) => {
  if (event === 'pusher:ping') return send(connection, 'pusher:pong', {})
  if (event === 'pusher:unsubscribe') return void connection.channels.delete(data?.channel)
  if (event === 'pusher:subscribe') {
    const opened = await admitInTurn(() => admission()(database, data?.auth, connection.id, String(data?.channel)))
    if (!opened) return refuse(connection, String(data?.channel))
    connection.channels.set(data.channel, opened)
    return send(connection, 'pusher_internal:subscription_succeeded', {}, data.channel)
  }
  // Members can send each other messages directly, such as their position, but only on a channel that they have joined.
  if (typeof event !== 'string' || !event.startsWith('client-')) return
  const name = String(channel)
  const said = connection.channels.get(name)?.part.says?.(data)
  if (said !== undefined) await tell({ channel: name, event, data: said, from: connection.id })
}

/** Browsers send a few messages when they open a page, and a position now and then. */
const mostInASecond = 100

const accept =
  (database: Database) =>
  (socket: WebSocket, { socket: own, headers }: IncomingMessage) => {
    const id = `${randomInt(2 ** 47)}.${randomInt(2 ** 47)}`
    const connection: Connection = { id, socket, answered: true, channels: new Map() }
    connections.set(id, connection)
    socket.on('close', () => connections.delete(id))
    socket.on('error', () => socket.terminate())
    socket.on('pong', () => (connection.answered = true))

    let second = { began: Date.now(), heard: 0 }
    const count = () => {
      if (Date.now() - second.began > 1000) second = { began: Date.now(), heard: 0 }
      if (++second.heard > mostInASecond) socket.terminate()
    }
    socket.on('ping', () => {
      count()
      dropIfBehind(socket)
    })
    const address = addressOf(own, String(headers['x-forwarded-for'] ?? ''))
    // It is heard again when its message is answered. A few may already have arrived with that one.
    const inTurn = oneAtATime()
    socket.on('message', content => {
      count()
      socket.pause()
      void inTurn(async () => {
        await beginInTurn({ address })
        if (socket.readyState === socket.OPEN) await receive(database, connection, JSON.parse(String(content)) ?? {})
      })
        .catch(() => socket.close(1003))
        .finally(() => socket.resume())
    })
    send(connection, 'pusher:connection_established', { socket_id: id, activity_timeout: 30 })
  }

/** Closes connections whose other side has gone, and leaves channels whose session has ended. */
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

/**
 * Some programs ask at any address whether the server speaks something newer than HTTP. They get the answer that they would
 * get without asking, so the request begins anew.
 */
const answerAsUsual = (server: Server, { method, url, rawHeaders }: IncomingMessage, socket: Duplex, head: Buffer) => {
  const headers = rawHeaders.flatMap((name, place) =>
    place % 2 || /^(connection|upgrade)$/i.test(name) ? [] : [`${name}: ${rawHeaders[place + 1]}\r\n`],
  )
  socket.unshift(Buffer.concat([Buffer.from(`${method} ${url} HTTP/1.1\r\n${headers.join('')}\r\n`, 'latin1'), head]))
  server.emit('connection', socket)
}

/** Pieces in which one message may arrive, since each takes memory of its own. A slow line brings it in some 120 packets. */
const mostPieces = 200

/** Accepts websockets at the server's realtime address. */
export const serveRealtime = (server: Server, database: Database) => {
  const sockets = new WebSocketServer({
    noServer: true,
    maxPayload: 64 * 1024,
    maxFragments: mostPieces,
    maxBufferedChunks: mostPieces,
    allowSynchronousEvents: false,
  })
  server.on('upgrade', (request, socket, head) => {
    if (request.url?.startsWith(`${realtimePath}/app/`)) sockets.handleUpgrade(request, socket, head, accept(database))
    else answerAsUsual(server, request, socket, head)
  })
  const timer = setInterval(() => void lookAfter().catch(report), 60_000).unref()
  server.on('close', () => clearInterval(timer))
}
