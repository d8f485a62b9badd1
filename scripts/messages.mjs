import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Puts the texts of the client into the order of their keys, so that each has one place. */
for (const file of readdirSync('client/locales', { recursive: true }).filter(name => name.endsWith('.json'))) {
  const path = join('client/locales', file)
  const texts = Object.entries(JSON.parse(readFileSync(path, 'utf8')))
  writeFileSync(path, `${JSON.stringify(Object.fromEntries(texts.sort(([a], [b]) => (a < b ? -1 : 1))), null, 2)}\n`)
}
