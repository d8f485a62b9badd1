/*
 * Runs the auth store against a fake server and checks login, second factor, renewed login, failed
 * login and logout by their effects: the recorded requests, the stored token, the selected branch
 * and the store's fields. A fresh server with replies for a plain member login is made before each
 * test, and a test replaces single replies to steer its case. The branch, settings and shared
 * session state take part for real, so their interplay is covered too.
 */
import { beforeEach, expect, test } from 'vitest'
import { apiClient } from '../http'
import { failure, fakeServer } from '../testing/fake-server'
import { useAlertStore } from './alert'
import { useAuthStore } from './auth'
import { selectedBranchId, useBranchStore } from './branch'
import { login as running } from './session'
import { useSettingsStore } from './settings'
import { useSharedResourcesStore } from './shared-resources'

const credentials = { email: 'mona@example.com', password: 'secret' }
const member = {
  id: 2,
  apps: ['crm'],
  permissions: { crm: ['crm_view_reports'], hr: ['hr_view_jobs'] },
  branch: { id: 4 },
}

let server: ReturnType<typeof fakeServer>
beforeEach(() => {
  server = fakeServer({
    'POST auth/login': 'session-token',
    'GET auth/user': { user: { id: 1 }, member },
    'GET modules/settings': { data: [{ id: 1, group: 'general', key: 'app_currency', value: 'JOD' }] },
  })
})

test('logs a member in, once', async () => {
  const auth = useAuthStore()
  // Not awaited, so `loading` is still set when the second call starts. That call returns
  // undefined without a request.
  const first = auth.login(credentials)
  expect(await auth.login(credentials)).toBeUndefined()
  expect(await first).toEqual({ id: 1 })
  // Nothing is loading any more, but a user with a valid session is logged in, which blocks the
  // attempt as well.
  expect(await auth.login(credentials)).toBeUndefined()
  expect(server.requests.filter(request => request.startsWith('POST'))).toEqual(['POST auth/login'])
  expect(localStorage.getItem('qv_tenant_auth')).toBe('"session-token"')
  expect(selectedBranchId()).toBe('4')
  expect(auth).toMatchObject({ loggedIn: true, loginRole: 'members', loading: false })
  // The login does not wait for the settings, so the currency is polled until the saved row has
  // arrived.
  await expect.poll(() => useSettingsStore().currency).toBe('JOD')

  // One matching key is enough. Without any key the result is false for a member who is not the
  // owner, because `some` on an empty list is false.
  expect([auth.$can('crm_view_reports', 'other'), auth.$can('other'), auth.$can()]).toEqual([true, false, false])
  auth.member!.is_owner = true
  expect(auth.$can()).toBe(true)
})

test('a new session starts without the branch of one that ran out', async () => {
  // Branch 9 is left over without a stored token. The new token differs from the missing one, so
  // the login resets the branch, and the member's null branch puts no other in its place.
  localStorage.setItem('qv_branch_id', '9')
  server.replies['GET auth/user'] = { user: { id: 1 }, member: { ...member, branch: null } }
  await useAuthStore().login(credentials)
  expect(selectedBranchId()).toBeNull()
})

test('whose login has ended is told once, and goes on after a new one in the branch where he was', async () => {
  const auth = useAuthStore()
  await auth.login(credentials)
  useBranchStore().setLocalBranch({ id: 9 })
  server.replies['POST areas'] = () => Promise.reject(failure(401, { message: 'Please log in' }))
  // The rejections are swallowed because the test looks at the shared session state: after two 401
  // answers it is still running, but ended.
  for (let twice = 0; twice < 2; twice++) await apiClient.post('areas', {}).catch(() => {})
  expect(running).toEqual({ running: true, ended: true })
  expect(useAlertStore().items).toEqual([])

  // The ended session lets this login through although a user is set, and it keeps branch 9
  // instead of going back to the member's branch 4.
  server.replies['POST auth/login'] = 'renewed'
  await auth.login(credentials)
  expect(running).toEqual({ running: true, ended: false })
  expect([auth.getAuthToken(), selectedBranchId()]).toEqual(['renewed', '9'])
})

test('a second factor is due before anything is stored', async () => {
  const auth = useAuthStore()
  // A numeric answer is taken as a user id, not as a token, so `login` resolves with 17 and stores
  // nothing.
  server.replies['POST auth/login'] = 17
  server.replies['POST auth/login2fa'] = 'second-token'
  expect(await auth.login(credentials)).toBe(17)
  expect(auth.getAuthToken()).toBeUndefined()
  expect(await auth.login2Fa({ user_id: 17, code: '123456' })).toEqual({ id: 1 })
  expect(auth.getAuthToken()).toBe('second-token')
})

// Both cases must end in the same cleanup: a rejected request, and a successful answer without a
// user, which the store throws itself.
test.each([
  ['fails', () => Promise.reject(failure(500, { message: 'Down' }))],
  ['names nobody', () => ({ user: null })],
])('a login whose user request %s is a failure and leaves the form free', async (_, reply) => {
  const auth = useAuthStore()
  server.replies['GET auth/user'] = reply
  await expect(auth.login(credentials)).rejects.toHaveProperty('status')
  expect(auth).toMatchObject({ loggedIn: false, loading: false })
  expect(auth.getAuthToken()).toBeUndefined()
})

test('logging out empties every store, even when the server does not answer', async () => {
  const auth = useAuthStore()
  const settings = useSettingsStore()
  const shared = useSharedResourcesStore()
  await auth.login(credentials)
  shared.suppliers.data = [{ id: 1 } as never]
  settings.settings.data = [
    { group: 'general', key: 'app_name', value: 'Acme' },
    { group: 'shared', key: 'collection_base', value: 'private' },
  ]
  // The request rejects with undefined, and the stores must be cleared all the same before that
  // rejection reaches the caller.
  server.replies['POST auth/logout'] = () => Promise.reject()
  await expect(auth.logout()).rejects.toBeUndefined()
  expect(auth).toMatchObject({ loggedIn: false, loginRole: undefined })
  expect(auth.getAuthToken()).toBeUndefined()
  expect(selectedBranchId()).toBeNull()
  expect(shared.suppliers.data).toEqual([])
  // The login page still shows the tenant's name.
  expect(settings.settings.data.map(({ key }) => key)).toEqual(['app_name'])
})

test('a broken stored token is deleted when read', () => {
  // The text `undefined` is not valid JSON, so parsing it throws and the reader removes the key.
  localStorage.setItem('qv_tenant_auth', 'undefined')
  expect(useAuthStore().getLocalToken()).toBeUndefined()
  expect(localStorage.getItem('qv_tenant_auth')).toBeNull()
})
