import { splitMoney } from '@contract/money'
import { isDeepStrictEqual } from 'node:util'
import { and, eq, inArray, not, sql, type SQL } from 'drizzle-orm'
import { workingBranch } from '../../core/branch-numbers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { idsOf } from '../../core/record'
import { invalid, Refusal } from '../../core/refusal'
import { insertAll } from '../../core/rows'
import { baseCurrency } from '../common/exchange-rates'
import { findAccounts, holdBooks, isWallet, meetAccounts, resultAccounts, type Reference } from './accounts'
import { requiredRate } from './currency'
import { followExchange } from './exchange'
import { exchangeKind, isDifference } from './exchange-journals'
import { balanced, fromMinor, type Line } from './lines'
import { newJournals, type NewJournal } from './new-journals'
import { costCenters, costShares, journalLines, journals } from './tables'
import { texts } from './texts'
import type { JournalKind } from './titles'

// Writes the journals of the books. Every document that moves money is posted here, and taken out again.

type Journal = typeof journals.$inferSelect

export interface Posting {
  date: Date
  /** The default is the branch in which the caller works. */
  branch_id?: number | null
  /**
   * The default is the company's currency, and the rate of the date. A journal that is posted again with the same date
   * keeps its rate.
   */
  currency?: string
  rate?: number
  /** For the title: the source's name, and the number by which people know it if that is not its id. */
  number?: number | string
  name?: string
  lines: Line[]
}

/** Refuses unknown cost centers, and shares that add up to more than the whole. */
export const checkShares = async ({ db }: Context, shares: NonNullable<Line['centers']>, field = 'cost_centers') => {
  if (!shares.length) return
  const ids = [...new Set(shares.map(share => share.center_id))]
  if (shares.some(({ center_id, percentage }) => !Number.isInteger(center_id) || !(percentage >= 0)))
    throw invalid({ [field]: 'wrong' })
  if ((await db.$count(costCenters, inArray(costCenters.id, ids))) < ids.length)
    throw invalid({ [field]: 'missing_record' })
  if (shares.reduce((sum, share) => sum + share.percentage, 0) > 100.000001)
    throw invalid({ [field]: texts.shares_exceed }, texts.shares_exceed)
}

const sides = (units: number, currency: string) =>
  [fromMinor(Math.max(units, 0), currency), fromMinor(Math.max(-units, 0), currency)] as const

const valuedLines = async (context: Context, lines: Line[], journal: Pick<Journal, 'currency' | 'currency_rate'>) => {
  if (!lines.length) return []
  const base = await baseCurrency(context)
  const named = await findAccounts(
    context,
    lines.map(line => line.account),
  )
  if (named.some(account => !account.is_branch)) throw invalid({ account_id: texts.main_account }, texts.main_account)
  const results = await resultAccounts(
    context,
    named.map(({ id }) => id),
  )
  const valued = balanced(
    lines.map((line, index) => ({ ...line, on: named[index], isResult: results.includes(named[index].id) })),
    { currency: journal.currency, rate: journal.currency_rate },
    base,
  )
  if (!valued) throw invalid({ items: texts.unbalanced }, texts.unbalanced)
  for (const { on, currency, rate, centers = [] } of valued) {
    if (!(rate > 0)) throw invalid({ currency_rate: 'wrong' })
    if (isWallet(on) && on.currency !== base && on.currency !== currency)
      throw invalid({ currency: texts.wallet_currency }, texts.wallet_currency)
    await checkShares(context, centers)
  }
  return valued.map(line => ({ ...line, baseCurrency: base }))
}

const linesOfJournals = ({ db }: Context, all: Journal[]) =>
  db
    .select()
    .from(journalLines)
    .where(among(journalLines.journal_id, idsOf(all)))
    .orderBy(journalLines.journal_id, journalLines.order)

interface Written {
  journal: Journal
  lines: Awaited<ReturnType<typeof valuedLines>>
}

const rowsOf = ({ journal, lines }: Written) =>
  lines.map((line, order) => {
    const [debit, credit] = sides(line.amount, line.currency)
    const [currency_debit, currency_credit] = sides(line.worth, line.baseCurrency)
    const percentages = line.centers?.map(share => share.percentage) ?? []
    const amounts = splitMoney(debit + credit, percentages, line.currency)
    const worths = splitMoney(currency_debit + currency_credit, percentages, line.baseCurrency)
    return {
      line: {
        journal_id: journal.id,
        order,
        date: journal.date,
        branch_id: journal.branch_id,
        account_id: line.on.id,
        notes: line.notes ?? null,
        debit,
        credit,
        currency_debit,
        currency_credit,
        currency_code: line.currency,
        currency_rate: line.rate,
        on_account: line.on_account ?? false,
        multi_centers: line.multi_centers ?? percentages.some(percentage => percentage < 100),
      },
      shares: (line.centers ?? []).map(({ center_id, percentage }, index) => ({
        center_id,
        percentage: Math.min(percentage, 100),
        amount: amounts[index],
        base_amount: worths[index],
      })),
    }
  })

/** Divides the lines of journals into parts for one statement each. The database refuses a journal that is written in two. */
const wholeJournals = <Row>(all: Row[][]) => {
  const parts: Row[][] = []
  for (const rows of all.filter(({ length }) => length)) {
    const last = parts.at(-1)
    if (last && last.length + rows.length <= 1000) last.push(...rows)
    else parts.push([...rows])
  }
  return parts
}

/** Writes the lines of journals, in place of those that are `stored`. */
const storeLines = async (context: Context, all: Written[], stored: (typeof journalLines.$inferSelect)[] = []) => {
  const { db } = context
  const former = new Map(all.map(({ journal }) => [journal.id, [] as typeof stored]))
  for (const line of stored) former.get(line.journal_id)!.push(line)
  const written = all.map(entry => ({ ...entry, rows: rowsOf(entry), before: former.get(entry.journal.id)! }))
  const moved = written.filter(({ journal }) => journal.kind !== exchangeKind)
  followExchange(
    context,
    moved.flatMap(({ rows, before }) => [...before, ...rows.map(({ line }) => line)]),
  )

  // Lines keep their ids if nothing in their journal has changed.
  const isSame = ({ rows, before }: (typeof written)[number]) =>
    before.length === rows.length &&
    rows.every(({ line }, index) =>
      Object.entries(line).every(([name, value]) => value?.valueOf() === before[index][name as 'id']?.valueOf()),
    )
  const [same, others] = [written.filter(isSame), written.filter(entry => !isSame(entry))]
  const kept = same.flatMap(({ before }) => before)
  if (kept.length) await db.delete(costShares).where(among(costShares.line_id, idsOf(kept)))
  const gone = others.flatMap(({ before }) => before)
  if (gone.length) await db.delete(journalLines).where(among(journalLines.id, idsOf(gone)))
  const made: typeof stored = []
  for (const part of wholeJournals(others.map(({ rows }) => rows.map(({ line }) => line))))
    made.push(...(await db.insert(journalLines).values(part).returning()))

  const placeOf = (line: { journal_id: number; order: number }) => `${line.journal_id} ${line.order}`
  const ids = new Map([...kept, ...made].map(line => [placeOf(line), line.id]))
  const shares = written.flatMap(({ rows }) =>
    rows.flatMap(({ line, shares }) => shares.map(share => ({ ...share, line_id: ids.get(placeOf(line))! }))),
  )
  await insertAll(context, costShares, shares)
}

/** Replaces the lines of a manual journal. */
export const writeLines = async (context: Context, journal: Journal, lines: Line[]) => {
  await holdBooks(context)
  const written = { journal, lines: await valuedLines(context, lines, journal) }
  await storeLines(context, [written], await linesOfJournals(context, [journal]))
}

const ofSource = ({ type, id }: Reference, kind?: JournalKind) =>
  and(eq(journals.source_type, type), eq(journals.source_id, id), kind && eq(journals.kind, kind))

/** The dates of the journals that sources of one class have, by their ids. */
export const datesOfJournals = async ({ db }: Context, type: string, kind: JournalKind, ids: number[]) => {
  const { source_id, source_type, date } = journals
  const found = await db
    .select({ id: source_id, date })
    .from(journals)
    .where(and(eq(source_type, type), eq(journals.kind, kind), among(source_id, ids)))
  return new Map(found.map(journal => [journal.id!, journal.date]))
}

/** Deletes journals, and what their foreign money has changed on its accounts. */
export const removeJournals = async (context: Context, which?: SQL) => {
  await holdBooks(context)
  const { db } = context
  const { account_id, date, currency_code, journal_id } = journalLines
  const removed = db
    .select({ id: journals.id })
    .from(journals)
    .where(and(which, not(isDifference)))
  const lines = await db
    .select({ account_id, currency_code, date: sql`min(${date})`.mapWith(date) })
    .from(journalLines)
    .where(inArray(journal_id, removed))
    .groupBy(account_id, currency_code)
  followExchange(context, lines)
  await db.delete(journals).where(which)
}

/** Deletes a source's journal of one kind, or all its journals. */
export const unpostJournal = async (context: Context, source: Reference, kind?: JournalKind) =>
  removeJournals(context, ofSource(source, kind))

/** Changes the date of all journals of one kind, for all sources of a class. They keep their exchange rates. */
export const changeJournalDates = async (context: Context, type: string, kind: JournalKind, date: Date) => {
  await holdBooks(context)
  const { db } = context
  const moved = and(eq(journals.source_type, type), eq(journals.kind, kind))
  const { account_id, date: before, currency_code, journal_id } = journalLines
  const lines = await db
    .select({ account_id, date: before, currency_code })
    .from(journalLines)
    .where(inArray(journal_id, db.select({ id: journals.id }).from(journals).where(moved)))
  followExchange(context, [...lines, ...lines.map(line => ({ ...line, date }))])
  await db.update(journals).set({ date }).where(moved)
  await db
    .update(journalLines)
    .set({ date })
    .where(inArray(journalLines.journal_id, db.select({ id: journals.id }).from(journals).where(moved)))
}

const withHead = async ({ db }: Context, journal: Journal, head: Partial<Journal>) => {
  const told = (values: Partial<Journal>) => [
    values.date?.getTime(),
    values.currency,
    values.currency_rate,
    values.title,
  ]
  const isSame = isDeepStrictEqual(told(journal), JSON.parse(JSON.stringify(told(head))))
  if (isSame && (head.branch_id ?? journal.branch_id) === journal.branch_id) return journal
  return (await db.update(journals).set(head).where(eq(journals.id, journal.id)).returning())[0]
}

/** The posting of a source, named by its id. */
type PostingOf = Posting & { id: number }

/**
 * Like `postJournal`, for many sources of one class. `refused` gets what is wrong with one of them: then nothing may be
 * kept.
 */
export const postJournals = async (
  context: Context,
  type: string,
  kind: JournalKind,
  postings: PostingOf[],
  refused: (index: number, refusal: Refusal) => void = (_, refusal) => {
    throw refusal
  },
) => {
  await holdBooks(context)
  const { db } = context
  const ofSources = (ids: number[]) =>
    and(eq(journals.source_type, type), among(journals.source_id, ids), eq(journals.kind, kind))
  const found = await db
    .select()
    .from(journals)
    .where(ofSources(idsOf(postings) as number[]))
  const posted = new Map(found.map(journal => [journal.source_id, journal]))
  const base = await baseCurrency(context)
  const given = postings.map(({ lines }) => lines.filter(line => line.debit || line.credit || line.base || line.rest))
  if (postings.length > 1) {
    const named = given.flat().map(({ account }) => account)
    await meetAccounts(context, named)
    await resultAccounts(context, idsOf(await findAccounts(context, named)) as number[])
  }

  let usualBranch: number | undefined
  const gone: number[] = []
  const kept: Written[] = []
  const made: { head: NewJournal; lines: Written['lines'] }[] = []
  for (const [index, { id, date, number = id, name, branch_id, ...posting }] of postings.entries())
    try {
      const before = posted.get(id)
      const currency = posting.currency ?? base
      const stands = before?.currency === currency && before.date.getTime() === date.getTime()
      const usual = async () => (stands ? before.currency_rate : requiredRate(context, currency, date))
      const isEmpty = given[index].every(line => line.rest)
      const currency_rate = isEmpty || currency === base ? 1 : (posting.rate ?? (await usual()))
      const valued = isEmpty ? [] : await valuedLines(context, given[index], { currency, currency_rate })
      const lines = valued.filter(line => line.amount || line.worth)
      const head = { date, currency, currency_rate, title: { id: number, name }, branch_id: branch_id ?? undefined }
      if (!lines.length) {
        if (before) gone.push(id)
      } else if (before) {
        kept.push({ journal: await withHead(context, before, head), lines })
      } else {
        const source = { kind, source_type: type, source_id: id, member_id: context.member?.id }
        const branch = head.branch_id ?? (usualBranch ??= await workingBranch(context))
        made.push({ head: { ...head, ...source, branch_id: branch }, lines })
      }
    } catch (refusal) {
      if (!(refusal instanceof Refusal)) throw refusal
      refused(index, refusal)
    }
  if (gone.length) await removeJournals(context, ofSources(gone))
  const linesOfSource = new Map(made.map(({ head, lines }) => [head.source_id, lines]))
  const added = await newJournals(
    context,
    made.map(({ head }) => head),
  )
  const all = [...kept, ...added.map(journal => ({ journal, lines: linesOfSource.get(journal.source_id!)! }))]
  const rewritten = kept.map(({ journal }) => journal)
  if (all.length) await storeLines(context, all, rewritten.length ? await linesOfJournals(context, rewritten) : [])
}

/**
 * Writes the journal of one kind for a source, or replaces it. Lines with an amount of zero are left out. If no line
 * remains, the journal is deleted.
 */
export const postJournal = (context: Context, source: Reference, kind: JournalKind, posting: Posting) =>
  postJournals(context, source.type, kind, [{ ...posting, id: source.id }])

/**
 * Changes the amounts of many journals at once, by the ids of their sources. The journals must have two lines in the
 * company's currency. Returns the ids that it has changed. For the others, call `postJournal`: they have no such journal yet,
 * or their amount is now zero.
 */
export const resize = async (context: Context, type: string, amounts: { id: number; amount: number }[]) => {
  const wanted = amounts.filter(({ amount }) => amount > 0)
  if (!wanted.length) return new Set<number>()
  await holdBooks(context)
  const [debit, credit] = [sql`sign(debit) * given.amount`, sql`sign(credit) * given.amount`]
  const changed = await context.db
    .update(journalLines)
    .set({ debit, credit, currency_debit: debit, currency_credit: credit })
    .from(
      sql`jsonb_to_recordset(${JSON.stringify(wanted)}::text::jsonb) given (id int, amount numeric),
      lateral (select id from ${journals} where source_type = ${type} and source_id = given.id offset 0) journal`,
    )
    .where(sql`journal_id = journal.id`)
    .returning({ id: sql<number>`given.id` })
  return new Set(changed.map(({ id }) => id))
}
