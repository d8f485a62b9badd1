/*
 * Gathers the finance reports into one list of endpoints and exports their types for use
 * elsewhere.
 */
import { walletCategories } from './categories'
import { checks } from './checks'
import { treasuryStatement } from './treasury-statement'
import { overview, walletBalances } from './wallets'

export type { checks, overview, treasuryStatement, walletBalances, walletCategories }

export const reports = [overview, checks, treasuryStatement, walletBalances, walletCategories]
