/*
 * Runs two server processes on one database and one set of folders, and checks that they behave as
 * one. The test process first prepares a company and twenty waiting mails through its own
 * connection, and only then starts the servers. Once the mails have left, a member's websocket
 * stays on `here`, while her channel authorization, the comments that notify her and the change of
 * her rights go through `there`, so news and rights have to cross from one process to the other.
 * It runs only when a database URL is injected.
 */
import Pusher from 'pusher-js'
import { expect, inject, onTestFinished, test, vi } from 'vitest'
import { modelClass } from '@contract/models'
import { notificationChannelName, privateChannel, realtimeKey, realtimePath } from '@contract/realtime'
import { createApp } from './core/app'
import { openDatabase } from './core/database'
import { outbox } from './core/outbox'
import { endpoints } from './modules'
import { newCompany, type Caller } from './testing/company'
import { temporaryFolder } from './testing/data'
import { newDatabase } from './testing/postgres'
import { startSuite } from './testing/start'

/** Two processes of the suite with the same database and the same folder of files. */
const startTwo = async (DATABASE_URL: string) => {
  const shared = { DATABASE_URL, DATA_DIR: temporaryFolder(), MAIL_FOLDER: temporaryFolder() }
  const start = () => startSuite(shared, ['--import', 'tsx', 'server/main.ts'])
  const both = await Promise.all([start(), start()])
  onTestFinished(async () => void (await Promise.all(both.map(one => one.stop()))))
  return both
}

type Person = Caller & { token: string }

test.runIf(inject('databaseUrl'))(
  'two processes are one suite: mails leave once, news reach everybody, and rights change everywhere',
  async () => {
    const address = await newDatabase(process.env.DATABASE_URL!, inject('databaseUrl'))
    const database = await openDatabase(address)
    onTestFinished(() => database.close())
    const { tenant, member, owner } = await newCompany(database, createApp(database, endpoints))
    const mona = await member({ keys: ['common_expenses_create'], apps: ['expenses'] })
    const letters = Array.from({ length: 20 }, (_, place) => ({
      channel: 'mail' as const,
      to: `${place}@example.com`,
      body: 'Hello',
      due_at: new Date(),
    }))
    // The letters are due and stored before either server starts, so both can reach for the same
    // twenty.
    await database.tenant(tenant.id, db => db.insert(outbox).values(letters))

    const [here, there] = await startTwo(address)
    // Gives null for a letter that is not sent yet and its number of attempts otherwise, so the
    // wait below ends only when all twenty are sent with exactly one attempt each.
    const tries = () =>
      database.tenant(tenant.id, async db =>
        (await db.select().from(outbox)).map(({ sent_at, attempts }) => sent_at && attempts),
      )
    await vi.waitFor(async () => expect(await tries()).toEqual(letters.map(() => 1)))

    // Without a body this is a GET. An empty object still counts as a body, so `{}` is posted.
    const ask = ({ address }: typeof here, { token }: Person, path: string, body?: object, method = 'POST') =>
      fetch(`${address}/tenancy/${path}`, {
        method: body ? method : 'GET',
        headers: {
          'tenant-key': tenant.public_key,
          authorization: `Bearer ${token}`,
          'content-type': 'application/json',
        },
        body: body && JSON.stringify(body),
      })

    // She is connected to this process, but the permission and the messages come from the other one.
    const client = new Pusher(realtimeKey, {
      cluster: '',
      wsHost: 'localhost',
      wsPort: Number(new URL(here.address).port),
      wsPath: realtimePath,
      forceTLS: false,
      enabledTransports: ['ws'],
      channelAuthorization: {
        customHandler: async ({ socketId, channelName }, callback) => {
          const asked = { socket_id: socketId, channel_name: channelName }
          callback(null, await (await ask(there, mona, 'broadcasting/auth', asked)).json())
        },
      },
    })
    onTestFinished(() => client.disconnect())
    const heard: string[] = []
    const channel = client.subscribe(privateChannel(notificationChannelName(tenant.public_key, mona.user_id)))
    // Comments written before the subscription is confirmed could be missed, so none is sent until
    // then.
    await new Promise(joined => channel.bind('pusher:subscription_succeeded', joined))
    channel.bind('notification', ({ body }: { body: string }) => heard.push(body))
    // Six characters but eight bytes in UTF-8, so this text is 12,000 characters and 16,000 bytes
    // long.
    const long = 'Grüße '.repeat(2000)
    const thread = `modules/team/comments/${btoa(`${owner.id}~~${modelClass.member}`)}`
    for (const content of ['First', long, 'Last']) {
      const said = await ask(there, owner, thread, { body: content, tagged_member_ids: [mona.id] })
      expect(said.status).toBeLessThan(300)
    }
    await vi.waitFor(() => expect(heard).toHaveLength(3), 5000)
    expect(heard[0]).toContain('First')

    // An empty expense is refused because of its fields. Without the right, it is refused before they are checked.
    const spend = async () => (await ask(here, mona, 'modules/common/cash/expenses', {})).status
    expect(await spend()).toBe(422)
    const changed = await ask(there, owner, `modules/team/members/${mona.id}`, { permissions: {} }, 'PUT')
    // The elements are evaluated in order, and the PUT has already been answered: the very next
    // request to `here` must see the loss of the right, without any waiting.
    expect([changed.status, await spend()]).toEqual([200, 403])
  },
)
