import { appOfPath, type AppKey, type PermissionKey } from '@contract/apps'
import type { Context } from './context'
import { forbidden, notFound, Refusal } from './refusal'
import type { Words } from './texts'

const audiences = {
  anyone: () => true,
  /** Members, and customers in the portal. */
  user: ({ user }: Context) => Boolean(user),
  customer: ({ customer }: Context) => Boolean(customer),
  /** Also outside programs that have been let in. */
  member: ({ member }: Context) => Boolean(member),
  /** A member who acts in his own name. */
  person: ({ member, user }: Context) => Boolean(member && user),
  owner: ({ member }: Context) => Boolean(member?.is_owner),
}

export interface Access {
  /** Who may call it at all; members are the default. */
  for?: keyof typeof audiences
  /** The caller needs one of these apps; by default the one to which the path belongs. "common" is everybody's. */
  app?: AppKey | AppKey[]
  /** The caller needs one of these rights. */
  can?: PermissionKey | PermissionKey[]
  /** Whoever works in this app needs neither of them. */
  orIn?: AppKey
}

export interface Endpoint extends Access {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** `modules/team/members/{id}` */
  path: string
  /** What the caller gets, or a function that makes it once the transaction has ended. */
  answer(context: Context): unknown
  /** The endpoint opens its own short transactions, because it waits for files, hashes or other hosts. */
  ownTransactions?: boolean
  /** Works without a tenant, under `/tenancy/central`. */
  central?: boolean
  /** Bytes that a request may bring, where that is more than the usual megabyte: one of `bodySizes`. */
  largestBody?: number
  /** How many entries these lists of the body take, where that is more than the usual thousand. */
  longerLists?: Record<string, number>
  /** File and line, known only to `npm run routes`. */
  madeAt?: string
  /** How its app calls fields. */
  fieldNames?: Record<string, Words>
}

const asArray = <T>(value: T | T[] | undefined) => (value === undefined ? [] : Array.isArray(value) ? value : [value])

/** Why the caller may not call an endpoint, if so. This one rule holds for all of them. */
export const refusalOf = (context: Context, endpoint: Access & Pick<Endpoint, 'path' | 'central'>) => {
  const { member, tenant, user, api_client } = context
  const { for: audience = 'member', app = appOfPath(endpoint.path), can, orIn } = endpoint
  if (endpoint.central) return
  const apps = asArray(app)
  // To the outside, an app that a company lacks does not exist.
  if (audience === 'anyone')
    return apps.every(key => key === 'common' || tenant.apps.includes(key)) ? undefined : notFound()
  if (!user && !api_client) return new Refusal(401, 'unauthenticated', undefined, { unauthenticated: true })
  if (!audiences[audience](context)) return forbidden()
  if (member?.is_owner) return

  const mayUse = (key: AppKey) =>
    (key === 'common' && !api_client) || (tenant.apps.includes(key) && (!member || member.apps.includes(key)))
  if (orIn && mayUse(orIn)) return
  // A program gets nowhere but into the apps that were given to it.
  if ((apps.length || api_client) && !apps.some(mayUse)) return forbidden()
  const keys = asArray(can)
  if (keys.length && !context.can(...keys)) return forbidden()
}

type Options = Access & Pick<Endpoint, 'ownTransactions' | 'central' | 'largestBody' | 'longerLists'>

/** Set before the apps load, it is asked where each endpoint is being made: `npm run routes` prints the answers. */
export const origin: { find?: () => string } = {}

const endpoint =
  (method: Endpoint['method']) =>
  (path: string, answer: Endpoint['answer'], options: Options = {}): Endpoint => ({
    method,
    path,
    answer,
    ...options,
    ...(origin.find && { madeAt: origin.find() }),
  })

export const get = endpoint('GET')
export const post = endpoint('POST')
export const put = endpoint('PUT')
export const patch = endpoint('PATCH')
export const del = endpoint('DELETE')

/** For records of people: the working branch narrows documents, not the staff. */
export const ofEveryBranch = (endpoint: Endpoint): Endpoint => ({
  ...endpoint,
  answer: context => endpoint.answer({ ...context, branch: undefined }),
})

const weight = (path: string) =>
  path
    .split('/')
    .map(part => (part.startsWith('{') ? '1' : '0'))
    .join('')

/** Fixed words before parameters: `contracts/fields` is never taken for the contract "fields". */
export const byPrecedence = (a: Endpoint, b: Endpoint) =>
  weight(a.path) < weight(b.path) ? -1 : weight(a.path) > weight(b.path) ? 1 : 0
