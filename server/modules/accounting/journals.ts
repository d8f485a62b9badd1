/*
 * Lets people write, change and delete journals by hand, and refuses to touch automatic ones,
 * which have a kind. complete adds branch, member and exchange rate to the journal's values; saved
 * then reads the lines, checks them and writes them. Requested and stored lines both pass through
 * readLine, so that the two can be compared.
 */
import { minorUnits } from '@contract/money'
import { isTruthy } from '@contract/values'
import { desc, eq, inArray } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import { workingBranch } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { asId, asList, asNumber, asObject } from '../../core/query'
import type { AnyRow } from '../../core/record'
import { invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { during, matches, resource } from '../../core/resource'
import {
  checkShares,
  checkTreasuryOf,
  holdBooks,
  removeJournals,
  requiredRate,
  texts as booksTexts,
  writeLines,
} from '../books'
import { accounts, journals } from '../books/tables'
import { baseCurrency } from '../common/exchange-rates'
import { journalRecord } from './journal-record'
import { texts } from './texts'

type JournalRow = typeof journals.$inferSelect

const mostLines = 1000
const largestAmount = 1e12

/** A single center gets the whole line. For several centers only the percentages count. */
const sharesOf = (line: AnyRow) => {
  // A share comes either plain or with its figures under pivot, as journalRecord answers it.
  const given = asList(line.cost_centers).map(share => asObject(asObject(share).pivot ?? share))
  if (isTruthy(line.multi_centers))
    return given.map(share => ({
      center_id: asId(share.center_id) ?? NaN,
      percentage: asNumber(share.percentage) ?? 0,
    }))
  const center = line.cost_center_id ?? given[0]?.center_id
  return center ? [{ center_id: asId(center) ?? NaN, percentage: 100 }] : []
}

/**
 * Bad input becomes a value that checkLines refuses: a missing account becomes 0, an unreadable
 * amount NaN. An absent amount counts as 0, and blank notes become null.
 */
const readLine = (line: AnyRow) => ({
  account: asId(line.account_id) ?? 0,
  debit: asNumber(line.debit ?? 0) ?? NaN,
  credit: asNumber(line.credit ?? 0) ?? NaN,
  notes: typeof line.notes === 'string' ? line.notes.trim() || null : null,
  multi_centers: isTruthy(line.multi_centers),
  centers: sharesOf(line),
})

type ManualLine = ReturnType<typeof readLine>

const checkLines = async (context: Context, lines: ManualLine[], former: ManualLine[], currency: string) => {
  if (!lines.length || lines.length > mostLines) throw invalid({ items: lines.length ? 'wrong' : 'required' })
  const ids = lines.map(line => line.account)
  const named = await context.db.select().from(accounts).where(inArray(accounts.id, ids))
  const errors: FieldErrors = {}
  for (const [index, line] of lines.entries()) {
    const at = `items.${index}`
    const account = named.find(({ id }) => id === line.account)
    if (!account) errors[`${at}.account_id`] = line.account ? 'missing_record' : 'required'
    else if (!account.is_branch) errors[`${at}.account_id`] = booksTexts.main_account
    // Negated so that NaN fails too, since both comparisons are false for it. Zero passes, 1e12
    // does not.
    for (const side of ['debit', 'credit'] as const)
      if (!(line[side] >= 0 && line[side] < largestAmount)) errors[`${at}.${side}`] = 'wrong'
    if (line.debit > 0 && line.credit > 0) errors[`${at}.credit`] = texts.one_side
    if ((line.notes?.length ?? 0) > 1000) errors[`${at}.notes`] = 'wrong'
    await checkShares(context, line.centers, `${at}.cost_centers`)
  }
  // The errors of all lines are reported together. The treasury check and the balance below only
  // see lines that have passed.
  if (Object.keys(errors).length) throw invalid(errors)
  const takesFrom = (given: ManualLine[], id: number) => given.some(line => line.account === id && line.credit > 0)
  // named holds an account once, even if several lines use it. An account that the former lines
  // already credited is not checked again when the journal is edited.
  for (const account of named)
    if (takesFrom(lines, account.id) && !takesFrom(former, account.id)) await checkTreasuryOf(context, account)
  // For automatic journals the books allow a cent of rounding. What somebody has typed must be exact.
  const rest = lines.reduce(
    (sum, line) => sum + minorUnits(line.debit, currency) - minorUnits(line.credit, currency),
    0,
  )
  // Minor units keep the sum exact: a debit of 0.30 against credits of 0.10 and 0.20 leaves 30 -
  // 10 - 20 = 0, where subtracting the fractions would leave a tiny rest.
  if (rest) throw invalid({ items: booksTexts.unbalanced }, booksTexts.unbalanced)
}

const refuseAutomatic = (journal?: Partial<JournalRow>) => {
  if (journal?.kind) throw new Refusal(409, texts.automatic_journal)
}

export default resource('modules/ga/journals', journalRecord, {
  fields: ['code', 'date', 'currency', 'notes'],
  where: {
    code: code => matches([journals.code], code),
    date_range: (range, context) => during(journals.date, range, context),
  },
  order: [desc(journals.date), desc(journals.id)],
  complete: async (context, values, before) => {
    refuseAutomatic(before)
    await holdBooks(context)
    // An update may send only some fields, so the others come from the stored journal.
    const { currency, date } = { ...before, ...values } as JournalRow
    if (!before) Object.assign(values, { branch_id: await workingBranch(context), member_id: context.member?.id })
    // A foreign rate is looked up again only if currency or date changes; editing just the notes
    // keeps the old one. On creation before is undefined, so a given currency already differs and
    // before.date is not reached.
    if (currency === (await baseCurrency(context))) values.currency_rate = 1
    else if (currency !== before?.currency || date.getTime() !== before.date.getTime())
      values.currency_rate = await requiredRate(context, currency, date)
  },
  saved: async (context, journal, body, before) => {
    // Has to be read before writeLines stores the new lines. A new journal has no former ones.
    const former = before ? (await journalRecord.find(context, before.id))!.items.map(readLine) : []
    // Each line stores the journal's date and rate, so the lines are written even if only these have changed.
    const lines = body.items === undefined ? former : asList(body.items).map(asObject).map(readLine)
    await checkLines(context, lines, former, journal.currency)
    await writeLines(context, journal as JournalRow, lines)
    if (!isDeepStrictEqual(former, lines)) return { items: [former, lines] }
  },
  remove: async (context, journal) => {
    refuseAutomatic(journal)
    await removeJournals(context, eq(journals.id, journal.id!))
  },
})
