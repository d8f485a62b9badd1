import type { PermissionKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { invalid } from '../../core/refusal'
import { checkTreasury } from '../books'
import { accounts } from '../books/tables'
import { texts as booksTexts } from '../books/texts'
import { recordAccess } from '../team/access'
import { assets } from './tables'

type Action = 'view' | 'update' | 'delete'

export const keysTo = (action: Action): PermissionKey[] => [`ams_assets_${action}`, `ams_assets_${action}_all`]

/** The assets on which the caller may act so: those that he and his teams have entered, or with the wider key all. */
export const assetsTo = (action: Action) => (context: Context) =>
  recordAccess(context, assets.member_id, [
    `ams_assets_${action}_all`,
    ...(action === 'view' ? ['ams_view_others_reports'] : []),
  ])

/** Refuses an account that takes no lines, and the account of a treasury that the caller may not use. */
export const checkAccount = async (context: Context, field: string, id?: number | null) => {
  if (!id) return
  const [account] = await context.db.select().from(accounts).where(eq(accounts.id, id))
  if (!account.is_branch) throw invalid({ [field]: booksTexts.main_account })
  if (account.targetable_type === modelClass.treasury) await checkTreasury(context, account.targetable_id!)
}
