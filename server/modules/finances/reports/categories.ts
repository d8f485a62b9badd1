import { groupsOf } from '@contract/groups'
import { sumOf } from '@contract/values'
import { not, sql, type SQL } from 'drizzle-orm'
import { invalid, Refusal } from '../../../core/refusal'
import { figures } from '../../../core/report'
import { filled, say } from '../../../core/texts'
import { accountName, journalNotes, lineOrder, movesIn, sideIn } from '../../books'
import { accounts, journalLines, journals } from '../../books/tables'
import { baseCurrency } from '../../common/exchange-rates'
import { texts } from './texts'
import { askedAccount, askedKind, forTreasurers, isOpening } from './wallets'

/** The statement has no pages. */
const mostLines = 5000

/** A collected check counts for its original purpose, which is found in the journal of its revenue or expense. */
const tellingJournal = sql`case when journals.kind <> 'check_collection' or journals.kind is null then journals.id else (
  select id from ${journals} given
  where given.source_type = journals.source_type and given.source_id = journals.source_id and given.id <> journals.id
  limit 1) end`

/** The account on the other side of a line. If there are several, the one with the largest amount. */
const counterAccount = sql`(
  select account_id::text from ${journalLines} other where other.journal_id = ${tellingJournal}
  order by sign(journal_lines.currency_debit - journal_lines.currency_credit) * (other.currency_debit - other.currency_credit), other.id
  limit 1)`

/** For each statement, the lines that it shows and the value by which it groups them. */
const statements = new Map<unknown, { shown: SQL; category: SQL }>([
  ['revenue', { shown: sql`debit > 0 and ${not(isOpening)}`, category: counterAccount }],
  ['expense', { shown: sql`credit > 0 and ${not(isOpening)}`, category: counterAccount }],
  ['all', { shown: sql`true`, category: counterAccount }],
  ['types', { shown: sql`true`, category: sql`coalesce(kind, 'manual')` }],
])

interface CategorizedLine {
  id: number
  category: string
  date: string
  debit: number
  credit: number
  journal: Parameters<typeof journalNotes>[1]
}

export const walletCategories = figures(
  'modules/general-finances/reports/wallet-category-statement',
  async scope => {
    const { context } = scope
    const { locale, query } = context
    const statement = statements.get(query.transaction_type)
    if (!statement) throw invalid({ transaction_type: 'wrong' })
    const account = await askedAccount(scope, askedKind(scope).type, 'wallet_id')
    const base = await baseCurrency(context)
    const currency = account.currency ?? base
    const linesWhere = (when: SQL) => sql<CategorizedLine>`
      select journal_lines.id, ${statement.category} as category, journal_lines.date,
        ${sideIn('debit', currency, base)} as debit, ${sideIn('credit', currency, base)} as credit,
        jsonb_build_object('notes', journals.notes, 'kind', kind, 'title', title) as journal
      from ${journalLines} join ${journals} on journals.id = journal_id
      where account_id = ${account.id} and ${statement.shown} and ${movesIn(currency, base) ?? sql`true`} and ${when}`

    const lines = await scope.rows(sql<CategorizedLine>`
      ${linesWhere(scope.during(journalLines.date))} order by ${lineOrder(context)}, journal_lines.id limit ${mostLines + 1}`)
    if (lines.length > mostLines) throw new Refusal(422, filled(texts.too_many_lines, { count: mostLines }))
    const earlier = await scope.map(sql<{ key: string; value: number }>`
      select category as key, sum(debit - credit) as value from (${linesWhere(scope.before(journalLines.date))}) lines group by 1`)

    const groups = groupsOf(lines, line => line.category)
    const names = await scope.map(sql<{ key: number; value: string }>`
      select id as key, ${accountName(context)} as value from ${accounts} where id::text in ${['', ...groups.keys()]}`)
    const kindName = ({ kind }: CategorizedLine['journal']) =>
      kind
        ? journalNotes(locale, { kind, notes: null, title: null })!.replace('#', '').trim()
        : say(locale, texts.manual)
    const is_debtor = query.transaction_type !== 'expense'
    return [...groups].map(([id, own]) => ({
      id,
      name: names[id] ?? kindName(own[0].journal),
      currency,
      is_debtor,
      start_balance: (earlier[id] ?? 0) * (is_debtor ? 1 : -1),
      total_debit: sumOf(own, 'debit'),
      total_credit: sumOf(own, 'credit'),
      transactions: own.map(({ category: _, journal, ...line }) => ({
        ...line,
        currency_code: currency,
        journal: { date: line.date, notes: journalNotes(locale, journal) },
      })),
    }))
  },
  forTreasurers,
)
