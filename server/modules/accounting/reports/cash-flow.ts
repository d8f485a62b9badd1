import { exactSum } from '@contract/values'
import { inArray, sql } from 'drizzle-orm'
import { today } from '../../../core/dates'
import { figures } from '../../../core/report'
import { withDescendants } from '../../books'
import { accounts, journalLines } from '../../books/tables'
import { bookedLines, forAccountants } from './lines'

type ByMonth<T> = Record<number, T>
type Wallets = { treasury: number; bank: number }

/** What treasuries and banks received and paid in each month of this year, in the company's currency. */
export const cashFlow = figures(
  'modules/ga/reports/cash-flow',
  async scope => {
    const year = Number(today(scope.context).slice(0, 4))
    const [yearOf, monthOf] = [scope.numberOf('year', journalLines.date), scope.numberOf('month', journalLines.date)]
    // Month 0 stands for everything before the year.
    const moved = await scope.rows(sql<{ role: string; month: number; debit: number; credit: number }>`
      select role, case when ${yearOf} < ${year} then 0 else ${monthOf} end as month,
        sum(currency_debit) as debit, sum(currency_credit) as credit
      from ${bookedLines(scope)}
      join ${withDescendants(inArray(accounts.role, ['treasuries', 'banks']))} tree on tree.id = account_id
      join ${accounts} on accounts.id = top_id
      where ${yearOf} <= ${year} group by 1, 2`)

    const monthly = <T>(figure: (month: number) => T): ByMonth<T> =>
      Object.fromEntries(Array.from({ length: 12 }, (_, index) => [index + 1, figure(index + 1)]))
    const ofBoth = (figure: (rows: typeof moved) => number[]): Wallets => ({
      treasury: exactSum(figure(moved.filter(({ role }) => role === 'treasuries'))),
      bank: exactSum(figure(moved.filter(({ role }) => role === 'banks'))),
    })
    const during = (side: 'debit' | 'credit') => (month: number) =>
      ofBoth(rows => rows.filter(row => row.month === month).map(row => row[side]))
    const after = (month: number) =>
      ofBoth(rows => rows.filter(row => row.month <= month).flatMap(({ debit, credit }) => [debit, -credit]))
    return {
      data: {
        treasuryOpeningBalance: monthly(month => after(month - 1).treasury),
        bankOpeningBalance: monthly(month => after(month - 1).bank),
        revenues: monthly(during('debit')),
        expenses: monthly(during('credit')),
        closingBalances: monthly(after),
      },
    }
  },
  forAccountants,
)
