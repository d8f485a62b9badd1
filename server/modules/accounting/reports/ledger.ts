import { exactSum } from '@contract/values'
import { and, eq, sql } from 'drizzle-orm'
import { paged, paging } from '../../../core/answers'
import { asId } from '../../../core/query'
import { figures, type ReportScope } from '../../../core/report'
import type { Part } from '../../../core/report-scope'
import { fieldLabel } from '../../../core/texts'
import { groupsOf } from '@contract/groups'
import { users } from '../../auth/tables'
import { userName } from '../../auth/users'
import { accountName, journalNotes, lineOrder, withDescendants } from '../../books'
import { accounts, journalLines, journals } from '../../books/tables'
import { members } from '../../team/tables'
import { bookedLines, forAccountants } from './lines'

const linesInPage = 100

interface LedgerAccount {
  id: number
  code: string
  name: string
  is_debtor: boolean
  before_balance: Record<`${'' | 'currency_'}total_${'debit' | 'credit'}`, number>
  /** The number of its lines in the period. */
  lines: number
}

type LedgerLine = Record<'id' | 'account_id' | `${'' | 'currency_'}${'debit' | 'credit'}`, number> & {
  date: string
  notes: string | null
  journal: Pick<typeof journals.$inferSelect, 'code' | 'notes' | 'kind' | 'title' | 'source_type' | 'source_id'> & {
    member: { name: string } | null
  }
}

const askedLines = (scope: ReportScope) => {
  const [account, member] = [scope.context.query.account_id, scope.context.query.member_id].map(asId)
  return and(
    scope.chosen(journalLines.currency_code, 'currency'),
    account ? sql`account_id in (select id from ${withDescendants(eq(accounts.id, account))} tree)` : undefined,
    member ? sql`journal_id in (select id from ${journals} where member_id = ${member})` : undefined,
  )
}

/** The accounts with lines up to the end of the period. */
const ledgerAccounts = (scope: ReportScope) => {
  const before = scope.before(journalLines.date)
  const total = (side: string) => sql`coalesce(sum(${sql.identifier(side)}) filter (where ${before}), 0)`
  return scope.rows(sql<LedgerAccount>`
    select id, code, ${accountName(scope.context)} as name, is_debtor, before_balance, lines from (
      select account_id as id, count(*) filter (where not ${before}) as lines, jsonb_build_object(
        'total_debit', ${total('debit')}, 'currency_total_debit', ${total('currency_debit')},
        'total_credit', ${total('credit')}, 'currency_total_credit', ${total('currency_credit')}) as before_balance
      from ${bookedLines(scope)} where ${scope.until(journalLines.date)} and ${askedLines(scope)} group by 1
    ) sums join ${accounts} using (id) order by code`)
}

/**
 * Which accounts are on a page, and which of their lines. An account without lines in the period stands where they
 * would be.
 */
const accountsInPage = (all: LedgerAccount[], total: number, { offset, per_page }: Part) => {
  const end = offset + per_page
  let passed = 0
  return all.flatMap(account => {
    const first = passed
    passed += account.lines
    const skipped = Math.max(offset - first, 0)
    const taken = Math.min(passed, end) - first - skipped
    const place = Math.min(first, Math.max(total - 1, 0))
    return (account.lines ? taken > 0 : place >= offset && place < end) ? [{ account, skipped, taken }] : []
  })
}

/**
 * The lines sorted by account and date. Each account's lines are read separately, so that a page never sorts the whole
 * ledger.
 */
const ledgerPage = async (scope: ReportScope, part: Part) => {
  const all = await ledgerAccounts(scope)
  const total = all.reduce((sum, { lines }) => sum + lines, 0)
  const inPage = accountsInPage(all, total, part)
  const wanted = inPage.map(({ account, skipped, taken }, place) => ({ account: account.id, place, skipped, taken }))
  const lines = await scope.rows(sql<LedgerLine>`
    select line.*, (
      select jsonb_build_object(
        'code', code, 'notes', journals.notes, 'kind', kind, 'title', title, 'source_type', source_type, 'source_id', source_id,
        'member', (
          select jsonb_build_object('name', ${userName})
          from ${members} join ${users} on users.id = user_id where members.id = journals.member_id))
      from ${journals} where id = line.journal_id) as journal
    from jsonb_to_recordset(${JSON.stringify(wanted)}::text::jsonb) wanted (account int, place int, skipped int, taken int),
    lateral (
      select id, journal_id, account_id, date, notes, debit, credit, currency_debit, currency_credit from ${bookedLines(scope)}
      where account_id = wanted.account and ${scope.during(journalLines.date)} and ${askedLines(scope)}
      order by ${lineOrder(scope.context)}, id offset skipped limit taken
    ) line order by place, ${lineOrder(scope.context, sql`line.date`)}, line.id`)
  for (const line of lines) line.notes ||= journalNotes(scope.context.locale, line.journal)
  return { accounts: inPage.map(({ account }) => account), transactions: paged(lines, total, part) }
}

/** The opening balance of each account, then its lines with the balance after each. */
const sheetRows = async (scope: ReportScope, part: Part) => {
  const { accounts: shown, transactions } = await ledgerPage(scope, part)
  const linesOf = groupsOf(transactions.data, line => line.account_id)
  const worth = scope.context.query.currency ? '' : 'currency_'
  return shown.flatMap(({ id, code, name: account, is_debtor, before_balance }) => {
    let balance = 0
    const book = (debit: number, credit: number) =>
      (balance = exactSum([balance, ...(is_debtor ? [debit, -credit] : [credit, -debit])]))
    const opening = book(before_balance[`${worth}total_debit`], before_balance[`${worth}total_credit`])
    return [
      { code, account, notes: fieldLabel(scope.context.locale, 'balance_before'), balance: opening },
      ...(linesOf.get(id) ?? []).map(line => {
        const [debit, credit] = [line[`${worth}debit`], line[`${worth}credit`]]
        const { code: journal_code, member } = line.journal
        return { ...line, code, account, journal_code, member, debit, credit, balance: book(debit, credit) }
      }),
    ]
  })
}

const sheetColumns = [
  ...['code', 'account', 'journal_code', 'date', 'member', 'notes'].map(key => ({ key })),
  ...['debit', 'credit', 'balance'].map(key => ({ key, amount: true })),
]

export const ledger = figures(
  'modules/ga/reports/ledger',
  async scope => ({ data: await ledgerPage(scope, paging(scope.context, linesInPage)) }),
  { ...forAccountants, sheet: async (scope, part) => ({ columns: sheetColumns, rows: await sheetRows(scope, part) }) },
)
