/*
 * Writes the journals that hold exchange differences, one beside each journal that causes some.
 * Such a journal points to its cause through its source, which is how it is found again when the
 * differences change. The work goes in batches: new differences are merged with the old lines that
 * still hold, journals left without lines are deleted, lacking ones are opened, and the lines are
 * then written anew with a balancing entry on the exchange account.
 */
import { roundMoney, sumMoney } from '@contract/money'
import { and, eq, ne, sql } from 'drizzle-orm'
import { among, kindOf } from '../../core/columns'
import type { Context } from '../../core/context'
import { idsOf } from '../../core/record'
import { baseCurrency } from '../common/exchange-rates'
import { findAccount } from './accounts'
import { newJournals } from './new-journals'
import { journalLines, journals } from './tables'

/** These journals follow from all others, so nothing follows from them. */
export const exchangeKind = 'exchange_difference'
/**
 * The kind may be null. A plain equals sign would then yield null, and a query that asks for "not"
 * this condition would lose those journals.
 */
export const isDifference = sql`(${journals.kind} is not distinct from ${exchangeKind})`

/** What is missing on an account beside a journal, in the company's currency, with debit above zero. */
export interface Difference {
  /**
   * The id of the causing journal, not of the one that holds the difference.
   */
  journal: number
  account_id: number
  currency: string
  worth: number
}

type Journal = typeof journals.$inferSelect
/**
 * True for an old line that the caller has worked out anew, so it is dropped; other lines are
 * carried over.
 */
type IsReplaced = (line: Pick<typeof journalLines.$inferSelect, 'account_id' | 'currency_code'>) => boolean

const type = kindOf(journals)
const ofCauses = (ids: number[]) =>
  and(eq(journals.source_type, type), eq(journals.kind, exchangeKind), among(journals.source_id, ids))

/** Opens a journal beside each of these. */
const openBeside = (context: Context, causes: Journal[], currency: string) =>
  newJournals(
    context,
    causes.map(({ id, date, branch_id }) => ({
      date,
      branch_id,
      member_id: context.member?.id,
      currency,
      source_type: type,
      source_id: id,
      kind: exchangeKind,
    })),
  )

const bookSome = async (context: Context, ids: number[], differences: Difference[], isReplaced: IsReplaced) => {
  const { db } = context
  const base = await baseCurrency(context)
  const exchange = (await findAccount(context, 'exchange')).id
  // A cause that no longer exists is absent here. Its differences are then ignored, and its stored
  // journal ends up among the idle ones.
  const causes = new Map((await db.select().from(journals).where(among(journals.id, ids))).map(row => [row.id, row]))
  const stored = new Map((await db.select().from(journals).where(ofCauses(ids))).map(row => [row.source_id!, row]))

  const wanted = new Map<number, Omit<Difference, 'journal'>[]>()
  const want = ({ journal, ...difference }: Difference) =>
    difference.worth && causes.has(journal) && wanted.set(journal, [...(wanted.get(journal) ?? []), difference])
  differences.forEach(want)
  // Lines on the exchange account are left out because that side is computed again from the rest.
  // This has to be read before the old lines are deleted below.
  const others = await db
    .select({ line: journalLines, journal: journals.source_id })
    .from(journalLines)
    .innerJoin(journals, eq(journals.id, journalLines.journal_id))
    .where(and(ofCauses(ids), ne(journalLines.account_id, exchange)))
  for (const { line, journal } of others)
    if (!isReplaced(line)) {
      const worth = roundMoney(line.currency_debit - line.currency_credit, base)
      want({ journal: journal!, account_id: line.account_id, currency: line.currency_code, worth })
    }

  const idle = [...stored.values()].filter(({ source_id }) => !wanted.has(source_id!))
  if (idle.length) await db.delete(journals).where(among(journals.id, idsOf(idle)))
  // Stop here, since an insert without rows would throw.
  if (!wanted.size) return

  const lacking = [...wanted.keys()].filter(id => !stored.has(id)).map(id => causes.get(id)!)
  for (const made of await openBeside(context, lacking, base)) stored.set(made.source_id!, made)
  // Stored journals get date, branch and title again too, because the cause may have been moved
  // since they were opened.
  const heads = [...wanted.keys()].map(id => {
    const { date, branch_id, code } = causes.get(id)!
    return { id: stored.get(id)!.id, date, branch_id, title: { id: code } }
  })
  await db
    .update(journals)
    .set({ date: sql`given.date`, branch_id: sql`given.branch_id`, title: sql`given.title` })
    .from(
      sql`jsonb_to_recordset(${JSON.stringify(heads)}::text::jsonb)
        given (id int, date timestamptz, branch_id int, title jsonb)`,
    )
    .where(sql`${journals.id} = given.id`)

  const lines = [...wanted].flatMap(([id, missing]) => {
    const { date, branch_id, currency_rate } = causes.get(id)!
    const head = { journal_id: stored.get(id)!.id, date, branch_id }
    // What the exchange account must take to balance the journal. Differences of 12 and -5 give
    // -7, which becomes a credit of 7.
    const rest = -sumMoney(
      missing.map(({ worth }) => worth),
      base,
    )
    const sides = (worth: number) => [Math.max(worth, 0), Math.max(-worth, 0)] as const
    const rows = missing.map(({ account_id, currency, worth }) => {
      const [currency_debit, currency_credit] = sides(worth)
      // The amount in the foreign currency stays as it is, so debit and credit are zero; just the
      // worth in the company's currency moves.
      const amounts = { debit: 0, credit: 0, currency_debit, currency_credit }
      return { ...head, ...amounts, account_id, currency_code: currency, currency_rate }
    })
    const [debit, credit] = sides(rest)
    const taken = { debit, credit, currency_debit: debit, currency_credit: credit }
    // Differences that cancel out, such as 5 and -5, need no line on the exchange account.
    if (rest) rows.push({ ...head, ...taken, account_id: exchange, currency_code: base, currency_rate: 1 })
    return rows.map((row, order) => ({ ...row, order }))
  })
  // The old lines must go first, or those carried over would count twice.
  await db.delete(journalLines).where(among(journalLines.journal_id, idsOf(heads)))
  await db.insert(journalLines).values(lines)
}

const bookedAtOnce = 1000

/**
 * Books differences beside the journals that cause them, all by few statements: thousands may follow from one entry that
 * is dated back. In the journals that exist already, they take the place of the lines that are `replaced`.
 */
export const bookDifferences = async (
  context: Context,
  causes: number[],
  differences: Difference[],
  isReplaced: IsReplaced,
) => {
  // With 2,500 causes this makes three rounds, starting at 0, 1000 and 2000. A cause without
  // differences still belongs in the list, as that is how its outdated lines are removed. A
  // difference whose journal is not listed is not booked, so callers may pass more differences
  // than causes.
  for (let start = 0; start < causes.length; start += bookedAtOnce) {
    const ids = causes.slice(start, start + bookedAtOnce)
    const some = new Set(ids)
    await bookSome(
      context,
      ids,
      differences.filter(({ journal }) => some.has(journal)),
      isReplaced,
    )
  }
}
