// Programs that tests need in addition to the packages.
import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync, readdirSync, realpathSync } from 'node:fs'
import { dirname } from 'node:path'

const onPath = name => spawnSync('sh', ['-c', `command -v "${name}"`], { encoding: 'utf8' }).stdout.trim()

let updated = false

/** Installs a Debian package, if the process has the rights to do so. */
const install = name => {
  if (process.getuid?.() !== 0 || !onPath('apt-get')) return
  console.log(`Installing ${name} ...`)
  const options = { stdio: ['ignore', 'ignore', 'inherit'], env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
  if (!updated) execFileSync('apt-get', ['update', '-qq'], options)
  updated = true
  spawnSync('apt-get', ['install', '-y', '-qq', name], options)
}

const need = (find, name, otherwise) => {
  if (!find()) install(name)
  const found = find()
  if (found) return found
  console.error(otherwise)
  process.exit(1)
}

export const needChromium = () => {
  if (process.env.CHROMIUM) return
  const find = () => ['chromium', 'chromium-browser', 'google-chrome'].some(onPath)
  need(find, 'chromium', 'The browser tests need Chromium: install it, or name its program in the variable CHROMIUM.')
  // This one only makes the tests faster; they also run without it.
  if (!onPath('chromium-headless-shell')) install('chromium-headless-shell')
}

/** Returns the folder with PostgreSQL's programs, which Debian does not put on the path. */
export const needPostgres = () => {
  const debian = '/usr/lib/postgresql'
  const find = () =>
    (existsSync(debian) ? readdirSync(debian) : [])
      .sort((a, b) => b - a)
      .map(version => `${debian}/${version}/bin`)
      .find(folder => existsSync(`${folder}/initdb`)) ??
    (onPath('initdb') && dirname(realpathSync(onPath('initdb'))))
  return need(find, 'postgresql', 'This needs PostgreSQL 15 or newer: install it, with initdb on the path.')
}
