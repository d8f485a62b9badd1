import type { users } from '../modules/auth/tables'
import type { members } from '../modules/team/tables'
import type { Tenant } from '../modules/tenancy/tables'
import type { Database, Db } from './database'
import type { Query } from './query'
import type { Locale } from './texts'

export type SessionUser = typeof users.$inferSelect & { name: string }
/** The member who asks, with the apps and rights that count: those of the permission set, if there is one. */
export type SessionMember = typeof members.$inferSelect & { name: string }

/** Everything an endpoint knows about the request that it answers. */
export interface Context {
  /** The open transaction; it sees only records of the tenant. */
  db: Db
  database: Database
  tenant: Tenant
  user?: SessionUser
  member?: SessionMember
  /** The outside program that asks, in place of a user. The member is then the owner, with only the program's rights. */
  api_client?: { id: number }
  /** The record of a customer who uses the portal. */
  customer?: { id: number } & Record<string, unknown>
  /** Keys that the caller holds; the owner passes every test. */
  can(...keys: string[]): boolean
  session?: { id: number }
  /** The session token as it was sent, valid or not. */
  token?: string
  locale: Locale
  /** Minutes that the caller's clock is behind UTC. */
  timezoneOffset: number
  branch?: number
  address: string
  header(name: string): string | undefined
  params: Record<string, string>
  query: Query
  body: Record<string, any>
  /** Runs once the transaction is safely stored. */
  afterCommit(work: () => unknown): void
}

/** One short transaction of an endpoint that opens its own, because it waits for something between them. */
export const transaction = <T>(context: Context, work: (context: Context) => Promise<T>): Promise<T> =>
  context.database.tenant(context.tenant.id, db => work({ ...context, db }))

/** A transaction that no request asks for, and what follows its storing. */
export const inBackground = async <T>(
  { database, tenant }: Pick<Context, 'database' | 'tenant'>,
  work: (context: Context) => Promise<T>,
) => {
  const later: (() => unknown)[] = []
  const given: Partial<Context> = {
    database,
    tenant,
    locale: 'en',
    query: {},
    params: {},
    body: {},
    can: () => false,
    afterCommit: next => void later.push(next),
  }
  const result = await database.tenant(tenant.id, db => work({ ...given, db } as Context))
  for (const next of later) await next()
  return result
}
