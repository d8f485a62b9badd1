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
import { accountName, journalNotes, lineOrder, sumsByAccount, withDescendants } from '../../books'
import { accounts, journalLines, journals } from '../../books/tables'
import { members } from '../../team/tables'
import { bookedLines, forAccountants } from './lines'

const linesInPage = 100

interface LedgerAccount {
  id: number
  code: string
  name: string
  is_debtor: boolean
}

type Sums = Record<`${'' | 'currency_'}total_${'debit' | 'credit'}`, number>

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

/** What was booked in the period, in the company's currency or in the one that is asked for. */
interface Turnover {
  debit: number
  credit: number
}

interface Placed extends LedgerAccount, Turnover {
  /** Which of its lines the page holds. */
  skipped: number
  taken: number
}

/**
 * Of the accounts that have lines up to the end of the period, those into which a page reaches. One without lines in the
 * period stands where they would.
 */
const accountsInPage = async (scope: ReportScope, { offset, per_page }: Part) => {
  const [start, end] = [sql`${offset}::int`, sql`${offset + per_page}::int`]
  const earlier = scope.before(journalLines.date)
  const [debit, credit] = ['debit', 'credit'].map(side =>
    sql.raw(scope.context.query.currency ? side : `currency_${side}`),
  )
  const sums = sql`count(*) filter (where not ${earlier}) as lines, coalesce(sum(${debit}) filter (where not ${earlier}), 0) as debit,
    coalesce(sum(${credit}) filter (where not ${earlier}), 0) as credit, coalesce(sum(${debit} - ${credit}) filter (where ${earlier}), 0) as before`
  const until = sql`${scope.until(journalLines.date)} and ${askedLines(scope)}`
  const found = await scope.rows(sql<
    Placed & { in_page: boolean; total: number; totals: Turnover & { balance: number } }
  >`
    with placed as (
      select id, code, ${accountName(scope.context)} as name, is_debtor, lines, debit, credit, row_number() over (order by code) as place,
        sum(lines) over (order by code) - lines as first, sum(lines) over () as total,
        jsonb_build_object('debit', sum(debit) over (), 'credit', sum(credit) over (),
          'balance', sum((before + debit - credit) * case when is_debtor then 1 else -1 end) over ()) as totals
      from ${sumsByAccount(sums, until, bookedLines(scope))} counted join ${accounts} on id = account_id
    ), paged as (
      select *, case when lines > 0 then first < ${end} and first + lines > ${start}
        else greatest(least(first, total - 1), 0) >= ${start} and greatest(least(first, total - 1), 0) < ${end} end as in_page
      from placed
    )
    select id, code, name, is_debtor, debit, credit, in_page, total, totals, greatest(${start} - first, 0) as skipped,
      least(first + lines, ${end}) - greatest(first, ${start}) as taken
    from paged where in_page or place = 1 order by code`)
  // The first one tells the total also to a page beyond the last.
  const [{ total, totals } = { total: 0, totals: { debit: 0, credit: 0, balance: 0 } }] = found
  return { inPage: found.filter(({ in_page }) => in_page), total, totals }
}

/** What stood on some accounts before the period. */
const balancesBefore = (scope: ReportScope, ids: number[]) => {
  const total = (side: string) =>
    sql.raw(`'total_${side}', sum(${side}), 'currency_total_${side}', sum(currency_${side})`)
  return scope.map(sql<{ key: number; value: Sums }>`
    select account_id as key, jsonb_build_object(${total('debit')}, ${total('credit')}) as value from ${bookedLines(scope)}
    where account_id = any(${sql.param(ids)}) and ${scope.before(journalLines.date)} and ${askedLines(scope)} group by 1`)
}
const nothing: Sums = { total_debit: 0, currency_total_debit: 0, total_credit: 0, currency_total_credit: 0 }

/** Lines by account and date. Each account's are read by themselves, so that a page never sorts the whole ledger. */
const ledgerPage = async (scope: ReportScope, part: Part) => {
  const { inPage, total, totals } = await accountsInPage(scope, part)
  const before = await balancesBefore(
    scope,
    inPage.map(({ id }) => id),
  )
  const wanted = inPage.map(({ id, skipped, taken }, place) => ({ account: id, place, skipped, taken }))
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
  const shown = inPage.map(({ id, code, name, is_debtor, debit, credit }) => {
    return { id, code, name, is_debtor, before_balance: before[id] ?? nothing, turnover: { debit, credit } }
  })
  return { accounts: shown, totals, transactions: paged(lines, total, part) }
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
  ...(['code', 'account', 'journal_code', 'date', 'member', 'notes'] as const).map(key => ({ key })),
  ...(['debit', 'credit', 'balance'] as const).map(key => ({ key, amount: true })),
]

export const ledger = figures(
  'modules/ga/reports/ledger',
  async scope => ({ data: await ledgerPage(scope, paging(scope.context, linesInPage)) }),
  { ...forAccountants, sheet: async (scope, part) => ({ columns: sheetColumns, rows: await sheetRows(scope, part) }) },
)
