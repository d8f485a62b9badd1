import { groupsOf } from '@contract/groups'
import { exactSum, sumOf } from '@contract/values'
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
  const known = new Set(shown.accounts.map(({ id }) => id))
  return {
    data: {
      accounts: [...shown.accounts, ...next.accounts.filter(({ id }) => !known.has(id))],
      transactions: { ...next.transactions, data: [...shown.transactions.data, ...next.transactions.data] },
    },
  }
}

/** Amounts are in the lines' own currency if the filter names one, otherwise in the company's. */
export const ledgerRows = ({ data: { accounts, transactions } }: Ledger, currency?: string): LedgerRow[] => {
  if (!accounts.length) return []
  const worth = currency ? '' : 'currency_'
  const linesOf = groupsOf(transactions.data, line => line.account_id)
  const sums = (rows: LedgerRow[]) => ({
    transaction_debit: sumOf(rows, 'transaction_debit'),
    transaction_credit: sumOf(rows, 'transaction_credit'),
  })

  const rows = accounts.flatMap(({ id, name, is_debtor, before_balance }): LedgerRow[] => {
    let balance = 0
    const book = (debit: number, credit: number) =>
      (balance = exactSum([balance, ...(is_debtor ? [debit, -credit] : [credit, -debit])]))
    const opening = book(before_balance[`${worth}total_debit`], before_balance[`${worth}total_credit`])
    const lines = (linesOf.get(id) ?? []).map((line, index) => {
      const {
        id: transaction_id,
        journal,
        date,
        notes,
        [`${worth}debit` as const]: debit,
        [`${worth}credit` as const]: credit,
      } = line
      const amounts = { transaction_debit: debit, transaction_credit: credit, final_balance: book(debit, credit) }
      return { number: index + 1, transaction_id, journal, date, notes, ...amounts }
    })
    return [
      { number: name, tone: 'heading', span: Infinity },
      { number: t('ga.balance_before'), tone: 'strong', span: 8, final_balance: opening },
      ...lines,
      { number: t('shared.subtotal'), tone: 'subtotal', span: 6, ...sums(lines), final_balance: balance },
      { tone: 'gap', span: Infinity },
    ]
  })
  const subtotals = rows.filter(({ tone }) => tone === 'subtotal')
  const final_balance = sumOf(subtotals, 'final_balance')
  return [...rows, { number: t('shared.total'), tone: 'total', span: 6, ...sums(subtotals), final_balance }]
}
