import './prepare.mjs'
import { execSync } from 'node:child_process'
import { existsSync, readdirSync, statSync } from 'node:fs'

const changed = path =>
  statSync(path).isDirectory()
    ? Math.max(0, ...readdirSync(path).map(name => changed(`${path}/${name}`)))
    : statSync(path).mtimeMs

const built = 'dist/server/main.js'
const sources = ['client', 'contract', 'server', 'package-lock.json', 'vite.config.ts']
if (!existsSync(built) || Math.max(...sources.map(changed)) > statSync(built).mtimeMs) {
  console.log('Building ...')
  execSync('npm run --silent build', { stdio: 'inherit' })
}

process.env.NODE_ENV ??= 'production'
await import('../dist/server/main.js')
