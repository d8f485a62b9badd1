/*
 * Defines the endpoints of treasuries and bank accounts, which share their rules for opening
 * balance, currency and deletion. On saving, the opening balance is first settled and rounded,
 * then the values are checked, and after that the wallet is opened in the books. The check relies
 * on the settled opening balance, so the two steps cannot change places. Treasuries differ in that
 * they cannot begin below zero, can be tied to members and are partly hidden from callers without
 * the right to view them.
 */
import type { AppKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { roundMoney } from '@contract/money'
import { isTruthy } from '@contract/values'
import { and, eq, isNull, sql } from 'drizzle-orm'
import { isNumbered } from '../../core/branch-numbers'
import { kindOf } from '../../core/columns'
import type { Context } from '../../core/context'
import { asIds } from '../../core/query'
import { tie } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { during, matches, resource } from '../../core/resource'
import * as books from '../books'
import { bankAccounts, journalLines, journals, treasuries, treasuryMembers } from '../books/tables'
import { texts } from '../books'
import { isCurrency } from '../common/exchange-rates'
import { expenses, revenues } from '../payments/tables'
import { balanceOf } from './statements'

type Wallets = typeof treasuries | typeof bankAccounts
interface Opening {
  currency?: string
  opening_balance?: number
}

/** Apps that have forms with a wallet. */
const picking: AppKey[] = ['general-finances', 'ga', 'pms', 'invoices', 'crm', 'lms', 'pos']

/** Whether a wallet's account has lines other than its opening balance, or will get some when a check is collected. */
const hasMovements = async (context: Context, owner: books.Reference) => {
  const named = owner.type === modelClass.treasury ? 'treasury_id' : 'bank_account_id'
  // Looks at the documents and not just at the journal, because a check that waits for collection
  // has no line on the wallet yet. Canceled documents do not count.
  for (const flow of [revenues, expenses])
    if (await context.db.$count(flow, and(eq(flow[named], owner.id), isNull(flow.canceled_at)))) return true
  const account = await books.accountOf(context, owner)
  // `is distinct from` also finds journals without a source type. With `<>` the comparison would
  // give null for them, and their lines would be overlooked.
  const found = await context.db
    .select({ id: journalLines.id })
    .from(journalLines)
    .innerJoin(journals, eq(journals.id, journalLines.journal_id))
    .where(and(eq(journalLines.account_id, account.id), sql`${journals.source_type} is distinct from ${owner.type}`))
    .limit(1)
  return found.length > 0
}

/** What a wallet began with is said once, also later, as for the cash box that every company has. */
const completeWallet = async (context: Context, values: Opening, before?: Opening) => {
  await books.holdBooks(context)
  // An opening balance other than zero is final: with 1,000 stored, a sent 500 is ignored. A
  // stored 0 can still be replaced by 500.
  const { opening_balance } = before?.opening_balance ? before : values
  // The decimals depend on the currency, so a new currency takes precedence over the stored one. A
  // missing amount becomes 0.
  values.opening_balance = roundMoney(opening_balance ?? 0, values.currency ?? before?.currency)
}

const checkWallet =
  (table: Wallets) =>
  async (
    context: Context,
    values: Readonly<Opening>,
    before?: Opening & { id?: number },
  ): Promise<FieldErrors | void> => {
    const { currency } = values
    // An update without a currency skips this lookup and keeps the stored one.
    if (currency && !(await isCurrency(context, currency))) return { currency: 'wrong' }
    // A bank account can begin below zero, a treasury cannot.
    if (table === treasuries && values.opening_balance! < 0) return { opening_balance: 'wrong' }
    // Booked amounts are in the old currency, so it can change only while there are no movements.
    // The queries for them run only if the currency really differs.
    if (before && currency && currency !== before.currency)
      if (await hasMovements(context, { type: kindOf(table), id: before.id! }))
        return { currency: texts.currency_fixed }
  }

/** A wallet is deleted together with its opening balance. Any other line prevents the deletion. */
const removeWallet =
  (table: Wallets) =>
  async (context: Context, { id }: { id?: number }) => {
    // Takes back the journal of the opening balance first, as its source is the wallet that is
    // deleted next.
    await books.unpostJournal(context, { type: kindOf(table), id: id! })
    await context.db.delete(table).where(eq(table.id, id!))
  }

const treasuriesPath = 'modules/common/resources/treasuries'
const banksPath = 'modules/common/resources/bank-accounts'

export default [
  ...resource(treasuriesPath, books.treasuryRecord, {
    app: picking,
    fields: ['name', 'active', 'opening_balance', 'currency', 'opening_balance_date'],
    search: ['name'],
    // Treasuries that others manage are visible only with the right to view treasuries.
    scope: context =>
      context.can('common_view_treasuries', 'gf_view_reports') ? undefined : books.keptByCaller(context),
    where: {
      treasury_id: number => isNumbered(treasuries, number),
      // Applies only to a truthy value; `selectable=0` does not narrow the list.
      selectable: (wanted, context) => (isTruthy(wanted) ? books.openToCaller(context) : undefined),
    },
    rights: {
      create: 'common_create_treasuries',
      update: 'common_update_treasuries',
      delete: 'common_delete_treasuries',
    },
    complete: completeWallet,
    check: checkWallet(treasuries),
    // Only an owner decides who keeps a treasury. If the body lacks `members_ids`, the members
    // stay as they are, so a change of name does not touch them.
    saved: async (context, treasury, body) => {
      await books.openWallet(context, treasury as typeof treasuries.$inferSelect)
      if (context.member!.is_owner && 'members_ids' in body)
        return tie(context, treasuryMembers, { treasury_id: treasury.id }, 'member_id', asIds(body.members_ids))
    },
    remove: removeWallet(treasuries),
  }),
  balanceOf(treasuriesPath, modelClass.treasury, { app: picking, can: 'common_view_treasuries' }),

  ...resource(banksPath, books.bankAccountRecord, {
    app: picking,
    fields: ['name', 'branch_name', 'account_id', 'iban_code', 'swift_code', 'currency', 'opening_balance'],
    search: ['name'],
    where: {
      account_id: number => matches([bankAccounts.account_id], number),
      date_range: (range, context) => during(bankAccounts.created_at, range, context),
    },
    rights: {
      create: 'common_create_bank_accounts',
      update: 'common_update_bank_accounts',
      delete: 'common_delete_bank_accounts',
    },
    complete: completeWallet,
    check: checkWallet(bankAccounts),
    // Bank accounts are not tied to members, so opening the wallet in the books is all that
    // follows.
    saved: (context, account) => books.openWallet(context, account as typeof bankAccounts.$inferSelect),
    remove: removeWallet(bankAccounts),
  }),
  balanceOf(banksPath, modelClass.bankAccount, { app: picking, can: 'common_view_bank_accounts' }),
]
