import { eq, isNull, or } from 'drizzle-orm'
import type { PermissionKey } from '@contract/apps'
import type { Context } from '../../core/context'
import { byLedMembers } from '../team/access'
import { serviceContracts, serviceRequests } from './tables'

export const base = 'modules/afs'
export const contractsPath = `${base}/service-contracts`
export const requestsPath = `${base}/after-sale-services`

export const readingContracts: PermissionKey[] = [
  'afs_contracts_view',
  'afs_contracts_modify',
  'afs_contracts_view_all',
  'afs_services_modify',
]

/** Members who take service orders must find the contract of any caller, but may not change it. */
export const seenContracts = (context: Context, purpose: 'view' | 'update' = 'view') => {
  const all: PermissionKey[] =
    purpose === 'view' ? ['afs_contracts_view_all', 'afs_services_modify'] : ['afs_contracts_view_all']
  const led = byLedMembers(context, serviceContracts.representative_id, all)
  return led && or(isNull(serviceContracts.representative_id), led)
}

export const readingRequests: PermissionKey[] = ['afs_services_view', 'afs_services_modify', 'afs_services_repairs']

/** Members who only repair find only the orders that are assigned to them. */
export const seenRequests = ({ can, member }: Context) =>
  can('afs_services_view', 'afs_services_modify') ? undefined : eq(serviceRequests.representative_id, member!.id)
