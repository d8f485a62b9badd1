import type { PermissionKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { and, eq, inArray, type SQL } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { linked, one, record, withheld, type RecordFrom } from '../../core/record'
import { shortMember } from '../team/members'
import type { AccountRow } from './accounts'
import { totalsOf } from './balances'
import { accounts, bankAccounts, costCenters, journals, treasuries, treasuryMembers } from './tables'
import { journalNotes } from './titles'

/** An account inside other records. It has no balance, because that would require reading its lines. */
export const accountRecord = record(accounts, {
  name: ({ locale }, rows: AccountRow[]) => rows.map(({ name }) => name[locale]),
})

/** Accounts with their totals, for the lines that a condition selects. */
export const withTotals = async (context: Context, rows: AccountRow[], lines?: SQL) => {
  const totals = await totalsOf(context, rows, lines)
  return (await accountRecord.complete(context, rows)).map((account, index) => ({ ...account, ...totals[index] }))
}

const owned =
  <Account extends { targetable_id: number | null }>(
    complete: (context: Context, rows: AccountRow[]) => Promise<Account[]>,
  ) =>
  (type: string, purpose = '') =>
  async (context: Context, rows: { id: number }[]) => {
    const ids = rows.map(({ id }) => id)
    const accountsOfAll = await context.db
      .select()
      .from(accounts)
      .where(
        and(eq(accounts.targetable_type, type), eq(accounts.purpose, purpose), inArray(accounts.targetable_id, ids)),
      )
    const found = await complete(context, accountsOfAll)
    return ids.map(id => found.find(account => account.targetable_id === id) ?? null)
  }

/** A field of wallets, customers and other owners: their account with its totals, or null. */
const ownAccount = owned(withTotals)

/** The same without totals, for callers who may not see the books. */
export const ownPlainAccount = owned(accountRecord.complete)

export const costCenterRecord = record(costCenters)

/** A journal without lines. */
export const journalHead = record(journals, {
  notes: ({ locale }, rows: (typeof journals.$inferSelect)[]) => rows.map(row => journalNotes(locale, row)),
  is_manual: (_, rows: (typeof journals.$inferSelect)[]) => rows.map(({ kind }) => !kind),
})

/** Whoever pays or collects money may choose a wallet. Seeing its balance needs a separate right. */
const holdings = (type: string, right: PermissionKey) => {
  const maySee = (context: Context) => context.can(right, 'gf_view_reports')
  return {
    account: async (context: Context, rows: { id: number }[]) =>
      maySee(context) ? ownAccount(type)(context, rows) : rows.map(() => null),
    opening_balance: (context: Context, rows: { opening_balance: number }[]) =>
      rows.map(({ opening_balance }) => (maySee(context) ? opening_balance : undefined)),
  }
}

export const treasuryRecord = record(treasuries, {
  ...holdings(modelClass.treasury, 'common_view_treasuries'),
  members: linked(treasuryMembers, 'treasury_id', 'member_id', () => shortMember),
})

export const bankAccountRecord = record(bankAccounts, holdings(modelClass.bankAccount, 'common_view_bank_accounts'))

const untold = { opening_balance: withheld }
const [plainTreasury, plainBankAccount] = [record(treasuries, untold), record(bankAccounts, untold)]

/** The fields of a record whose money goes through a wallet. They do not show the wallet's balance. */
export const walletFields = {
  treasury: one('treasury_id', () => plainTreasury),
  bank_account: one('bank_account_id', () => plainBankAccount),
}

export type Account = RecordFrom<typeof accountRecord>
export type CostCenter = RecordFrom<typeof costCenterRecord>
export type Treasury = RecordFrom<typeof treasuryRecord>
export type BankAccount = RecordFrom<typeof bankAccountRecord>
