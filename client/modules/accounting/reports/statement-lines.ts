/*
 * Builds the lines of the balance sheet and the income statement, which share one line shape, one
 * set of columns and one export. Both put a heading, the accounts and a total for each section,
 * then the results. The export works on the same finished lines, so screen and file show the same
 * amounts; it joins code and name and puts an empty row before each later heading.
 */
import { exactSum, sumOf } from '@contract/values'
import type { balanceSheet, incomeStatement } from '@server/modules/accounting/reports'
import type { Columns, RowLook } from '@/components/list/columns'
import type { AnswerOf } from '@/components/report/use-report'
import { t } from '@/core/i18n'

/** A line in the balance sheet or income statement: an account, a heading or a total. */
interface StatementLine extends RowLook {
  /**
   * Only accounts have a code. The export uses it to decide whether to put one before the name.
   */
  code?: string
  name: string
  /**
   * Missing on headings.
   */
  amount?: number
}

const heading = (key: string): StatementLine => ({ name: t(key), tone: 'heading', span: 2 })
const total = (key: string, amount: number, tone: RowLook['tone'] = 'subtotal'): StatementLine => ({
  name: t(key),
  amount,
  tone,
})

export const balanceSheetLines = ({ data }: AnswerOf<typeof balanceSheet>): StatementLine[] => {
  // Each section becomes its lines and its sum. The sum takes only the accounts at depth 1, since
  // the deeper ones are listed beneath them and would be counted again.
  const [assets, liabilities, capital] = [data.assets, data.opponents, data.cnpr].map(({ descendants }) => ({
    lines: descendants.map(({ code, name, depth, final_balance: amount }): StatementLine => {
      // Depth starts at 1, so top accounts are strong and not indented, and an account at depth 3
      // is indented by 2.
      return { code, name, amount, indent: depth - 1, tone: depth === 1 ? 'strong' : undefined }
    }),
    sum: sumOf(
      descendants.filter(({ depth }) => depth === 1),
      'final_balance',
    ),
  }))
  // Income less expenses: 3280 and 2015 give 1265. It is added to liabilities and capital in the
  // last line, which is the figure to compare with the assets.
  const profit = exactSum([data.income.final_balance, -data.expenses.final_balance])
  return [
    heading('ga.assets'),
    ...assets.lines,
    total('ga.assets_total', assets.sum),
    heading('ga.opponents'),
    ...liabilities.lines,
    total('ga.opponents_total', liabilities.sum),
    heading('ga.capital_n_property_rights'),
    ...capital.lines,
    total('ga.cnpr_total', capital.sum),
    total('ga.rbs_net_income', profit, 'total'),
    total('ga.total_income_statement', exactSum([liabilities.sum, capital.sum, profit]), 'total'),
  ]
}

export const incomeStatementLines = ({ data }: AnswerOf<typeof incomeStatement>): StatementLine[] => {
  // Unlike the balance sheet, this adds up every account in the list, whatever its level. The
  // lines have no indent or tone.
  const [income, expenses] = [data.incomeAccounts, data.expenseAccounts].map(accounts => ({
    lines: accounts.map(({ code, name, final_balance: amount }) => ({ code, name, amount })),
    sum: sumOf(accounts, 'final_balance'),
  }))
  return [
    heading('ga.incomes'),
    ...income.lines,
    total('shared.total_incomes', income.sum),
    heading('ga.expenses'),
    ...expenses.lines,
    total('shared.total_expenses', expenses.sum),
    total('ga.net_income', exactSum([income.sum, -expenses.sum]), 'total'),
  ]
}

export const statementColumns: Columns<StatementLine> = [
  { key: 'name', title: 'shared.account' },
  { key: 'amount', title: 'shared.balance', kind: 'amount' },
]

/** Without headings. An empty row separates the sections. */
export const exportedStatement = (lines: StatementLine[]) => ({
  columns: [],
  rows: lines.flatMap(({ code, name, amount, tone }, index) => [
    ...(index && tone === 'heading' ? [[]] : []),
    [code ? `${code} - ${name}` : name, amount],
  ]),
})
