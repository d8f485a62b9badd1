import type { AppKey } from '@contract/apps'
import { and, eq, isNull, or } from 'drizzle-orm'
import { keysToSeeAll, type Purpose } from '../../core/access'
import type { Context } from '../../core/context'
import { refusalOf } from '../../core/endpoint'
import { byLedMembers } from '../team/access'
import { suppliers } from './tables'

/** Members of these apps work with all suppliers, whoever has entered them. */
const dealing: AppKey[] = ['pms', 'wsm', 'general-finances', 'ga', 'expenses', 'quotations']

const dealsWithAll = (context: Context) =>
  context.can('common_delete_all_suppliers') || !refusalOf(context, { path: '', app: dealing })

/** Other members see the suppliers of members whom they lead, and those without a member. */
export const visibleSuppliers = (context: Context, purpose: Purpose = 'view') => {
  const led = dealsWithAll(context)
    ? undefined
    : byLedMembers(context, suppliers.member_id, keysToSeeAll('common', purpose))
  return led && or(led, isNull(suppliers.member_id))
}

/** Finds a supplier whom the caller may choose. */
export const findVisibleSupplier = async (context: Context, id: number) =>
  (
    await context.db
      .select()
      .from(suppliers)
      .where(and(eq(suppliers.id, id), visibleSuppliers(context)))
  ).at(0)
