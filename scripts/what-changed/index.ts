import { execFile } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { temporaryFolder } from '../../server/testing/data'
import { startSuite } from '../../server/testing/start'
import { openCompany } from './company'
import { describeDifferences } from './differences'
import { logIn, password, type Name, type Person } from '../people'
import { addressesOf, readAll } from './reading'
import { approving } from './trades/approvals'
import { buying } from './trades/buying'
import { ordering } from './trades/orders'
import { selling } from './trades/selling'
import { serving } from './trades/services'
import { employing } from './trades/staff'

const run = async (command: string, args: string[], cwd = '.') =>
  (await promisify(execFile)(command, args, { cwd, maxBuffer: 2 ** 27 })).stdout.trim()

const git = (...args: string[]) => run('git', args)

/** Where this work has left the shared branch; without one, the last commit. */
const usualRevision = () => git('merge-base', 'HEAD', 'origin/HEAD').catch(() => 'HEAD')

const [given = await usualRevision()] = process.argv.slice(2)
const revision = await git('rev-parse', '--verify', '--quiet', `${given}^{commit}`).catch(() => undefined)
if (!revision) {
  console.error(`This clone has no revision "${given}".`)
  process.exit(2)
}

const DATA_DIR = temporaryFolder()

/** Starts the suite in a folder, which it builds first if need be, and logs these people in. */
const start = async <Known extends Name>(folder: string, names: readonly Known[]) => {
  // Both versions put the same address into links, whatever their ports.
  const passwords = { OWNER_PASSWORD: password, SAMPLE_PASSWORD: password }
  const environment = { DATA_DIR, DATABASE_URL: '', PUBLIC_URL: 'http://suite.example', ...passwords }
  const suite = await startSuite(environment, [join(folder, 'scripts/start.mjs')])
  const loggedIn = await Promise.all(names.map(async name => [name, await logIn(suite, name)]))
  return { suite, people: Object.fromEntries(loggedIn) as Record<Known, Person> }
}

/** They see all, the books, a representative's own customers, and the members. */
const readers = ['owner', 'youssef', 'karim', 'huda'] as const

const trades = { selling, buying, ordering, serving, employing, approving }

const work = async (people: Record<Name, Person>) => {
  const company = await openCompany(people)
  for (const [trade, steps] of Object.entries(trades))
    for (const [name, step] of Object.entries(steps(company)))
      await step().catch((error: Error) => console.log(`  Not done in ${trade}, ${name}: ${error.message}`))
}

const former = temporaryFolder()
const archive = join(former, 'former.tar')
await git('archive', `--output=${archive}`, revision)
await run('tar', ['-xf', archive, '-C', former])

console.log(`Making a company with ${await git('log', '-1', '--format=%h "%s"', revision)} ...`)
const before = await start(former, [...readers, 'mona', 'sara'])
console.log('Working in it ...')
await work(before.people)
console.log('Reading all of it ...')
// Into a file, since former versions end before a pipe has taken all of it.
await run('sh', ['-c', 'node --import tsx scripts/routes.ts > routes'], former)
const readable = [...readFileSync(join(former, 'routes'), 'utf8').matchAll(/^GET +(\S+)/gm)].map(([, path]) => path)
const addresses = await addressesOf(before.people.owner, readable)
const wasRead = await readAll(before.people, readers, addresses)
await before.suite.stop()

console.log('Reading all of it with this working copy ...')
const present = await start('.', readers)
const isRead = await readAll(present.people, readers, addresses)
await present.suite.stop()
console.log(describeDifferences(wasRead, isRead).join('\n'))
process.exit()
