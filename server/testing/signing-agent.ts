import { signingAgentPort, type AgentFailure } from '@contract/signing'
import { generateKeyPairSync, sign } from 'node:crypto'
import { once } from 'node:events'
import { WebSocketServer } from 'ws'

const request = /^\{Document:'((?:[^'\\]|\\[\\'])*)',Type:'SIGN_DOCUMENT'\}$/s

/**
 * Plays the agent of a signing token, for tests and for trying the suite. It signs with its own key, which nobody has
 * certified, and closes the connection after each answer. With a `failure` it answers that instead.
 */
export const startSigningAgent = async (failure?: AgentFailure) => {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const agent = { failure, publicKey, signed: [] as string[], stop: () => new Promise(done => server.close(done)) }
  const server = new WebSocketServer({ host: '127.0.0.1', port: signingAgentPort })
  server.on('connection', client =>
    client.on('message', frame => {
      const document = request.exec(String(frame))?.[1].replace(/\\(.)/g, '$1')
      if (document === undefined) return client.close(1003)
      if (!agent.failure) agent.signed.push(document)
      const cades = agent.failure ?? sign('sha256', Buffer.from(document), privateKey).toString('base64')
      client.send(JSON.stringify({ cades }))
      client.close()
    }),
  )
  await once(server, 'listening')
  return agent
}
