import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { isServerAddress, openDatabase, type Database } from '../core/database'
import { claimFolder, keepPrivate } from '../core/folder'
import { CannotStart, throwExplained, type Tell } from '../core/start'
import '../modules'
import { seedCentral } from '../modules/central'
import { serverSettings } from '../settings'
import { awaitOtherStarts } from './alone'

/**
 * The address of the PostgreSQL server, if the settings name one. Error messages do not show it, because it may contain
 * a password.
 */
export const serverAddress = () => {
  const { DATABASE_URL } = serverSettings
  if (DATABASE_URL && !(isServerAddress(DATABASE_URL) && URL.canParse(DATABASE_URL)))
    throw new CannotStart(
      'DATABASE_URL must be the address of a PostgreSQL server: postgres://user:password@host/database',
    )
  return DATABASE_URL
}

const open = async (answer?: Parameters<typeof claimFolder>[1], tell?: Tell) => {
  const DATABASE_URL = serverAddress()
  const { DATA_DIR } = serverSettings
  if (!DATABASE_URL) await claimFolder(DATA_DIR, answer)
  const folder = join(DATA_DIR, 'database')
  if (!DATABASE_URL && !existsSync(folder)) tell?.(`Making the database in ${resolve(folder)} ...`)
  const database = await openDatabase(DATABASE_URL || folder, { tell })
  if (DATABASE_URL) keepPrivate(DATA_DIR)
  await database.system(async db => {
    await awaitOtherStarts(db)
    await seedCentral(db)
  })
  return database
}

/**
 * Opens the database that the settings name, and updates it to this version. `answer` serves commands while it is open.
 */
export const openData = (...given: Parameters<typeof open>): Promise<Database> => open(...given).catch(throwExplained)
