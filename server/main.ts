import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import type { Server } from 'node:http'
import { clientApp } from './client'
import { addCompany } from './companies/add'
import { checkSettings, readPushAccount } from './companies/check-settings'
import { openData } from './companies/data'
import { greeting } from './companies/greeting'
import { seedFirstCompany } from './companies/sample'
import { createApp } from './core/app'
import type { Database } from './core/database'
import { moveApart } from './core/embedded'
import { mailFolder } from './core/mail/folder'
import { meetNeedsOfAll } from './core/needs'
import { drivers } from './core/outbox'
import { pauseQueues, resumeEvery, resumeQueues } from './core/queue'
import { firebaseDriver, push } from './core/push'
import { serveRealtime, shareRealtime } from './core/realtime'
import { keepRoutinesGoing } from './core/routines'
import { checkPort, giveUp, logFailure } from './core/start'
import { endpoints } from './modules'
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
  await moveApart()
  return { database, welcome }
}
const { database, welcome } = await begin().catch(giveUp)

await resumeQueues(database)
const resuming = setInterval(() => resumeQueues(database).catch(error => logFailure('sending', error)), resumeEvery)
const stopRoutines = keepRoutinesGoing(database)

const suite = new Hono()
  .route('/', createApp(database, endpoints))
  // The client has pages under the API's address too. Only a browser that opens a page asks for HTML.
  .all('/tenancy/*', (http, next) => (http.req.header('accept')?.includes('text/html') ? next() : http.json(null, 404)))
  .route('/', clientApp('dist/client'))

const server = serve({ fetch: suite.fetch, hostname: settings.HOST, port: Number(settings.PORT) }, () =>
  console.log(welcome),
)
const stopSharing = settings.DATABASE_URL ? shareRealtime(settings.DATABASE_URL) : undefined
serveRealtime(server as Server, database)

/** Most milliseconds that a stopping server waits for its database. */
const longestGoodbye = 5000

const stop = async () => {
  server.close()
  clearInterval(resuming)
  stopRoutines()
  await pauseQueues()
  // A database that does not answer any more must not keep the process.
  setTimeout(() => process.exit(), longestGoodbye)
  await stopSharing?.()
  void database.close().finally(() => process.exit())
}
process.on('SIGINT', stop)
process.on('SIGTERM', stop)
