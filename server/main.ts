import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import { readFileSync } from 'node:fs'
import type { Server } from 'node:http'
import { clientApp } from './client'
import { addCompany } from './companies/add'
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
import { checkPort, giveUp } from './core/start'
import { endpoints } from './modules'
import { serverSettings as settings } from './settings'

await checkPort(Number(settings.PORT), settings.HOST).catch(giveUp)
const database: Database = await openData(order => addCompany(database, order), console.log).catch(giveUp)
const welcome = await greeting(database, await seedFirstCompany(database, settings, console.log))
await meetNeedsOfAll(database)
await moveApart()

if (settings.PUSH_ACCOUNT) push.send = firebaseDriver(JSON.parse(readFileSync(settings.PUSH_ACCOUNT, 'utf8')))
if (settings.MAIL_FOLDER) drivers.mail = mailFolder(settings.MAIL_FOLDER)
await resumeQueues(database)
const resuming = setInterval(() => resumeQueues(database).catch(error => console.error('sending', error)), resumeEvery)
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

const stop = async () => {
  server.close()
  clearInterval(resuming)
  stopRoutines()
  await pauseQueues()
  await stopSharing?.()
  void database.close().finally(() => process.exit())
}
process.on('SIGINT', stop)
process.on('SIGTERM', stop)
