import { numberOrZero, valueCasts } from '@contract/values'
import type { Pagination } from '@/core/crud'

type Amount = number | string | null

export interface AccountTotals {
  total_debit?: Amount
  total_credit?: Amount
  total_amount?: Amount
  is_debtor?: boolean | number
  currency?: string | null
}

/** A journal line of an account. */
export interface GaAccountTransaction {
  id: number
  date?: string | null
  debit?: Amount
  credit?: Amount
  currency_code?: string
  journal?: {
    date?: string
    notes?: string | null
    source_type?: string | null
    source_id?: Amount
    /** The record for which the journal was made. */
    source?: { notes?: string | null } | null
  } | null
}

export interface TransactionPage extends Pagination {
  data: GaAccountTransaction[]
  pagination?: Pagination
  loading?: boolean
}

export interface AccountBalanceStatement {
  balance?: AccountTotals | null
  /** The balance before the first line of the page. */
  startBalance?: Amount
  transactions: TransactionPage
}

type Sides = Pick<GaAccountTransaction, 'debit' | 'credit'>

/** How much a line changes an account. Debits increase a debtor account. */
export const changeBy = ({ debit, credit }: Sides, isDebtor: boolean) =>
  (numberOrZero(debit) - numberOrZero(credit)) * (isDebtor ? 1 : -1)

/** The balance after a line of a page. It follows the order of the lines, whatever their time of day. */
export const runningBalanceAt = <Line extends Sides>(
  lines: Line[],
  line: Line,
  startBalance: Amount = 0,
  isDebtor = false,
) => {
  const upToHere = lines.slice(0, lines.indexOf(line) + 1)
  const balance = upToHere.reduce((sum, one) => sum + changeBy(one, isDebtor), numberOrZero(startBalance))
  return valueCasts.number(balance, 4) || 0
}
