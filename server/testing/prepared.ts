import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
} from 'node:fs'
import { join, resolve } from 'node:path'
import { openDatabase } from '../core/database'
import { schema } from '../core/schema'
import '../modules'
import { seedCentral } from '../modules/central'
import './papers'

const shelf = resolve('node_modules/.cache/prepared-data')
const keptFor = 3_600_000

export const prepare = async (address: string) => {
  const database = await openDatabase(address, { durable: false })
  await database.system(seedCentral)
  await database.close()
}

/** Of all that a prepared database follows from. */
const fingerprint = () => {
  const central = 'server/modules/central'
  const sources = [
    'node_modules/@electric-sql/pglite/package.json',
    'server/core/migration.ts',
    `${central}/seed.ts`,
    ...readdirSync(`${central}/data`).map(name => `${central}/data/${name}`),
  ]
  const hash = createHash('sha256').update(schema().version)
  for (const source of sources) hash.update(readFileSync(source))
  return hash.digest('hex').slice(0, 16)
}

/** Made once and kept from run to run. It appears whole or not at all, since runs may overlap. */
export const keptData = async () => {
  const kept = join(shelf, fingerprint())
  if (!existsSync(kept)) {
    mkdirSync(shelf, { recursive: true })
    for (const old of readdirSync(shelf).map(name => join(shelf, name)))
      if (Date.now() - statSync(old).mtimeMs > keptFor) rmSync(old, { recursive: true, force: true })
    const made = mkdtempSync(join(shelf, 'new-'))
    await prepare(made)
    if (existsSync(kept)) rmSync(made, { recursive: true })
    else renameSync(made, kept)
  }
  utimesSync(kept, new Date(), new Date())
  return kept
}
