import { settings } from './build'
import { changesOf, wholeOf } from './changes'
import { saveFile } from './files-out'
import { randomId } from './helpers/random'
import { ownTimeZone } from './helpers/time'
import { locale } from './i18n'
import { keyOf, withKey } from './once'
import { offeredHeader, reportUnread } from './offered'
import { ownStorage } from './own-storage'
import { changes, tellChange } from './renewal'
import { useAlertStore } from './stores/alert'
import { selectedBranchId } from './stores/branch'
import { useDialogsStore } from './stores/dialogs'
import { getAuthToken, tellEnded } from './stores/session'

// Sends every request to the server. Adds who asks and from where, shows what the server says to it, and tells the pages
// when something has changed.

type Headers = Record<string, string>

export interface RequestConfig {
  params?: Record<string, any>
  headers?: Headers
  responseType?: 'json' | 'text' | 'blob'
  onUploadProgress?: (progress: { loaded: number; total: number }) => void
  /**
   * Shows neither alert nor dialog. As a function, it decides that for each answer; the caller then shows the message
   * himself.
   */
  silent?: boolean | ((answer?: Answer) => boolean)
  /** Paths of files on the device and their form fields, for a transport that takes files by path. */
  filePath?: string[]
  name?: string[]
}

interface FullRequestConfig extends RequestConfig {
  url: string
  method?: string
  data?: unknown
}

export interface PreparedRequest extends FullRequestConfig {
  method: string
  baseURL: string
  headers: Headers
}

export interface Answer<Body = any> {
  data: Body
  status?: number
  headers?: Headers
}

/** Resolves with the answer. Rejects with the failed answer, or with undefined if none arrived. */
export type Send = (request: PreparedRequest) => Promise<Answer>

/** Makes one segment of a path from any text, so that a slash in it cannot lead to another address. */
export const pathSegment = (text: string | number) => String(text).replaceAll('/', '%2F')

export const encodePath = (path: string) =>
  path
    .split('/')
    .map(segment => {
      // The browser would go up one level in the path, even if the dots are encoded.
      if (segment === '.' || segment === '..') throw new Error(`Not a path segment: ${segment}`)
      return encodeURIComponent(segment).replaceAll('%252F', '%2F')
    })
    .join('/')

const queryPairs = (name: string, value: unknown): [string, string][] => {
  if (value === undefined || value === null) return []
  if (typeof value === 'boolean') return [[name, value ? '1' : '0']]
  if (value instanceof Date) return [[name, value.toISOString()]]
  if (Array.isArray(value))
    return value.flatMap((entry, index) =>
      queryPairs(entry && typeof entry === 'object' ? `${name}[${index}]` : `${name}[]`, entry),
    )
  if (typeof value === 'object')
    return Object.entries(value).flatMap(([key, part]) => queryPairs(`${name}[${key}]`, part))
  return [[name, String(value)]]
}

export const encodeQuery = (params: Record<string, any> = {}) =>
  Object.entries(params)
    .flatMap(([name, value]) => queryPairs(name, value))
    .map(pair => pair.map(encodeURIComponent).join('='))
    .join('&')

const addressOf = ({ baseURL, url, params }: PreparedRequest) => {
  const query = encodeQuery(params)
  return `${baseURL}/${encodePath(url.replace(/^\//, ''))}${query && `?${query}`}`
}

export const parseBody = (text: string) => {
  try {
    return text ? JSON.parse(text) : undefined
  } catch {
    return text
  }
}

const readHeaders = (lines: string): Headers =>
  Object.fromEntries(
    lines
      .trim()
      .split(/[\r\n]+/)
      .map(line => line.split(/:\s*(.*)/))
      .map(([name, value = '']) => [name.toLowerCase(), value]),
  )

/** The failure of a canceled request. It needs no message. */
const aborted: Answer = { data: undefined }

const carriesFile = (data: unknown) => data instanceof FormData && [...data.values()].some(part => part instanceof Blob)

/**
 * Milliseconds without any movement after which a request counts as lost. The server may work longer on a file, as on an
 * import or export of thousands of rows.
 */
export const patienceFor = ({ data, responseType, filePath }: FullRequestConfig) =>
  responseType === 'blob' || filePath || carriesFile(data) ? 300_000 : 30_000

const sendFromBrowser: Send = prepared =>
  new Promise((resolve, reject) => {
    const { method, headers, data, responseType = 'json', onUploadProgress } = prepared
    const request = new XMLHttpRequest()
    request.open(method, addressOf(prepared))
    request.responseType = responseType === 'blob' ? 'blob' : 'text'
    for (const [name, value] of Object.entries(headers)) {
      // For a multipart form, the browser itself sets the header with the boundary.
      if (!(data instanceof FormData && name === 'Content-Type')) request.setRequestHeader(name, value)
    }
    const began = performance.now()
    /** The browser counts the time from the beginning of the request. */
    const move = () => (request.timeout = performance.now() - began + patienceFor(prepared))
    request.upload.onprogress = progress => {
      move()
      onUploadProgress?.(progress)
    }
    request.onprogress = move
    move()
    request.onload = () => {
      const answer: Answer = {
        data: responseType === 'json' ? parseBody(request.response) : request.response,
        status: request.status,
        headers: readHeaders(request.getAllResponseHeaders()),
      }
      if (request.status >= 200 && request.status < 300) resolve(answer)
      else reject(answer)
    }
    request.onerror = request.ontimeout = () => reject()
    request.onabort = () => reject(aborted)
    request.send(data === undefined || data instanceof FormData ? (data as FormData) : JSON.stringify(data))
  })

export interface Transport {
  send: Send
  saveFile: (content: any, fileName: string) => void | Promise<void>
  /** Files are uploaded through `filePath`, not as form data. */
  takesFilePaths?: boolean
  /** Headers that the phone shell adds to every request. */
  headers?: () => Headers
}

/** How requests are sent. The phone shell puts its native channel here before the first request. */
export const transport: Transport = { send: sendFromBrowser, saveFile }

const browserKey = 'qv_browser'

/** Distinguishes this browser from others at the same address, without revealing who uses it. */
const browserId = () => {
  const known = localStorage.getItem(browserKey)
  if (known) return known
  const id = randomId()
  localStorage.setItem(browserKey, id)
  return id
}

const stampedHeaders = (central: boolean, data: unknown): Headers => {
  const branch = selectedBranchId()
  const token = getAuthToken()
  return {
    'client-locale': locale.value || 'en',
    ...(branch && { 'client-branch-id': branch }),
    'client-timezone': ownTimeZone(),
    'client-timezone-offest': String(new Date().getTimezoneOffset()),
    ...(data instanceof FormData && { 'Content-Type': 'multipart/form-data' }),
    ...(token && { Authorization: `Bearer ${token}` }),
    ...(!central && { 'tenant-key': ownStorage.getItem('qv_tenant_key') ?? '', 'client-browser': browserId() }),
    ...transport.headers?.(),
  }
}

/** The API sends addresses of files without a host. A client that was loaded from elsewhere must add it. */
export const withFileHost = <T>(data: T, host = settings.apiHost): T => {
  if (!host || !data) return data
  if (typeof data === 'string')
    return data.replace(/(^|["'(]|&quot;)(?=\/tenancy\/central\/files\/)/g, `$1${host}`) as T
  if (Array.isArray(data)) return data.map(entry => withFileHost(entry, host)) as T
  if (Object.getPrototypeOf(data) !== Object.prototype) return data
  return Object.fromEntries(Object.entries(data).map(([name, value]) => [name, withFileHost(value, host)])) as T
}

/** For texts that other people will see. On a phone, addresses in them contain the host, which is removed here. */
export const withoutFileHost = <T extends object>(data: T, host = settings.apiHost): T => {
  const strip = (value: unknown) =>
    typeof value === 'string' && host
      ? value.replaceAll(`${host}/tenancy/central/files/`, '/tenancy/central/files/')
      : value
  return Object.fromEntries(Object.entries(data).map(([name, value]) => [name, strip(value)])) as T
}

const linesOf = (text: unknown): string | undefined => {
  if (!text || typeof text !== 'object') return text ? String(text) : undefined
  return Object.values(text)
    .map(entry => (Array.isArray(entry) ? entry.join(',') : String(entry)))
    .join('\n')
}

const postAlert = (type: 'success' | 'info' | 'error', title?: string, text?: unknown) => {
  // A refusal can contain the same reason twice: for the whole request and for a field.
  const message = linesOf(text) === title ? undefined : linesOf(text)
  if (!title && !message) return
  useAlertStore().add({ title, message, type, ...(type === 'info' ? { displayForever: true } : { displaySeconds: 5 }) })
}

const reportAnswer = ({ data }: Answer) => {
  if (data?.status === 'success' || data?.status === 'info') postAlert(data.status, data.title, data.message)
}

const reportMaintenance = () =>
  useDialogsStore().add({
    type: 'warning',
    title: 'جارى تحديث النظام | Undergoing maintenance',
    content:
      "يخضع النظام حالياً لبعض التحديثات الهامة، ستتمكن من استخدام النظام فور انتهاء الصيانة القائمة. ننصح بحفظ اي بيانات مُدخلة واعادة تحميل الصفحة. The system is currently undergoing maintenance, You'll be able to continue using the system once the maintenance is done. We recommend saving any inputted data and reloading the page.",
    translatable: true,
  })

/**
 * When the user leaves a page, browsers cancel running requests, and some report that as a network failure. So failures
 * within this time are ignored.
 */
const leavingTakes = 1000
let leftAt = -Infinity
addEventListener('beforeunload', () => (leftAt = performance.now()))

const reportSilence = () => {
  const title = 'shared.server_not_reached'
  const isTold = useAlertStore().items.some(item => item.title === title)
  if (isTold || performance.now() - leftAt < leavingTakes) return
  postAlert('error', title, 'shared.nothing_known_to_be_saved')
}

const readFailure = async (data: unknown) => {
  const body = data instanceof Blob ? (data.type.includes('application/json') ? await data.text() : undefined) : data
  return typeof body === 'string' ? parseBody(body) : body
}

const reportFailure = async (answer: Answer | undefined) => {
  if (answer === aborted) return
  if (answer?.status === 503) return reportMaintenance()
  const body = await readFailure(answer?.data)
  if (body?.message || body?.errors) postAlert('error', body.message, body.errors)
  // The phone's channel reports no status.
  else if ((answer?.status ?? 500) >= 500) reportSilence()
}

/** The phone's channel reports no status. */
const isUnauthenticated = (answer?: Answer) => answer?.status === 401 || Boolean(answer?.data?.unauthenticated)

/** Requests that only read or measure by POST set `silent` or ask for a file. All others count as changes. */
const isChange = ({ method, silent, responseType }: PreparedRequest) =>
  method !== 'GET' && method !== 'HEAD' && silent !== true && responseType !== 'blob'

/** Reads whose answers can still be shared, by all that they ask. */
const reads = new Map<string, { answer: Promise<Answer>; isAhead: boolean }>()
let readingAhead = false
/** Milliseconds for which an answer waits for the form that will ask for it. */
const aheadLasts = 10_000

/**
 * Begins to read a record at a click, while the code of its form may still be loading. The form then gets this answer to the
 * same question.
 */
export const readAhead = (read: () => Promise<unknown>) => {
  readingAhead = true
  read().catch(() => {})
  readingAhead = false
}

/** Several parts of a page may ask the same at the same time. Then only one request leaves. */
const sendShared = (prepared: PreparedRequest): Promise<Answer> => {
  if (prepared.method !== 'GET' || prepared.responseType) return transport.send(prepared)
  // What was asked before a change may be outdated.
  const key = JSON.stringify([changes.value, addressOf(prepared), prepared.headers])
  const known = reads.get(key)
  if (known) {
    if (known.isAhead) reads.delete(key)
    return known.answer.then(answer => ({ ...answer, data: structuredClone(answer.data) }))
  }
  const read = { answer: transport.send(prepared), isAhead: readingAhead }
  reads.set(key, read)
  const forget = () => reads.get(key) === read && reads.delete(key)
  read.answer.then(() => (read.isAhead ? setTimeout(forget, aheadLasts) : forget()), forget)
  return read.answer
}

export const createApiClient = ({ centralConnection = false } = {}) => {
  const defaults = {
    baseURL: `${settings.apiHost}/tenancy`,
    headers: {
      'X-Requested-With': 'XMLHttpRequest',
      Accept: 'application/json',
      'Content-Type': 'application/json;charset=UTF-8',
    } as Headers,
  }

  const request = async <Body = any>(config: FullRequestConfig): Promise<Answer<Body>> => {
    const { method = 'GET', data } = config
    const token = getAuthToken()
    const key = method === 'POST' && keyOf(data)
    const prepared: PreparedRequest = {
      ...config,
      method,
      baseURL: defaults.baseURL,
      headers: {
        ...defaults.headers,
        ...(key && { 'idempotency-key': key }),
        ...offeredHeader({ ...config, method }),
        ...config.headers,
        ...stampedHeaders(centralConnection, data),
      },
    }
    const isAhead = readingAhead
    const isSilent = (answer?: Answer) =>
      isAhead ||
      (typeof config.silent === 'function' ? config.silent(answer) : Boolean(config.silent)) ||
      Boolean(answer?.data?.stale && wholeOf(data))
    try {
      const answer = await sendShared(prepared)
      answer.data = withFileHost(answer.data)
      reportUnread(prepared, answer)
      if (!isSilent(answer)) reportAnswer(answer)
      if (isChange(prepared)) tellChange()
      return answer
    } catch (failure) {
      const answer = failure as Answer | undefined
      // An ended login has its own message, which stays until somebody logs in again.
      const isTold = isUnauthenticated(answer) && tellEnded(token)
      if (!isTold && !(failure instanceof Error) && !isSilent(answer)) await reportFailure(answer)
      // It may have been stored all the same, by this request or by an earlier one whose answer was lost.
      if (isChange(prepared) && answer !== aborted && (!answer?.status || answer.status === 409)) tellChange()
      throw failure
    }
  }

  const bodiless =
    (method: string) =>
    <Body = any>(url: string, config?: RequestConfig) =>
      request<Body>({ ...config, url, method })
  const withBody =
    (method: string) =>
    <Body = any>(url: string, data?: unknown, config?: RequestConfig) =>
      request<Body>({ ...config, url, method, data })

  return {
    defaults,
    request,
    get: bodiless('GET'),
    delete: bodiless('DELETE'),
    head: bodiless('HEAD'),
    options: bodiless('OPTIONS'),
    post: withBody('POST'),
    put: withBody('PUT'),
    patch: withBody('PATCH'),
  }
}

export type ApiClient = ReturnType<typeof createApiClient>

export const apiClient = createApiClient()

export const centralApiClient = createApiClient({ centralConnection: true })
centralApiClient.defaults.baseURL += '/central'

export const fileViewClient = createApiClient()
Object.assign(fileViewClient.defaults.headers, { Accept: '*', 'Content-Type': '*' })

export const viewFile = async (slug: string) =>
  (await fileViewClient.get<Blob>(`/modules/common/fm/view/${slug}`, { responseType: 'blob' })).data

const formPart = (value: unknown): string | Blob => {
  if (value instanceof Blob) return value
  return value && typeof value === 'object' ? JSON.stringify(value) : String(value ?? null)
}

const formParts = (name: string, value: unknown): [string, string | Blob][] => {
  if (value === undefined || value === null) return []
  if (value instanceof Date) return [[name, value.toUTCString()]]
  if (Array.isArray(value))
    return value.length ? value.map(entry => [`${name}[]`, formPart(entry)]) : [[`${name}[]`, '']]
  if (typeof value === 'boolean') return [[name, value ? '1' : '0']]
  return [[name, formPart(value)]]
}

export const buildFormData = (payload?: Record<string, any> | null) => {
  const form = new FormData()
  const record = wholeOf(payload)
  if (record) Object.assign(form, changesOf({}, record))
  for (const [name, value] of Object.entries(payload ?? {})) {
    // Changes must also contain the fields that were cleared.
    for (const [field, part] of formParts(name, record && value === null ? '' : value)) {
      if (part instanceof Blob && !('name' in part)) form.append(field, part, 'upload-blob.bin')
      else form.append(field, part as string)
    }
  }
  const files = Object.values(payload ?? {}).filter(value => value instanceof Blob)
  const key = [payload, ...files].map(keyOf).find(Boolean)
  return key ? withKey(form, key) : form
}

interface ExportOptions {
  url: string
  params?: Record<string, any>
  method?: string
  fileName?: string
}

/** Loads a generated file and saves it. The parameters are in the query, whatever the method is. */
export const downloadExport = async (
  { url, params, method, fileName = 'export.xlsx' }: ExportOptions,
  client: ApiClient = apiClient,
) => {
  const { data } = await client.request({ url, params, method, responseType: 'blob' })
  await transport.saveFile(data, fileName)
}
