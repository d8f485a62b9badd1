import { sql } from 'drizzle-orm'
import type { Database, Db } from './database'
import type { Query } from './query'
import { logFailure } from './start'
import type { Tenant } from './tenants'
import type { Locale } from './texts'

// What the core knows about the caller. The apps that store users, members and customers add their fields beside their
// tables.
export interface SessionUser {
  id: number
  name: string
}
/** The member who calls. His apps and rights are those of his permission set, if he has one. */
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

/** Everything that an endpoint knows about the request. */
export interface Context {
  /** The open transaction. It sees only records of the tenant. */
  db: Db
  database: Database
  tenant: Tenant
  user?: SessionUser
  member?: SessionMember
  /**
   * The outside program that calls instead of a user. The member is then the owner, but with only the program's rights.
   */
  api_client?: { id: number }
  /** The record of a customer who uses the portal. */
  customer?: SessionCustomer
  /** Whether the caller has one of these rights. The owner has all of them. */
  can(...keys: string[]): boolean
  session?: { id: number }
  /** The session token as it was sent, valid or not. */
  token?: string
  locale: Locale
  /** The caller's time zone: "Africa/Cairo", or "+02:00" if only the difference is known. */
  timeZone: string
  /** The values come from a spreadsheet, where 04/03/2026 means the fourth of March. */
  daysFirst?: true
  /** Used instead of the present while the sample company's past is made. Read it by `now(context)`. */
  backdated?: Date
  branch?: number
  address: string
  /**
   * The origin under which the caller has reached the suite, as "http://192.168.1.5:4000". A host name is believed only
   * from somebody who is logged in.
   */
  origin?: string
  /** The same, but only if his connection really arrived at that address. Use it for links that log their reader in. */
  provenOrigin?: string
  /** The path of this request, with ids in place of the parameters. */
  path: string
  /** The key that marks repeated sending of one request, and a fingerprint of its contents. */
  once?: { key: string; contents: string }
  header(name: string): string | undefined
  params: Record<string, string>
  query: Query
  body: Record<string, any>
  /** Runs once the transaction is committed. */
  afterCommit(work: () => unknown): void
  /** Lets a transaction wait for its turn. Without it, the transaction begins at once. */
  inLine?<T>(work: () => Promise<T>): Promise<T>
}

/** Who asks, without what he has filtered: what somebody may see never depends on that. */
export type Caller = Omit<Context, 'query'>

/** What background work needs, where there is no request. */
export type Company = Pick<Context, 'database' | 'tenant' | 'inLine'>

const lastWork = new WeakMap<Db, Map<string, () => Promise<unknown>>>()

/** Runs work at the end of the transaction, as a part of it, and only once however often it was asked for. */
const beforeCommit = ({ db }: Pick<Context, 'db'>, what: string, work: () => Promise<unknown>) => {
  const waiting = lastWork.get(db) ?? lastWork.set(db, new Map()).get(db)!
  waiting.set(what, work)
}

const gathered = new WeakMap<Db, Map<string, unknown[]>>()

/** Keeps what many changes of a transaction each leave to do, and does all of it at once at its end. */
export const atOnce = <T>(
  context: Pick<Context, 'db'>,
  what: string,
  entry: T,
  work: (all: T[]) => Promise<unknown>,
) => {
  const kept = gathered.get(context.db) ?? gathered.set(context.db, new Map()).get(context.db)!
  const all = kept.get(what)
  if (all) return void all.push(entry)
  const entries = [entry]
  kept.set(what, entries)
  beforeCommit(context, what, () => {
    kept.delete(what)
    return work(entries)
  })
}

const doLastWork = async (db: Db) => {
  for (let waiting = lastWork.get(db); waiting?.size; waiting = lastWork.get(db)) {
    lastWork.delete(db)
    for (const work of waiting.values()) await work()
  }
}

/** A part of a transaction that is undone alone if it fails. */
export const undoneAlone = <T>(context: Context, work: (context: Context) => Promise<T>): Promise<T> =>
  context.db.transaction(async part => {
    const db = part as unknown as Db
    const done = await work({ ...context, db })
    await doLastWork(db)
    return done
  })

/** When transactions wait for each other, the database ends one of them. That one simply runs again. */
const wasDeadlocked = (error: any) => (error?.cause ?? error)?.code === '40P01'

/**
 * Runs a transaction and then the work that waits for its commit. If that later work fails, the change still counts as
 * successful.
 */
export const inTransaction = async <T>(
  { database, tenant, inLine = work => work() }: Company,
  work: (given: Pick<Context, 'db' | 'afterCommit'>) => Promise<T>,
  tries = 3,
): Promise<T> => {
  const later: (() => unknown)[] = []
  let result: T
  try {
    result = await inLine(() =>
      database.tenant(tenant.id, async db => {
        const done = await work({ db, afterCommit: next => void later.push(next) })
        await doLastWork(db)
        return done
      }),
    )
  } catch (error) {
    if (tries > 1 && wasDeadlocked(error)) return inTransaction({ database, tenant, inLine }, work, tries - 1)
    throw error
  }
  for (const next of later)
    await Promise.resolve()
      .then(next)
      .catch(error => logFailure('after a change', error))
  return result
}

/** A transaction over all companies, for a caller who may not have named his yet. */
export const ofAllCompanies = <T>(
  { database, inLine = work => work() }: Pick<Company, 'database' | 'inLine'>,
  work: (db: Db) => Promise<T>,
) => inLine(() => database.system(work))

/** One short transaction, for endpoints with `ownTransactions`, which wait for something slow between two of them. */
export const transaction = <T>(context: Context, work: (context: Context) => Promise<T>): Promise<T> =>
  inTransaction(context, given => work({ ...context, ...given }))

/** A transaction that no request has started. */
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

/**
 * Reads something that a transaction needs often only once, and again after the transaction has waited in `takeTurns`.
 */
export const readOnce = async <T>(db: Db, what: string, read: () => Promise<T>) => {
  const kept = known.get(db) ?? known.set(db, new Map()).get(db)!
  if (!kept.has(what)) kept.set(what, await read())
  return kept.get(what) as T
}

/** Call it after changing something that `readOnce` keeps. */
export const readAnew = (db: Db) => void known.delete(db)

/** A transaction keeps its turns until it ends. */
const turns = new WeakMap<Db, string[]>()

/** Makes transactions that do the same thing run one after the other. Each then sees what the one before has stored. */
export const takeTurns = async ({ db, tenant }: Context, what: string) => {
  if (turns.get(db)?.includes(what)) return
  await db.execute(sql`select pg_advisory_xact_lock(${tenant.id}, hashtext(${what}))`)
  readAnew(db)
  turns.set(db, [...(turns.get(db) ?? []), what])
}
