/*
 * Bundles the test page into a temporary folder and serves it on one port with the API and the
 * realtime connection, so that the page reaches both under its own origin.
 */
import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'
import { clientApp } from '../../server/client'
import type { Database } from '../../server/core/database'
import { serveRealtime } from '../../server/core/realtime'
import { temporaryFolder } from '../../server/testing/data'

const path = (relative: string) => fileURLToPath(new URL(relative, import.meta.url))

/** Builds the test page, which is not part of the client, and serves it together with the given API. */
export const serveWorkbench = async (api: Hono<any>, database: Database) => {
  const outDir = temporaryFolder()
  await build({
    configFile: path('../../vite.config.ts'),
    root: path('.'),
    publicDir: path('../../client/public'),
    logLevel: 'warn',
    build: { outDir, emptyOutDir: true, minify: false, target: 'esnext' },
  })
  // The API is added first and so gets its requests before the client's routes.
  const { fetch } = new Hono().route('/', api).route('/', clientApp(outDir, { MAP_TILE_HOST: '' }))
  return new Promise<{ address: string; stop: () => void }>(resolve => {
    // With port 0 the system picks a free port, which is known only once the server listens.
    const server = serve({ fetch, port: 0 }, ({ port }: AddressInfo) =>
      resolve({ address: `http://localhost:${port}`, stop: () => void server.close() }),
    ) as Server
    serveRealtime(server, database)
  })
}
