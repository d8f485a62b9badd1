// `npm run bench -- items client` measures these apps and the pages. Without names everything is measured.
import { existsSync, readdirSync } from 'node:fs'
import { benchClient } from '../e2e/bench'
import { printMisses, runBench } from '../server/testing/bench'
import { benchLoad } from '../server/testing/load'

const apps = readdirSync('server/modules').filter(app => existsSync(`server/modules/${app}/bench.ts`))
/** Measurements that do not belong to an app. */
const others: Record<string, () => Promise<unknown>> = { client: benchClient, load: benchLoad }
const known = [...apps, ...Object.keys(others)]
const chosen = process.argv.length > 2 ? process.argv.slice(2) : known
if (chosen.some(name => !known.includes(name))) {
  console.error(`There are figures of ${known.join(', ')}. An app's come from server/modules/<app>/bench.ts.`)
  process.exit(2)
}

for (const name of chosen) {
  console.log(`\n${name}`)
  if (others[name]) await others[name]()
  else await runBench((await import(`../server/modules/${name}/bench.ts`)).default)
}
printMisses()
process.exit()
