import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { request, type Place } from '../../e2e/session'
import { print } from './bench'
import { copyData } from './data'
import { dropDatabases, newDatabase } from './postgres'
import { prepare } from './prepared'
import { keptSample, sampleOnServer, samplePassword } from './sample'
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

/**
 * Twenty people who open one page after the other without a pause. They are spread over the processes, as a proxy would
 * do it.
 */
const askWithoutPause = async (processes: Place[]) => {
  const { tenant } = (await request(processes[0], 'central/tenants/demo')).tenant
  const known = { 'tenant-key': tenant.public_key }
  // Each has a login of his own, because callers take turns.
  const logins: object[] = []
  while (logins.length < people) {
    const { token: recaptcha } = await request(processes[0], 'auth/captcha', known, {})
    const owner = { email: 'owner@demo.example', password: samplePassword, recaptcha }
    logins.push({ ...known, authorization: `Bearer ${await request(processes[0], 'auth/login', known, owner)}` })
  }

  const addresses = processes.map(({ address }) => address)
  const threads = Array.from({ length: askers }, (_, thread) => {
    const own = logins.flatMap((headers, turn) => (turn % askers === thread ? [{ headers, turn }] : []))
    const workerData = { addresses, pages, people: own }
    return new Worker(new URL('./asker.mjs', import.meta.url), { workerData, execArgv: [] })
  })
  const all = async (length: number): Promise<number[]> => {
    const answers = threads.map(thread => once(thread, 'message'))
    threads.forEach(thread => thread.postMessage(length))
    return (await Promise.all(answers)).flat(2)
  }
  try {
    // The first requests are slower, because the code that they use is still being compiled.
    await all(5)
    const taken = await all(seconds)
    return { persecond: taken.length / seconds, slow: taken.sort((a, b) => a - b)[Math.floor(taken.length * 0.95)] }
  } finally {
    await Promise.all(threads.map(thread => thread.terminate()))
  }
}

const measure = async (name: string, count: number, environment: Record<string, string>, atLeast: number) => {
  const program = ['--import', 'tsx', 'server/main.ts']
  const processes = await Promise.all(Array.from({ length: count }, () => startSuite(environment, program)))
  try {
    const { persecond, slow } = await askWithoutPause(processes)
    print(`${name}: requests a second`, persecond, '/s', { atLeast })
    print(`${name}: the slowest twentieth takes longer than`, slow, 'ms')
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
