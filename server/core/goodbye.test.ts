/*
 * Stops a real server while one request is unanswered and one connection has sent nothing. The
 * test answers by hand through `asked`, so it decides when the stop may end.
 */
import { once } from 'node:events'
import { createServer, get, type IncomingMessage, type ServerResponse } from 'node:http'
import { connect, type AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { followRequests } from './goodbye'

test('a stopping server answers what has begun, begins nothing else, and waits for no silent connection', async () => {
  const asked: ServerResponse[] = []
  const server = createServer((_, response) => void asked.push(response))
  const answerAll = followRequests(server)
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const { port } = server.address() as AddressInfo
  const silent = connect(port, '127.0.0.1')
  await once(silent, 'connect')
  const silentCloses = once(silent, 'close')
  const saving = get({ port, host: '127.0.0.1', headers: { connection: 'keep-alive' } })
  // The request must have arrived before the stop, or it would be turned away like the later one.
  await once(server, 'request')

  let ended = false
  const end = answerAll().then(() => (ended = true))
  await expect(once(get({ port, host: '127.0.0.1' }), 'response')).rejects.toMatchObject({ code: 'ECONNREFUSED' })
  expect(ended).toBe(false)
  asked[0].end('saved')
  const [answer] = (await once(saving, 'response')) as [IncomingMessage]
  // The client asked to keep the connection, but no headers were sent before the stop, so they
  // could still say "close".
  expect([answer.headers.connection, (await answer.toArray()).join('')]).toEqual(['close', 'saved'])
  await Promise.all([end, silentCloses])
})
