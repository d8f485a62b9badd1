import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { maskSecrets, useClientLogger } from './logger'
import { useAlertStore } from './stores/alert'
import { failure, fakeServer } from './testing/fake-server'

const written = vi.fn()
let server: ReturnType<typeof fakeServer>

const batches = () =>
  server.sent.map(({ data }: any) =>
    new TextDecoder().decode(Uint8Array.from(atob(data.data), character => character.charCodeAt(0))),
  )

beforeAll(() => {
  vi.useFakeTimers()
  console.error = written
  useClientLogger().init()
})
beforeEach(() => {
  server = fakeServer()
})

test('sends what was collected, 5 seconds after the last entry and once the tenant is known', async () => {
  console.error('x', 1)
  await vi.advanceTimersByTimeAsync(6000)
  expect(server.sent).toHaveLength(0)

  localStorage.setItem('qv_tenant_key', 'acme')
  const cyclic: any = {}
  cyclic.self = cyclic
  console.error(cyclic)
  await vi.advanceTimersByTimeAsync(4000)
  console.error('خطأ', new Error('Broken'))
  window.dispatchEvent(new ErrorEvent('error', { message: 'ResizeObserver loop limit exceeded' }))
  window.dispatchEvent(new ErrorEvent('error', { message: 'Oops', filename: 'a.js', lineno: 3, colno: 4 }))
  await vi.advanceTimersByTimeAsync(6000)

  const [log, ...others] = batches()
  expect(others).toEqual([])
  expect(JSON.parse(log.split('\n')[0])).toHaveProperty('browserLanguage')
  for (const text of ['["x",1]', '[object Object]', 'خطأ', 'Error: Broken', 'Oops a.js:3:4'])
    expect(log).toContain(text)
  expect(log).not.toContain('ResizeObserver')
  expect(written).toHaveBeenCalledWith(cyclic)
  expect(useClientLogger().consoleMessages).toHaveLength(1)
})

test('a failed post is told once and not logged', async () => {
  localStorage.setItem('qv_tenant_key', 'acme')
  server.replies['POST client-logs'] = () => Promise.reject(failure(500, { message: 'Down' }))
  console.error('x')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(server.sent).toHaveLength(1)
  expect(useAlertStore().count).toBe(1)
})

test('lets no secret out', async () => {
  localStorage.setItem('qv_tenant_key', 'acme')
  console.error({ config: { headers: { Authorization: 'Bearer s3cret' }, data: '{"password":"my s3cret, \\"x"}' } })
  await vi.advanceTimersByTimeAsync(6000)
  expect(batches()[0]).toContain('***')
  expect(batches()[0]).not.toContain('s3cret')
})

test.each([
  'Authorization: Bearer s3cret',
  'sent Bearer s3cret, refused',
  'https://acme.example/?__auth_token=s3cret&page=1',
  '{"new_password":"a s3cret"}',
  '"{\\"token\\":\\"a s3cret\\"}"',
  "password = 's3cret'",
  '/auth/password-reset/s3cret',
])('masks %s', text => {
  expect(maskSecrets(text)).not.toContain('s3cret')
  expect(maskSecrets(text)).toContain('***')
})
