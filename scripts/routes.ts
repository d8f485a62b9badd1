import { relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { askedBy, byPrecedence, origin } from '../server/core/endpoint'

// Several calls may lead to one endpoint. The outermost stands in the app to which it belongs.
Error.stackTraceLimit = 50
origin.find = () => {
  const calls = [...new Error().stack!.matchAll(/[^\s(]+\/server\/modules\/[^:]+:\d+/g)]
  const [place] = calls.at(-1)!
  return relative(process.cwd(), place.startsWith('file:') ? fileURLToPath(place) : place)
}
const { endpoints } = await import('../server/modules')

// An address may be given as the browser shows it: /tenancy/modules/pbs/entities/12?page=1
const wanted = (process.argv[2] ?? '').replace(/^.*\/tenancy\/|\?.*$/g, '').replace(/\/\d+(?=\/|$)/g, '/{}')
const routes = [...endpoints]
  .sort((a, b) => a.path.localeCompare(b.path) || byPrecedence(a, b))
  .map(endpoint => {
    const { method, path, central, madeAt } = endpoint
    return [`${method} ${central ? 'central/' : ''}${path}`, madeAt!, central ? 'anyone' : askedBy(endpoint)]
  })
  .filter(texts => texts.some(text => text.replace(/\{\w+\}/g, '{}').includes(wanted)))
const widths = [0, 1].map(place => Math.max(...routes.map(texts => texts[place].length)))
const lines = routes.map(([route, file, asked]) => `${route.padEnd(widths[0])}  ${file.padEnd(widths[1])}  ${asked}\n`)
// Whoever reads by a pipe may be slower than this process, which must not end before.
process.stdout.write(lines.join(''), () => process.exit(routes.length ? 0 : 1))
