import type { Context } from '../../core/context'
import { invalid } from '../../core/refusal'
import { checkTreasuryOf, findAccount, texts as booksTexts } from '../books'

export const rightTo = (action: 'view' | 'update' | 'delete') =>
  ({ own: `ams_assets_${action}`, all: `ams_assets_${action}_all` }) as const

/** Refuses an account that cannot have entries, and the account of a treasury that the caller may not use. */
export const checkAccount = async (context: Context, field: string, id?: number | null) => {
  if (!id) return
  const account = await findAccount(context, id)
  if (!account.is_branch) throw invalid({ [field]: booksTexts.main_account })
  await checkTreasuryOf(context, account)
}
