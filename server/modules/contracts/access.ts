import { modelClass } from '@contract/models'
import { and, inArray, or } from 'drizzle-orm'
import { keysToSeeAll, type Purpose } from '../../core/access'
import type { Context } from '../../core/context'
import { outside } from '../../core/record'
import { recordsToApprove } from '../approvals/record'
import { byChosenMembers, byLedMembers } from '../team/access'
import { contracts } from './tables'

/** Contracts of the caller and of the members whom he leads. */
const ownContracts = (context: Context, purpose: Purpose = 'update') =>
  byLedMembers(context, contracts.member_id, keysToSeeAll('crm', purpose))

/** Somebody who has to approve a contract can see it too. */
export const visibleContracts = (context: Context, purpose: Purpose = 'view') => {
  const asked = recordsToApprove(context, modelClass.crmContract)
  const own = ownContracts(context, purpose)
  const wanted = byChosenMembers(context, contracts.member_id)
  return and(own && or(own, inArray(contracts.id, asked)), wanted)
}

/** The caller can only read or approve the contract. */
export const areOfOthers = outside(contracts, context => ownContracts(context))
