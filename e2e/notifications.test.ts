/*
 * Runs the app on a local port with realtime attached and drives two tabs of one browser context,
 * to see how notifications arrive, are counted and survive a lost connection. The setup watches
 * each upgraded socket: `lines` holds the open ones, and `writes` keeps what was written to them,
 * from which `joined` counts confirmed subscriptions. The steps build on each other, since badge
 * counts and joins add up.
 */
import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import type { AddressInfo, Socket } from 'node:net'
import type { Server } from 'node:http'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { clientApp } from '../server/client'
import { serveRealtime } from '../server/core/realtime'
import { startSession } from '../server/modules/auth/sessions'
import { notify } from '../server/modules/common/notify'
import { inRequest } from '../server/testing/request'
import { company, suite } from '../server/testing/suite'
import { load, openPage } from './browser'

let server: Server
let address: string
const lines = new Set<Socket>()
/**
 * Each entry is the live call list of one spy, so it grows after it was pushed and stays when its
 * socket closes. `joined` is thus a total since the start, not the number of current
 * subscriptions.
 */
const writes: unknown[][][] = []
const joined = () => writes.flat().filter(([data]) => String(data).includes('subscription_succeeded')).length

beforeAll(async () => {
  const { app, database } = await suite()
  const { fetch } = new Hono().route('/', app).route('/', clientApp('dist/client'))
  // With port 0 the system picks a free port, so the address can be read only after the server
  // listens.
  await new Promise<void>(resolve => (server = serve({ fetch, port: 0 }, () => resolve()) as Server))
  address = `http://localhost:${(server.address() as AddressInfo).port}`
  serveRealtime(server, database)
  server.on('upgrade', ({ socket }) => {
    lines.add(socket)
    writes.push(vi.spyOn(socket, 'write').mock.calls)
    socket.on('close', () => lines.delete(socket))
  })
})
afterAll(() => void server.close())

const bell = (page: Page) => page.getByRole('button', { name: /^Notifications/ })
/**
 * Returns the poll, to which the caller adds the matcher. An empty list means that no badge is
 * shown.
 */
const unseen = (page: Page) => expect.poll(() => bell(page).locator('.count').allInnerTexts())

test('a notification shows at once in every tab, opens its page, and outlives a lost connection and a new login', async () => {
  const here = await company()
  const tell = (body: string) =>
    inRequest(here, context => notify(context, [here.owner.user_id], { body, action: { route: 'coming_soon' } }))

  const first = await openPage({ known: false })
  const second = await first.context().newPage()
  const logIn = async (token: string) => {
    await first.evaluate(
      ([subdomain, session]) => {
        localStorage.setItem('qv_tenant_subdomain', subdomain)
        localStorage.setItem('qv_tenant_auth', JSON.stringify(session))
      },
      [here.tenant.subdomain, token],
    )
    await load(first, `${address}/home`)
  }

  // Local storage belongs to an origin, so the tab must be on the app's address before `logIn`
  // writes to it.
  await load(first, address)
  await logIn(here.owner.token)
  await load(second, `${address}/home`)
  // A tab receives messages as soon as it shows the bell.
  for (const tab of [first, second]) await bell(tab).waitFor()
  // Two tabs, yet one join and one socket: they share a connection.
  await expect.poll(joined).toBe(1)
  expect(lines.size).toBe(1)
  await tell('Visit Nile Foods')
  await second.locator('.n-notification', { hasText: 'Visit Nile Foods' }).getByText('View More').click()
  await second.waitForURL('**/coming-soon')
  await unseen(second).toEqual([])
  await unseen(first).toEqual(['1'])
  await bell(first).click()
  await first.getByRole('listitem').getByText('Visit Nile Foods').click()
  await first.waitForURL('**/coming-soon')
  await unseen(first).toEqual([])

  // The server drops the line, and the next message does not wait for its return, so it must show
  // up even if it was sent in between.
  for (const line of lines) line.destroy()
  await tell('Call the customs office')
  await unseen(first).toEqual(['1'])
  await unseen(second).toEqual(['1'])

  await load(first, `${address}/auth/logout`)
  await first.waitForURL('**/auth/login')
  await logIn(await inRequest(here, context => startSession(context, here.owner.user_id)))
  await bell(first).waitFor()
  // Waiting for the new join makes sure that the last message finds a listener. With the unopened
  // one about the customs office it makes 2.
  await expect.poll(joined).toBe(3)
  await tell('Sign the lease')
  await unseen(first).toEqual(['2'])
  await unseen(second).toEqual(['2'])
})
