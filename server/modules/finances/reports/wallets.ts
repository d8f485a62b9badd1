/*
 * Reports what the treasuries and bank accounts of a company hold, and provides the lookups that
 * the other wallet reports share. A wallet's money is the sum of the journal lines on its account,
 * so both reports here load accounts first and then ask the books for totals in the same order.
 * Results are matched by index, which means that the list of accounts must not be sorted or
 * filtered between these steps. The opening balance is booked as a line too and has to be kept
 * apart from the movements.
 */
import { groupsOf } from '@contract/groups'
import { modelClass } from '@contract/models'
import { exactSum, sumOf } from '@contract/values'
import { and, eq, inArray, not, or, sql } from 'drizzle-orm'
import { paged, paging } from '../../../core/answers'
import { asId } from '../../../core/query'
import { invalid, notFound } from '../../../core/refusal'
import { figures, type ReportScope } from '../../../core/report'
import { accountRecord, existingAccount, totalsOf } from '../../books'
import { accounts, bankAccounts, journalLines, journals, treasuries } from '../../books/tables'

// All branches share a wallet, so none of its reports is limited to one branch.

export const forTreasurers = { can: 'gf_view_reports' } as const

const kinds = {
  treasury: { type: modelClass.treasury, table: treasuries },
  bank_account: { type: modelClass.bankAccount, table: bankAccounts },
}
/**
 * Serves for two columns: the owner type of an account and the source type of an opening journal.
 */
const walletTypes = Object.values(kinds).map(({ type }) => type)

export const askedKind = ({ context: { query } }: ReportScope) => {
  // Comparing with both names, instead of looking the value up in `kinds`, also refuses inherited
  // names such as 'constructor'.
  if (query.wallet_type !== 'treasury' && query.wallet_type !== 'bank_account') throw invalid({ wallet_type: 'wrong' })
  return kinds[query.wallet_type as keyof typeof kinds]
}

/** The account of the wallet that a query field names. */
export const askedAccount = async ({ context }: ReportScope, type: string, field: string) => {
  const id = asId(context.query[field])
  // A missing or unusable id is a fault of the field, while a valid id without an account is
  // answered as not found.
  if (!id) throw invalid({ [field]: 'required' })
  const account = await existingAccount(context, { type, id })
  if (!account) throw notFound()
  return account
}

/** Whether a line books the opening balance of a wallet. */
export const isOpening = sql`${journalLines.journal_id} in (select id from ${journals} where source_type in ${walletTypes})`

/** The balances of all wallets at the end of the period, by kind and in their own currencies. */
export const moneyHeld = async ({ context, until }: ReportScope) => {
  const owned = await context.db
    .select()
    .from(accounts)
    .where(inArray(accounts.targetable_type, walletTypes))
    .orderBy(accounts.id)
  // Only the end of the period matters here, as a balance includes everything booked up to then.
  const totals = await totalsOf(context, owned, until(journalLines.date))
  const wallets = owned.map((account, index) => ({ ...account, ...totals[index] }))
  // Amounts in different currencies cannot be added, so two EGP treasuries form one entry and a
  // USD treasury another. A group has at least one wallet, so its first one can supply the
  // currency and type.
  return [...groupsOf(wallets, wallet => `${wallet.currency} ${wallet.targetable_type}`).values()].map(alike => ({
    currency: alike[0].currency!,
    targetable_type: alike[0].targetable_type!,
    total_amount: sumOf(alike, 'total_amount'),
  }))
}

export const overview = figures(
  'modules/general-finances/reports/overview',
  async scope => ({ currenciesTotals: await moneyHeld(scope) }),
  forTreasurers,
)

export const walletBalances = figures(
  'modules/general-finances/reports/wallet-balance-statement',
  async scope => {
    const { context } = scope
    const { type, table } = askedKind(scope)
    const page = paging(context)
    const ofKind = eq(accounts.targetable_type, type)
    const wallets = await context.db
      .select({
        account: accounts,
        targetable: {
          id: table.id,
          name: table.name,
          currency: table.currency,
          opening_balance: table.opening_balance,
        },
      })
      .from(accounts)
      .innerJoin(table, and(ofKind, eq(table.id, accounts.targetable_id)))
      .orderBy(accounts.id)
      .limit(page.per_page)
      .offset(page.offset)
    // The totals and records below follow the order of this list and are read by the same index.
    const owned = wallets.map(({ account }) => account)
    const inPeriod = scope.during(journalLines.date)
    // An opening line within the period belongs to the start and not to the movements. For 1,000
    // opened on 1 February and a period from that day, this gives 1,000 and a start_balance of 0.
    // For January it gives 0 and a start_balance of -1,000, which cancels the 1,000 that the page
    // adds.
    const atStart = await totalsOf(context, owned, or(scope.before(journalLines.date), and(inPeriod, isOpening)))
    // Leaves out what `atStart` has taken in, so that no line is counted twice.
    const moved = await totalsOf(context, owned, and(inPeriod, not(isOpening)))
    const records = await accountRecord.complete(context, owned)
    return {
      accounts: paged(
        records.map((account, index) => ({ ...account, targetable: wallets[index].targetable })),
        await context.db.$count(accounts, ofKind),
        page,
      ),
      // The page always adds the wallet's opening balance, even if the period ends before the wallet was opened. So it
      // is subtracted here.
      accountData: Object.fromEntries(
        wallets.map(({ account, targetable }, index) => [
          account.id,
          {
            start_balance: exactSum([atStart[index].total_amount, -targetable.opening_balance]),
            balance: moved[index],
          },
        ]),
      ),
    }
  },
  forTreasurers,
)
