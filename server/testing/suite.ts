import { inject } from 'vitest'
import { createApp } from '../core/app'
import { openDatabase } from '../core/database'
import { endpoints } from '../modules'
import { serverSettings } from '../settings'
import { newCompany } from './company'
import { copyData, temporaryFolder } from './data'
import { paperEndpoints } from './papers'
import { newDatabase } from './postgres'

const open = async () => {
  serverSettings.DATA_DIR = temporaryFolder()
  const prepared = inject('databaseUrl')
  const address = prepared ? await newDatabase(process.env.DATABASE_URL!, prepared) : copyData(inject('preparedData'))
  const database = await openDatabase(address, { durable: false })
  return { database, app: createApp(database, [...endpoints, ...paperEndpoints]) }
}

// Opened while the file is imported, so that its time counts for no test.
const opened = await open()

/** The server of this process, on a copy of the prepared database. The apps' test files use it one after the other. */
export const suite = async () => opened

/** A new company for one test. */
export const company = async () => {
  const { database, app } = await suite()
  return newCompany(database, app)
}
