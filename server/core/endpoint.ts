import { appOfPath, type AppKey, type PermissionKey } from '@contract/apps'
import type { Context } from './context'
import { origin } from './origin'
import { forbidden, notFound, Refusal } from './refusal'
import type { Words } from './texts'

const audiences = {
  anyone: () => true,
  /** Members, and customers in the portal. */
  user: ({ user }: Context) => Boolean(user),
  customer: ({ customer }: Context) => Boolean(customer),
  /** Outside programs count too, once they have been let in. */
  member: ({ member }: Context) => Boolean(member),
  /** A member himself, not a program. */
  person: ({ member, user }: Context) => Boolean(member && user),
  owner: ({ member }: Context) => Boolean(member?.is_owner),
}

export interface Access {
  /** Who may call it at all. The default is members. */
  for?: keyof typeof audiences
  /** The caller needs one of these apps. The default is the app that the path names. "common" belongs to everybody. */
  app?: AppKey | AppKey[]
  /** The caller needs one of these rights. */
  can?: PermissionKey | readonly PermissionKey[]
  /** Somebody who works in one of these apps needs neither `app` nor `can`. */
  orIn?: AppKey | readonly AppKey[]
}

export interface Endpoint extends Access {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** `modules/team/members/{id}` */
  path: string
  /** Returns the answer, or a function that makes it once the transaction has ended. */
  answer(context: Context): unknown
  /** The endpoint opens short transactions itself, because it waits for files, hashes or other hosts in between. */
  ownTransactions?: boolean
  /** Works without a tenant, under `/tenancy/central`. */
  central?: boolean
  /** Largest body in bytes, one of `bodySizes`, where a megabyte is not enough. */
  largestBody?: number
  /** Most entries for these lists of the body, where a thousand is not enough. */
  longerLists?: Record<string, number>
  /** Creates or changes what belongs to a member, and nothing that all share. */
  ofMember?: boolean
  /** Of an import, the columns that it reads. */
  columns?: readonly string[]
  /** Fields that forms also send, but the server works out itself or has no use for. They are not told as unread. */
  ignores?: readonly string[]
  /** File and line, known only to `npm run routes`. */
  madeAt?: string
  /** The names that its app gives to fields. */
  fieldNames?: Record<string, Words>
}

const asArray = <T>(value: T | readonly T[] | undefined): readonly T[] =>
  value === undefined ? [] : Array.isArray(value) ? value : [value as T]

/** Why the caller may not call this endpoint; undefined if he may. This one rule holds for all endpoints. */
export const refusalOf = (context: Context, endpoint: Access & Pick<Endpoint, 'path' | 'central'>) => {
  const { member, tenant, user, api_client } = context
  const { for: audience = 'member', app = appOfPath(endpoint.path), can, orIn } = endpoint
  if (endpoint.central) return
  const apps = asArray(app)
  // To strangers, an app that a company does not have does not exist.
  if (audience === 'anyone')
    return apps.every(key => key === 'common' || tenant.apps.includes(key)) ? undefined : notFound()
  if (!user && !api_client) return new Refusal(401, 'unauthenticated', undefined, { unauthenticated: true })
  if (!audiences[audience](context)) return forbidden()
  if (member?.is_owner) return

  const mayUse = (key: AppKey) =>
    (key === 'common' && !api_client) || (tenant.apps.includes(key) && (!member || member.apps.includes(key)))
  if (asArray(orIn).some(mayUse)) return
  // A program can use only the apps that were given to it.
  if ((apps.length || api_client) && !apps.some(mayUse)) return forbidden()
  const keys = asArray(can)
  if (keys.length && !context.can(...keys)) return forbidden()
}

/** In words, for `npm run routes`: who may call this endpoint. What depends on the record is checked by its app. */
export const askedBy = ({ for: audience = 'member', path, app = appOfPath(path), can, orIn }: Endpoint) => {
  const apps = asArray(app).filter(key => key !== 'common')
  const rights = asArray(can)
  const asked = [apps.length && `app ${apps.join('/')}`, rights.length && `right ${rights.join('/')}`]
  const [named, others] = [asked.filter(Boolean).join(', '), asArray(orIn)]
  return `${audience}${named && `: ${named}`}${others.length ? `, or app ${others.join('/')}` : ''}`
}

type Options = Access & Pick<Endpoint, 'ownTransactions' | 'central' | 'largestBody' | 'longerLists' | 'ignores'>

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

/** For records of people: the working branch limits which documents are shown, but not which people. */
export const ofEveryBranch = (endpoint: Endpoint): Endpoint => ({
  ...endpoint,
  answer: context => endpoint.answer({ ...context, branch: undefined }),
})

const weight = (path: string) =>
  path
    .split('/')
    .map(part => (part.startsWith('{') ? '1' : '0'))
    .join('')

/** Fixed words come before parameters, so `contracts/fields` is never read as the contract with the id "fields". */
export const byPrecedence = (a: Endpoint, b: Endpoint) =>
  weight(a.path) < weight(b.path) ? -1 : weight(a.path) > weight(b.path) ? 1 : 0
