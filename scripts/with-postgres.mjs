// Runs a command with DATABASE_URL set to a new PostgreSQL server, which is removed afterwards.
import { execFileSync, spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { chownSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { needPostgres } from './programs.mjs'

const programs = needPostgres()
const folder = mkdtempSync(join(tmpdir(), 'quorvantis-postgres-'))

// PostgreSQL refuses to run as root.
const idOf = kind => Number(execFileSync('id', [kind, 'nobody']))
const account = process.getuid?.() === 0 ? { uid: idOf('-u'), gid: idOf('-g') } : undefined
if (account) chownSync(folder, account.uid, account.gid)
const run = (program, ...args) =>
  execFileSync(join(programs, program), args, { ...account, cwd: folder, stdio: ['ignore', 'ignore', 'inherit'] })

const probe = createServer().listen(0, '127.0.0.1')
await once(probe, 'listening')
const { port } = probe.address()
await once(probe.close(), 'close')

const password = randomBytes(12).toString('hex')
run(
  'initdb',
  '-D',
  'data',
  '-U',
  'postgres',
  '-E',
  'UTF8',
  '--locale=C.UTF-8',
  '--auth-local=trust',
  '--auth-host=scram-sha-256',
  '--no-sync',
)
const settings = {
  port,
  listen_addresses: '127.0.0.1',
  unix_socket_directories: folder,
  max_connections: 300,
  fsync: 'off',
}
writeFileSync(
  join(folder, 'data/postgresql.auto.conf'),
  Object.entries(settings)
    .map(([name, value]) => `${name} = '${value}'\n`)
    .join(''),
)
run('pg_ctl', '-D', 'data', '-l', 'log', 'start')
process.on('exit', () => {
  run('pg_ctl', '-D', 'data', '-m', 'immediate', 'stop')
  rmSync(folder, { recursive: true, force: true })
})

// The role is no superuser, since row security does not apply to superusers.
const statements = [
  `create role suite login createrole createdb password '${password}'`,
  'create database suite owner suite',
  // Needed to drop a database while PostgreSQL is cleaning it up.
  'grant pg_signal_backend to suite',
]
run('psql', '-h', folder, '-p', String(port), '-U', 'postgres', ...statements.flatMap(statement => ['-c', statement]))

const [program, ...args] = process.argv.slice(2)
const env = { ...process.env, DATABASE_URL: `postgres://suite:${password}@127.0.0.1:${port}/suite` }
const running = spawn(program, args, { stdio: 'inherit', env })
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => running.kill(signal))
const [status] = await once(running, 'exit')
process.exit(status ?? 1)
