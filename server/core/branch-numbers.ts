import { branchNumber } from '@contract/branch-number'
import { and, desc, eq, getTableName, or, sql, type SQL } from 'drizzle-orm'
import { integer, text, type PgColumn, type PgTable } from 'drizzle-orm/pg-core'
import { done } from './answers'
import { among, flag, kindOf, ref, table } from './columns'
import type { Context } from './context'
import { asList } from './query'
import { defineTexts, filled, say, type ServerText } from './texts'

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

/** Columns for documents that are numbered within their branch. A `resource(...)` fills in both. */
export const ofBranch = () => ({
  branch_id: ref(() => branches).notNull(),
  display_id: integer().notNull(),
})

/** The branch in which the caller works, for documents that name none. */
export const workingBranch = async ({ db, branch, member }: Context) => {
  const known = branch ?? member?.branch_id
  if (known) return known
  const [main] = await db
    .select({ id: branches.id })
    .from(branches)
    .orderBy(desc(branches.is_default), desc(branches.active), branches.id)
    .limit(1)
  return main?.id
}

/**
 * The number of a new document in its branch, or the first of as many numbers as are asked for. Numbers have no gaps:
 * another request that wants the next number waits until this transaction has ended.
 */
export const nextNumber = async (
  { db }: Context,
  documents: PgTable,
  branch_id: number,
  series?: string,
  wanted = 1,
) => {
  const { tenant_id, kind, last } = branchNumbers
  const [number] = await db
    .insert(branchNumbers)
    .values({ kind: [getTableName(documents), series].filter(Boolean).join(' '), branch_id, last: wanted })
    .onConflictDoUpdate({
      target: [tenant_id, kind, branchNumbers.branch_id],
      set: { last: sql`${last} + ${wanted}::int` },
    })
    .returning()
  return number.last - wanted + 1
}

type NumberColumns = Record<'branch_id' | 'display_id', PgColumn>
type NumberedTable = PgTable & NumberColumns & { id: PgColumn }
type Numbered = Record<'branch_id' | 'display_id', number>

const numbered = new Map<string, { documents: NumberedTable; told: (document: Numbered) => string }>()

/** People call these kinds of records by their number in the branch, and all others by their id. */
export const knownByNumber = (kinds: string[], documents: NumberedTable, told = branchNumber) =>
  kinds.forEach(kind => numbered.set(kind, { documents, told }))

/** What people call this document: its number, or its id if it has none. */
export const numberIn = (documents: PgTable, { id, branch_id, display_id }: Partial<Numbered> & { id: number }) =>
  branch_id && display_id
    ? (numbered.get(kindOf(documents))?.told ?? branchNumber)({ branch_id, display_id })
    : String(id)

const texts = defineTexts({ number: ['No. {number}', 'رقم {number}'] })

/** The answer to a change of a document. Its notice shows the document's number, because people ask for it by that. */
export const storedDocument = <Document extends { id: number }>(
  context: Context,
  text: ServerText,
  documents: PgTable,
  document: Document,
) => {
  const number = filled(texts.number, { number: numberIn(documents, document) })
  return { ...done(context, text, document), message: say(context.locale, number) }
}

/** `branchNumber`, written in SQL. */
export const numberOf = ({ branch_id, display_id }: NumberColumns) =>
  sql<string>`(${branch_id} || '/' || ${display_id})`

/** Finds a document by "47", or by "1/47" or "1-47" with its branch, as people type or copy it. */
export const isNumbered = ({ branch_id, display_id }: NumberColumns, numbers: unknown): SQL | undefined => {
  const conditions = asList(numbers).map(number => {
    const [, branch, own] = /^(?:#\s*)?(?:(\d{1,9})\s*[-/]\s*)?(\d{1,9})$/.exec(String(number).trim()) ?? []
    if (!own) return sql`false`
    return and(eq(display_id, Number(own)), branch ? eq(branch_id, Number(branch)) : undefined)
  })
  return or(...conditions)
}

interface Named {
  type: string | null
  id: number | null
}

/** The number or id by which people know each of these documents. */
export const numbersOf = async ({ db }: Context, named: Named[]) => {
  const numbers = new Map<string, string>()
  for (const [type, { documents, told }] of numbered) {
    const ids = named.flatMap(document => (document.type === type && document.id ? document.id : []))
    if (!ids.length) continue
    const { id, branch_id, display_id } = documents
    const rows = await db.select({ id, branch_id, display_id }).from(documents).where(among(id, ids))
    for (const row of rows) numbers.set(`${type} ${row.id}`, told(row as Numbered))
  }
  return named.map(({ type, id }) => numbers.get(`${type} ${id}`) ?? (id ? String(id) : null))
}
