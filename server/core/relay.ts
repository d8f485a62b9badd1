import { setTimeout as pause } from 'node:timers/promises'
import pg from 'pg'
import { explained, logFailure } from './start'

/** PostgreSQL accepts 7,999 bytes at a time, and one character may take four. */
const pieces = (text: string) => text.match(/.{1,1900}/gsu)!

/**
 * Sends messages to all processes on the same PostgreSQL server, including this one, in the same order for all.
 * `missed` is called when the connection was lost and is back.
 */
export const openRelay = (connectionString: string, hear: (message: any) => void, missed: () => void) => {
  let client: pg.Client
  let closed = false

  const connect = async (): Promise<void> => {
    client = new pg.Client({ connectionString, keepAlive: true, keepAliveInitialDelayMillis: 10_000 })
    const own = client
    let heard = ''
    own.on('notification', ({ payload = '' }) => {
      // A message arrives in pieces, in order. Each says how many pieces are still to come.
      const [, left, text] = /^(\d+) (.*)$/s.exec(payload)!
      heard += text
      if (left !== '0') return
      const message = JSON.parse(heard)
      heard = ''
      hear(message)
    })
    own.on('error', error => logFailure('relay', explained(error)))
    try {
      await own.connect()
      await own.query('listen realtime')
    } catch {
      await own.end().catch(() => {})
      if (closed) return
      await pause(1000)
      return connect()
    }
    own.once('end', () => {
      if (!closed) connected = connect().then(missed)
    })
  }
  let connected = connect()

  const send = async (message: unknown): Promise<unknown> => {
    await connected
    const parts = pieces(JSON.stringify(message)).map((text, place, all) => `${all.length - 1 - place} ${text}`)
    const asked = client
    return asked
      .query(`select pg_notify('realtime', part) from unnest($1::text[]) part`, [parts])
      .catch(async error => {
        // A broken connection looks usable until its end has been reported.
        await pause(100)
        if (closed || asked === client) throw error
        return send(message)
      })
  }
  let sent: Promise<unknown> = connected
  return {
    say: (message: unknown) =>
      (sent = sent.then(() => send(message)).catch(error => logFailure('relay', explained(error)))),
    /** What has been said before still reaches the others. */
    close: async () => {
      await sent
      closed = true
      await client.end()
    },
  }
}
