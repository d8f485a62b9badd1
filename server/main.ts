import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import { readFileSync } from 'node:fs'
import type { Server } from 'node:http'
import { join } from 'node:path'
import { createApp } from './core/app'
import { openDatabase } from './core/database'
import { clientApp } from './client'
import { claimFolder } from './core/folder'
import { mailFolder } from './core/mail/folder'
import { drivers } from './core/outbox'
import { resumeEvery, resumeQueues } from './core/queue'
import { firebaseDriver, push } from './core/push'
import { serveRealtime } from './core/realtime'
import { endpoints } from './modules'
import { meetNeedsOfAll } from './companies/install'
import { seedFirstCompany } from './companies/sample'
import { serverSettings as settings } from './settings'

if (!settings.DATABASE_URL) claimFolder(settings.DATA_DIR)
const database = await openDatabase(settings.DATABASE_URL || join(settings.DATA_DIR, 'database'))
const company = await seedFirstCompany(database, settings)
await meetNeedsOfAll(database)

if (settings.PUSH_ACCOUNT) push.send = firebaseDriver(JSON.parse(readFileSync(settings.PUSH_ACCOUNT, 'utf8')))
if (settings.MAIL_FOLDER) drivers.mail = mailFolder(settings.MAIL_FOLDER)
await resumeQueues(database)
setInterval(() => void resumeQueues(database).catch(error => console.error('sending', error)), resumeEvery).unref()

const suite = new Hono()
  .route('/', createApp(database, endpoints))
  // The client has pages under the API's address too; only a browser that opens one asks for HTML.
  .all('/tenancy/*', (http, next) => (http.req.header('accept')?.includes('text/html') ? next() : http.json(null, 404)))
  .route('/', clientApp('dist/client'))

const server = serve({ fetch: suite.fetch, port: Number(settings.PORT) }, ({ port }) => {
  const lines = [
    ['Quorvantis', `http://localhost:${port}`],
    ['Company', company.subdomain],
    ['Owner', company.email],
    ...(company.password ? [['Password', `${company.password}  (shown only now)`]] : []),
    ...(company.samplePassword
      ? [['Others', `${company.samplePassword}  (mona@demo.example and her colleagues)`]]
      : []),
  ]
  console.log(lines.map(([name, value]) => `${name.padEnd(12)}${value}`).join('\n'))
})
server.on('error', (error: NodeJS.ErrnoException) => {
  if (error.code !== 'EADDRINUSE') throw error
  console.error(`Port ${settings.PORT} is in use. Choose another with PORT.`)
  process.exit(1)
})
serveRealtime(server as Server)

const stop = () => {
  server.close()
  void database.close().finally(() => process.exit())
}
process.on('SIGINT', stop)
process.on('SIGTERM', stop)
