import { exactSum } from '@contract/values'
import { inArray, sql, type SQL } from 'drizzle-orm'
import { today } from '../../../core/dates'
import { figures } from '../../../core/report'
import { withDescendants } from '../../books'
import { accounts, journalLines, journals } from '../../books/tables'
import { bookedLines, forAccountants } from './lines'

type ByMonth<T> = Record<number, T>
type Wallets = { treasury: number; bank: number }

/** What treasuries and banks received and paid in each month of this year, in the company's currency. */
export const cashFlow = figures(
  'modules/ga/reports/cash-flow',
  async scope => {
    const year = Number(today(scope.context).slice(0, 4))
    const [yearOf, monthOf] = [scope.numberOf('year', journalLines.date), scope.numberOf('month', journalLines.date)]
    // Month 0 stands for everything before the year. What moves between own wallets is neither received nor spent.
    const [received, spent] = ['debit', 'credit'].map(side => sql`sum(${sql.raw(side)}) over (partition by journal_id)`)
    const kept = (side: SQL) =>
      sql`case when ${received} * ${spent} = 0 then 1 else 1 - least(${received}, ${spent}) / ${side} end`
    const moved = await scope.rows(sql<{
      role: string
      month: number
      opened: number
      debit: number
      credit: number
      change: number
    }>`
      select role, month, sum(debit - credit) as change, sum(case when is_opening then debit - credit else 0 end) as opened,
        sum(case when is_opening then 0 else debit * debit_kept end) as debit,
        sum(case when is_opening then 0 else credit * credit_kept end) as credit
      from (
        select *, ${kept(received)} as debit_kept, ${kept(spent)} as credit_kept from (
          select journal_id, role, case when ${yearOf} < ${year} then 0 else ${monthOf} end as month,
            exists (select from ${journals} where id = journal_id and kind in ('treasury_opening_balance', 'bank_opening_balance')) as is_opening,
            sum(currency_debit) as debit, sum(currency_credit) as credit
          from ${bookedLines(scope)}
          join ${withDescendants(inArray(accounts.role, ['treasuries', 'banks']))} tree on tree.id = account_id
          join ${accounts} on accounts.id = top_id
          where ${yearOf} <= ${year} group by 1, 2, 3
        ) moved
      ) moved group by 1, 2`)

    const monthly = <T>(figure: (month: number) => T): ByMonth<T> =>
      Object.fromEntries(Array.from({ length: 12 }, (_, index) => [index + 1, figure(index + 1)]))
    const ofBoth = (figure: (rows: typeof moved) => number[]): Wallets => ({
      treasury: exactSum(figure(moved.filter(({ role }) => role === 'treasuries'))),
      bank: exactSum(figure(moved.filter(({ role }) => role === 'banks'))),
    })
    const during = (side: 'debit' | 'credit') => (month: number) =>
      ofBoth(rows => rows.filter(row => row.month === month).map(row => row[side]))
    const after = (month: number) => ofBoth(rows => rows.filter(row => row.month <= month).map(({ change }) => change))
    /** An opening balance that is entered during the year stands at the beginning of its month. */
    const before = (month: number) => {
      const [earlier, opened] = [
        after(month - 1),
        ofBoth(rows => rows.filter(row => row.month === month).map(row => row.opened)),
      ]
      return { treasury: exactSum([earlier.treasury, opened.treasury]), bank: exactSum([earlier.bank, opened.bank]) }
    }
    return {
      data: {
        treasuryOpeningBalance: monthly(month => before(month).treasury),
        bankOpeningBalance: monthly(month => before(month).bank),
        revenues: monthly(during('debit')),
        expenses: monthly(during('credit')),
        closingBalances: monthly(after),
      },
    }
  },
  forAccountants,
)
