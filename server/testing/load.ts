import { once } from 'node:events'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import type { Place } from '../../e2e/session'
import { createApp } from '../core/app'
import { openDatabase } from '../core/database'
import { tenants } from '../core/tenants'
import { print } from './bench'
import { memberOf } from './company'
import { copyData } from './data'
import { dropDatabases, newDatabase } from './postgres'
import { prepare } from './prepared'
import { keptSample, sampleOnServer } from './sample'
import { startSuite } from './start'

/** The requests of a browser that opens the home page, the invoices, the calls and the customers. */
const everywhere = ['common/resources/notifications', 'common/resources/branches?page=1&per_page=300']
const pages = [
  everywhere,
  [...everywhere, 'invoices/invoices?page=1&type=invoices&records_access_type=team_records'],
  [
    ...everywhere,
    'crm/calls/fields',
    'common/resources/customers/statuses',
    'crm/targets/member',
    'crm/calls?page=1&records_access_type=team_records',
    'crm/delayed-actions?per_page=1',
    'crm/scheduled-actions?per_page=1',
  ],
  [...everywhere, 'common/resources/customers?page=1'],
]

const people = 20
const askers = 4
const seconds = 10

type Headers = Record<string, string>

/** Owners of the sample company, each with a login of his own, because callers take turns. */
const colleagues = async (address: string): Promise<Headers[]> => {
  const database = await openDatabase(address)
  try {
    const [tenant] = await database.system(db => db.select().from(tenants))
    const newMember = memberOf(database, createApp(database, []), tenant)
    const all: Headers[] = []
    while (all.length < people) {
      const { token } = await newMember({ is_owner: true })
      all.push({ 'tenant-key': tenant.public_key, authorization: `Bearer ${token}` })
    }
    return all
  } finally {
    await database.close()
  }
}

/**
 * These people open one page after the other without a pause, and are spread over the processes, as a proxy would do it. Who is
 * named several times asks for so many things at once.
 */
const askersAt = (processes: Place[], callers: Headers[]) => {
  const addresses = processes.map(({ address }) => address)
  const threads = Array.from({ length: askers }, (_, thread) => {
    const own = callers.flatMap((headers, turn) => (turn % askers === thread ? [{ headers, turn }] : []))
    const workerData = { addresses, pages, people: own }
    return new Worker(new URL('./asker.mjs', import.meta.url), { workerData, execArgv: [] })
  })
  return {
    /** The milliseconds that each answer has taken. */
    ask: async (length: number): Promise<number[]> => {
      const answers = threads.map(thread => once(thread, 'message'))
      threads.forEach(thread => thread.postMessage(length))
      return (await Promise.all(answers)).flat(2)
    },
    end: () => Promise.all(threads.map(thread => thread.terminate())),
  }
}

const sorted = (taken: number[]) => taken.sort((a, b) => a - b)

const askWithoutPause = async (processes: Place[], callers: Headers[]) => {
  const { ask, end } = askersAt(processes, callers)
  // The first requests are slower, because the code that they use is still being compiled.
  await ask(5)
  const taken = sorted(await ask(seconds))
  await end()
  return { persecond: taken.length / seconds, slow: taken[Math.floor(taken.length * 0.95)] }
}

/** How long somebody waits for a page while these others ask. Its requests begin together, as in a browser. */
const openBeside = async (processes: Place[], headers: Headers, others: Headers[]) => {
  const { ask, end } = askersAt(processes, others)
  const answered = async (path: string, turn: number) => {
    const { address } = processes[turn % processes.length]
    const answer = await fetch(`${address}/tenancy/modules/${path}`, { headers })
    await answer.arrayBuffer()
    if (!answer.ok) throw new Error(`${path}: ${answer.status}`)
  }
  let asking = true
  const asked = ask(seconds).then(() => (asking = false))
  await pause(1000)
  const taken: number[] = []
  while (asking) {
    const begun = performance.now()
    await Promise.all(pages.flat().map(answered))
    taken.push(performance.now() - begun)
    await pause(200)
  }
  await asked
  await end()
  return sorted(taken)[taken.length >> 1]
}

const measure = async (name: string, count: number, environment: Record<string, string>, atLeast: number) => {
  const [reader, ...others] = await colleagues(environment.DATABASE_URL ?? join(environment.DATA_DIR, 'database'))
  const program = ['--import', 'tsx', 'server/main.ts']
  const processes = await Promise.all(Array.from({ length: count }, () => startSuite(environment, program)))
  try {
    const { persecond, slow } = await askWithoutPause(processes, [reader, ...others])
    print(`${name}: requests a second`, persecond, '/s', { atLeast })
    print(`${name}: the slowest twentieth takes longer than`, slow, 'ms')
    const [flooding] = others
    for (const [beside, callers] of Object.entries({
      'eight people who never pause': others.slice(0, 8),
      'one login that floods': Array<Headers>(300).fill(flooding),
    }))
      print(`${name}: a page beside ${beside}`, await openBeside(processes, reader, callers), 'ms', { atMost: 1000 })
  } finally {
    await Promise.all(processes.map(one => one.stop()))
  }
}

/**
 * Measures how many requests the suite can serve: with the embedded database, or with `DATABASE_URL` by one, two and
 * four processes.
 */
export const benchLoad = async () => {
  const server = process.env.DATABASE_URL
  if (!server) return measure('embedded', 1, { DATA_DIR: copyData(await keptSample()) }, 140)
  const empty = await newDatabase(server)
  await prepare(empty)
  try {
    const { folder, address } = await sampleOnServer(server, empty)
    const shared = { DATA_DIR: copyData(folder), DATABASE_URL: address }
    for (const [count, atLeast] of [
      [1, 300],
      [2, 490],
      [4, 700],
    ])
      await measure(`${count} on PostgreSQL`, count, shared, atLeast)
  } finally {
    await dropDatabases(server, empty)
  }
}
