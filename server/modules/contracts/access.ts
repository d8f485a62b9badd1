import { modelClass } from '@contract/models'
import { and, inArray, or } from 'drizzle-orm'
import { keysToSeeAll } from '../../core/access'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { idsOf } from '../../core/record'
import { recordsToApprove } from '../approvals/record'
import { recordAccess } from '../team/access'
import { contracts } from './tables'

/** The contracts of the caller and of those whom he leads. */
const ownContracts = (context: Context) =>
  recordAccess({ ...context, query: {} }, contracts.member_id, keysToSeeAll('crm'))

/** Who is asked to approve a contract sees it too. */
export const visibleContracts = (context: Context) => {
  const asked = recordsToApprove(context, modelClass.crmContract)
  const own = ownContracts(context)
  const wanted = recordAccess({ ...context, can: () => true }, contracts.member_id)
  return and(own && or(own, inArray(contracts.id, asked)), wanted)
}

/** For each of these contracts: the caller sees it only as its approver, so he cannot change it. */
export const areOfOthers = async (context: Context, rows: { id: number }[]) => {
  const own = ownContracts(context)
  if (!own) return rows.map(() => false)
  const found = await context.db
    .select({ id: contracts.id })
    .from(contracts)
    .where(and(among(contracts.id, idsOf(rows)), own))
  const ids = new Set(idsOf(found))
  return rows.map(({ id }) => !ids.has(id))
}
