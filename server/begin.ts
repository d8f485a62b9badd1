import { addCompany } from './companies/add'
import { checkSettings, readPushAccount } from './companies/check-settings'
import { openData } from './companies/data'
import { greeting } from './companies/greeting'
import { seedFirstCompany } from './companies/sample'
import type { Database } from './core/database'
import { mailFolder } from './core/mail/folder'
import { meetNeedsOfAll } from './core/needs'
import { drivers } from './core/outbox'
import { firebaseDriver, push } from './core/push'
import { checkPort, giveUp } from './core/start'
import { serverSettings as settings } from './settings'

/** Settings come first: the passwords of a new company are shown only once, and a start that fails shows none. */
const begin = async () => {
  checkSettings(settings)
  await checkPort(Number(settings.PORT), settings.HOST)
  if (settings.PUSH_ACCOUNT) push.send = firebaseDriver(readPushAccount(settings.PUSH_ACCOUNT))
  if (settings.MAIL_FOLDER) drivers.mail = mailFolder(settings.MAIL_FOLDER)
  const database: Database = await openData(order => addCompany(database, order), console.log)
  const welcome = await greeting(database, await seedFirstCompany(database, settings, console.log))
  await meetNeedsOfAll(database, console.log)
  return { database, welcome }
}

/** The first start loads this file alone, and makes the data while the client is still being built. */
export const { database, welcome } = await begin().catch(giveUp)
