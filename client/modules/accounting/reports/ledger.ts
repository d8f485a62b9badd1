/*
 * Builds the rows of the general ledger from a paged answer. withNextPage joins a newly loaded
 * page to those already shown, and ledgerRows then recomputes all rows from the joined answer.
 * Running balances start from each account's earlier balance, so pages must be added in order and
 * each only once.
 */
import { groupsOf } from '@contract/groups'
import { exactSum } from '@contract/values'
import type { ledger } from '@server/modules/accounting/reports'
import type { RowLook } from '@/components/list/columns'
import type { AnswerOf } from '@/components/report/use-report'
import { t } from '@/core/i18n'

type Ledger = AnswerOf<typeof ledger>
export type LedgerJournal = Ledger['data']['transactions']['data'][number]['journal']

export interface LedgerRow extends RowLook {
  number?: string | number
  journal?: LedgerJournal
  transaction_id?: number
  date?: string
  notes?: string | null
  transaction_debit?: number
  transaction_credit?: number
  final_balance?: number
}

/** Adds a page to the visible ones. An account that continues on the new page keeps its place. */
export const withNextPage = ({ data: shown }: Ledger, { data: next }: Ledger): Ledger => {
  // An account whose lines run over two pages is in both answers. Without this set it would get
  // two headings, and its lines would appear under each.
  const known = new Set(shown.accounts.map(({ id }) => id))
  return {
    data: {
      totals: next.totals,
      accounts: [...shown.accounts, ...next.accounts.filter(({ id }) => !known.has(id))],
      transactions: { ...next.transactions, data: [...shown.transactions.data, ...next.transactions.data] },
    },
  }
}

/**
 * Amounts are in the lines' own currency if the filter names one, otherwise in the company's. Subtotals and totals are
 * those of the server: they also count lines that are not loaded yet.
 */
export const ledgerRows = ({ data: { accounts, totals, transactions } }: Ledger, currency?: string): LedgerRow[] => {
  // Without accounts there is not even a total row, so the table counts as empty.
  if (!accounts.length) return []
  // Prefix of the fields to read: with a filter currency it is debit, without one currency_debit.
  // Turnover and totals have no such variants and are read as they are.
  const worth = currency ? '' : 'currency_'
  const linesOf = groupsOf(transactions.data, line => line.account_id)
  const sides = ({ debit, credit }: typeof totals | (typeof accounts)[number]['turnover']) => ({
    transaction_debit: debit,
    transaction_credit: credit,
  })

  const rows = accounts.flatMap(({ id, name, is_debtor, before_balance, turnover }): LedgerRow[] => {
    // Debits raise the balance of a debtor account and credits lower it; for other accounts it is
    // the reverse. From 70, a credit of 20 leads to 50 on a debtor account and to 90 on another.
    const after = (balance: number, debit: number, credit: number) =>
      exactSum([balance, ...(is_debtor ? [debit, -credit] : [credit, -debit])])
    // The same rule from zero: earlier debits of 100 and credits of 30 open a debtor account at
    // 70, any other at -70.
    const opening = after(0, before_balance[`${worth}total_debit`], before_balance[`${worth}total_credit`])
    let balance = opening
    // The map must run in the order of the lines, as each one moves the shared balance on.
    // Numbering starts at 1 for each account. An account without loaded lines still gets its
    // opening and subtotal.
    const lines = (linesOf.get(id) ?? []).map((line, index) => {
      const {
        id: transaction_id,
        journal,
        date,
        notes,
        [`${worth}debit` as const]: debit,
        [`${worth}credit` as const]: credit,
      } = line
      balance = after(balance, debit, credit)
      const amounts = { transaction_debit: debit, transaction_credit: credit, final_balance: balance }
      return { number: index + 1, transaction_id, journal, date, notes, ...amounts }
    })
    // The subtotal is the opening plus the server's turnover, not the last running balance, so the
    // two can differ until all lines are loaded. The opening row spans two columns more than the
    // subtotal because it has no debit or credit.
    return [
      { number: name, tone: 'heading', span: Infinity },
      { number: t('ga.balance_before'), tone: 'strong', span: 8, final_balance: opening },
      ...lines,
      {
        number: t('shared.subtotal'),
        tone: 'subtotal',
        span: 6,
        ...sides(turnover),
        final_balance: after(opening, turnover.debit, turnover.credit),
      },
      { tone: 'gap', span: Infinity },
    ]
  })
  return [
    ...rows,
    { number: t('shared.total'), tone: 'total', span: 6, ...sides(totals), final_balance: totals.balance },
  ]
}
