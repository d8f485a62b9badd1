import { sql } from 'drizzle-orm'
import type { Database, Db } from './database'
import type { Query } from './query'
import type { Tenant } from './tenants'
import type { Locale } from './texts'

// What the core knows of those who ask. The apps that keep their records add the rest, beside their tables.
export interface SessionUser {
  id: number
  name: string
}
/** The member who asks, with the apps and rights that count: those of the permission set, if there is one. */
export interface SessionMember {
  id: number
  name: string
  is_owner: boolean
  apps: string[]
  branch_id: number | null
}
export interface SessionCustomer {
  id: number
}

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
  customer?: SessionCustomer
  /** Keys that the caller holds; the owner passes every test. */
  can(...keys: string[]): boolean
  session?: { id: number }
  /** The session token as it was sent, valid or not. */
  token?: string
  locale: Locale
  /** The time zone of the caller's clock, as "Africa/Cairo" or, where no more is known, "+02:00". */
  timeZone: string
  /** What is read comes from a spreadsheet, in which people write 04/03/2026 for the fourth of March. */
  daysFirst?: true
  /** The moment that stands in for the present, while the sample company's past is made. Read it by `now(context)`. */
  backdated?: Date
  branch?: number
  address: string
  /** Where the caller has reached the suite, as "http://192.168.1.5:4000". Only who is logged in may claim a name for it. */
  origin?: string
  /** The same, if his connection has arrived at that very address: for links that would let whoever gets them log in. */
  provenOrigin?: string
  /** As it was called, with the ids in it. */
  path: string
  /** The key under which the request counts once, and a fingerprint of what it holds. */
  once?: { key: string; contents: string }
  header(name: string): string | undefined
  params: Record<string, string>
  query: Query
  body: Record<string, any>
  /** Runs once the transaction is safely stored. */
  afterCommit(work: () => unknown): void
}

/** Where work is done that no request asks for. */
export type Company = Pick<Context, 'database' | 'tenant'>

/** Of transactions that wait for each other the database ends one, which then simply begins again. */
const wasDeadlocked = (error: any) => (error?.cause ?? error)?.code === '40P01'

/** A transaction, and then what waits for its storing: that may fail, but must not make the change look failed. */
export const inTransaction = async <T>(
  { database, tenant }: Company,
  work: (given: Pick<Context, 'db' | 'afterCommit'>) => Promise<T>,
  tries = 3,
): Promise<T> => {
  const later: (() => unknown)[] = []
  let result: T
  try {
    result = await database.tenant(tenant.id, db => work({ db, afterCommit: next => void later.push(next) }))
  } catch (error) {
    if (tries > 1 && wasDeadlocked(error)) return inTransaction({ database, tenant }, work, tries - 1)
    throw error
  }
  for (const next of later)
    await Promise.resolve()
      .then(next)
      .catch(error => console.error('after a change', error))
  return result
}

/** One short transaction of an endpoint that opens its own, because it waits for something between them. */
export const transaction = <T>(context: Context, work: (context: Context) => Promise<T>): Promise<T> =>
  inTransaction(context, given => work({ ...context, ...given }))

/** A transaction that no request asks for. */
export const inBackground = <T>({ database, tenant }: Company, work: (context: Context) => Promise<T>) => {
  const nobody: Partial<Context> = {
    database,
    tenant,
    locale: 'en',
    timeZone: 'UTC',
    path: '',
    query: {},
    params: {},
    body: {},
    can: () => false,
    header: () => undefined,
  }
  return inTransaction({ database, tenant }, given => work({ ...nobody, ...given } as Context))
}

const known = new WeakMap<Db, Map<string, unknown>>()

/** What a transaction asks for again and again is read once, and once more after it has waited for its turn. */
export const readOnce = async <T>(db: Db, what: string, read: () => Promise<T>) => {
  const kept = known.get(db) ?? known.set(db, new Map()).get(db)!
  if (!kept.has(what)) kept.set(what, await read())
  return kept.get(what) as T
}

/** For whoever changes something that is read once. */
export const readAnew = (db: Db) => void known.delete(db)

/** A transaction keeps its turns until it ends. */
const turns = new WeakMap<Db, string[]>()

/** Of those who do the same at once, each waits here for the one before, and then sees what that one has stored. */
export const takeTurns = async ({ db, tenant }: Context, what: string) => {
  if (turns.get(db)?.includes(what)) return
  await db.execute(sql`select pg_advisory_xact_lock(${tenant.id}, hashtext(${what}))`)
  readAnew(db)
  turns.set(db, [...(turns.get(db) ?? []), what])
}
