import { modelClass } from '@contract/models'
import { and, inArray, or } from 'drizzle-orm'
import { keysToSeeAll } from '../../core/access'
import type { Context } from '../../core/context'
import { outside } from '../../core/record'
import { recordsToApprove } from '../approvals/record'
import { byChosenMembers, byLedMembers } from '../team/access'
import { contracts } from './tables'

/** The contracts of the caller and of those whom he leads. */
const ownContracts = (context: Context) => byLedMembers(context, contracts.member_id, keysToSeeAll('crm'))

/** Who is asked to approve a contract sees it too. */
export const visibleContracts = (context: Context) => {
  const asked = recordsToApprove(context, modelClass.crmContract)
  const own = ownContracts(context)
  const wanted = byChosenMembers(context, contracts.member_id)
  return and(own && or(own, inArray(contracts.id, asked)), wanted)
}

/** The caller sees the contract only as its approver, so he cannot change it. */
export const areOfOthers = outside(contracts, ownContracts)
