// This script uses no packages, since it runs before they are installed.
import { execSync } from 'node:child_process'
import { existsSync, readFileSync, statSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

process.chdir(fileURLToPath(new URL('..', import.meta.url)))

const wanted = JSON.parse(readFileSync('package.json', 'utf8')).engines.node.replace('>=', '')
const newer = (a, b) => a.reduce((order, part, index) => order || part - (b[index] ?? 0), 0) >= 0
if (!newer(process.versions.node.split('.').map(Number), wanted.split('.').map(Number))) {
  console.error(`Quorvantis needs Node.js ${wanted} or newer; this is ${process.versions.node}.`)
  process.exit(1)
}

const installed = 'node_modules/.package-lock.json'
if (!existsSync(installed) || statSync(installed).mtimeMs < statSync('package-lock.json').mtimeMs) {
  console.log('Installing packages ...')
  // The build needs the development packages even if NODE_ENV is "production".
  execSync('npm ci --include=dev --no-audit --no-fund --loglevel=error', { stdio: 'inherit' })
}
