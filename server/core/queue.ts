import { and, eq, getTableColumns, isNotNull, lte, or, sql, type SQLWrapper } from 'drizzle-orm'
import { integer, text, type PgColumn, type PgTable } from 'drizzle-orm/pg-core'
import { setTimeout as after } from 'node:timers/promises'
import { Refused } from './carrier'
import { moment } from './columns'
import { inBackground, type Context } from './context'
import type { Database } from './database'
import { due, isDue } from './due'
import { beginningOf, storable } from './query'
import { logFailure, withoutValues } from './start'
import { tenants, type Tenant } from './tenants'
import { oneAtATime } from './workers'

// Sends stored rows, such as mails, to other hosts, and tries again when that fails.

/** Columns for tables whose rows are sent to other hosts. */
export const sending = () => ({
  sent_at: moment(),
  /** Why the last try failed. */
  error: text(),
  attempts: integer().notNull().default(0),
  /** When the next try is due. Empty once the row is sent or given up. */
  due_at: moment(),
})

type Scope = Pick<Context, 'db' | 'database' | 'tenant'>

/** Sends one row to another host, or throws. */
type Hand = () => Promise<unknown>

interface QueueOptions<Row> {
  /** The host to which a row goes. A slow host delays only its own rows. */
  host?: SQLWrapper
  /**
   * Rows with the same text in this column are sent one after the other: the next one waits until the former is sent or
   * given up. Others do not wait for them.
   */
  sequence?: PgColumn
  /** Whether a row is still worth something a day later, and is tried for so long. */
  lasts?(row: Row): boolean
  /** Prepares the sending of a row, in a short transaction. Returns nothing if there is no way to send it. */
  prepare(scope: Scope, row: Row): Promise<Hand | undefined>
  /** Further changes to a row once it is sent or given up. */
  finished?: Record<string, unknown>
  /** Called when a row will not be tried again. */
  givenUp?(context: Context, row: Row, error: string): Promise<unknown>
  /** Called when a row has failed for more than half an hour, and after each further try that fails. */
  failing?(context: Context, row: Row, error: Error): Promise<unknown>
}

/** Seconds before each further try. */
const waits = [15, 60, 300, 1800]
/** The same for what lasts: its host may be away overnight. */
const longWaits = [...waits, 2 * 3600, 6 * 3600, 12 * 3600]
/** Longer than any try takes. If a row is still due after this time, the server that tried it has stopped. */
const longestTry = 5 * 60

/** Used when the server stopped during a try and could not note why. Trying again might stop it again, without end. */
const neverEnded: Hand = () => Promise.reject(new Refused('The server has stopped during every try'))

/** Most characters that are noted of the reason why a try has failed. Some hosts answer with a whole page. */
const longestReason = 1000

const inSeconds = (seconds: number) => new Date(Date.now() + seconds * 1000)

const resumed: ((database: Database, patience: number) => Promise<void>)[] = []

/** Rows that are on their way, until their outcome is noted. */
const underWay = new Set<Promise<unknown>>()
/** Those whose host has answered. */
const answered = new Set<Promise<unknown>>()
let paused = false

const keptIn = async <T>(set: Set<Promise<unknown>>, work: Promise<T>) => {
  set.add(work)
  return work.finally(() => set.delete(work))
}

/** Milliseconds before the next try to note it, when the database is away. */
const noteAgain = 1000

/** Most milliseconds that a stopping server waits for other hosts. */
const longestPause = 20_000
/** Most milliseconds that it then waits for a database that is away. Whoever stops a server gives it a minute and a half. */
const longestNoting = 50_000

const atMost = (milliseconds: number, work: Set<Promise<unknown>>) =>
  Promise.race([Promise.allSettled(work), after(milliseconds, undefined, { ref: false })])

/**
 * Called before the server stops. No new sending begins, and what has been sent is noted, so that it is not sent twice.
 */
export const pauseQueues = async () => {
  paused = true
  await atMost(longestPause, underWay)
  await atMost(longestNoting, answered)
}

/** Milliseconds between two searches for rows that were left unsent. */
export const resumeEvery = longestTry * 1000

/** Most milliseconds until a server that waits for a free connection notices that the database is back, and some more. */
const longestReturn = 40_000

/**
 * Sends what an earlier run of this server, or another server that has stopped, has left unsent. After the database was
 * away for long, it looks as if all had stopped. So each gets some `patience` to note what it has sent.
 */
export const resumeQueues = async (database: Database, patience = longestReturn) => {
  paused = false
  for (const resume of resumed) await resume(database, patience)
}

/** Mail servers refuse a sender who comes with everything at once, as after an import of members. */
const mostAtOnce = 3

type Line = (() => void)[]

/**
 * Limits how many rows go to the same host for one company at the same time. Those that wait stand in two lines, and the
 * urgent ones are served first.
 */
const takingTurns = () => {
  const waiting = new Map<string, { urgent: Line; usual: Line }>()
  const busy = new Map<string, number>()
  const linesAt = (place: string) => waiting.get(place) ?? waiting.set(place, { urgent: [], usual: [] }).get(place)!
  return async (place: string, isUrgent: boolean, work: () => Promise<unknown>) => {
    const running = busy.get(place) ?? 0
    if (running < mostAtOnce) busy.set(place, running + 1)
    else await new Promise<void>(next => linesAt(place)[isUrgent ? 'urgent' : 'usual'].push(next))
    try {
      await work()
    } finally {
      const lines = waiting.get(place)
      const next = lines?.urgent.shift() ?? lines?.usual.shift()
      const left = busy.get(place)! - 1
      if (next) next()
      else if (left) busy.set(place, left)
      else {
        busy.delete(place)
        waiting.delete(place)
      }
    }
  }
}

/** Sends the rows of a table after they have been stored. If sending fails, it tries a few more times. */
export const sendingQueue = <Table extends PgTable>(
  table: Table,
  { host, sequence, lasts, prepare, finished, givenUp, failing }: QueueOptions<Table['$inferSelect']>,
) => {
  type Row = { id: number; attempts: number; [column: string]: unknown }
  const columns = getTableColumns(table) as Record<string, PgColumn>
  const { id: idColumn, due_at: dueColumn } = columns
  const longestWait = Math.max(longestTry, ...(lasts ? longWaits : waits))

  /** What has left the house would leave it again if that were not noted, so this goes on until the database is back. */
  const note = async (database: Database, tenant: Tenant, { id, attempts }: Row, outcome: Record<string, unknown>) => {
    // Meanwhile another server may have taken the row. What has failed here does not concern it any more.
    const same = outcome.sent_at ? undefined : eq(columns.attempts, attempts)
    const store = () =>
      database.tenant(tenant.id, db =>
        db
          .update(table as PgTable)
          .set(outcome)
          .where(and(eq(idColumn, id), same)),
      )
    for (;;)
      try {
        return await store()
      } catch (error) {
        logFailure('sending', error)
        await after(noteAgain, undefined, { ref: false })
      }
  }

  /** Whether no row must be sent before this one. */
  const isNext =
    sequence &&
    sql`not exists (select from ${table} former where former.id < ${idColumn} and former.due_at is not null
      and former.${sql.identifier(sequence.name)} = ${sequence})`

  const sendNext = async (database: Database, tenant: Tenant, former: Record<string, unknown>) => {
    const waiting = sequence && and(eq(sequence, former[sequence.name]), isNotNull(dueColumn))
    const [next] = waiting
      ? await database.tenant(tenant.id, db =>
          db
            .select({ id: idColumn })
            .from(table as PgTable)
            .where(waiting)
            .orderBy(idColumn)
            .limit(1),
        )
      : []
    if (next) attempt(database, tenant, next.id as number)
  }

  const unnoted = new Set<number>()

  /** `given`: the seconds before each further try, if they are not the usual ones. */
  const deliver = async (
    database: Database,
    tenant: Tenant,
    id: number,
    isUrgent = false,
    given?: number[],
  ): Promise<string | null> => {
    if (unnoted.has(id)) return null
    const taken = await database.tenant(tenant.id, async db => {
      const [row] = (await db
        .update(table as PgTable)
        .set({ attempts: sql`${columns.attempts} + 1`, due_at: inSeconds(longestTry) })
        .where(and(eq(idColumn, id), due(dueColumn, longestWait), isNext))
        .returning()) as Row[]
      if (!row) return
      const tries = given ?? (lasts?.(row as Table['$inferSelect']) ? longWaits : waits)
      const isSpent = row.attempts > tries.length + 1
      const hand = isSpent ? neverEnded : await prepare({ db, database, tenant }, row as Table['$inferSelect'])
      return { row, tries, hand }
    })
    if (!taken) return null

    const { row, tries, hand } = taken
    const failure = await (hand ? hand() : Promise.reject(new Refused('No provider is set up'))).then(
      () => null,
      error => withoutValues(error) as Error,
    )
    const isRefused = failure instanceof Refused
    const wait = failure && !isRefused ? tries[row.attempts - 1] : undefined
    const outcome = {
      sent_at: failure ? null : new Date(),
      error: failure && beginningOf(storable(failure.message || String(failure)), longestReason),
      due_at: wait === undefined ? null : inSeconds(wait),
    }
    unnoted.add(id)
    await keptIn(answered, note(database, tenant, row, { ...outcome, ...(!outcome.due_at && finished) }))
    unnoted.delete(id)
    if (outcome.due_at) deliverAt(outcome.due_at, database, tenant, id, isUrgent)
    else if (outcome.error && givenUp)
      await inBackground({ database, tenant }, context =>
        givenUp(context, row as Table['$inferSelect'], outcome.error!),
      )
    if (failure && !isRefused && failing && row.attempts > waits.length)
      await inBackground({ database, tenant }, context => failing(context, row as Table['$inferSelect'], failure))
    if (!outcome.due_at) await sendNext(database, tenant, row)
    return outcome.error
  }

  const hostOf = async (database: Database, tenant: Tenant, id: number) => {
    if (!host) return ''
    const found = await database.tenant(tenant.id, db =>
      db
        .select({ host: sql<string>`${host}` })
        .from(table as PgTable)
        .where(eq(idColumn, id)),
    )
    return found[0]?.host
  }

  const inTurn = takingTurns()
  const asked = oneAtATime()
  type Order = [Database, Tenant, id: number, isUrgent?: boolean]
  /** Rows that stand in line. Each search for unsent rows finds them again, and would fill the memory with them. */
  const standing = new Set<number>()
  const takePlace = async (...order: Order) => {
    const [database, tenant, id, isUrgent = false] = order
    // An urgent row may stand among the usual ones, where a search has put it.
    if (standing.has(id) && !isUrgent) return
    standing.add(id)
    // The hosts are looked up in the order of the calls, so that the first call also gets the first turn.
    const host = await asked(() => hostOf(database, tenant, id)).catch(error => {
      standing.delete(id)
      throw error
    })
    return inTurn(`${tenant.id} ${host}`, isUrgent, async () => {
      standing.delete(id)
      if (paused) return
      await keptIn(underWay, deliver(...order))
    })
  }
  const attempt = (...order: Order) => void takePlace(...order).catch(error => logFailure('sending', error))

  const deliverAt = (moment: Date, ...order: Order) =>
    void setTimeout(() => attempt(...order), Math.max(0, moment.getTime() - Date.now()) + 50).unref()

  resumed.push(async (database, patience) => {
    const waiting = await database.system(db =>
      db
        .select({ id: idColumn, due_at: dueColumn, attempts: columns.attempts, tenant: tenants })
        .from(table as PgTable)
        .innerJoin(tenants, eq(tenants.id, columns.tenant_id))
        .where(or(due(dueColumn, longestWait), lte(dueColumn, inSeconds(longestTry)))),
    )
    const [now, later] = [new Date(), new Date(Date.now() + patience)]
    for (const { id, due_at, attempts, tenant } of waiting) {
      const next = isDue(due_at as Date, longestWait) ? (attempts ? later : now) : (due_at as Date)
      deliverAt(next, database, tenant, id as number)
    }
  })

  return {
    deliver,
    /**
     * The caller does not wait for other hosts, and the time of his answer does not reveal whether something was sent.
     * `moment` is the `due_at` of the row, if that lies ahead. An urgent row goes before all others that wait.
     */
    deliverLater: (context: Context, id: number, moment?: Date, isUrgent = false) => {
      const order: Order = [context.database, context.tenant, id, isUrgent]
      context.afterCommit(() => (moment ? deliverAt(moment, ...order) : attempt(...order)))
    },
  }
}
