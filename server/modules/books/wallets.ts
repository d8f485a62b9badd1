import { branchNumber } from '@contract/branch-number'
import { modelClass } from '@contract/models'
import { and, eq, sql } from 'drizzle-orm'
import { nextNumber } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { raise } from '../../core/events'
import { invalid } from '../../core/refusal'
import { say } from '../../core/texts'
import { accountOf, defineAccountOwner, followOwner, holdBooks, type AccountRow, type Reference } from './accounts'
import { credit, debit } from './lines'
import { postJournal } from './post'
import { bankAccounts, treasuries, treasuryMembers } from './tables'
import { texts } from './texts'

defineAccountOwner(treasuries, 'treasuries', treasury => treasury)
defineAccountOwner(bankAccounts, 'banks', account => account)

/** The wallet through which a record's money goes. Only one of the two is set. */
export interface WalletIds {
  treasury_id: number | null
  bank_account_id: number | null
}

export const walletOf = ({ treasury_id, bank_account_id }: WalletIds): Reference =>
  bank_account_id
    ? { type: modelClass.bankAccount, id: bank_account_id }
    : { type: modelClass.treasury, id: treasury_id! }

/** Treasuries that have no members, or have the caller as one. */
export const keptByCaller = ({ member }: Context) => {
  const keepers = sql`select member_id from ${treasuryMembers} keeper where keeper.treasury_id = ${treasuries.id}`
  return member && !member.is_owner ? sql`(not exists (${keepers}) or ${member.id} in (${keepers}))` : undefined
}

/** Treasuries that the caller may choose. */
export const openToCaller = (context: Context) => and(eq(treasuries.active, true), keptByCaller(context))

/** Refuses a treasury that the caller may not choose: it is inactive, or it has members and he is not one of them. */
export const checkTreasury = async (context: Context, id: number) => {
  const { db } = context
  if (await db.$count(treasuries, and(eq(treasuries.id, id), openToCaller(context)))) return
  const [treasury] = await db.select().from(treasuries).where(eq(treasuries.id, id))
  if (!treasury) throw invalid({ treasury_id: 'missing_record' })
  const text = treasury.active ? texts.wallet_of_others : texts.wallet_inactive
  throw invalid({ treasury_id: text }, text)
}

/** Whoever names a treasury's account chooses that treasury. */
export const checkTreasuryOf = async (context: Context, { targetable_type, targetable_id }: AccountRow) => {
  if (targetable_type === modelClass.treasury) await checkTreasury(context, targetable_id!)
}

const oldestTreasury = async ({ db }: Context, branch_id: number, currency: string) => {
  const [oldest] = await db
    .select()
    .from(treasuries)
    .where(and(eq(treasuries.branch_id, branch_id), eq(treasuries.currency, currency), eq(treasuries.active, true)))
    .orderBy(treasuries.id)
    .limit(1)
  return oldest as typeof treasuries.$inferSelect | undefined
}

const mainTreasury = ({ locale }: Context, currency: string) => `${say(locale, texts.main_treasury)} (${currency})`

/** The name of the treasury that `standardTreasury` finds or makes, if the caller may know of it. */
export const cashBoxOf = async (context: Context, branch_id: number, currency: string) => {
  const oldest = await oldestTreasury(context, branch_id, currency)
  if (!oldest) return mainTreasury(context, currency)
  const known = context.can('common_view_treasuries', 'gf_view_reports') ? undefined : keptByCaller(context)
  return (await context.db.$count(treasuries, and(eq(treasuries.id, oldest.id), known))) ? oldest.name : null
}

/**
 * Used for money without a wallet: the branch's oldest active treasury in this currency. If there is none, it is made.
 */
export const standardTreasury = async (context: Context, branch_id: number, currency: string) => {
  await holdBooks(context)
  const { db } = context
  const oldest = await oldestTreasury(context, branch_id, currency)
  if (oldest) return oldest
  const name = mainTreasury(context, currency)
  const display_id = await nextNumber(context, treasuries, branch_id)
  const [made] = await db.insert(treasuries).values({ name, currency, branch_id, display_id }).returning()
  await raise(context, { name: 'created', table: treasuries, record: made })
  return made
}

type WalletRow = typeof treasuries.$inferSelect | typeof bankAccounts.$inferSelect

/** Gives a wallet its account and books its opening balance. Call it again after the wallet has changed. */
export const openWallet = async (context: Context, wallet: WalletRow) => {
  const treasury = 'active' in wallet ? wallet : undefined
  const owner = { type: treasury ? modelClass.treasury : modelClass.bankAccount, id: wallet.id }
  await accountOf(context, owner)
  await followOwner(context, owner)
  await postJournal(context, owner, treasury ? 'treasury_opening_balance' : 'bank_opening_balance', {
    date: treasury?.opening_balance_date ?? wallet.created_at,
    branch_id: treasury?.branch_id,
    currency: wallet.currency,
    number: treasury && branchNumber(treasury),
    name: wallet.name,
    lines: [debit(owner, wallet.opening_balance), credit('opening', wallet.opening_balance)],
  })
}
