import type { AppKey, PermissionKey } from '@contract/apps'
import type { Context } from './context'

export interface Access {
  /**
   * Who may call it at all; members are the default, users are members and customers of the portal. A "person" is a
   * member who acts in his own name, and not an outside program that has been let in.
   */
  for?: 'anyone' | 'user' | 'member' | 'person' | 'owner'
  /** The caller needs one of these apps. */
  app?: AppKey | AppKey[]
  /** The caller needs one of these rights. */
  can?: PermissionKey | PermissionKey[]
}

export interface Endpoint extends Access {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  /** `modules/team/members/{id}` */
  path: string
  answer(context: Context): unknown
  /** The endpoint opens its own short transactions, because it waits for files, hashes or other hosts. */
  ownTransactions?: boolean
  /** Works without a tenant, under `/tenancy/central`. */
  central?: boolean
  /** Bytes that a request may bring, where that is not what others may. */
  largestBody?: number
}

type Options = Access & Pick<Endpoint, 'ownTransactions' | 'central' | 'largestBody'>

const endpoint =
  (method: Endpoint['method']) =>
  (path: string, answer: Endpoint['answer'], options: Options = {}): Endpoint => ({ method, path, answer, ...options })

export const get = endpoint('GET')
export const post = endpoint('POST')
export const put = endpoint('PUT')
export const del = endpoint('DELETE')

const weight = (path: string) =>
  path
    .split('/')
    .map(part => (part.startsWith('{') ? '1' : '0'))
    .join('')

/** Fixed words before parameters: `contracts/fields` is never taken for the contract "fields". */
export const byPrecedence = (a: Endpoint, b: Endpoint) =>
  weight(a.path) < weight(b.path) ? -1 : weight(a.path) > weight(b.path) ? 1 : 0
