import { modelClass } from '@contract/models'
import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { invalid } from '../../core/refusal'
import { checkTreasury } from '../books'
import { accounts } from '../books/tables'
import { texts as booksTexts } from '../books/texts'

export const rightTo = (action: 'view' | 'update' | 'delete') =>
  ({ own: `ams_assets_${action}`, all: `ams_assets_${action}_all` }) as const

/** Refuses an account that takes no lines, and the account of a treasury that the caller may not use. */
export const checkAccount = async (context: Context, field: string, id?: number | null) => {
  if (!id) return
  const [account] = await context.db.select().from(accounts).where(eq(accounts.id, id))
  if (!account.is_branch) throw invalid({ [field]: booksTexts.main_account })
  if (account.targetable_type === modelClass.treasury) await checkTreasury(context, account.targetable_id!)
}
