import type { Actor } from '../server/core/seeding'
import { keptBy, type Place } from '../e2e/session'

/** The owner has a password of his own at the first start; here all have the same. */
export const password = 'Nile-River-26'

export type Name = 'owner' | 'mona' | 'karim' | 'sara' | 'youssef' | 'huda'

/** One of the sample company's people at a running suite. The short functions fail with the server's reasons. */
export interface Person extends Omit<Actor, 'run'> {
  member_id: number
  delete(path: string): Promise<unknown>
  /** The whole answer, also of a refusal. */
  ask(method: string, path: string, body?: object): Promise<{ status: number; body: any }>
}

const parsed = (text: string) => {
  try {
    return JSON.parse(text)
  } catch {
    // A page or a file: its beginning tells enough.
    return text.slice(0, 80)
  }
}

export const logIn = async (place: Place, name: Name): Promise<Person> => {
  const kept = await keptBy(place, { email: `${name}@demo.example`, password })
  const headers = {
    'content-type': 'application/json',
    'tenant-key': kept.qv_tenant_key,
    authorization: `Bearer ${JSON.parse(kept.qv_tenant_auth)}`,
  }
  const ask: Person['ask'] = async (method, path, body) => {
    const answer = await fetch(`${place.address}/tenancy/${path}`, { method, headers, body: JSON.stringify(body) })
    return { status: answer.status, body: parsed(await answer.text()) }
  }
  const done = async (method: string, path: string, sent?: object) => {
    const { status, body } = await ask(method, path, sent)
    if (status >= 300 || body?.status === 'error')
      throw new Error(`${method} ${path} was answered with ${status} ${JSON.stringify(body)}`)
    return body?.data ?? body
  }
  const { member } = await done('GET', 'auth/user')
  return {
    member_id: member.id,
    ask,
    get: path => done('GET', path),
    post: (path, body = {}) => done('POST', path, body),
    put: (path, body = {}) => done('PUT', path, body),
    delete: path => done('DELETE', path),
  }
}
