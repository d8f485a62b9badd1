/*
 * Registers the pages on collection as one group, and each page is imported by its own function,
 * so its code is not loaded with the list.
 */
import { reportGroup } from '../group'

export const collectionReports = reportGroup('collection', 'shared.collection', 'hand-holding-usd', {
  'collection-details': () => import('./CrmCollectionDetailsReport.vue'),
  'call-collection-details': () => import('./CrmCallCollectionDetailsReport.vue'),
  'member-detailed-settles': () => import('./CrmMemberDetailedSettlesReport.vue'),
  'member-unconfirmed-collections': () => import('./CrmMembersUnconfirmedCollectionsReport.vue'),
  'member-unconfirmed-sop': () => import('./CrmMemberUnconfirmedSOPReport.vue'),
})
