import { setTimeout as pause } from 'node:timers/promises'
import pg from 'pg'

/** PostgreSQL takes 7,999 bytes at a time, and a letter has up to four. */
const pieces = (text: string) => text.match(/.{1,1900}/gsu)!

/**
 * What one process says reaches all that use the same PostgreSQL server, itself too, in one order for all. `missed` tells
 * that the connection was away and is back.
 */
export const openRelay = (connectionString: string, hear: (message: any) => void, missed: () => void) => {
  let client: pg.Client
  let closed = false

  const connect = async (): Promise<void> => {
    client = new pg.Client({ connectionString, keepAlive: true, keepAliveInitialDelayMillis: 10_000 })
    const own = client
    let heard = ''
    own.on('notification', ({ payload = '' }) => {
      // The pieces of a message come one after the other, each with the number of those that follow.
      const [, left, text] = /^(\d+) (.*)$/s.exec(payload)!
      heard += text
      if (left !== '0') return
      const message = JSON.parse(heard)
      heard = ''
      hear(message)
    })
    own.on('error', error => console.error('relay', error.message))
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
        // Until the end of a broken connection is told, it still looks like the one in use.
        await pause(100)
        if (closed || asked === client) throw error
        return send(message)
      })
  }
  let sent: Promise<unknown> = connected
  return {
    say: (message: unknown) =>
      (sent = sent.then(() => send(message)).catch(error => console.error('relay', error.message))),
    close() {
      closed = true
      return client.end()
    },
  }
}
