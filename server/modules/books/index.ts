/*
 * Gathers what the modules of this folder offer into one place to import from, and defines the app
 * itself. Callers build lines with `debit`, `credit`, `restTo` or `reversed` and hand them to
 * `postJournal` or `postJournals`, which value, balance and store them. Helpers such as `balanced`
 * and `newJournals` are not passed on, so posting from outside goes through the functions that
 * call `holdBooks` first.
 */
import { defineApp } from '../../core/app-module'
import { standardAccounts } from './chart'

// What other apps use of the books. Screens and endpoints belong to finances and accounting.
export {
  accountByCode,
  accountName,
  accountOf,
  defineAccountOwner,
  existingAccount,
  findAccount,
  hasLines,
  holdBooks,
  nextAccountCode,
  openAccounts,
  openSearchedAccounts,
  ownsAccounts,
  isWallet,
  withDescendants,
  type AccountRef,
  type AccountRow,
  type Reference,
} from './accounts'
export { movesIn, sideIn, sumsByAccount, totalsOf, type Totals } from './balances'
export { standardAccounts } from './chart'
export { keepsCurrency, ownRate, requiredRate } from './currency'
export { areFollowed, bookExchangeDifferences } from './exchange'
export { isDifference } from './exchange-journals'
export { credit, debit, restTo, reversed, type Line } from './lines'
export {
  changeJournalDates,
  checkShares,
  datesOfJournals,
  postJournal,
  postJournals,
  removeJournals,
  resize,
  unpostJournal,
  writeLines,
  type Posting,
} from './post'
export { hasOwnWorth, onAccount } from './on-account'
export {
  accountRecord,
  bankAccountRecord,
  costCenterRecord,
  journalHead,
  ownPlainAccount,
  treasuryRecord,
  walletFields,
  type CostCenter,
} from './record'
export type { Role } from './roles'
export { lineOrder, statementOf } from './statement'
export { texts } from './texts'
export { journalNotes } from './titles'
export {
  cashBoxOf,
  checkTreasury,
  checkTreasuryOf,
  keptByCaller,
  openToCaller,
  openWallet,
  standardTreasury,
  walletOf,
  type WalletIds,
} from './wallets'

/**
 * Needs the import of `standardAccounts` at the top, because `export … from` brings no name into
 * this module's own scope.
 */
export default defineApp({
  endpoints: [],
  needs: { 'chart of accounts': standardAccounts },
})
