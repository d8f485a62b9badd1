import { getTableName } from 'drizzle-orm'
import { relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { askedBy, byPrecedence } from '../server/core/endpoint'
import { changingTables, hearers } from '../server/core/events'
import { origin } from '../server/core/origin'

// Several calls may lead to one endpoint. The outermost stands in the app to which it belongs.
Error.stackTraceLimit = 50
origin.find = () => {
  const calls = [...new Error().stack!.matchAll(/[^\s(]+\/server\/(modules|core)\/[^:]+:\d+/g)]
  const [place] = calls.findLast(([, part]) => part === 'modules') ?? calls.at(-1)!
  return relative(process.cwd(), place.startsWith('file:') ? fileURLToPath(place) : place)
}
const { endpoints } = await import('../server/modules')

// An address may be given as the browser shows it: /tenancy/modules/pbs/entities/12?page=1
const words = process.argv
  .slice(2)
  .map(word => word.replace(/^.*\/tenancy\/|\?.*$/g, '').replace(/\/\d+(?=\/|$)/g, '/{}'))

/** Each word stands in the address, the name of the table or the file, or is the name of a right. */
const isWanted = ([name, file = '', asked = '']: string[]) => {
  const text = `${name} ${file}`.replace(/\{\w+\}/g, '{}')
  const rights = asked.split(/[ ,/]+/)
  return words.every(word => text.includes(word) || rights.includes(word))
}

const served = [...endpoints]
  .sort((a, b) => a.path.localeCompare(b.path) || byPrecedence(a, b))
  .map(endpoint => {
    const { method, path, central, madeAt } = endpoint
    return [`${method} ${central ? 'central/' : ''}${path}`, madeAt!, central ? 'anyone' : askedBy(endpoint)]
  })
  .filter(isWanted)

const named = hearers
  .flatMap(({ table, madeAt }) => (table ? [[`ON ${getTableName(table)}`, madeAt]] : []))
  .sort(([one], [other]) => one.localeCompare(other))
  .filter(isWanted)
const isTableWanted = [...changingTables].some(table => isWanted([`ON ${getTableName(table)}`]))
const unnamed = hearers
  .flatMap(({ table, madeAt }) => (table ? [] : [['ON any table', madeAt]]))
  .filter(line => isTableWanted || isWanted(line))

const lines = [...served, ...named, ...unnamed]
if (!lines.length)
  console.error('No endpoint, table or file has all these words. Pages stand in client/modules/<app>/index.ts.')
const widths = [0, 1].map(place => Math.max(...lines.map(texts => texts[place].length)))
const printed = lines.map(([name, file, asked = '']) =>
  `${name.padEnd(widths[0])}  ${file.padEnd(widths[1])}  ${asked}`.trimEnd(),
)
// Whoever reads by a pipe may be slower than this process, which must not end before.
process.stdout.write(printed.map(line => `${line}\n`).join(''), () => process.exit(lines.length ? 0 : 1))
