import { relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { byPrecedence, origin } from '../server/core/endpoint'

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
  .map(({ method, path, central, madeAt }) => [`${method} ${central ? 'central/' : ''}${path}`, madeAt!])
  .filter(texts => texts.some(text => text.replace(/\{\w+\}/g, '{}').includes(wanted)))
const width = Math.max(...routes.map(([route]) => route.length))
for (const [route, file] of routes) console.log(`${route.padEnd(width)}  ${file}`)
process.exit(routes.length ? 0 : 1)
