import { byPrecedence } from '../server/core/endpoint'
import { endpoints } from '../server/modules'

for (const { method, path, central } of [...endpoints].sort(
  (a, b) => a.path.localeCompare(b.path) || byPrecedence(a, b),
))
  console.log(method, `${central ? 'central/' : ''}${path}`)
process.exit()
