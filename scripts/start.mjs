import './prepare.mjs'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs'

const changed = path =>
  statSync(path).isDirectory()
    ? Math.max(0, ...readdirSync(path).map(name => changed(`${path}/${name}`)))
    : statSync(path).mtimeMs

/** A build that fails ends the start, and a start that fails ends its builds. */
const build = async (...options) => {
  const command = ['node_modules/vite/bin/vite.js', 'build', '-l', 'warn', ...options]
  const building = spawn(process.execPath, command, { stdio: 'inherit' })
  // Asked to end, it would go on for seconds, and the next start could not build meanwhile.
  process.on('exit', () => building.kill('SIGKILL'))
  const [status] = await once(building, 'exit')
  if (status !== 0) process.exit(1)
}

process.env.NODE_ENV ??= 'production'
const onlyBuilds = process.argv.includes('--only-build')

const built = ['dist/client/index.html', 'dist/server/main.js']
const sources = ['client', 'contract', 'server', 'package-lock.json', 'vite.config.ts']
const lastChange = Math.max(...sources.map(changed))
if (!built.every(file => existsSync(file) && changed(file) >= lastChange)) {
  console.log('Building ...')
  await build('--ssr')
  const client = build('--outDir', '../dist/client.new')
  // A new database is made meanwhile. Existing data are not touched before the whole version is there.
  const isNew = !onlyBuilds && !process.env.DATABASE_URL && !existsSync(`${process.env.DATA_DIR ?? 'data'}/database`)
  if (isNew) await import('../dist/server/begin.js')
  await client
  // The client comes to its place last, so that the next start builds again if this one is interrupted.
  rmSync('dist/client', { recursive: true, force: true })
  renameSync('dist/client.new', 'dist/client')
}

if (!onlyBuilds) await import('../dist/server/main.js')
