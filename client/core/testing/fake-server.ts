import { createPinia, setActivePinia } from 'pinia'
import { encodeQuery, transport, type PreparedRequest } from '../http'

type Reply = (request: PreparedRequest) => unknown

/** A failed answer that a reply can throw. */
export const failure = (status: number, data?: unknown) => ({ status, data })

/**
 * Creates new stores, storage and history, and a server whose replies are found by method and path, such as `GET
 * modules/hr/jobs`. Returns the requests so far as texts with method, path and query.
 */
export const fakeServer = (replies: Record<string, unknown | Reply> = {}) => {
  setActivePinia(createPinia())
  localStorage.clear()
  history.replaceState(null, '')
  const requests: string[] = []
  const sent: PreparedRequest[] = []
  transport.send = async request => {
    const path = request.url.replace(/^\//, '')
    const query = decodeURIComponent(encodeQuery(request.params))
    requests.push(`${request.method} ${path}${query && `?${query}`}`)
    sent.push(request)
    const reply = replies[`${request.method} ${path}`]
    return { status: 200, data: typeof reply === 'function' ? await reply(request) : reply }
  }
  return { requests, sent, replies }
}
