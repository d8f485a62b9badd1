import './prepare.mjs'
import { execFileSync, spawnSync } from 'node:child_process'

const onPath = names =>
  names.find(name => spawnSync('sh', ['-c', `command -v "${name}"`]).status === 0) ?? process.env.CHROMIUM

const browsers = ['chromium', 'chromium-browser', 'google-chrome']
if (!onPath(browsers)) {
  if (process.getuid?.() === 0 && onPath(['apt-get'])) {
    console.log('Installing Chromium ...')
    const options = {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    }
    execFileSync('apt-get', ['update', '-qq'], options)
    execFileSync('apt-get', ['install', '-y', '-qq', 'chromium'], options)
  } else {
    console.error('The browser tests need Chromium: install it, or name its program in the variable CHROMIUM.')
    process.exit(1)
  }
}

const steps = [
  ['types', 'vue-tsc', ['--noEmit']],
  ['style', 'eslint', ['.']],
  ['format', 'prettier', ['--check', '--log-level', 'warn', '.']],
  ['tests', 'vitest', ['run', ...process.argv.slice(2)]],
]
for (const [name, command, args] of steps) {
  const started = Date.now()
  const { status } = spawnSync(`node_modules/.bin/${command}`, args, { stdio: 'inherit' })
  console.log(`${name}: ${status === 0 ? 'ok' : 'failed'} (${Math.round((Date.now() - started) / 1000)} s)`)
  if (status !== 0) process.exit(status ?? 1)
}
