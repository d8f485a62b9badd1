/*
 * Fills a database with the central data and keeps the result under a name made from a fingerprint
 * of its sources and the schema version.
 */
import { readdirSync } from 'node:fs'
import { openDatabase } from '../core/database'
import { schema } from '../core/schema'
import '../modules'
import { seedCentral } from '../modules/central'
import './papers'
import { fingerprint, kept } from './shelf'

export const prepare = async (address: string) => {
  const database = await openDatabase(address, { durable: false })
  await database.system(seedCentral)
  await database.close()
}

const central = 'server/modules/central'

/** An empty database with all tables and with the data that all companies share. */
export const keptData = () => {
  // A new file in the data folder is picked up by itself; another source elsewhere has to be
  // listed here.
  const sources = [
    'node_modules/@electric-sql/pglite/package.json',
    'server/core/migration.ts',
    `${central}/seed.ts`,
    ...readdirSync(`${central}/data`).map(name => `${central}/data/${name}`),
  ]
  return kept(`empty-${fingerprint(sources, schema().version)}`, prepare)
}
