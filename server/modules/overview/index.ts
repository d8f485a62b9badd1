/*
 * Answers the dashboard with one object put together from several reads of a single report scope.
 * Account sections supply income, both profits and the balances by account code. Trade figures,
 * stock, money held and received checks are read separately and merged in at the end.
 */
import { groupsOf } from '@contract/groups'
import { exactSum, sumOf } from '@contract/values'
import { sql } from 'drizzle-orm'
import { defineApp } from '../../core/app-module'
import { completeRows } from '../../core/record'
import { figures } from '../../core/report'
import { reportScope } from '../../core/report-scope'
import { statedSections, tradeFigures } from '../accounting'
import { walletFields } from '../books'
import { moneyHeld, receivedChecks, type ReceivedCheck } from '../finances'
import { items } from '../items/tables'
import { stockMovements } from '../stock/tables'

const costOfSales = '51'
const shownExpenses = [costOfSales, '52', '53', '54']
const shownLiabilities = ['2111', '22', '2113']

/**
 * The accounting dashboard. It always covers the whole company and all time, because the page has no filters for branch
 * or period.
 */
export const overview = figures(
  'modules/ga/reports/overview',
  async ({ context }) => {
    // This query replaces the one the request carried, so a branch or status sent by the caller
    // changes nothing here.
    const scope = reportScope({ ...context, query: { branch_id: 'all', collect_status: 'uncollected' } }, [])
    const shown = [...shownExpenses, ...shownLiabilities]
    const chart = await statedSections(scope, sql`code = any(${sql.param(shown)})`)
    const named = Object.values(chart).flatMap(({ descendants }) => descendants)
    // A code without an account in the chart gets no key, so readers must expect undefined;
    // `profitTotal` then counts the cost of sales as 0.
    const byCode = (codes: string[]): Record<string, { total_amount: number } | undefined> =>
      Object.fromEntries(
        named
          .filter(({ code }) => codes.includes(code))
          .map(({ code, final_balance }) => [code, { total_amount: final_balance }]),
      )
    const expenseAccounts = byCode(shownExpenses)
    const income = chart.income.final_balance

    // Movements are summed per item first, so the price applies to the quantity held: +10 and -4
    // at a price of 5 give 30. `inventoryAvgCost` is the total value held, not a cost per unit.
    const stock = await scope.row(sql<Record<'inventoryQty' | 'inventoryAvgCost' | 'inventoryPrice', number>>`
      select coalesce(sum(held.quantity), 0) as "inventoryQty", coalesce(sum(held.value), 0) as "inventoryAvgCost",
        coalesce(sum(held.quantity * price), 0) as "inventoryPrice"
      from (select item_id, sum(quantity) as quantity, sum(value) as value from ${stockMovements} group by 1) held
      join ${items} on items.id = item_id`)
    // The id settles the order of checks due on the same day.
    const checks = await scope.page(receivedChecks(scope), { sort: ['due_date', 'id'], ascending: true })
    const held = groupsOf(await moneyHeld(scope), ({ currency }) => currency)
    // With an income of 1000, 600 on account 51 and 750 of expenses in all, `profitTotal` is 400
    // and `profitNetAmount` 250.
    return {
      ...(await tradeFigures(scope)),
      ...stock,
      expenseAccounts,
      opponentsAccounts: byCode(shownLiabilities),
      profitTotal: exactSum([income, -(expenseAccounts[costOfSales]?.total_amount ?? 0)]),
      profitNetAmount: exactSum([income, -chart.expenses.final_balance]),
      currenciesTotals: [...held].map(([currency, rows]) => ({ currency, total_amount: sumOf(rows, 'total_amount') })),
      underCollectChecks: {
        ...checks,
        data: (await completeRows(context, walletFields, checks.data)) as ReceivedCheck[],
      },
    }
  },
  { can: 'ga_view_reports' },
)

export default defineApp({ endpoints: [overview] })
