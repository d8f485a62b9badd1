import { defineApp } from '../../core/app-module'
import { standardAccounts } from './chart'

// What other apps use of the books. Screens and endpoints belong to finances and accounting.
export * from './accounts'
export * from './balances'
export { standardAccounts } from './chart'
export type { Role } from './roles'
export * from './currency'
export { credit, debit, restTo, reversed, type Line } from './lines'
export * from './post'
export * from './record'
export * from './statement'
export { journalNotes, type JournalKind } from './titles'
export * from './wallets'

export default defineApp({ endpoints: [], needs: { 'chart of accounts': standardAccounts } })
