import { gt, lte, or } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'

/** Servers' clocks differ a little; what lies further ahead than this was written by one that was plainly wrong. */
const furthest = (longestWait: number) => new Date(Date.now() + 2 * longestWait * 1000)

/** `longestWait` is how many seconds ahead it is ever planned. */
export const isDue = (moment: Date, longestWait: number) => moment <= new Date() || moment > furthest(longestWait)

export const due = (column: PgColumn, longestWait: number) =>
  or(lte(column, new Date()), gt(column, furthest(longestWait)))
