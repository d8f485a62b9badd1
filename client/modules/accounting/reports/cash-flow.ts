/*
 * Turns the yearly cash flow answer into table rows with one amount per month and, for some, a
 * total. The figures of treasury and bank are first laid out as lists in the order of
 * monthNumbers, then added by position. The reports test picks rows by their index, so the order
 * of the returned rows matters there.
 */
import { exactSum } from '@contract/values'
import type { cashFlow } from '@server/modules/accounting/reports'
import type { RowLook } from '@/components/list/columns'
import type { AnswerOf } from '@/components/report/use-report'
import { monthNumbers } from '@/core/helpers/values'

export interface CashFlowRow extends RowLook {
  /** Message key. */
  label: string
  months: number[]
  /**
   * Missing on the opening rows and the last closing row. The closing rows of treasury and bank
   * show dashes, as balances of different months cannot be added up.
   */
  total?: number | '--'
}

export const cashFlowRows = ({ data }: AnswerOf<typeof cashFlow>): CashFlowRow[] => {
  // Each of the three sources becomes a pair of month lists, treasury first and bank second. The
  // destructuring relies on that order.
  const [[treasuryIn, bankIn], [treasuryOut, bankOut], [treasuryEnd, bankEnd]] = [
    data.revenues,
    data.expenses,
    data.closingBalances,
  ].map(figures => (['treasury', 'bank'] as const).map(kind => monthNumbers.map(month => figures[month][kind])))
  const [treasuryStart, bankStart] = [data.treasuryOpeningBalance, data.bankOpeningBalance].map(figures =>
    monthNumbers.map(month => figures[month]),
  )
  // Adds the rows month by month: [1, 2] and [10, 20] give [11, 22].
  const added = (...rows: number[][]) => monthNumbers.map((_, index) => exactSum(rows.map(row => row[index])))
  const [start, came, left] = [added(treasuryStart, bankStart), added(treasuryIn, bankIn), added(treasuryOut, bankOut)]
  const less = left.map(amount => -amount)
  const summed = (months: number[]) => ({ months, total: exactSum(months) })
  // A month begins with what the months before have left, which counts once, and with the balances of new wallets.
  const end = added(treasuryEnd, bankEnd)
  // The first month counts in full, each later one only by what its opening exceeds the previous
  // closing. If month 1 opens at 150 and closes at 157, and month 2 opens at 207, then 150 + 50 =
  // 200 was brought in.
  const brought = exactSum(start.flatMap((amount, index) => (index ? [amount, -end[index - 1]] : [amount])))
  // Each month starts from its own opening, but the total starts from the amount brought in.
  // Adding up the twelve openings would count the same cash again and again.
  const fromStart = (months: number[]) => ({ months: added(start, months), total: exactSum([brought, ...months]) })
  return [
    { label: 'ga.treasury_opening_balance', months: treasuryStart },
    { label: 'ga.bank_opening_balance', months: bankStart },
    { label: 'ga.treasury_collection', ...summed(treasuryIn) },
    { label: 'ga.bank_collection', ...summed(bankIn) },
    { label: 'ga.cash_revenue_total', ...summed(came), tone: 'subtotal' },
    { label: 'ga.total_avb_cash', ...fromStart(came) },
    { label: 'ga.treasury_expenses', ...summed(treasuryOut) },
    { label: 'ga.bank_expenses', ...summed(bankOut) },
    { label: 'ga.total_expenses', ...summed(left), tone: 'subtotal' },
    { label: 'ga.closing_balance_total', ...fromStart(added(came, less)), tone: 'subtotal' },
    { label: 'ga.treasury_closing_balance', months: treasuryEnd, total: '--' },
    { label: 'ga.bank_closing_balance', months: bankEnd, total: '--' },
    { label: 'ga.closing_balance_total', months: end, tone: 'subtotal' },
  ]
}
