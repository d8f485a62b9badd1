import { between, sql } from 'drizzle-orm'
import { bigint } from 'drizzle-orm/pg-core'
import { day, table } from './columns'
import type { Context } from './context'
import type { Database } from './database'
import { today } from './dates'
import { daysOfYear } from './periods'

/** `month` holds the first day of the month. */
const traffic = table(
  'traffic',
  { month: day().notNull(), bytes: bigint({ mode: 'number' }).notNull() },
  { unique: [['month']] },
)

// Bytes are collected here by company until a routine stores them, so that no request waits for it.
const gathered = new WeakMap<Database, Map<number, number>>()
const gatheredIn = (database: Database) => gathered.get(database) ?? gathered.set(database, new Map()).get(database)!

const gather = (database: Database, tenant: number, bytes: number) =>
  void gatheredIn(database).set(tenant, (gatheredIn(database).get(tenant) ?? 0) + bytes)

const unstored = ({ database, tenant }: Context) => gatheredIn(database).get(tenant.id) ?? 0
const thisMonth = (context: Context) => `${today(context).slice(0, 7)}-01`

/** Adds the size of a request and its answer to the company's traffic. */
export const countTraffic = (database: Database, tenant: number, messages: { headers: Headers }[]) => {
  for (const { headers } of messages) gather(database, tenant, Number(headers.get('content-length')) || 0)
}

export const storeTraffic = async (context: Context) => {
  const bytes = unstored(context)
  if (!bytes) return
  await context.db
    .insert(traffic)
    .values({ month: thisMonth(context), bytes })
    .onConflictDoUpdate({
      target: [traffic.tenant_id, traffic.month],
      set: { bytes: sql`${traffic.bytes} + ${bytes}` },
    })
  context.afterCommit(() => gather(context.database, context.tenant.id, -bytes))
}

/** The bytes for each month of this year, beginning with January. */
export const trafficOfYear = async (context: Context) => {
  const months = await context.db
    .select({ month: traffic.month, bytes: traffic.bytes })
    .from(traffic)
    .where(between(traffic.month, ...daysOfYear(Number(today(context).slice(0, 4)))))
  const bytesOf = Array<number>(12).fill(0)
  for (const { month, bytes } of [...months, { month: thisMonth(context), bytes: unstored(context) }])
    bytesOf[Number(month.slice(5, 7)) - 1] += bytes
  return bytesOf
}
