import { numberOrZero, valueCasts } from '@contract/values'
import dayjs from 'dayjs'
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

type Dated = Pick<GaAccountTransaction, 'date' | 'debit' | 'credit'>

/** How much a line changes an account. Debits increase a debtor account. */
export const changeBy = ({ debit, credit }: Dated, isDebtor: boolean) =>
  (numberOrZero(debit) - numberOrZero(credit)) * (isDebtor ? 1 : -1)

/** The balance after all lines up to a moment, or up to and including a line. */
export const runningBalanceAt = (lines: Dated[], point: string | Dated, startBalance: Amount = 0, isDebtor = false) => {
  const cutOff = typeof point === 'string' ? point : point.date
  const counted = cutOff ? lines.filter(({ date }) => date && !dayjs(date).isAfter(cutOff)) : []
  const balance = counted.reduce((sum, line) => sum + changeBy(line, isDebtor), numberOrZero(startBalance))
  return valueCasts.number(balance, 4) || 0
}
