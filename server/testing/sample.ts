import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, inject } from 'vitest'
import { openDatabase } from '../core/database'
import { tenants } from '../core/tenants'
import { serverSettings } from '../settings'
import { copyData, folderOfRun } from './data'
import { newDatabase } from './postgres'
import { fingerprint, kept, madeOnce } from './shelf'
import { startSuite } from './start'

/** The password of the owner and of all others. */
export const samplePassword = 'Nile-River-26'

/** Makes the data by a first start, as a user would. It runs from the source, so that nothing has to be built. */
const firstStart = async (environment: Record<string, string>) => {
  const passwords = { OWNER_PASSWORD: samplePassword, SAMPLE_PASSWORD: samplePassword }
  const suite = await startSuite({ ...environment, ...passwords }, ['--import', 'tsx', 'server/main.ts'])
  await suite.stop()
}

const sources = () =>
  ['server', 'contract']
    .flatMap(folder => readdirSync(folder, { recursive: true }).map(path => join(folder, String(path))))
    .filter(path => /\.\w+$/.test(path) && !/^server\/testing|\b(test|bench|proof)\.ts$/.test(path))
    .sort()

/** The data folder of the sample company. It is made anew each day, because its history ends today. */
export const keptSample = () => {
  const now = new Date()
  const made = fingerprint(
    ['package-lock.json', ...sources()],
    `${now.toISOString().slice(0, 10)} ${now.toDateString()}`,
  )
  return kept(`sample-${made}`, DATA_DIR => firstStart({ DATA_DIR, DATABASE_URL: '' }))
}

/** The same data on a PostgreSQL server, while the tests run there. */
export const sampleOnServer = async (server: string, prepared: string) => {
  const folder = await madeOnce(join(folderOfRun(), 'sample'), async DATA_DIR => {
    const DATABASE_URL = await newDatabase(server, prepared)
    await firstStart({ DATA_DIR, DATABASE_URL })
    writeFileSync(join(DATA_DIR, 'address'), DATABASE_URL)
  })
  return { folder, address: await newDatabase(server, readFileSync(join(folder, 'address'), 'utf8')) }
}

/** A copy of the sample company that belongs to this test file. */
export const sampleCompany = async () => {
  const prepared = inject('databaseUrl')
  const onServer = prepared ? await sampleOnServer(process.env.DATABASE_URL!, prepared) : undefined
  const folder = (serverSettings.DATA_DIR = copyData(onServer?.folder ?? (await keptSample())))
  const database = await openDatabase(onServer?.address ?? join(folder, 'database'), { durable: false })
  afterAll(() => database.close())
  const [tenant] = await database.system(db => db.select().from(tenants))
  return { database, tenant }
}
