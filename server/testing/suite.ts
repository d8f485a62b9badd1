import { inject } from 'vitest'
import { createApp } from '../core/app'
import { openDatabase } from '../core/database'
import { endpoints } from '../modules'
import { serverSettings } from '../settings'
import { newCompany } from './company'
import { copyData, temporaryFolder } from './data'
import { paperEndpoints } from './papers'

const open = async () => {
  serverSettings.DATA_DIR = temporaryFolder()
  const database = await openDatabase(inject('databaseUrl') || copyData(inject('preparedData')))
  return { database, app: createApp(database, [...endpoints, ...paperEndpoints]) }
}

// Opened while the file is imported, so that no test's time pays for it.
const opened = await open()

/** One server a test file, on a copy of the prepared data folder. */
export const suite = async () => opened

/** A company of its own for one test. */
export const company = async () => {
  const { database, app } = await suite()
  return newCompany(database, app)
}
