/*
 * Checks how requests are built, sent, shared and reported. Most tests go through the API clients
 * to a fake server that is set up anew for each test: `server.replies` decides the answers, and
 * `server.sent` keeps what would have left. Alerts and dialogs are then read from their stores.
 * The tests of the browser channel instead call the real sender with a stubbed `XMLHttpRequest`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  apiClient,
  buildFormData,
  centralApiClient,
  downloadExport,
  encodePath,
  encodeQuery,
  readAhead,
  transport,
  withFileHost,
  withoutFileHost,
  type PreparedRequest,
} from './http'
import { withKey } from './once'
import { tellWhoWorks } from './own-storage'
import { useAlertStore } from './stores/alert'
import { useBranchStore } from './stores/branch'
import { useDialogsStore } from './stores/dialogs'
import { setLocalToken } from './stores/session'
import { failure, fakeServer } from './testing/fake-server'

/**
 * Taken when the module loads, before a test can replace `transport.send`, so that the real sender
 * stays within reach.
 */
const browserSend = transport.send
let server: ReturnType<typeof fakeServer>

beforeEach(() => {
  server = fakeServer()
})
afterEach(() => vi.unstubAllGlobals())

test('the phone adds its host to the files of a page, and takes it away before others read it', () => {
  // The host is added only where an address follows a quote, a bracket, `&quot;` or the start of
  // the text. This view has two such places, one after `&quot;` and one after a plain quote.
  const view = `<p style="background: url(&quot;/tenancy/central/files/1/a.png&quot;)"><img src="/tenancy/central/files/1/b.png">`
  const onPhone = withFileHost({ view }, 'https://suite.example')
  expect(onPhone.view.match(/https:\/\/suite\.example\/tenancy/g)).toHaveLength(2)
  expect(withoutFileHost(onPhone, 'https://suite.example')).toEqual({ view })
})

test('encodes paths by segment and queries in the form the server reads', () => {
  expect(encodePath('customers/7/approve')).toBe('customers/7/approve')
  // A raw "?" or "#" would end the path and begin a query or a fragment.
  expect(encodePath('areas/a?b#c d')).toBe('areas/a%3Fb%23c%20d')
  expect(() => encodePath('customers/../users')).toThrow()
  const query = encodeQuery({
    ids: [1, 2],
    range: { from: new Date(0), to: null },
    lines: [{ id: 5 }],
    open: true,
    closed: false,
    none: undefined,
    empty: [],
    search: 'a&b=ج',
  })
  // The text is split before it is decoded, so the "&" within the search value does not cut it.
  // Plain entries of a list get `[]`, but objects get their index, which keeps their fields
  // together. Null, undefined and an empty list leave no pair at all.
  expect(query.split('&').map(decodeURIComponent)).toEqual([
    'ids[]=1',
    'ids[]=2',
    'range[from]=1970-01-01T00:00:00.000Z',
    'lines[0][id]=5',
    'open=1',
    'closed=0',
    'search=a&b=ج',
  ])
})

test('stamps requests with the session, tenant and branch of the moment', async () => {
  await apiClient.get('areas')
  expect(server.sent[0].headers).toMatchObject({ 'client-locale': 'en', 'tenant-key': '' })
  // A missing branch or login leaves its header out, whereas a missing tenant key is sent as empty
  // text. That is why the names of the headers are checked here and not their values.
  expect(Object.keys(server.sent[0].headers)).not.toContain('client-branch-id')
  expect(Object.keys(server.sent[0].headers)).not.toContain('Authorization')

  // No client is created again after these changes, because the headers are put together for each
  // request.
  localStorage.setItem('qv_tenant_key', 'acme-key')
  setLocalToken('secret')
  useBranchStore().setLocalBranch({ id: 3 })
  await apiClient.get('areas')
  await centralApiClient.get('tenants/acme')
  expect(server.sent[1].headers).toMatchObject({
    Authorization: 'Bearer secret',
    'tenant-key': 'acme-key',
    'client-branch-id': '3',
    'client-timezone': Intl.DateTimeFormat().resolvedOptions().timeZone,
    'client-timezone-offest': String(new Date().getTimezoneOffset()),
  })
  expect(server.sent[2].baseURL).toMatch(/\/tenancy\/central$/)
  expect(server.sent[2].headers).toMatchObject({ Authorization: 'Bearer secret' })
  // The central client carries the login, but belongs to no single tenant.
  expect(Object.keys(server.sent[2].headers)).not.toContain('tenant-key')
})

test('a page keeps its company, its login and its branch when another tab takes others', async () => {
  // Browsers send storage events only to the other tabs, so this helper both writes the shared
  // value and dispatches the event that this page would receive.
  const inAnotherTab = (key: string, newValue: string | null) => {
    const oldValue = localStorage.getItem(key)
    if (newValue) localStorage.setItem(key, newValue)
    else localStorage.removeItem(key)
    dispatchEvent(new StorageEvent('storage', { key, oldValue, newValue }))
  }
  const headers = async () => {
    await apiClient.get('areas')
    const { Authorization, 'tenant-key': company, 'client-branch-id': branch } = server.sent.at(-1)!.headers
    return [company, Authorization, branch]
  }
  localStorage.setItem('qv_tenant_key', 'acme-key')
  setLocalToken('of-acme')
  useBranchStore().setLocalBranch({ id: 3 })
  tellWhoWorks(5)

  // If the same person logs in again in another tab, this tab uses the new login. If it is somebody else, this tab
  // keeps its own.
  const logIn = (token: string, user: string) => {
    // The old token goes first, and the new one arrives before its user. Between these steps the
    // page cannot yet know whose login it is.
    inAnotherTab('qv_tenant_auth', null)
    inAnotherTab('qv_tenant_auth', token)
    inAnotherTab('qv_tenant_user', null)
    inAnotherTab('qv_tenant_user', user)
  }
  // Tokens are stored as JSON, hence the inner quotes, which do not appear in the header.
  logIn('"of-colleague"', '6')
  expect((await headers())[1]).toBe('Bearer of-acme')
  logIn('"renewed"', '5')
  expect((await headers())[1]).toBe('Bearer renewed')

  inAnotherTab('qv_tenant_key', 'nile-key')
  inAnotherTab('qv_tenant_auth', '"of-nile"')
  inAnotherTab('qv_branch_id', '8')
  expect(await headers()).toEqual(['acme-key', 'Bearer renewed', '3'])

  // Logging out here does not log out the person in the other tab.
  setLocalToken(undefined)
  expect((await headers())[1]).toBeUndefined()
  expect(localStorage.getItem('qv_tenant_auth')).toBe('"of-nile"')

  // On focus the page writes its own state back to the shared storage: its company, and no token,
  // because it has logged out.
  dispatchEvent(new Event('focus'))
  expect(['qv_tenant_key', 'qv_tenant_auth'].map(key => localStorage.getItem(key))).toEqual(['acme-key', null])
})

// Each row holds the status, the body and the expected alert, where undefined means none. Reasons
// for one field are joined by commas, and fields by line breaks. A 404 without a readable message
// stays quiet, but from 500 on such an answer counts as a server that was not reached. The last
// row is a refused file request: its JSON arrives as a Blob and must be read first.
test.each([
  [200, { status: 'success', title: 'Saved' }, { type: 'success', title: 'Saved', displaySeconds: 5 }],
  [200, { status: 'info', message: 'Later' }, { type: 'info', message: 'Later', displayForever: true }],
  [200, { status: 'success' }, undefined],
  [200, { status: 'open', title: 'An order' }, undefined],
  [
    422,
    { message: 'Invalid', errors: { name: ['too short', 'taken'], code: 'missing' } },
    { type: 'error', title: 'Invalid', message: 'too short,taken\nmissing' },
  ],
  [404, 'no json', undefined],
  [502, '<html>', { type: 'error', title: 'shared.server_not_reached' }],
  [
    422,
    new Blob(['{"message":"Too many rows"}'], { type: 'application/json' }),
    { type: 'error', title: 'Too many rows' },
  ],
])('posts the alert of an answer: %i %j', async (status, body, alert) => {
  server.replies['POST orders'] = () => {
    if (status >= 400) throw failure(status, body)
    return body
  }
  const answer = apiClient.post('orders')
  if (status >= 400) await expect(answer).rejects.toMatchObject({ status })
  else await answer
  expect(useAlertStore().items).toEqual(alert ? [expect.objectContaining(alert)] : [])
})

test('tells once that no answer came, and nothing of a silent request or while the page is left', async () => {
  // Rejecting with undefined is how a transport says that no answer arrived.
  const lose = (config = {}) => expect(apiClient.get('areas', config)).rejects.toBeUndefined()
  server.replies['GET areas'] = () => Promise.reject()
  await lose({ silent: true })
  expect(useAlertStore().count).toBe(0)
  // Both calls fail, but the second finds an alert with the same title and adds none.
  await Promise.all([lose(), lose()])
  expect(useAlertStore().items).toMatchObject([{ type: 'error', title: 'shared.server_not_reached' }])

  // An alert left here would itself prevent the next one, and the check of leaving the page would
  // prove nothing.
  useAlertStore().items = []
  // The module remembers this moment for one second. A later test that expects this alert must
  // wait until that has passed.
  window.dispatchEvent(new Event('beforeunload'))
  await lose()
  expect(useAlertStore().count).toBe(0)
})

test('shows maintenance as a dialog without buttons, and nothing of a silent request', async () => {
  server.replies['GET areas'] = () => Promise.reject(failure(503, { message: 'down' }))
  await expect(apiClient.get('areas', { silent: true })).rejects.toBeDefined()
  expect(useDialogsStore().items).toEqual([])
  await expect(apiClient.get('areas')).rejects.toMatchObject({ status: 503 })
  expect(useDialogsStore().items).toMatchObject([{ type: 'warning', translatable: true }])
  expect(useDialogsStore().items[0].accept).toBeUndefined()
  // Status 503 is handled before the body is read, so "down" does not become an alert.
  expect(useAlertStore().count).toBe(0)
})

test('tells which values of a form are lost, apart from empty ones and those that the server finds itself', async () => {
  const reported = vi.spyOn(console, 'error').mockImplementation(() => {})
  // This server claims to have read nothing: it returns the whole list of offered fields as
  // unread. Its answer contains `total` with the value that was sent, so that field is not
  // reported as lost.
  transport.send = async ({ headers }) => ({ data: { data: { total: 5 } }, headers: { unread: headers.offered } })
  const values = { id: 3, total: 5, notes: null, nmae: 'Dokki' }
  await apiClient.post('modules/areas', withKey(values))
  // Without a form, a request may contain a whole record.
  await apiClient.post('modules/areas', values)
  expect(reported.mock.calls).toEqual([['The endpoint modules/areas does not read the fields: nmae']])
  reported.mockRestore()
})

test('turns a payload into form parts', () => {
  const append = vi.spyOn(FormData.prototype, 'append')
  const file = new File(['x'], 'a.txt')
  const form = buildFormData({
    yes: true,
    no: false,
    none: null,
    unset: undefined,
    empty: [],
    list: [1, { a: 1 }],
    object: { b: [2] },
    day: new Date(0),
    file,
    blob: new Blob(['y']),
  })
  const parts = [...form.entries()].map(([name, part]) => [name, part instanceof File ? part.name : part])
  // Null and undefined leave no part, but an empty list sends one empty part, so that the server
  // still sees the field. Objects become JSON, also within a list. Dates have the UTC text form
  // here, unlike the ISO form in queries.
  expect(parts).toEqual([
    ['yes', '1'],
    ['no', '0'],
    ['empty[]', ''],
    ['list[]', '1'],
    ['list[]', '{"a":1}'],
    ['object', '{"b":[2]}'],
    ['day', 'Thu, 01 Jan 1970 00:00:00 GMT'],
    ['file', 'a.txt'],
    ['blob', expect.any(String)],
  ])
  // A plain Blob has no name of its own, so it gets this one. A File keeps its name.
  expect(append).toHaveBeenLastCalledWith('blob', expect.any(Blob), 'upload-blob.bin')
  expect([...buildFormData().entries()]).toEqual([])
})

test('saves an export under its name, and nothing when the request fails', async () => {
  // `transport` is shared by the whole module, so the replaced function has to be restored at the
  // end.
  const saveFile = vi.spyOn(transport, 'saveFile').mockImplementation(() => {})
  server.replies['POST customers/export'] = 'sheet'
  await downloadExport({ url: 'customers/export', method: 'POST', params: { ids: [4] } })
  expect(server.requests).toEqual(['POST customers/export?ids[]=4'])
  expect(saveFile).toHaveBeenCalledExactlyOnceWith('sheet', 'export.xlsx')

  server.replies['GET customers/export'] = () => Promise.reject(failure(403))
  await expect(downloadExport({ url: 'customers/export' })).rejects.toMatchObject({ status: 403 })
  // Still the one call from the first export, because the failed request throws before anything is
  // saved.
  expect(saveFile).toHaveBeenCalledOnce()
  saveFile.mockRestore()
})

test('sends through the browser', async () => {
  const sent: any[] = []
  let outcome: { status?: number; response?: string } = { status: 200, response: '{"data":[1]}' }
  class Request {
    /**
     * The sender attaches its progress handler to this object, so it must exist.
     */
    upload = {}
    headers: Record<string, string> = {}
    /**
     * Read when the request is created, so a new `outcome` applies from the next request on.
     */
    status = outcome.status
    response = outcome.response
    onload!: () => void
    onerror!: () => void
    open(method: string, address: string) {
      // The request itself is kept, so headers and body that are set later can also be seen in
      // `sent`.
      sent.push(Object.assign(this, { method, address }))
    }
    setRequestHeader(name: string, value: string) {
      this.headers[name] = value
    }
    /**
     * The value contains a colon of its own, to show that only the first one separates name and
     * value.
     */
    getAllResponseHeaders = () => 'Content-Type: text/x; a: b\r\n'
    send(body: unknown) {
      Object.assign(this, { body })
      // Answers after `send` has returned, as a browser does. Without a status, it acts as a
      // broken connection.
      queueMicrotask(this.status ? this.onload : this.onerror)
    }
  }
  vi.stubGlobal('XMLHttpRequest', Request)
  const request = (more: Partial<PreparedRequest>): PreparedRequest => ({
    method: 'GET',
    baseURL: '/tenancy',
    url: '/areas',
    headers: { 'Content-Type': 'multipart/form-data' },
    ...more,
  })

  const answer = await browserSend(request({ params: { page: 2 } }))
  expect(answer).toEqual({ data: { data: [1] }, status: 200, headers: { 'content-type': 'text/x; a: b' } })
  // The slash at the start of `url` is dropped before joining, so the address has no double slash.
  expect(sent[0].address).toBe('/tenancy/areas?page=2')

  const form = new FormData()
  await browserSend(request({ method: 'POST', data: form }))
  expect(sent[1]).toMatchObject({ body: form, headers: {} })

  outcome = { status: 422, response: '{"message":"No"}' }
  await expect(browserSend(request({}))).rejects.toMatchObject({ status: 422, data: { message: 'No' } })
  outcome = {}
  await expect(browserSend(request({}))).rejects.toBeUndefined()
})

test('a request counts as lost half a minute after its last movement, and a canceled one as canceled', async () => {
  // The sender measures with `performance.now()`, so exact limits can be expected only while the
  // clock stands still.
  vi.useFakeTimers()
  let sent!: { timeout: number; onprogress(): void; ontimeout(): void; onabort(): void }
  vi.stubGlobal(
    'XMLHttpRequest',
    class {
      upload = {}
      open() {
        sent = this as unknown as typeof sent
      }
      send() {}
    },
  )
  // The array shows that the promise was rejected, even if it was rejected with undefined.
  const ask = () =>
    browserSend({ method: 'GET', baseURL: '/tenancy', url: '/areas', headers: {} }).catch(given => [given])
  const lost = ask()
  expect(sent.timeout).toBe(30_000)
  vi.advanceTimersByTime(20_000)
  sent.onprogress()
  // The browser counts the limit from the start of the request, so movement after 20 seconds moves
  // it to 20 + 30 = 50 seconds.
  expect(sent.timeout).toBe(50_000)
  sent.ontimeout()
  expect(await lost).toEqual([undefined])

  const canceled = ask()
  sent.onabort()
  // Not undefined as above: by this object the client recognizes a canceled request and shows no
  // message.
  expect(await canceled).toEqual([{ data: undefined }])
  // `afterEach` restores only stubbed globals, and the next test waits for a real timer.
  vi.useRealTimers()
})

test('who asks the same at the same time shares one request, and a form gets the record that was asked for at the click', async () => {
  server.replies['GET modules/areas/7'] = () => ({ data: { name: 'Dokki', tags: ['a'] } })
  const read = async () => (await apiClient.get('modules/areas/7')).data.data
  const [one, other] = await Promise.all([read(), read()])
  one.tags.push('b')
  // The second caller gets a copy of the data, so a change by the first does not reach it.
  expect([other.tags, server.sent.length]).toEqual([['a'], 1])

  readAhead(read)
  // Lets the answer arrive. An ordinary read would be forgotten by now, but one made ahead waits
  // up to ten seconds for its form.
  await new Promise(done => setTimeout(done))
  expect([(await read()).name, server.sent.length]).toEqual(['Dokki', 2])
  // The waiting answer can be taken only once, so this read sends a third request.
  await read()
  expect(server.sent).toHaveLength(3)
  readAhead(read)
  // A change makes the waiting answer outdated. So the count rises by three: the read ahead, this
  // POST and the new read.
  await apiClient.post('modules/areas', {})
  await read()
  expect(server.sent).toHaveLength(6)
})
