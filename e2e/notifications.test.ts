import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import type { AddressInfo, Socket } from 'node:net'
import type { Server } from 'node:http'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { clientApp } from '../server/client'
import { serveRealtime } from '../server/core/realtime'
import { notify } from '../server/modules/common/notify'
import { inRequest } from '../server/testing/request'
import { company, suite } from '../server/testing/suite'
import { openPage } from './browser'

let server: Server
let address: string
const lines = new Set<Socket>()
let authorized = 0

beforeAll(async () => {
  const { app } = await suite()
  const { fetch } = new Hono()
    .use('/tenancy/broadcasting/auth', async (_, next) => (await next(), void authorized++))
    .route('/', app)
    .route('/', clientApp('dist/client'))
  await new Promise<void>(resolve => (server = serve({ fetch, port: 0 }, () => resolve()) as Server))
  address = `http://localhost:${(server.address() as AddressInfo).port}`
  serveRealtime(server)
  server.on('upgrade', ({ socket }) => {
    lines.add(socket)
    socket.on('close', () => lines.delete(socket))
  })
})
afterAll(() => void server.close())

const bell = (page: Page) => page.getByRole('button', { name: /^Notifications/ })
const unseen = (page: Page) => expect.poll(() => bell(page).locator('.count').allInnerTexts(), { timeout: 8000 })

test('a notification shows at once in every tab, opens its page, and is not lost with the connection', async () => {
  const here = await company()
  const tell = (body: string) =>
    inRequest(here, context => notify(context, [here.owner.user_id], { body, action: { route: 'coming_soon' } }))

  const first = await openPage()
  await first.context().addInitScript(
    ([subdomain, token]) => {
      localStorage.setItem('qv_tenant_subdomain', subdomain)
      localStorage.setItem('qv_tenant_auth', JSON.stringify(token))
    },
    [here.tenant.subdomain, here.owner.token],
  )
  const second = await first.context().newPage()
  await second.clock.install()
  for (const page of [first, second]) {
    await page.goto(`${address}/home`)
    await page.clock.fastForward(10_000)
    await bell(page).waitFor()
  }
  await expect.poll(() => authorized).toBe(1)

  await tell('Visit Nile Foods')
  await unseen(first).toEqual(['1'])
  await unseen(second).toEqual(['1'])
  await first.screenshot({ path: '/tmp/n1.png' })
  await second.locator('.n-notification', { hasText: 'Visit Nile Foods' }).getByText('View More').click()
  await second.waitForURL('**/coming-soon')
  await unseen(second).toEqual([])
  await bell(first).click()
  await first.screenshot({ path: '/tmp/n2.png' })
  await first.getByRole('listitem').getByText('Visit Nile Foods').click()
  await first.waitForURL('**/coming-soon')
  await unseen(first).toEqual([])

  expect(lines.size).toBe(1)
  for (const line of lines) line.destroy()
  await tell('Call the customs office')
  await unseen(first).toEqual(['1'])
  await unseen(second).toEqual(['1'])
})
