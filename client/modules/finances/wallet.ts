import type { AnyRecord } from '@/core/crud'

export interface Wallet {
  id: number
  name: string
  currency: string
}

/** A form's choice of wallet. Both picks are kept, so that a change of the kind and back loses nothing. */
export interface WalletChoice {
  isBank: boolean
  treasury: Wallet | null
  bank_account: Wallet | null
}

/** The choice that a stored record has made, or none yet. */
export const walletChoice = ({ treasury = null, bank_account = null }: AnyRecord = {}): WalletChoice => ({
  isBank: Boolean(bank_account),
  treasury,
  bank_account,
})

export const chosenWallet = ({ isBank, treasury, bank_account }: WalletChoice) => (isBank ? bank_account : treasury)

/** What is sent: the id of one wallet, or of none. */
export const walletIds = (choice: WalletChoice) => ({
  [choice.isBank ? 'bank_account_id' : 'treasury_id']: chosenWallet(choice)?.id,
})
