import { gt, lte, or } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'

/**
 * The clocks of servers differ a little. A moment further ahead than this was written by a server whose clock was
 * wrong.
 */
const furthest = (longestWait: number) => new Date(Date.now() + 2 * longestWait * 1000)

/** `longestWait`: the most seconds ahead that such a moment is ever planned. */
export const isDue = (moment: Date, longestWait: number) => moment <= new Date() || moment > furthest(longestWait)

export const due = (column: PgColumn, longestWait: number) =>
  or(lte(column, new Date()), gt(column, furthest(longestWait)))
