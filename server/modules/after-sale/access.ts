import { eq, isNull, or } from 'drizzle-orm'
import type { PermissionKey } from '@contract/apps'
import type { Context } from '../../core/context'
import { byLedMembers } from '../team/access'
import { serviceContracts, serviceRequests } from './tables'

// Addresses, and who may see which contracts and service orders.

export const base = 'modules/afs'
export const contractsPath = `${base}/service-contracts`
export const requestsPath = `${base}/after-sale-services`
export const repairPath = `${requestsPath}/repair/{service_id}`

export const readingContracts: PermissionKey[] = [
  'afs_contracts_view',
  'afs_contracts_modify',
  'afs_contracts_view_all',
  'afs_services_modify',
]

/**
 * Members see the contracts that they or members they lead look after. Members who take service orders see all of them,
 * because any customer can call, but cannot change them.
 */
export const seenContracts = (context: Context, purpose: 'view' | 'update' = 'view') => {
  const all: PermissionKey[] =
    purpose === 'view' ? ['afs_contracts_view_all', 'afs_services_modify'] : ['afs_contracts_view_all']
  const led = byLedMembers(context, serviceContracts.representative_id, all)
  return led && or(isNull(serviceContracts.representative_id), led)
}

export const readingRequests: PermissionKey[] = ['afs_services_view', 'afs_services_modify', 'afs_services_repairs']

/** Members who may only repair see the service orders that are assigned to them. */
export const seenRequests = ({ can, member }: Context) =>
  can('afs_services_view', 'afs_services_modify') ? undefined : eq(serviceRequests.representative_id, member!.id)
