import { splitMoney } from '@contract/money'
import { and, eq, inArray, not, sql, type SQL } from 'drizzle-orm'
import { nextNumber, workingBranch } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { invalid } from '../../core/refusal'
import { baseCurrency } from '../common/exchange-rates'
import { findAccounts, holdBooks, isWallet, resultAccounts, type Reference } from './accounts'
import { requiredRate } from './currency'
import { followExchange } from './exchange'
import { exchangeKind, isDifference } from './exchange-journals'
import { balanced, fromMinor, type Line } from './lines'
import { costCenters, costShares, journalLines, journals } from './tables'
import { texts } from './texts'
import type { JournalKind } from './titles'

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

const linesOfJournal = ({ db }: Context, { id }: Journal) =>
  db.select().from(journalLines).where(eq(journalLines.journal_id, id)).orderBy(journalLines.order)

const storeLines = async (
  context: Context,
  journal: Journal,
  lines: Awaited<ReturnType<typeof valuedLines>>,
  stored: (typeof journalLines.$inferSelect)[],
) => {
  const { db } = context
  const rows = lines.map((line, order) => {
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
  // Lines keep their ids if nothing in them has changed.
  if (journal.kind !== exchangeKind) followExchange(context, [...stored, ...rows.map(({ line }) => line)])
  const same =
    stored.length === rows.length &&
    rows.every(({ line }, index) =>
      Object.entries(line).every(([name, value]) => value?.valueOf() === stored[index][name as 'id']?.valueOf()),
    )
  let ids = stored.map(({ id }) => id)
  if (same) await db.delete(costShares).where(inArray(costShares.line_id, ids))
  else {
    if (stored.length) await db.delete(journalLines).where(eq(journalLines.journal_id, journal.id))
    const made = rows.length
      ? await db
          .insert(journalLines)
          .values(rows.map(({ line }) => line))
          .returning()
      : []
    ids = made.sort((a, b) => a.order - b.order).map(({ id }) => id)
  }
  const shares = rows.flatMap(({ shares }, index) => shares.map(share => ({ ...share, line_id: ids[index] })))
  if (shares.length) await db.insert(costShares).values(shares)
}

/** Replaces the lines of a manual journal. */
export const writeLines = async (context: Context, journal: Journal, lines: Line[]) => {
  await holdBooks(context)
  await storeLines(context, journal, await valuedLines(context, lines, journal), await linesOfJournal(context, journal))
}

const ofSource = ({ type, id }: Reference, kind?: JournalKind) =>
  and(eq(journals.source_type, type), eq(journals.source_id, id), kind && eq(journals.kind, kind))

/** The date of a source's journal, if it has one. */
export const dateOfJournal = async ({ db }: Context, source: Reference, kind: JournalKind) =>
  (await db.select({ date: journals.date }).from(journals).where(ofSource(source, kind))).at(0)?.date

/** Deletes journals, and what their foreign money has changed on its accounts. */
export const removeJournals = async (context: Context, which?: SQL) => {
  await holdBooks(context)
  const { db } = context
  const { account_id, date, currency_code, journal_id } = journalLines
  const removed = db.select({ id: journals.id }).from(journals).where(and(which, not(isDifference)))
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

const newJournal = async (context: Context, values: Omit<typeof journals.$inferInsert, 'code'>) => {
  // A member may have used the next code for a manual journal at the same time.
  for (;;) {
    const code = `J${values.branch_id}-${await nextNumber(context, journals, values.branch_id)}`
    const [made] = await context.db
      .insert(journals)
      .values({ ...values, code })
      .onConflictDoNothing({ target: [journals.tenant_id, journals.code] })
      .returning()
    if (made) return made
  }
}

/** The rate that a journal has already, or else that of its day. */
const usualRate = async (context: Context, source: Reference, kind: JournalKind, currency: string, date: Date) => {
  const [posted] = await context.db.select().from(journals).where(ofSource(source, kind))
  const stands = posted?.currency === currency && posted.date.getTime() === date.getTime()
  return stands ? posted.currency_rate : requiredRate(context, currency, date)
}

/**
 * Writes the journal of one kind for a source, or replaces it. Lines with an amount of zero are left out. If no line
 * remains, the journal is deleted.
 */
export const postJournal = async (context: Context, source: Reference, kind: JournalKind, posting: Posting) => {
  await holdBooks(context)
  const { db } = context
  const { date, number = source.id, name } = posting
  const given = posting.lines.filter(line => line.debit || line.credit || line.base || line.rest)
  if (given.every(line => line.rest)) return unpostJournal(context, source, kind)

  const base = await baseCurrency(context)
  const currency = posting.currency ?? base
  const currency_rate =
    currency === base ? 1 : (posting.rate ?? (await usualRate(context, source, kind, currency, date)))
  const lines = (await valuedLines(context, given, { currency, currency_rate })).filter(
    line => line.amount || line.worth,
  )
  if (!lines.length) return unpostJournal(context, source, kind)

  const head = { date, currency, currency_rate, title: { id: number, name }, branch_id: posting.branch_id ?? undefined }
  const [existing] = await db.update(journals).set(head).where(ofSource(source, kind)).returning()
  const journal =
    existing ??
    (await newJournal(context, {
      ...head,
      kind,
      source_type: source.type,
      source_id: source.id,
      member_id: context.member?.id,
      branch_id: head.branch_id ?? (await workingBranch(context)),
    }))
  await storeLines(context, journal, lines, existing ? await linesOfJournal(context, journal) : [])
}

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
