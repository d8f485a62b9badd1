import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { openDatabase, type Database } from '../core/database'
import { claimFolder } from '../core/folder'
import '../modules'
import { seedCentral } from '../modules/central'
import { serverSettings } from '../settings'
import { awaitOtherStarts } from './alone'

/** The database that the settings name, in line with this version. `answer` serves commands while it is held. */
export const openData = async (
  answer?: Parameters<typeof claimFolder>[1],
  tell?: (news: string) => void,
): Promise<Database> => {
  const { DATABASE_URL, DATA_DIR } = serverSettings
  if (!DATABASE_URL) await claimFolder(DATA_DIR, answer)
  const folder = join(DATA_DIR, 'database')
  if (!DATABASE_URL && !existsSync(folder)) tell?.(`Making the database in ${folder} ...`)
  const database = await openDatabase(DATABASE_URL || folder)
  await database.system(async db => {
    await awaitOtherStarts(db)
    await seedCentral(db)
  })
  return database
}
