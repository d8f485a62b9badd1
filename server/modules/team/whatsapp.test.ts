/*
 * Takes one member's simulated channel from unset through pairing to a stored message, then back
 * to unset by a reset.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { outbox } from '../../core/outbox'
import { serverSettings } from '../../settings'
import { company } from '../../testing/suite'

const path = 'modules/team/members/whatsapp-channel'
// The clock and the setting are shared by the whole process, so they are restored even if the test
// fails halfway.
afterEach(() => {
  vi.useRealTimers()
  serverSettings.WHATSAPP_STAND_IN = '1'
})

test('a phone pairs with the channel of its member, who sends through the outbox from then on', async () => {
  const { owner, member, database, tenant } = await company()
  const worker = await member()
  const state = async (caller = worker) => (await caller.get(path)).body.data.state
  const message = { phone_number: '+201000002000', content: 'Hello' }

  expect(await state()).toBe('unset')
  expect((await worker.post(`${path}/init`)).body.data.state).toBe('init')
  expect((await worker.post(`${path}/message`, message)).status).toBe(409)
  const code = (await worker.post(`${path}/connect`)).body.data
  expect(code).toEqual(expect.any(String))
  // Faking Date alone leaves real timers running for the requests and the database.
  vi.useFakeTimers({ toFake: ['Date'] })
  for (const expected of ['loading_screen', 'connected']) {
    // The first step makes the code 15 seconds old, which lies between 12 and 22, and the second
    // makes it 30. Asking for another code in between does not restart the count.
    vi.setSystemTime(Date.now() + 15_000)
    expect((await worker.post(`${path}/connect`)).body.data).not.toBe(code)
    expect(await state()).toBe(expected)
  }
  expect(await state(owner)).toBe('unset')

  expect((await worker.post(`${path}/message`, { ...message, content: ' ' })).status).toBe(422)
  expect((await worker.post(`${path}/message`, message)).status).toBe(200)
  const [stored] = await database.tenant(tenant.id, db => db.select().from(outbox))
  expect(stored).toMatchObject({ channel: 'whatsapp', to: message.phone_number, body: 'Hello', sent_at: null })

  await worker.post(`${path}/reset`)
  expect(await state()).toBe('unset')
  serverSettings.WHATSAPP_STAND_IN = ''
  expect((await worker.post(`${path}/init`)).status).toBe(409)
})
