/*
 * Looks up which slugs a table already holds, to choose a free one or to report a clash; neither
 * function stores anything, so that is left to the caller.
 */
import { and, eq, getTableName, like, ne, or } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { takeTurns, type Context } from './context'

/** Whether it can be one segment of an address. `.` and `..` cannot. */
export const isSegment = (slug: string) => !/[\s/\\?#]|^\.\.?$/.test(slug)

type Addressed = PgTable & Record<'id' | 'slug', PgColumn>

/**
 * Leaves out the record being edited, so its own slug does not count as taken. Without an id,
 * `and` drops the undefined condition.
 */
const others = (table: Addressed, own?: number) => (own ? ne(table.id, own) : undefined)

/** "contact-us", or "contact-us-2" if another record of the table already has the first. */
export const freeSlug = async (context: Context, table: Addressed, slug: string, own?: number) => {
  await takeTurns(context, `slugs of ${getTableName(table)}`)
  // This also finds slugs like "contact-us-old", which do no harm because only exact ones are
  // looked up below.
  const alike = await context.db
    .select({ slug: table.slug })
    .from(table)
    .where(and(or(eq(table.slug, slug), like(table.slug, `${slug}-%`)), others(table, own)))
  const taken = new Set(alike.map(row => row.slug))
  // Takes the first gap: if "contact-us", "contact-us-2" and "contact-us-4" exist, the result is
  // "contact-us-3".
  const free = (number: number): string => (taken.has(`${slug}-${number}`) ? free(number + 1) : `${slug}-${number}`)
  return taken.has(slug) ? free(2) : slug
}

export const isSlugTaken = async (context: Context, table: Addressed, slug: string, own?: number) => {
  // The same key as in `freeSlug`, or the two would not take turns with each other.
  await takeTurns(context, `slugs of ${getTableName(table)}`)
  return (await context.db.$count(table, and(eq(table.slug, slug), others(table, own)))) > 0
}
