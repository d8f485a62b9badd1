import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import type { Server } from 'node:http'
import { database, welcome } from './begin'
import { clientApp } from './client'
import { createApp, takeTurnsToBegin } from './core/app'
import { moveApart } from './core/embedded'
import { followRequests } from './core/goodbye'
import { pauseQueues, resumeEvery, resumeQueues } from './core/queue'
import { serveRealtime, shareRealtime } from './core/realtime'
import { keepRoutinesGoing } from './core/routines'
import { giveUp, logFailure } from './core/start'
import { endpoints } from './modules'
import { serverSettings as settings } from './settings'

// A new database goes to the disk only now. If the start ends before, nothing of it stays.
await moveApart().catch(giveUp)

await resumeQueues(database)
const resuming = setInterval(() => resumeQueues(database).catch(error => logFailure('sending', error)), resumeEvery)
const stopRoutines = keepRoutinesGoing(database)

const suite = new Hono()
  .use(takeTurnsToBegin)
  .route('/', createApp(database, endpoints))
  // The client has pages under the API's address too. Only a browser that opens a page asks for HTML.
  .all('/tenancy/*', (http, next) => (http.req.header('accept')?.includes('text/html') ? next() : http.json(null, 404)))
  .route('/', clientApp('dist/client'))

const server = serve({ fetch: suite.fetch, hostname: settings.HOST, port: Number(settings.PORT) }, () =>
  console.log(welcome),
)
const answerAll = followRequests(server as Server)
const stopSharing = settings.DATABASE_URL ? shareRealtime(settings.DATABASE_URL) : undefined
serveRealtime(server as Server, database)

/** Most milliseconds that a stopping server waits for its database. */
const longestGoodbye = 5000

const stop = async () => {
  clearInterval(resuming)
  stopRoutines()
  await Promise.all([answerAll(), pauseQueues()])
  // A database that does not answer any more must not keep the process.
  setTimeout(() => process.exit(), longestGoodbye)
  await stopSharing?.()
  void database.close().finally(() => process.exit())
}
process.on('SIGINT', stop)
process.on('SIGTERM', stop)
// Work that nobody waits for concerns nobody else. During the start it still ends the process.
process.on('unhandledRejection', error => logFailure('beside a request', error))
