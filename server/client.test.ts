import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { clientApp } from './client'
import { temporaryFolder } from './testing/data'

const folder = temporaryFolder()
mkdirSync(join(folder, 'client/assets/img'), { recursive: true })
for (const file of [
  'secret.key',
  'client/index.html',
  'client/assets/main-1a2b.js',
  'client/assets/img/logo.svg',
  'client/assets/tour.mp4',
])
  writeFileSync(join(folder, file), file)
const app = clientApp(join(folder, 'client'))

test.each([
  ['/team/members', '*/*', 'client/index.html', 'no-cache'],
  ['/pages/terms-2.0', 'text/html', 'client/index.html', 'no-cache'],
  ['/100%', 'text/html', 'client/index.html', 'no-cache'],
  ['/assets/main-1a2b.js', '*/*', 'client/assets/main-1a2b.js', 'public, max-age=31536000, immutable'],
  ['/assets/img/logo.svg', '*/*', 'client/assets/img/logo.svg', 'no-cache'],
  ['/assets/gone.js', '*/*', 'Not found', null],
  ['/..%2fsecret.key', '*/*', 'Not found', null],
])('serves %s', async (path, accept, content, kept) => {
  const answer = await app.request(path, { headers: { accept } })
  expect([await answer.text(), answer.headers.get('cache-control')]).toEqual([content, kept])
})

test('a file that has not changed is not sent again', async () => {
  const { headers } = await app.request('/assets/img/logo.svg')
  const again = await app.request('/assets/img/logo.svg', { headers: { 'if-none-match': headers.get('etag')! } })
  expect([again.status, await again.text()]).toEqual([304, ''])
})

test('a video comes in the parts that a player asks for', async () => {
  const answer = await app.request('/assets/tour.mp4', { headers: { range: 'bytes=7-12' } })
  expect([answer.status, await answer.text(), answer.headers.get('content-range')]).toEqual([
    206,
    'assets',
    'bytes 7-12/22',
  ])
})

test('pages run only their own scripts and are framed by nobody else', async () => {
  const { headers } = await app.request('/team/members')
  expect(headers.get('content-security-policy')).toMatch(
    /^script-src 'self' 'wasm-unsafe-eval';.*frame-ancestors 'self'/,
  )
})
