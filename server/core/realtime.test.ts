import { serve } from '@hono/node-server'
import { once } from 'node:events'
import type { IncomingMessage, Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setImmediate } from 'node:timers/promises'
import Pusher from 'pusher-js'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import {
  liveLocationChannelName,
  notificationChannelName,
  privateChannel,
  realtimeKey,
  realtimePath,
} from '@contract/realtime'
import { inRequest } from '../testing/request'
import { company, suite } from '../testing/suite'
import { notify } from '../modules/common/notify'
import { serveRealtime } from './realtime'

let server: Server
let port: number
const clients: Pusher[] = []

beforeAll(async () => {
  const { app, database } = await suite()
  await new Promise<void>(resolve => (server = serve({ fetch: app.fetch, port: 0 }, () => resolve()) as Server))
  port = (server.address() as AddressInfo).port
  serveRealtime(server, database)
})
afterEach(() => clients.splice(0).forEach(client => client.disconnect()))
afterAll(() => void server.close())

type Company = Awaited<ReturnType<typeof company>>
type Person = Company['owner']

const channelOf = ({ tenant }: Company, { user_id }: Person) =>
  privateChannel(notificationChannelName(tenant.public_key, user_id))

/** A browser of this person that asks for a channel. Resolves with the result and all that it receives. */
const listen = async (person: Person, channel: string) => {
  const client = new Pusher(realtimeKey, {
    cluster: '',
    wsHost: 'localhost',
    wsPort: port,
    wsPath: realtimePath,
    forceTLS: false,
    enabledTransports: ['ws'],
    channelAuthorization: {
      customHandler: async ({ socketId, channelName }, callback) => {
        const { status, body } = await person.post('broadcasting/auth', {
          socket_id: socketId,
          channel_name: channelName,
        })
        callback(status === 200 ? null : new Error(String(status)), body)
      },
    },
  })
  clients.push(client)
  const subscription = client.subscribe(channel)
  const received: [event: string, data: any][] = []
  subscription.bind_global((event: string, data: any) => received.push([event, data]))
  await vi.waitFor(() => expect(received).toHaveLength(1))
  return { subscription, received, outcome: received.shift()![0] }
}

test('a notification reaches its own user, and only once it is stored', async () => {
  const here = await company()
  const mona = await here.member()
  const [owner, member] = [
    await listen(here.owner, channelOf(here, here.owner)),
    await listen(mona, channelOf(here, mona)),
  ]
  const failing = inRequest(here, async context => {
    await notify(context, [mona.user_id], { body: 'Never happened' })
    throw new Error('broken off')
  })
  await expect(failing).rejects.toThrow('broken off')
  await inRequest(here, context =>
    notify(context, [mona.user_id, mona.user_id], { body: 'New task', action: { route: 'home' } }),
  )
  await vi.waitFor(() => expect(member.received).toHaveLength(1))
  const [stored] = (await mona.get('modules/common/resources/notifications')).body.data
  expect(member.received).toEqual([['notification', stored]])
  expect(stored).toMatchObject({ body: 'New task', seen: false, action: '{"type":"click","route":"home"}' })
  expect(owner.received).toEqual([])
})

test('nobody listens to the notifications of others, here or in another company', async () => {
  const [here, there] = [await company(), await company()]
  const mona = await here.member()
  for (const channel of [channelOf(here, here.owner), channelOf(there, { ...there.owner, user_id: mona.user_id })])
    expect((await listen(mona, channel)).outcome).toBe('pusher:subscription_error')

  const uninvited = new WebSocket(`ws://localhost:${port}${realtimePath}/app/${realtimeKey}`)
  const answers: string[] = []
  uninvited.onmessage = ({ data }) => answers.push(JSON.parse(String(data)).event)
  await vi.waitFor(() => expect(answers).toHaveLength(1))
  const channel = channelOf(here, mona)
  uninvited.send(JSON.stringify({ event: 'pusher:subscribe', data: { channel, auth: 'made up' } }))
  await vi.waitFor(() => expect(answers[1]).toBe('pusher:subscription_error'))
  uninvited.close()
})

test('a session that has ended hears nothing more', async () => {
  const here = await company()
  const { received } = await listen(here.owner, channelOf(here, here.owner))
  await here.owner.post('auth/logout')
  await inRequest(here, context => notify(context, [here.owner.user_id], { body: 'Secret' }))
  await vi.waitFor(() => expect(received.map(([event]) => event)).toEqual(['pusher:subscription_error']))
})

test('nobody but the server sends notifications, also not to his own other browsers', async () => {
  const here = await company()
  const channel = channelOf(here, here.owner)
  const [phone, desk] = [await listen(here.owner, channel), await listen(here.owner, channel)]
  phone.subscription.trigger('client-notification', { body: 'Made up' })
  await inRequest(here, context => notify(context, [here.owner.user_id], { body: 'New task' }))
  for (const { received } of [phone, desk])
    await vi.waitFor(() => expect(received).toMatchObject([['notification', { body: 'New task' }]]))
})

test('a new session may take a channel over before the connection has left it', async () => {
  const here = await company()
  const channel = channelOf(here, here.owner)
  const { subscription, received } = await listen(here.owner, channel)
  const { pusher } = subscription
  const asked = { socket_id: pusher.connection.socket_id, channel_name: channel }
  const { auth } = (await here.owner.post('broadcasting/auth', asked)).body
  for (const event of ['pusher:unsubscribe', 'pusher:subscribe']) pusher.send_event(event, { channel, auth })
  await vi.waitFor(() => expect(received.map(([event]) => event)).toEqual(['pusher:subscription_succeeded']))
})

const masked = [0, 0, 0, 0]
test.each([
  ['frames', [1, 129, ...masked, 65], [0, 129, ...masked, 65]],
  ['packets', [129, 254, 234, 96, ...masked], [65]],
])('nobody sends one message in thousands of %s', async (_, beginning, piece) => {
  const sender = new WebSocket(`ws://localhost:${port}${realtimePath}/app/${realtimeKey}`)
  const closed = vi.fn<() => void>()
  sender.on('close', closed).on('error', () => {})
  const [{ socket }] = (await once(sender, 'upgrade')) as [IncomingMessage]
  socket.write(Buffer.from(beginning))
  for (let sent = 0; sent < 10_000 && !closed.mock.calls.length; sent++) {
    socket.write(Buffer.from(piece))
    await setImmediate()
  }
  expect(closed).toHaveBeenCalled()
})

test('a position tells whose session it comes from, and only to those who may know', async () => {
  const here = await company()
  const channel = privateChannel(liveLocationChannelName(here.tenant.public_key))
  const keys = ['crm_view_others_reports' as const]
  const [mona, colleague] = [await here.member(), await here.member({ apps: ['expenses'], keys })]
  const manager = await here.member({ apps: ['crm'], keys })
  const stranger = (await company()).owner
  expect((await listen(stranger, channel)).outcome).toBe('pusher:subscription_error')

  const [phone, desk, map] = [
    await listen(mona, channel),
    await listen(colleague, channel),
    await listen(manager, channel),
  ]
  const coords = JSON.stringify({ lat: 30.05, lon: 31.21 })
  phone.subscription.trigger('client-moving', { coords: '{"lat":300,"lon":31.21}' })
  phone.subscription.trigger('client-moving', { name: 'Somebody', user_id: 1, member_id: colleague.id, coords })
  const told = { name: 'Mona Adel', user_id: mona.user_id, member_id: mona.id, coords }
  await vi.waitFor(() => expect(map.received).toEqual([['client-moving', told]]))
  expect(desk.received).toEqual([])
})
