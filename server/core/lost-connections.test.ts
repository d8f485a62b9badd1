import { sql } from 'drizzle-orm'
import { once } from 'node:events'
import { connect, createServer, type AddressInfo, type Socket } from 'node:net'
import { expect, inject, onTestFinished, test } from 'vitest'
import { openDatabase } from './database'

/** A way to the database server that can stop to pass anything on, while all its connections stay open. */
const wayTo = async (address: string) => {
  const { hostname, port } = new URL(address)
  const open: Socket[] = []
  let silent = false
  const way = createServer(here => {
    const there = connect(Number(port || 5432), hostname)
    open.push(here, there)
    here.on('data', bytes => silent || there.write(bytes))
    there.on('data', bytes => silent || here.write(bytes))
    for (const socket of [here, there]) socket.on('error', () => {})
  })
  await once(way.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => {
    for (const socket of open) socket.destroy()
    way.close()
  })
  const at = { hostname: '127.0.0.1', port: String((way.address() as AddressInfo).port) }
  return { address: Object.assign(new URL(address), at).href, fallSilent: (now = true) => void (silent = now) }
}

test.runIf(inject('databaseUrl'))(
  'a database machine that vanishes holds nobody longer than half a minute, and a long query may go on',
  async () => {
    const way = await wayTo(inject('databaseUrl'))
    const database = await openDatabase(way.address)
    const ask = (seconds: number) => database.system(db => db.execute(sql`select pg_sleep(${seconds})`))
    await ask(11)

    const began = Date.now()
    const asked = Array.from({ length: 5 }, () => ask(1))
    await new Promise(sent => setTimeout(sent, 500))
    way.fallSilent()
    expect(await Promise.allSettled(asked)).toEqual(asked.map(() => expect.objectContaining({ status: 'rejected' })))
    expect(Date.now() - began).toBeLessThan(32_000)

    way.fallSilent(false)
    await ask(0)
    await database.close()
  },
)
