/*
 * Inserts journal heads under codes numbered by branch, and goes round again with new numbers for
 * those whose code was taken. The result can differ in order from the input, so callers match rows
 * by `source_id`.
 */
import { nextNumber } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { insertableParts } from '../../core/rows'
import { journals } from './tables'

export type NewJournal = Omit<typeof journals.$inferInsert, 'code'> & { source_id: number }

/** Stores new journals of one kind, each of another source. */
export const newJournals = async (context: Context, all: NewJournal[]) => {
  const made: (typeof journals.$inferSelect)[] = []
  // A member may have used some of the next codes for manual journals at the same time.
  for (let waiting = all; waiting.length;) {
    const numbers = new Map<number, number>()
    for (const branch_id of new Set(waiting.map(journal => journal.branch_id))) {
      const count = waiting.filter(journal => journal.branch_id === branch_id).length
      // One less than the first number, as the loop below adds one before use: from 7, two
      // journals get 7 and 8.
      numbers.set(branch_id, (await nextNumber(context, journals, branch_id, undefined, count)) - 1)
    }
    const rows = waiting.map(values => {
      const number = numbers.get(values.branch_id)! + 1
      numbers.set(values.branch_id, number)
      return { ...values, code: `J${values.branch_id}-${number}` }
    })
    for (const part of insertableParts(journals, rows))
      made.push(
        ...(await context.db
          .insert(journals)
          .values(part)
          .onConflictDoNothing({ target: [journals.tenant_id, journals.code] })
          .returning()),
      )
    const stored = new Set(made.map(({ source_id }) => source_id))
    // A repeated `source_id` would count as stored once either journal is, so sources must differ.
    waiting = all.filter(({ source_id }) => !stored.has(source_id))
  }
  return made
}
