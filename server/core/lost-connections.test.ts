/*
 * Checks against a real database server how queries fare when the connection to it is disturbed. A
 * small TCP proxy stands between the two: `wayTo` gives an address that leads through it, and the
 * tests refuse, silence or cut its connections while queries run. The first test depends on real
 * seconds, which must fit the waiting times in lost-connections.ts.
 */
import { sql } from 'drizzle-orm'
import { once } from 'node:events'
import { connect, createServer, type AddressInfo, type Socket } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, inject, onTestFinished, test, vi } from 'vitest'
import { newDatabase } from '../testing/postgres'
import { openDatabase } from './database'
import { CannotStart, logFailure } from './start'

/** A way to the database server that can refuse new connections, or hold back all that goes through the open ones. */
const wayTo = async (address: string) => {
  const { hostname, port } = new URL(address)
  const open: Socket[] = []
  let [silent, refusing] = [false, false]
  const way = createServer(here => {
    if (refusing) return void here.destroy()
    const there = connect(Number(port || 5432), hostname)
    open.push(here, there)
    here.on('data', bytes => there.write(bytes))
    there.on('data', bytes => here.write(bytes))
    for (const socket of [here, there]) {
      // A socket error without a listener would end the whole test process.
      socket.on('error', () => {})
      // Connections made during a silence are accepted but carry nothing, so a client hangs while
      // connecting instead of being refused.
      if (silent) socket.pause()
    }
  })
  await once(way.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => {
    for (const socket of open) socket.destroy()
    way.close()
  })
  const at = { hostname: '127.0.0.1', port: String((way.address() as AddressInfo).port) }
  return {
    address: Object.assign(new URL(address), at).href,
    // Pausing keeps the sockets open and the bytes waiting, so nothing is lost once they resume.
    fallSilent(now = true) {
      silent = now
      for (const socket of open) socket[silent ? 'pause' : 'resume']()
    },
    refuse: (now = true) => void (refusing = now),
    cut: () => open.forEach(socket => socket.destroy()),
  }
}

test.runIf(inject('databaseUrl'))(
  'a long query goes on while a database server refuses connections or rests; one that vanishes holds nobody longer than half a minute',
  async () => {
    const way = await wayTo(await newDatabase(process.env.DATABASE_URL!, inject('databaseUrl')))
    const database = await openDatabase(way.address)
    const ask = (seconds: number) => database.system(db => db.execute(sql`select pg_sleep(${seconds})`))
    // The query is first suspected after 10 seconds and could be ended only after 13 more without
    // an answer, at second 23. Refusal and silence last from second 9 to 22, so it survives.
    const long = ask(25)
    await wait(9000)
    way.refuse()
    await wait(3000)
    way.refuse(false)
    way.fallSilent()
    await wait(10_000)
    way.fallSilent(false)
    await long

    const began = Date.now()
    // Five of them are answered on known connections, the others only while theirs are made.
    const asked = Array.from({ length: 5 }, () => ask(1))
    await wait(500)
    way.fallSilent()
    asked.push(ask(1))
    const given = await Promise.allSettled(asked)
    expect(given).toEqual(asked.map(() => ({ status: 'rejected', reason: expect.any(CannotStart) })))
    // The first look comes within 12.5 seconds, its question waits 7, the next round comes within
    // 2.5 and waits 7 again. That makes 29 at most.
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
          // The pause gives all three transactions time to be under way before the first of them
          // cuts every connection.
          await db.execute(sql`select pg_sleep(0.2)`)
          way.cut()
          await db.execute(sql`select 1`)
        }),
      ),
    )
    for (const one of ended) logFailure('GET areas', (one as PromiseRejectedResult).reason)
    // Three failures were logged one after another, yet a single call with a single sentence may
    // come out.
    expect(log.mock.calls).toEqual([[expect.stringMatching(/^The database server has gone away/)]])
    await database.close()
  },
)
