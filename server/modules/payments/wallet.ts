import { movesMoney } from '@contract/payments'
import type { Context } from '../../core/context'
import { checkTreasury, standardTreasury, texts, type WalletIds } from '../books'
import { bankAccounts, treasuries } from '../books/tables'
import { baseCurrency } from '../common/exchange-rates'
import { refused, rowOf } from './rows'

export const noWallet: WalletIds = { treasury_id: null, bank_account_id: null }

export const walletIds = ({ treasury_id, bank_account_id }: WalletIds): WalletIds => ({ treasury_id, bank_account_id })

/** The wallet in the new values, or else the one that was chosen before. */
export const chosenWallet = ({ treasury_id, bank_account_id }: Partial<WalletIds>, before: WalletIds = noWallet) => {
  if (bank_account_id) return { ...noWallet, bank_account_id }
  return treasury_id ? { ...noWallet, treasury_id } : walletIds(before)
}

/**
 * Whoever chooses a treasury must be allowed to use it. Later bookings that follow from the choice are not checked
 * again.
 */
export const checkChoice = async (context: Context, values: Partial<WalletIds>, before?: WalletIds) => {
  const { treasury_id } = chosenWallet(values)
  if (treasury_id && treasury_id !== before?.treasury_id) await checkTreasury(context, treasury_id)
}

export const currencyOfWallet = async (context: Context, { treasury_id, bank_account_id }: WalletIds) => {
  if (bank_account_id) return (await rowOf(context, bankAccounts, bank_account_id)).currency
  if (treasury_id) return (await rowOf(context, treasuries, treasury_id)).currency
}

/**
 * The wallet that really receives or pays the money: the chosen one if it accepts the currency; without a choice, that of
 * the branch in which the caller works, whatever the branch of the document.
 */
export const walletFor = async (
  context: Context,
  { method, currency, branch_id, ...chosen }: WalletIds & { method: string; currency: string; branch_id: number },
): Promise<WalletIds> => {
  if (!movesMoney(method)) return noWallet
  const kept = await currencyOfWallet(context, chosen)
  const here = context.branch ?? context.member?.branch_id ?? branch_id
  if (!kept) return { ...noWallet, treasury_id: (await standardTreasury(context, here, currency)).id }
  if (kept !== currency && kept !== (await baseCurrency(context))) throw refused('currency', texts.wallet_currency)
  return walletIds(chosen)
}
