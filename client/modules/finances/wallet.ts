import { movesMoney } from '@contract/payments'
import type { AnyRecord } from '@/core/crud'

export interface Wallet {
  id: number
  name: string
  currency: string
}

/**
 * The choice of a wallet in a form. It keeps both selections, so that nothing is lost when the user changes the type
 * and back.
 */
export interface WalletChoice {
  isBank: boolean
  treasury: Wallet | null
  bank_account: Wallet | null
}

/** The choice in a stored record, or an empty one. */
export const walletChoice = ({ treasury = null, bank_account = null }: AnyRecord = {}): WalletChoice => ({
  isBank: Boolean(bank_account),
  treasury,
  bank_account,
})

export const chosenWallet = ({ isBank, treasury, bank_account }: WalletChoice) => (isBank ? bank_account : treasury)

const isNamed = { required: ({ bank_account }: WalletChoice) => Boolean(bank_account) }

/** Who pays through a bank names the account. A treasury that is left empty is that of the branch. */
export const walletRules = (method: string | null, { isBank }: WalletChoice) =>
  isBank && movesMoney(method) ? isNamed : {}

/** The values for sending: the id of one wallet, or none. */
export const walletIds = (choice: WalletChoice) => ({
  [choice.isBank ? 'bank_account_id' : 'treasury_id']: chosenWallet(choice)?.id,
})
