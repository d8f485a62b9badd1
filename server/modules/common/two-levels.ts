import { eq } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { takeTurns, type Context } from '../../core/context'
import type { FieldErrors } from '../../core/refusal'
import { defineTexts } from '../../core/texts'

const texts = defineTexts({
  two_levels: [
    'There are two levels only: choose a main entry as the parent, for an entry that has none below it',
    'المستويات اثنان فقط: لا يمكن وضع عنصر تتبعه عناصر أخرى تحت عنصر آخر، ولا تحت عنصر فرعي',
  ],
})

/**
 * Allows only two levels in a tree: a parent must be on the first level, and an entry below it can have none below
 * itself.
 */
export const checkTwoLevels = async (
  context: Context,
  table: PgTable & Record<'id' | 'parent_id', PgColumn>,
  parent_id?: number | null,
  id?: number,
): Promise<FieldErrors | undefined> => {
  if (!parent_id) return
  await takeTurns(context, 'two levels')
  const { db } = context
  const [parent] = await db.select({ above: table.parent_id }).from(table).where(eq(table.id, parent_id))
  const isParent = id && (await db.$count(table, eq(table.parent_id, id)))
  if (parent.above || parent_id === id || isParent) return { parent_id: texts.two_levels }
}
