import { inArray } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { asNames } from '../../core/query'
import { tags } from '../common/tables'

export const tagNames = (given: unknown) =>
  [...new Set(asNames(given).map(tag => String(tag?.name ?? tag).trim()))].filter(Boolean)

/** Requests send tags by name. New names become new tags. */
export const tagsNamed = async ({ db }: Context, given: unknown) => {
  const names = tagNames(given)
  if (!names.length) return []
  await db
    .insert(tags)
    .values(names.map(name => ({ name })))
    .onConflictDoNothing()
  return db.select().from(tags).where(inArray(tags.name, names))
}

/** The same for many records at once. Returns the function that finds the ids for their names. */
export const tagIdsOf = async (context: Context, records: { tags: string[] }[]) => {
  const all = await tagsNamed(
    context,
    records.flatMap(({ tags }) => tags),
  )
  const ids = new Map(all.map(({ id, name }) => [name, id]))
  return (name: string) => ids.get(name)!
}
