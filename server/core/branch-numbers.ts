import { eq, getTableName, sql } from 'drizzle-orm'
import { integer, text, type PgTable } from 'drizzle-orm/pg-core'
import { flag, ref, table } from './columns'
import type { Context } from './context'

export const branches = table('branches', { name: text().notNull(), is_default: flag(), active: flag(true) })

/** The last number that each branch has given to a document of a kind. */
const branchNumbers = table(
  'branch_numbers',
  {
    kind: text().notNull(),
    branch_id: ref(() => branches, 'cascade').notNull(),
    last: integer().notNull(),
  },
  { unique: [['kind', 'branch_id']] },
)

/** For the tables of documents that belong to a branch, which counts them. A `resource(...)` fills in both. */
export const ofBranch = () => ({
  branch_id: ref(() => branches).notNull(),
  display_id: integer().notNull(),
})

/** Where the caller works, for documents that name no branch. */
export const workingBranch = async ({ db, branch, member }: Context) => {
  const known = branch ?? member?.branch_id
  if (known) return known
  const [main] = await db.select({ id: branches.id }).from(branches).where(eq(branches.is_default, true))
  return main?.id
}

/**
 * The number of a new document in its branch. There are no gaps: who wants the next number waits until it is certain
 * that this one is used.
 */
export const nextNumber = async ({ db }: Context, documents: PgTable, branch_id: number, series?: string) => {
  const { tenant_id, kind, last } = branchNumbers
  const [number] = await db
    .insert(branchNumbers)
    .values({ kind: [getTableName(documents), series].filter(Boolean).join(' '), branch_id, last: 1 })
    .onConflictDoUpdate({ target: [tenant_id, kind, branchNumbers.branch_id], set: { last: sql`${last} + 1` } })
    .returning()
  return number.last
}
