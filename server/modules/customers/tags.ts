import { inArray } from 'drizzle-orm'
import { readOnce, type Context } from '../../core/context'
import { asNames } from '../../core/query'
import { linesOf } from '../../core/lines'
import { tags } from '../common/tables'
import { customerTags } from './tables'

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

/** The tags of a customer as lines, because those of many customers are stored at once. Forms send their names. */
export const tagLines = {
  ...linesOf(customerTags, 'customer_id', { fields: ['tag_id'] }),
  read: async (
    context: Context,
    _name: string,
    sent: unknown,
    former: Partial<typeof customerTags.$inferSelect>[] = [],
  ) => (await tagsNamed(context, sent)).map(({ id }) => former.find(({ tag_id }) => tag_id === id) ?? { tag_id: id }),
}
