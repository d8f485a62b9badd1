/*
 * Gathers the accounting reports into the list that the app adds to its endpoints, and passes on
 * their types and the trade definitions.
 */
import { cashFlow } from './cash-flow'
import { ledger } from './ledger'
import { balanceSheet, incomeStatement } from './statements'
import { taxDetails } from './trade'
import { trialBalance } from './trial-balance'

export { defineTaxedLines, defineTradeFigures } from './trade'
export type { balanceSheet, cashFlow, incomeStatement, ledger, taxDetails, trialBalance }

export const reports = [trialBalance, incomeStatement, balanceSheet, ledger, taxDetails, cashFlow]
