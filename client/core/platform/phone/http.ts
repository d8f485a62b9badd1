/*
 * Sends the client's requests through the native HTTP channel of Capacitor instead of the web
 * view. sendFromPhone first builds the body, then the address with its query, and turns the
 * channel's answer into the form that the client expects. Forms and device files travel as
 * finished multipart bytes, other data as JSON. The marker is added to the query and to each body
 * except a JSON array.
 */
import { Capacitor, CapacitorHttp, type HttpOptions, type HttpResponse } from '@capacitor/core'
import { base64Of } from '../../helpers/base64'
import { encodePath, parseBody, patienceFor, type PreparedRequest, type Send } from '../../http'

/** Every request from a phone has this field in its query and in its body. */
const marker = { maf_void: 'true' }

/**
 * Works in turns with queryEntries: a nested object becomes JSON whose inner values are already
 * text, so { day: 0 } gives {"day":"0"}. Dates are handled first, because they are objects too.
 */
const queryText = (value: unknown): string => {
  if (value instanceof Date) return value.toISOString()
  return value && typeof value === 'object' ? JSON.stringify(queryEntries(value)) : String(value)
}

const queryEntries = (params: object): object => {
  const textOf = (value: unknown) => (Array.isArray(value) ? value.map(queryText) : queryText(value))
  // Reached by an array inside another array, as textOf already takes the outer one apart: [[1,
  // 2]] gives one entry, ["1","2"].
  if (Array.isArray(params)) return params.map(queryText)
  return Object.fromEntries(
    Object.entries(params)
      .filter(([, value]) => value !== undefined && value !== null)
      .map(([name, value]) => [name, textOf(value)]),
  )
}

/**
 * The marker is spread last, so it wins over a parameter of the same name. An empty array leaves
 * no trace in the query.
 */
export const phoneQuery = (params: object = {}) =>
  Object.entries({ ...queryEntries(params), ...marker })
    .flatMap(([name, value]) => (Array.isArray(value) ? value.map(entry => [`${name}[]`, entry]) : [[name, value]]))
    .map(pair => pair.map(encodeURIComponent).join('='))
    .join('&')

/**
 * The channel needs a complete address, so a relative baseURL is resolved against the page's
 * origin.
 */
const addressOf = ({ baseURL, url, params }: PreparedRequest) =>
  new URL(`${baseURL}/${encodePath(url.replace(/^\//, ''))}?${phoneQuery(params)}`, location.origin).href

const addDeviceFiles = async (form: FormData, { filePath = [], name = [] }: PreparedRequest) => {
  for (const [index, path] of filePath.entries()) {
    const content = await (await fetch(Capacitor.convertFileSrc(path))).blob()
    // Names and paths belong together by their index. The file name is the decoded last part of
    // the path.
    form.append(name[index] ?? 'file', content, decodeURIComponent(path.split('/').at(-1)!))
  }
}

/** The native channel damages Arabic file names in forms, so it gets the finished bytes. */
const formBody = async (form: FormData): Promise<Partial<HttpOptions>> => {
  const written = new Response(form)
  // The type contains the boundary between the parts, so it must come from the same Response as
  // the bytes.
  const type = written.headers.get('content-type')!
  return { data: await base64Of(await written.blob()), dataType: 'file', headers: { 'Content-Type': type } }
}

const bodyOf = async (request: PreparedRequest): Promise<Partial<HttpOptions>> => {
  const { method, data, filePath } = request
  if (data instanceof FormData || filePath) {
    const form = data instanceof FormData ? data : new FormData()
    form.append('maf_void', marker.maf_void)
    await addDeviceFiles(form, request)
    return formBody(form)
  }
  if (method === 'GET' || method === 'HEAD') return {}
  // Spreading an array would turn it into an object with the indexes as names, so it is sent
  // unmarked.
  return { data: JSON.stringify(Array.isArray(data) ? data : { ...(data as object), ...marker }) }
}

/** The channel always parses JSON itself. Everything else arrives as text, and bytes as base64. */
const isJson = ({ headers }: HttpResponse) => contentType(headers).includes('application/json')

const contentType = (headers: Record<string, string>) =>
  Object.entries(headers).find(([name]) => name.toLowerCase() === 'content-type')?.[1] ?? ''

export const blobOf = (response: HttpResponse) => {
  const { data, headers } = response
  // JSON arrives parsed and is written out again. Anything else must be Base64, so the request has
  // to ask for a blob. atob gives one character for each byte.
  const content = isJson(response)
    ? JSON.stringify(data)
    : Uint8Array.from(atob(data), character => character.charCodeAt(0))
  return new Blob([content], { type: contentType(headers) })
}

const readBody = (response: HttpResponse) => (isJson(response) ? response.data : parseBody(String(response.data ?? '')))

/**
 * Sends through the phone shell's native channel. A failure contains the answer or the reason why there is none, but no
 * status.
 */
export const sendFromPhone: Send = async request => {
  const { method, headers, responseType } = request
  const body = await bodyOf(request)
  const response = await CapacitorHttp.request({
    ...body,
    url: addressOf(request),
    method,
    headers: { ...headers, ...body.headers },
    responseType: responseType === 'blob' ? 'blob' : 'text',
    connectTimeout: patienceFor({ url: request.url }),
    readTimeout: patienceFor(request),
  }).catch((failure: Error) => Promise.reject({ data: failure.message }))
  // Thrown after the catch above, which handles only requests that got no answer.
  if (response.status < 200 || response.status >= 300) throw { data: readBody(response) }
  return {
    status: response.status,
    headers: Object.fromEntries(Object.entries(response.headers).map(([name, value]) => [name.toLowerCase(), value])),
    data: responseType === 'blob' ? blobOf(response) : readBody(response),
  }
}
