import { inArray } from 'drizzle-orm'
import { readOnce, type Context } from '../../core/context'
import { asNames } from '../../core/query'
import { tags } from '../common/tables'

export const tagNames = (given: unknown) =>
  [...new Set(asNames(given).map(tag => String(tag?.name ?? tag).trim()))].filter(Boolean)

/** Requests send tags by name. New names become new tags. */
export const tagsNamed = async ({ db }: Context, given: unknown) => {
  const names = tagNames(given)
  const known = await readOnce(db, 'tags', async () => new Map<string, typeof tags.$inferSelect>())
  const others = names.filter(name => !known.has(name))
  if (others.length) {
    await db
      .insert(tags)
      .values(others.map(name => ({ name })))
      .onConflictDoNothing()
    for (const tag of await db.select().from(tags).where(inArray(tags.name, others))) known.set(tag.name, tag)
  }
  return names.map(name => known.get(name)!)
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
