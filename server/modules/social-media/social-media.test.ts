import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { serverSettings } from '../../settings'
import { company } from '../../testing/suite'

const path = 'modules/social-media/conversations'

test('a simulated page keeps its conversations, pages through them, and takes replies as they are typed', async () => {
  const { owner } = await company()
  const [{ id: page_id }, other] = (await owner.get(`${path}/groups`)).body.data
  // One message more than `messagesInPage`, which is 25. With the reply below there are 27, so the
  // newest page holds the reply and the messages 26 to 3, and 2 and 1 are left for the cursor.
  for (let line = 1; line <= 26; line++)
    await owner.post(`${path}/stand-in`, { page_id, name: 'Dalia', message: `${line}` })
  const [{ id: chat_id, participants }] = (await owner.get(`${path}?page_id=${page_id}`)).body.data
  const reply = { page_id, user_id: participants.data[0].id, message: 'It\'s "open"\n<b>daily</b>' }
  // This person has written only to the first page, so the other page of the same company has
  // nobody to answer.
  expect((await owner.post(`${path}/messages`, { ...reply, page_id: other.id })).status).toBe(404)
  const { message_id } = (await owner.post(`${path}/messages`, reply)).body

  const newest = (await owner.get(`${path}/messages?chat_id=${chat_id}`)).body
  expect(newest.data[0]).toMatchObject({ id: message_id, message: reply.message, from: { id: page_id } })
  const older = await owner.get(
    `${path}/messages?page_id=${page_id}&chat_id=${chat_id}&after=${newest.paging.cursors.after}`,
  )
  // `toEqual` also proves that the last page has no `paging`, so a client knows where to stop.
  expect(older.body).toEqual({ data: ['2', '1'].map(message => expect.objectContaining({ message })) })
})

test("a page's channel opens only to the company's members who may read its conversations", async () => {
  const [here, elsewhere] = [await company(), await company()]
  const [{ id }] = (await here.owner.get(`${path}/groups`)).body.data
  // Only the first caller has both the app and the key. The second lacks the key and the third the
  // app. The owner of the other company may read conversations, but not on this page, which is
  // therefore not found (404) instead of forbidden.
  const callers = [
    await here.member({ apps: ['social_media'], keys: ['social_media_access_conversations'] }),
    await here.member({ apps: ['social_media'] }),
    await here.member({ apps: ['task-management'], keys: ['social_media_access_conversations'] }),
    elsewhere.owner,
  ]
  const statuses = []
  for (const caller of callers) {
    const asked = { socket_id: '1.1', channel_name: `private-facebook-messenger-message.${id}` }
    statuses.push([
      (await caller.post('broadcasting/auth', asked)).status,
      (await caller.get(`${path}?page_id=${id}`)).status,
    ])
  }
  expect(statuses).toEqual([
    [200, 200],
    [403, 403],
    [403, 403],
    [403, 404],
  ])
})

test('real pages are reached with tokens that stand in no address and no answer, and a refusal is one', async () => {
  const [person, page] = [
    { id: '9', name: 'Dalia' },
    { id: '77', name: 'Nile' },
  ]
  // Each answer is found by token and path together. A call with the user's token where the page's
  // token is needed finds no entry and gets the 400 below, as does sending a message.
  const answers: Record<string, object> = {
    'user-secret /me/accounts': { data: [{ ...page, access_token: 'page-secret' }] },
    'page-secret /77/conversations': { data: [{ id: 't_1', participants: { data: [page, person] } }] },
    'page-secret /t_1/messages': { data: [], paging: { cursors: { after: 'a' }, next: '?access_token=page-secret' } },
  }
  const addresses: string[] = []
  const graph = createServer(({ url = '', headers }, response) => {
    addresses.push(url)
    // `slice(7)` cuts off "Bearer ", and the query is dropped, so parameters do not affect which
    // answer is found.
    const answer = answers[`${headers.authorization?.slice(7)} ${url.split('?')[0]}`]
    response
      .writeHead(answer ? 200 : 400)
      .end(JSON.stringify(answer ?? { error: { message: 'Outside of the window' } }))
  })
  // Port 0 lets the system pick a free port, which is read back for the settings below.
  await new Promise<void>(ready => graph.listen(0, '127.0.0.1', ready))
  onTestFinished(() => void graph.close())
  serverSettings.PRIVATE_HOSTS = '127.0.0.1'
  serverSettings.FACEBOOK_GRAPH_URL = `http://127.0.0.1:${(graph.address() as AddressInfo).port}`

  const { owner } = await company()
  await owner.post('modules/settings/third-party/facebook/token', { access_token: 'user-secret' })
  const told = [
    (await owner.get(`${path}/groups`)).body,
    (await owner.get(`${path}?page_id=77`)).body,
    (await owner.get(`${path}/messages?page_id=77&chat_id=t_1`)).body,
  ]
  // The server above lists the page first, but the answer must name the person first, as
  // `Conversation` promises.
  expect(told).toMatchObject([
    { data: [page] },
    { data: [{ participants: { data: [person, page] } }] },
    { paging: { cursors: { after: 'a' } } },
  ])
  expect(await owner.post(`${path}/messages`, { page_id: '77', user_id: '9', message: 'Hi' })).toMatchObject({
    status: 409,
    body: { message: expect.stringContaining('Outside of the window') },
  })
  // The `next` link above contains the page's token, so this fails if the paging is passed on as
  // it came.
  expect(JSON.stringify([told, addresses])).not.toContain('secret')
})
