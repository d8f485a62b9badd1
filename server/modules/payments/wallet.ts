import { movesMoney, type PaymentMethod } from '@contract/payments'
import { inArray } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { invalid } from '../../core/refusal'
import { checkTreasury, standardTreasury, texts, type WalletIds } from '../books'
import { bankAccounts, treasuries } from '../books/tables'
import { baseCurrency } from '../common/exchange-rates'
import { refused, rowOf } from './rows'

// Finds the treasury or bank account for money that comes in or goes out.

export const noWallet: WalletIds = { treasury_id: null, bank_account_id: null }

export const walletIds = ({ treasury_id, bank_account_id }: WalletIds): WalletIds => ({ treasury_id, bank_account_id })

/** What a caller says of the wallet. */
export interface WalletChoice extends Partial<WalletIds> {
  /** The money goes through a bank, whether or not the account is named. */
  is_bank?: boolean
  method?: PaymentMethod
  currency?: string | null
}

/** The wallet in the new values, or else the one that was chosen before. */
export const chosenWallet = ({ treasury_id, bank_account_id }: Partial<WalletIds>, before: WalletIds = noWallet) => {
  if (bank_account_id) return { ...noWallet, bank_account_id }
  return treasury_id ? { ...noWallet, treasury_id } : walletIds(before)
}

/**
 * The wallet that a caller chooses. Whoever chooses a treasury must be allowed to use it; later bookings that follow from
 * the choice are not checked again. Who leaves the bank account open means the only one that takes his currency. If there
 * are several, whoever says that the money goes through a bank must name his. A mere transfer then lies in the cash box.
 */
export const chooseWallet = async (
  context: Context,
  { is_bank = false, method, currency, ...values }: WalletChoice,
  before: WalletIds & Pick<WalletChoice, 'method' | 'currency'> = noWallet,
): Promise<WalletIds> => {
  const chosen = chosenWallet(values, before)
  const { treasury_id, bank_account_id } = chosen
  if (treasury_id && treasury_id !== before.treasury_id) await checkTreasury(context, treasury_id)

  const way = method ?? before.method ?? 'cash'
  const isBank = is_bank || (way === 'money_transfer' && !treasury_id)
  if (!isBank || bank_account_id || !movesMoney(way)) return chosen
  const base = await baseCurrency(context)
  const [account, another] = await context.db
    .select({ id: bankAccounts.id })
    .from(bankAccounts)
    .where(inArray(bankAccounts.currency, [currency ?? before.currency ?? base, base]))
    .limit(2)
  if (account && !another) return { ...noWallet, bank_account_id: account.id }
  if (is_bank) throw invalid({ bank_account_id: 'required' })
  return chosen
}

export const currencyOfWallet = async (context: Context, { treasury_id, bank_account_id }: WalletIds) => {
  if (bank_account_id) return (await rowOf(context, bankAccounts, bank_account_id)).currency
  if (treasury_id) return (await rowOf(context, treasuries, treasury_id)).currency
}

/**
 * The wallet that really receives or pays the money: the chosen one if it accepts the currency; without a choice, the
 * cash box of the document's branch, wherever the caller works.
 */
export const walletFor = async (
  context: Context,
  { method, currency, branch_id, ...chosen }: WalletIds & { method: string; currency: string; branch_id: number },
): Promise<WalletIds> => {
  if (!movesMoney(method)) return noWallet
  const kept = await currencyOfWallet(context, chosen)
  if (!kept) return { ...noWallet, treasury_id: (await standardTreasury(context, branch_id, currency)).id }
  if (kept !== currency && kept !== (await baseCurrency(context))) throw refused('currency', texts.wallet_currency)
  return walletIds(chosen)
}
