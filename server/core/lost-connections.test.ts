import { sql } from 'drizzle-orm'
import { once } from 'node:events'
import { connect, createServer, type AddressInfo, type Socket } from 'node:net'
import { expect, inject, onTestFinished, test, vi } from 'vitest'
import { newDatabase } from '../testing/postgres'
import { openDatabase } from './database'
import { CannotStart, logFailure } from './start'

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
  return {
    address: Object.assign(new URL(address), at).href,
    fallSilent: (now = true) => void (silent = now),
    cut: () => open.forEach(socket => socket.destroy()),
  }
}

test.runIf(inject('databaseUrl'))(
  'a database machine that vanishes holds nobody longer than half a minute, and a long query may go on',
  async () => {
    const way = await wayTo(await newDatabase(process.env.DATABASE_URL!, inject('databaseUrl')))
    const database = await openDatabase(way.address)
    const ask = (seconds: number) => database.system(db => db.execute(sql`select pg_sleep(${seconds})`))
    await ask(11)

    const began = Date.now()
    const asked = Array.from({ length: 5 }, () => ask(1))
    await new Promise(sent => setTimeout(sent, 500))
    way.fallSilent()
    const given = await Promise.allSettled(asked)
    expect(given).toEqual(asked.map(() => ({ status: 'rejected', reason: expect.any(CannotStart) })))
    expect(Date.now() - began).toBeLessThan(32_000)

    way.fallSilent(false)
    await ask(0)
    await database.close()
  },
)

test.runIf(inject('databaseUrl'))(
  'a database server that crashes is told in one sentence, however many transactions it ends',
  async () => {
    const way = await wayTo(await newDatabase(process.env.DATABASE_URL!, inject('databaseUrl')))
    const database = await openDatabase(way.address)
    const log = vi.spyOn(console, 'error').mockReturnValue()
    onTestFinished(() => log.mockRestore())
    const ended = await Promise.allSettled(
      Array.from({ length: 3 }, () =>
        database.system(async db => {
          await db.execute(sql`select pg_sleep(0.2)`)
          way.cut()
          await db.execute(sql`select 1`)
        }),
      ),
    )
    for (const one of ended) logFailure('GET areas', (one as PromiseRejectedResult).reason)
    expect(log.mock.calls).toEqual([[expect.stringMatching(/^The database server has gone away/)]])
    await database.close()
  },
)
