import { modelClass } from '@contract/models'
import { inArray, or } from 'drizzle-orm'
import { keysToSeeAll, type Purpose } from '../../core/access'
import type { Caller } from '../../core/context'
import { outside } from '../../core/record'
import { recordsToApprove } from '../approvals/record'
import { historyOf } from '../customers'
import { byLedMembers } from '../team/access'
import { contracts } from './tables'

/** Contracts of the caller and of the members whom he leads. */
const ownContracts = (context: Caller, purpose: Purpose = 'update') =>
  byLedMembers(context, contracts.member_id, keysToSeeAll('crm', purpose))

/** Somebody who has to approve a contract can see it too, and so can whoever looks after the customer. */
export const visibleContracts = (caller: Caller, purpose: Purpose = 'view') => {
  const own = ownContracts(caller, purpose)
  const asked = inArray(contracts.id, recordsToApprove(caller, modelClass.crmContract))
  return own && or(own, asked, purpose === 'view' ? historyOf(caller, contracts) : undefined)
}

/** The caller can only read or approve the contract. */
export const areOfOthers = outside(contracts, context => ownContracts(context))
